/*
 * Checks the cards that each show one game object: which controls they bind, what they display,
 * what their buttons pass on and how they are stored. The table kKinds drives the broad tests,
 * which go through the kinds of card in a loop. The other tests build a card with a few controls,
 * give it an object with SetDisplayedNod, and read the controls or the card's members. Many run a
 * Frame in between, so that the card can bring changes to its controls.
 */
#include "control/lists/list.h"
#include "control/values/enum.h"
#include "core/class_registry.h"
#include "core/log.h"
#include "game/calendar.h"
#include "game/cards/kinds/buddy.h"
#include "game/cards/kinds/ladder_ranking.h"
#include "game/cards/kinds/league.h"
#include "game/cards/kinds/message.h"
#include "game/cards/kinds/online_event.h"
#include "game/cards/kinds/profile.h"
#include "game/cards/kinds/server.h"
#include "game/map/catalog/chapter.h"
#include "game/map/lists/campaign.h"
#include "game/map/lists/challenge_info.h"
#include "game/map/lists/replay_record_info.h"
#include "game/map/object_info.h"
#include "game/online/team_info.h"
#include "game/players/avatar.h"
#include "game/players/player_services.h"
#include "game/profile/chunks/account_settings.h"
#include "game/replays/race_ghost.h"
#include "system/packs/data.h"
#include "tests/cards.h"

#include <random>
#include <sstream>

