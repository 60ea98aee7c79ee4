#include "core/compress.h"
#include "core/log.h"
#include "game/session/messages/playground_form.h"
#include "game/session/play/players_ui.h"
#include "game/session/sending.h"
#include "tests/allocations.h"
#include "tests/net_machines.h"

#include <gtest/gtest.h>

#include <random>

namespace {

struct CRecordingVariables : CGameCtnNetwork {
    using CGameCtnNetwork::CGameCtnNetwork;
    bool OnGameFormReceived(CGameNetForm& form) override
    {
        const bool isFromHere =
            form.Sender == LocalPlayer->GetPlayerId() || (IsHosting && form.Sender == CGameNetForm::kServer);
        const auto* const message = NodAs<CGameNetFormPlayground>(&form);
        if (!isFromHere && message && message->Kind == CGameNetFormPlayground::ScriptVariables)
            Forms.push_back(message->Difference.Packed);
        return CGameCtnNetwork::OnGameFormReceived(form);
    }
    std::vector<std::vector<u8>> Forms;
};
using CScriptedMachine = CNetMachine<CRecordingVariables>;

void Set(CScriptTraitStorage& variables, const CFastString& name, s32 value)
{
    CScriptTypes types;
    variables.Set(name, *types.Get(EScriptType::Integer), { .Integer = value });
}
void SetText(CScriptTraitStorage& variables, const CFastString& name, CFastStringInt text)
{
    CScriptTypes types;
    SScriptSlot slot{ .Integers = {} };
    SetPayload(slot, new SScriptText(std::move(text)));
    const CScriptSlotGuard guard(slot, *types.Get(EScriptType::Text));
    variables.Set(name, *types.Get(EScriptType::Text), slot);
}
CFastString ToText(CScriptTraitStorage& variables)
{
    CClassicBufferMemory buffer;
    CClassicArchive archive(buffer, CClassicArchive::Writes);
    variables.Archive(archive);
    return { buffer.Bytes.begin(), buffer.Bytes.end() };
}

class ScriptVariables : public testing::Test {
protected:
    ScriptVariables() { Begin(Host); }
    static void Begin(CScriptedMachine& host) { host.Host(); }
    void Join(CScriptedMachine& host)
    {
        Ann.Join(host);
        Run(host, 30);
        for (CScriptedMachine* const machine : { &host, &Ann })
            machine->Do([&] { SetGameState(**machine, kNetPlaying, true); });
        Run(host, 100);
        host.Do([&] { LetModeScriptRuleUI(*host, true); });
        Run(host, 100);
    }
    void Run(CScriptedMachine& host, int frames)
    {
        while (frames--) {
            host.Frame();
            Ann.Frame();
        }
    }
    // The variables that scripts share through Ann's interface, as the server and as Ann's machine have them. What one
    // side has in `WrittenHere` arrives in `ReadHere` on the other.
    SGameUIVariables& OnServer(CScriptedMachine& host)
    {
        return *host->PlayersUI->Variables.GetVariablesSharedWithPlayer(Ann->LocalPlayer->GetPlayerId());
    }
    SGameUIVariables& OfAnn() { return *Ann->PlayersUI->Variables.GetVariablesSharedWithServer(); }

    CScriptedMachine Host{ "host" }, Ann{ "ann" };
};

} // namespace

TEST_F(ScriptVariables, AreSentWhenTheyChange)
{
    Join(Host);
    const std::pair<CScriptedMachine*, size_t> sides[] = { { &Ann, 8 }, { &Host, 4 } };
    for (const auto& [machine, size] : sides) {
        std::vector<u8> state;
        ASSERT_EQ((*machine)->Forms.size(), 1u);
        EXPECT_TRUE(Inflate((*machine)->Forms[0], &state, 100));
        EXPECT_EQ(state, std::vector<u8>(size));
    }
    for (const int value : { 1, 2 }) {
        Set(OnServer(Host).WrittenHere, "Lap", value);
        Run(Host, 1);
    }
    Run(Host, 100);
    EXPECT_EQ(Ann->Forms.size(), 2u);
    EXPECT_EQ(ToText(OfAnn().ReadHere), ToText(OnServer(Host).WrittenHere));
}

// Texts that players have typed are made harmless, because a mode may put them into its next page. The mode's own texts
// arrive as they are.
TEST_F(ScriptVariables, TextsFromPlayersAreMadeHarmless)
{
    Join(Host);
    for (SGameUIVariables* const side : { &OnServer(Host), &OfAnn() })
        SetText(side->WrittenHere, "Text", u"<a b='\"'>&{\\}\n");
    Run(Host, 100);
    EXPECT_EQ(TextOf(OnServer(Host).ReadHere.Find("Text")->Value),
              u"\u2039a b=\u2019\u201D\u2019\u203A\uFF06\uFF5B\uFF3C\uFF5D ");
    EXPECT_EQ(TextOf(OfAnn().ReadHere.Find("Text")->Value), u"<a b='\"'>&{\\}\n");
}

