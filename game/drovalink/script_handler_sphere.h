#pragma once

#include "game/drovalink/script_handler_browser.h"
#include "game/page_address.h"

enum class EDrovaSphereContext : u32 {
    MenuStartUp,
    MenuDrovaSphere,
    MenuDrovaTitleMain,
    MenuProfile,
    MenuPlayerPage,
    MenuSolo,
    MenuLocal,
    MenuMulti,
    MenuGroup,
    MenuEditors,
    EditorPainter,
    EditorTrack,
    EditorZizuzUzeveda,
    Solo,
    SoloLoadScreen,
    Multi,
    MultiLoadScreen,
    MenuCustom,
    Unknown,
};
template <>
inline constexpr SMwEnum EnumOf<EDrovaSphereContext> = {
    "EContext",
    { "MenuStartUp", "MenuDrovaSphere", "MenuDrovaTitleMain", "MenuProfile", "MenuPlayerPage", "MenuSolo", "MenuLocal",
      "MenuMulti", "MenuGroup", "MenuEditors", "EditorPainter", "EditorTrack", "EditorZizuzUzeveda", "Solo",
      "SoloLoadScreen", "Multi", "MultiLoadScreen", "MenuCustom", "Unknown" }
};

// The script handler for pages of the platform and of titles. The scripts of these pages know where the player is in
// the menus, and can change the volume of the music, and the subpage: the news in the system overlay.
class CGameScriptHandlerDrovaSphere : public CGameScriptHandlerBrowser {
    MW_CLASS(CGameScriptHandlerDrovaSphere, CGameScriptHandlerBrowser)

    // `isTrusted`: the page belongs to CGameDrovaspherePlugin, and so may do some things without asking the player.
    explicit CGameScriptHandlerDrovaSphere(SGameDrovalinkHost& host, bool isTrusted = false)
        : CGameScriptHandlerBrowser(host), m_IsTrusted(isTrusted)
    {
    }
    ~CGameScriptHandlerDrovaSphere() override;

private:
    bool IsTrusted() const override { return m_IsTrusted; }
    EDrovaSphereContext GetContext() const;
    CFastString GetMenuFrame() const { return m_Host.GetMenus().Frame; }
    CFastString GetDialogFrame() const { return m_Host.GetMenus().DialogFrame; }
    CFastString GetSystemDialogFrame() const { return m_Host.GetMenus().SystemDialogFrame; }
    bool IsClassicDialogDisplayed() const { return m_Host.GetMenus().IsBasicDialogShown; }
    u32 GetGameWill() const { return m_Host.GetGameWill(); }
    float GetMusicVolume() const;
    void SetMusicVolume(const float& volume);
    CFastStringInt GetSubPageUrl() const;
    void SetSubPageUrl(const CFastStringInt& urlInOverlay);
    bool GetAddsPlayerInfos() const { return s_UnusedAddsPlayerInfos; }
    void SetAddsPlayerInfos(const bool& adds) { s_UnusedAddsPlayerInfos = adds; }
    CGameDrovalinkPage* GetSubPage() const;
    void SubPageReload();

    const bool m_IsTrusted;
    // `m_PageMusicVolume` is the volume that the handler's pages have set for the music. `m_FormerSubPage` is the
    // subpage that was open before a page set another one. The destructor undoes both changes. If `m_IsTrusted`, both
    // members stay empty.
    std::optional<float> m_PageMusicVolume;
    std::optional<SPageAddress> m_FormerSubPage;
    static inline bool s_UnusedAddsPlayerInfos = false; // has no effect, but scripts may set this value
};