namespace {

struct CardKinds : CardScene {
    // Returns a card with these controls, which shows `nod`.
    CMwNodRef<CGameControlCard> Show(u32 cardClass, CMwNod* nod, std::initializer_list<const char*> childs = {})
    {
        const CMwNodRef<CGameControlCard> card = NewCardOfClass(cardClass, childs);
        Root->AddControl(*card);
        // One frame passes while the card is still empty and another after it has its object, so
        // callers can read the controls at once.
        Frame();
        card->SetDisplayedNod(nod);
        Frame();
        return card;
    }
};

// The controls that a screen may have for each kind of card, and the members to which they are bound. Controls with a
// '-' are hidden while there is no object.
constexpr struct {
    u32 Card;
    // Null for the ghost info card. The tests that need objects skip such an entry, but
    // FindTheirControls still checks its controls.
    CMwNod* (*New)(); // makes an object for the card
    // Words with spaces between them, each a control's name with an optional '-' before it and an
    // optional "=Member" after it. A control without a member is expected to have an empty stack
    // text.
    const char* Childs;
} kKinds[] = {
    { ClassIdOf<CGameControlCardBuddy>, MwNew<CGameBuddy>,
      "EntryLoginOrNickName=StrLoginOrNickName EntryStatus=StrStatus ButtonLogo=AvatarOrLeague ButtonRemove "
      "ButtonSendMessage" },
    { ClassIdOf<CGameControlCardNetTeamInfo>, MwNew<CGameNetTeamInfo>,
      "EntryLogoUrl=StrLogoUrl ButtonLogo=Logo EntryPath=StrPath EntryName=StrName EntryDescription=StrDescription "
      "EntryMembersCount=MembersCount ListMembers=NodsMembers EntryWins=Wins EntryLosses=Losses EntryDraws=Draws "
      "EntryHome=StrHomeUrl -EntryRanking=Ranking" },
    { ClassIdOf<CGameControlCardNetOnlineEvent>, MwNew<CGameNetOnlineEvent>,
      "EntryId=Id EntryStartDate=StrStartDate EntryEndDate=StrEndDate EntrySenderName=StrSenderName "
      "EntryTitle=StrTitle EntryContent=StrContent -ButtonDrovaCode=OnUseDrovaCode" },
    { ClassIdOf<CGameControlCardNetOnlineNews>, MwNew<CGameNetOnlineNews>,
      "EntryIconUrl=StrIconUrl ButtonIcon=Icon EntryPath=StrPath EntryStartDate=StrStartDate EntryTitle=StrTitle "
      "EntryContent=StrContent EntryRepliesTotalCount=StrRepliesTotalCount EntryUrlToReply=StrUrlToReply "
      "ButtonViewReplies=OnViewReplies -ButtonEditReply=OnEditReply -ButtonDrovaCode=OnUseDrovaCode" },
    { ClassIdOf<CGameControlCardMessage>, MwNew<CGameNetOnlineMessage>,
      "EntrySender=StrSender EntryReceiver=StrReceiver EntrySendDate=StrSendDate EntrySubject=StrSubject "
      "EntryMessage=StrMessage EntryDonation=Donation -ButtonCheckLogin=OnCheckLogin" },
    { ClassIdOf<CGameControlCardCtnVehicle>, MwNew<CGameCtnObjectInfo>, "ButtonIcon=Icon EntryName=StrName" },
    { ClassIdOf<CGameControlCardCtnArticle>, MwNew<CGameCtnArticle>, "ButtonIcon=Icon EntryName=StrName" },
    { ClassIdOf<CGameControlCardCtnChapter>, MwNew<CGameCtnChapter>,
      "ButtonIcon=Icon EntryName=StrName ButtonBannerChallenge=BannerChallenge" },
    { ClassIdOf<CGameControlCardCtnGhost>, MwNew<CGameCtnGhost>, "EntryName=StrName EntryTime=Time" },
    { ClassIdOf<CGameControlCardCtnGhostInfo>, nullptr, "EntryName=StrName EntryTime=Time" },
    { ClassIdOf<CGameControlCardCtnReplayRecordInfo>, MwNew<CGameCtnReplayRecordInfo>,
      "EntryName=StrName EntryTime=Time" },
    { ClassIdOf<CGameControlCardCtnCampaign>, MwNew<CGameCtnCampaign>,
      "EnumIcon=IconId EntryRaceType=StrRaceType EntryEnvironment=StrEnvironment EntryName=Name "
      "EntryNbMedals=NbMedals EntryLeagueName=StrLeagueName ContainerSkillInfos" },
    { ClassIdOf<CGameControlCardProfile>, MwNew<CGamePlayerProfile>,
      "EntryLogin=StrLogin EntryNickname=StrNickName ButtonAvatar ButtonChooseProfile=OnChooseProfile "
      "ButtonRemove=OnRemoveProfile ButtonConnect=OnConnectProfile" },
    { ClassIdOf<CGameControlCardLadderRanking>, MwNew<CGameLadderRanking>,
      "EntryChildsCount=ChildsCount EntryLogin=StrLogin EntryName=StrName EntryPath=StrPath EntryRanking=Ranking "
      "EntryRanking2=Ranking2 EntryScore=StrScore EntryScore2=Score2 UiRangeDrovaStarsMeasure=DrovaStarsRatio "
      "EntryLogoUrl=StrLogoUrl -ButtonLogo=Logo EntrySubGroupLogoUrl=StrSubGroupLogoUrl "
      "-ButtonSubGroupLogo=SubGroupLogo ButtonPlayersRankings -EnumMedals=Medals -EnumMedals2=Medals2" },
    { ClassIdOf<CGameControlCardCalendar>, MwNew<CGameCalendar>,
      "EntryToday=StrToday EntryCurrentDate=StrCurrentDate" },
    { ClassIdOf<CGameControlCardCalendarEvent>, MwNew<CGameCalendarEvent>,
      "EntryDate=StrDate EntryDescription=StrDescription -CardData" },
    { ClassIdOf<CGameControlCardCtnNetServerInfo>, MwNew<CGameCtnNetServerInfo>,
      "EntryPath=StrPath EntryName=StrName EntryPureName=StrPureName EntryPlayerName=StrPlayerName "
      "EntryServerName=StrServerName EntryHostName=StrHostName EntryPureServerName=StrPureServerName "
      "EntryComment=StrComment EntryPlayersCount=StrPlayersCount EntryPlayersCountMax=StrPlayersCountMax "
      "EntrySpectatorsCount=StrSpectatorsCount EntrySpectatorsCountMax=StrSpectatorsCountMax "
      "EntryBuddiesCount=StrBuddiesCount EnumLadderMode=LadderMode EnumVehicleQuality=VehicleQuality "
      "EnumRaceType=RaceType EnumHaveBuddies=HaveBuddies EnumIsBuddy=IsBuddy EnumIsFull=IsFull "
      "EnumIsFullSpectator=IsFullSpectator EnumIsAllowingDownload=IsAllowingDownload EnumIsPrivate=IsPrivate "
      "EnumIsPrivateForSpectator=IsPrivateForSpectator ButtonLogo=Logo ButtonChangeBuddyState=OnChangeBuddyState "
      "-ContainerIsServer UiRangePlayersCountMeasure=PlayersCountRatio "
      "UiRangeSpectatorsCountMeasure=SpectatorsCountRatio EnumPlayerStars UiRangeDrovaStarsMeasure EnumState=State "
      "ButtonBannerEnv=BmpBannerEnv EnumLevel=Level EntryValue -ButtonAskBuddy=OnChangeBuddyState_SetBuddy "
      "-ButtonAskNotBuddy=OnChangeBuddyState_SetNotBuddy -ButtonAskFavourite=OnChangeFavouriteState_SetFavourite "
      "-ButtonAskNotFavourite=OnChangeFavouriteState_SetNotFavourite EnumLadderServerType=LadderServerType" },
    { ClassIdOf<CGameControlCardLeague>, MwNew<CGameLeague>,
      "EntryPath=StrPath EntryName=StrName EntryDescription=StrDescription "
      "EntryOnlinePlayersCount=StrOnlinePlayersCount EntryOnlineHostsCount=StrOnlineHostsCount "
      "EntryLogoUrl=StrLogoUrl ButtonLogo=Logo EnumMaxLevel=MaxLevel ButtonUnsubscribe" },
    { ClassIdOf<CGameControlCardCtnChallengeInfo>, MwNew<CGameCtnChallengeInfo>,
      "EntryName=StrChallengeName EntryAuthor=StrChallengeAuthor -LabelAuthorZoneIcon "
      "EntryComments=StrChallengeComments EntryCollectionName=StrCollectionName EntryCopperPrice=StrCopperPrice "
      "-EntryPlayerRanking EntryNextMedalTime=NextMedalTime EntryPlayerName=StrPlayerName "
      "EntryPlayerRecord=StrPlayerScore EntryPlayerOfficialRecord=StrPlayerOfficialRecord "
      "EntryPlayerLeagueRanking=PlayerLeagueRanking EntryPlayerSkillScore=PlayerSkillScore "
      "EntryBronzeTime=StrBronzeScore EntrySilverTime=StrSilverScore EntryGoldTime=StrGoldScore "
      "EntryAuthorTime=StrAuthorScore EntryLeagueName=StrLeagueName EntryCopperString=StrCopperString "
      "-QuadIconChallengePerf EnumMedals=Medals EnumTrainingMedal=TrainingMedal EnumOfficialMedal=OfficialMedal "
      "-EnumDifficulty -EnumMedalsFocus=Medals -ButtonLeagueLogo=BmpLeagueLogo -ButtonMoodIcon=BmpMood "
      "-ButtonModIcon=BmpMod ButtonBannerGrey=BmpBannerGrey -ButtonBanner=BmpBanner ButtonDownloadReplay "
      "-ButtonRemove=OnRemoveChallenge -LabelThumbnail LabelInfo GridAllOfficialRecords GridAllRecords "
      "-CardPlayerRecord CardPlayerOfficialRecord -ContainerNotDirectory ContainerMedals -ContainerMedalsFocus "
      "ContainerOfficialMedals -ContainerOfficialMedalsFocus ContainerPlayModeTime -ContainerPlayModeScore "
      "-ContainerSkillScore ContainerGroups1234 -EnumMedal1 -EnumMedal2 -EnumMedal3 -EnumMedal4 EnumEnvironment "
      "FrameNone -FrameBronze -FrameSilver -FrameGold -FrameAuthor" },
};

// One word of the table, taken apart: "-EntryRanking=Ranking" gives the name EntryRanking, the
// member Ranking and IsHidden = true.
struct SChildOfTable {
    CFastString Name, Member;
    bool IsHidden = false;
};
std::vector<SChildOfTable> ReadChilds(const char* text)
{
    std::vector<SChildOfTable> childs;
    std::istringstream words(text);
    // Reading by words accepts any run of spaces, but there must be at least one where two string
    // literals of the table meet, or two controls would merge into one word. A word is never
    // empty, so word[0] exists.
    for (std::string word; words >> word;) {
        SChildOfTable& child = childs.emplace_back();
        child.IsHidden = word[0] == '-';
        // The dash goes before '=' is searched for, because removing it moves all later characters
        // by one place.
        if (child.IsHidden) word.erase(0, 1);
        const size_t equals = word.find('=');
        // Without a '=', `equals` is npos and substr takes the whole word, so "ButtonRemove" is
        // all name and its member stays empty.
        child.Name = word.substr(0, equals);
        if (equals != word.npos) child.Member = word.substr(equals + 1);
    }
    return childs;
}
std::vector<CFastString> NamesOf(const std::vector<SChildOfTable>& childs)
{
    std::vector<CFastString> names;
    for (const SChildOfTable& child : childs) names.push_back(child.Name);
    return names;
}

} // namespace

