/*
 * Tests the server record from its host name to its XML. Send passes a record through memory into
 * a second one, so that the tests can compare what arrives with what was set; ToXml and Value do
 * the same for single elements of the XML. CMaps stands in for the game's list of maps. Several
 * cases use values beyond a limit, to show where counts are capped and texts are cut.
 */
#include "game/online/ctn_server_info.h"

#include "core/text/xml_tree.h"
#include "game/map/lists/challenge_info.h"
#include "game/players/team_profile.h"
#include "system/packs/pack_desc.h"
#include "tests/fixtures.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace {

using EUpdate = EServerInfoUpdate;

// Writes one record, and reads it into the other.
template <class F> void Send(CGameCtnNetServerInfo& from, CGameCtnNetServerInfo& to, F archive)
{
    // The same callback writes and reads, because the archive's direction decides what the
    // record's methods do.
    CClassicBufferMemory buffer;
    CClassicArchive writer(buffer, CClassicArchive::Writes);
    archive(from, writer);
    buffer.SetPosition(0);
    CClassicArchive reader(buffer, CClassicArchive::Reads);
    archive(to, reader);
    // Bytes left over would mean that the reader expects fewer fields than the writer sent.
    EXPECT_EQ(buffer.GetPosition(), buffer.GetSize());
}

struct CMaps : CGameServerMaps {
    std::vector<SMap> GetServerMaps() const override { return List; }
    u32 GetCurrentServerMap() const override { return Current; }
    // Two different words let the tests notice if their order changes.
    void UpdatePackMask(CGameCtnNetServerInfo& server) override { server.PackMask = { 1, 2 }; }
    bool HasPlayground() const override { return true; }

    std::vector<SMap> List;
    u32 Current = 0;
};

CGameServerMaps::SMap MakeMap(const CFastStringInt& name, u32 value = 0)
{
    CMwNodRef<CGameCtnChallengeInfo> map(new CGameCtnChallengeInfo);
    map->Name = name;
    return { .Info = map, .UnusedValue = value };
}

CFastString ToXml(CGameCtnNetServerInfo& server, bool isActive)
{
    CXmlTree xml;
    // The tree owns the element once it is linked, so nothing deletes it here.
    TiXmlElement* const host = new TiXmlElement("h");
    xml.LinkEndChild(host);
    server.WriteXml(*host, isActive);
    CClassicBufferMemory buffer;
    xml.SaveToBuffer(buffer);
    return { buffer.Bytes.begin(), buffer.Bytes.end() };
}

CFastString Value(const CFastString& xml, const char* name)
{
    CXmlTree tree;
    EXPECT_TRUE(tree.LoadFromMemory(xml));
    const TiXmlElement* const element = tree.RootElement()->FirstChildElement(name);
    // A missing element gives "none", which keeps it apart from one that is present but empty.
    return element ? XmlReadElementText(element) : "none";
}

} // namespace

TEST(ServerInfo, HostNameTellsWhetherAPasswordIsNeeded)
{
    // A letter counts only directly after the mark and as the last character. "#SRV#px" is
    // therefore a server without a password, and "p" alone is no server.
    const struct {
        const char* HostName;
        bool IsServer, IsPrivate, IsPrivateForSpectator;
    } cases[] = {
        { "#SRV#", true, false, false }, { "#SRV#p", true, true, false },   { "#SRV#s", true, false, true },
        { "#SRV#f", true, true, true },  { "#SRV#px", true, false, false }, { "#SRV#x", true, false, false },
        { "p", false, false, false },    { "", false, false, false },
    };
    CGameCtnNetServerInfo server;
    for (const auto& [name, isServer, isPrivate, isPrivateForSpectator] : cases) {
        SCOPED_TRACE(name);
        // No password or mode has been set yet, so the answers follow from the name alone.
        server.SetServerHostName(name);
        EXPECT_EQ(Member<bool>(server, "IsServer"), isServer);
        EXPECT_EQ(Member<bool>(server, "IsPrivate"), isPrivate);
        EXPECT_EQ(Member<bool>(server, "IsPrivateForSpectator"), isPrivateForSpectator);
    }
    // The last case left the name empty. The password setters keep the current mode, so the record
    // must become a server again before they can add a letter.
    server.UpdateServerMode(true);
    server.SetSpectatorPassword("secret");
    EXPECT_EQ(*server.GetServerHostName(), "#SRV#s");
    server.SetPlayerPassword("secret");
    // The spectator password is still set, so the second password turns 's' into 'f' and not into
    // 'p'.
    EXPECT_EQ(*server.GetServerHostName(), "#SRV#f");
}

