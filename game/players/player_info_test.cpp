/*
 * Sends player records through an in-memory archive, reads them into other records, and checks
 * what survives, what is altered and what makes reading throw. A sender's record goes through Send
 * to plain bytes, which a test may inspect or damage before Receive or an archive of its own reads
 * them. Tests that need a current game hold a CServices, and some replace functions in
 * g_PlayerServices or static hooks of SGameSkinRef to steer the receiving side. The last tests use
 * no messages: they check generated logins, ladder texts and the store of page answers directly.
 */
#include "game/players/player_info.h"

#include "core/log.h"
#include "game/current_game.h"
#include "game/players/avatar.h"
#include "game/players/player_services.h"
#include "system/packs/pack_manager.h"
#include "tests/fixtures.h"
#include "tests/installation.h"

#include <gtest/gtest.h>

#include <limits>

namespace {

// Writes the record at the given level of detail into a fresh buffer and returns its bytes. The
// same NetArchive call reads in Receive, so the direction of the archive alone decides which way
// the data goes.
std::vector<u8> Send(CGamePlayerInfo& player, u32 level)
{
    CClassicBufferMemory buffer;
    CClassicArchive archive(buffer, CClassicArchive::Writes);
    player.NetArchive(archive, level);
    return buffer.Bytes;
}

// Besides filling `player`, this checks that reading ends exactly at the end of the bytes. A field
// that is written but not read, or skipped by the wrong size, therefore fails here even if the
// values look right. An exception from a refused record passes through to the caller.
void Receive(CGamePlayerInfo& player, const std::vector<u8>& bytes, u32 level)
{
    CClassicBufferMemory buffer(bytes);
    CClassicArchive archive(buffer, CClassicArchive::Reads);
    player.NetArchive(archive, level);
    EXPECT_EQ(buffer.GetPosition(), buffer.GetSize());
}

// The current game of a test. `local` is the record of its local player.
struct CServices {
    CServices() { Game.MakeCurrent(); }
    explicit CServices(CGamePlayerInfo& local) : CServices() { Game.LocalPlayer = &local; }
    // g_PlayerServices is global, so functions and skins that one test sets would otherwise still
    // act in the next.
    ~CServices() { g_PlayerServices = {}; }

    SCurrentGame Game;
};

// Skins with different vehicle numbers get different model ids. The checksum { 7 } is also what
// the hook in ReplacesSkinsThatMayNotBeShown returns, so that the two agree there.
CGamePlayerInfo::SPlayerSkin MakeSkin(u32 vehicle, const char16_t* name)
{
    return { .Model = { .Id = CMwId("Car" + std::to_string(vehicle)), .Collection = kVehiclesCollection },
             .Skin = { .Name = name, .Checksum = { 7 }, .SignedChecksum = "YWJj", .SignatureKeyIndex = 1 } };
}

} // namespace