// Tests each kind twice. The first card gets controls made for it, which must be bound and shown
// or hidden as the table says. The second gets a CTestControl under each of the same names, and
// none of these may end up bound to a member.
TEST_F(CardKinds, FindTheirControls)
{
    for (const auto& [cardClass, newObject, text] : kKinds) {
        const std::vector<SChildOfTable> childs = ReadChilds(text);
        const CMwNodRef<CGameControlCard> card = NewCardOfClass(cardClass, NamesOf(childs));
        // The loop runs over many kinds, so a failure has to tell which class it was about.
        SCOPED_TRACE(card->GetClassInfo().Name);
        Root->AddControl(*card);
        // The dashes in the table describe a card without an object, so the card is given none.
        card->SetDisplayedNod(nullptr);
        Frame();
        for (const SChildOfTable& child : childs) {
            const CControlBase* const found = FindControlByName(card.Get(), child.Name);
            EXPECT_EQ(found->GetStackText(), child.Member) << child.Name;
            EXPECT_EQ(found->GetIsVisible(), !child.IsHidden) << child.Name;
        }
        Root->RemoveControl(*card);

        // Starts without controls, so that each name of the table is free for a control of the
        // wrong type.
        const CMwNodRef<CGameControlCard> other = NewCardOfClass(cardClass, std::vector<CFastString>());
        other->SetDisplayedNod(nullptr);
        for (const SChildOfTable& child : childs) {
            const CMwNodRef<CTestControl> wrong = CreateControl<CTestControl>();
            wrong->Id = CMwId(child.Name);
            other->AddControl(*wrong);
        }
        // The wrong controls were added after the card's first SetDisplayedNod. Disconnecting and
        // setting the object again makes the card deal with them as well.
        other->DisconnectChilds();
        other->SetDisplayedNod(nullptr);
        for (const CMwNodRef<CControlBase>& child : other->GetChilds()) EXPECT_FALSE(child->GetMemberOwner());
    }
}

// Dates are sent in UTC. 23:10 on 27 December is 00:10 on the next day in winter, one hour ahead,
// and 23:10 on 27 July is 01:10 in summer, two hours ahead. So the two cases cover the change of
// day and summer time.
TEST_F(CardKinds, MessagesShowTheirDateInLocalTime)
{
    const char* const former = getenv("TZ");
    // Copied right away, because setenv may change or free the text to which getenv points.
    const std::string zone = former ? former : "";
    // A rule in POSIX form, which needs no time zone files. The -1 means one hour ahead of UTC,
    // since the sign counts westwards. Summer time lasts from the last Sunday of March to the last
    // Sunday of October.
    setenv("TZ", "CET-1CEST,M3.5.0,M10.5.0/3", 1);
    // Makes the C library read TZ again, so that local times follow the new zone.
    tzset();
    const std::pair<const char*, const char16_t*> cases[] = { { "20261227231000", u"28/12/2026 00:10" },
                                                              { "20260727231000", u"28/07/2026 01:10" } };
    for (const auto& [sent, shown] : cases) {
        const CMwNodRef<CGameNetOnlineMessage> message = new CGameNetOnlineMessage;
        ParsePackedTimeDigits(message->Date, sent);
        const CMwNodRef<CGameControlCard> card =
            NewCardOfClass(ClassIdOf<CGameControlCardMessage>, std::vector<CFastString>());
        card->SetDisplayedNod(message.Get());
        CFastStringInt text;
        card->GetMemberText("StrSendDate", &text);
        EXPECT_EQ(text, shown);
    }
    // A TZ that was not set is removed again, as an empty one would not mean the same. The checks
    // above must stay EXPECT: a failed ASSERT would return before this line and leave the zone
    // changed for later tests.
    former ? setenv("TZ", zone.c_str(), 1) : unsetenv("TZ");
    tzset();
}

TEST_F(CardKinds, HaveDefaultValuesWithoutAnObject)
{
    // Judges the type by the member's name: those that begin with "Str" are read as wide strings,
    // the others as u32 and written as digits. The casts are unchecked, so a bool, a float or a
    // narrow string such as StrRepliesTotalCount must be read with Member instead, as below.
    const auto read = [&](u32 cardClass, const char* member) {
        const CMwNodRef<CGameControlCard> card = NewCardOfClass(cardClass, std::vector<CFastString>());
        // Points into the card, which is gone when the lambda ends, so the result is returned as a
        // string of its own.
        const void* const value = MemberValue(*card, member);
        return std::string_view(member).starts_with("Str") ? *static_cast<const CFastStringInt*>(value)
                                                           : Widen(std::to_string(*static_cast<const u32*>(value)));
    };
    EXPECT_EQ(read(ClassIdOf<CGameControlCardCtnNetServerInfo>, "StrName"), u"XXXXXXXXXXXXXXXX");
    // The largest u32 and not 0, so a missing time differs from a time of zero.
    EXPECT_EQ(read(ClassIdOf<CGameControlCardCtnGhost>, "Time"), u"4294967295");
    EXPECT_EQ(read(ClassIdOf<CGameControlCardCtnGhostInfo>, "Time"), u"4294967295");
    EXPECT_EQ(read(ClassIdOf<CGameControlCardCtnReplayRecordInfo>, "Time"), u"4294967295");
    EXPECT_EQ(read(ClassIdOf<CGameControlCardProfile>, "StrLogin"), u"Undefined");
    const CMwNodRef<CMwNod> server = new CGameControlCardCtnNetServerInfo, news = new CGameControlCardNetOnlineNews;
    EXPECT_TRUE(Member<bool>(*server, "IsAllowingDownload"));
    EXPECT_EQ(Member<float>(*server, "PlayersCountRatio"), 0);
    EXPECT_EQ(Member<CFastString>(*news, "StrRepliesTotalCount"), "(0)");
}

