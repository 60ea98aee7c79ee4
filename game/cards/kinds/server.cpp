/*
 * Turns the data of a game server into the texts, numbers, flags and ratios that a card's controls
 * show. The class table maps member names to getters that read the displayed server at each call,
 * and the child table maps controls to those names, some with conditions for being shown or
 * locked. The environment banner is the exception: BindActions loads it and the card holds it
 * until it is bound again or disconnected. UpdateFromDisplayedNod also decides whether the card
 * can be selected.
 */
#include "game/cards/kinds/server.h"

#include "game/map/catalog/catalog.h"
#include "game/map/collection_names.h"
#include "plug/file/bitmap.h"

#include <algorithm>
#include <cmath>

// clang-format off
MW_CLASS_TABLE(CGameControlCardCtnNetServerInfo) = {
    .ClassId = 0x030BF000,
    .Factory = MwNew<CGameControlCardCtnNetServerInfo>,
    .Members = {
        SHOWS_BY(StrPath, GetPath),
        SHOWS_BY(StrName, GetName),
        SHOWS_BY(StrPureName, GetName),
        SHOWS(StrPlayerName, CGameCtnNetServerInfo::PlayerName),
        SHOWS(StrServerName, CGameCtnNetServerInfo::ServerName),
        SHOWS_BY(StrHostName, GetHostName),
        SHOWS(StrPureServerName, CGameCtnNetServerInfo::ServerName),
        SHOWS(StrComment, CGameCtnNetServerInfo::Comment),
        SHOWS_BY(StrPlayersCount, GetPlayersCount),
        SHOWS_BY(StrPlayersCountMax, GetCount<&SPlaces::MaxPlayers>),
        SHOWS_BY(StrSpectatorsCount, GetCount<&SPlaces::Spectators>),
        SHOWS_BY(StrSpectatorsCountMax, GetCount<&SPlaces::MaxSpectators>),
        SHOWS_BY(StrBuddiesCount, GetEmptyText),
        SHOWS_BY(StrLadderServerLimitMin, GetLimit<&CGameCtnNetServerInfo::LadderServerLimitMin>),
        SHOWS_BY(StrLadderServerLimitMax, GetLimit<&CGameCtnNetServerInfo::LadderServerLimitMax>),
        SHOWS_BY(LadderMode, GetNumber<&CGameCtnNetServerInfo::LadderMode>),
        SHOWS_BY(VehicleQuality, GetNumber<&CGameCtnNetServerInfo::VehicleNetQuality>),
        SHOWS_BY(RaceType, GetZero),
        SHOWS_BY(HaveBuddies, GetFalse),
        SHOWS_BY(IsBuddy, IsBuddy),
        SHOWS_BY(IsFull, IsFull),
        SHOWS_BY(IsFullSpectator, IsFullSpectator),
        SHOWS_BY(IsAllowingDownload, IsAllowingDownload),
        SHOWS_BY(IsPrivate, IsPrivate),
        SHOWS_BY(IsPrivateForSpectator, IsPrivateForSpectator),
        NODE(Logo, CPlugBitmap),
        NODE(BmpBannerEnv, CPlugBitmap),
        SHOWS_BY(PlayersCountRatio, GetRatio<&SPlaces::Players>),
        SHOWS_BY(SpectatorsCountRatio, GetRatio<&SPlaces::Spectators>),
        SHOWS(Level, CGameCtnNetServerInfo::ServerLevel),
        SHOWS_BY(State, GetState),
        VALUE(ELadderServerType, LadderServerType, .Access = kRead, GET(GetLadderServerType)),
        ACTION(OnChangeBuddyState),
        ACTION(OnChangeBuddyState_SetBuddy),
        ACTION(OnChangeBuddyState_SetNotBuddy),
        ACTION(OnChangeFavouriteState),
        ACTION(OnChangeFavouriteState_SetFavourite),
        ACTION(OnChangeFavouriteState_SetNotFavourite),
    },
};

