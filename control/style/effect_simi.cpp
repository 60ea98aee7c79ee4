/*
 * Samples a list of timed keys and applies the result to a control. Evaluate stores the sampled
 * values in the parameter object of that control, and the later steps read them from there, so it
 * has to run before them. For a visual control, Apply places the copies of its trees and changes
 * their colours. For a container, ApplyToChildLocation moves the direct children instead. The keys
 * belong to the effect and are shared by the controls that use it.
 */
#include "control/style/effect_simi.h"

#include "control/container.h"
#include "control/style/effect_master.h"
#include "core/chunk_rows.h"

#include <algorithm>
#include <cmath>

// clang-format off
#define KEY_VALUE(type, name) VALUE(type, name, GET(GetOfKey<&SValue::name>), .Set = SetterOf<&Self::SetOfKey<&SValue::name, type>>(&Self::SetOfKey<&SValue::name, type>))

// Chunks 0x000 to 0x002 hold keys of growing size. From 0x003 on the keys stay the same and only
// the fields after them grow. Only 0x005 is saved; the others keep older files readable.
MW_CLASS_TABLE(CControlEffectSimi) = {
    .ClassId = 0x07010000,
    .Factory = MwNew<CControlEffectSimi>,
    .Members = {
        FIELD(IsInterpolated),
        FIELD(Centered),
        FIELD(ColorBlendMode),
        FIELD(IsContinousEffect),
        VALUE(u32, KeyCount, .Access = kRead, GET(GetKeyCount)),
        FIELD(CurrentKey),
        ACTION(InsertKey),
        ACTION(RemoveKey),
        VALUE(float, Time, GET(GetTime), SET(SetTime)),
        KEY_VALUE(float, Rot),
        KEY_VALUE(GmVec2, Pos),
        KEY_VALUE(GmVec2, Scale),
        KEY_VALUE(float, Depth),
        KEY_VALUE(float, Opacity),
        KEY_VALUE(float, ColorBlend),
        KEY_VALUE(GmColor, Color),
    },
    .Chunks = {
        {0x000, kReadOnly, RUNS(it.ArchiveKeys(archive, 0); DoFields(archive, it.Centered))},
        {0x001, kReadOnly, RUNS(it.ArchiveKeys(archive, 1); DoFields(archive, it.Centered))},
        {0x002, kReadOnly, RUNS(it.ArchiveKeys(archive, 2); DoFields(archive, it.Centered))},
        {0x003, kReadOnly, RUNS(it.ArchiveKeys(archive, 3); DoFields(archive, it.Centered, it.ColorBlendMode))},
        {0x004, kReadOnly, RUNS(
            it.ArchiveKeys(archive, 3);
            DoFields(archive, it.Centered, it.ColorBlendMode, it.IsContinousEffect))},
        {0x005, kSaved, RUNS(
            it.ArchiveKeys(archive, 3);
            DoFields(archive, it.Centered, it.ColorBlendMode, it.IsContinousEffect, it.IsInterpolated))},
    },
};
// clang-format on

namespace {

// One for each control, so that controls which share an effect can be at different times.
struct SParamEffectSimi : SParamEffect {
    SKeySpan Span;
    CControlEffectSimi::SValue Value;
    GmVec3 Center; // the middle of what is shown; only set for a container
};

} // namespace

void CControlEffectSimi::OnCreate()
{
    // A new effect starts with two keys, at 0 and 1 s, both with values that change nothing.
    Keys.Keys.resize(2);
    Keys.Keys[1].Time = 1;
}

void CControlEffectSimi::ArchiveKeys(CClassicArchive& archive, u32 version)
{
    // Six floats, 24 bytes, are what a key takes in version 0: time, two for the position,
    // rotation, two for the scale. Later versions only add to that.
    archive.DoCount(&Keys.Keys, 6 * sizeof(float));
    for (SKeyVal& key : Keys.Keys) {
        SValue& value = key.Value;
        DoFields(archive, key.Time, value.Pos, value.Rot, value.Scale);
        // The order of these reads is the file format. New values go at the end under a higher
        // version.
        if (version >= 1) DoFields(archive, value.Opacity);
        if (version >= 2) DoFields(archive, value.Depth);
        if (version >= 3) DoFields(archive, value.ColorBlend, value.Color);
    }
}

