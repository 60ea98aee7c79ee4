#include "plug/fbx/curve.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <tuple>

namespace {

enum EKeyFlag : u32 {
    kConstant = 0x2,
    kLinear = 0x4,
    kCubic = 0x8,
    kHoldsNext = 0x100, // for constant keys: the span has the value of the next key
    kAutomatic = 0x100, // this flag and those below are for cubic keys
    kTension = 0x200,   // the slopes follow from tension, continuity and bias
    kUser = 0x400,
    kFlatBesideEqual = 0x1000,
    kNoOvershoot = 0x4000,
    kLeavingWeight = 0x1000000,
    kArrivingWeight = 0x2000000,
    kFlatEnds = 0x80000000, // flat at both ends of the curve; only set for automatic keys from files before version 7
};

// Returns the slopes and weights of the keys: four reals for each run of keys that share them. Newer text files write
// the bits of each real as a whole number.
std::vector<float> ReadKeyData(const CFbxDocument& document, const CFbxRecord& curve)
{
    if (!document.IsText || document.GetVersion() < 7200) return curve.ReadList<float>("KeyAttrDataFloat");
    std::vector<float> data;
    for (const double bits : curve.ReadList<double>("KeyAttrDataFloat"))
        data.push_back(std::fabs(bits) < 0x1p32 ? std::bit_cast<float>(u32(s64(bits))) : 0);
    return data;
}

// The values of keys in files before version 7, which mix numbers and letters. Binary files hold a letter as its code.
class COldKeyValues {
public:
    COldKeyValues(const CFbxDocument& document, const CFbxRecord& record) : m_Values(record.ReadNumbers<double>())
    {
        const std::vector<std::string_view> texts = document.IsText ? record.GetTexts() : decltype(record.GetTexts())();
        for (size_t i = 0; i < std::min(texts.size(), m_Values.size()); ++i)
            if (texts[i].size() == 1 && texts[i][0] >= 'A') m_Values[i] = texts[i][0];
    }

    bool IsAtEnd() const { return m_At == m_Values.size(); }
    double TakeNumber() { return IsAtEnd() ? 0 : m_Values[m_At++]; }
    // Takes the next value if it is one of the letters. Otherwise takes nothing and returns 0.
    char TakeLetter(std::string_view letters)
    {
        for (const char letter : letters)
            if (!IsAtEnd() && m_Values[m_At] == letter) return char(TakeNumber());
        return 0;
    }

private:
    std::vector<double> m_Values;
    size_t m_At = 0;
};

double Bezier(double a, double b, double c, double d, double t)
{
    const double s = 1 - t;
    return s * s * (s * a + 3 * t * b) + t * t * (3 * s * c + t * d);
}

// Returns the parameter of a weighted Bezier span at which the share `passed` of its time has passed.
double FindBezierParameter(double passed, double leaving, double arriving)
{
    constexpr u32 kHalvings = 32;
    double low = 0, high = 1;
    for (u32 i = 0; i < kHalvings; ++i) {
        const double middle = (low + high) / 2;
        (Bezier(0, leaving, 1 - arriving, 1, middle) < passed ? low : high) = middle;
    }
    return low;
}

} // namespace

CFbxCurve::CFbxCurve(const CFbxDocument& document, const CFbxRecord& record, double ticksPerSecond)
{
    if (const CFbxRecord* keys = record.Find("Key"))
        ReadOldKeys(document, *keys);
    else
        ReadKeys(document, record);
    std::erase_if(m_Keys, [](const SKey& key) { return !std::isfinite(key.Time) || !std::isfinite(key.Value); });
    std::ranges::stable_sort(m_Keys, {}, &SKey::Time);
    for (SKey& key : m_Keys) key.Time /= ticksPerSecond;

    for (size_t i = 0; i < m_Keys.size(); ++i) {
        const u32 flags = m_Keys[i].Flags;
        if (!(flags & kCubic) || !(flags & (kAutomatic | kTension)) || (flags & kUser)) continue;
        double arriving = GetAutomaticSlope(i), leaving = arriving;
        if (flags & kTension) {
            std::tie(arriving, leaving) = GetTcbSlopes(i);
            // the file has no slope for the arrival at the next key, because the continuity stands in its place
            if (i + 1 < m_Keys.size()) m_Keys[i].SpanSlopes[1] = m_Keys[i + 1].SpanSlopes[0];
        }
        m_Keys[i].SpanSlopes[0] = leaving;
        if (i > 0) m_Keys[i - 1].SpanSlopes[1] = arriving;
    }

    for (const auto& [name, extension] :
         { std::pair("Pre-Extrapolation", &m_Before), { "Post-Extrapolation", &m_After } }) {
        const CFbxRecord* const stored = record.Find(name);
        if (const CFbxRecord* type = stored ? stored->Find("Type") : nullptr)
            extension->Type = type->GetText(0).empty() ? char(type->GetInteger(0)) : type->GetText(0)[0];
        if (const CFbxRecord* count = stored ? stored->Find("Repetition") : nullptr)
            extension->Repetitions = count->GetInteger(0);
    }
}