// How many bytes new cards take in files (0: not checked), and what the last of these bytes are.
TEST(CardKindFiles, KeepTheirStoredLayout)
{
    // Adding, removing or reordering stored members changes the size or the last bytes, and then
    // cards saved before would no longer match what the classes write.
    const struct {
        u32 Class;
        size_t Size;
        const char* End;
    } cases[] = {
        { ClassIdOf<CGameControlCardNetOnlineEvent>, 180, "02 B0 0D 03  01 DE CA FA" },
        { ClassIdOf<CGameControlCardCtnReplayRecordInfo>, 184, "00 80 0C 03  00 00 00 00  01 DE CA FA" },
        { ClassIdOf<CGameControlCardCtnChallengeInfo>, 184, "00 C0 0B 03  FF FF FF FF  01 DE CA FA" },
        { ClassIdOf<CGameControlCardCalendar>, 188, "00 50 0C 03  04 00 00 00 24 46 30 30  01 DE CA FA" },
        { ClassIdOf<CGameControlCardLadderRanking>, 188, "01 10 0C 03  01 00 00 00  00 00 00 00  01 DE CA FA" },
        { ClassIdOf<CGameControlCardBuddy>, 176, "01 DE CA FA" },
        { ClassIdOf<CGameControlGridCtnCampaign>, 0,
          "00 00 09 03  01 00 00 00  FF FF FF FF  FF FF FF FF  01 00 09 03  FF FF FF FF  01 DE CA FA" },
    };
    for (const auto& [classId, size, end] : cases) {
        const CMwNodRef<CMwNod> nod = CreateNodByClassId(classId);
        const std::vector<u8> file = Save(*nod);
        SCOPED_TRACE(nod->GetClassInfo().Name);
        if (size != 0) EXPECT_EQ(file.size(), size);
        // The expected text is parsed and written again to get the same spacing as the file's
        // text, so the groups in the table can be spaced freely. The whole file is printed on
        // failure.
        EXPECT_TRUE(ToHex(file).ends_with(ToHex(Hex(end)))) << ToHex(file);
    }
    const CMwNodRef<CGameControlCardNetOnlineEvent> event = new CGameControlCardNetOnlineEvent;
    // Loading must also accept contents that differ from what a new card saves. These bytes end in
    // another way than those listed for this class above.
    EXPECT_TRUE(Load(*event, "00 B0 0D 03  FF FF FF FF  FF FF FF FF  01 B0 0D 03  FF FF FF FF  01 DE CA FA"));
    const CMwNodRef<CGameControlCardLadderRanking> ladder = new CGameControlCardLadderRanking;
    EXPECT_TRUE(Load(*ladder, "00 10 0C 03  00 00 00 00  01 DE CA FA"));
    // The result of Load does not tell what the flag became, so it is read back.
    EXPECT_FALSE(Member<bool>(*ladder, "DoSelectionOnChildsCount"));
}

namespace {

// Stands for the page that shows the cards, and notes what their buttons pass on.
struct CPage : CMwNod {
    void Take(CGameBuddy* buddy) { Last = buddy; }
    void TakeServer(CGameCtnNetServerInfo* server, bool state) { Last = server, State = state; }
    void TakeNews(CGameNetOnlineNews* news) { Last = news; }
    // For callbacks without an argument. The count shows whether a locked button stayed silent.
    void OnCall() { ++Calls; }

    CMwNodLink<CMwNod> Last;
    bool State = false;
    u32 Calls = 0;
};

} // namespace

TEST_F(CardKinds, BuddyCardsShowNameAndStatus)
{
    const CMwNodRef<CGameBuddy> buddy = new CGameBuddy;
    const CMwNodRef<CPage> page = new CPage;
    // There is no nickname yet, so the card falls back on the login. Once the nickname is set
    // below, it takes the place of the login.
    buddy->Login = "ann";
    // Any object will do, because it is enough for the online text that the buddy has a server.
    buddy->Server = new CMwNod;
    const auto card =
        AddCard<CGameControlCardBuddy>({ "EntryLoginOrNickName", "EntryStatus", "ButtonRemove", "ButtonSendMessage" });
    card->SetDisplayedNod(buddy.Get());
    Frame();
    EXPECT_EQ(TextOf(*card, "EntryLoginOrNickName"), u"ann");
    EXPECT_EQ(TextOf(*card, "EntryStatus"), u"Playing online. Click to join!");
    // From here on the buddy changes while the card shows it. SetDisplayedNod is not called again,
    // so the card has to notice the changes within a frame.
    buddy->Server = nullptr;
    buddy->NickName = u"Änn";
    // An invited buddy counts as waiting for registration while WaitingConfirmation is on, as it
    // is in a new buddy. When it is turned off below, the status becomes "Offline".
    buddy->Invited = true;
    Frame();
    EXPECT_EQ(TextOf(*card, "EntryLoginOrNickName"), u"Änn");
    EXPECT_EQ(TextOf(*card, "EntryStatus"), u"Waiting for registration");
    buddy->WaitingConfirmation = false;
    Frame();
    EXPECT_EQ(TextOf(*card, "EntryStatus"), u"Offline");

    Click(*card, "ButtonRemove"); // no callback is set yet
    card->RemoveCallback = card->SendMessageCallback = { *page, &CPage::Take };
    for (const char* button : { "ButtonRemove", "ButtonSendMessage" }) {
        // Cleared so that the check below proves a call by this button and not by the one before.
        page->Last = nullptr;
        Click(*card, button);
        EXPECT_EQ(page->Last.Get(), buddy.Get());
    }
}

