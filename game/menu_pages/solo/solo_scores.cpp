/*
 * Shows how the player and others rank by medals and by skill points, and turns a clicked
 * achievement into a score to beat. MenuSolo_InitScores or ShowSkillsAlone must come first,
 * because they set m_Page, in which the later steps look up their controls. New scores go through
 * OnScoresChanged to the fill methods. Selecting a row of the skill ladder requests that player's
 * achievements, and selecting an achievement stores m_RecordToBeat and sets the result of the
 * menus.
 */
#include "game/menu_pages/solo/solo_scores.h"

#include "core/text/format.h"
#include "game/application/ctn_app.h"
#include "game/application/online_scores.h"
#include "game/application/translated.h"
#include "game/map/lists/campaign.h"
#include "game/menu_pages/online/zone_rankings_strip.h"
#include "game/menu_pages/page_grids.h"
#include "game/menus/menu.h"
#include "game/menus/menu_controls.h"
#include "game/menus/menu_frame.h"
#include "game/online/ladder_rankings.h"
#include "game/online/master_server.h"
#include "game/online/remote_buffer_pool.h"
#include "game/players/buddy.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/chunks/game_scores.h"
#include "game/profile/identity.h"
#include "game/scores/league.h"
#include "game/scores/scores.h"

#include <algorithm>

// clang-format off
MW_PART_TABLE(CSoloScores, MenusPart<CSoloScores>) = { 0x4D8, {
    FIELD(MenuSoloLadderBoth_ShowSkillPointsOrElseMedals),
} };
// clang-format on

constexpr const char *kMedalScoresFrame = "FrameScoresMedals", *kMedalLadder = "FrameLadderMedals",
                     *kSkillScoresFrame = "FrameScoresSkillPoints", *kSkillLadder = "FrameLadderSkillPoints";

static bool AreMedalsRanked() { return IsOfferedOnline("SoloMedalsScores"); }
static bool AreSkillPointsRanked() { return IsOfferedOnline("SoloSkillsScores"); }

// Looks for `control` inside the frame, not in the whole page, because the medal and skill frames
// use the same names, such as GridLadder and EntryMedals. Without `control` it gives the frame
// itself.
CControlBase* CSoloScores::Find(const char* frame, const char* control) const
{
    CControlBase* const found = FindControlByName(m_Page.Get(), frame);
    return control ? FindControlByName(found, control) : found;
}
CGameControlGridCard* CSoloScores::FindLadder(const char* frame) const
{
    return FindNamed<CGameControlGridCard>(Find(frame), "GridLadder");
}
CGameControlGridCard* CSoloScores::FindAchievements() const
{
    return FindNamed<CGameControlGridCard>(Find(kSkillLadder), "GridSoloAchievements");
}

static CFastString NameSkillRanking(CMwNod* row) { return row ? "SkillRanking" : "Empty"; }

static const CGameCtnCampaign* GetShownCampaign(const CGameCtnMenus& menus)
{
    return menus.App ? menus.App->CurrentCampaign.Get() : nullptr;
}

// The page's frames, which show the scores.

void CSoloScores::MenuSolo_InitScores(CGameMenuFrame* page)
{
    m_Page = page;
    m_IsSkillsAlone = false;
    if (AreMedalsRanked()) {
        SetUpPageGrid(FindLadder(kMedalLadder), NameSkillRanking);
        MenuSolo_FillMedalLadder();
        BindControlMemberAndState(Find(kMedalScoresFrame, "EntryMedals"),
                                  const_cast<CGameCtnCampaign*>(GetShownCampaign(Menus)), "NbMedals",
                                  { .IsDisabled = true });
    }
    if (AreSkillPointsRanked()) {
        MenuSolo_InitSkillLadder();
        BindControlMemberAndState(Find(kSkillScoresFrame, "EntryMedals"), GetSignedInOrCurrentScores(),
                                  "GlobalSkillPoints", { .IsDisabled = true });
    }
    ShowZoneRanks();
    // Starts with skill points. MenuSolo_UpdateScoreFrames corrects this if just medals are
    // ranked; it also sets which frames are visible, which isn't done here.
    MenuSoloLadderBoth_ShowSkillPointsOrElseMedals = true;
}

// Serves a page that has no medal frames: the strip of zones and EntryMedals are looked up in the
// page itself. m_IsSkillsAlone makes the later refresh and Clean follow this.
void CSoloScores::ShowSkillsAlone(CGameMenuFrame* page)
{
    m_Page = page;
    m_IsSkillsAlone = true;
    MenuSolo_InitSkillLadder();
    ShowZoneRanks();
    BindControlMemberAndState(FindControlByName(page, "EntryMedals"), GetSignedInOrCurrentScores(), "GlobalSkillPoints",
                              { .IsDisabled = true });
}

