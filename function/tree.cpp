/*
 * Moves a node of a model, or selects the frames that it shows, from a single number x. Bending,
 * turning and shifting take the same path: they fetch the node's location, or a default one if it
 * uses none, change the part they drive and hand it back with SetLocation. The frame sequence
 * writes only ShownFrames. None of them keeps state between calls, so calls can come in any order
 * and repeating one adds nothing up.
 */
#include "function/tree.h"

#include "core/archive.h"
#include "core/bits.h"
#include "core/gm/gm_real.h"
#include "curve/keys.h"
#include "plug/geometry/tree.h"

#include <algorithm>

// clang-format off
MW_CLASS_TABLE(CFuncTreeBend) = {
    .ClassId = 0x0501F000,
    .Factory = MwNew<CFuncTreeBend>,
    .Members = {FIELD(Amplitude)},
    .Chunks = {{0x000, kSaved, [](Self& func, CClassicArchive& archive) { archive.DoReal(&func.Amplitude); }}},
};

// A file with only the read-only chunk gives just the axis. The angles then keep their defaults, a
// full turn.
MW_CLASS_TABLE(CFuncTreeRotate) = {
    .ClassId = 0x0501E000,
    .Factory = MwNew<CFuncTreeRotate>,
    .Members = {FIELD(AngleMin), FIELD(AngleMax)},
    .Chunks = {
        {0x000, kReadOnly, [](Self& func, CClassicArchive& archive) { func.Axis.Archive(archive); }},
        {0x001, kSaved, [](Self& func, CClassicArchive& archive) {
            func.Axis.Archive(archive);
            archive.DoReal(&func.AngleMin);
            archive.DoReal(&func.AngleMax);
        }},
    },
};

// The flags have a chunk of their own, so a file without it leaves both of them off.
MW_CLASS_TABLE(CFuncTreeTranslate) = {
    .ClassId = 0x0500D000,
    .Factory = MwNew<CFuncTreeTranslate>,
    .Members = {
        FIELD(StartPoint),
        FIELD(EndPoint),
        BITS(IsPingPong, Flags),
        BITS(IsSmooth, Flags),
    },
    .Chunks = {
        {0x000, kSaved, [](Self& func, CClassicArchive& archive) {
            func.StartPoint.Archive(archive);
            func.EndPoint.Archive(archive);
        }},
        {0x001, kSaved, [](Self& func, CClassicArchive& archive) { DoBits(archive, &func.Flags); }},
    },
};

MW_CLASS_TABLE(CFuncTreeSubVisualSequence) = {
    .ClassId = 0x05031000,
    .Factory = MwNew<CFuncTreeSubVisualSequence>,
    .Members = {
        NODE(SubKeys, CFuncKeysNatural),
        FIELD(SimpleModeIsLooping),
        FIELD(SimpleModeStartIndex),
        FIELD(SimpleModeEndIndex),
    },
    .Chunks = {
        {0x000, kReadOnly, [](Self& func, CClassicArchive& archive) {
            // This chunk holds the keys themselves instead of a reference, so the object has to
            // exist before it can read them.
            func.SubKeys = new CFuncKeysNatural;
            func.SubKeys->Archive(archive);
        }},
        {0x001, kSaved, [](Self& func, CClassicArchive& archive) { func.Id.Archive(archive); }},
        {0x002, kSaved, [](Self& func, CClassicArchive& archive) { archive.DoNodRef(&func.SubKeys); }},
        {0x003, kSaved, [](Self& func, CClassicArchive& archive) {
            archive.DoBool(&func.SimpleModeIsLooping);
            archive.DoNat32(&func.SimpleModeStartIndex);
            archive.DoNat32(&func.SimpleModeEndIndex);
        }},
    },
};
// clang-format on

static GmIso4 GetLocation(const CPlugTree& tree) { return tree.Flags.UseLocation ? tree.Location : GmIso4(); }

void CFuncTreeBend::Apply(float x, CPlugTree& tree, CFuncStateRef&)
{
    const float angle = x * 2 * kPi;
    GmIso4 location = GetLocation(tree);
    // Sets the two shear terms instead of adding to them. The second runs one radian ahead, so the
    // tip circles rather than swinging along a line. At x = 0 and Amplitude 0.008 they are 0.008
    // and about 0.0043, and x = 1 gives the same values, so the motion repeats without a jump.
    location.RotL2C1 = std::cos(angle) * Amplitude;
    location.RotL2C3 = std::cos(angle + 1) * Amplitude;
    tree.SetLocation(location);
}

