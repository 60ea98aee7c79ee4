#pragma once

#include "game/menu_pages/local/seats.h"
#include "game/menus/menus_part.h"

class CGameControlGridCard;

// The page for a game whose players take turns at one machine: who they are, and whether their time or the number of
// rounds is limited. The profile of the player who prepares the game remembers these settings.
class CHotSeatPage : public CGameMenusPart {
    MW_PART(CHotSeatPage, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;
    void Clean() override;

    // Gives `player` the seat that was picked. Returns false if `player` already has a seat.
    bool GivePickedSeat(CGamePlayerProfile& player);

private:
    enum class EMode : u32 { TimeLimit, Rounds };

    void MenuHotSeatCreate();
    void MenuHotSeatCreate_Start();
    void MenuHotSeatCreate_LoadSettings();
    void MenuHotSeatCreate_OnBack();
    void MenuHotSeatCreate_OnOk();
    EMode GetMode() const { return m_Mode; }
    void SwitchToOtherMode(const EMode&);
    void ShowMode();

    void LoadPlayers();
    void ShowPlayers();
    void OnSeatPicked();
    void OnCardCreated(CControlBase* card);
    void OnPlayerRemoved();
    CGameControlGridCard* FindGrid() const;

    EMode m_Mode = EMode::TimeLimit;
    u32 HotSeatTime = 15000, HotSeatTries = 5;
    bool m_AreSettingsLoaded = false;
    FSeats m_Seats;
    u32 m_PickedSeat = 0;
};
