#pragma once

#include "core/commands/routine.h"
#include "core/nod_link.h"
#include "core/text/text.h"

#include <optional>

class CGameMenu;
enum class ENetHttpContext : u32;

// Provides the documents, pictures, sounds and films of pages.
class SGameDrovalinkWeb {
public:
    // The pictures, sounds and films that pages use. `FindSystemData` returns null for an address that is new. The page
    // then adds an object for this address. Later pages use the same object if the address is on the web.
    virtual CSystemData* FindSystemData(const CFastString& url) = 0;
    virtual void AddSystemData(CSystemData& data) = 0;
    virtual void PausePageDownloads() {} // pauses each download for pages until a page asks for it again

    struct SRequest {
        CFastStringInt Url;
        ENetHttpContext Context;
        bool IsPost = false;
        CFastStringInt PostData = {};
        bool IsPostDataFile = false; // `PostData` is the name of a file whose content is sent
        bool HasDialogs = false;     // dialogs tell the player that the request takes time, and why it has failed
        // The request may only get a page to show. It ends without a page if the address leads to an action, or if the
        // player would have to pay for the page.
        bool MayOnlyShowPage = false;
        // The host of the page whose script has named the address. Not set if the player or the program has chosen the
        // address: see SPageAddress.
        std::optional<CFastString> OpenerWebHost = {};
    };
    // `Resource` is null if the request has failed or was cancelled, or if the address led to an action instead of a
    // page.
    struct SDocument {
        CMwNodRef<CGameDrovaNetResource> Resource;
        bool HasFailed = false;
    };
    virtual CMwRoutineOf<SDocument> GetDrovaNetResource(SRequest request) = 0;
    // Returns null if no document from `url` is known.
    virtual CGameDrovaNetResource* FindResourceByUrl(const CFastString& /*url*/) const { return nullptr; }
    virtual void EndPageTime() {} // stops counting how long the player reads the page
    virtual void InstallDrovalinkResourcePacks(bool /*withUserFolder*/) {} // adds packs of files that pages may show
    static inline SGameDrovalinkWeb* s_Web = nullptr;

protected:
    ~SGameDrovalinkWeb()
    {
        if (s_Web == this) s_Web = nullptr;
    }
};

// What pages ask of the program around them: the web, and actions for the player. The host outlives the pages. Pages do
// without the functions that the host does not override.
class SGameDrovalinkHost : public SGameDrovalinkWeb {
public:
    enum class EMedia { Image, Video, Audio };
    // Returns the priority of a download among those for pages. Smaller numbers come first.
    virtual u32 GetPriority(EMedia media) const { return media == EMedia::Audio ? 20 : 10; }

    struct SNamedUrl {
        CFastString Name, Url;
    };
    virtual std::vector<SNamedUrl> GetUrlsFromMasterServer() const { return {}; }

    // Types and functions for the scripts of pages.
    enum class EBuddyAction : u32 { Add, Invite, Remove };
    struct SBuddyResult {
        bool IsDone = false;
        CFastStringInt ErrorText;
    };
    virtual CMwRoutineOf<SBuddyResult> BuddyDo(EBuddyAction, CFastString /*login*/, bool /*isSilent*/) { return {}; }
    // Asks the player whether a page may add, invite or remove this friend in the player's name.
    virtual CMwRoutineOf<bool> AskAboutBuddyAction(EBuddyAction, CFastString /*login*/) { return {}; }
    virtual CMwRoutine AskAndAddBuddy() { return {}; } // adds a friend whose login the player types
    // shows the card of the current map, unless a dialog other than the menu of the running game is open
    virtual void ShowCurMapCard() {}

    // Where the player is in the menus.
    struct SMenus {
        const CGameMenu *Top = nullptr, *Main = nullptr, *BasicDialogs = nullptr;
        bool IsMainShown = false, IsBasicDialogShown = false;
        u32 CurrentMenuPage = 0; // the EMenuPage of the visible page or, if it has none, of the page that has led to it
        CFastString Frame = "Unassigned", DialogFrame = "Unassigned", SystemDialogFrame = "Unassigned";
    };
    virtual SMenus GetMenus() const { return {}; }
    virtual u32 GetGameWill() const { return 0; }
    CMwNodLink<CGameDrovalinkScriptHandler> InGameHandler; // for pages over the running game; null if no game runs
    virtual CGameSystemOverlay* GetSystemOverlay() const { return nullptr; }

    // Functions for the browser, which finds the host by `s_Current`, and stays closed while there is none.
    virtual bool AllowsBrowser() const { return true; }
    virtual CFastStringInt GetHomeUrl() const { return {}; }
    // The keys of the menus are in force for as long as the result is held.
    virtual std::shared_ptr<void> KeepMenuKeysActive() { return {}; }
    static inline SGameDrovalinkHost* s_Current = nullptr;

protected:
    ~SGameDrovalinkHost()
    {
        if (s_Current == this) s_Current = nullptr;
    }
};
template <>
inline constexpr SMwEnum EnumOf<SGameDrovalinkHost::EBuddyAction> = { "EBuddyAction", { "Add", "Invite", "Remove" } };
