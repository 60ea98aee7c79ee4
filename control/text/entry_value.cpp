/*
 * Converts bound values into the texts that entries show, and typed texts back into values.
 * `FormatEntryValue` switches on the kind of the member and may replace the caller's form by one
 * that fits; `ParseEntryValue` should get that corrected form, so that a text is read as it was
 * written. Both try the time helpers first for whole numbers. An empty result from these means
 * that the form is no time, or that the text could not be read as one, and the plain number is
 * used instead. No state is kept between calls.
 */
#include "control/text/entry_value.h"

#include "core/gm/gm_finite.h"
#include "core/id.h"
#include "core/text/format.h"
#include "core/text/time_text.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <optional>

// In milliseconds, like the values of the form that is compared with it: 60 * 60 * 1000.
constexpr s32 kHour = 3600000;

bool IsEntryValue(EMwParam kind)
{
    // These are the kinds that have a case in both `FormatEntryValue` and `ParseEntryValue`. A new
    // kind has to be added in all three places.
    constexpr EMwParam kKinds[] = { EMwParam::Integer, EMwParam::Natural,   EMwParam::Real, EMwParam::MwId,
                                    EMwParam::String,  EMwParam::StringInt, EMwParam::Vec3 };
    return std::ranges::count(kKinds, kind) > 0;
}

std::string_view GetEntryCharacters(EEntryType type)
{
    switch (type) {
    case EEntryType::Natural:
        return "0123456789";
    case EEntryType::Integer:
        return "0123456789-";
    case EEntryType::Real:
    case EEntryType::RealFormated:
    case EEntryType::Real3decimals:
        return "0123456789-.";
    case EEntryType::Percent:
        return "0123456789%."; // otherwise "12.5" would lose its point, and become 125
    case EEntryType::TimeMmSsCc:
    case EEntryType::TimeHhMmSs:
    case EEntryType::TimeMmSs:
    case EEntryType::TimeHhMmSs_24:
    case EEntryType::TimeHhMm:
        return "0123456789:.";
    default:
        return {};
    }
}

// Times, which are stored as whole numbers.

static std::optional<CFastString> FormatTime(EEntryType type, s32 value)
{
    switch (type) {
    case EEntryType::TimeMmSsCc:
        return FormatTimeWithHundredths(value);
    case EEntryType::TimeHhMmSs:
    case EEntryType::TimeHhMmSs_24:
        return FormatTimeHMS(value);
    case EEntryType::TimeHhMm:
        return FormatTimeHoursMinutes(value);
    case EEntryType::SecondsHhMm:
        // Seconds become milliseconds in 64 bits, because 3000000 s would give 3000000000, which
        // does not fit in an s32. Values that are too large stay at the greatest s32, and negative
        // ones become 0.
        return FormatTimeHoursMinutes(s32(std::clamp<s64>(s64(value) * 1000, 0, std::numeric_limits<s32>::max())));
    case EEntryType::TimeMmSs:
        return FormatTimeMinutesSeconds(value);
    case EEntryType::TimeHhMmSsOrMmSs:
        // 3599999 still has the form with minutes and seconds; from 3600000 on, the hours are
        // shown too.
        return value >= kHour ? FormatTimeHMS(value) : FormatTimeMinutesSeconds(value);
    default:
        return {};
    }
}

// Completes a time that has a point: "1:02.5" becomes "1:02.50", and "43.5" becomes "0:43.50".
static CFastString CompleteTime(std::string_view text)
{
    const size_t point = text.find('.');
    // Keeps at most two digits after the point, cutting without rounding: "1:02.567" becomes
    // "1:02.56". Without a point, the whole text is copied.
    CFastString time(text.substr(0, point == text.npos ? point : point + 3));
    if (point == text.npos) return time;
    time.resize(point + 3, '0');
    return text.find(':') == text.npos ? "0:" + time : time;
}

// Returns nothing both for forms that are no times and for texts that do not parse; the callers
// then try to read a plain number.
static std::optional<s32> ParseTime(EEntryType type, std::string_view text)
{
    const std::string_view digits = TrimLeft(text, " -");
    // A minus counts if it stands among the characters cut from the front. "-1:30" leaves "1:30"
    // to parse, and the sign is put back at the end.
    const bool isNegative = text.substr(0, text.size() - digits.size()).find('-') != text.npos;
    s32 time = 0;
    bool isTime = false;
    switch (type) {
    case EEntryType::TimeMmSsCc:
        isTime = ParseTimeWithHundredths(CompleteTime(digits), &time);
        break;
    case EEntryType::TimeHhMmSs:
    case EEntryType::TimeHhMmSs_24:
        isTime = ParseTimeHMS(digits, &time);
        break;
    case EEntryType::TimeMmSs:
        isTime = ParseTimeMinutesSeconds(digits, &time);
        break;
    case EEntryType::TimeHhMm:
        isTime = ParseTimeHoursMinutes(digits, &time);
        break;
    case EEntryType::SecondsHhMm:
        isTime = ParseTimeHoursMinutes(digits, &time);
        // Undoes the factor of 1000 that `FormatTime` applies to this form, so that the member
        // gets seconds again.
        time /= 1000;
        break;
    case EEntryType::TimeHhMmSsOrMmSs:
        // The number of colons decides: "1:02:03" is read with hours, "62:03" as minutes and
        // seconds.
        isTime =
            std::ranges::count(digits, ':') > 1 ? ParseTimeHMS(digits, &time) : ParseTimeMinutesSeconds(digits, &time);
        break;
    default:
        break;
    }
    if (!isTime) return {};
    return isNegative ? -time : time;
}

// Values as texts, and back.

