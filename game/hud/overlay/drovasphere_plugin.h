#pragma once

#include "control/frame.h"
#include "game/hud/layer_pages.h"
#include "game/menus/system_overlay.h"
#include "net/http/client.h"

class CGameScriptHandlerDrovaSphere;
class CScript;
class CScriptExecutionContext;

// An event that a page of the plug-in has sent to its script.
class CGameDrovaspherePluginEvent : public CMwNod {
    MW_CLASS(CGameDrovaspherePluginEvent, CMwNod)

    enum class EType : u32 { LayerCustomEvent };

    EType Type = EType::LayerCustomEvent;
    CFastStringInt CustomEventType;
    CFastBuffer<CFastStringInt> CustomEventData;
};
template <> inline constexpr SMwEnum EnumOf<CGameDrovaspherePluginEvent::EType> = { "EType", { "LayerCustomEvent" } };

// A script of the platform, which runs beside menus and game, and shows pages in the system overlay. It can write to
// the player's friends in the player's name, so it is only loaded over a secure connection, or from this machine.
class CGameDrovaspherePlugin : public CMwNod, public SGameOverlayPlugin {
    MW_CLASS(CGameDrovaspherePlugin, CMwNod)

    ~CGameDrovaspherePlugin() override { Unload(); }

    void Load(const CFastStringInt& url, CControlContainer* barFrame, CControlContainer* frame) override;
    void Unload() override;
    const CFastStringInt& GetUrl() const override { return m_Url; }
    void Update(u32 nowMs) override;
    bool ForcesToolBar() const override { return ToolBarForceShow; }

private:
    void Compile(const CFastString& text);
    void TakePageEvents();
    void RunScript(u32 nowMs);
    void ShowLayers();

    CGamePlayerInfo* GetLocalUser() const;
    CGameScriptBuddiesManager* GetBuddiesManager() const;
    bool IsToolBarActive() const;
    CFastString GetCurrentLocalDateText() const;
    EMwParamResult UILayerCreate(CGamePlaygroundUILayer*& layer);
    EMwParamResult UILayerDestroy(CGamePlaygroundUILayer* layer);
    void UILayerDestroyAll() { UILayers.clear(); }

    CFastStringInt m_Url;
    CMwNodLink<CControlFrame> m_BarFrame, m_Frame;
    std::unique_ptr<CNetHttpClient> m_Client;
    CMwNodRef<CNetHttpResult> m_Download;
    CMwNodRef<CGameScriptHandlerDrovaSphere> m_PageHandler;
    CScript* m_Script = nullptr; // the script engine owns the script and its context
    CScriptExecutionContext* m_Context = nullptr;

    s32 Now = -1; // in ms, during the script's turn in each frame; otherwise -1
    bool ToolBarForceShow = false;
    CFastBuffer<CMwNodRef<CGameDrovaspherePluginEvent>> PendingEvents;
    CGameUILayers UILayers;
    u16 m_LastLayerNumber = kLowestScriptLayerNumber;
    std::unique_ptr<CLayerPages> m_Pages;
};
