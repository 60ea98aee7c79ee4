/*
 * Checks that messages keep their bytes on the wire, can be read back, and are refused when
 * malformed. `WriteBody` yields a body without a packet header, and `ReadBody` puts a header
 * before handwritten bytes and decodes them as the network would. The packet test goes through the
 * real encoding instead, checksums included. Several tests capture the log, since refused input
 * must leave it empty while an oversized outgoing message must not. The record size of sync
 * messages is static, so the test that sets it also resets it.
 */
#include "core/known_id.h"
#include "core/log.h"
#include "game/session/handshake.h"
#include "game/session/messages/admin_form.h"
#include "game/session/messages/buddy_form.h"
#include "game/session/messages/call_vote_form.h"
#include "game/session/messages/ctn_form.h"
#include "game/session/messages/playground_form.h"
#include "game/session/messages/playground_sync_form.h"
#include "game/session/messages/tunnel_form.h"
#include "game/session/messages/types.h"
#include "net/form/codec.h"
#include "tests/fixtures.h"

#include <gtest/gtest.h>

namespace {

SNetSessionConfig GameConfig()
{
    SNetSessionConfig config;
    config.FormTypes = GetGameFormTypes();
    return config;
}

std::vector<u8> WriteBody(CNetNod& form)
{
    CClassicBufferMemory body;
    CClassicArchive archive(body, CClassicArchive::Writes);
    form.Archive(archive);
    return body.Bytes;
}

// Reads a message as the network does: by the number of its type.
CMwNodRef<CNetNod> ReadBody(u8 type, std::vector<u8> bytes)
{
    // The body follows right behind these four bytes, because the checksum that would otherwise
    // stand between them is switched off below.
    FNetPacket packet{ 0x80, type, 0, 0 };
    packet.insert(packet.end(), bytes.begin(), bytes.end());
    // The flag is cleared in a copy, so the shared table keeps its checksums for the packet test.
    std::vector<SNetFormType> types(GetGameFormTypes().begin(), GetGameFormTypes().end());
    for (SNetFormType& each : types) each.HasChecksum = false;
    SNetSessionConfig config = GameConfig();
    config.FormTypes = types;
    SNetMessageState numbering(2048);
    return CNetForm::DecodePacket(packet, config, &numbering, true);
}

// Joins pieces of a body. `first` is taken by value, so shared beginnings such as `forAll` stay
// unchanged when a row adds to them.
std::vector<u8> operator+(std::vector<u8> first, const std::vector<u8>& second)
{
    first.insert(first.end(), second.begin(), second.end());
    return first;
}

CMwNodRef<CNetNod> PlayerLeft()
{
    CMwNodRef<CGameNetFormAdmin> form(new CGameNetFormAdmin(CGameNetFormAdmin::PlayerLeft));
    // One byte is the whole payload that `CheckContent` accepts for this kind. The body becomes 02
    // 01 00 07: kind, length in two bytes, payload.
    form->Payload.Write(u8(7));
    return form.Get();
}

// Builds the request whose packet has 120 bytes in the sample below. A string of another length
// here changes that size.
CMwNodRef<CNetNod> JoinRequest()
{
    const auto request = std::make_shared<SGameRequestData>();
    request->Client.GameID = "DrovaSphere";
    request->Client.GameVersion = request->NetVersion = "392";
    request->Login = "bob";
    request->ExeBuild = "v2012-12-20-xx_xx (3.3.0)";
    CMwNodRef<CNetFormConnectionAdmin> form(new CNetFormConnectionAdmin(ENetAdmin::Request));
    form->Request = request;
    return form.Get();
}

CMwNodRef<CNetNod> Answer()
{
    const auto answer = std::make_shared<SGameAnswerData>();
    answer->Accepted = true;
    // Numbers go out with the low byte first, so this id appears in the sample as 01 00 01 80, and
    // the player id 20 follows as 14.
    answer->ConnectionId = 0x80010001;
    answer->PlayerId = 20;
    answer->ExeBuild = "2012-12-20-xx_xx";
    CMwNodRef<CNetFormConnectionAdmin> form(new CNetFormConnectionAdmin(ENetAdmin::Answer));
    form->Answer = answer;
    return form.Get();
}

} // namespace