// Reads keys as FBX files of version 7 and newer store them: a run of keys that share their flags and data has these
// only once.
void CFbxCurve::ReadKeys(const CFbxDocument& document, const CFbxRecord& record)
{
    const std::vector<double> times = record.ReadList<double>("KeyTime");
    const std::vector<float> values = record.ReadList<float>("KeyValueFloat"), data = ReadKeyData(document, record);
    const std::vector<s32> flags = record.ReadList<s32>("KeyAttrFlags"), runs = record.ReadList<s32>("KeyAttrRefCount");
    for (size_t i = 0; i < std::min(times.size(), values.size()); ++i)
        m_Keys.push_back({ times[i], values[i], kLinear });

    auto key = m_Keys.begin();
    for (size_t run = 0; run < std::min({ flags.size(), runs.size(), data.size() / 4 }); ++run)
        for (s32 left = runs[run]; left > 0 && key != m_Keys.end(); --left, ++key) {
            constexpr double kWholeWeight = 9999;
            const u32 weights = std::bit_cast<u32>(data[4 * run + 2]);
            key->Flags = u32(flags[run]) & ~kFlatEnds;
            key->SpanSlopes[0] = data[4 * run];
            key->SpanSlopes[1] = data[4 * run + 1];
            key->Tcb = { data[4 * run], data[4 * run + 1], data[4 * run + 2] };
            if (key->Flags & kLeavingWeight) key->SpanWeights[0] = (weights & 0xFFFF) / kWholeWeight;
            if (key->Flags & kArrivingWeight) key->SpanWeights[1] = (weights >> 16) / kWholeWeight;
        }
}

// Reads keys before version 7: a time, a value, and a letter that tells what else follows. Reading ends at a key of an
// unknown kind, because nothing tells where the next one begins.
void CFbxCurve::ReadOldKeys(const CFbxDocument& document, const CFbxRecord& keys)
{
    for (COldKeyValues values(document, keys); !values.IsAtEnd();) {
        SKey& key = m_Keys.emplace_back();
        key.Time = values.TakeNumber();
        key.Value = values.TakeNumber();
        key.Flags = kLinear;
        if (values.TakeLetter("L")) continue;
        if (values.TakeLetter("C")) {
            key.Flags = values.TakeLetter("sn") == 'n' ? kConstant | kHoldsNext : kConstant;
            continue;
        }
        const char tangent = values.TakeLetter("U") ? values.TakeLetter("sba") : 0;
        if (!tangent) return;
        key.Flags = kCubic | (tangent == 'a' ? kAutomatic | kFlatEnds : kUser);
        if (tangent != 'a')
            for (double& slope : key.SpanSlopes) slope = values.TakeNumber();
        const char weights = values.TakeLetter("narl");
        if (weights == 'a' || weights == 'r') key.SpanWeights[0] = values.TakeNumber();
        if (weights == 'a' || weights == 'l') key.SpanWeights[1] = values.TakeNumber();
    }
}

double CFbxCurve::GetSecant(size_t from, size_t to) const
{
    const double time = m_Keys[to].Time - m_Keys[from].Time;
    return time > 0 ? (m_Keys[to].Value - m_Keys[from].Value) / time : 0;
}