TEST_F(CardKinds, TeamCardsListTheMembers)
{
    // Fills both lists in step, because the login and the nickname of a member share an index.
    const auto newTeam = [](CFastStringInt path, std::vector<const char*> members) {
        const CMwNodRef<CGameNetTeamInfo> team = new CGameNetTeamInfo;
        team->Path = std::move(path);
        for (const char* member : members) {
            team->MembersLogin.emplace_back(member);
            team->MembersNickName.push_back(u"Nick of " + Widen(member));
        }
        return team;
    };
    // The teams differ in path, ranking and number of members, so anything left over from the
    // first shows up when the card changes to the second.
    const auto three = newTeam(u"A|B|C", { "ann", "bob", "cat" }), one = newTeam(u"", { "dan" });
    one->Ranking = 12;
    const auto card =
        Show(ClassIdOf<CGameControlCardNetTeamInfo>, three.Get(), { "EntryPath", "ListMembers", "EntryRanking" });
    // Each part of the path gets a slash in front of it. An empty path stays empty, as the second
    // team shows, and does not become a single slash.
    EXPECT_EQ(TextOf(*card, "EntryPath"), u"/A/B/C");
    EXPECT_FALSE(IsShown(*card, "EntryRanking"));
    auto& list = *FindNamed<CControlList>(card.Get(), "ListMembers");
    list.SetNbColumns(1);
    // Three lines are enough for the larger team, so its members all fit on one page.
    list.SetNbLinesPerPage(3);
    list.ColumnStacks[1] = "StrInt1";
    list.Draw();
    // Joins the texts of the visible entries. Entries that the list keeps but hides after a change
    // to a smaller team do not count as seen.
    const auto seen = [&] {
        CFastStringInt names;
        for (const CMwNodRef<CControlBase>& cell : list.GetChilds())
            if (const auto* const entry = NodAs<CControlEntry>(cell.Get()); entry && entry->GetIsVisible())
                names += entry->GetText() + u';';
        return names;
    };
    Frame();
    EXPECT_EQ(seen(), u"Nick of ann;Nick of bob;Nick of cat;");
    // Reads the member anew at each call, because the result is a copy and the card fills its list
    // again for another team.
    const auto members = [&] { return Member<CFastBuffer<CMwNodRef<CControlListItem>>>(*card, "NodsMembers"); };
    ASSERT_EQ(members().size(), 3u);
    EXPECT_EQ(members()[2]->Str1, "cat");
    EXPECT_EQ(members()[2]->StrInt1, u"Nick of cat");
    card->SetDisplayedNod(one.Get());
    Frame();
    EXPECT_EQ(members().size(), 1u);
    EXPECT_EQ(seen(), u"Nick of dan;");
    EXPECT_EQ(TextOf(*card, "EntryPath"), u"");
    EXPECT_EQ(TextOf(*card, "EntryRanking"), u"12");
    EXPECT_TRUE(IsShown(*card, "EntryRanking"));
    // Passes through a team without members, to see that the list fills up again after it was
    // empty.
    for (const auto& team : { newTeam(u"", {}), three }) card->SetDisplayedNod(team.Get()), Frame(), Frame();
    EXPECT_EQ(seen(), u"Nick of ann;Nick of bob;Nick of cat;");
}

TEST_F(CardKinds, NewsCardsOfferRepliesWhenAllowed)
{
    const CMwNodRef<CGameNetOnlineNews> news = new CGameNetOnlineNews;
    const CMwNodRef<CPage> page = new CPage;
    // The card is expected to show the hour as it is given here, 09:07, whatever the zone of the
    // computer. The date of a message, on the other hand, is converted.
    news->SetStartDate("20130305090700");
    news->ReplyCount = 7;
    const auto card = AddCard<CGameControlCardNetOnlineNews>(
        { "EntryStartDate", "EntryRepliesTotalCount", "ButtonEditReply", "ButtonDrovaCode" });
    card->SetDisplayedNod(news.Get());
    Frame();
    EXPECT_EQ(TextOf(*card, "EntryStartDate"), u"05/03/2013 09:07");
    EXPECT_EQ(TextOf(*card, "EntryRepliesTotalCount"), u"(7)");
    // New news allow no replies and have no code, so neither button has a use.
    EXPECT_FALSE(IsShown(*card, "ButtonEditReply") || IsShown(*card, "ButtonDrovaCode"));

    news->AllowsReplies = true;
    // The reply button is shown as soon as replies are allowed, but a click passes nothing on
    // before this time.
    news->EarliestReplyTime = Core->GetComputerTime() + 100;
    // The two bytes are the letter É in UTF-8. While DrovaCodeText is empty, the button shows the
    // code itself, so the card has to decode it.
    news->DrovaCode = "\xC3\x89";
    // The same object is set again, and the buttons have to follow without a frame in between.
    card->SetDisplayedNod(news.Get());
    EXPECT_TRUE(IsShown(*card, "ButtonEditReply") && IsShown(*card, "ButtonDrovaCode"));
    EXPECT_EQ(TextOf(*card, "ButtonDrovaCode"), u"É");
    card->EditReplyCallback = card->DrovaCodeCallback = { *page, &CPage::TakeNews };
    Click(*card, "ButtonEditReply");
    EXPECT_FALSE(page->Last) << "too early";
    news->DrovaCodeText = u"Play";
    // Lets the clock pass the 100 that were added to the earliest reply time, so that the reply
    // button works in the loop below.
    for (u32 i = 0; i < 11; ++i) Frame();
    card->SetDisplayedNod(news.Get());
    EXPECT_EQ(TextOf(*card, "ButtonDrovaCode"), u"Play");
    for (const char* button : { "ButtonEditReply", "ButtonDrovaCode" }) {
        page->Last = nullptr;
        Click(*card, button);
        EXPECT_EQ(page->Last.Get(), news.Get()) << button;
    }
}

TEST_F(CardKinds, MessageCardsAreEditableInEditMode)
{
    const CMwNodRef<CGameNetOnlineMessage> message = new CGameNetOnlineMessage, other = new CGameNetOnlineMessage;
    const CMwNodRef<CPage> page = new CPage;
    const auto card =
        AddCard<CGameControlCardMessage>({ "EntrySender", "EntrySubject", "EntryDonation", "ButtonCheckLogin" });
    auto& subject = *FindNamed<CControlEntry>(card.Get(), "EntrySubject");
    // Written while the card has no object. The value must not pass to the message shown next, so
    // 50 becomes 0 again.
    WriteMember<u32>(*card, "Donation", 50);
    EXPECT_EQ(Member<u32>(*card, "Donation"), 50u);
    card->SetDisplayedNod(message.Get());
    EXPECT_EQ(Member<u32>(*card, "Donation"), 0u);
    EXPECT_TRUE(subject.IsReadOnly);
    EXPECT_FALSE(IsShown(*card, "ButtonCheckLogin"));

    card->SetEditMode(true);
    EXPECT_FALSE(subject.IsReadOnly);
    // Edit mode opens the subject, but the sender stays locked.
    EXPECT_TRUE(FindControlByName(card.Get(), "EntrySender")->IsReadOnly);
    // The entry still has the focus, with unfinished text, when the card changes to another
    // message. The card has to end the input while it still shows the old message, otherwise
    // "Hello" would be lost or end up in `other`.
    ASSERT_TRUE(FocusControl(subject));
    subject.SetText(u"Hello", 5);
    card->SetDisplayedNod(other.Get());
    EXPECT_FALSE(subject.HasFocus());
    EXPECT_EQ(message->Subject, u"Hello");
    EXPECT_EQ(other->Subject, u"");

    CControlBase& check = *FindControlByName(card.Get(), "ButtonCheckLogin");
    card->CheckLoginCallback = { *page, &CPage::OnCall };
    Click(*card, "ButtonCheckLogin");
    const u32 start = Core->GetComputerTime();
    // The first click locks the button for a while. Setting the object again must not unlock it
    // early, so the second click is not counted.
    card->SetDisplayedNod(other.Get());
    Click(*card, "ButtonCheckLogin");
    EXPECT_EQ(page->Calls, 1u);
    while (Core->GetComputerTime() < start + 2990) Frame();
    // The clock is now at least 2990 past the first click and the button is still locked. Two
    // frames later it is free, so the lock has to end between these two checks.
    card->SetDisplayedNod(other.Get());
    EXPECT_TRUE(check.IsReadOnly);
    Frame(), Frame();
    EXPECT_FALSE(check.IsReadOnly);
}