TEST(ServerInfo, RatesThePingWithUpToFourStars)
{
    CGameCtnNetServerInfo server;
    // The pairs lie on both sides of the limits, such as 199 and 200 or 4999 and 5000.
    const std::pair<u32, u32> cases[] = { { 0, 4 },    { 199, 4 },  { 200, 3 },  { 700, 2 },
                                          { 2000, 1 }, { 4999, 1 }, { 5000, 0 }, { 0xFFFFFFFF, 0 } };
    for (const auto& [roundTrip, stars] : cases) {
        server.RoundTrip = roundTrip;
        EXPECT_EQ(Member<u32>(server, "PingEnum"), stars) << roundTrip;
    }
    // The loop ended with 0xFFFFFFFF, which is kNoRoundTrip and is shown as 999.
    EXPECT_EQ(Member<u32>(server, "Ping"), 999u);
}

TEST(ServerInfo, ArchiveStateSendsTheFieldsOfEachUpdateLevel)
{
    CGameCtnNetServerInfo server, player;
    server.SetServerName(u"One\nof " + std::u16string(80, u'a'));
    server.SetPlayerPassword("secret");
    server.UpdateServerMode(true);
    // All bits are set, to show that the three flag bits are not taken from State.
    server.State = 0xFFFFFFFF;
    server.PlayersLevelAvg = 12.9f;
    server.Places.Players = 300;
    server.VehicleNetQuality = CGameCtnNetServerInfo::EVehicleNetQuality::High;
    server.GetTeamProfile(1).SetName(u"Whales");
    const auto send = [&](EUpdate kind) {
        Send(server, player, [kind](auto& info, CClassicArchive& archive) { info.ArchiveState(archive, kind); });
    };
    send(EUpdate::State);
    // The upper three bits are masked out on reading, which leaves 29 ones.
    EXPECT_EQ(player.State, 0x1FFFFFFFu);
    // The flag comes from bit 30 of the word.
    EXPECT_TRUE(player.IsPrivate());
    EXPECT_EQ(player.GetVehicleNetQuality(), 2u);
    // The average level is not part of the State update, so the receiver still has 0.
    EXPECT_EQ(player.PlayersLevelAvg, 0);
    send(EUpdate::Settings);
    // The fraction of 12.9 is lost on the way.
    EXPECT_EQ(player.PlayersLevelAvg, 12);
    EXPECT_EQ(player.GetTeamProfile(1).GetName(), u"Whales");
    // The 300 players have not arrived yet; they come with All, capped at 255.
    EXPECT_EQ(player.Places.Players, 1u);
    send(EUpdate::All);
    EXPECT_EQ(player.Places.Players, 255u);
    // The line break is dropped and the name ends at 75 characters: 6 for "Oneof " and 69 of the
    // 80 letters.
    EXPECT_EQ(player.ServerName, u"Oneof " + std::u16string(69, u'a'));
}

