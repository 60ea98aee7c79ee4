/*
 * Shows an online team on a card, with its logo, texts, results and members. Most values are read
 * from the displayed team whenever a control asks for them. The path and the member rows have to
 * be built first, so BindActions makes them from the team and keeps them in the card, where the
 * bound controls find them.
 */
#include "control/lists/list_item.h"
#include "control/lookup.h"
#include "core/buffer.h"
#include "game/cards/card.h"
#include "game/online/team_info.h"
#include "plug/file/file_img.h"
#include "system/packs/data.h"

#include <algorithm>

// A card that shows a team, with its wins, losses and members.
class CGameControlCardNetTeamInfo : public CGameCardOf<CGameNetTeamInfo> {
    MW_CLASS(CGameControlCardNetTeamInfo, CGameControlCard)

    CGameControlCardNetTeamInfo();
    void BindActions(CMwNod* nod) override;

private:
    static const SChild kChilds[];
    CPlugFileImg* GetLogo() const { return GetDisplayed() ? GetDisplayed()->GetLogoImage() : nullptr; }
    // A ranking of 0 means that there is none, so EntryRanking is hidden.
    bool IsRanked() const { return GetOf<&CGameNetTeamInfo::Ranking>() != 0; }

    // StrPath and NodsMembers keep the values of the last team while the card shows none.
    CFastStringInt StrPath;
    CFastBuffer<CMwNodRef<CControlListItem>> NodsMembers;
};

MW_CLASS_TABLE(CGameControlCardNetTeamInfo) = {
    .ClassId = 0x030DC000,
    .Factory = MwNew<CGameControlCardNetTeamInfo>,
    .Members = {
        SHOWS_BY(StrLogoUrl, GetUrlOf<&CGameNetTeamInfo::Logo>),
        SHOWS(StrHomeUrl, CGameNetTeamInfo::HomeUrl),
        FIELD(StrPath, .Access = kRead),
        SHOWS(StrName, CGameNetTeamInfo::Name),
        SHOWS(StrDescription, CGameNetTeamInfo::Description),
        SHOWS(MembersCount, CGameNetTeamInfo::MembersCount),
        SHOWS(Wins, CGameNetTeamInfo::Wins),
        SHOWS(Losses, CGameNetTeamInfo::Losses),
        SHOWS(Draws, CGameNetTeamInfo::Draws),
        SHOWS(Ranking, CGameNetTeamInfo::Ranking),
        SHOWS_BY(Logo, GetLogo),
        NODE(NodsMembers, CControlListItem, .Access = kRead),
    },
};

constexpr SGameCardChild CGameControlCardNetTeamInfo::kChilds[] = {
    { "EntryLogoUrl", "StrLogoUrl" },
    { "ButtonLogo", "Logo" },
    { "EntryPath", "StrPath" },
    { "EntryName", "StrName" },
    { "EntryDescription", "StrDescription" },
    { "EntryMembersCount", "MembersCount" },
    { "ListMembers", "NodsMembers" },
    { "EntryWins", "Wins" },
    { "EntryLosses", "Losses" },
    { "EntryDraws", "Draws" },
    { "EntryHome", "StrHomeUrl" },
    { .Name = "EntryRanking", .CardMember = "Ranking", .IsShown = SChild::If(&Self::IsRanked) },
};
CGameControlCardNetTeamInfo::CGameControlCardNetTeamInfo() : CGameCardOf(kChilds) {}

void CGameControlCardNetTeamInfo::BindActions(CMwNod* nod)
{
    CGameControlCard::BindActions(nod);
    const CGameNetTeamInfo* const team = GetDisplayed();
    if (!team) return;
    // Only a path that is not empty gets a leading slash, so a team without one shows no lone "/".
    // "A|B" becomes "/A|B" here and "/A/B" after the next step, which changes the card's copy and
    // not the team.
    StrPath = team->Path.empty() ? u"" : u"/" + team->Path;
    std::ranges::replace(StrPath, u'|', u'/');
    // The rows are built anew at each binding. Without this, the members of the last team would
    // stay in the list.
    NodsMembers.clear();
    // Logins and nicknames come in two lists that belong together by index. The shorter one sets
    // the limit, so 5 logins and 4 nicknames give 4 rows and no read past the end.
    for (size_t i = 0; i < std::min(team->MembersLogin.size(), team->MembersNickName.size()); ++i) {
        const CMwNodRef<CControlListItem> row = new CControlListItem;
        row->Str1 = team->MembersLogin[i];
        row->StrInt1 = team->MembersNickName[i];
        // Logins and nicknames are the players' own texts, so they must not be translated.
        row->NoTextTranslation = true;
        NodsMembers.push_back(row);
    }
    RefreshControl(GetListedChild("ListMembers")); // the list looks for new rows only when it is refreshed
}