// The server's variables for a player's interface get to the player, and the player's own get to the server.
TEST_F(ScriptVariables, ServerAndPlayerReadEachOthersVariables)
{
    Join(Host);
    SScriptTraitsSet& ofServer = *Host->UIConfigMgr->FindUI(Ann->LocalPlayer->GetPlayerId())->GetScriptTraits();
    SScriptTraitsSet& ofAnn = *Ann->UIConfigMgr->GetLocalPlayerConfig().GetScriptTraits();
    Set(*ofServer.NetWrite, "Lap", 7);
    Set(*ofAnn.NetWrite, "Key", 8);
    Run(Host, 100);
    EXPECT_EQ(ofAnn.NetRead->Find("Lap")->Value.Integer, 7);
    EXPECT_EQ(ofServer.NetRead->Find("Key")->Value.Integer, 8);
}

// In the end, both sides have the same variables, even if one side is late, and if both write at the same time.
TEST_F(ScriptVariables, AreTheSameOnBothSidesInTheEnd)
{
    Join(Host);
    std::mt19937 random(5);
    for (u32 ms = 0; ms < 60000;) {
        for (CScriptedMachine* const machine : { &Host, &Ann }) {
            SGameUIVariables& variables = machine == &Host ? OnServer(Host) : OfAnn();
            if (random() % 3 == 0) Set(variables.WrittenHere, std::to_string(random() % 20), s32(random()));
            for (u32 frames = random() % 40; frames-- > 0; ms += 5) machine->Frame();
        }
    }
    Run(Host, 200);
    const size_t count = Host->Forms.size() + Ann->Forms.size();
    EXPECT_GT(count, 50u);
    EXPECT_EQ(ToText(OfAnn().ReadHere), ToText(OnServer(Host).WrittenHere));
    EXPECT_EQ(ToText(OnServer(Host).ReadHere), ToText(OfAnn().WrittenHere));
    Run(Host, 200);
    EXPECT_EQ(Host->Forms.size() + Ann->Forms.size(), count);
}