void CFuncTreeRotate::Apply(float x, CPlugTree& tree, CFuncStateRef&)
{
    // Works on a copy, so that Axis stays as it was set. An axis that can't be normalized leaves
    // the node unchanged.
    GmVec3 axis = Axis;
    if (!axis.Normalize()) return;
    // A quaternion takes half the angle. From 0 to 2 * pi, x = 0.25 gives pi / 4 here and a
    // quarter turn of the node.
    const float half = (AngleMin + (AngleMax - AngleMin) * x) * 0.5f;
    axis *= std::sin(half);
    GmIso4 location = GetLocation(tree);
    location.SetFromQuat({ std::cos(half), axis.x, axis.y, axis.z });
    tree.SetLocation(location);
}

void CFuncTreeTranslate::Apply(float x, CPlugTree& tree, CFuncStateRef&)
{
    // Ping-pong has to come before smoothing, so that the motion slows down at both points; the
    // other way round it would turn abruptly at EndPoint. For example, 0.125 becomes 0.25 and then
    // about 0.146.
    if (Flags.IsPingPong) x = 1 - std::fabs(2 * x - 1);
    if (Flags.IsSmooth) x = 0.5f - std::cos(x * kPi) * 0.5f;
    GmIso4 location = GetLocation(tree);
    location.Transl = StartPoint * (1 - x) + EndPoint * x;
    tree.SetLocation(location);
}

CMwNodRef<CFuncTree> NewManualRotate(const GmVec3& axis, float angleMin, float angleMax)
{
    const CMwNodRef<CFuncTreeRotate> rotate = new CFuncTreeRotate;
    // The caller supplies x itself, so no motion may be created for the function.
    rotate->AutoCreateMotion = false;
    rotate->Axis = axis;
    rotate->Axis.Normalize();
    rotate->AngleMin = angleMin;
    rotate->AngleMax = angleMax;
    return rotate.Get();
}

CMwNodRef<CFuncTree> NewManualTranslate(const GmVec3& start, const GmVec3& end)
{
    const CMwNodRef<CFuncTreeTranslate> translate = new CFuncTreeTranslate;
    translate->AutoCreateMotion = false;
    translate->StartPoint = start;
    translate->EndPoint = end;
    return translate.Get();
}

void CFuncTreeSubVisualSequence::Apply(float x, CPlugTree& tree, CFuncStateRef&)
{
    constexpr u32 kLast = 0xFFF;
    u32 first = 0, second = 0;
    float blend = 0;
    if (SubKeys) {
        SKeySpan span;
        const auto& keys = SubKeys->Track.Keys;
        // The emptiness test must come first, because back() needs a key. With the last key at
        // time 2000, x = 0.5 looks up time 1000. If no keys are found, the frames shown before
        // stay.
        if (keys.empty() || !SubKeys->FindKeyFactor(x * keys.back().Time, &span)) return;
        first = keys[span.Prev].Value;
        second = keys[span.Next].Value;
        blend = span.Factor;
    } else {
        // Limiting start first keeps the bounds of clamp in order. An end below start counts as
        // start.
        const u32 start = std::min(SimpleModeStartIndex, kLast), end = std::clamp(SimpleModeEndIndex, start, kLast);
        // Looping adds one step, in which the last frame blends into the first. With frames 2 to 5
        // and x = 0.9, looping gives 2 + 4 * 0.9 = 5.6: frame 5 blends into frame 2 by 0.6. At x =
        // 1, frame 5 is capped at end and frame 2 has the full blend. Without looping, x = 1 gives
        // frame 5 alone.
        const float at = float(start) + float(end - start + SimpleModeIsLooping) * ClampReal(x, 0, 1);
        first = std::min(u32(at), end);
        second = first < end ? first + 1 : SimpleModeIsLooping ? start : end;
        if (first != second) blend = at - float(first);
    }
    // Values from the keys have no limit so far, unlike those of the simple mode, so both numbers
    // are capped here.
    tree.ShownFrames.SubVisualIndex1 = std::min(first, kLast);
    tree.ShownFrames.SubVisualIndex2 = std::min(second, kLast);
    tree.ShownFrames.Blend = UnitToByte(blend);
}
