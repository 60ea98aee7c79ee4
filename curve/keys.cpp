/*
 * Stores keys by time, loads and saves them, and finds values between them. Files hold times and
 * values in separate lists: ArchiveTimes makes one empty key per time, and the value chunks of the
 * derived classes then fill those keys, so the counts have to match. CFuncKeys reaches the keys
 * through m_Keys, which points to the Track of the derived class. To evaluate, FindKeyFactor gives
 * the two keys around a time and the factor between them, and the derived class blends their
 * values.
 */
#include "curve/keys.h"

#include "core/chunk_rows.h"
#include "core/gm/gm_real.h"
#include "core/log.h"
#include "curve/key_parts.h"

#include <algorithm>
#include <cfloat>
#include <cmath>

namespace {

struct SKeyTime {
    float Time = 0;
};

// The times of the keys, wherever the derived class keeps them.
constexpr SMwArrayOps kTimeOps = {
    [](const void* keys) { return (*static_cast<CFastBufferKeyBase* const*>(keys))->GetKeyCount(); },
    [](void* keys, u32 index) -> void* {
        // `keys` is the address of the member m_Keys, itself a pointer, hence the extra step.
        // Tools write through the returned pointer, so CheckTimes can check the times only
        // afterwards.
        const SFastKeyTimes times = (*static_cast<CFastBufferKeyBase* const*>(keys))->GetKeyTimes();
        return index < times.size() ? const_cast<float*>(&times[index]) : nullptr;
    },
    [](void*, const void*) { return false; },
    [](void*, u32) { return false; },
};

// Checks the times after tools have written them in place. A time that is not a valid number becomes the time of the
// key before.
void CheckTimes(CFastBufferKeyBase& keys)
{
    // Going upwards means that the key before is already repaired: 2, NaN, NaN becomes 2, 2, 2.
    for (u32 i = 0; i < keys.GetKeyCount(); ++i)
        if (!IsRealValid(keys.GetKeyTime(i))) keys.SetKeyTime(i, i > 0 ? keys.GetKeyTime(i - 1) : 0);
}

} // namespace

// clang-format off
MW_CLASS_TABLE(CFuncKeys) = {
    .ClassId = 0x05002000,
    .Factory = MwNew<CFuncKeysOf<SKeyTime>>,
    .Members = {
        ROW(Xs, ParamKind<CFastArray<float>>, .Offset = offsetof(Self, m_Keys), .Array = &kTimeOps,
            .Access = kReadWrite | kAdd, .ElementName = "X",
            .Set = {[](CMwNod& nod, const void*) { CheckTimes(*static_cast<Self&>(nod).m_Keys); }, ParamKind<CFastArray<float>>},
            ADD(AddKey), SUB(RemoveKey)),
        ACTION(Reset),
    },
    .Chunks = {
        {0x000, kReadOnly, STORES(CFastString())},
        {0x001, kSaved, RUNS(it.ArchiveTimes(archive))},
        {0x002, kReadOnly, STORES(OldReals<2>())},
        {0x003, kSaved, STORES(it.Id)},
    },
};

#define STORES_PART(part) RUNS(DoKeyPart<&SKey::part>(archive, it.Track.Keys))
MW_CLASS_TABLE(CFuncKeysReal) = {
    .ClassId = 0x0501A000,
    .Factory = MwNew<CFuncKeysReal>,
    .Members = {
        FIELD(RealInterp),
        FIELD(ForceTangentMinX),
        FIELD(ForcedTangentMinX),
        FIELD(ForceTangentMaxX),
        FIELD(ForcedTangentMaxX),
        KEY_PART(Ys, Value),
    },
    .Chunks = {
        {0x000, kReadOnly, STORES_PART(Value)},
        {0x001, kReadOnly, [](Self& it, CClassicArchive& archive) {
            DoKeyPart<&SKey::Value>(archive, it.Track.Keys);
            // The flag in this chunk knows two modes: true holds a value until the next key, and
            // false blends linearly.
            it.RealInterp = ReadField<bool>(archive) ? EFuncRealInterp::None : EFuncRealInterp::Linear;
        }},
        {0x002, kSaved, [](Self& it, CClassicArchive& archive) {
            DoKeyPart<&SKey::Value>(archive, it.Track.Keys);
            DoFields(archive, it.RealInterp, it.ForceTangentMinX, it.ForceTangentMaxX, it.ForcedTangentMinX,
                     it.ForcedTangentMaxX);
        }},
    },
};

MW_CLASS_TABLE(CFuncKeysNatural) = {
    .ClassId = 0x05030000,
    .Factory = MwNew<CFuncKeysNatural>,
    .Members = {KEY_PART(Naturals, Value, .ElementName = "N")},
    .Chunks = {{0x000, kSaved, STORES_PART(Value)}},
};