TEST_F(CardKinds, CatalogueCardsShowTheEntryName)
{
    const CMwNodRef<CGameCtnObjectInfo> car = new CGameCtnObjectInfo, item = new CGameCtnObjectInfo;
    car->Ident.Id = CMwId("StadiumCar");
    // An object of type Item does not belong on a vehicle card. The card has to refuse it and keep
    // showing the car.
    item->ObjectInfoType = EObjectInfoType::Item;
    const auto vehicle = Show(ClassIdOf<CGameControlCardCtnVehicle>, car.Get(), { "ButtonIcon", "EntryName" });
    vehicle->SetDisplayedNod(item.Get());
    EXPECT_EQ(vehicle->GetDisplayedNod(), car.Get());
    // The car was given no name, only an identifier, which the card shows in its place. It has no
    // icon either, so that button is hidden.
    EXPECT_EQ(TextOf(*vehicle, "EntryName"), u"StadiumCar");
    EXPECT_FALSE(IsShown(*vehicle, "ButtonIcon"));

    const CMwNodRef<CGameCtnArticle> article = new CGameCtnArticle;
    article->Name = u"Ramp";
    EXPECT_EQ(TextOf(*Show(ClassIdOf<CGameControlCardCtnArticle>, article.Get(), { "EntryName" }), "EntryName"),
              u"Ramp");
    const auto chapter = CGameCtnChapter::CreateForCollectionId(CMwId("Orvast"));
    // The card shows this name and not the identifier with which the chapter was created.
    chapter->Header.DisplayName = u"The valley";
    const auto shown =
        Show(ClassIdOf<CGameControlCardCtnChapter>, chapter.Get(), { "EntryName", "ButtonBannerChallenge" });
    EXPECT_EQ(TextOf(*shown, "EntryName"), u"The valley");
    EXPECT_FALSE(IsShown(*shown, "ButtonBannerChallenge"));
}

TEST_F(CardKinds, ReplayCardsShowNameAndTime)
{
    const CMwNodRef<CGameCtnReplayRecordInfo> replay = new CGameCtnReplayRecordInfo;
    replay->Name = u"Best.Replay";
    replay->Summary.PlayerNickname = u"Ann";
    // In thousandths of a second: 61230 is 1 minute, 1 second and 230 thousandths, shown with two
    // decimals as "1:01.23".
    replay->Summary.BestTime = 61230;
    replay->Selected = true;
    const auto card = Show(ClassIdOf<CGameControlCardCtnReplayRecordInfo>, replay.Get(), { "EntryName", "EntryTime" });
    EXPECT_EQ(TextOf(*card, "EntryName"), u"Best.Replay");
    EXPECT_EQ(TextOf(*card, "EntryTime"), u"1:01.23");
    EXPECT_TRUE(card->IsCardSelected());
    // With this flag, the card shows the player's nickname instead of the name of the replay.
    WriteMember(*card, "ShortName", true);
    // The card takes its selection from the replay, so it is no longer selected once the replay is
    // set again.
    replay->Selected = false;
    card->SetDisplayedNod(replay.Get());
    Frame();
    EXPECT_EQ(TextOf(*card, "EntryName"), u"Ann");
    EXPECT_FALSE(card->IsCardSelected());

    const CMwNodRef<CGameCtnGhost> ghost = new CGameCtnGhost;
    // A ghost is not the kind of object that the ghost info card shows, so that card stays empty,
    // whereas the ghost card accepts it.
    EXPECT_FALSE(Show(ClassIdOf<CGameControlCardCtnGhostInfo>, ghost.Get())->GetDisplayedNod());
    EXPECT_TRUE(Show(ClassIdOf<CGameControlCardCtnGhost>, ghost.Get())->GetDisplayedNod());
}

TEST_F(CardKinds, CampaignCardsShowNameAndMedals)
{
    const CMwNodRef<CGameCtnCampaign> campaign = new CGameCtnCampaign;
    campaign->Name = u"Spring";
    campaign->NbMedals = 10;
    // Differs from NbMedals on purpose: the card's member of that name has to show the 3 gold
    // medals and not the 10.
    campaign->NbGoldMedals = 3;
    const auto card = Show(ClassIdOf<CGameControlCardCtnCampaign>, campaign.Get(),
                           { "EntryName", "EntryNbMedals", "EntryLeagueName" });
    // Written into the card and not taken from the campaign. The next frame must not overwrite it.
    WriteMember<CFastStringInt>(*card, "StrLeagueName", u"World");
    Frame();
    EXPECT_EQ(TextOf(*card, "EntryName"), u"Spring");
    EXPECT_EQ(TextOf(*card, "EntryNbMedals"), u"3");
    EXPECT_EQ(TextOf(*card, "EntryLeagueName"), u"World");
}

