/*
 * Fills the parts of a map card that deal with records and leagues. A new league or map leads to
 * ShowOfficialRecords, which picks a zone of the map's scores, turns it into rows for the grid and
 * then calls ShowOwnOfficialRecord. That method also runs whenever the grid changes its page,
 * since it depends on the rows in view. The league cards are separate: ConnectChilds collects
 * them, SetGroups hands them leagues, and a click on one of them reaches the page through
 * GroupSelectedHook.
 */
#include "control/entry.h"
#include "control/lookup.h"
#include "core/text/format.h"
#include "game/cards/card_generic.h"
#include "game/cards/kinds/map.h"
#include "game/cards/kinds/row_types.h"
#include "game/current_game.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/identity.h"
#include "game/profile/profile.h"
#include "game/scores/scores.h"
#include "system/fids.h"

#include <algorithm>

// The records of a map, those of the player, and the leagues that the player can choose for comparison.

// The league in whose ranking the map's records are shown.

void CGameControlCardCtnChallengeInfo::SetLeague(CGameLeague* league)
{
    const auto held = Hold(this);
    auto* const records = GetListedChild<CGameControlGridCard>("GridAllOfficialRecords");
    // Must be compared before League is overwritten. The selected index is a place in the old
    // list, so another league clears it, while the same league keeps both the selection and the
    // page.
    const bool isSameList = league == League.Get();
    // Stays 0 without a grid, so the call that restores the page is reached only when records is
    // not null.
    const u32 page = records && isSameList ? records->GetCurrentPage() : 0;
    if (records && !isSameList) records->SetSelectedIndex(kNoPlace);
    League = league;
    ShowOfficialRecords();
    if (page != 0) records->SetCurrentPage(page); // new records must not take the player back to the first page
    UpdateFromDisplayedNod();
}

// Cuts long names and then adds three dots, so the result can exceed the limit: with a limit of 8,
// a name of 20 characters becomes 11 long, while one of exactly 8 stays whole. Without a league
// the name is empty.
CFastStringInt CGameControlCardCtnChallengeInfo::GetLeagueName() const
{
    const CFastStringInt name = GetFullLeagueName();
    return name.size() > LeagueNameMaxCharsCount ? name.substr(0, LeagueNameMaxCharsCount) + u"..." : name;
}

// OfficialSecondRankCount is the player's present rank on the map, and OfficialRankCount the player's present skill
// points. The members without "Count" hold the former values.
u32 CGameControlCardCtnChallengeInfo::GetRankingOrNoScore() const
{
    // Asks for any displayed item, whereas GetSkillScore also demands a map with an author. Both
    // return kNoScore when there is nothing to read, so callers must test for it before they show
    // the number.
    return GetDisplayed() ? GetDisplayed()->OfficialSecondRankCount : kNoScore;
}

u32 CGameControlCardCtnChallengeInfo::GetSkillScore() const
{
    return GetMapWithAuthor() ? GetMapWithAuthor()->OfficialRankCount : kNoScore;
}

u32 CGameControlCardCtnChallengeInfo::GetRankingOrZero() const { return IsRanked() ? GetRankingOrNoScore() : 0; }

// Tells two cases apart: question marks when the card shows nothing, and an empty text when the
// item is there but its rank is unknown.
CFastStringInt CGameControlCardCtnChallengeInfo::GetRankingText() const
{
    if (!GetDisplayed()) return u"???";
    return IsRanked() ? Widen(std::to_string(GetRankingOrNoScore())) : u"";
}

// Rows of records.

static void ShowAsTime(CControlBase* card)
{
    // Row times are plain numbers in milliseconds. With this type the entry prints 3000 as
    // 0:03.00.
    if (auto* const entry = FindNamed<CControlEntry>(card, "EntryNat1")) entry->Type = EEntryType::TimeMmSsCc;
}

// The returned names must match the names of the data types in the grid's card manager, which
// choose the card for a row.
static CFastString GetRecordType(const CControlListItem* record) { return record ? "Record" : "Empty"; }

using FScores = std::span<const CMwNodRef<CGameHighScore>>;

static void ShowScores(CGameControlGridCard* grid, FScores scores)
{
    if (!grid) return;
    const auto held = Hold(grid);
    std::vector<CMwNodRef<CControlListItem>> rows;
    for (const CMwNodRef<CGameHighScore>& score : scores) {
        // Null scores get no row, so a row's index can be lower than the index of its score.
        if (!score) continue;
        const CMwNodRef<CControlListItem>& row = rows.emplace_back(new CControlListItem);
        row->NoTextTranslation = true;
        row->StrInt1 = score->GetName();
        row->StrInt2 = score->Score;
        row->StrInt3 = score->RankText;
        row->Nat1 = score->Time;
        // A place of 0 means that the place is unknown.
        row->Nat2 = GetPlaceOf(*score).value_or(0);
        // IsOnPage finds the player's row by this login.
        row->Str1 = score->Login;
    }
    SetRowTypes<GetRecordType, ShowAsTime>(*grid);
    grid->SetDataMode(CGameControlGrid::kLocalItems); // also goes back to the first page
    grid->AddNodsToDisplay(rows, true);
}

