/*
 * Tests the way of an interface from a script's values and layers, through the manager of a
 * server, to the manager of a player's machine. The fixture joins the two managers by SSession,
 * which unpacks each difference and hands it on at once, so a test can change All or Hers, call
 * Sync, and look at Seen. Time passes only as the tests advance it. Tests of many players use
 * sessions of their own, which only note who was sent what. One test needs no manager, and checks
 * MergeUIValues against a second statement of its rules.
 */
#include "core/compress.h"
#include "core/log.h"
#include "core/members/member_path.h"
#include "game/hud/ui_config_mgr.h"
#include "game/players/player_info.h"
#include "tests/fixtures.h"

#include <gtest/gtest.h>

#include <random>
#include <set>

namespace {

using V = SGameUIValues;

// Notes what is sent to the players, and passes interfaces to `Player`, which stands for a player's machine.
struct SSession : SGameUISession {
    bool IsOnline() const override { return IsNetworked; }
    // Does what a player's machine has to do: unpacks the difference with the former message as
    // the dictionary, and compares both checksums. Message starts empty, and its checksum is then
    // 0, which is the FormerCrc of a first message. Message may be replaced only at the end, since
    // the steps before need the former one.
    void SendUI(u8 playerId, const SGameUIDifference& difference) override
    {
        Ids.push_back(playerId);
        std::vector<u8> next;
        EXPECT_TRUE(Inflate(difference.Bytes, &next, 0xA00000, EZlib::Stream, Message));
        EXPECT_EQ(difference.FormerCrc, ComputeCrc32(Message));
        EXPECT_EQ(difference.Crc, ComputeCrc32(next));
        EXPECT_TRUE(Player->ReceiveUI(difference));
        Message = next;
    }
    void SendServerChat(u8 playerId, const CFastStringInt& text) override { Chat = { playerId, text }; }
    void SendNotice(u8 playerId, const SGameUINotice& notice) override { Notices.emplace_back(playerId, notice); }

    bool IsNetworked = true;
    // This manager has no session, as it only receives.
    CMwNodRef<CGamePlaygroundUIConfigMgr> Player = new CGamePlaygroundUIConfigMgr;
    std::vector<u8> Message;
    std::vector<u32> Ids;
    std::pair<u8, CFastStringInt> Chat;
    std::vector<std::pair<u8, SGameUINotice>> Notices;
};

struct PlayersUI : testing::Test {
    // Runs while the fixture is constructed, as the initializer of Hers. SetMode comes first
    // because it clears what players are shown.
    CGamePlaygroundUIConfig& AddAnn()
    {
        Manager->SetMode(true);
        Ann->SetLogin("ann");
        Ann->SetPlayerId(3);
        Manager->AddPlayer(*Ann);
        return *Manager->FindUI(3);
    }
    // The manager is counted by reference and could outlive the session, so it must let go of the
    // session's address here.
    ~PlayersUI() override { Manager->Session = nullptr; }

    // A change is sent only after it has stood for 300 ms. The first call notices the change, and
    // the second, 300 ms later, sends it.
    void Sync()
    {
        Manager->SyncToPlayers(Now);
        Manager->SyncToPlayers(Now += 300);
    }
    // The manager owns the layer, so the reference holds until the layer is destroyed. Setting the
    // page takes its counter from 0 to 1.
    CGamePlaygroundUILayer& NewLayer(CFastString page = "<frame/>")
    {
        CGamePlaygroundUILayer* layer = nullptr;
        EXPECT_EQ(Manager->UILayerCreate(layer), kParamDone);
        layer->SetPage(std::move(page));
        return *layer;
    }
    // Calls a method as scripts do. Returns the error, or an empty text.
    template <class... A> static CFastString Call(CMwNod& nod, const char* method, A... arguments)
    {
        SMwMemberPath path;
        // The path gets pointers to this function's own parameters, which live until the call
        // below has returned.
        EXPECT_EQ(path.SetFromText(nod, method), 0);
        (path.MethodArgs.push_back({ ParamKind<A>, &arguments }), ...);
        // The error text is read only after a failure, because a call that succeeds may leave an
        // older text in it.
        return nod.ParamSetByPath(path, nullptr) == kParamDone ? CFastString() : MwMethodErrorText;
    }