// The bytes of packets have to stay the same, because peers may run other versions.
TEST(GameMessages, PacketsKeepTheirBytesAndCanBeReadBack)
{
    // This comes before the samples are packed, since two of them carry the game's own request and
    // answer data.
    InstallGameHandshake();
    const struct {
        CMwNodRef<CNetNod> Form;
        const char* Packet;
        size_t Size;
    } samples[] = {
        { PlayerLeft(), "80 06 00 00 85 31 39 F3 02 01 00 07", 12 },
        { JoinRequest(), "80 03 2B 22 62 0A 09 00 00 00 00 03 0B 44 72 6F 76 61", 120 },
        { Answer(),
          "80 03 5D 06 E4 2B 09 00 00 00 01 03 01 00 00 00 00 00 01 00 01 80 14 10 32 30 31 32 2D 31 32 2D 32 30 2D 78 "
          "78 5F 78 78",
          40 },
    };
    const SNetSessionConfig config = GameConfig();
    // Each call starts with new numbering. Packing a message twice therefore gives equal bytes,
    // and no decoding depends on an earlier one.
    const auto pack = [&](CNetNod& form) {
        SNetMessageState numbering(2048);
        return CNetForm::BuildPackets(*CNetForm::Encode(form, config), &numbering, false).at(0);
    };
    const auto unpack = [&](FNetPacket packet) {
        SNetMessageState numbering(2048);
        return CNetForm::DecodePacket(packet, config, &numbering, true);
    };
    CLogCapture log;
    for (const auto& [form, expected, size] : samples) {
        SCOPED_TRACE(expected);
        const FNetPacket packet = pack(*form);
        // The size is asserted first, because `first` below must not ask for more bytes than the
        // packet has. The expected text may be only a beginning: for the join request it covers 18
        // of 120 bytes.
        ASSERT_EQ(packet.size(), size);
        const std::vector<u8> beginning = Hex(expected);
        EXPECT_EQ(ToHex(std::span(packet).first(beginning.size())), ToHex(beginning));
        const CMwNodRef<CNetNod> read = unpack(packet);
        ASSERT_TRUE(read);
        // Packing the decoded message again shows that no field was lost or changed, also behind
        // the bytes that are compared above.
        EXPECT_EQ(pack(*read), packet);
        // One flipped bit in any byte, header included, has to make the packet unreadable. The
        // index in the message tells which byte got through.
        for (size_t i = 0; i < packet.size(); ++i) {
            FNetPacket damaged = packet;
            damaged[i] ^= 0x10;
            EXPECT_FALSE(unpack(damaged)) << i;
        }
    }
    EXPECT_EQ(log.Text, "");
}

TEST(GameMessages, BodiesKeepTheirBytes)
{
    CGameNetFormAdmin chat(CGameNetFormAdmin::Chat);
    // `false` takes four bytes here, so the payload has 4 + 4 + 1 + 6 = 15 bytes, which is the 0F
    // 00 behind the kind.
    chat.Payload.Write(u8(3), u8(255), u8(0), u8(0), false, u8(1), CFastStringInt(u"hi"));
    EXPECT_EQ(ToHex(WriteBody(chat)), ToHex(Hex("05 0F 00 03 FF 00 00 00 00 00 00 01 02 00 00 00 68 69")));

    CGameNetFormCallVote vote(CGameNetFormCallVote::Started);
    vote.VoteId = 1;
    vote.Command = "NextMap";
    vote.Caller = "bob";
    vote.EndTime = 60000;
    vote.AllowedVoters = 1;
    vote.Sender = CGameNetForm::kServer;
    // The command and the caller have limits below 256 and so a length of one byte. The parameter
    // may have 1024 bytes, so its empty text takes 00 00. The end time 60000 is 0xEA60, written 60
    // EA 00 00.
    EXPECT_EQ(ToHex(WriteBody(vote)),
              ToHex(Hex("FF FE 00 01 00 07 4E 65 78 74 4D 61 70 00 00 03 62 6F 62 60 EA 00 00 01")));
    // The same object is used again on purpose: the command, caller and end time are still set,
    // but a tally must not write them.
    vote.Kind = CGameNetFormCallVote::Tally;
    vote.YesCount = 3;
    vote.NoCount = 1;
    EXPECT_EQ(ToHex(WriteBody(vote)), ToHex(Hex("FF FE 03 01 00 03 01")));

    CGameNetFormPlayground notice(CGameNetFormPlayground::Notice);
    notice.Sender = CGameNetForm::kServer;
    notice.NoticeShown.Text = u"Hello";
    notice.NoticeShown.AvatarVariant = 1;
    EXPECT_EQ(ToHex(WriteBody(notice)), ToHex(Hex("FF FE 02 00 05 00 48 65 6C 6C 6F 01 00 00 00")));

    CGameNetFormTunnel tunnel;
    tunnel.Target = CGameNetForm::kServer;
    tunnel.Sender = 3;
    // A fixed salt makes the 32 bytes behind the data repeatable. The salt itself appears as 44 33
    // 22 11.
    tunnel.Salt = 0x11223344;
    tunnel.Data = { 'h', 'i' };
    EXPECT_EQ(
        ToHex(WriteBody(tunnel)),
        ToHex(Hex("FE 03 44 33 22 11 02 00 00 00 68 69 89 60 1A E9 35 C0 88 D4 4A D9 F8 73 53 55 16 FE 2E A7 D3 25 "
                  "E1 24 54 A1 A9 AE CB BC 05 57 5E 6E")));
}

