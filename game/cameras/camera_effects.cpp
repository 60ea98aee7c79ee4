/*
 * Moves and turns the camera's view by effects such as a shake. Update works out the shake from
 * the time and stores it, and Apply adds the stored values to a camera state, so Update has to run
 * first in each frame. A group passes the calls on to its effects through ForEach, which also
 * handles lists that change during a call.
 */
#include "game/cameras/camera_effects.h"

#include "core/chunk_rows.h"
#include "game/cameras/control_camera.h"

#include <algorithm>

// clang-format off
MW_CLASS_TABLE(CGameControlCameraEffect) = {
    .ClassId = 0x0306F000,
    .Factory = MwNew<CGameControlCameraEffect>,
    .Members = {
        ACTION(Reset),
        ACTION(Install),
        ACTION(Uninstall),
        FIELD(IsInstalled, .Access = kRead),
    },
};

// Only the two settings are saved, because Update works out the angles and the offset anew.
MW_CLASS_TABLE(CGameControlCameraEffectShake) = {
    .ClassId = 0x03071000,
    .Factory = MwNew<CGameControlCameraEffectShake>,
    .Members = {
        FIELD(OffsetPos),
        FIELD(Yaw),
        FIELD(Pitch),
        FIELD(Roll),
        FIELD(Speed),
        FIELD(Intensity),
    },
    .Chunks = { {0x000, kSaved, STORES(it.Intensity, it.Speed)} },
};

MW_CLASS_TABLE(CGameControlCameraEffectGroup) = {
    .ClassId = 0x03070000,
    .Factory = MwNew<CGameControlCameraEffectGroup>,
    .Members = {
        NODE(Effects, CGameControlCameraEffect, .Access = kReadWrite | kAdd | kRemove, ADD(AppendEffect),
             SUB(RemoveEffectByHand)),
    },
    .Chunks = { {0x000, kSaved, RUNS(archive.DoNodList(&it.Effects))} },
};
// clang-format on

void CGameControlCameraEffectShake::Install()
{
    Super::Install();
    // Clears what an earlier run has left, so that the view stays unshaken until the next Update.
    Reset();
}

void CGameControlCameraEffectShake::Reset()
{
    Yaw = Pitch = Roll = 0;
    OffsetPos = {};
}

void CGameControlCameraEffectShake::Update(u32 timeMs, float)
{
    if (!GetIsInstalled()) return;
    // Four waves with different periods, so that the shake does not seem to repeat. The phase is a double, because a
    // float could not tell the frames apart after days.
    const double phase = double(timeMs) * 0.001 * double(Speed) * 6.2831855;
    // At a Speed of 1, `frequency` is in waves per second: 1.13 gives a wave of about 0.88
    // seconds. The result stays within `size` times Intensity.
    const auto getWave = [&](float size, double frequency) {
        return size * float(std::cos(frequency * phase)) * Intensity;
    };
    const float b = getWave(0.0068f, 1.13), d = getWave(0.0056f, 1.27);
    const float g = getWave(0.0044f, 1.42), h = getWave(0.0032f, 1.58);
    // Each axis mixes two of the waves. At time 0 all cosines are 1, so with an Intensity of 1 the
    // offset is (0.0076, 0.0088, 0.0112).
    OffsetPos = { h + g, h + d, g + b };
    Yaw = h + b;
    Pitch = g + d;
    Roll = g;
}

void CGameControlCameraEffectShake::Apply(SGameCameraState* state) const
{
    GmIso4& location = state->Desc.Location;
    location.Transl += OffsetPos;
    // Only the rotation is multiplied, so the position set above is not turned about the origin.
    location.GmMat3::MultLeft(GmMat3().SetFromQuat(GmQuat().SetFromEuler(Yaw, Pitch, Roll)));
}

template <class F> void CGameControlCameraEffectGroup::ForEach(F call) const
{
    // A nested call returns here without clearing the flag, which belongs to the outer call.
    if (std::exchange(m_IsVisited, true)) return;
    // Counts by index and reads the size each time, because a call may change the list and make
    // iterators invalid.
    for (u32 i = 0; i < Effects.size(); ++i)
        // The effect is held, in case the call removes it from the group.
        if (const CMwNodRef<CGameControlCameraEffect> effect = Effects[i]) call(*effect);
    m_IsVisited = false;
}

void CGameControlCameraEffectGroup::Install()
{
    Super::Install();
    ForEach([](CGameControlCameraEffect& effect) { effect.Install(); });
}

void CGameControlCameraEffectGroup::Uninstall()
{
    // The effects go first and the group's own flag last, the reverse of Install.
    ForEach([](CGameControlCameraEffect& effect) { effect.Uninstall(); });
    Super::Uninstall();
}

void CGameControlCameraEffectGroup::Update(u32 timeMs, float period)
{
    ForEach([=](CGameControlCameraEffect& effect) { effect.Update(timeMs, period); });
}

void CGameControlCameraEffectGroup::Reset()
{
    ForEach([](CGameControlCameraEffect& effect) { effect.Reset(); });
}

void CGameControlCameraEffectGroup::Apply(SGameCameraState* state) const
{
    // The flag of each effect decides, not that of the group. An effect added after the group's
    // Install has no influence until it is installed itself.
    ForEach([state](const CGameControlCameraEffect& effect) {
        if (effect.GetIsInstalled()) effect.Apply(state);
    });
}

u32 CGameControlCameraEffectGroup::AddEffect(CGameControlCameraEffect& effect, u32 index)
{
    // The default index of 0xFFFFFFFF becomes the size, which appends. In a list of two, an index
    // of 5 becomes 2.
    index = std::min(index, u32(Effects.size()));
    Effects.insert(Effects.begin() + index, &effect);
    return index;
}

void CGameControlCameraEffectGroup::AppendEffect(CGameControlCameraEffect* effect)
{
    if (effect) AddEffect(*effect);
}

bool CGameControlCameraEffectGroup::RemoveEffectAt(u32 index)
{
    if (index >= Effects.size()) return false;
    Effects.erase(Effects.begin() + index);
    return true;
}

bool CGameControlCameraEffectGroup::RemoveEffect(const CGameControlCameraEffect& effect)
{
    // If the effect is not in the list, the index equals the size, and RemoveEffectAt returns
    // false. If it is there twice, only the first entry goes.
    return RemoveEffectAt(
        u32(std::ranges::find(Effects, &effect, &CMwNodRef<CGameControlCameraEffect>::Get) - Effects.begin()));
}
