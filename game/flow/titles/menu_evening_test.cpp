// What the pages of the menus show in the course of an evening: answers come while they are open, maps are driven, and
// titles take turns.
#include "control/style/style.h"
#include "control/style/style_sheet.h"
#include "core/text/encode.h"
#include "game/application/online_scores.h"
#include "game/application/profiles/profiles.h"
#include "game/cards/kinds/league.h"
#include "game/cards/kinds/map.h"
#include "game/map/lists/campaign.h"
#include "game/map/lists/map_info_cache.h"
#include "game/menus/load_progress.h"
#include "game/menus/system_overlay.h"
#include "game/profile/chunks/game_scores.h"
#include "game/resources.h"
#include "game/scores/scores.h"
#include "game/skinned_nod.h"
#include "plug/file/file_img.h"
#include "system/crypto/digest.h"
#include "tests/cards.h"
#include "tests/short_race.h"
#include "tests/title_game.h"

#include <gtest/gtest.h>

namespace {

class CEveningCore : public CGameDrovaTitleCore {
public:
    CMwNodRef<CGamePlaygroundModule> CreatePlaygroundModule() override { return new CShortRace; }
};

// Ann is online, and plays a title with a campaign of two maps.
struct MenuEvening : testing::Test, STitleGame {
    MenuEvening() : STitleGame(new CEveningCore)
    {
        Pages += "\nFrameSoloCampaign: Button CardBack, Frame FrameLadderSkillPoints, Frame SubFrameZones\n"
                 "FramePlayChallenge2: Button CardBack";
        for (const CFastStringInt name : { u"Cup\\A\\Bay", u"Cup\\A\\Oasis" }) {
            const CMwNodRef<CGameCtnChallenge> map = Environment.SaveRaceMap(name);
            map->ChallengeParameters->AuthorTime = 90000;
            map->GetKindFromValidation();
            CSystemArchiveNod::SaveNodToFile(u"Maps\\" + name + u".Map.Kvz", *map,
                                             CSystemEngine::s_Instance->GetUserFolder());
        }
        Ann.Server.Answers["Connect"] = R"(<c><l>ann</l><s>S1</s><nv><i><n>SoloSkillsScores</n><v>1</v></i>
            <i><n>Messenger</n><v>1</v></i></nv><dates><so>20121227100509</so></dates></c>)";
        Account = &Ann;
        OnCreate = [this] { Furnish(); };
    }
    ~MenuEvening() override
    {
        Title->GeneratedCampaign = {};
        Close();
    }

    // What comes with the game.
    void Furnish()
    {
        const CMwNodRef<CGameResources> resources = new CGameResources;
        resources->GeneralCardManager = new CGameControlCardManager;
        const auto addCard = [&](const char* name, u32 cardClass, std::initializer_list<const char*> childs) {
            const CMwNodRef<CGameControlDataType> type = new CGameControlDataType;
            type->Name = name;
            type->CardTemplate = NewCardOfClass(cardClass, childs).Get();
            resources->GeneralCardManager->DataTypes.push_back(type);
        };
        for (const char* const name :
             { "ChallengeInfoPicture", "ChallengeInfoPictureEmpty", "ClassicChallengeInfo", "ClassicChallengeInfoDir" })
            addCard(name, ClassIdOf<CGameControlCardCtnChallengeInfo>, { "ButtonSelection" });
        for (const char* const name : { "Ranking", "SkillRanking", "Record", "Campaign" })
            addCard(name, ClassIdOf<CGameControlCardGeneric>, { "ButtonSelection" });
        addCard("League", ClassIdOf<CGameControlCardLeague>, { "ButtonSelection" });
        resources->ProgressOverlayFid.Set(
            Attach(*MakeLayer("InterfaceRoot", "FrameTips", { "Solo", "Editor" }), u"Progress.Scene2d.Kvz").Nod.Nod());
        resources->SystemOverlayFid.Set(
            Attach(*MakeLayer("FrameSystemOverlay", "FrameToolBar", {}), u"Bars.Scene2d.Kvz").Nod.Nod());
        resources->StyleDefaultTitleLogos = Logos[0];
        Game->SetResources(resources.Get());

        CControlContainer& solo = *Game->Menus->FindPage("FrameSolo");
        Maps = &Add<CGameControlGridCard>(solo, "GridChallenges");
        Maps->SetPageSize(3, 5);
        CControlContainer& rankings = Add<CControlFrame>(solo, "FrameChallengeRankings");
        Add<CGameControlGridCard>(rankings, "GridZones");
        Rankings = &Add<CGameControlGridCard>(rankings, "GridRankings");
        CGameMenuFrame* const campaigns = Game->Menus->FindPage("FrameSoloCampaign");
        Ladder =
            &Add<CGameControlGridCard>(*FindNamed<CControlFrame>(campaigns, "FrameLadderSkillPoints"), "GridLadder");
        Add<CGameControlGridCard>(*FindNamed<CControlFrame>(campaigns, "SubFrameZones"), "GridZones");
    }
    CMwNodRef<CScene2d> MakeLayer(const char* root, const char* frame, std::initializer_list<const char*> tips)
    {
        const CMwNodRef<CScene2d> scene = new CScene2d;
        scene->OnCreate();
        const CMwNodRef<CControlFrame> control = CreateControl<CControlFrame>();
        control->Id = CMwId(root);
        scene->AddObject(*control);
        CControlFrame& within = Add<CControlFrame>(*control, frame);
        for (const char* const tip : tips) Add<CControlFrame>(within, CFastString("FrameTips") + tip);
        return scene;
    }
    template <class T> static T& Add(CControlContainer& container, const CFastString& name)
    {
        const CMwNodRef<T> control = CreateControl<T>();
        control->Id = CMwId(name);
        container.AddControl(*control);
        return *control;
    }

