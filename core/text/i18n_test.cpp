/*
 * Checks the lookup of translations, messages that are translated only when shown, and the
 * comparison of language codes. The tests use their own CClassicI18n objects, so the shared
 * instance keeps its dictionary.
 */
#include "core/text/i18n.h"

#include <gtest/gtest.h>

TEST(Translations, DropTheContextTag)
{
    const struct {
        const char16_t *Text, *Plain, *French;
    } cases[] = {
        { u"Play", u"Play", u"Jouer" },  { u"|menu|Play", u"Play", u"Lancer" }, { u"|race|Play", u"Play", u"Play" },
        { u"||Play", u"Play", u"Play" }, { u"|Play", u"|Play", u"|Play" },      { u"", u"", u"" },
    };
    CClassicI18n none, french;
    // The entry for "||Play" is a trap: "Never" would show up if such a text were looked up.
    // "|race|Play" has no entry, and must not take "Jouer" from the untagged one.
    french.SetDictionary({ { u"Play", u"Jouer" }, { u"|menu|Play", u"Lancer" }, { u"||Play", u"Never" } }, "fr");
    for (const auto& [text, plain, translated] : cases) {
        EXPECT_EQ(none.Translate(text), plain);
        EXPECT_EQ(french.Translate(text), translated);
    }
    EXPECT_EQ(I18nSkipContextTag("|menu|Play"), "Play");
    EXPECT_EQ(I18nSkipContextTag("|Play"), "");
}

TEST(Translations, DeferredTextsAreTranslatedWhenResolved)
{
    const std::u16string_view args[] = { u"3", u"5" };
    // Built once and resolved twice, with a dictionary set in between that also swaps the
    // arguments.
    const CFastStringInt message = CClassicI18n::BuildDeferredText(u"%1 of %2", args);
    CClassicI18n language;
    EXPECT_EQ(language.ResolveText(message), u"3 of 5");
    language.SetDictionary({ { u"%1 of %2", u"%2, dont %1" } }, "fr");
    EXPECT_EQ(language.ResolveText(message), u"5, dont 3");
    EXPECT_EQ(language.ResolveText(u"|tab|Name"), u"Name");
    CFastStringInt many;
    for (int i = 0; i < 30'000; ++i) many += u"%1";
    // Filling this in would put 60,000 characters into 30,000 places, 1.8 billion in all. The
    // format must come back unfilled instead.
    EXPECT_EQ(language.ResolveText(u'\x91' + many + u'\x91' + many), many) << "it would fill the memory";
}

TEST(Translations, LanguageCodesMatchTheirRegions)
{
    EXPECT_EQ(CompareLanguageCode("en", "EN"), 2u);
    EXPECT_EQ(CompareLanguageCode("en", "en-US"), 1u);
    // The order of the arguments matters: a code with a region does not match the bare language.
    EXPECT_EQ(CompareLanguageCode("en-US", "en"), 0u);
    EXPECT_EQ(CompareLanguageCode("fr", "en"), 0u);
    EXPECT_EQ(GetLanguagePrefix("PT-BR"), "pt");
    EXPECT_EQ(GetLanguagePrefix(""), "xx");
}