// Editing the keys.

CControlEffectSimi::SKeyVal* CControlEffectSimi::FindKey()
{
    const u32 count = GetKeyCount();
    if (count == 0) return nullptr;
    // The clamped index is stored, not just used: with three keys, a `CurrentKey` of 9 becomes 2.
    // The pointer returned is only good until keys are added or removed.
    CurrentKey = std::min(CurrentKey, count - 1);
    return &Keys.Keys[CurrentKey];
}

CControlEffectSimi::SKeyVal CControlEffectSimi::GetKey() const
{
    // Even reading goes through FindKey and so may clamp `CurrentKey`, hence the cast.
    const SKeyVal* const key = const_cast<CControlEffectSimi*>(this)->FindKey();
    return key ? *key : SKeyVal();
}

void CControlEffectSimi::SetTime(float time)
{
    // Infinite times and NaN are ignored, since Sample computes with the key times.
    if (SKeyVal* key = FindKey(); key && std::isfinite(time)) key->Time = time;
}

void CControlEffectSimi::InsertKey()
{
    const u32 count = GetKeyCount();
    SKeyVal key;
    // The first key gets the default time, and the second copies the first and comes 1 s later.
    if (count < 2) {
        if (count == 1) key = Keys.Keys[0];
        key.Time += count == 1 ? 1 : 0;
        Keys.Keys.push_back(key);
        return;
    }
    // The new key needs a key after it, so the last key is not allowed here. With keys at 0 and 1
    // and `CurrentKey` 1, this gives 0 and the new key lands at 0.5. It copies the values of the
    // earlier key and does not mix the two.
    CurrentKey = std::min(CurrentKey, count - 2);
    key = Keys.Keys[CurrentKey];
    key.Time = (key.Time + Keys.Keys[CurrentKey + 1].Time) / 2;
    Keys.Keys.insert(Keys.Keys.begin() + CurrentKey + 1, key);
}

void CControlEffectSimi::RemoveKey()
{
    if (GetKeyCount() <= 2) return;
    // Called only to bring `CurrentKey` into range before it is used as an index.
    FindKey();
    Keys.RemoveKey(CurrentKey);
}

// The running effect.

bool CControlEffectSimi::AcceptsControl(const CControlBase& control) const
{
    return IsVisualControl(control) || control.IsContainer();
}

std::unique_ptr<SParamEffect> CControlEffectSimi::NewParam(CControlBase&)
{
    return std::make_unique<SParamEffectSimi>();
}

void CControlEffectSimi::OnStart(CControlBase&, SParamEffect& param)
{
    // Forgets the interval of the last run, because a new run begins at another time.
    static_cast<SParamEffectSimi&>(param).Span = {};
}

CControlEffectSimi::SValue CControlEffectSimi::Sample(float seconds, SKeySpan* span) const
{
    if (GetKeyCount() == 0) return {};
    const float period = Keys.GetLastTime();
    // Wraps the time into one period: with a last key at 2 s, 5 becomes 1 and -0.5 becomes 1.5. A
    // period of zero would make fmod return NaN, so the time is then 0.
    if (IsContinousEffect) {
        seconds = period > 0 ? std::fmod(seconds, period) : 0;
        if (seconds < 0) seconds += period;
    }
    // `span` receives the two keys and the factor between them, so it must not be null.
    if (!Keys.GetInterpolation(seconds, span)) return {};
    const SValue &from = Keys.Keys[span->Prev].Value, &to = Keys.Keys[span->Next].Value;
    if (!IsInterpolated) return from;
    const float factor = span->Factor;
    const auto mix = [factor](float a, float b) { return a + (b - a) * factor; };
    return { { mix(from.Pos.x, to.Pos.x), mix(from.Pos.y, to.Pos.y) },
             mix(from.Rot, to.Rot),
             { mix(from.Scale.x, to.Scale.x), mix(from.Scale.y, to.Scale.y) },
             mix(from.Depth, to.Depth),
             mix(from.Opacity, to.Opacity),
             mix(from.ColorBlend, to.ColorBlend),
             { mix(from.Color.r, to.Color.r), mix(from.Color.g, to.Color.g), mix(from.Color.b, to.Color.b) } };
}

