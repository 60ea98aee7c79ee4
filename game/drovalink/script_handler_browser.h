#pragma once

#include "core/commands/routine.h"
#include "game/drovalink/host.h"
#include "game/drovalink/script_handler.h"

// The script handler for pages of any site. The scripts of these pages also see the present map, the player and the
// title, can change the buddy list if the player agrees, and can send events to a plug-in that shows their page.
class CGameScriptHandlerBrowser : public CGameDrovalinkScriptHandler {
    MW_CLASS(CGameScriptHandlerBrowser, CGameDrovalinkScriptHandler)

    enum class EBuddyResult : u32 { Ok, Error, NotFinished };

    explicit CGameScriptHandlerBrowser(SGameDrovalinkHost& host) : m_Host(host) {}
    void BeforeScriptRun() override;

    void ShowCurMapCard();
    EMwParamResult BuddyDo(SGameDrovalinkHost::EBuddyAction action, const CFastString& login, bool silent);
    EMwParamResult SendCustomEvent(const CFastStringInt& type, const CFastBuffer<CFastStringInt>& paramsForPlugin);

protected:
    SGameDrovalinkHost& m_Host;

private:
    CMwNod* GetCurMap() const;
    CMwNod* GetLocalUser() const;
    CMwNod* GetLoadedTitle() const;
    CMwRoutine RunBuddyDo(SGameDrovalinkHost::EBuddyAction action, CFastString login, bool isSilent,
                          CMwNodLink<CGameDrovalinkPage> page);
    CMwRoutineOf<bool> MayDo(SGameDrovalinkHost::EBuddyAction action, CFastString login,
                             CMwNodLink<CGameDrovalinkPage> page);

    EBuddyResult BuddyDoResult = EBuddyResult::Ok;
    CFastStringInt BuddyDoErrorMessage;
    CMwRoutine m_BuddyDo;
};
template <>
inline constexpr SMwEnum EnumOf<CGameScriptHandlerBrowser::EBuddyResult> = { "EBuddyResult",
                                                                             { "Ok", "Error", "NotFinished" } };
