/*
 * Writes a rank with grouped digits and an ending, which English derives from the last two digits,
 * while other languages translate 1 to 3 as whole texts and the rest by one pattern.
 */
#include "control/text/ordinal.h"

#include "core/text/format.h"
#include "core/text/i18n.h"

CFastStringInt FormatOrdinal(u32 number, bool isNumberOnly)
{
    const CFastStringInt digits = WidenLatin1(Grouped(number));
    if (isNumberOnly) return digits;
    const CClassicI18n& language = CClassicI18n::s_Instance;
    constexpr std::u16string_view kOther = u"%1th";
    const bool isEnglish = EqualsNoCase(std::string_view(language.GetLanguageCode()).substr(0, 2), "en");
    if (isEnglish || language.Translate(kOther) == kOther) { // without a translation, the English forms are used
        constexpr const char* kEndings[] = { "%1th", "%1st", "%1nd", "%1rd" };
        const bool isTeen = number / 10 % 10 == 1;
        // 111 is a teen (111 / 10 % 10 is 1) and takes "th"; 23 takes index 3, "rd".
        return FormatArgs(kEndings[isTeen || number % 10 > 3 ? 0 : number % 10], { digits });
    }
    constexpr std::u16string_view kFirst[] = { u"1st", u"2nd", u"3rd" };
    if (number >= 1 && number <= 3) return CFastStringInt(language.Translate(kFirst[number - 1]));
    return FormatArgs(language.Translate(kOther), { digits });
}