MW_CLASS_TABLE(CFuncKeysReals) = {
    .ClassId = 0x0502A000,
    .Factory = MwNew<CFuncKeysReals>,
    .Chunks = {{0x000, kSaved, RUNS(it.ArchiveReals(archive))}},
};

MW_CLASS_TABLE(CFuncKeysCmd) = {
    .ClassId = 0x05008000,
    .Factory = MwNew<CFuncKeysCmd>,
    .Chunks = {{0x000, kSaved, STORES_PART(Value)}},
};

MW_CLASS_TABLE(CFuncKeysVisual) = {
    .ClassId = 0x05012000,
    .Factory = MwNew<CFuncKeysVisual>,
    .Chunks = {{0x000, kSaved, STORES_PART(Value)}},
};
// clang-format on

void CFuncKeys::ArchiveTimes(CClassicArchive& archive)
{
    const SFastKeyTimes keys = GetTimes();
    CFastArray<float> times;
    for (u32 i = 0; archive.IsWriting && i < keys.size(); ++i) times.push_back(keys[i]);
    if (!archive.IsWriting) archive.DoArray(&times);
    if (!std::ranges::all_of(times, IsRealValid)) {
        if (!archive.IsWriting) archive.ThrowCorrupted("The time of a key is not a number");
        // The message is logged only for the first failure in an archive. The flag stays set, and
        // writing goes on.
        if (!std::exchange(archive.HasWriteFailed, true))
            Log("[Archive] Not saved, because the time of a key is not a number.");
    }
    if (archive.IsWriting) return archive.DoArray(&times);
    // The old keys go only after the new times have passed the check. AddKey keeps the number and
    // order of the times in the file. InsertKeyTime could merge close ones, and the value lists
    // would no longer match.
    ClearKeys();
    for (const float time : times) AddKey(time);
}

u32 CFuncKeys::InsertKeyTime(float time)
{
    if (!IsRealValid(time)) return kNoKey;
    const SFastKeyTimes times = GetTimes();
    const u32 count = times.size();
    u32 index = 0;
    if (count > 0 && !(times[0] > time)) {
        index = count;
        for (u32 k = 0; k + 1 < count; ++k)
            if (times[k] <= time && time <= times[k + 1]) {
                // With keys at 0, 1 and 2 and a tolerance below 0.5, time 1.5 gets index 2, before
                // the key at 2. Time 1 gets index 1, and the key there is replaced.
                index = time - times[k] < kKeyTolerance ? k : k + 1;
                break;
            }
        // A single key gives the loop no pair to test. This catches a time equal to that key, so
        // that it is replaced too.
        const bool isEqualToLast = index == count && !(times[count - 1] < time);
        if (isEqualToLast) --index;
        // `times` looks into the keys themselves, so it must not be read after this removal.
        if (index < count && std::fabs(times[index] - time) < kKeyTolerance) RemoveKey(index);
    }
    m_Keys->InsertKey(index, time);
    return index;
}

void CFuncKeys::AddKey(float time)
{
    if (IsRealValid(time)) m_Keys->InsertKey(GetKeyCount(), time);
}

void CFuncKeys::RemoveKey(u32 index)
{
    if (index < GetKeyCount()) m_Keys->RemoveKey(index);
}

void CFuncKeysReal::OnCreate()
{
    ClearKeys();
    AppendKey({ 0, 0 });
    AppendKey({ 1, 1 });
}

CCurveRef MakeCurve(std::initializer_list<SCurveKey> keys, EFuncRealInterp interp)
{
    // `new` alone does not run OnCreate, so the curve starts without the ramp. AppendKey does not
    // sort, so `keys` must come in order of time.
    const CCurveRef curve(new CFuncKeysReal);
    curve->RealInterp = interp;
    for (const SCurveKey& key : keys) curve->AppendKey(key);
    return curve;
}

void SCurveFromOldNumber::Archive(CClassicArchive& archive) { Curve = FlatCurve(ReadField<float>(archive)); }

CCurveRef ScaledCurve(const CCurveRef& curve, float inputFactor, float valueFactor)
{
    if (!curve) return nullptr;
    const CCurveRef copy(new CFuncKeysReal);
    copy->CopyFromByArchive(*curve);
    for (auto& [time, value] : copy->Track.Keys) {
        time = std::clamp(time * inputFactor, -FLT_MAX, FLT_MAX); // files refuse infinite times
        value *= valueFactor;
    }
    return copy;
}

float CFuncKeysReal::Evaluate(float time, u32* hint) const
{
    SKeySpan span;
    if (hint) span.Prev = *hint;
    float value = 0;
    // With no keys, the hint stays as it was and the result is 0.
    if (Interpolate(time, &value, &span, RealInterp) && hint) *hint = span.Prev;
    return value;
}

