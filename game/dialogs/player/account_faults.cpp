/*
 * Turns the account rules into messages for the player. An empty list means that no rule was
 * broken, and ToLines joins a list into one text.
 */
#include "game/dialogs/player/account_faults.h"

#include "core/text/format.h"
#include "game/application/translated.h"
#include "net/master/account_rules.h"

// Puts the least length in place of %1 and the most in place of %2.
static CFastStringInt TellBounds(std::u16string_view text, u32 least, u32 most)
{
    return FormatArgs(Translated(text), { Widen(std::to_string(least)), Widen(std::to_string(most)) });
}

// The two checks are independent, so a login with a bad character and a bad length yields two
// faults, characters first.
CAccountFaults FindLoginFaults(const CFastString& login)
{
    CAccountFaults faults;
    if (!IsLoginCharsValid(login))
        faults.push_back(
            Translated(u"Your login must contain only valid characters: a-z, A-Z, 0-9 or ._- characters."));
    if (!IsLoginLengthValid(login))
        faults.push_back(TellBounds(u"Your login must contain between %1 to %2 characters.",
                                    AccountFieldLimits.LoginMinLength, AccountFieldLimits.LoginMaxLength));
    return faults;
}

// Passwords may hold any ASCII text, unlike logins, which have a narrower set.
CAccountFaults FindPasswordFaults(const CFastString& password)
{
    CAccountFaults faults;
    if (!IsAsciiText(password)) faults.push_back(Translated(u"Your password must contain only valid characters."));
    if (!IsPasswordLengthValid(password))
        faults.push_back(TellBounds(u"Your password must contain between %1 to %2 characters.",
                                    AccountFieldLimits.PasswordMinLength, AccountFieldLimits.PasswordMaxLength));
    return faults;
}

// Two faults A and B become "- A\n- B\n", and an empty list becomes an empty text.
CFastStringInt ToLines(const CAccountFaults& faults)
{
    CFastStringInt lines;
    for (const CFastStringInt& fault : faults) lines += u"- " + fault + u"\n";
    return lines;
}