void CSoloScores::ShowZoneRanks()
{
    if (m_IsSkillsAlone) return ZoneRankings_ShowStrip(Menus, m_Page.Get(), ZoneRankings_FillSkillRows());
    if (AreMedalsRanked())
        ZoneRankings_ShowStrip(Menus, Find(kMedalScoresFrame), ZoneRankings_FillMedalRows(GetShownCampaign(Menus)));
    if (AreSkillPointsRanked()) ZoneRankings_ShowStrip(Menus, Find(kSkillScoresFrame), ZoneRankings_FillSkillRows());
}

void CSoloScores::MenuSolo_RefreshScores()
{
    if (AreMedalsRanked() && !m_IsSkillsAlone) MenuSolo_FillMedalLadder();
    if (AreSkillPointsRanked()) MenuSolo_FillSkillLadder();
    ShowZoneRanks();
}

void CSoloScores::OnScoresChanged()
{
    if (Menus.IsPageShown(m_Page.Get())) MenuSolo_RefreshScores();
}

void CSoloScores::Clean()
{
    for (CControlBase* const strip : { Find(kMedalScoresFrame), Find(kSkillScoresFrame) })
        ZoneRankings_ClearStrip(strip);
    if (m_IsSkillsAlone) ZoneRankings_ClearStrip(m_Page.Get());
    for (CGameControlGridCard* const grid :
         { FindLadder(kMedalLadder), FindLadder(kSkillLadder), FindAchievements() }) {
        if (grid) grid->ClearRemotePool();
        EmptyPageGrid(grid);
    }
    // Comes last, because the lookups above need the page.
    m_Page = {};
}

// Shows the player's medals or skill points if the master server ranks them, and with `withLadders` also how players
// rank by them. If the master server ranks both, the player can switch.
void CSoloScores::MenuSolo_UpdateScoreFrames(bool withLadders)
{
    // A reference, so the choice forced below is kept in the member. If nothing is ranked it
    // becomes true, but `isAny` hides the four frames anyway.
    bool& showsSkills = MenuSoloLadderBoth_ShowSkillPointsOrElseMedals;
    const bool hasMedals = AreMedalsRanked(), hasSkills = AreSkillPointsRanked();
    if (!hasMedals)
        showsSkills = true;
    else if (!hasSkills)
        showsSkills = false;
    const bool isAny = hasMedals || hasSkills;
    SetControlVisible(Find(kMedalScoresFrame), isAny && !showsSkills);
    SetControlVisible(Find(kMedalLadder), isAny && withLadders && !showsSkills);
    SetControlVisible(Find(kSkillScoresFrame), isAny && showsSkills);
    SetControlVisible(Find(kSkillLadder), isAny && withLadders && showsSkills);
}

// If the server ranks just one of the two, MenuSolo_UpdateScoreFrames undoes the switch, so the
// ranked one stays.
void CSoloScores::ToggleBetweenMedalsAndSkills(bool withLadders)
{
    MenuSoloLadderBoth_ShowSkillPointsOrElseMedals = !MenuSoloLadderBoth_ShowSkillPointsOrElseMedals;
    MenuSolo_UpdateScoreFrames(withLadders);
}

// The ladder of medals.

std::vector<CMwNodRef<CControlListItem>> BuildMedalLadder(const CGameCtnCampaign& campaign)
{
    const auto* const account = GetSignedInOrCurrentAccount();
    std::vector<CMwNodRef<CControlListItem>> rows;
    if (!account) return rows;
    const auto add = [&rows](const CFastStringInt& name) -> CControlListItem& {
        CControlListItem& row = *rows.emplace_back(new CControlListItem);
        row.StrInt2 = name;
        row.NoTextTranslation = true;
        return row;
    };
    // Sets StrInt3 for a known count, 0 included. An empty StrInt3 thus marks a buddy whose medals
    // are unknown, which the sort and the ranks below rely on.
    const auto count = [](CControlListItem& row, u32 medals) {
        row.Nat1 = medals;
        row.StrInt3 = Widen(Grouped(medals));
    };
    for (const CMwNodRef<CGameBuddy>& buddy : account->GetBuddies()) {
        CControlListItem& row = add(buddy->NickName.empty() ? WidenLatin1(buddy->Login) : buddy->NickName);
        if (const auto* const told = buddy->FindLadder(campaign.CampaignId)) count(row, told->Points);
    }
    count(add(account->NickName), campaign.NbMedals);
    // Puts rows with a count first, and among them the greater count first, since ~ turns the
    // order of unsigned numbers round: ~12 is less than ~8. On equal counts the rows keep their
    // order, so the player, who was added last, comes after the buddies.
    std::ranges::stable_sort(rows, [](const auto& a, const auto& b) {
        return std::pair(a->StrInt3.empty(), ~a->Nat1) < std::pair(b->StrInt3.empty(), ~b->Nat1);
    });
    // Stops at the first row without a count, as the rest has none either. Equal counts get
    // different ranks, by position.
    for (size_t i = 0; i < rows.size() && !rows[i]->StrInt3.empty(); ++i) rows[i]->StrInt1 = Widen(Grouped(i + 1));
    return rows;
}