TEST(GameMessages, InvalidBodiesAreRefused)
{
    // These are the type numbers in the second byte of a packet, such as the 06 in the sample of
    // `PlayerLeft`.
    constexpr u8 kBuddy = 5, kAdmin = 6, kVote = 9, kTunnel = 10, kSync = 11, kPlayground = 12, kGame = 13;
    // The sync bodies below are made for this record size. `sync` has 5 + 16 = 21 bytes, so the
    // largest body taken has 21 + 1353 = 1374 bytes, and one byte more is refused.
    CGameNetFormPlaygroundSync::s_RecordSize = 13;
    const std::vector<u8> sync = Hex("E8 03 00 00 01") + std::vector<u8>(16);
    const std::vector<u8> forAll = Hex("FF FE"), id = Hex("03 00 00 00 07 00 00 00");
    // a mod for the environment "Sea", whose file has neither name nor url
    const std::vector<u8> mod = Hex("03 00 00 00 53 65 61 03") + std::vector<u8>(32 + 8);
    // One mod takes 4 + 3 + 1 + 32 + 8 = 48 bytes. For 16 mods the payload has 8 + 16 * 48 = 776
    // bytes, or 0x0308, sent as 08 03.
    const auto mods = [&](u8 count) {
        std::vector<u8> payload = { 1, 0, 0, 0, count, 0, 0, 0 };
        for (u8 i = 0; i < count; ++i) payload = payload + mod;
        const u16 size = u16(payload.size());
        return forAll + std::vector<u8>{ 14, u8(size), u8(size >> 8) } + payload;
    };
    // Makes a text with a length of two bytes, as fields with a limit above 255 have it.
    const auto text = [](u16 length) {
        return std::vector<u8>{ u8(length), u8(length >> 8) } + std::vector<u8>(length, 'a');
    };
    // Makes a started vote with id 1, the command "A" and no parameter, in which only the length
    // of the caller's login varies around the limit of 46.
    const auto vote = [&](u8 login) {
        return forAll + Hex("00 01 00 01 41 00 00") + std::vector<u8>{ login } + std::vector<u8>(login, 'a') +
               Hex("01 00 00 00 03");
    };
    // This beginning holds version 1, a count of one, the name "A" and an empty description. The
    // rows add the type byte and then the value and the default value.
    const std::vector<u8> setting = forAll + Hex("07 01 01 00 01 41 00"), empties = Hex("00 00");
    const auto pageAnswer = [&](u8 entries) {
        // The count is stored before the loop below runs `entries` down to zero.
        std::vector<u8> body = forAll + Hex("03 00 01 01 41") + std::vector<u8>{ entries, 0 };
        while (entries--) body = body + Hex("01 41 00 00");
        return body;
    };
    CGameNetFormTunnel empty;
    const std::vector<u8> tunnel = WriteBody(empty);
    // An empty tunnel message has 2 + 4 + 4 + 32 = 42 bytes: target and sender, salt, data length
    // and the closing bytes.
    ASSERT_EQ(tunnel.size(), 42u);
    std::vector<u8> forged = tunnel;
    // A single changed bit in the closing bytes must be enough for a refusal.
    forged.back() ^= 1;
    const struct {
        const char* Name;
        u8 Type;
        std::vector<u8> Body;
        bool IsTaken;
    } bodies[] = {
        { "setting 1", kGame, forAll + Hex("11 06 00 01 00 07 00 00 00"), true },
        { "setting 0", kGame, forAll + Hex("11 06 00 00 00 07 00 00 00"), false },
        { "setting 4", kGame, forAll + Hex("11 06 00 04 00 07 00 00 00"), false },
        { "a byte too many", kGame, forAll + Hex("11 06 00 01 00 07 00 00 00 00"), false },
        { "unknown kind", kGame, forAll + Hex("13 00 00"), false },
        { "16 mods", kGame, mods(16), true },
        { "17 mods", kGame, mods(17), false },
        { "no map", kGame, forAll + Hex("05 08 00 00 00 03 00 00 00 FF FF FF FF"), true },
        { "no map, yet bytes", kGame, forAll + Hex("05 09 00 00 00 03 00 00 00 FF FF FF FF 00"), false },
        { "a map of a byte", kGame, forAll + Hex("05 0D 00 00 00") + id + Hex("01 00 00 00 2A"), true },
        { "a friend", kBuddy, Hex("00 03 62 6F 62 02 C3 A9"), true },
        { "a friend with a control character", kBuddy, Hex("00 03 62 7F 62 02 C3 A9"), false },
        { "a friend without login", kBuddy, Hex("00 00 02 C3 A9"), false },
        { "empty tunnel message", kTunnel, tunnel, true },
        { "forged tunnel message", kTunnel, forged, false },
        { "a full datagram", kSync, sync + std::vector<u8>(1353), true },
        { "an overfull datagram", kSync, sync + std::vector<u8>(1354), false },
        { "no record", kSync, Hex("E8 03 00 00 00"), false },
        { "a vote of a long login", kVote, vote(46), true },
        { "a vote of a login too long", kVote, vote(47), false },
        { "a vote of a tool", kVote, vote(0), true },
        { "a vote on nothing", kVote, forAll + Hex("00 01 00 00 00 00 00 01 00 00 00 03"), false },
        { "half a tally", kVote, forAll + Hex("03 01 00 03"), false },
        { "a setting", kVote, setting + Hex("03") + text(5000) + empties, true },
        { "a setting too long", kVote, setting + Hex("03") + text(5001) + empties, false },
        { "a setting of no type", kVote, setting + Hex("04") + empties + empties, false },
        { "settings of another version", kVote, forAll + Hex("07 00 00 00"), false },
        { "maps that are not there", kVote, forAll + Hex("05 FF FF"), false },
        { "the last style of a notice", kPlayground, forAll + Hex("02 00 00 00 02 1C 00 06"), true },
        { "no variant of a notice", kPlayground, forAll + Hex("02 00 00 00 03 1C 00 06"), false },
        { "64 entries of a page", kPlayground, pageAnswer(64), true },
        { "65 entries of a page", kPlayground, pageAnswer(65), false },
        { "no answer to a page", kPlayground, forAll + Hex("03 00 01 00 00 00"), false },
        { "no kind of message", kPlayground, forAll + Hex("0C 00 00 00 00"), false },
        { "a bill that breaks off", kAdmin, Hex("06 0C 00") + std::vector<u8>(12), false },
        { "an answer to a bill", kAdmin, Hex("07 0C 00") + std::vector<u8>(12), true },
        { "a chat line of another length", kAdmin, Hex("05 0F 00 03 FF 00 00 00 00 00 00 01 03 00 00 00 68 69"),
          false },
    };
    CLogCapture log;
    // A refused body comes back as an empty reference. Most limits are tested from both sides,
    // such as 16 and 17 mods, so a limit that shifts by one shows up under the row's name.
    for (const auto& [name, type, body, isTaken] : bodies) EXPECT_EQ(bool(ReadBody(type, body)), isTaken) << name;
    EXPECT_EQ(log.Text, "");
    // The size is static and would otherwise reach later tests. `EXPECT_EQ` does not leave the
    // test, so this line also runs after a failed row.
    CGameNetFormPlaygroundSync::s_RecordSize = 0;
}