// Players with older versions of the game read these bytes, too.
TEST(ServerInfo, StateKeepsItsByteFormat)
{
    CGameCtnNetServerInfo server;
    CClassicBufferMemory buffer;
    CClassicArchive archive(buffer, CClassicArchive::Writes);
    // A new record has no password flags, so its first word is zero. A field that changes its
    // place or width changes the hex text.
    server.ArchiveState(archive, EUpdate::State);
    EXPECT_EQ(ToHex(buffer.Bytes), ToHex(Hex(R"(
        00 00 00 00  00 00 00 00                            // State, ChallengeSequenceNumber
        00 00 00 00  00 00 00 00  00 00 00 00  00 00 00 00  // round, round to play, ValidationSeed, RoundStartTime
        03 00 00 00  FF FF FF FF  00 00 00 00               // the version of ids, the map; MapCheck
        00 00 00 00 00 00 00 00  00 00 00 00 00 00 00 00  00 00 00 00 00 00 00 00  00 00 00 00 00 00 00 00
        FF FF FF FF  18 00 00 00                            // ladder match; downloads allowed, with ladder
        01 00 00 00  00)"))); // the size of what newer games add; DisableHorns is false
}

TEST(ServerInfo, ArchiveSendsPlacesMapsAndScriptSettings)
{
    CGameCtnNetServerInfo server, found;
    CMaps maps;
    // The hidden map in the middle shows whether names and values stay paired when one is left
    // out.
    maps.List = { MakeMap(u"A", 5), MakeMap(u"B"), MakeMap(u"C", 6) };
    maps.List[1].IsHidden = true;
    server.Maps = &maps;
    server.WritesDetails = true;
    server.SetNames("host", "Title");
    server.UpdateServerMode(true);
    server.Places = { .Players = 5, .ExtraGuestPlayers = 3, .MaxPlayers = 10, .HasHostWithoutPlace = true };
    const CMwNodRef<CScriptSetting> limit(new CScriptSetting);
    limit->Name = "S_TimeLimit";
    // Value and default differ, so reading one in place of the other would fail the last check.
    limit->Value = { EScriptType::Integer, 300 };
    limit->DefaultValue = { EScriptType::Integer, 60 };
    server.ScriptSettings = { limit };
    Send(server, found, [](auto& info, CClassicArchive& archive) { info.Archive(archive); });
    EXPECT_TRUE(found.QuickInfoReceived);
    EXPECT_EQ(found.ServerName, u"host");
    // 5 players and 3 extra guests less the host without a place make 7; the limit is 10 + 3 - 1 =
    // 12.
    EXPECT_EQ(Member<CFastString>(found, "PlayerCountOverMax"), "7/12");
    EXPECT_EQ(found.PackMask[1], 2u);
    ASSERT_EQ(found.MapNames.size(), 2u);
    // B is hidden, so C moves up to index 1, and its value 6 moves with it.
    EXPECT_EQ(found.MapNames[1], u"C");
    EXPECT_EQ(found.UnusedMapValues[1], 6u);
    ASSERT_EQ(found.ScriptSettings.size(), 1u);
    EXPECT_EQ(found.ScriptSettings[0]->Value, limit->Value);
}

TEST(ServerInfo, WritesItsXmlForTheMasterServer)
{
    CGameCtnNetServerInfo server;
    CMaps maps;
    // Every name holds a colour code, a semicolon and more letters than are sent, and 300 maps
    // exceed the count's limit of 255.
    for (u32 i = 0; i < 300; ++i) maps.List.push_back(MakeMap(u"$f00Map;" + std::u16string(40, u'x')));
    // The current map is the last but one, so the list of names has to wrap around to the first.
    maps.Current = 298;
    maps.List[299].Info->Name = u"<A\u0001 & B\uFFFF>"; // XML cannot hold the characters U+0001 and U+FFFF
    server.Maps = &maps;
    server.SetServerName(u"<A & B>");
    server.SetAddress({ 0xC0A80114, 2350 });
    // A record that is not a server does not give its address away.
    EXPECT_EQ(Value(ToXml(server, true), "ip"), "0.0.0.0");

    server.UpdateServerMode(true);
    // Taking the host off 0 players must not wrap around: "pc" stays 0.
    server.Places = { .Players = 0, .HasHostWithoutPlace = true };
    const CFastString xml = ToXml(server, true);
    const std::pair<const char*, const char*> values[] = {
        { "ip", "192.168.1.20" },
        { "port", "2350" },
        { "sn", "<A & B>" },
        { "pla", "0.00" },
        { "pc", "0" },
        { "mpc", "15" },
        { "pm", "00000000000000020000000000000001" },
        { "mapc", "255" },
        { "sl", "none" },
        { "ir", "1" },
    };
    for (const auto& [name, value] : values) EXPECT_EQ(Value(xml, name), value) << name;
    const CFastString names = Value(xml, "mapl");
    // The names start at map 298, go on with 299 and then wrap to 0. The colour code is gone, the
    // semicolon has become a comma, and "Map," with 26 letters makes 30 characters.
    EXPECT_TRUE(names.starts_with("Map," + std::string(26, 'x') + ";<A & B>;Map,")) << names;
    // Semicolons now only separate names, and they stop at 14 although there are 300 maps.
    EXPECT_EQ(std::ranges::count(names, ';'), 14);
}

TEST(ServerInfo, ReadsWhatTheMasterServerLists)
{
    CXmlTree xml;
    // The record mixes good values with a line break in the name, "nan" as a number, a letter
    // where a number belongs and 300 players.
    ASSERT_TRUE(xml.LoadFromMemory(R"(<s><hn>host</hn><p>10.0.0.5</p><q>2350</q><lo>bob</lo><i>A
        b</i><n>x</n><lp>12.5</lp><o>1</o><r>1</r><lt>9</lt><j>300</j><k>20</k><ll>nan</ll><ti>Title</ti></s>)"));
    CGameCtnNetServerInfo server;
    ASSERT_TRUE(server.ReadXml(*xml.RootElement()));
    EXPECT_EQ(server.Address, (SSockAddr{ 0x0A000005, 2350 }));
    EXPECT_EQ(server.ServerInfo->RemoteTcp, server.Address);
    // Only the line break is removed; the eight spaces after it stay.
    EXPECT_EQ(server.ServerName, u"A        b");
    EXPECT_EQ(server.PlayerName, u"bob");
    EXPECT_EQ(server.LadderMode, CGameCtnNetServerInfo::ELadderMode::Forced) << "no number";
    EXPECT_EQ(server.PlayersLevelAvg, 12.5f);
    EXPECT_EQ(server.LadderServerLimitMax, 0);
    EXPECT_EQ(server.LadderLevelHint, 0u);
    EXPECT_EQ(*server.GetServerHostName(), "#SRV#p");
    // The 300 players are shown as 255, while the limit of 20 is kept.
    EXPECT_EQ(Member<CFastString>(server, "PlayerCountOverMax"), "255/20");
    ASSERT_TRUE(xml.LoadFromMemory("<s><p>10.0.0.5</p><q>2350</q><lo>bob</lo><r>1</r><ti>Title</ti></s>"));
    // The same object is read again, so the name from the first record must not survive.
    server.ReadXml(*xml.RootElement());
    EXPECT_EQ(server.ServerName, u"bob") << "its host's name, because nobody has named it";
}

TEST(ServerInfo, ChangesRaiseTheUpdateLevelToSend)
{
    CGameCtnNetServerInfo server;
    // A new record starts at State, which would hide whether a change raises the level.
    server.LevelToSend = EUpdate::None;
    // The change reaches the record through its team.
    server.GetTeamProfile(2).MarkChanged(true);
    EXPECT_EQ(server.LevelToSend, EUpdate::Settings);
    EXPECT_EQ(server.UpgradeInfoLevel(EUpdate::All), EUpdate::Settings);
    // A lower level leaves All in place.
    server.UpgradeInfoLevel(EUpdate::Settings);
    EXPECT_EQ(server.LevelToSend, EUpdate::All);

    server.LevelToSend = EUpdate::None;
    // Nothing is pending here, yet applying still raises the level to State.
    server.ApplyPendingChanges();
    EXPECT_EQ(server.LevelToSend, EUpdate::State);
    // A new ladder mode is more than a change of state, so applying it asks for Settings.
    server.NextLadderMode = CGameCtnNetServerInfo::ELadderMode::NoLadder;
    server.ApplyPendingChanges();
    EXPECT_EQ(server.LevelToSend, EUpdate::Settings);

    // A team may outlive the record that it belongs to, and can still be changed.
    CMwNodRef<CGameTeamProfile> team;
    {
        CGameCtnNetServerInfo gone;
        // The reference keeps the team alive when the record is destroyed at the end of the block.
        team = &gone.GetTeamProfile(0);
    }
    // There is nothing to compare: the test passes if the call does not reach for the destroyed
    // record.
    team->MarkChanged(true);
}
