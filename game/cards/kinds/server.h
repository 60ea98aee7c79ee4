/*
 * Declares the card for a game server, whose getters work on the displayed server and mostly keep
 * nothing themselves. What the card does hold is two bitmaps, the hooks for friends and
 * favourites, and a flag for the address. The hooks get the server and the wanted state, so the
 * card itself changes neither. The templates take a field of the server or of its places as their
 * argument, which lets one getter serve several members.
 */
#pragma once

#include "game/cards/card.h"
#include "game/online/ctn_server_info.h"
#include "game/online/ladder_server_type.h"
#include "game/scores/league.h"

// Shows a game server, or a player who may be on one. A page sets the hooks if the player can change friends and
// favourites there.
class CGameControlCardCtnNetServerInfo : public CGameCardOf<CGameCtnNetServerInfo> {
    MW_CLASS(CGameControlCardCtnNetServerInfo, CGameControlCard)

    CGameControlCardCtnNetServerInfo();
    void BindActions(CMwNod* nod) override;
    void DisconnectChilds() override;

    CMwNodCall<CGameCtnNetServerInfo*, bool> BuddyToggleHook, FavouriteToggleHook; // the bool is the wanted state

protected:
    void UpdateFromDisplayedNod() override;

private:
    using SPlaces = CGameCtnNetServerInfo::SPlaces;
    // Tells GetCount and GetRatio which group a field belongs to, so they pick the matching guests
    // or maximum. A field that is not listed here counts as one of spectators.
    static constexpr bool IsOfPlayers(u32 SPlaces::*count)
    {
        return count == &SPlaces::Players || count == &SPlaces::MaxPlayers;
    }

    static const SChild kChilds[];
    // Asks for the opposite of the current state: a server that is a buddy makes IsNoBuddy false,
    // so the hook is asked to remove it.
    void OnChangeBuddyState() { BuddyToggleHook(GetDisplayed(), IsNoBuddy()); }
    void OnChangeBuddyState_SetBuddy() { BuddyToggleHook(GetDisplayed(), true); }
    void OnChangeBuddyState_SetNotBuddy() { BuddyToggleHook(GetDisplayed(), false); }
    void OnChangeFavouriteState() { FavouriteToggleHook(GetDisplayed(), IsNoFavourite()); }
    void OnChangeFavouriteState_SetFavourite() { FavouriteToggleHook(GetDisplayed(), true); }
    void OnChangeFavouriteState_SetNotFavourite() { FavouriteToggleHook(GetDisplayed(), false); }

    bool IsBuddy() const { return GetOf<&CGameCtnNetServerInfo::IsBuddy_HackForServerInfoUsedAsPlayer>(); }
    // Not simply the opposite of IsBuddy: it is also false on an empty card, so ButtonAskBuddy
    // stays hidden there.
    bool IsNoBuddy() const { return GetDisplayed() && !IsBuddy(); }
    bool IsFavourite() const { return GetOf<&CGameCtnNetServerInfo::IsFavourite>(); }
    bool IsNoFavourite() const { return GetDisplayed() && !IsFavourite(); }
    bool HasNoBuddyHook() const { return !BuddyToggleHook; }
    bool HasNoFavouriteHook() const { return !FavouriteToggleHook; }
    // Reads the stored flag and not the server, so an empty card gives the answer for the last
    // one. Before the first server the answer is true.
    bool HasAddress() const { return m_HasAddress; }
    bool IsServer() const { return GetDisplayed() && GetDisplayed()->IsServer(); }
    bool IsFull() const { return GetDisplayed() && GetDisplayed()->IsFull(); }
    bool IsFullSpectator() const { return GetDisplayed() && GetDisplayed()->IsSpectatorFull(); }
    // An empty card counts as allowing downloads, whereas IsFull and IsPrivate are false there.
    bool IsAllowingDownload() const { return !GetDisplayed() || GetDisplayed()->AllowDownload; }
    bool IsPrivate() const { return GetDisplayed() && GetDisplayed()->IsPrivate(); }
    bool IsPrivateForSpectator() const { return GetDisplayed() && GetDisplayed()->IsPrivateForSpectator(); }

    // The path is made from the server's Description.
    CFastStringInt GetPath() const { return MakeDisplayablePath(GetOf<&CGameCtnNetServerInfo::Description>()); }
    // A placeholder: StrPlayerName and StrServerName hold the real names.
    CFastStringInt GetName() const { return CFastStringInt(16, u'X'); }
    CFastStringInt GetHostName() const { return FromUtf8(GetOf<&CGameCtnNetServerInfo::NetHostName>()); }
    CFastString GetPlayersCount() const;
    template <auto Count> CFastString GetCount() const;
    template <auto Count> float GetRatio() const;
    template <auto Limit> CFastStringInt GetLimit() const;
    // Casts the field to u32, so LadderMode and VehicleQuality reach their controls as plain
    // numbers.
    template <auto Choice> u32 GetNumber() const { return u32(GetOf<Choice>()); }
    // Members for which servers send no data.
    CFastString GetEmptyText() const { return {}; }
    bool GetFalse() const { return false; }
    u32 GetZero() const { return 0; }

    u32 GetState() const;
    ELadderServerType GetLadderServerType() const
    {
        return ToLadderServerType(GetOf<&CGameCtnNetServerInfo::LadderLevelHint>());
    }

    // BmpBannerEnv is set by BindActions and reset by DisconnectChilds, so it is null while no
    // server is bound.
    CMwNodRef<CPlugBitmap> Logo, BmpBannerEnv;
    bool m_HasAddress = true; // whether the server that was shown last has an address
};
