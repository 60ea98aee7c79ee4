#pragma once

#include "core/commands/routine.h"
#include "core/nod_link.h"
#include "core/text/text.h"

#include <optional>

class CGameMenu;
enum class ENetHttpContext : u32;

// Where pages come from: files and documents from the web.
class SGameDrovalinkWeb {
public:
    // Pictures, sounds and films by their addresses: one for all who show them.
    virtual CSystemData* FindSystemData(const CFastString& url) = 0;
    virtual void AddSystemData(CSystemData& data) = 0;
    virtual void CancelPageDownloads() {} // they have priorities from 1000 to 1999

    // A document is there, or it failed. Neither: the player cancelled it, or it was something to do.
    struct SRequest {
        CFastStringInt Url;
        ENetHttpContext Context;
        bool IsPost = false;
        CFastStringInt PostData = {};
        bool IsPostDataFile = false; // it is the name of one, and its content goes
        bool HasDialogs = false;     // the player sees that it takes its time, and why it failed
        bool IsPageOnly = false;     // he has not asked for it: it may neither cost anything nor do more than be seen
        std::optional<CFastString> Author = {}; // who names the address: see SPageAddress
    };
    struct SDocument {
        CMwNodRef<CGameDrovaNetResource> Resource;
        bool HasFailed = false;
    };
    virtual CMwRoutineOf<SDocument> GetDrovaNetResource(SRequest request) = 0;
    virtual CGameDrovaNetResource* FindResourceByUrl(const CFastString& /*url*/) const { return nullptr; } // at hand
    virtual void EndPageTime() {}                                          // the player looks at no page any more
    virtual void InstallDrovalinkResourcePacks(bool /*withUserFolder*/) {} // files of this game that pages may show
    static inline SGameDrovalinkWeb* s_Web = nullptr;

protected:
    ~SGameDrovalinkWeb()
    {
        if (s_Web == this) s_Web = nullptr;
    }
};

// What pages ask of the program around them: the web, and what it does for the player. It outlives them. Whatever it
// does not have yet, they do without.
class SGameDrovalinkHost : public SGameDrovalinkWeb {
public:
    enum class EMedia { Image, Video, Audio };
    virtual u32 GetPriority(EMedia media) const { return media == EMedia::Audio ? 20 : 10; } // among those of pages

    struct SInternalUrl {
        CFastString Name, Url;
    };
    virtual std::vector<SInternalUrl> GetInternalUrls() const { return {}; }

    // For scripts of pages.
    enum class EBuddyAction : u32 { Add, Invite, Remove };
    struct SBuddyResult {
        bool IsDone = false;
        CFastStringInt ErrorText;
    };
    virtual CMwRoutineOf<SBuddyResult> BuddyDo(EBuddyAction, CFastString /*login*/, bool /*isSilent*/) { return {}; }
    // Whether a page may do that in the player's name.
    virtual CMwRoutineOf<bool> AskToBuddyDo(EBuddyAction, CFastString /*login*/) { return {}; }
    virtual CMwRoutine AskForBuddy() { return {}; } // whom to add or invite
    virtual void ShowCurMapCard() {}                // where the menus have room for it

    // Where the player is in the menus.
    struct SMenus {
        const CGameMenu *Top = nullptr, *Main = nullptr, *BasicDialogs = nullptr;
        bool IsMainShown = false, IsBasicDialogShown = false;
        u32 Kind = 0; // of the menu within the main one
        CFastString Frame = "Unassigned", DialogFrame = "Unassigned", SystemDialogFrame = "Unassigned";
    };
    virtual SMenus GetMenus() const { return {}; }
    virtual u32 GetGameWill() const { return 0; }
    CMwNodLink<CGameDrovalinkScriptHandler> InGameHandler; // of pages over the running game; empty without one
    virtual CGameSystemOverlay* GetSystemOverlay() const { return nullptr; }

    // For the browser, which has no other way to the program, and stays closed until there is one.
    virtual bool AllowsBrowser() const { return true; }
    virtual CFastStringInt GetHomeUrl() const { return {}; }
    static inline SGameDrovalinkHost* s_Current = nullptr;

protected:
    ~SGameDrovalinkHost()
    {
        if (s_Current == this) s_Current = nullptr;
    }
};
template <>
inline constexpr SMwEnum EnumOf<SGameDrovalinkHost::EBuddyAction> = { "EBuddyAction", { "Add", "Invite", "Remove" } };