TEST(GameMessages, CarryMapListsAndScriptSettings)
{
    CGameNetFormCallVote maps(CGameNetFormCallVote::Maps);
    // The first name has a letter outside ASCII, to test the way through UTF-8 and back. The
    // second map keeps its default values, to show that these can be sent too.
    maps.MapList = { { u"Stra\u00DFe", "a map of strangers", "#26", "bob" }, {} };
    const auto readMaps = ReadBody(9, WriteBody(maps));
    ASSERT_TRUE(readMaps);
    const auto& list = static_cast<CGameNetFormCallVote&>(*readMaps).MapList;
    ASSERT_EQ(list.size(), 2u);
    EXPECT_EQ(list[0].Name, maps.MapList[0].Name);
    EXPECT_EQ(list[0].Uid, "a map of strangers");
    EXPECT_EQ(list[0].Collection, "#26");
    EXPECT_EQ(list[0].Author, "bob");
    // Reading the list must not have registered the uid as a known id, which is why the ids travel
    // as plain texts.
    EXPECT_FALSE(FindKnownId("a map of strangers").IsAssigned()) << "a name that stays for good";

    CGameNetFormCallVote settings(CGameNetFormCallVote::Settings);
    // The values cover the three ways through `DoValue`: a truth value, a 32-bit word and a text.
    // The -5 is stored as its unsigned bit pattern and has to come back with the same bits.
    const CScriptSetting::SValue values[] = { { EScriptType::Boolean, 1 },
                                              { EScriptType::Integer, u32(-5) },
                                              { EScriptType::Text, 0, u"\u00E9" } };
    for (const CScriptSetting::SValue& value : values) {
        const CMwNodRef<CScriptSetting> setting(new CScriptSetting);
        setting->Value = value;
        setting->DefaultValue.Type = value.Type;
        settings.ServerScriptSettings.push_back(setting);
    }
    // These 6000 letters take 6000 bytes in UTF-8, above the limit of 5000 in `DoValue`. The
    // message can be read back only because the writer cuts the text.
    settings.ServerScriptSettings.back()->DefaultValue.Text =
        CFastStringInt(6000, u'a'); // texts that are too long are cut
    const auto readSettings = ReadBody(9, WriteBody(settings));
    ASSERT_TRUE(readSettings);
    const CScriptSettings& read = static_cast<CGameNetFormCallVote&>(*readSettings).ServerScriptSettings;
    ASSERT_EQ(read.size(), std::size(values));
    for (size_t i = 0; i < read.size(); ++i) {
        // The value has to match in full, but the default value only in its type, since the last
        // one was cut.
        EXPECT_EQ(read[i]->Value, values[i]) << i;
        EXPECT_EQ(read[i]->DefaultValue.Type, values[i].Type) << i;
    }
}