bool CControlEffectSimi::Evaluate(CControlBase& control, SParamEffect& param, float seconds)
{
    auto& simi = static_cast<SParamEffectSimi&>(param);
    // For a container, the centre is worked out here once and then used for each child. An empty
    // box keeps the centre from before.
    if (const GmBoxAligned box = control.IsContainer() && Centered ? control.ComputeBox() : GmBoxAligned();
        !box.IsEmpty())
        simi.Center = GmVec3(box.Center).MultIso4(control.GetLocation());
    simi.Value = Sample(seconds, &simi.Span);
    // A continuous effect reports its end at every call. It therefore stops in the first frame
    // after it is told to end, while another effect plays up to its last key.
    return IsContinousEffect || GetKeyCount() == 0 || seconds >= Keys.GetLastTime() - kKeyTolerance;
}

// The scale comes before the turn, because existing files expect this order.
GmIso4 CControlEffectSimi::SValue::GetLocation() const
{
    // With a quarter turn and scale (2, 1), the point (1, 0) is first stretched to (2, 0) and then
    // lands on (0, -2), while (0, 1) lands on (1, 0).
    GmIso4 location;
    location.RotL1C1 = std::cos(Rot) * Scale.x;
    location.RotL2C1 = std::sin(Rot) * Scale.y;
    location.RotL1C2 = -std::sin(Rot) * Scale.x;
    location.RotL2C2 = std::cos(Rot) * Scale.y;
    location.Transl = { Pos.x, Pos.y, Depth };
    return location;
}

GmIso4 CControlEffectSimi::Transform(const GmIso4& location, const GmVec3& center, const SParamEffect& param) const
{
    // With scale 2 and centre 2, a location at 1 becomes -1, then -2, then 0, and one at 3 becomes
    // 4. The centre itself stays in place.
    GmIso4 moved = location;
    if (Centered) moved.Transl -= center;
    moved.MultLeft(static_cast<const SParamEffectSimi&>(param).Value.GetLocation());
    if (Centered) moved.Transl += center;
    return moved;
}

void CControlEffectSimi::Apply(CControlBase& control, SParamEffect& param)
{
    // Containers stop here, as their children are moved in ApplyToChildLocation.
    if (!IsVisualControl(control) || !control.EffectState) return;
    const std::vector<CPlugTree*> sources = control.GetTreesForEffects();
    // The middle is taken over the visible trees together, so that several trees turn and scale as
    // one.
    GmBoxAligned all;
    for (const CPlugTree* source : sources)
        if (source && source->Flags.IsVisible) all.AddBox(source->BBox);
    const GmVec3 center = all.IsEmpty() ? GmVec3() : all.Center;
    // Starts from the location of the source in each frame, so the changes do not add up on the
    // copy.
    for (const CPlugTree* source : sources)
        if (CPlugTree* copy = source ? control.EffectState->FindCopy(*source) : nullptr)
            copy->SetLocation(Transform(source->Flags.UseLocation ? source->Location : GmIso4(), center, param));
    ModulateTreeColors(control, param);
}

// Only moves the direct children. Controls deeper down move with their container.
void CControlEffectSimi::ApplyToChildLocation(CControlContainer&, std::span<const u32> path, SParamEffect& param,
                                              GmIso4& location)
{
    if (path.size() == 1) location = Transform(location, static_cast<SParamEffectSimi&>(param).Center, param);
}

GmVec4 CControlEffectSimi::ModulateColor(const SParamEffect& param, const GmVec4& color, float) const
{
    const SValue& value = static_cast<const SParamEffectSimi&>(param).Value;
    const bool isSet = ColorBlendMode == EColorBlendMode::Set;
    // With a drawn value of 0.8, a key value of 0.5 and a blend of 0.5, Set gives 0.65. Mult aims
    // at 0.4 and gives 0.6. A blend of 0 leaves the colour as drawn in both modes.
    const auto blend = [&](float drawn, float key) {
        return drawn + ((isSet ? key : key * drawn) - drawn) * value.ColorBlend;
    };
    return { blend(color.x, value.Color.r), blend(color.y, value.Color.g), blend(color.z, value.Color.b),
             color.w * value.Opacity };
}