// Returns a value on a cubic curve between two keys. The slopes of the curve follow from the neighbouring keys, unless
// they are forced at the first or last key.
float CFuncKeysReal::Hermite(const SKeySpan& span) const
{
    const CFastBuffer<SCurveKey>& keys = Track.Keys;
    const u32 i0 = span.Prev, i1 = span.Next;
    if (i0 == i1) return keys[i0].Value;
    const SCurveKey &from = keys[i0], &to = keys[i1];
    // At either end of the curve, the end key stands in for the missing neighbour, so the slope
    // there comes from this span alone.
    const SCurveKey &before = keys[i0 ? i0 - 1 : 0], &after = keys[i1 + 1 < keys.size() ? i1 + 1 : i1];
    const float length = to.Time - from.Time;
    // Gives the rise over the whole span, because `s` below runs from 0 to 1. Keys at the same
    // time give 0, which avoids a division by zero.
    const auto slope = [&](const SCurveKey& a, const SCurveKey& b) {
        return a.Time == b.Time ? 0 : (b.Value - a.Value) / (b.Time - a.Time) * length;
    };
    // Forced slopes are not multiplied by `length`, so they count as the rise over the span, not
    // per unit of time.
    const float tangent0 = ForceTangentMinX && i0 == 0 ? ForcedTangentMinX : slope(before, to);
    const float tangent1 = ForceTangentMaxX && i1 + 1 == keys.size() ? ForcedTangentMaxX : slope(from, after);
    const float a = from.Value, b = to.Value, s = span.Factor;
    // Gives `a` at s = 0 and `b` at s = 1. With keys (0, 0), (1, 1) and (2, 4), the first span has
    // tangents 1 and 2, and its middle is 0.5 - 0.25 + 0.125 = 0.375.
    return a + s * tangent0 + s * s * (3 * (b - a) - 2 * tangent0 - tangent1) +
           s * s * s * (2 * (a - b) + tangent0 + tangent1);
}

bool CFuncKeysReal::Interpolate(float time, float* value, SKeySpan* span, EFuncRealInterp interp,
                                bool searchForward) const
{
    *value = 0;
    if (!FindKeyFactor(time, span, searchForward)) return false;
    const float from = Track.Keys[span->Prev].Value, to = Track.Keys[span->Next].Value;
    float factor = span->Factor;
    switch (interp) {
    case EFuncRealInterp::None:
        *value = from;
        return true;
    case EFuncRealInterp::Hermite:
        *value = Hermite(*span);
        return true;
    case EFuncRealInterp::SmoothStep:
        // Flattens both ends of the span: a factor of 0.25 becomes 0.1875 - 0.03125 = 0.15625. The
        // linear blend below then uses it.
        factor = factor <= 0 ? 0 : factor >= 1 ? 1 : 3 * factor * factor - 2 * factor * factor * factor;
        break;
    default:
        break;
    }
    *value = from * (1 - factor) + to * factor;
    return true;
}

void CFuncKeysReals::ArchiveReals(CClassicArchive& archive)
{
    constexpr u32 kMaxReals = 0x10000;
    std::vector<float> reals; // the values of all keys, one key after the other
    for (SKey& key : std::span(Track.Keys).first(archive.IsWriting ? Track.Keys.size() : 0)) {
        // Saving also changes the keys in memory: with RealsPerKey at 3, a key {5} becomes {5, 0,
        // 0}, and a longer list is cut.
        key.Value.resize(RealsPerKey);
        reals.insert(reals.end(), key.Value.begin(), key.Value.end());
    }
    u32 count = RealsPerKey;
    archive.DoNat32(&count);
    archive.DoArray(&reals);
    if (archive.IsWriting) return;
    // Without keys, an empty list matches any count, so only the limit bounds RealsPerKey, and
    // with it the size of what Evaluate returns. The product needs 64 bits: 0x10000 * 0x10000
    // would wrap to 0 in 32.
    if (count > kMaxReals || reals.size() != u64(count) * GetKeyCount())
        archive.ThrowCorrupted("The numbers of keys and values differ");
    RealsPerKey = count;
    auto next = reals.begin();
    for (SKey& key : Track.Keys) {
        key.Value.assign(next, next + RealsPerKey);
        next += RealsPerKey;
    }
}

std::vector<float> CFuncKeysReals::Evaluate(float time, u32* hint) const
{
    std::vector<float> result(RealsPerKey);
    SKeySpan span;
    if (!FindKeyFactorFrom(hint, time, &span)) return result;
    const std::vector<float>&from = Track.Keys[span.Prev].Value, &to = Track.Keys[span.Next].Value;
    // Lists can be shorter than RealsPerKey, as in a key that AddKey made. Reals that either key
    // lacks stay 0.
    for (size_t i = 0; i < std::min({ result.size(), from.size(), to.size() }); ++i)
        result[i] = from[i] * (1 - span.Factor) + to[i] * span.Factor;
    return result;
}