    // The order of these members matters: Manager takes the address of Session, and AddAnn, which
    // initializes Hers, uses Manager and Ann.
    SSession Session;
    const CMwNodRef<CGamePlaygroundUIConfigMgr> Manager = new CGamePlaygroundUIConfigMgr(&Session);
    const CMwNodRef<CGamePlayerInfo> Ann = new CGamePlayerInfo;
    CGamePlaygroundUIConfig& All = Manager->GetUIAll();
    CGamePlaygroundUIConfig& Hers = AddAnn();
    CGamePlaygroundUIConfig& Seen = Session.Player->GetLocalPlayerConfig();
    u32 Now = 1000;
};

} // namespace

// Pins the bytes of a message by size and checksum, so that a change of the format cannot go
// unnoticed. The count of layers is part of the first 108 bytes even when it is 0, so one layer
// adds just its own 16 bytes.
TEST_F(PlayersUI, KeepsItsMessageFormat)
{
    Sync();
    EXPECT_EQ(Session.Message.size(), 108u);
    EXPECT_EQ(ComputeCrc32(Session.Message), 0x7E8267E4u);
    Hers.AddLayer(&NewLayer());
    Sync();
    EXPECT_EQ(Session.Message.size(), 124u);
    EXPECT_EQ(ComputeCrc32(Session.Message), 0x3F9571E3u);
    // In order: the number 4 in two bytes, the page counter 1, the flags 1 (visible, Normal), the
    // length 8 in four bytes, and the text "<frame/>". The number is 4 because CreateUILayer
    // counts on from 3 before it uses the number.
    EXPECT_EQ(ToHex(std::span(Session.Message).last(16)),
              ToHex(Hex("04 00 01 01 08 00 00 00 3C 66 72 61 6D 65 2F 3E")));
    EXPECT_EQ(Session.Ids, (std::vector<u32>{ 3, 3 }));
}

// Values of a script that are too long or too large are cut, and do no harm to the other values.
TEST_F(PlayersUI, CutsValuesThatExceedTheirLimits)
{
    // In UTF-8, each 'é' takes two bytes. The single 'a' moves them to odd offsets, so that the
    // limit falls into the middle of one.
    Hers.Set<&V::BigMessage>(CFastStringInt(1, u'a') + CFastStringInt(5000, u'é'));
    Hers.Set<&V::StatusMessage>(u"behind it\x7F");
    Hers.Set<&V::GaugeRatio>(0.5f);
    Hers.Set<&V::GaugeClan>(1000);
    Hers.Set<&V::UIStatus>(EUIStatus(77));
    // The message counts its layers in one byte, so 255 of the 300 arrive.
    for (u32 i = 0; i < 300; ++i) All.AddLayer(&NewLayer());
    Sync();
    // cut to 1023 bytes, because another 'é' would exceed the limit of 1024
    EXPECT_EQ(Seen.GetValues().BigMessage, CFastStringInt(1, u'a') + CFastStringInt(511, u'é'));
    EXPECT_EQ(Seen.GetValues().StatusMessage, u"behind it");
    EXPECT_EQ(Seen.GetValues().GaugeClan, 255u);
    EXPECT_EQ(Seen.GetValues().UIStatus, EUIStatus::Official);
    EXPECT_EQ(Seen.GetLayers().size(), 255u);
}

// Checks the delay before sending. A text that is replaced by the former one within the delay
// leaves nothing to send, even long afterwards.
TEST_F(PlayersUI, SendsNothingIfAChangeIsSoonUndone)
{
    Sync();
    Session.Ids.clear();
    All.Set<&V::StatusMessage>(u"Ready?");
    Manager->SyncToPlayers(Now += 10);
    // Only 290 ms have passed since the call above first saw the change, 10 ms less than it takes.
    Manager->SyncToPlayers(Now += 290);
    EXPECT_TRUE(Session.Ids.empty());
    All.Set<&V::StatusMessage>(u"");
    for (u32 i = 0; i < 100; ++i) Manager->SyncToPlayers(Now += 10);
    EXPECT_TRUE(Session.Ids.empty());
    All.Set<&V::StatusMessage>(u"Go!");
    Sync();
    EXPECT_EQ(Session.Ids.size(), 1u);
    EXPECT_EQ(Seen.GetValues().StatusMessage, u"Go!");
}