TEST(PlayerInfo, IsSentInThreeLevelsOfDetail)
{
    CGamePlayerInfo player;
    EXPECT_EQ(ToHex(Send(player, kPlayerState)), ToHex(Hex(R"(
        00 00 00 00  00 00 00 00  00 00 00 00  // the state, the number of the map, since when the state holds
        02 FF  00 00 00 00                     // has a seat, follows nobody; nothing further
        00 00 00 00  01                        // round, team)")));
    // The sizes are those of an empty record. They grow from 23 bytes for the state to 62 with the
    // scores and 221 for everything, so a field added to any level shows up here.
    EXPECT_EQ(Send(player, kPlayerScores).size(), 62u);
    EXPECT_EQ(Send(player, kPlayerAll).size(), 221u);
}

TEST(PlayerInfo, ArrivesAsItWasSent)
{
    // `player` is both the sender and, through `services`, the local player of the receiving side.
    // That matters for the ladder total below.
    CGamePlayerInfo player, read;
    const CServices services(player);
    player.Name = u"A\nB";
    player.Description = u"\u00E9t\u00E9";
    player.SetLogin(" Alice ");
    player.Address = { .Ip = 0xC0A80114, .Port = 2350 };
    player.IsRelay = player.WishSpectator = true;
    // Infinity is not taken over by the receiver, which ends up with 0.
    player.Ladder.LadderScore = std::numeric_limits<float>::infinity();
    player.Ladder.LadderTotal = 1000;
    // 13 is 1101 in binary. The receiver gets 5, the low three bits 101, while the 31 beside it
    // arrives whole.
    player.PlaygroundTeamRequested = 13;
    player.PlaygroundAux = 31;
    player.SetLightTrailHue(0.5f);
    player.TagSelection = { .Entries = { { "a", true }, { "b", false } }, .Shown = { 1 } };
    const std::vector<u8> bytes = Send(player, kPlayerAll);
    // Address and port are sent with the lowest byte first: 0xC0A80114 becomes 14 01 A8 C0, and
    // port 2350, which is 0x092E, becomes 2E 09.
    EXPECT_NE(ToHex(bytes).find("14 01 A8 C0 2E 09"), std::string::npos);

    {
        CClassicBufferMemory buffer(bytes);
        CClassicArchive archive(buffer, CClassicArchive::Reads);
        // Peeking must leave the position at 0, so that the whole record can still be read
        // afterwards.
        EXPECT_EQ(CGamePlayerInfo::PeekNetFormLogin(archive, kPlayerAll), "alice");
        EXPECT_EQ(buffer.GetPosition(), 0u);
    }
    // Changed only after `bytes` was made with 1000. The received record is expected to show 1200,
    // the current total of the local player, and not the one from the time of sending.
    player.Ladder.LadderTotal = 1200;
    Receive(read, bytes, kPlayerAll);
    EXPECT_EQ(read.Name, u"AB");
    EXPECT_EQ(read.Description, player.Description);
    EXPECT_EQ(read.GetLogin(), "alice");
    EXPECT_EQ(read.GetIdName(), "alice");
    EXPECT_EQ(read.Address, player.Address);
    EXPECT_TRUE(read.IsRelay && read.WishSpectator);
    EXPECT_EQ(read.Ladder.LadderScore, 0);
    EXPECT_EQ(read.Ladder.LadderTotal, 1200u);
    // Checks both numbers at once: team 5 and 31 give 5 * 100 + 31 = 531.
    EXPECT_EQ(read.PlaygroundTeamRequested * 100 + read.PlaygroundAux, 531u);
    EXPECT_EQ(player.PlaygroundTeamRequested, 13u) << "as it was before it was sent";
    EXPECT_FLOAT_EQ(Member<float>(read, "LightTrailLinearHue"), 0.5f);
    EXPECT_EQ(read.TagSelection, player.TagSelection);
    EXPECT_EQ(read.NetLevel, kPlayerAll);

    // Later messages neither change the login of a received record, nor lower its NetLevel.
    player.SetLogin("bob");
    Receive(read, Send(player, kPlayerAll), kPlayerAll);
    Receive(read, Send(player, kPlayerScores), kPlayerScores);
    EXPECT_EQ(read.GetLogin(), "alice");
    EXPECT_EQ(read.NetLevel, kPlayerAll);
}

TEST(PlayerInfo, SkipsWhatNewerPeersAdd)
{
    CGamePlayerInfo player, read;
    player.PlaygroundRoundNum = 3;
    std::vector<u8> bytes = Send(player, kPlayerState);
    // The word behind the 14 bytes of state, map number, time, seat and followed player. It says
    // how many further bytes follow, and is 0 in the record shown in the first test.
    const size_t sizeWord = 14;
    bytes[sizeWord] = 5;
    // Five unknown bytes go right behind the four-byte size word, which now says 5. The round
    // number behind them must still arrive as 3, which shows that the reader skips by the
    // announced size.
    bytes.insert(bytes.begin() + sizeWord + 4, 5, 0xAA);
    Receive(read, bytes, kPlayerState);
    EXPECT_EQ(read.PlaygroundRoundNum, 3u);
}

// A player cannot burden others with long texts, although the server passes them on to everybody.
TEST(PlayerInfo, LimitsTheLengthOfReceivedTexts)
{
    CGamePlayerInfo player, read, other;
    const CServices services(player);
    // Fills the variable texts with `letters` characters each. The tag entries are a tenth of
    // that: 25 for 250 letters, 500 for 5000.
    const auto fill = [&](size_t letters) {
        const CFastStringInt text(letters, u'\u00E9');
        player.Description = player.ZonePath = player.Ladder.LadderTeamName = text;
        player.Horn = { .Name = text, .Checksum = { 7 }, .Attachment = SGameSkinAttachment{ .Text = ToUtf8(text) } };
        player.ClubLink = "http://a/" + CFastString(letters, 'a');
        player.Language = player.TagsSignature = CFastString(letters, 'a');
        player.TagSelection.Entries.assign(letters / 10, { "a tag", true });
        player.TagSelection.Shown = { 1, 0, 2 };
    };
    // Texts of this length are within the limits and must arrive unchanged, so that the limits do
    // not harm ordinary players.
    fill(250);
    Receive(read, Send(player, kPlayerAll), kPlayerAll);
    EXPECT_EQ(read.Description, player.Description);
    EXPECT_EQ(read.ZonePath, player.ZonePath);
    EXPECT_EQ(read.Horn, player.Horn);
    EXPECT_EQ(read.ClubLink, player.ClubLink);
    EXPECT_EQ(read.TagsSignature, player.TagsSignature);
    EXPECT_EQ(read.TagSelection, player.TagSelection);

    fill(5000);
    // Lengthens the list of shown places from 3 to 5000; the new places are 0. The list has to be
    // limited as well as the texts.
    player.TagSelection.Shown.resize(5000);
    const std::vector<u8> bytes = Send(player, kPlayerAll);
    EXPECT_GT(bytes.size(), 60000u);
    // Receive also checks here that the surplus of each long text has been read past, as the
    // fields behind it would otherwise be read from the wrong place.
    Receive(other, bytes, kPlayerAll);
    // Sending the received record again shows how much would be passed on to others.
    EXPECT_LT(Send(other, kPlayerAll).size(), 12000u);
    EXPECT_EQ(other.ClubLink, "") << "a part of it leads elsewhere";
}

TEST(PlayerInfo, RefusesDamagedRecords)
{
    const CLogCapture quiet;
    CGamePlayerInfo player;
    const CServices services(player);
    for (u32 i = 0; i < 40; ++i) player.Skins.push_back(MakeSkin(i, u"Skins\\Blue.zip"));
    const std::vector<u8> bytes = Send(player, kPlayerAll);
    // Tells whether a new record refuses `sent` by throwing. An `id` of 255 means that the record
    // is given no player id beforehand. If it is accepted, it must hold 32 skins, because only
    // kMaxSkinsSent of the sender's 40 are sent.
    const auto isRefused = [](const std::vector<u8>& sent, u8 id = 255) {
        CGamePlayerInfo read;
        if (id != 255) read.SetPlayerId(id);
        CClassicBufferMemory buffer(sent);
        CClassicArchive archive(buffer, CClassicArchive::Reads);
        try {
            read.NetArchive(archive, kPlayerAll);
            EXPECT_EQ(read.Skins.size(), 32u);
            return false;
        } catch (const CClassicBufferException&) {
            return true;
        }
    };
    EXPECT_FALSE(isRefused(bytes));
    EXPECT_TRUE(isRefused(bytes, 9)) << "the record of nobody for player 9";
    // Cuts the record off at every seventh length, beginning with no bytes at all. Each of these
    // must throw rather than yield a partly filled record.
    for (size_t size = 0; size < bytes.size(); size += 7)
        EXPECT_TRUE(isRefused({ bytes.begin(), bytes.begin() + size })) << size;

    // where `bytes` has the number of skins: behind the base record, round, scores and zone
    const size_t skinCount = 14 + 15 + 38 + 4 + 5 + 24 + 4;
    // The sum is 104. If the layout changes, the test stops here, because changing some other byte
    // below would prove nothing about the number of skins.
    ASSERT_EQ(bytes[skinCount], 32);
    std::vector<u8> tooMany = bytes;
    tooMany[skinCount] = 33;
    EXPECT_TRUE(isRefused(tooMany));

    // A player who sends ever new, invented vehicles is refused at some point.
    CGamePlayerInfo read;
    u32 received = 0;
    EXPECT_THROW(
        for (; received < 20; ++received) {
            // The numbers go on from message to message, 0 to 39, then 40 to 79, so no vehicle
            // comes twice.
            for (u32 i = 0; i < 40; ++i) player.Skins[i] = MakeSkin(received * 40 + i, u"");
            Receive(read, Send(player, kPlayerAll), kPlayerAll);
        },
        CClassicBufferException);
    // The message that throws is not counted. With at most 32 skins in each, eight messages bring
    // up to 256 new vehicles, and the ninth is refused.
    EXPECT_EQ(received, 8u);
}

// An unknown player may name another pack in every message, so packs that never come must be forgotten.
TEST(PlayerInfo, ForgetsPacksThatNeverCame)
{
    CInstallation files;
    files->OnRegistered();
    const auto& packs = CSystemPackManager::s_Instance->PackDescs;
    const size_t before = packs.size();
    // The checksum follows from the first two characters of the text, so texts that differ there
    // stand for different packs. The comma operator first stores the checksum and then returns
    // true.
    SGameSkinRef::s_RecoverSignedChecksum = [](const CFastString& text, u8, SSha256* checksum) {
        return *checksum = { u8(text[0]), u8(text[1]), 9 }, true;
    };
    {
        CGamePlayerInfo player, read;
        for (u8 i = 1; i < 100; ++i) {
            player.SetTagsPack(
                CMwNodRef<CSystemPackDesc>(new CSystemPackDesc({ i }, u"tags.zip", nullptr, nullptr)).Get());
            player.Avatar = CGameAvatar::CreateFromPack(new CSystemPackDesc({ i, 1 }, u"face.zip", nullptr, nullptr));
            Receive(read, Send(player, kPlayerAll), kPlayerAll);
            // Each round names a new tags pack and a new avatar pack. Without forgetting, the 99
            // rounds would leave many more than two additional entries.
            EXPECT_LE(packs.size(), before + 2);
        }
        // Shows that packs were added at all; otherwise the limit above would hold for no reason.
        // They go once both records are destroyed at the end of this block.
        EXPECT_GT(packs.size(), before);
    }
    EXPECT_EQ(packs.size(), before);
    SGameSkinRef::s_RecoverSignedChecksum = nullptr;
}

TEST(PlayerInfo, ReplacesSkinsThatMayNotBeShown)
{
    // Static, because the functions below return its address and capture nothing.
    static const SGameSkinRef s_Default = { .Name = u"Default.zip", .Checksum = { 1 } };
    CGamePlayerInfo player;
    const CServices services(player);
    g_PlayerServices.FindZoneSkin = [](auto&&...) { return &s_Default; };
    SGameSkinRef::s_RecoverSignedChecksum = [](const CFastString&, u8, SSha256* checksum) {
        return *checksum = { 7 }, true;
    };
    for (u32 i = 0; i < 3; ++i) player.Skins.push_back(MakeSkin(i, u"..\\Mine.zip"));
    player.Horn = player.Skins[0].Skin;
    // Reads into a new record each time, so that nothing remains from the step before. The result
    // is the name of the horn, then those of the three skins, with `|` between them. An empty
    // first part means that the horn was dropped.
    const auto received = [&](CGamePlayerInfo&& read) {
        Receive(read, Send(player, kPlayerAll), kPlayerAll);
        CFastStringInt names = read.Horn.Name;
        for (const auto& entry : read.Skins) names += u"|" + entry.Skin.Name;
        return ToUtf8(names);
    };
    // Only the file name of `..\Mine.zip` is left, without the folder part.
    EXPECT_EQ(received({}), "Mine.zip|Mine.zip|Mine.zip|Mine.zip");
    // This machine now plays on the Internet. There it drops the horn of a player whose PlaysOnInternet is false.
    SGameSkinRef::s_PlaysOnInternet = [] { return true; };
    EXPECT_EQ(received({}), "|Mine.zip|Mine.zip|Mine.zip");
    player.PlaysOnInternet = true;
    EXPECT_EQ(received({}), "Mine.zip|Mine.zip|Mine.zip|Mine.zip");
    static const SGameSkinRef s_OfGame = { .Name = u"Germany.zip", .Checksum = { 2 } };
    g_PlayerServices.FindBuiltInSkin = [](auto&&, std::u16string_view name) {
        return name == s_OfGame.Name ? &s_OfGame : nullptr;
    };
    // the player now has a skin of the game, which has no signature
    const SGameSkinRef signedSkin = std::exchange(player.Skins[1].Skin, s_OfGame);
    EXPECT_EQ(received({}), "Mine.zip|Mine.zip|Germany.zip|Mine.zip");
    player.Skins[1].Skin = signedSkin;
    CurrentGame().RefusesCustomData = true;
    EXPECT_EQ(received({}), "|Default.zip|Default.zip|Default.zip");
    CurrentGame().RefusesCustomData = false;
    player.CustomDataDeactivated = true;
    EXPECT_EQ(received({}), "|Default.zip|Default.zip|Default.zip");

    const CMwNodRef<CSystemPackDesc> forced(new CSystemPackDesc({ 9 }, u"Forced.zip", nullptr, nullptr));
    // The name matches Default.zip despite the slash and the capitals. It is compared with the
    // replacement, not with the Mine.zip that was sent, since custom data is still deactivated.
    g_PlayerServices.SkinRemaps = { { u"/DEFAULT.zip", forced } };
    EXPECT_EQ(received({}), "|Default.zip|Default.zip|Default.zip") << "on servers of others";
    player.IsServer = true;
    EXPECT_EQ(received({}), "|Forced.zip|Forced.zip|Forced.zip");
    // This entry names another skin, so the random choice applies. With one skin to choose from,
    // the result is certain.
    g_PlayerServices.SkinRemaps = { { u"other.zip", nullptr } };
    g_PlayerServices.RandomForcedSkins = { forced };
    EXPECT_EQ(received({}), "|Forced.zip|Forced.zip|Forced.zip");
    // These hooks are not part of g_PlayerServices, so ~CServices does not reset them.
    SGameSkinRef::s_RecoverSignedChecksum = nullptr;
    SGameSkinRef::s_PlaysOnInternet = nullptr;
}

TEST(PlayerInfo, MakesLoginsForThoseWithoutAccount)
{
    const auto login = [](const char16_t* name, SSockAddr address) {
        CGamePlayerInfo player;
        player.Name = name;
        player.Address = address;
        player.SetLogin("", true);
        return player.GetLogin();
    };
    EXPECT_EQ(login(u"$f00Big Joe", { 0x0A000005, 2350 }), "bigjoe_10.0.0.5_2350");
    // A letter outside ASCII turns into the hexadecimal digits of its UTF-8 bytes, C3 A9. Port 0
    // is left out.
    EXPECT_EQ(login(u"\u00E9", { 0x0A000005, 0 }), "c3a9_10.0.0.5");
    const char16_t* const longName = u"abcdefghijklmnopqrstuvwxy";
    // The name has 25 letters, of which 24 are kept. Address and port stay whole, because they
    // tell apart players with the same name.
    EXPECT_EQ(login(longName, { 0xFFFFFFFF, 65535 }), "abcdefghijklmnopqrstuvwx_255.255.255.255_65535");
    EXPECT_NE(login(longName, { 0xFFFFFFFF, 65534 }), login(longName, { 0xFFFFFFFF, 65535 }));
}

TEST(PlayerInfo, FormatsLadderValuesAsText)
{
    CGamePlayerInfo player;
    player.Ladder = { .LadderWins = 12345,
                      .LadderDraws = 0xFFFFFFFF,
                      .LadderRank = 12,
                      .LadderTotal = 3400,
                      .LadderScore = 12.5f,
                      .LadderLastPoints = 12.5f,
                      .LadderTeamName = u"\u00E9" };
    player.State = 0x800;
    const std::pair<const char*, const char*> texts[] = {
        { "StrLadderScore", "12.50" },     { "StrLadderLastPoints", "+12.50" },
        { "StrLadderWins", "12 345" },     { "StrLadderDraws", "???" },
        { "StrLadderLosses", "0" },        { "StrLadderTeamName", "\xC3\xA9" },
        { "StrLadderScoreRounded", "13" }, { "GameStateName", "Net_Challenge_Playing" },
    };
    for (const auto& [member, text] : texts) EXPECT_EQ(Member<CFastString>(player, member), text) << member;
    EXPECT_EQ(Member<CFastStringInt>(player, "StrLadderRanking"), u"Rank: 12 / 3 400");
    EXPECT_EQ(Member<CFastStringInt>(player, "StrLadderRankingSimple"), u"Rank: 12");
    player.State = 1234;
    EXPECT_EQ(Member<CFastString>(player, "GameStateName"), "Unknown (1 234)");
}

TEST(PlayerInfo, LimitsPageAnswersButKeepsLayerAnswers)
{
    SPlayerPageAnswers answers;
    bool isPage = false;
    // `isPage` goes in as false, and this answer must outlast the thousand page answers made
    // below.
    answers.FindPageAnswer("layer", true, &isPage)->AckSerial = 4;
    for (u32 i = 0; i < 1000; ++i) answers.FindPageAnswer(std::to_string(i), true);
    EXPECT_EQ(answers.Pages.size(), 64u) << "players make up pages";
    EXPECT_EQ(answers.Pages.back().PageId, "999");
    // Set to true first, so that the false expected afterwards can only come from the call.
    isPage = true;
    EXPECT_EQ(answers.FindPageAnswer("layer", false, &isPage)->AckSerial, 4);
    EXPECT_FALSE(isPage);
    answers.RemovePageAnswer("layer");
    EXPECT_FALSE(answers.FindPageAnswer("layer"));
}