void CSoloScores::MenuSolo_FillMedalLadder()
{
    const CGameCtnCampaign* const campaign = GetShownCampaign(Menus);
    FillPageGrid(FindLadder(kMedalLadder),
                 campaign ? BuildMedalLadder(*campaign) : std::vector<CMwNodRef<CControlListItem>>());
}

// The ladder of skill points.

static void ShowSkillRow(CControlListItem& row, const CGameHighScore& score, const CFastStringInt& name,
                         const CFastString& login)
{
    row.StrInt1 = score.RankText;
    row.StrInt2 = name;
    row.NoTextTranslation = true;
    // The login identifies the row later: for finding the player's own row, for selecting a row
    // again after a refill, and for requesting achievements.
    row.Str1 = login;
    row.StrInt3 = Widen(std::to_string(s32(score.Time)));
}

// Gives at most `room` rows, and puts the player among them if there is a score to show. With 10
// best players and room for 10, the player replaces the tenth and OwnRow is 9; with room for 12,
// the player is added and OwnRow is 10. A player who is already listed keeps that row as it is.
SSkillLadder BuildSkillLadder(std::span<const CMwNodRef<CGameHighScore>> best, const CGameHighScore* own, size_t room)
{
    SSkillLadder ladder;
    auto& rows = ladder.Rows;
    for (const auto& score : best.first(std::min(best.size(), room)))
        ShowSkillRow(*rows.emplace_back(new CControlListItem), *score, score->GetName(), score->Login);
    const auto* const account = GetSignedInOrCurrentAccount();
    // Room 0 must end here, since the code below would take the last of no rows.
    if (!own || own->Time == kNoScore || !account || room == 0) return ladder; // adds no row for the player
    const auto isOwn = [&](const CMwNodRef<CControlListItem>& row) { return row->Str1 == account->OnlineLogin; };
    auto found = std::ranges::find_if(rows, isOwn);
    if (found == rows.end()) {
        // Adding a row makes `found` invalid, so it is set anew on the next line: to the added
        // row, or to the last listed one, which is then overwritten.
        if (rows.size() < room) rows.emplace_back(new CControlListItem);
        found = rows.end() - 1;
        ShowSkillRow(**found, *own, account->NickName, account->OnlineLogin);
    }
    ladder.OwnRow = u32(found - rows.begin());
    return ladder;
}

void CSoloScores::MenuSolo_InitSkillLadder()
{
    CGameControlGridCard* const grid = FindLadder(kSkillLadder);
    SetUpPageGrid(grid, NameSkillRanking);
    if (!grid) return;
    if (CurrentGame().IsConnectedToMasterServer)
        grid->SetSelectCallback({ *this, &CSoloScores::MenuSolo_OnSkillLadderRowSelected });
    SetControlVisible(Find("SubFrameZones"), true);
    // Choosing a zone fills the ladder again. The zones come before the fill at the end, which
    // asks for the selected one.
    m_Zones->ZoneGrid_Fill(Find("SubFrameZones"), {}, { *this, &CSoloScores::MenuSolo_FillSkillLadder });
    // Hiding the achievements and forgetting the player must precede the fill, which may select
    // the player's own row and show that row's achievements again.
    SetControlVisible(Find(kSkillLadder, "FrameSoloAchievements"), false);
    m_AchieverLogin.clear();
    MenuSolo_FillSkillLadder();
}

void CSoloScores::MenuSolo_FillSkillLadder()
{
    CGameControlGridCard* const grid = FindLadder(kSkillLadder);
    if (!grid) return;
    const CGameLeague* const zone = m_Zones->ZoneGrid_GetSelected();
    const CFastStringInt key = zone ? zone->GetPathAndName() : u"";
    CGameCampaignsScoresManager* const scores = Menus.App ? Menus.App->Scores->CampaignsScoresManager.Get() : nullptr;
    const SGameZoneScores* const listed = scores ? scores->General->List.Find(key) : nullptr;
    const auto* const own = GetSignedInOrCurrentScores();
    const SSkillLadder ladder =
        BuildSkillLadder(listed ? std::span(listed->BestPlayers) : std::span<const CMwNodRef<CGameHighScore>>(),
                         own && own->SoloRecord ? own->SoloRecord->FindZone(key) : nullptr, grid->GetItemsPerPage());
    SetControlVisible(grid, listed);
    FillPageGrid(grid, ladder.Rows);
    // Looks for the player whose achievements are shown, who may have moved or dropped out. If
    // found, just the index is set, so the achievements stay on their page; otherwise the player's
    // own row, if there is one, is selected with its achievements.
    const auto picked = std::ranges::find(ladder.Rows, m_AchieverLogin, [](const auto& row) { return row->Str1; });
    if (!m_AchieverLogin.empty() && picked != ladder.Rows.end())
        // selects again the player whose achievements are shown
        grid->SetSelectedIndex(u32(picked - ladder.Rows.begin()));
    else if (ladder.OwnRow != kNoPlace)
        MenuSolo_SelectSkillLadderRow(ladder.OwnRow);
}