    void Start()
    {
        Open();
        CSystemFids* const maps = CSystemEngine::s_Instance->GetUserFolder()->GetFolderByPath(u"Maps\\Cup\\");
        Title->GeneratedCampaign = CGameCtnCampaign::CreateFromFolder(maps, {}, Title->Id);
        if (!Launch()) throw std::runtime_error(GetState());
        Bay = MapInfoCache().FindByStrippedName(u"Bay");
        Oasis = MapInfoCache().FindByStrippedName(u"Oasis");
    }
    void Click(const CGameControlGridCard& grid, const CMwNod* item)
    {
        for (u32 cell = 0; cell < grid.GetItemsPerPage(); ++cell) {
            CGameControlCard* const card = grid.GetCard(cell);
            if (!card || !item || card->GetDisplayedNod() != item) continue;
            CControlBase* const button = FindControlByName(card, "ButtonSelection");
            ASSERT_TRUE(button && FocusControl(*button));
            return button->OnAction();
        }
        FAIL() << "it is not there: " << GetState();
    }
    // "Two=500", with 7 players in the world.
    void ServeLadder()
    {
        using namespace std::string_literals;
        const std::string file = "\5\0\1\0\0\0\5\0\0\0World\7\0\0\0\0\0\0\0\1\0\0\0\3\0\0\0Two\3\0\0\0two\xF4\1\0\0"s;
        const SSha256 checksum = ComputeSha256(file);
        Ann.Server.Files["/general"] = file;
        Ann.Server.Answers["GetGeneralScores"] =
            "<c><d><i><u>" + Ann.Server.Web.GetUrl() + "/general</u><h>" +
            BytesToHex({ reinterpret_cast<const char*>(checksum.data()), checksum.size() }) + "</h></i></d></c>";
    }
    std::string GetRows(const CGameControlGridCard& grid) const
    {
        std::string rows;
        for (u32 i = 0; grid.GetIsVisible() && i < grid.GetItemCount(); ++i) {
            const auto& row = static_cast<const CControlListItem&>(*grid.GetNodToDisplay(i));
            rows += ToUtf8(row.StrInt2 + u'=' + row.StrInt3 + u' ');
        }
        return rows;
    }
    bool Shows(const CGameControlGridCard& grid, const char* rows)
    {
        return RunUntil([&] { return GetRows(grid) == rows; }, 1000);
    }

    SAccount Ann{ u"ann" };
    const CMwNodRef<CControlStyle> Logos[2] = { new CControlStyle, new CControlStyle }; // the usual ones, and own ones
    CGameControlGridCard *Maps = nullptr, *Rankings = nullptr, *Ladder = nullptr;
    CMwNodRef<CGameCtnChallengeInfo> Bay, Oasis;
};

} // namespace

TEST_F(MenuEvening, RecordsComeToTheMapThatIsMarked)
{
    Start();
    Ann.Server.Answers["GetChallengesScoresAndPlayerRecords"] =
        "<c><m><i><u>" + CFastString(Bay->MapIdent.Id.GetText()) +
        "</u><z><i><k>World</k><c>5</c><h><i><n>Two</n><t>1000</t></i></h></i></z></i></m></c>";
    Do("MenuDrovaSphere_OnCardSolo");
    Game->Menus->RunAction("MenuSolo_SetModeStart");
    Click(*Maps, Bay.Get());
    EXPECT_EQ(GetRows(*Rankings), "");
    EXPECT_TRUE(Shows(*Rankings, "Two=0:01.00 ")) << GetRows(*Rankings);
    EXPECT_TRUE(Bay->Selected) << "and it stays the marked one";
}

