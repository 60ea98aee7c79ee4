/*
 * Evaluates and measures ways through points. Evaluate finds the span of keys around a time, and
 * either blends its two points or builds an SHermiteCurve whose tangents come from the
 * neighbouring keys. GetLength passes the whole track to GetLengthBetween, which calls Evaluate
 * repeatedly while it halves the way into short chords.
 */
#include "curve/keys_trans.h"

#include "core/chunk_rows.h"
#include "core/gm/gm_real.h"
#include "curve/key_parts.h"

#include <algorithm>

// clang-format off
MW_CLASS_TABLE(CFuncKeysTrans) = {
    .ClassId = 0x05003000,
    .Factory = MwNew<CFuncKeysTrans>,
    .Members = {KEY_PART(Trans, Trans, .ElementName = "Trans")},
    .Chunks = {
        {0x000, kSaved, RUNS(DoKeyPart<&SKey::Trans>(archive, it.Track.Keys))},
        {0x001, kSaved, STORES(it.IsClosed)},
    },
};
// clang-format on

GmVec3 SHermiteCurve::GetPosition(float u) const
{
    const float u2 = u * u, u3 = u2 * u;
    return From * (2 * u3 - 3 * u2 + 1) + To * (3 * u2 - 2 * u3) + FromTangent * (u3 - 2 * u2 + u) +
           ToTangent * (u3 - u2);
}

GmVec3 SHermiteCurve::GetVelocity(float u) const
{
    // The weights are the derivatives of those in GetPosition, so a change there must be carried
    // over to here and to GetAcceleration. At u = 0 only FromTangent is left, at u = 1 only
    // ToTangent.
    const float u2 = u * u;
    return From * (6 * u2 - 6 * u) + To * (6 * u - 6 * u2) + FromTangent * (3 * u2 - 4 * u + 1) +
           ToTangent * (3 * u2 - 2 * u);
}

GmVec3 SHermiteCurve::GetAcceleration(float u) const
{
    return From * (12 * u - 6) + To * (6 - 12 * u) + FromTangent * (6 * u - 4) + ToTangent * (6 * u - 2);
}

CFuncKeysTrans::SPoint CFuncKeysTrans::Evaluate(float time, EFuncTransInterp interp, u32* hint) const
{
    SKeySpan span;
    if (!FindKeyFactorFrom(hint, time, &span)) return {};
    const CFastBuffer<SKey>& keys = Track.Keys;
    const GmVec3 &a = keys[span.Prev].Trans, &b = keys[span.Next].Trans;
    const float u = span.Factor;
    if (interp == EFuncTransInterp::Linear) return { a * (1 - u) + b * u, {}, {} };

    const u32 count = u32(keys.size());
    // In a ring of four keys, key 3 lies on key 0, so the neighbour before key 0 is key 2, and the
    // one after key 3 is key 1. At an open end, the end key stands in for the neighbour it lacks.
    const u32 before = span.Prev > 0 ? span.Prev - 1 : IsClosed && count > 1 ? count - 2 : 0;
    const u32 after = span.Next + 1 < count ? span.Next + 1 : IsClosed && count > 1 ? 1 : count - 1;
    const SHermiteCurve curve{ a, b, (b - keys[before].Trans) * 0.5f, (keys[after].Trans - a) * 0.5f };
    return { curve.GetPosition(u), curve.GetVelocity(u), curve.GetAcceleration(u) };
}

float CFuncKeysTrans::GetLength(EFuncTransInterp interp, float maxChordLength, std::vector<SSample>* samples) const
{
    const CFastBuffer<SKey>& keys = Track.Keys;
    return keys.empty() ? 0 : GetLengthBetween(interp, keys.front().Time, keys.back().Time, maxChordLength, samples);
}

float CFuncKeysTrans::GetLengthBetween(EFuncTransInterp interp, float from, float to, float maxChordLength,
                                       std::vector<SSample>* samples) const
{
    if (Track.Keys.empty()) return 0;
    constexpr double kMaxChords = 1e6;
    double keyDistances = 0;
    for (size_t i = 1; i < Track.Keys.size(); ++i)
        keyDistances += Length(Track.Keys[i].Trans - Track.Keys[i - 1].Trans);
    maxChordLength = std::max({ maxChordLength, 1e-5f, float(keyDistances / kMaxChords) });
    double length = 0;
    struct SPlace {
        float Time;
        GmVec3 Position;
        u32 Key;
    };
    const auto placeAt = [&](float time, u32 key) {
        // Evaluate has to run before SPlace is built, because `key` is its hint and is read back
        // as the key that was found.
        const GmVec3 position = Evaluate(time, interp, &key).Position;
        return SPlace{ time, position, key };
    };
    SPlace a = placeAt(from, 0);
    // A stretch of the way that is too long is halved. `ends` holds the ends of all stretches that are still to be
    // measured, the next one last.
    std::vector<SPlace> ends{ placeAt(to, 0) };
    for (bool isWhole = true; !ends.empty(); isWhole = false) {
        const SPlace b = ends.back();
        const float chord = Length(b.Position - a.Position), middle = (a.Time + b.Time) / 2;
        // A short chord can hide a long way: a ring begins and ends at the same place, and a way
        // can turn back at a key in between. Both cases are split further.
        const bool isShort = maxChordLength > chord && !(isWhole && IsClosed) && b.Key <= a.Key + 1;
        // Halving also stops when no float lies between the two times, or when they are equal.
        // Otherwise the loop would not end.
        if (!isShort && middle != a.Time && middle != b.Time && IsRealValid(chord)) {
            // The search for the keys around `middle` begins at the earlier one of the keys of `a` and `b`.
            ends.push_back(placeAt(middle, std::min(a.Key, b.Key)));
            continue;
        }
        if (samples) samples->push_back({ float(length), a.Time });
        // A chord that is not a valid number is left out, so that it does not spoil the sum.
        if (IsRealValid(chord)) length += chord;
        a = b;
        ends.pop_back();
    }
    return float(length);
}
