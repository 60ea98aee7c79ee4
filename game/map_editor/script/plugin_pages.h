#pragma once

#include "control/frame.h"
#include "game/hud/layer_pages.h"
#include "game/map_editor/script/plugin_handler.h"

struct SInputValue;

// The pages that a plug-in lays over the screen of the editor: its own one, and the layers that its script makes.
// Layers of the type EditorPlugin stand together in a window, which the user can move.
class CPluginPages : public CMwNod {
    MW_PART(CPluginPages, CGameCtnEditorPluginScriptHandler)

    explicit CPluginPages(const CGameCtnEditorCommon& editor);
    ~CPluginPages() override;

    void Update(); // called in each frame
    void OnInputEvent(const SInputValue& event);
    const GmVec3& GetWindowPosition() const { return m_WindowPosition; }
    void SetWindowPosition(const GmVec3& position);
    // Finds the member path to a layer that the script has made, or to a control on the page of such a layer.
    bool FindLayerPath(const CMwNod& target, SMwMemberPath* path);

private:
    void Show();
    EMwParamResult UILayerCreate(CGamePlaygroundUILayer*& layer);
    EMwParamResult UILayerDestroy(CGamePlaygroundUILayer* layer);
    void UILayerDestroyAll() { UILayers.clear(); }
    CFastString GetDrovalinkText() const { return m_MainLayer ? m_MainLayer->GetPage() : CFastString(); }
    void SetDrovalinkText(const CFastString& text);
    CGameDrovalinkPage* GetDrovalinkPage() const;

    CGameUILayers UILayers;
    // m_MainLayer, m_Screen, m_Window and m_Pages are null where the editor has no place for pages.
    CMwNodRef<CGamePlaygroundUILayer> m_MainLayer;
    u16 m_LastLayerNumber = kLowestScriptLayerNumber;
    const CMwNodLink<CControlFrame> m_Screen;
    CMwNodRef<CControlFrame> m_Window;
    GmVec3 m_WindowPosition;
    std::unique_ptr<CLayerPages> m_Pages;
    std::vector<SLayerPlace> m_LayerPlaces;
    // How often the script has set DrovalinkText since its last pause. After ten times, further texts wait for the next
    // pause.
    u32 m_TextsOfRun = 0;
};