void CSoloScores::MenuSolo_OnSkillLadderRowSelected()
{
    const CGameControlGridCard* const grid = FindLadder(kSkillLadder);
    if (grid && CurrentGame().IsConnectedToMasterServer) MenuSolo_SelectSkillLadderRow(grid->GetFocusedItemIndex());
}

void CSoloScores::MenuSolo_SelectSkillLadderRow(u32 index)
{
    CGameControlGridCard* const grid = FindLadder(kSkillLadder);
    const CMwNodRef<CMwNod> row = grid ? grid->GetNodToDisplay(index) : nullptr;
    if (!row) return;
    grid->SetSelectedIndex(index);
    MenuSolo_SetupAchievementsGrid(static_cast<const CControlListItem&>(*row));
}

// The achievements of a player in the ladder. The user may choose one of them and try to beat it.

void CSoloScores::MenuSolo_SetupAchievementsGrid(const CControlListItem& player)
{
    CGameControlGridCard* const grid = FindAchievements();
    const CGameMasterServer* const server = CurrentGame().MasterServer.Get();
    SetControlVisible(Find(kSkillLadder, "FrameSoloAchievements"), true);
    if (!grid) return;
    // Kept for later: the login finds the record to beat and the row to select after a refill, the
    // name becomes that of the opponent.
    m_AchieverLogin = player.Str1;
    m_AchieverName = player.StrInt2;
    SetControlText(Find(kSkillLadder, "LabelSoloAchievementsTitle"),
                   FormatArgs(Translated(u"Achievements of $<%1$>"), { player.StrInt2 }));
    SetUpPageGrid(grid, [](CMwNod* entry) -> CFastString { return entry ? "Achievement" : "Empty"; },
                  { *this, &CSoloScores::MenuSolo_OnAchievementSelected });
    grid->ClearRemotePool();
    grid->SetDataMode(CGameControlGrid::kRemoteItems);
    grid->TryToSetPageSize(10, 1);
    grid->ForceHideArrows = grid->ForceHidePageCounter = false;
    grid->SetRemoteParams({ { "t", "4" }, { "st", "-1||-1" }, { "f", player.Str1 }, { "b", "1" } });
    grid->SetRemotePool(server ? server->GetRemotePool("Rankings") : nullptr);
    grid->GoToFirstPage(true);
}

// Returns the best time of the player `login` in the official scores that are listed with the map, or kNoScore.
static u32 FindRecord(const CGameCtnChallengeInfo& map, std::string_view login)
{
    // Stays if the map has no scores or none by this player. As the start of a minimum, kNoScore
    // must not be less than a real time.
    u32 record = kNoScore;
    const CGameChallengeScores* const scores = map.GeneralOfficialScores.Get();
    for (size_t i = 0; scores && i < scores->Zones.size(); ++i)
        for (const auto& score : scores->Zones[i].Scores)
            if (EqualsNoCase(score->Login, login)) record = std::min(record, score->Time);
    return record;
}

void CSoloScores::MenuSolo_OnAchievementSelected()
{
    const auto* const picked = NodAs<CGameLadderRanking>(GetFocusedNod(FindAchievements()));
    if (!picked || !Menus.App) return;
    const CFastStringInt& name = picked->Name;
    const auto campaigns = Menus.App->Scores->CollectCampaigns();
    // The map is looked up by the name in the ranking, so a map that isn't in the collected
    // campaigns is ignored, and so is a locked one.
    const CMwNodRef<CGameCtnChallengeInfo> map = CGameCtnCampaign::FindMapByName(campaigns, name);
    if (!map || !map->Unlocked) return;
    const auto ofMap =
        std::ranges::find_if(campaigns, [&](const auto& each) { return each->FindGroupOfMap(map.Get()) >= 0; });
    // Empties the grids, so `picked` and `name` must not be used from here on. `map` and
    // `campaigns` hold references of their own, and m_AchieverLogin and m_AchieverName survive
    // Clean.
    Menus.CleanAllPages();
    m_RecordToBeat = { *ofMap, { m_AchieverName, FindRecord(*map, m_AchieverLogin) } };
    Menus.SelectedChallengeInfo = map;
    Menus.MenuResult = EMenuResult::PlayMap;
}