TEST_F(ScriptVariables, AreStillSentAfterAValueWasTooLarge)
{
    Join(Host);
    std::mt19937 random(5);
    CFastStringInt noise(100'000, u' ');
    for (char16_t& c : noise) c = char16_t(0x20 + random() % 0x5000);
    {
        CLogCapture log;
        SetText(OnServer(Host).WrittenHere, "A", noise);
        Run(Host, 200);
        EXPECT_EQ(std::ranges::count(log.Text, '\n'), 1) << log.Text;
    }
    EXPECT_FALSE(OfAnn().ReadHere.Find("A"));
    SetText(OnServer(Host).WrittenHere, "A", u"small");
    Run(Host, 100);
    EXPECT_EQ(ToText(OfAnn().ReadHere), ToText(OnServer(Host).WrittenHere));

    Set(OfAnn().WrittenHere, "Key", 3);
    Run(Host, 100);
    Ann.Do([&] { LeaveServer(*Ann); });
    Run(Host, 100);
    CScriptedMachine other("other");
    Begin(other);
    Join(other);
    EXPECT_FALSE(OfAnn().ReadHere.Find("A"));
    Set(OnServer(other).WrittenHere, "B", 4);
    Run(other, 100);
    EXPECT_EQ(ToText(OfAnn().ReadHere), ToText(OnServer(other).WrittenHere));
    EXPECT_EQ(ToText(OnServer(other).ReadHere), ToText(OfAnn().WrittenHere));
}

// Variables of an interface end with the match. Otherwise, once a guest has won, the next match would be over at once.
TEST_F(ScriptVariables, AreClearedWhenTheModeEnds)
{
    Join(Host);
    for (int match = 0; match < 2; ++match) {
        Set(OfAnn().WrittenHere, "Won", 1);
        Run(Host, 100);
        EXPECT_TRUE(OnServer(Host).ReadHere.Find("Won"));
        Set(OfAnn().WrittenHere, "Won", 2); // this value has not been sent yet when the match ends
        for (const bool on : { false, true }) Host.Do([&] { LetModeScriptRuleUI(*Host, on); });
        EXPECT_FALSE(OnServer(Host).ReadHere.Find("Won"));
        Run(Host, 200);
        EXPECT_FALSE(OnServer(Host).ReadHere.Find("Won"));
    }
    Set(OfAnn().WrittenHere, "Won", 1);
    Run(Host, 100);
    Set(OfAnn().WrittenHere, "Won", 2);
    Ann.Do([&] {
        LeaveServer(*Ann);
        Ann->IsInNetworkGame = false;
    });
    EXPECT_NO_THROW(Run(Host, 200)) << "who is alone hears himself";
}

// If the variables of a player are too long, or one holds an infinite number, all are ignored, because they could end
// the script of a mode.
TEST_F(ScriptVariables, TooLongOrInfiniteValuesAreIgnored)
{
    Join(Host);
    CScriptTypes types;
    const SScriptType& type = *types.Array(types.Get(EScriptType::Real), types.Get(EScriptType::Void));
    const struct {
        u32 Count;
        float Value;
        u32 Letters;
        bool IsHeard;
    } cases[] = { { 3000, 1, 0, false },
                  { 1000, 1, 30000, true },
                  { 0, 1, 100'000, false },
                  { 1, std::numeric_limits<float>::infinity(), 0, false } };
    std::vector<u8> former(4);
    for (const auto& [count, value, letters, isHeard] : cases) {
        SScriptSlot list = DefaultScriptValue(type);
        const CScriptSlotGuard guard(list, type);
        for (u32 i = 0; i < count; ++i)
            static_cast<SScriptArray&>(*list.Payload).Add({ .Real = value }, { .Integers = {} });
        CScriptTraitStorage variables;
        variables.Set("List", type, list);
        SetText(variables, "Text", CFastStringInt(letters, u'a'));
        const CFastString text = ToText(variables);
        std::vector<u8> state(text.begin(), text.end());
        CGameNetFormPlayground form(CGameNetFormPlayground::ScriptVariables);
        form.Difference.Packed = Deflate(state, -1, EZlib::Stream, former);
        former = std::move(state);
        Ann.Do([&] { SendGameFormToServer(*Ann, form); });
        Run(Host, 20);
        EXPECT_EQ(bool(OnServer(Host).ReadHere.Find("List")), isHeard) << count << " " << letters;
    }
}

// Players with too many variables are disconnected, because the server has to unpack all variables of a player whenever
// one has changed.
TEST_F(ScriptVariables, PlayerWithTooManyVariablesIsDisconnected)
{
    Join(Host);
    for (const u32 size : { 0x100000, 0x100001 }) {
        EXPECT_EQ(Host.ListPlayers().size(), 2u);
        CGameNetFormPlayground form(CGameNetFormPlayground::ScriptVariables);
        form.Difference.Packed = Deflate(std::vector<u8>(size));
        Ann.Do([&] { SendGameFormToServer(*Ann, form); });
        Run(Host, 20);
    }
    EXPECT_EQ(Host.ListPlayers().size(), 1u);
}

// A message of a kilobyte may unpack to a megabyte of variables. If a player sends many of them, the server handles
// them over several frames, so that only this player has to wait.
TEST_F(ScriptVariables, ManyDifferencesAreUnpackedOverSeveralFrames)
{
    Join(Host);
    constexpr u32 kCount = 50, kSize = 0x100000;
    std::vector<u8> former = { 0, 0, 0, 0 };
    for (u32 i = 0; i < kCount; ++i) {
        CGameNetFormPlayground form(CGameNetFormPlayground::ScriptVariables);
        std::vector<u8> state(kSize);
        form.Difference.Packed = Deflate(state, -1, EZlib::Stream, former);
        former = std::move(state);
        Ann.Do([&] { SendGameFormToServer(*Ann, form); });
    }
    Ann.Frame();
    size_t longest = 0;
    for (u32 i = 0; i < 100; ++i) {
        const CAllocations allocations;
        Host.Frame();
        longest = std::max(longest, allocations.GetRequestedBytes());
    }
    EXPECT_LT(longest, 20u * kSize);
    EXPECT_EQ(Host->Forms.size(), 1 + kCount) << "in the end all have been read";
    EXPECT_EQ(Host.ListPlayers().size(), 2u);
}

TEST_F(ScriptVariables, WorkWithoutANetworkGame)
{
    const auto run = [&] {
        for (int i = 0; i < 100; ++i) {
            Ann.Frame();
            Ann.Do([&] { Ann->UIConfigMgr->SyncToPlayers(CMwCmdBufferCore::s_Instance->Timer.NowMs); });
        }
    };
    const u8 id = 0;
    Ann.Do([&] {
        Ann->LocalPlayer->SetPlayerId(id);
        LetModeScriptRuleUI(*Ann, true);
    });
    ASSERT_TRUE(Ann->UIConfigMgr->FindUI(id));
    SGameUIVariables& ofMode = *Ann->PlayersUI->Variables.GetVariablesSharedWithPlayer(id);
    run();
    Set(ofMode.WrittenHere, "Lap", 7);
    Set(OfAnn().WrittenHere, "Key", 8);
    run();
    EXPECT_EQ(ToText(OfAnn().ReadHere), ToText(ofMode.WrittenHere));
    EXPECT_EQ(ToText(ofMode.ReadHere), ToText(OfAnn().WrittenHere));
}