// Players who see the same get the same message. If each sees something else, large messages are spread over some
// frames.
TEST(PlayersUIOfMany, SharesEqualMessagesAndSpreadsLargeOnes)
{
    struct : SGameUISession {
        bool IsOnline() const override { return true; }
        // Keeps only the address. Two players with the same address were served from one entry of
        // CGameUISnapshots, so the difference was packed once.
        void SendUI(u8 playerId, const SGameUIDifference& difference) override { Sent[playerId] = &difference; }
        void SendServerChat(u8, const CFastStringInt&) override {}
        void SendNotice(u8, const SGameUINotice&) override {}
        std::map<u8, const SGameUIDifference*> Sent;
    } session;
    const CMwNodRef<CGamePlaygroundUIConfigMgr> manager = new CGamePlaygroundUIConfigMgr(&session);
    manager->SetMode(true);
    std::vector<CMwNodRef<CGamePlayerInfo>> players(50);
    for (u8 id = 0; auto& player : players) {
        player = new CGamePlayerInfo;
        player->SetPlayerId(id++);
        manager->AddPlayer(*player);
    }
    // Makes one player's snapshot differ, so that the test also fails if all players were simply
    // given one message.
    manager->FindUI(7)->Set<&V::StatusMessage>(u"Only you");
    manager->SyncToPlayers(1000);
    manager->SyncToPlayers(1300);
    ASSERT_EQ(session.Sent.size(), players.size());
    // Player 0 is the measure: each other player except 7 must have got the same object as player
    // 0.
    for (const auto& [id, difference] : session.Sent) EXPECT_EQ(difference == session.Sent[0], id != 7);

    session.Sent.clear();
    CGamePlaygroundUILayer* layer = nullptr;
    manager->UILayerCreate(layer);
    layer->SetPage(CFastString(100'000, 'a'));
    manager->GetUIAll().AddLayer(layer);
    // A status of their own gives each player a different snapshot, so nothing can be shared and
    // each message counts against the budget.
    for (u8 id = 0; id < players.size(); ++id)
        manager->FindUI(id)->Set<&V::StatusMessage>(WidenLatin1(std::to_string(id)));
    manager->SyncToPlayers(2000);
    manager->SyncToPlayers(2300);
    // Three snapshots of over 100000 bytes use up the 262144 bytes of a frame, so far fewer than
    // 10 players are served at once.
    EXPECT_LT(session.Sent.size(), players.size() / 5);
    // At three players a frame, 50 players need 17 frames; the loop allows 49. No further delay
    // applies, as the change has already stood long enough.
    for (u32 now = 2301; now < 2350; ++now) manager->SyncToPlayers(now);
    EXPECT_EQ(session.Sent.size(), players.size());
    manager->Session = nullptr;
}

// An interface that is too large to be sent is tried only once, because building it in each frame would take much time
// and memory.
TEST_F(PlayersUI, OversizedInterfaceIsTriedOnlyOnce)
{
    // Each page is one byte below its own limit, so none is cut. Together they have 90 * 131071 =
    // 11796390 bytes, more than the 10485759 that a snapshot may have.
    for (u32 i = 0; i < 90; ++i) All.AddLayer(&NewLayer(CFastString(0x1FFFF, char('!' + i))));
    CLogCapture log;
    // These are eight calls of SyncToPlayers, but the log may have only one line.
    for (u32 i = 0; i < 4; ++i) Sync();
    EXPECT_EQ(log.Text, "The interface of player 3 is too large to be sent.\n");
    EXPECT_TRUE(Session.Ids.empty());
    // Once the interface is small enough again, sending must go on. The failure holds only for the
    // state that was too large.
    All.RemoveLayers();
    Sync();
    EXPECT_EQ(Session.Ids.size(), 1u);
}

// The page is one byte longer than 0x20000. The log has one line after two rounds because
// NetArchive checks the length only while m_PageWithLibraries is empty, which it is again only
// after a new page.
TEST_F(PlayersUI, AuthorsLearnThatAPageIsCutForOtherPlayers)
{
    All.AddLayer(&NewLayer(CFastString(0x20001, 'x')));
    CLogCapture log;
    for (u32 i = 0; i < 2; ++i) Sync();
    EXPECT_EQ(log.Text, "A page of 131073 bytes is cut for other players, who get at most 131072 bytes.\n");
}

// MergeUIValues joins the values for one player with those for all players. This test repeats its rules for many of the
// members, and compares the results.
TEST(PlayersUIValues, MergeWithTheValuesForAllPlayers)
{
    // A fixed seed gives the same draws in each run, so a failure can be repeated.
    std::mt19937 random(1);
    // The first argument is the value that counts as not set, and its type is the type of the
    // result; the others are converted to it. Each value is equally likely, so cases where one
    // side, both or neither is set all come up often.
    const auto draw = [&random](const auto& none, const auto&... others) {
        const std::decay_t<decltype(none)> values[] = { none, std::decay_t<decltype(none)>(others)... };
        return values[random() % std::size(values)];
    };
    for (u32 round = 0; round < 2000; ++round) {
        // `s` has the values for one player, and `a` those for all players.
        V s, a;
        for (V* v : { &s, &a }) {
            v->UISequence = draw(EUISequence::None, EUISequence::Intro, EUISequence::Outro);
            v->EnemiesLabelsShowGauges = draw(EUIVisibility::None, EUIVisibility::ForcedHidden);
            v->ScoreTable = draw(CFastString(), "a", "b");
            v->BigMessage = draw(CFastStringInt(), u"a", u"b");
            v->BigMessageSound = draw(EUISound::Default, EUISound::Silence);
            v->GaugeRatio = draw(V::kUnset, 0.f, 0.5f);
            v->GaugeClan = draw(0u, 1u, 2u);
            v->ScoreSummary_Player2 = draw(V::kNobody, 1u << 20, V::kAnybody);
            v->ScoreSummary_Gauge2 = draw(V::kUnset, 0.25f);
            v->CountdownEndTime = draw(-1, 0, 100);
            v->Flags = draw(0u, 1u, 0x80u);
            v->ForceSpectator = draw(false, true);
            v->SpectatorForceCameraType = draw(15u, 0u, 2u);
            v->SpectatorForcedTarget = draw(V::kNobody, V::kFirstClan);
            v->SpectatorCamAutoRadius = draw(V::kUnset, -1000.005f, -1000.5f, 3.f);
            v->NoticesFilter_LevelToShowAsBigMessage = draw(ENoticeLevel::Default, ENoticeLevel::MapInfo);
        }
        const V m = MergeUIValues(s, a);
        // The player's own value wins, then the one for all, and if both are 0 the result is 1:
        // own 0 and all 2 give 2, own 0 and all 0 give 1.
        const auto orOne = [](auto own, auto all) { return u32(own) ? u32(own) : u32(all) ? u32(all) : 1; };
        EXPECT_EQ(u32(m.UISequence), orOne(s.UISequence, a.UISequence));
        EXPECT_EQ(u32(m.EnemiesLabelsShowGauges), orOne(s.EnemiesLabelsShowGauges, a.EnemiesLabelsShowGauges));
        EXPECT_EQ(m.ScoreTable, (s.ScoreTable.empty() ? a : s).ScoreTable);
        // The text decides for its sound too. If the player's text is empty, the player's sound is
        // dropped, even if it is Silence.
        const V& message = s.BigMessage.empty() ? a : s;
        EXPECT_EQ(m.BigMessage, message.BigMessage);
        EXPECT_EQ(m.BigMessageSound, message.BigMessageSound);
        // A ratio of 0 is a set value and shows the player's own gauge; only a negative one gives
        // way. The clan follows the ratio, whatever its own value is.
        const V& gauge = s.GaugeRatio < 0 ? a : s;
        EXPECT_EQ(m.GaugeRatio, gauge.GaugeRatio);
        EXPECT_EQ(m.GaugeClan, gauge.GaugeClan);
        // The gauge belongs to the player that is shown next to it, so it is not judged by its own
        // value.
        const V& second = s.ScoreSummary_Player2 == V::kNobody ? a : s;
        EXPECT_EQ(m.ScoreSummary_Player2, second.ScoreSummary_Player2);
        EXPECT_EQ(m.ScoreSummary_Gauge2, second.ScoreSummary_Gauge2);
        EXPECT_EQ(m.CountdownEndTime, (s.CountdownEndTime == -1 ? a : s).CountdownEndTime);
        // Flags add up: 1 for the player and 0x80 for all give 0x81. So a player's values cannot
        // take back a flag that is set for all.
        EXPECT_EQ(m.Flags, s.Flags | a.Flags);
        EXPECT_EQ(m.ForceSpectator, s.ForceSpectator || a.ForceSpectator);
        EXPECT_EQ(m.SpectatorForceCameraType, (s.SpectatorForceCameraType == 15 ? a : s).SpectatorForceCameraType);
        EXPECT_EQ(m.SpectatorForcedTarget, (s.SpectatorForcedTarget == V::kNobody ? a : s).SpectatorForcedTarget);
        // Here, negative values can be set ones as well: -1000.5 counts as set, but -1000.005 does
        // not, and neither does any other value from -1000.4 to 0.
        EXPECT_EQ(m.SpectatorCamAutoRadius,
                  (s.SpectatorCamAutoRadius < -1000.4f || s.SpectatorCamAutoRadius > 0 ? s : a).SpectatorCamAutoRadius);
        // Unlike orOne, this rule has no final 1: if both sides are Default, the result stays
        // Default.
        EXPECT_EQ(u32(m.NoticesFilter_LevelToShowAsBigMessage), u32(s.NoticesFilter_LevelToShowAsBigMessage)
                                                                    ? u32(s.NoticesFilter_LevelToShowAsBigMessage)
                                                                    : u32(a.NoticesFilter_LevelToShowAsBigMessage));
    }
}

TEST_F(PlayersUI, ScriptsCanReadAndWriteItsMembers)
{
    // Values out of range are not refused but replaced: a camera type of 20 reads back as 15,
    // which MergeUIValues takes as not set, and clan 3 as 0.
    const struct {
        const char* Name;
        const char16_t *Written, *Read;
    } cases[] = {
        { "SpectatorForceCameraType", u"20", u"15" }, { "SpectatorForceCameraType", u"2", u"2" },
        { "SpectatorForcedClan", u"2", u"2" },        { "SpectatorForcedClan", u"3", u"0" },
        { "OverlayHideChat", u"True", u"True" },      { "BigMessage", u"Hé", u"Hé" },
    };
    for (const auto& [name, written, read] : cases) {
        SCOPED_TRACE(name);
        std::u16string text;
        EXPECT_EQ(Hers.SetMemberText(name, written), 0);
        EXPECT_EQ(Hers.GetMemberText(name, &text), 0);
        EXPECT_EQ(text, read);
    }
    // OverlayHideChat is the only flag written above, and it must have changed bit 3 alone.
    EXPECT_EQ(Hers.GetValues().Flags, 1u << 3);
    // The id of a player, a name and the empty id must each come back unchanged.
    for (const CMwId id : { CMwId::FromNumber(5 << 20), CMwId("*"), CMwId() }) {
        SMwMemberPath path;
        path.SetFromText(Hers, "ScoreSummary_Player1");
        EXPECT_EQ(Hers.ParamSetByPath(path, &id), kParamDone);
        EXPECT_EQ(Member<CMwId>(Hers, "ScoreSummary_Player1"), id);
    }
    SMwMemberPath layers;
    layers.SetFromText(Hers, "UILayers");
    const u32 index = 0;
    EXPECT_EQ(Hers.ParamAddByPath(layers, &NewLayer()), kParamDone);
    EXPECT_EQ(Hers.ParamSubByPath(layers, &index), kParamDone);
    // The list is empty by now, so the same index no longer exists.
    EXPECT_EQ(Hers.ParamSubByPath(layers, &index), kParamNotPossible);
}

// Makes more layers than there are numbers. There are 65532 numbers, so 70000 rounds pass the end,
// start again at 3, and come to the number of `living`, which must be left out.
TEST_F(PlayersUI, LayersHaveUniqueNumbersAndALimitedCount)
{
    const CGamePlaygroundUILayer& living = NewLayer();
    for (u32 i = 0; i < 70'000; ++i) {
        CGamePlaygroundUILayer& layer = NewLayer();
        ASSERT_NE(layer.GetNumber(), living.GetNumber());
        ASSERT_GE(layer.GetNumber(), 3);
        Hers.AddLayer(&layer);
        // Destroying each layer at once keeps the count at two, far from the limit. It also has to
        // take the layer out of Hers and forget Ann's answers to it, which is checked after the
        // loop.
        ASSERT_EQ(Manager->UILayerDestroy(&layer), kParamDone);
    }
    EXPECT_TRUE(Hers.GetLayers().empty());
    EXPECT_TRUE(Ann->PageAnswers.Layers.empty());
    // With `living`, these 999 make 1000 layers, so the next one is refused.
    for (u32 i = 1; i < 1000; ++i) NewLayer();
    CGamePlaygroundUILayer* none = nullptr;
    EXPECT_EQ(Manager->UILayerCreate(none), kParamFailed);
    EXPECT_EQ(MwMethodErrorText, "Too many layers created.");
}

// The player's machine must update a layer in place when its page, type or visibility changes,
// rather than replace the object. Whoever holds the object, as `shown` does here, then sees the
// new values.
TEST_F(PlayersUI, ChangedLayersKeepTheirObject)
{
    CGamePlaygroundUILayer& layer = NewLayer();
    All.AddLayer(&layer);
    // A layer that is added both for all and for Ann is shown to her once.
    Hers.AddLayer(&layer);
    Sync();
    ASSERT_EQ(Seen.GetLayers().size(), 1u);
    const auto shown = Seen.GetLayers()[0];
    layer.SetPage("<label/>");
    layer.SetIsVisible(false);
    layer.SetType(EUILayerType::AltMenu);
    Sync();
    EXPECT_EQ(Seen.GetLayers()[0], shown);
    EXPECT_EQ(shown->GetPage(), "<label/>");
    EXPECT_FALSE(shown->GetIsVisible());
    EXPECT_EQ(shown->GetType(), EUILayerType::AltMenu);
    // The counter has to arrive with the page, because answers that carry another number do not
    // count.
    EXPECT_EQ(shown->GetPageCounter(), layer.GetPageCounter());
    Manager->UILayerDestroyAll();
    Sync();
    EXPECT_TRUE(Seen.GetLayers().empty());
}

TEST_F(PlayersUI, IgnoresAnswersToFormerPages)
{
    CGamePlaygroundUILayer* const layer = &NewLayer();
    Hers.AddLayer(layer);
    // AddLayer has made this entry, which is found by the text of the layer's id.
    SPlayerPageAnswer* const answer = Ann->PageAnswers.FindPageAnswer(layer->GetId().GetText());
    ASSERT_TRUE(answer);
    answer->Answer = "yes";
    // Reads the answer as a script does. The method writes its result through the first argument;
    // the layer is passed as a pointer to a pointer.
    const auto action = [&] {
        CFastString text;
        SMwMemberPath path;
        path.SetFromText(Hers, "GetLayerDrovalinkAction");
        CGamePlaygroundUILayer* argument = layer;
        path.MethodArgs = { { EMwParam::String, &text }, { EMwParam::Class, &argument } };
        EXPECT_EQ(Hers.ParamSetByPath(path, nullptr), kParamDone);
        return text;
    };
    // The answer does not name the page that it belongs to yet, so it does not count.
    EXPECT_EQ(action(), "");
    answer->AckSerial = layer->GetPageCounter();
    EXPECT_EQ(action(), "yes");
    answer->Answer = "<quad/>"; // a text that the player has made up
    // The angle brackets come back as ‹ and ›, so the text holds no tags when a script puts it
    // into a page.
    EXPECT_EQ(action(), "‹quad/›");
    EXPECT_EQ(Call(Hers, "ClearLayerDrovalinkAction", layer), "");
    // The counter has one byte and leaves out 0, so 300 new pages take it through all its 255
    // values and on. The cleared answer must not return when a former number comes up again.
    for (u32 i = 0; i < 300; ++i) {
        layer->SetPage(std::to_string(i));
        ASSERT_EQ(action(), "");
    }
    // The interface for all has no player whose answer could be cleared.
    EXPECT_EQ(Call(All, "ClearLayerDrovalinkAction", layer), "This UI isn't for a specific player.");
    Manager->RemovePlayer(*Ann);
    EXPECT_FALSE(Manager->FindUI(3));
    EXPECT_TRUE(Ann->PageAnswers.Layers.empty());
}

// Ann stands before Bob in the list, so removing her moves him. He must still be found by his id,
// and layers must still be created and destroyed.
TEST_F(PlayersUI, RemovingAPlayerKeepsTheOthers)
{
    const CMwNodRef<CGamePlayerInfo> bob = new CGamePlayerInfo;
    bob->SetPlayerId(4);
    Manager->AddPlayer(*bob);
    Manager->RemovePlayer(*Ann);
    EXPECT_TRUE(!Manager->FindUI(3) && Manager->FindUI(4));
    CGamePlaygroundUILayer &first = NewLayer(), &second = NewLayer();
    EXPECT_EQ(Manager->UILayerDestroy(&first), kParamDone);
    EXPECT_EQ(Manager->UILayerDestroy(&second), kParamDone);
}

TEST_F(PlayersUI, SendsChatAndNoticesAndRefusesInvalidOnes)
{
    const auto notice = [this](const char16_t* text, u32 level, u32 variant, u32 sound) {
        return Call(Hers, "SendNotice", CFastStringInt(text), ENoticeLevel(level),
                    static_cast<CGamePlayerInfo*>(Ann.Get()), EAvatarVariant(variant), EUISound(sound), 4u);
    };
    // The refused values are the first ones beyond each range: variant 3, sound 29 and level 7.
    // The call that succeeds below uses the last valid ones: 2, 28 and 6.
    EXPECT_EQ(notice(u"a", 0, 3, 0), "Unknown avatar variant");
    EXPECT_EQ(notice(u"a", 0, 0, 29), "Unknown sound");
    EXPECT_EQ(notice(u"a", 7, 0, 0), "Unknown notice level");
    EXPECT_EQ(notice(u"", 0, 0, 1), "Empty notice");
    EXPECT_TRUE(Session.Notices.empty());
    // An empty text alone is no reason to refuse a notice.
    EXPECT_EQ(notice(u"", 6, 2, 28), "");
    ASSERT_EQ(Session.Notices.size(), 1u);
    EXPECT_EQ(Session.Notices[0].first, 3);
    EXPECT_EQ(Session.Notices[0].second.AvatarLogin, "ann");
    EXPECT_EQ(Call(Hers, "SendChat", CFastStringInt()), "Text is empty");
    EXPECT_EQ(Call(All, "SendChat", CFastStringInt(u"Hello")), "");
    // The interface for all players sends with the id 255.
    EXPECT_EQ(Session.Chat, (std::pair<u8, CFastStringInt>(255, u"Hello")));
}

TEST_F(PlayersUI, PodiumDoesNotWaitForPlayersWhoJoinDuringIt)
{
    All.SetUISequence(EUISequence::Podium);
    // The manager has to see the podium before Bob joins; this call is what makes him a latecomer.
    Manager->UpdateSequenceCompletion(Now);
    const CMwNodRef<CGamePlayerInfo> bob = new CGamePlayerInfo;
    bob->SetPlayerId(50);
    Manager->AddPlayer(*bob);
    Manager->UpdateSequenceCompletion(Now += 5000);
    // Ann was there from the start and has not reported yet, so the podium still waits for her.
    EXPECT_FALSE(Member<bool>(All, "UISequenceIsCompleted"));
    Ann->PlaygroundAux = u32(EUISequence::Podium); // Ann's machine reports that she has seen the podium
    Manager->UpdateSequenceCompletion(Now);
    // Bob has reported nothing, and yet the podium is complete.
    EXPECT_TRUE(Member<bool>(All, "UISequenceIsCompleted"));
}

TEST_F(PlayersUI, UISequenceCompletesWhenSeenOrAfterATimeout)
{
    const auto isDone = [&](u32 step) {
        Manager->UpdateSequenceCompletion(Now += step);
        // The interface for all and the player's own must agree after each step.
        EXPECT_EQ(Member<bool>(All, "UISequenceIsCompleted"), Member<bool>(Hers, "UISequenceIsCompleted"));
        return Member<bool>(Hers, "UISequenceIsCompleted");
    };
    EXPECT_TRUE(isDone(1));
    All.SetUISequence(EUISequence::Intro);
    EXPECT_FALSE(isDone(1));
    // The time counts from the update that first saw the intro. After 24999 ms it still runs, and
    // one more ms makes the 25000 at which it counts as completed.
    EXPECT_FALSE(isDone(24'999));
    EXPECT_TRUE(isDone(1));
    All.SetUISequence(EUISequence::Outro);
    // A new sequence starts its own wait; the timeout of the intro does not carry over.
    EXPECT_FALSE(isDone(1)) << "she has missed one";
    Ann->PlaygroundAux = u32(EUISequence::Outro); // as Ann's game does when Ann has seen the outro
    EXPECT_TRUE(isDone(1));
}

// A server's tools can hide parts of the interface, even if the script of the mode shows them. A message with a wrong
// checksum changes nothing.
TEST_F(PlayersUI, LocalOverridesReplaceServerValues)
{
    All.Set<&V::ScoreTableVisibility>(EUIVisibility::ForcedVisible);
    Sync();
    const auto table = [&] { return Seen.GetValues().ScoreTableVisibility; };
    Session.Player->SetServerToolOverrides(8, 1);
    EXPECT_EQ(table(), EUIVisibility::Manual);
    EXPECT_EQ(Seen.GetValues().Flags, 8u);
    // The bytes 01 02 do not have the checksum 0, so the difference is refused, and the values
    // shown before stay.
    EXPECT_FALSE(Session.Player->ReceiveUI({ 0, 0, Deflate(Hex("01 02")) }));
    EXPECT_EQ(table(), EUIVisibility::Manual);
    Session.Player->SetServerToolOverrides(0, 2);
    EXPECT_EQ(table(), EUIVisibility::ForcedHidden);
    // Without overrides, the value of the script is back although nothing new was sent, so the
    // overrides must not overwrite what was received.
    Session.Player->SetServerToolOverrides(0, 0);
    EXPECT_EQ(table(), EUIVisibility::ForcedVisible);
}

// The players got the first page at different times. The next page is still packed only once for all of them.
TEST(PlayersUIOfMany, NewPageReachesEarlyAndLatePlayersTogether)
{
    struct : SGameUISession {
        bool IsOnline() const override { return true; }
        void SendUI(u8 playerId, const SGameUIDifference&) override { Sent.insert(playerId); }
        void SendServerChat(u8, const CFastStringInt&) override {}
        void SendNotice(u8, const SGameUINotice&) override {}
        std::set<u8> Sent;
    } session;
    const CMwNodRef<CGamePlaygroundUIConfigMgr> manager = new CGamePlaygroundUIConfigMgr(&session);
    manager->SetMode(true);
    CGamePlaygroundUILayer* layer = nullptr;
    manager->UILayerCreate(layer);
    layer->SetPage(CFastString(300'000, 'a'));
    manager->GetUIAll().AddLayer(layer);
    std::vector<CMwNodRef<CGamePlayerInfo>> players(20);
    u32 now = 1000;
    for (u8 id = 0; auto& player : players) {
        player = new CGamePlayerInfo;
        player->SetPlayerId(id++);
        manager->AddPlayer(*player);
        // These 1200 ms let each player get the page before the next one joins. Their snapshots
        // are thus made in different frames: equal bytes in different objects.
        for (int i = 0; i < 4; ++i) manager->SyncToPlayers(now += 300);
    }
    ASSERT_EQ(session.Sent.size(), players.size());
    session.Sent.clear();
    layer->SetPage(CFastString(300'000, 'b'));
    manager->SyncToPlayers(now += 300);
    manager->SyncToPlayers(now += 300);
    // All 20 are served in one frame only because CompareIfBudgetAllows replaces equal former
    // snapshots by one object. Packed one by one, pages cut to 131072 bytes would spend the budget
    // after two players.
    EXPECT_EQ(session.Sent.size(), players.size());
    manager->Session = nullptr;
}
