#pragma once

#include "game/application/task.h"
#include "game/menus/menus_part.h"
#include "game/menus/scene/profile_scene.h"
#include "game/players/player_tag_icons.h"

// The dialog that shows the players of a network game one by one, each with a vehicle. In this dialog, the player can
// make friends of others, report them, or have them sent away.
class CSessionPlayersDialog : public CGameMenusPart {
    MW_PART(CSessionPlayersDialog, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;

    void DialogPlayerProfile() { m_Task.Start(Run()); }
    void SetFirstShownPlayer(const CGamePlayerInfo& player); // chooses the player whom the dialog shows first
    CGamePlayerInfo* GetShownPlayer() const { return m_Shown.Get(); }
    // Returns the angle of the vehicle, in radians. The vehicle turns round in 20 seconds.
    static float GetTurntableAngle(u32 elapsedMs);

private:
    enum class ERequest { None, AddBuddy, ReportAbuse, Kick, Ban };
    template <ERequest Kind> void RequestForShownPlayer() { m_Request = Kind, m_Target = m_Shown; }
    void DialogPlayerProfile_OnOk() { m_Task.Abort(); }
    void DialogPlayerProfile_OnPrevPlayer() { ShowPlayer(m_Index - 1, -1); }
    void DialogPlayerProfile_OnNextPlayer() { ShowPlayer(m_Index + 1, 1); }
    void DialogPlayerProfile_OnHorn();

    CMwRoutine Run();
    // HandleRequest and KickOrBanIfConfirmed return true if the dialog has to close.
    CMwRoutineOf<bool> HandleRequest(ERequest request, CMwNodRef<CGamePlayerInfo> player);
    CMwRoutineOf<bool> KickOrBanIfConfirmed(CMwNodRef<CGamePlayerInfo> player, bool isForGood);
    void ShowPlayer(s32 index, s32 step);
    void FillCard(CGamePlayerInfo& player);
    void ShowZoneAndLadder(CGamePlayerInfo& player);
    void ShowVehicle(CGamePlayerInfo& player);
    void TurnVehicle();
    CControlBase* Find(const char* name) const;

    CMwNodLink<CGameMenuFrame> m_Frame;
    // The index in the session's PlayerInfos of the player whom the dialog shows, or will show first when it opens.
    s32 m_Index = 0;
    CMwNodRef<CGamePlayerInfo> m_Shown, m_Target;
    ERequest m_Request = ERequest::None;
    SPlayerTagIcons m_AvatarAndTags;

    std::unique_ptr<CGameCtnMenuProfileScene> m_Preview;
    CMwNodRef<CGameScene> m_PreviewGameScene;
    GmIso4 m_UnturnedVehicleLocation;
    u32 m_Start = 0;  // when the vehicle began to turn, in ms
    CGameTask m_Task; // must be destroyed first, because its end clears other members
};
