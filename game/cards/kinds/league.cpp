/*
 * Fills a card from a league: the description and maximum level come straight from its fields,
 * while the path, name, online counts and logo go through getters. ButtonUnsubscribe has no member
 * to show and hands the displayed league to UnsubscribeCallback.
 */
#include "game/cards/kinds/league.h"

#include "core/text/i18n.h"
#include "plug/file/file_img.h"
#include "system/packs/data.h"

MW_CLASS_TABLE(CGameControlCardLeague) = {
    .ClassId = 0x030BE000,
    .Factory = MwNew<CGameControlCardLeague>,
    .Members = {
        SHOWS_BY(StrPath, GetPath),
        SHOWS_BY(StrName, GetName),
        SHOWS(StrDescription, CGameLeague::Description),
        SHOWS_BY(StrOnlinePlayersCount, GetCountText<&CGameLeague::OnlinePlayersCount>),
        SHOWS_BY(StrOnlineHostsCount, GetCountText<&CGameLeague::OnlineHostsCount>),
        SHOWS_BY(StrLogoUrl, GetUrlOf<&CGameLeague::Logo>),
        SHOWS_BY(Logo, GetLogo),
        SHOWS(MaxLevel, CGameLeague::MaxServerLevel),
    },
};

constexpr SGameCardChild CGameControlCardLeague::kChilds[] = {
    { "EntryPath", "StrPath" },
    { "EntryName", "StrName" },
    { "EntryDescription", "StrDescription" },
    { "EntryOnlinePlayersCount", "StrOnlinePlayersCount" },
    { "EntryOnlineHostsCount", "StrOnlineHostsCount" },
    { "EntryLogoUrl", "StrLogoUrl" },
    { "ButtonLogo", "Logo" },
    { "EnumMaxLevel", "MaxLevel" },
    { .Name = "ButtonUnsubscribe", .Action = SChild::Runs(&Self::OnUnsubscribe) },
};
CGameControlCardLeague::CGameControlCardLeague() : CGameCardOf(kChilds) {}

CFastStringInt CGameControlCardLeague::GetName() const
{
    if (!GetDisplayed()) return {};
    // The lookup text is the name with a prefix, so a zone named France is asked for as
    // |Zone|France.
    return CFastStringInt(CClassicI18n::s_Instance.Translate(u"|Zone|" + GetDisplayed()->Name));
}

// Defined here rather than in the header, so it can only be instantiated from this file, as the
// class table does.
template <auto Count> CFastString CGameControlCardLeague::GetCountText() const
{
    // A count of 0 reads "0", which keeps it distinct from the empty text for no league.
    return GetDisplayed() ? std::to_string(GetDisplayed()->*Count) : "";
}
