#pragma once

#include "control/base.h"
#include "core/nod_link.h"
#include "input/desc.h"
#include "input/keys.h"

#include <optional>

class CGameCtnEditorCommon;
class CScene;
class CSceneHelperMgr;

// What the editors of traffic and of bodies have in common.

// Returns the point of the ground, or of another solid part of the map, at which the mouse points, raised by
// `addedHeight`. Returns none if there is none within 1000 m.
std::optional<GmVec3> CastCursorRay(const CGameCtnEditorCommon& editor, float addedHeight);
inline bool IsTyped(const SInputValue& event, SInputKey key)
{
    return event.Input == Input("_TextChar") && event.Value == key << 16;
}
inline bool IsPressed(const SInputValue& event, SInputName button)
{
    return event.Input == Input(button) && event.Value != 0;
}

struct SToolButton {
    const char *Control, *Member; // a control's name, and the member of the tool that it is bound to
};
void BindToolButtons(const CGameCtnEditorCommon& editor, CMwNod& tool, std::span<const SToolButton> buttons);

// Hides the editor's screen while it lives, except for one button: the one that ends a preview.
class CHiddenControls {
public:
    CHiddenControls(const CGameCtnEditorCommon& editor, std::string_view button);
    ~CHiddenControls();
    CHiddenControls(const CHiddenControls&) = delete;

private:
    std::vector<CMwNodLink<CControlBase>> m_Hidden;
};

// For as long as this object exists, `helper` draws in the scene, for example the lanes of the traffic.
class CShownHelper {
public:
    CShownHelper(CScene& scene, const CMwNodRef<CSceneHelperMgr>& helper);
    ~CShownHelper();
    CShownHelper(const CShownHelper&) = delete;

private:
    const CMwNodLink<CScene> m_Scene;
    const CMwNodRef<CSceneHelperMgr> m_Helper;
};
