/*
 * Feeds a card's controls from one ladder ranking entry: kChilds ties each control name to a card
 * member, and the class table ties that member to a field of the entry or to a getter. Ranks have
 * two controls, a medal and a number, and GetMedal decides which of them is shown.
 * UpdateFromDisplayedNod adds the rule for when the entry can be selected.
 */
#include "game/cards/kinds/ladder_ranking.h"

#include "core/chunk_rows.h"
#include "game/online/ladder_rankings.h"
#include "plug/file/file_img.h"
#include "system/packs/data.h"

// clang-format off
MW_CLASS_TABLE(CGameControlCardLadderRanking) = {
    .ClassId = 0x030C1000,
    .Factory = MwNew<CGameControlCardLadderRanking>,
    .Members = {
        SHOWS(ChildsCount, CGameLadderRanking::ChildsCount),
        SHOWS(Ranking, CGameLadderRanking::Ranking),
        SHOWS(Ranking2, CGameLadderRanking::Ranking2),
        SHOWS_BY(Medals, GetMedal<&CGameLadderRanking::Ranking>),
        SHOWS_BY(Medals2, GetMedal<&CGameLadderRanking::Ranking2>),
        SHOWS(Score2, CGameLadderRanking::Score),
        SHOWS_BY(StrName, GetName),
        SHOWS_BY(StrPath, GetPath),
        SHOWS_BY(StrScore, GetScoreText),
        SHOWS_BY(DrovaStarsRatio, GetStarsRatio),
        SHOWS(StrLogin, CGameLadderRanking::Login),
        SHOWS_BY(StrLogoUrl, GetUrlOf<&CGameLadderRanking::Logo>),
        SHOWS_BY(StrSubGroupLogoUrl, GetUrlOf<&CGameLadderRanking::SubGroupLogo>),
        SHOWS_BY(Logo, GetLogo),
        SHOWS_BY(SubGroupLogo, GetSubGroupLogo),
        FIELD(DoSelectionOnChildsCount),
        FIELD(UseTop3Medals),
    },
    .Chunks = {
        {0x000, kReadOnly, STORES(it.DoSelectionOnChildsCount)},
        {0x001, kSaved, STORES(it.DoSelectionOnChildsCount, it.UseTop3Medals)},
    },
};

#define SHOWN_IF(name, member, ...) {.Name = name, .CardMember = member, .IsShown = SChild::If(&Self::__VA_ARGS__)}

// With UseTop3Medals on, rank 2 makes GetMedal return 2, so EnumMedals shows and EntryRanking
// hides. Rank 4 makes it return 0 and the number shows instead; rank 0 also ends up as a number.
constexpr SGameCardChild CGameControlCardLadderRanking::kChilds[] = {
    { "EntryChildsCount", "ChildsCount" },
    { "EntryLogin", "StrLogin" },
    { "EntryName", "StrName" },
    { "EntryPath", "StrPath" },
    { "EntryScore", "StrScore" },
    { "EntryScore2", "Score2" },
    { "EntryLogoUrl", "StrLogoUrl" },
    { "EntrySubGroupLogoUrl", "StrSubGroupLogoUrl" },
    { "UiRangeDrovaStarsMeasure", "DrovaStarsRatio" },
    SHOWN_IF("ButtonLogo", "Logo", HasLogo),
    SHOWN_IF("ButtonSubGroupLogo", "SubGroupLogo", HasSubGroupLogo),
    SHOWN_IF("EnumMedals", "Medals", HasMedal<&CGameLadderRanking::Ranking>),
    SHOWN_IF("EnumMedals2", "Medals2", HasMedal<&CGameLadderRanking::Ranking2>),
    SHOWN_IF("EntryRanking", "Ranking", IsShownAsNumber<&CGameLadderRanking::Ranking>),
    SHOWN_IF("EntryRanking2", "Ranking2", IsShownAsNumber<&CGameLadderRanking::Ranking2>),
};
// clang-format on

CGameControlCardLadderRanking::CGameControlCardLadderRanking() : CGameCardOf(kChilds) {}

void CGameControlCardLadderRanking::UpdateFromDisplayedNod()
{
    CGameControlCard::UpdateFromDisplayedNod();
    // Runs after the base update so that this choice stands. With the flag off or no entry
    // displayed, selection stays as the base call left it.
    if (DoSelectionOnChildsCount && GetDisplayed())
        SetSelectionEnabled(GetDisplayed()->ChildsCount != 0 && !IsLockedByPage());
}

CFastStringInt CGameControlCardLadderRanking::GetName() const
{
    const CGameLadderRanking* const line = GetDisplayed();
    const bool isZone = line && line->IsKindOf(ClassIdOf<CGameLadderRankingLeague>);
    // Only a zone's Name is turned into a displayable path; other names pass unchanged, and no
    // entry gives an empty text.
    return isZone ? MakeDisplayablePath(line->Name) : line ? line->Name : u"";
}

float CGameControlCardLadderRanking::GetStarsRatio() const
{
    constexpr float kMaxStars = 6;
    // 6 stars give 1.0 and 3 give 0.5.
    return float(GetOf<&CGameLadderRanking::Stars>()) / kMaxStars;
}
