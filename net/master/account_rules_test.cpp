/*
 * Feeds typed logins, passwords and e-mail addresses to the rules and compares the results with
 * fixed tables. The expected lengths hold for the default values of the shared AccountFieldLimits,
 * so code that changes these must put them back.
 */
#include "net/master/account_rules.h"

#include <gtest/gtest.h>

TEST(AccountRules, NormalizesAndChecksLogins)
{
    // The 6 keeps the NUL inside the typed text; the login ends there. The cut comes before the
    // trimming of the end: 45 letters, a space and B are cut to 46 characters, and then the space
    // goes too.
    const struct {
        std::string Typed;
        bool HasPassword;
        std::string Login;
    } cases[] = {
        { " \t Bob K\r\n", true, "bob_k" },
        { "  Bob K ", false, "bob k" },
        { "J\xF6rg", true, "j_rg" },
        { "J\xF6rg", false, "j\xF6rg" },
        { std::string("bob\0by", 6), true, "bob" },
        { std::string(30, 'A'), true, std::string(25, 'a') },
        { std::string(60, 'A'), false, std::string(46, 'a') },
        { std::string(45, 'A') + " B", false, std::string(45, 'a') },
    };
    for (const auto& [typed, hasPassword, login] : cases) EXPECT_EQ(NormalizeLogin(typed, hasPassword), login);

    EXPECT_TRUE(IsLoginCharsValid("A-b.c_9"));
    for (const auto& login : { std::string("a b"), std::string("a@b"), std::string("\xE9"), std::string("a\0b", 3) })
        EXPECT_FALSE(IsLoginCharsValid(login)) << login;
    EXPECT_FALSE(IsLoginLengthValid("ab"));
    EXPECT_TRUE(IsLoginLengthValid("abc"));
    EXPECT_FALSE(IsLoginLengthValid(std::string(26, 'a')));
}

TEST(AccountRules, PadsShortPasswordsAndChecksTheirLength)
{
    // Twelve characters stay twelve although ten are allowed: padding does not shorten, so the
    // length needs its own check.
    const char* const cases[][2] = { { "ab", "ab___" }, { "caf\xE9s", "caf_s" }, { "123456789012", "123456789012" } };
    for (const auto& [typed, padded] : cases) {
        CFastString password = typed;
        PadPassword(password);
        EXPECT_EQ(password, padded);
    }
    EXPECT_FALSE(IsPasswordLengthValid("1234"));
    EXPECT_TRUE(IsPasswordLengthValid("1234567890"));
    EXPECT_FALSE(IsPasswordLengthValid("12345678901"));
}

TEST(AccountRules, ChecksEmailAddresses)
{
    for (const char* address : { "a@b.fr", "a@b.MUSEUM", "a.b+c@d-e.COM", "a.b+c%d-e_f@b-1.c.com" })
        EXPECT_TRUE(IsValidEmailAddress(address)) << address;
    // MUSEUM passes above but online does not, so the length of the ending alone does not decide.
    for (const char* address : { "", "a", "a@", "a@b", "a@b.", "a@b.c", "a@b.f1", "a@b.online", "@b.fr", "a@.fr",
                                 "a b@c.fr", "a@b@c.fr", "a@b_c.fr", "\xE9@b.fr", "a@b\xE9.fr" })
        EXPECT_FALSE(IsValidEmailAddress(address)) << address;
}
