#include "game/replays/ghost_character.h"

#include "core/archive.h"
#include "game/replays/ghost.h"
#include "scene/characters/mgr_char_vis.h"
#include "scene/characters/toy_character.h"
#include "scene/scene.h"

CGhostCharacter::CGhostCharacter(const CGameGhost& ghost)
{
    try {
        m_Format.ReadFromGhost(ghost);
    } catch (const CClassicBufferException&) { // then its samples are damaged, too
        m_Format = {};
    }
}

bool CGhostCharacter::Show(CSceneToyCharacter& toy, const SGhostSamples& samples, s64 nowNs, const SLook& look)
{
    constexpr u32 kDisplayMode = 7u << 28, kBodyMode = 2u << 28;
    SCharVisInstance* const instance = toy.GetCharVis();
    auto* const manager = toy.Scene ? toy.Scene->GetManager<CSceneMgrCharVis>() : nullptr;
    if (!instance || !manager) return false;
    m_Frame.SampleAt(samples, m_Format, nowNs, &m_LastNs);
    if (m_Frame.Characters.empty()) return false;
    m_Frame.SetPlayer(look.Player);
    m_Frame.AddTime(s32(toy.Scene->GetTime() - u32(nowNs / kNsPerMs)));
    if (look.TeamColor) {
        const float hue = GmVec3().SetHsvFromRgb(*look.TeamColor).x;
        m_Frame.SetTint({ hue, hue });
    }

    SSceneCharVisState& state = m_Frame.Characters[0];
    const bool isShown = state.VisFlags & kDisplayMode;
    if (isShown && look.ShowsBody) state.VisFlags = (state.VisFlags & ~kDisplayMode) | kBodyMode;
    instance->State = state;
    instance->IsLookSuppressed = look.NoLight;
    const auto& events = m_Frame.CharacterEvents.Events;
    manager->Events.Events.insert(manager->Events.Events.end(), events.begin(), events.end());
    return isShown;
}