void CGameControlCardCtnChallengeInfo::ShowLocalPlayersRecords()
{
    // A folder gives an empty list, which also removes the rows of the map shown before.
    ShowScores(GetListedChild<CGameControlGridCard>("GridAllRecords"),
               GetMap() ? FScores(GetMap()->SoloScores) : FScores());
}

void CGameControlCardCtnChallengeInfo::ShowOfficialRecords()
{
    const CGameCtnChallengeInfo* const map = GetMap();
    const CGameChallengeScores* const scores = map ? map->GeneralOfficialScores.Get() : nullptr;
    // Stays null without scores, and the grid is then emptied. A chosen league is looked up by its
    // path and name and is not replaced by the first zone, so records of another league cannot
    // appear under its name.
    const CGameChallengeScores::SZone* zone = nullptr;
    if (scores && League)
        zone = scores->FindZone(League->GetPathAndName());
    else if (scores && !scores->Zones.empty())
        zone = &scores->Zones[0];
    if (auto* const official = GetListedChild<CGameControlGridCard>("GridAllOfficialRecords")) {
        official->SetSelectCallback({ *this, &CGameControlCardCtnChallengeInfo::OnOfficialRecordSelected });
        official->SetPageChangedCallback({ *this, &CGameControlCardCtnChallengeInfo::ShowOwnOfficialRecord });
        ShowScores(official, zone ? FScores(zone->Scores) : FScores());
    }
    // Comes after the grid has its new rows, because the method searches the current page for the
    // player. It is also needed when the card has no such grid.
    ShowOwnOfficialRecord();
}

void CGameControlCardCtnChallengeInfo::OnOfficialRecordSelected()
{
    auto* const records = GetListedChild<CGameControlGridCard>("GridAllOfficialRecords");
    // The focused item becomes the selected one. The index counts through the whole list, so it
    // stays valid when the page changes.
    if (records) records->SetSelectedIndex(records->GetFocusedItemIndex());
}

bool CGameControlCardCtnChallengeInfo::HasNoRecordSelected() const
{
    const auto* const records = GetListedChild<CGameControlGridCard>("GridAllOfficialRecords");
    return !records || records->GetSelectedIndex() == kNoPlace;
}

// The player's own records.

static bool IsOnPage(const CGameControlGridCard* grid, const CFastString& login)
{
    // An empty login would match rows that have no login, so it counts as not found.
    if (!grid || login.empty()) return false;
    // With ten items per page, page 1 covers the rows 10 to 19. The last page may have fewer rows,
    // hence the null test in the loop.
    const u32 first = grid->GetCurrentPage() * grid->GetItemsPerPage();
    for (u32 i = 0; i < grid->GetItemsPerPage(); ++i) {
        const auto* const record = NodAs<CControlListItem>(grid->GetNodToDisplay(first + i));
        if (record && record->Str1 == login) return true;
    }
    return false;
}

const CGamePlayerProfileChunk_AccountSettings* CGameControlCardCtnChallengeInfo::GetAccount()
{
    const CGamePlayerProfile* const profile = CurrentGame().Profile.Get();
    return profile ? profile->AccountSettings.Get() : nullptr;
}