TEST_F(CardKinds, ProfileCardsShowLoginAndAvatar)
{
    const CMwNodRef<CGamePlayerProfile> profile = new CGamePlayerProfile;
    const CMwNodRef<CGameAvatar> avatar = CGameAvatar::CreateFromPack(nullptr);
    CGamePlayerProfileChunk_AccountSettings& account = profile->EnsureAccountSettings();
    account.OnlineLogin = "ann";
    account.AvatarName = u"Cat";
    // Replaces a function that other code shares, and keeps the former one to put it back. The
    // lambda refers to the local `avatar`, so it must not stay in place after this test.
    const auto findAvatar = std::exchange(g_PlayerServices.FindAvatar, [&](auto&&) { return avatar; });
    const auto card = AddCard<CGameControlCardProfile>({ "EntryLogin", "EntryNickname", "ButtonAvatar" });
    auto& button = *FindNamed<CControlButton>(card.Get(), "ButtonAvatar");
    card->SetDisplayedNod(profile.Get());
    // Put back before the frame runs, so the card has to look up the avatar during SetDisplayedNod
    // to have icons below.
    g_PlayerServices.FindAvatar = findAvatar;
    Frame();
    // Showing an avatar must not write its own name, or the lack of one, back into the account.
    EXPECT_EQ(account.AvatarName, u"Cat") << "though its avatar has no file";
    EXPECT_TRUE(button.GetIcons());
    // The login is already known but not yet validated, so the card shows "None" until
    // LoginValidated is set.
    EXPECT_EQ(TextOf(*card, "EntryLogin"), u"None");
    account.LoginValidated = true;
    // The text goes from the card to the account within a frame and is cut on the way: of 100
    // letters, 37 arrive. The letter é takes two bytes in UTF-8, so the result shows that letters
    // are counted and not bytes.
    WriteMember(*card, "StrNickName", CFastStringInt(100, u'é'));
    Frame();
    EXPECT_EQ(TextOf(*card, "EntryLogin"), u"ann");
    EXPECT_EQ(account.NickName, CFastStringInt(37, u'é'));
}

TEST_F(CardKinds, RankingCardsShowMedalsForTheTopThree)
{
    const CMwNodRef<CGameLadderRanking> group = new CGameLadderRanking;
    group->Ranking = 2;
    group->Stars = 3;
    const auto card = AddCard<CGameControlCardLadderRanking>({ "EntryRanking", "EnumMedals", "ButtonSelection" });
    card->SetDisplayedNod(group.Get());
    Frame();
    // Three stars fill half of the measure.
    EXPECT_EQ(Member<float>(*card, "DrovaStarsRatio"), 0.5f);
    EXPECT_TRUE(FindControlByName(card.Get(), "ButtonSelection")->IsReadOnly) << "there is nothing below it";
    EXPECT_TRUE(IsShown(*card, "EntryRanking") && !IsShown(*card, "EnumMedals"));
    // The flag is written straight into the member, so the card is told with RebindActions to
    // choose again between the number and the medal.
    WriteMember(*card, "UseTop3Medals", true);
    card->RebindActions();
    Frame();
    EXPECT_TRUE(!IsShown(*card, "EntryRanking") && IsShown(*card, "EnumMedals"));
    // The index is the rank itself, so rank 2 selects entry 2.
    EXPECT_EQ(FindNamed<CControlEnum>(card.Get(), "EnumMedals")->GetEnumIndex(), 2u);
    // Rank 4 has no medal, so the number comes back although UseTop3Medals is still on. The one
    // child gives the selection button something to open, which unlocks it.
    group->Ranking = 4;
    group->ChildsCount = 1;
    card->SetDisplayedNod(group.Get());
    Frame();
    EXPECT_FALSE(IsShown(*card, "EnumMedals"));
    EXPECT_EQ(TextOf(*card, "EntryRanking"), u"4");
    EXPECT_FALSE(FindControlByName(card.Get(), "ButtonSelection")->IsReadOnly);

    // The card now gets its group through the member of a row. The group still has a child, which
    // by itself would unlock the button, so the check below shows that the lock of the page wins.
    const CMwNodRef<CControlListItem> row = new CControlListItem;
    row->Nod1 = group.Get();
    ASSERT_TRUE(card->BindMember(row.Get(), "Nod1"));
    Frame();
    card->SetReadOnly(true);
    Frame();
    EXPECT_TRUE(FindControlByName(card.Get(), "ButtonSelection")->IsReadOnly) << "while the page locks it";
}

TEST_F(CardKinds, ServerCardsShowPlayerCountAndState)
{
    const CMwNodRef<CGameCtnNetServerInfo> server = new CGameCtnNetServerInfo;
    const CMwNodRef<CPage> page = new CPage;
    // 8 players and 2 extra guests make 10. The card writes this as "$f0010", the colour code $f00
    // followed by 10. It also gives 10 as the maximum, and a ratio of 1.
    server->Places = { .Players = 8, .ExtraGuestPlayers = 2, .MaxPlayers = 8 };
    // Not a number has to be shown as 0. The other limit, 1234.6, is rounded to 1235 and not cut
    // to 1234.
    server->LadderServerLimitMin = std::numeric_limits<float>::quiet_NaN();
    server->LadderServerLimitMax = 1234.6f;
    server->IsFavourite = true;
    const auto card = AddCard<CGameControlCardCtnNetServerInfo>(
        { "ButtonSelection", "ButtonAskBuddy", "ButtonAskNotBuddy", "ButtonAskNotFavourite", "EnumState" });
    card->SetDisplayedNod(server.Get());
    EXPECT_EQ(Member<CFastString>(*card, "StrPlayersCount"), "$f0010");
    EXPECT_EQ(Member<CFastString>(*card, "StrPlayersCountMax"), "10");
    EXPECT_EQ(Member<float>(*card, "PlayersCountRatio"), 1);
    // No SetDisplayedNod or frame follows, so the ratio has to follow the server by itself. With
    // no places at all it must be 0 and not the result of a division by zero.
    server->Places.MaxPlayers = 0;
    EXPECT_EQ(Member<float>(*card, "PlayersCountRatio"), 0);
    EXPECT_EQ(Member<CFastStringInt>(*card, "StrLadderServerLimitMin"), u"0");
    EXPECT_EQ(Member<CFastStringInt>(*card, "StrLadderServerLimitMax"), u"1235");
    EXPECT_EQ(Member<u32>(*card, "State"), 1u);
    server->SetServerMode(true, true, false, false);
    EXPECT_EQ(Member<u32>(*card, "State"), 3u);

    CControlBase* const selection = FindControlByName(card.Get(), "ButtonSelection");
    CControlBase* const ask = FindControlByName(card.Get(), "ButtonAskBuddy");
    EXPECT_TRUE(selection->IsReadOnly && !IsShown(*card, "EnumState")) << "it has no address";
    // The card offers the change that is possible: the server is not a buddy, so it can become
    // one. It is already a favourite, so that can be undone.
    EXPECT_TRUE(IsShown(*card, "ButtonAskBuddy") && !IsShown(*card, "ButtonAskNotBuddy"));
    EXPECT_TRUE(IsShown(*card, "ButtonAskNotFavourite"));
    // The button is locked while the card has no hook and the server has no address. Both are set
    // below before the button is checked again.
    EXPECT_TRUE(ask->IsReadOnly);
    card->BuddyToggleHook = { *page, &CPage::TakeServer };
    server->Address.Ip = 0x0100007F;
    card->SetDisplayedNod(server.Get());
    EXPECT_TRUE(!selection->IsReadOnly && IsShown(*card, "EnumState") && !ask->IsReadOnly);
    Click(*card, "ButtonAskBuddy");
    // The state is true because the player asks to make the server a buddy.
    EXPECT_TRUE(page->Last.Get() == server.Get() && page->State);
}