// Describes a button that asks for one fixed state. The buttons come in pairs, of which the
// current state shows one: a server that is no favourite shows ButtonAskFavourite and hides
// ButtonAskNotFavourite. If the page has set no hook, the button stays visible but is locked.
#define ASKS(name, member, shown, locked) \
    {.Name = name, .CardMember = member, .IsShown = SChild::If(&Self::shown), .IsReadOnly = SChild::If(&Self::locked)}

// The second string must be a member name from the class table. ContainerIsServer has no member,
// only a condition, so it serves to show or hide what it contains.
constexpr SGameCardChild CGameControlCardCtnNetServerInfo::kChilds[] = {
    { "EntryPath", "StrPath" },
    { "EntryName", "StrName" },
    { "EntryPureName", "StrPureName" },
    { "EntryPlayerName", "StrPlayerName" },
    { "EntryServerName", "StrServerName" },
    { "EntryHostName", "StrHostName" },
    { "EntryPureServerName", "StrPureServerName" },
    { "EntryComment", "StrComment" },
    { "EntryPlayersCount", "StrPlayersCount" },
    { "EntryPlayersCountMax", "StrPlayersCountMax" },
    { "EntrySpectatorsCount", "StrSpectatorsCount" },
    { "EntrySpectatorsCountMax", "StrSpectatorsCountMax" },
    { "EntryBuddiesCount", "StrBuddiesCount" },
    { "EnumLadderMode", "LadderMode" },
    { "EnumVehicleQuality", "VehicleQuality" },
    { "EnumRaceType", "RaceType" },
    { "EnumHaveBuddies", "HaveBuddies" },
    { "EnumIsBuddy", "IsBuddy" },
    { "EnumIsFull", "IsFull" },
    { "EnumIsFullSpectator", "IsFullSpectator" },
    { "EnumIsAllowingDownload", "IsAllowingDownload" },
    { "EnumIsPrivate", "IsPrivate" },
    { "EnumIsPrivateForSpectator", "IsPrivateForSpectator" },
    { "ButtonLogo", "Logo" },
    { "ButtonChangeBuddyState", "OnChangeBuddyState" },
    { .Name = "ContainerIsServer", .IsShown = SChild::If(&Self::IsServer) },
    { "UiRangePlayersCountMeasure", "PlayersCountRatio" },
    { "UiRangeSpectatorsCountMeasure", "SpectatorsCountRatio" },
    { "EnumPlayerStars" },
    { "UiRangeDrovaStarsMeasure" },
    { .Name = "EnumState", .CardMember = "State", .IsShown = SChild::If(&Self::HasAddress) },
    { "ButtonBannerEnv", "BmpBannerEnv" },
    { .Name = "EnumLevel", .CardMember = "Level", .IsShown = SChild::If(&Self::HasAddress) },
    { "EntryValue" },
    ASKS("ButtonAskBuddy", "OnChangeBuddyState_SetBuddy", IsNoBuddy, HasNoBuddyHook),
    ASKS("ButtonAskNotBuddy", "OnChangeBuddyState_SetNotBuddy", IsBuddy, HasNoBuddyHook),
    ASKS("ButtonAskFavourite", "OnChangeFavouriteState_SetFavourite", IsNoFavourite, HasNoFavouriteHook),
    ASKS("ButtonAskNotFavourite", "OnChangeFavouriteState_SetNotFavourite", IsFavourite, HasNoFavouriteHook),
    { "EnumLadderServerType", "LadderServerType" },
};
// clang-format on

CGameControlCardCtnNetServerInfo::CGameControlCardCtnNetServerInfo() : CGameCardOf(kChilds) {}

void CGameControlCardCtnNetServerInfo::BindActions(CMwNod* nod)
{
    CGameControlCard::BindActions(nod);
    // Cleared before the check for a server, so a card that becomes empty does not hold on to the
    // banner of the last one.
    BmpBannerEnv = nullptr;
    if (!GetDisplayed()) return;
    const CFastString& name = GetDisplayed()->PackMaskName; // the name or id of an environment, or a set of packs
    const CMwId environment = FindCollectionIdByName(name);
    // If the name belongs to no known collection, the name itself is used as the id for the
    // banner.
    BmpBannerEnv =
        LoadImageForControl(GetListedChild("ButtonBannerEnv"),
                            CGameCtnCatalog::GetEnvBanner(environment.IsAssigned() ? environment : CMwId(name)));
}