double CFbxCurve::GetAutomaticSlope(size_t key) const
{
    const u32 flags = m_Keys[key].Flags;
    const size_t before = key - (key > 0), after = key + (key + 1 < m_Keys.size());
    const double slope = GetSecant(before, after);
    if (before == key || after == key) return flags & (kNoOvershoot | kFlatEnds) ? 0 : slope;
    const double arriving = GetSecant(before, key), leaving = GetSecant(key, after);
    if ((flags & kFlatBesideEqual) && (arriving == 0 || leaving == 0)) return 0;
    if (!(flags & kNoOvershoot)) return slope;
    const double steepest = arriving * leaving > 0 ? 3 * std::min(std::fabs(arriving), std::fabs(leaving)) : 0;
    return std::clamp(slope, -steepest, steepest);
}

// Returns the slopes with which the curve arrives at a key and leaves it, by the rule of Kochanek and Bartels. The keys
// may have any distance.
std::pair<double, double> CFbxCurve::GetTcbSlopes(size_t key) const
{
    const auto [tension, continuity, bias] = m_Keys[key].Tcb;
    const size_t before = key - (key > 0), after = key + (key + 1 < m_Keys.size());
    if (before == key || after == key) {
        const double slope = (1 - tension) * GetSecant(before, after);
        return { slope, slope };
    }
    const double time = m_Keys[after].Time - m_Keys[before].Time;
    if (!(time > 0)) return {};
    const double towards = (1 - tension) * (1 + bias) * (m_Keys[key].Value - m_Keys[before].Value) / time,
                 onwards = (1 - tension) * (1 - bias) * (m_Keys[after].Value - m_Keys[key].Value) / time;
    return { (1 - continuity) * towards + (1 + continuity) * onwards,
             (1 + continuity) * towards + (1 - continuity) * onwards };
}

double CFbxCurve::EvalWithin(double time) const
{
    const auto next = std::ranges::upper_bound(m_Keys, time, {}, &SKey::Time);
    if (next == m_Keys.begin()) return next->Value;
    const SKey& key = next[-1];
    if (next == m_Keys.end() || time == key.Time) return key.Value;
    if (key.Flags & kConstant) return key.Flags & kHoldsNext ? next->Value : key.Value;
    const double length = next->Time - key.Time, passed = (time - key.Time) / length;
    if (!(key.Flags & kCubic)) return std::lerp(key.Value, next->Value, passed);
    const auto [leaving, arriving] = key.SpanWeights;
    const bool hasWeights = leaving != 1. / 3 || arriving != 1. / 3;
    return Bezier(key.Value, key.Value + key.SpanSlopes[0] * leaving * length,
                  next->Value - key.SpanSlopes[1] * arriving * length, next->Value,
                  hasWeights ? FindBezierParameter(passed, leaving, arriving) : passed);
}

// Computes the value before the first or after the last key, as the Type of m_Before or m_After says. C keeps the value
// at this end of the curve, K keeps the slope. R repeats the curve, and M mirrors every other repetition. A shifts each
// repetition so that it begins at the value at which the one before has ended.
double CFbxCurve::EvalOutside(double time, bool isAfter) const
{
    const auto [type, repetitions] = isAfter ? m_After : m_Before;
    const SKey &first = m_Keys.front(), &last = m_Keys.back(), &end = isAfter ? last : first;
    const double length = last.Time - first.Time;
    if (length == 0) return end.Value;
    if (type == 'K') {
        const size_t span = isAfter ? m_Keys.size() - 2 : 0;
        const SKey& key = m_Keys[span];
        const double slope = key.Flags & kCubic    ? key.SpanSlopes[isAfter]
                             : key.Flags & kLinear ? GetSecant(span, span + 1)
                                                   : 0;
        return end.Value + slope * (time - end.Time);
    }
    if (type != 'R' && type != 'M' && type != 'A') return end.Value;
    double round = std::floor((time - first.Time) / length), passed = time - first.Time - round * length;
    if (repetitions >= 0 && std::fabs(round) > double(repetitions)) {
        round = std::copysign(double(repetitions), round);
        passed = isAfter ? length : 0;
    }
    if (type == 'M' && std::fmod(round, 2) != 0) passed = length - passed;
    return EvalWithin(first.Time + passed) + (type == 'A' ? round * (last.Value - first.Value) : 0);
}

double CFbxCurve::Eval(double time, double withoutKeys) const
{
    if (m_Keys.empty()) return withoutKeys;
    const bool isAfter = time > m_Keys.back().Time;
    return isAfter || time < m_Keys.front().Time ? EvalOutside(time, isAfter) : EvalWithin(time);
}
