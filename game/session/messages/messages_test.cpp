#include "core/log.h"
#include "game/session/handshake.h"
#include "game/session/messages/admin_form.h"
#include "game/session/messages/buddy_form.h"
#include "game/session/messages/ctn_form.h"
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

// As the network reads it: by the number of its type.
CMwNodRef<CNetNod> ReadBody(u8 type, std::vector<u8> bytes)
{
    FNetPacket packet{ 0x80, type, 0, 0 };
    packet.insert(packet.end(), bytes.begin(), bytes.end());
    std::vector<SNetFormType> types(GetGameFormTypes().begin(), GetGameFormTypes().end());
    for (SNetFormType& each : types) each.IsSigned = false;
    SNetSessionConfig config = GameConfig();
    config.FormTypes = types;
    SNetNumbering numbering(2048);
    return CNetForm::DecodePacket(packet, config, &numbering, true);
}

std::vector<u8> operator+(std::vector<u8> first, const std::vector<u8>& second)
{
    first.insert(first.end(), second.begin(), second.end());
    return first;
}

CMwNodRef<CNetNod> PlayerLeft()
{
    CMwNodRef<CGameNetFormAdmin> form(new CGameNetFormAdmin(CGameNetFormAdmin::PlayerLeft));
    form->Payload.Write(u8(7));
    return form.Get();
}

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
    answer->Token = 0x80010001;
    answer->PlayerId = 20;
    answer->ExeBuild = "2012-12-20-xx_xx";
    CMwNodRef<CNetFormConnectionAdmin> form(new CNetFormConnectionAdmin(ENetAdmin::Answer));
    form->Answer = answer;
    return form.Get();
}

} // namespace

// Packets of peers of any age
TEST(GameMessages, ArriveAsTheyWereSent)
{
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
    const auto pack = [&](CNetNod& form) {
        SNetNumbering numbering(2048);
        return CNetForm::BuildPackets(*CNetForm::Encode(form, config), &numbering, false).at(0);
    };
    const auto unpack = [&](FNetPacket packet) {
        SNetNumbering numbering(2048);
        return CNetForm::DecodePacket(packet, config, &numbering, true);
    };
    CLogCapture log;
    for (const auto& [form, expected, size] : samples) {
        SCOPED_TRACE(expected);
        const FNetPacket packet = pack(*form);
        ASSERT_EQ(packet.size(), size);
        const std::vector<u8> beginning = Hex(expected);
        EXPECT_EQ(ToHex(std::span(packet).first(beginning.size())), ToHex(beginning));
        const CMwNodRef<CNetNod> read = unpack(packet);
        ASSERT_TRUE(read);
        EXPECT_EQ(pack(*read), packet);
        for (size_t i = 0; i < packet.size(); ++i) {
            FNetPacket damaged = packet;
            damaged[i] ^= 0x10;
            EXPECT_FALSE(unpack(damaged)) << i;
        }
    }
    EXPECT_EQ(log.Text, "");
}

TEST(GameMessages, BodiesAreThoseOfAllPeers)
{
    CGameNetFormAdmin chat(CGameNetFormAdmin::Chat);
    chat.Payload.Write(u8(3), u8(255), u8(0), u8(0), false, u8(1), CFastStringInt(u"hi"));
    EXPECT_EQ(ToHex(WriteBody(chat)), ToHex(Hex("05 0F 00 03 FF 00 00 00 00 00 00 01 02 00 00 00 68 69")));

    CGameNetFormTunnel tunnel;
    tunnel.Target = CGameNetForm::kServer;
    tunnel.Sender = 3;
    tunnel.Salt = 0x11223344;
    tunnel.Data = { 'h', 'i' };
    EXPECT_EQ(
        ToHex(WriteBody(tunnel)),
        ToHex(Hex("FE 03 44 33 22 11 02 00 00 00 68 69 89 60 1A E9 35 C0 88 D4 4A D9 F8 73 53 55 16 FE 2E A7 D3 25 "
                  "E1 24 54 A1 A9 AE CB BC 05 57 5E 6E")));
}

TEST(GameMessages, OnlyWholeBodiesAreTaken)
{
    constexpr u8 kBuddy = 5, kAdmin = 6, kTunnel = 10, kSync = 11, kGame = 13;
    CGameNetFormPlaygroundSync::s_RecordSize = 13;
    const std::vector<u8> sync = Hex("E8 03 00 00 01") + std::vector<u8>(16);
    const std::vector<u8> forAll = Hex("FF FE"), id = Hex("03 00 00 00 07 00 00 00");
    const std::vector<u8> mod = Hex("03 00 00 00 53 65 61 03") + std::vector<u8>(32 + 8); // no name, no address
    const auto mods = [&](u8 count) {
        std::vector<u8> payload = { 1, 0, 0, 0, count, 0, 0, 0 };
        for (u8 i = 0; i < count; ++i) payload = payload + mod;
        const u16 size = u16(payload.size());
        return forAll + std::vector<u8>{ 14, u8(size), u8(size >> 8) } + payload;
    };
    CGameNetFormTunnel empty;
    const std::vector<u8> tunnel = WriteBody(empty);
    ASSERT_EQ(tunnel.size(), 42u);
    std::vector<u8> forged = tunnel;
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
        { "a bill that breaks off", kAdmin, Hex("06 0C 00") + std::vector<u8>(12), false },
        { "an answer to a bill", kAdmin, Hex("07 0C 00") + std::vector<u8>(12), true },
        { "a chat line of another length", kAdmin, Hex("05 0F 00 03 FF 00 00 00 00 00 00 01 03 00 00 00 68 69"),
          false },
    };
    CLogCapture log;
    for (const auto& [name, type, body, isTaken] : bodies) EXPECT_EQ(bool(ReadBody(type, body)), isTaken) << name;
    EXPECT_EQ(log.Text, "");
    CGameNetFormPlaygroundSync::s_RecordSize = 0;
}

// Whoever sends it hears of it; peers would get an empty one.
TEST(GameMessages, WhatIsTooLongIsNotSent)
{
    CGameCtnNetForm seed(CGameCtnNetForm::MapResources), map(CGameCtnNetForm::MapFile);
    seed.Payload.Bytes.resize(70'000);
    map.Payload.Bytes = Hex("03 00 00 00 07 00 00 00 68 11 01 00") + std::vector<u8>(70'000 - 8);
    map.Payload.Bytes.resize(12 + 0x11168);
    CLogCapture log;
    EXPECT_FALSE(CNetForm::Encode(seed, GameConfig()));
    EXPECT_NE(log.Text, "");
    EXPECT_TRUE(CNetForm::Encode(map, GameConfig()));
}
