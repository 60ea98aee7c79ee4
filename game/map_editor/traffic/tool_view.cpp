/*
 * Gives map editor tools a ray from the mouse into the scene, buttons bound to their members, and
 * two guards that change the screen or the scene for as long as they exist.
 */
#include "game/map_editor/traffic/tool_view.h"

#include "control/lookup.h"
#include "game/editors/edit_view_context.h"
#include "game/map_editor/cursor/picking.h"
#include "game/map_editor/editor_common.h"
#include "game/scene/game_scene.h"
#include "scene/characters/solid_scenery.h"
#include "scene/pocs/camera.h"
#include "scene/scene3d.h"

std::optional<GmVec3> CastCursorRay(const CGameCtnEditorCommon& editor, float addedHeight)
{
    constexpr float kReach = 1000;
    const CHmsCollZone* const zone = editor.GameScene ? editor.GameScene->GetMgrCollision() : nullptr;
    const auto ray = GetMouseView(editor).GetCursorRay();
    if (!zone || !ray) return {};
    const SHmsCollHit hit = zone->FindFirstContact(kSolidScenery, { ray->Origin, ray->Direction * kReach });
    if (!hit) return {};
    return hit.Point + GmVec3{ 0, addedHeight, 0 };
}

void BindToolButtons(const CGameCtnEditorCommon& editor, CMwNod& tool, std::span<const SToolButton> buttons)
{
    for (const auto& [control, member] : buttons)
        BindControlMember(FindControlByName(editor.FrameRoot.Get(), control), &tool, member);
    UpdateBindingsForOwner(editor.FrameRoot.Get(), tool, true);
}

// Climbs from the button to the root and collects the visible siblings at each level, so the
// button and the frames around it stay. If the button is missing, all visible children of the root
// are hidden.
CHiddenControls::CHiddenControls(const CGameCtnEditorCommon& editor, std::string_view button)
{
    const CMwNodRef<CControlContainer> root = editor.FrameRoot;
    const CControlBase* kept = FindControlByName(root.Get(), button);
    for (const CControlContainer* frame = kept ? kept->GetParent() : root.Get(); frame; frame = kept->GetParent()) {
        // Controls that are hidden already are left out, or the destructor would show them.
        for (const CMwNodRef<CControlBase>& child : frame->GetChilds())
            if (child.Get() != kept && child->GetIsVisible()) m_Hidden.emplace_back(child.Get());
        kept = frame;
        if (kept == root.Get()) break;
    }
    for (const auto& control : m_Hidden) SetControlVisible(control.Get(), false);
}

CHiddenControls::~CHiddenControls()
{
    for (const auto& control : m_Hidden) SetControlVisible(control.Get(), true);
}

CShownHelper::CShownHelper(CScene& scene, const CMwNodRef<CSceneHelperMgr>& helper) : m_Scene(&scene), m_Helper(helper)
{
    if (helper) scene.Helpers.ExtraHelpers.push_back(helper);
}

CShownHelper::~CShownHelper()
{
    // The scene may be gone before this object, and then there is no list to clean up.
    if (m_Scene) std::erase(m_Scene->Helpers.ExtraHelpers, m_Helper);
}