// Prepares two rows for the player's own record. The one without a name is made only if the player
// is not among the rows in view, so that the record does not appear twice; the one with the name
// is made whenever the record is known. Without an account the login is empty, so both are made.
void CGameControlCardCtnChallengeInfo::ShowOwnOfficialRecord()
{
    const CGameCtnChallengeInfo* const map = GetMap();
    const auto* const account = GetSignedInOrCurrentAccount();
    const CFastString login = account ? account->OnlineLogin : "";
    const auto show = [](CControlBase* card, CMwNodRef<CControlListItem>& shown, CControlListItem* row) {
        // The cast is unchecked: controls with these two names must be cards derived from
        // CGameControlCard.
        if (card) static_cast<CGameControlCard*>(card)->SetDisplayedNod(row);
        // The member keeps the new row alive after this method returns. It is assigned last, so
        // the former row is not released before the card has moved on.
        shown = row;
    };
    CMwNodRef<CControlListItem> official, officialAndName;
    const bool hasRecord = map && KnownScore(map->OfficialBestRecord);
    if (hasRecord && !IsOnPage(GetListedChild<CGameControlGridCard>("GridAllOfficialRecords"), login)) {
        official = new CControlListItem;
        official->Nat1 = map->OfficialBestRecord;
        official->Nat2 = GetRankingOrZero();
    }
    if (hasRecord) {
        officialAndName = new CControlListItem;
        officialAndName->NoTextTranslation = true;
        officialAndName->StrInt1 = account ? account->NickName : u"";
        officialAndName->Str1 = login;
        officialAndName->StrInt2 = GetOfficialRecordText();
        officialAndName->StrInt3 = GetRankingText();
        officialAndName->Nat1 = map->OfficialBestRecord;
        officialAndName->Nat2 = GetRankingOrZero();
    }
    show(GetListedChild("CardPlayerOfficialRecord"), m_OwnOfficialRecord, official.Get());
    show(GetListedChild("CardPlayerRecord"), m_OwnOfficialRecordAndName, officialAndName.Get());
    // Without a map this card loses its row but keeps its visibility, unlike CardPlayerRecord
    // below.
    if (map) SetControlVisible(GetListedChild("CardPlayerOfficialRecord"), bool(official));
    SetControlVisible(GetListedChild("CardPlayerRecord"), bool(officialAndName));
    ShowAsTime(GetListedChild("CardPlayerRecord"));
}

// The leagues that the player can choose, each on a card of its own.

void CGameControlCardCtnChallengeInfo::ConnectChilds()
{
    CGameControlCard::ConnectChilds();
    m_GroupCards.clear();
    CControlBase* const container = GetListedChild("ContainerGroups1234");
    // Cards are numbered from 1, and the search ends at the first missing number: with CardGroup1,
    // CardGroup2 and CardGroup4, two cards are found.
    while (auto* const card =
               FindNamed<CGameControlCardLeague>(container, Format("CardGroup%zu", m_GroupCards.size() + 1)))
        m_GroupCards.emplace_back(card);
}

void CGameControlCardCtnChallengeInfo::SetGroups(std::span<const CMwNodRef<CGameLeague>> leagues, u32 first)
{
    // The limit keeps subspan within its precondition. With four leagues, a first of 2 leaves the
    // last two, and a first of 9 leaves none.
    const auto shown = leagues.subspan(std::min<size_t>(first, leagues.size()));
    Groups = CFastBuffer<CMwNodRef<CGameLeague>>(shown.begin(), shown.end());
    ShowGroups();
}

void CGameControlCardCtnChallengeInfo::ShowGroups()
{
    const auto held = Hold(this);
    // The loop runs over a copy, so it stays valid even if m_GroupCards is rebuilt while the cards
    // change.
    const auto cards = m_GroupCards;
    for (u32 i = 0; i < cards.size(); ++i) {
        CGameControlCardLeague* const card = cards[i].Get();
        if (!card) continue;
        const bool hasGroup = i < Groups.size();
        // The second card is bound to Groups[1]. Cards beyond the last league are unbound, emptied
        // and hidden.
        card->BindMember(hasGroup ? this : nullptr, hasGroup ? Format("Groups[%u]", i) : "");
        card->SetDisplayedNod(hasGroup ? Groups[i].Get() : nullptr);
        if (hasGroup) card->SetSelectionCallback({ *this, &CGameControlCardCtnChallengeInfo::OnGroupCardSelected });
        SetControlVisible(card, hasGroup);
    }
}

// Only moves the mark and does not call GroupSelectedHook, so a page can call it without being
// told of its own choice. An index without a card, such as kNoPlace, clears all marks.
void CGameControlCardCtnChallengeInfo::SelectGroup(u32 cardToMark)
{
    for (u32 i = 0; i < m_GroupCards.size(); ++i)
        if (CGameControlCardLeague* const card = m_GroupCards[i].Get()) card->SetCardSelected(i == cardToMark);
}

void CGameControlCardCtnChallengeInfo::OnGroupCardSelected()
{
    // The callback does not say which card was used, so the focus tells. The index passed on
    // counts the cards, not the leagues given to SetGroups: after SetGroups with a first of 2, the
    // second card reports 1 although it shows the league at index 3.
    const auto picked = std::ranges::find_if(m_GroupCards, [](const auto& card) { return card && card->HasFocus(); });
    const u32 index = picked != m_GroupCards.end() ? u32(picked - m_GroupCards.begin()) : kNoPlace;
    SelectGroup(index);
    if (index != kNoPlace) GroupSelectedHook(index);
}