static CFastString FormatReal(float value, EEntryType* type)
{
    switch (*type) {
    case EEntryType::RealFormated:
        // The choice is made before rounding: 12.34 gives "12.3" and 123.4 gives "123", but 99.96
        // gives "100.0".
        return std::fabs(value) < 100 ? Format("%.1f", value) : Format("%.0f", value);
    case EEntryType::Real3decimals:
        return Format("%.3f", value);
    case EEntryType::Percent:
        // The number is padded to three places, so 0.5 becomes " 50%" with a blank in front.
        return Format("%3.0f%%", std::nearbyint(value * 100.));
    default:
        *type = EEntryType::Real;
        return Format("%.5g", value);
    }
}

CFastStringInt FormatEntryValue(const SMwMemberPath::STargetInfo& target, const void* value, EEntryType* typeToCorrect)
{
    const bool isText = *typeToCorrect == EEntryType::String || *typeToCorrect == EEntryType::Ascii7bit;
    // A member whose `Min` is not below its `Max` has no range. An Integer with a range is shown
    // as a plain number, even if a time was asked for.
    const bool isRange = target.Member->Min < target.Member->Max;
    switch (target.Type) {
    case EMwParam::Natural: {
        // The choice is written back to the caller, so the name is looked at just while the form
        // is Unknown.
        if (*typeToCorrect == EEntryType::Unknown)
            *typeToCorrect = std::string_view(target.Member->Name).find("Time") != std::string_view::npos
                                 ? EEntryType::TimeMmSsCc
                                 : EEntryType::Natural;
        const u32 number = *static_cast<const u32*>(value);
        if (const auto time = FormatTime(*typeToCorrect, s32(number))) return Widen(*time);
        if (*typeToCorrect == EEntryType::Hexa)
            return Widen(FormatNatural(number, { .Group = true, .Hex = true, .Prefix0x = true }));
        return Widen(Format("%u", number));
    }
    case EMwParam::Integer: {
        const s32 number = *static_cast<const s32*>(value);
        constexpr EEntryType kTimes[] = { EEntryType::TimeMmSsCc, EEntryType::TimeHhMmSs, EEntryType::TimeMmSs,
                                          EEntryType::SecondsHhMm };
        // The other time forms are not accepted for an Integer: they are corrected to Integer
        // below, and the number is shown as it is.
        const bool isTime = !isRange && std::ranges::count(kTimes, *typeToCorrect) > 0;
        const auto time = isTime ? FormatTime(*typeToCorrect, number) : std::nullopt;
        if (time) return Widen(*time);
        *typeToCorrect = EEntryType::Integer;
        return Widen(Format("%d", number));
    }
    case EMwParam::Real:
        return Widen(FormatReal(*static_cast<const float*>(value), typeToCorrect));
    case EMwParam::String:
        // Either text form is kept as the caller chose it; anything else is corrected.
        if (!isText) *typeToCorrect = EEntryType::Ascii7bit;
        return Widen(*static_cast<const CFastString*>(value));
    case EMwParam::MwId:
        *typeToCorrect = EEntryType::Ascii7bit;
        return Widen(static_cast<const CMwId*>(value)->GetText());
    case EMwParam::StringInt:
        if (!isText) *typeToCorrect = EEntryType::String;
        return *static_cast<const CFastStringInt*>(value);
    case EMwParam::Vec3: {
        *typeToCorrect = EEntryType::String;
        const auto& [x, y, z] = *static_cast<const GmVec3*>(value);
        // The blanks between the numbers are what `ParseEntryValue` splits at.
        return Widen(Format("%g %g %g", x, y, z));
    }
    default:
        return {};
    }
}

// `value` is written just before each return of true, so a refused text leaves it as it was.
bool ParseEntryValue(EMwParam kind, EEntryType type, const CFastStringInt& text, SMwParamValue* value)
{
    const CFastString ascii = ToAscii(text);
    switch (kind) {
    case EMwParam::StringInt:
        value->Store(text);
        return true;
    case EMwParam::String:
        value->Store(ascii);
        return true;
    case EMwParam::MwId: {
        CMwId id;
        id.SetText(ascii);
        value->Store(id);
        return true;
    }
    case EMwParam::Natural: {
        u32 number = 0;
        // A Natural has no sign, so a negative time such as "-1:30" is stored as 0.
        if (const auto time = ParseTime(type, ascii))
            number = u32(std::max(*time, 0));
        else
            ParseNatural(ascii, &number, type == EEntryType::Hexa ? 16 : 10);
        value->Store(number);
        return true;
    }
    case EMwParam::Integer: {
        s32 number = 0;
        if (const auto time = ParseTime(type, ascii))
            number = *time;
        else
            ParseInteger(ascii, &number);
        value->Store(number);
        return true;
    }
    case EMwParam::Real: {
        CFastString digits = ascii;
        // "12.5%" loses its sign, is read as 12.5 and stored as 0.125.
        if (type == EEntryType::Percent) std::erase(digits, '%');
        float number = 0;
        ParseReal(digits, &number);
        if (!std::isfinite(number)) return false;
        value->Store(type == EEntryType::Percent ? number * 0.01f : number);
        return true;
    }
    case EMwParam::Vec3: {
        const std::vector<CFastString> parts = Split(std::string_view(ascii), " ", true);
        GmVec3 point;
        // Parts after the third are ignored: "1 2 3 4" gives the vector 1 2 3.
        if (parts.size() < 3 || !ParseReal(parts[0], &point.x) || !ParseReal(parts[1], &point.y) ||
            !ParseReal(parts[2], &point.z) || !AreFinite(point))
            return false;
        value->Store(point);
        return true;
    }
    default:
        return false;
    }
}