TEST(GameMessages, LongNoticesAreCutAtACharacterBoundary)
{
    CGameNetFormPlayground notice(CGameNetFormPlayground::Notice);
    // The single "a" shifts the two-byte letters, so that each of them ends at an odd count of
    // bytes and a cut at 1024 would split one.
    notice.NoticeShown.Text = u"a" + CFastStringInt(600, u'\u00E9'); // 1201 bytes
    const auto read = ReadBody(12, WriteBody(notice));
    ASSERT_TRUE(read);
    // The 512 characters kept take 1 + 511 * 2 = 1023 bytes. The next letter would end at byte
    // 1025.
    EXPECT_EQ(static_cast<CGameNetFormPlayground&>(*read).NoticeShown.Text, notice.NoticeShown.Text.substr(0, 512));
}

// A message that is too long is not sent, and the sender's log says so.
TEST(GameMessages, TooLongMessagesAreNotSent)
{
    CGameCtnNetForm seed(CGameCtnNetForm::MapResources), map(CGameCtnNetForm::MapFile);
    // `CheckContent` returns at once for this kind, so only the length is at issue: 70,000 does
    // not fit into a payload length of two bytes, which ends at 65,535.
    seed.Payload.Bytes.resize(70'000);
    // The size field 68 11 01 00 is 0x11168, or 69,992, which equals the bytes of the file. The
    // payload therefore passes `CheckContent`, with 12 + 69,992 = 70,004 bytes in all.
    map.Payload.Bytes = Hex("03 00 00 00 07 00 00 00 68 11 01 00") + std::vector<u8>(70'000 - 8);
    map.Payload.Bytes.resize(12 + 0x11168);
    CLogCapture log;
    EXPECT_FALSE(CNetForm::Encode(seed, GameConfig()));
    EXPECT_NE(log.Text, "");
    // This payload is even longer than the refused one, but a map file has a length of four bytes.
    EXPECT_TRUE(CNetForm::Encode(map, GameConfig()));
}