TEST_F(MenuEvening, RankingsComeToTheListOfCampaigns)
{
    ServeLadder();
    Ann.Server.Answers["GetPlayerScores"] = "<c><c><i><c>Racing</c><v>99</v></i></c></c>";
    Start();
    Game->Menus->ShowPage(EMenuPage::Campaigns);
    EXPECT_TRUE(Shows(*Ladder, "Two=500 Ann=99 ")) << GetRows(*Ladder);
    // Somebody else finds the rankings here, and his own points come later.
    Game->Menus->CleanAllPages();
    Game->Game.Profile->GameScores->SoloRecord = {};
    Ann.Server.Answers["GetPlayerScores"] = "<c><c><i><c>Racing</c><v>98</v></i></c></c>";
    Game->Menus->ShowPage(EMenuPage::Campaigns);
    EXPECT_TRUE(Shows(*Ladder, "Two=500 Ann=98 ")) << GetRows(*Ladder);
}

TEST_F(MenuEvening, LettersAreAnnounced)
{
    Start();
    Frames(500);
    EXPECT_FALSE(Game->SystemOverlay->IsToolBarActive());
    Ann.Server.Answers["GetChallengesScoresAndPlayerRecords"] =
        "<c><m/><mail><i><f>joe</f><s>Hi</s><t>There</t><q>5</q></i></mail></c>";
    Game->Scores->AddMapRecordsRequest(*Bay);
    EXPECT_TRUE(RunUntil([&] { return Game->SystemOverlay->IsToolBarActive(); }, 1000)) << GetState();
}

// Each time they bring their advice, and one of it at once.
TEST_F(MenuEvening, MapsComeWithAdvice)
{
    Start();
    auto* const root = static_cast<CControlBase*>(Game->LoadProgress->Overlay->GetInterfaceRoot());
    for (const CMwNodRef<CGameCtnChallengeInfo>& map : { Bay, Oasis }) {
        PlayMap(map);
        ASSERT_TRUE(Drive()) << GetState();
        EXPECT_TRUE(FindControlByName(root, "FrameTipsSolo")->GetIsVisible());
        EXPECT_FALSE(FindControlByName(root, "FrameTipsEditor")->GetIsVisible());
    }
}

// Its logos, and what its campaign makes of maps.
TEST_F(MenuEvening, WhatATitleBringsEndsWithIt)
{
    for (const auto& style : Logos) style->Id = CMwId("Logos");
    const CMwNodRef<CControlStyle>& usual = Logos[0];
    Title->SkinnedLogosStyle = new CGameSkinnedNod;
    Title->SkinnedLogosStyle->BaseNodFid = Attach(*Logos[1], u"Logos.Style.Kvz");
    Open();
    Game->TitleMainDefaultStyleSheet = new CControlStyleSheet;
    Game->TitleMainDefaultStyleSheet->SetBuffer(new CMwRefBuffer);
    Game->TitleMainDefaultStyleSheet->GetBuffer()->Add(usual.Get());
    Game->Menus->Menus->StyleSheet = Game->TitleMainDefaultStyleSheet;
    CControlBase& button = *FindControlByName(Game->Menus->FindPage("FrameMain"), "CardBack");
    button.SetStyle(usual.Get()); // by its id, as in files
    CSystemFids* const maps = CSystemEngine::s_Instance->GetUserFolder()->GetFolderByPath(u"Maps\\Cup\\");
    Title->GeneratedCampaign = CGameCtnCampaign::CreateFromFolder(maps, {}, Title->Id);
    const CMwNodRef<CGameCtnChallengeInfo> map = MapInfoCache().FindByStrippedName(u"Bay");
    const EMapKind own = map->Kind;
    EXPECT_NE(own, EMapKind::Campaign) << "nobody plays it yet";
    for (int i = 0; i < 2; ++i) {
        ASSERT_TRUE(Launch()) << GetState();
        EXPECT_EQ(&button.GetStyleOrDefault(), Logos[1].Get());
        EXPECT_EQ(map->Kind, EMapKind::Campaign);
        Choose(EMenuResult::LeaveTitle);
        EXPECT_EQ(&button.GetStyleOrDefault(), usual.Get());
        Choose(EMenuResult::EditPacks); // for which titles go
        ASSERT_TRUE(RunUntil([&] { return !Game->LoadedDrovaTitle; })) << GetState();
        Frames(10);
        EXPECT_EQ(map->Kind, own);
    }
}