// Gives up the banner once the base class is done with the children. BindActions loads it again
// when the card is next bound.
void CGameControlCardCtnNetServerInfo::DisconnectChilds()
{
    CGameControlCard::DisconnectChilds();
    BmpBannerEnv = nullptr;
}

void CGameControlCardCtnNetServerInfo::UpdateFromDisplayedNod()
{
    // The flag is renewed before the base update, because the conditions of EnumState and
    // EnumLevel depend on it. Without a server it keeps its last value.
    if (GetDisplayed()) m_HasAddress = GetDisplayed()->Address.Ip != 0;
    CGameControlCard::UpdateFromDisplayedNod();
    // A server without an address cannot be selected, nor can any while the page locks the card.
    if (GetDisplayed()) SetSelectionEnabled(m_HasAddress && !IsLockedByPage());
}

// Returns `Count` plus the people on the guest list, who take no place: ExtraGuestPlayers or ExtraGuestSpectators. The
// master server gets the same sum.
template <auto Count> CFastString CGameControlCardCtnNetServerInfo::GetCount() const
{
    if (!GetDisplayed()) return {};
    const SPlaces& places = GetDisplayed()->Places;
    // With 3 Players and 2 ExtraGuestPlayers the text is "5". A maximum gets the same guests
    // added, so 3 of 8 places is shown as 5 of 10.
    return std::to_string(places.*Count +
                          (IsOfPlayers(Count) ? places.ExtraGuestPlayers : places.ExtraGuestSpectators));
}

// Puts a style code before the count of a full server, so 12 players give "$f0012". On an empty
// card both parts are empty.
CFastString CGameControlCardCtnNetServerInfo::GetPlayersCount() const
{
    return (IsFull() ? "$f00" : "") + GetCount<&SPlaces::Players>();
}

// Returns the share of places that are taken, without the guests that GetCount adds: 8 of 32
// players give 0.25. The result is not clamped, so it goes above 1 if the count exceeds the
// maximum.
template <auto Count> float CGameControlCardCtnNetServerInfo::GetRatio() const
{
    if (!GetDisplayed()) return 0;
    const SPlaces& places = GetDisplayed()->Places;
    const u32 max = IsOfPlayers(Count) ? places.MaxPlayers : places.MaxSpectators;
    // A maximum of 0 gives 0 instead of a division by zero.
    return max ? float(places.*Count) / float(max) : 0;
}

template <auto Limit> CFastStringInt CGameControlCardCtnNetServerInfo::GetLimit() const
{
    // Floats of this size are 256 apart, so the next one is 2^32 itself, which a u32 cannot hold.
    constexpr float kMax = 4294967040; // the largest float that fits into a u32
    if (!GetDisplayed()) return {};
    const float limit = GetDisplayed()->*Limit;
    // The limit is capped before the cast, because casting a float that is out of range is
    // undefined. 1499.6 becomes "1500", and 5000000000 becomes "4294967040". Negative values and
    // NaN fail the comparison and become "0".
    return Widen(std::to_string(limit > 0 ? u32(std::round(std::min(limit, kMax))) : 0));
}

// Reduces several flags to one number, and the first that applies wins: a private server that is
// also a favourite gives 3, not 1. The numbers reach EnumState through the State member, so the
// order of the enum must not change.
u32 CGameControlCardCtnNetServerInfo::GetState() const
{
    enum { kPlain, kFavourite, kMarked, kPrivate };
    return IsPrivate()                                        ? kPrivate
           : IsFavourite()                                    ? kFavourite
           : GetOf<&CGameCtnNetServerInfo::IsMarkedInLists>() ? kMarked
                                                              : kPlain;
}