TEST_F(CardKinds, LeagueCardsShowPathAndName)
{
    const CMwNodRef<CGameLeague> league = new CGameLeague;
    league->Path = u"World|Europe|France";
    league->Name = u"Corsica";
    const auto card = Show(ClassIdOf<CGameControlCardLeague>, league.Get(), { "EntryPath", "EntryName" });
    // Unlike the path on a team card, this one has spaces around the slashes and none in front of
    // the first part.
    EXPECT_EQ(TextOf(*card, "EntryPath"), u"World / Europe / France");
    EXPECT_EQ(TextOf(*card, "EntryName"), u"Corsica");
    EXPECT_EQ(Member<CFastString>(*card, "StrOnlinePlayersCount"), "0");
    card->SetDisplayedNod(nullptr);
    // Empty and not "0", so a card without a league differs from a league without players online.
    EXPECT_EQ(Member<CFastString>(*card, "StrOnlinePlayersCount"), "");
}

// A grid is saved with its card manager, which has a card for each kind of object. The loaded grid shows each object on
// its card.
TEST_F(CardKinds, LoadedGridsUseTheRightKindOfCard)
{
    // Names the type of an object after its class, the same text that the data types below get as
    // their names. For a null object the name stays as it was.
    struct CNamer : CMwNod {
        void NameType(CMwNod* nod, CFastString* name)
        {
            if (nod) *name = nod->GetClassInfo().Name;
        }
    };
    const CMwNodRef<CNamer> namer = new CNamer;
    const CMwNodRef<CGameControlGridCard> made = CreateControl<CGameControlGridCard>();
    const CMwNodRef<CGameControlCardManager> manager = new CGameControlCardManager;
    std::vector<CMwNodRef<CMwNod>> objects;
    for (const auto& [cardClass, newObject, text] : kKinds) {
        // Without an object there is nothing that the grid could show on such a card.
        if (!newObject) continue;
        objects.push_back(newObject());
        CGameControlDataType& type = *manager->DataTypes.emplace_back(new CGameControlDataType);
        // Each class of object occurs once in kKinds, so its name leads to a single card template.
        type.Name = objects.back()->GetClassInfo().Name;
        type.CardTemplate = NewCardOfClass(cardClass, NamesOf(ReadChilds(text))).Get();
    }
    made->SetCardManager(manager.Get());
    // All 18 objects have to fit on one page, because the checks below ask for the card at each
    // index. If kKinds grows past 20 kinds with objects, the page has to grow too.
    made->TryToSetPageSize(20, 1);
    const CMwNodRef<CGameControlGridCard> grid = new CGameControlGridCard;
    // `made` itself is never put on the screen, so the cards checked below come from templates
    // that went through the file.
    ASSERT_TRUE(Load(*grid, Save(*made)));
    Root->AddControl(*grid);
    // Belongs to the manager that was loaded. The one that was saved had no such callback, so it
    // has to be set here before objects are added.
    grid->GetCardManager()->TypeNameCallback = { *namer, &CNamer::NameType };
    grid->AddNodsToDisplay(objects, true);
    Frame();
    for (u32 i = 0; i < objects.size(); ++i) {
        ASSERT_TRUE(grid->GetCard(i));
        // Cards may refuse objects of another kind, so the right object on the card also speaks
        // for the right type of card.
        EXPECT_EQ(grid->GetCard(i)->GetDisplayedNod(), objects[i].Get()) << objects[i]->GetClassInfo().Name;
    }
}

// Objects of all kinds come and go, while their cards are hidden, disconnected from their controls and saved.
TEST_F(CardKinds, SurviveTheRemovalOfTheirObjects)
{
    const CLogCapture quiet; // keeps the screen free of the many log messages about saving
    // A fixed seed repeats the same steps in each run, so a failure can be reproduced. The numbers
    // are reduced with % because the standard fixes the output of mt19937, but not that of its
    // distributions.
    std::mt19937 random(1);
    for (const auto& [cardClass, newObject, text] : kKinds) {
        if (!newObject) continue;
        const CMwNodRef<CGameControlCard> card = NewCardOfClass(cardClass, NamesOf(ReadChilds(text)));
        SCOPED_TRACE(card->GetClassInfo().Name);
        Root->AddControl(*card);
        // Two objects that fit the card and a plain one that does not. The card has to cope with
        // all of them.
        CMwNodRef<CMwNod> objects[] = { newObject(), newObject(), new CMwNod };
        for (u32 step = 0; step < 60; ++step) {
            CMwNodRef<CMwNod>& object = objects[random() % std::size(objects)];
            switch (random() % 6) {
            case 0:
                // `object` refers to the place in the array, so this gives up the array's hold on
                // the old object, possibly while the card still shows it.
                object = newObject();
                break;
            case 1:
                card->DisconnectChilds();
                break;
            case 2:
                card->SetIsVisible(!card->GetIsVisible());
                break;
            case 3:
                // The bytes are not looked at. What matters is that saving leaves the card in
                // working order for the next steps.
                Save(*card);
                break;
            // Takes the values 4 and 5, so objects are set about twice as often as any other step
            // is taken.
            default:
                card->SetDisplayedNod(object.Get());
            }
            Frame();
        }
        Root->RemoveControl(*card);
        // The card still exists but is off the screen. The one reference is the array's own, so a
        // higher count means that the card or one of its controls has kept the object.
        for (const CMwNodRef<CMwNod>& object : objects) EXPECT_EQ(object->GetRefCount(), 1u);
    }
}
