#include "game/replays/ghost_character.h"

#include "core/archive.h"
#include "game/replays/ghost.h"
#include "scene/bullets/mgr_bullet_vis.h"
#include "scene/characters/mgr_char_vis.h"
#include "scene/characters/toy_character.h"
#include "scene/scene.h"

#include <algorithm>

CGhostCharacter::CGhostCharacter(const CGameGhost& ghost)
{
    try {
        m_Format.ReadFromGhost(ghost);
    } catch (const CClassicBufferException&) {
        // the ghost is damaged: ReadSample leaves out the samples that it cannot read
        m_Format = {};
    }
}

constexpr u32 kDisplayMode = 7u << 28, kDimmedMode = 2u << 28;

void CGhostCharacter::Hide(const CSceneToyCharacter& toy)
{
    if (SCharVisInstance* const instance = toy.GetCharVis()) instance->State.VisFlags &= ~kDisplayMode;
}

// Matches the kinds of bullets in the recording with those of the scene by their names, because the scene may number
// them differently.
void CGhostCharacter::MatchBulletModels(std::span<const CMwId> sceneBulletModels)
{
    if (std::ranges::equal(m_SceneBulletModels, sceneBulletModels)) return;
    m_SceneBulletModels.assign(sceneBulletModels.begin(), sceneBulletModels.end());
    m_Format.BuildRemap(m_SceneBulletModels);
}

static void ShowShots(const SGameGhostFrame& frame, u32 listener, CSceneMgrBulletVis& bullets)
{
    constexpr u32 kHasEnded = 1 << 16, kIsResting = 1 << 17;
    for (const SSceneLocatedState& gun : frame.Guns)
        bullets.Guns.push_back({ { gun.Id }, u8(gun.ModelAndHue >> 8), gun.Location, listener });
    for (const SSceneTimedState& bullet : frame.Bullets)
        bullets.Bullets.push_back(
            { { bullet.Id },
              u8(bullet.ModelAndHue),
              (bullet.ModelAndHue & kHasEnded) != 0,
              (bullet.ModelAndHue & kIsResting) != 0,
              bullet.Times[0],
              bullet.Times[1],
              bullet.Vectors[0],
              bullet.Vectors[1],
              bullet.TimeFactor != 0 ? bullet.TimeFactor : 1 }); // TimeFactor; old recordings have none
    // The second vector of a recorded event is the end of a beam, or the normal of a hit. So the shot gets this vector
    // twice, as `End` and as `Normal`.
    for (const SSceneEvent& event : frame.ShotEvents.Events) {
        const auto& [point, second, third] = event.Vectors;
        bullets.Events.push_back({ { event.Id },
                                   SSceneShotEvent::EType(event.Type),
                                   event.Time,
                                   point,
                                   second,
                                   third,
                                   second,
                                   ESurfaceId(event.SurfaceOrWeapon) });
    }
}

bool CGhostCharacter::ShowIfVisible(CSceneToyCharacter& toy, const SGhostSamples& samples, s64 nowNs, const SLook& look)
{
    SCharVisInstance* const instance = toy.GetCharVis();
    auto* const manager = toy.Scene ? toy.Scene->GetManager<CSceneMgrCharVis>() : nullptr;
    if (!instance || !manager) return false;
    auto* const bullets = toy.Scene->GetManager<CSceneMgrBulletVis>();
    if (bullets) MatchBulletModels(bullets->GetModelIds());
    // The animations of the character go on with the time of the scene. So if the replay has jumped to another moment,
    // they start anew, and the events in between are left out. A film that stands can only jump, but in the frame in
    // which it stops, it has still moved on.
    const float period = toy.Scene->GetPeriod(), lastPeriod = std::exchange(m_LastPeriod, period);
    const double mostSeconds = period != 0 || lastPeriod != 0 ? 1 : 0;
    if (m_LastNs == SGameGhostFrame::kUnset ||
        std::fabs(double(nowNs - m_LastNs) * 1e-9 - double(period)) > mostSeconds) {
        m_LastNs = SGameGhostFrame::kUnset;
        instance->HasJumped = true;
    }
    m_Frame.SampleAt(samples, m_Format, nowNs, &m_LastNs);
    if (m_Frame.Characters.empty()) return false;
    m_Frame.SetPlayer(look.ReservedPlayerId);
    m_Frame.AddTime(s32(toy.Scene->GetTime() - u32(nowNs / kNsPerMs)));
    if (look.ForcedTeamColor) {
        const float hue = GmVec3().SetHsvFromRgb(GmColor().SetLinearFromSrgb(*look.ForcedTeamColor)).x;
        m_Frame.SetTint({ hue, hue });
    }

    SSceneCharVisState& state = m_Frame.Characters[0];
    const bool isShown = state.VisFlags & kDisplayMode;
    if (isShown && look.IsDimmed) state.VisFlags = (state.VisFlags & ~kDisplayMode) | kDimmedMode;
    instance->State = state;
    instance->HidesGlowAndShield = look.NoLight;
    const auto& events = m_Frame.CharacterEvents.Events;
    manager->Events.Events.insert(manager->Events.Events.end(), events.begin(), events.end());
    if (bullets) ShowShots(m_Frame, instance->AudioGroupId, *bullets);
    return isShown;
}
