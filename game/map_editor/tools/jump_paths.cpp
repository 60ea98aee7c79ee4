/*
 * Simulates the flight of a character to a target and keeps each path by target and curve, so that
 * a repeated request costs only a lookup.
 */
#include "game/map_editor/tools/jump_paths.h"

#include "game/application/ctn_app.h"
#include "game/map/document/challenge.h"
#include "game/map/object_info.h"
#include "game/map_editor/editor_common.h"
#include "game/mobils/skinned_mobils.h"
#include "plug/character/char_phy_model.h"
#include "scene/characters/mgr_char_phy.h"
#include "scene/characters/trajectory.h"

#include <cmath>

CJumpPaths::CJumpPaths(const CGameCtnEditorCommon& editor)
{
    const auto player = editor.App->MobilFactory->GetVehicleOfMap(editor.Challenge.Get());
    const auto* const versions = NodAs<CMwRefBuffer>(player ? player->PhyModel.Get() : nullptr);
    // Without a buffer of model versions the character stays null, and GetPath then returns empty
    // paths.
    if (versions) m_Character = CSceneMgrCharPhy::SelectModelVersion({}, false, *versions);
}

const CFastBuffer<GmVec3>& CJumpPaths::GetPath(const GmVec3& target, float curve)
{
    constexpr u32 kStepMs = 25;
    // A std::map does not move its elements, so a returned reference stays valid when later calls
    // add more paths.
    const auto [known, isNew] = m_Paths.try_emplace({ target.x, target.y, target.z, curve });
    if (isNew && m_Character) {
        const SCharLaunch launch = SolveLaunch(*m_Character, target, curve, kStepMs);
        SCharPhyState start;
        start.WorldVel = launch.Velocity;
        const u32 durationMs = u32(std::lround(launch.Seconds * 1000));
        known->second = SimulateTrajectory(*m_Character, start, durationMs, kStepMs).Positions;
    }
    return known->second;
}
