/*
 * Pins down the bytes of the packets and the rules for numbers, parts, packing and ids. Most tests
 * send a message through Build and Decode, which share kConfig, and keep one SNetMessageState for
 * the sender and one for the receiver, as two machines would. Others call the joiner, the number
 * tracker or the id cursor directly. The random tests use fixed seeds, so a failure can be
 * repeated.
 */
#include "core/archive_fields.h"
#include "core/id.h"
#include "core/log.h"
#include "net/form/codec.h"
#include "net/form/connection_admin.h"
#include "net/form/sessions.h"
#include "net/form/timed.h"
#include "tests/fixtures.h"
#include "tests/net_message.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <numeric>
#include <random>

namespace {

const SNetSessionConfig kConfig = TestMessageConfig();

// Returns no packets both if Encode refuses the message and if it is too long to be split.
std::vector<FNetPacket> Build(CNetNod& form, SNetMessageState& numbering, u32 headRoom = 0)
{
    const auto encoded = CNetForm::Encode(form, kConfig);
    return encoded ? CNetForm::BuildPackets(*encoded, &numbering, true, headRoom) : std::vector<FNetPacket>();
}

// Takes a copy, because DecodePacket overwrites the checksum and may move the bytes away, while
// the tests use many packets again.
CMwNodRef<CNetNod> Decode(FNetPacket packet, SNetMessageState& numbering, bool isFromTcp = false)
{
    return CNetForm::DecodePacket(packet, kConfig, &numbering, isFromTcp);
}

// Messages with their packets. The bytes must never change, because older and newer peers send and expect the same
// ones.
struct SSample {
    const char* Name;
    CMwNodRef<CNetNod> Form;
    const char* Packet;
};
std::vector<SSample> Samples()
{
    auto* const ping = new CNetFormPing;
    ping->OriginTime = 1000;
    ping->OriginValue = 2000;
    auto* const query = new CNetFormQuerrySessions;
    query->GameID = "DrovaSphere";
    query->GameVersion = "3.3.0";
    query->QueryTime = 1000;
    auto* const call = new CNetFormRpcCall;
    call->CallId = 5;
    call->Text = "<a/>";
    call->IsRequest = true;
    // In the ping, 80 is the flags, 02 the type, 00 00 the number and 31 44 97 14 the checksum;
    // then come the fields, with 1000 as E8 03 and 2000 as D0 07, lowest byte first. The admin
    // message has no number, and the query has neither number nor checksum.
    return {
        { "ping", ping, "80 02 00 00 31 44 97 14 E8 03 00 00 00 00 00 00 00 00 00 00 D0 07 00 00 00" },
        { "connected", new CNetFormConnectionAdmin(ENetAdmin::Connected), "80 03 AB CE 78 69 09 00 00 00 07" },
        { "query", query, "80 00 0B 44 72 6F 76 61 53 70 68 65 72 65 05 33 2E 33 2E 30 E8 03 00 00 00 00" },
        { "remote call", call, "80 08 00 00 80 F8 15 D5 05 00 00 00 04 00 00 00 3C 61 2F 3E 01" },
        { "transfer completed", new CNetTestMessage(Hex("06 88 13 00 00 44 33 22 11 88 77 66 55 01 02 07 00")),
          "80 04 00 00 1B 9B 20 7A 06 88 13 00 00 44 33 22 11 88 77 66 55 01 02 07 00" },
    };
}

} // namespace

TEST(NetCodec, PacketsMatchTheFixedWireFormat)
{
    for (const SSample& sample : Samples()) {
        SCOPED_TRACE(sample.Name);
        SNetMessageState sender(2048), receiver(2048);
        const std::vector<FNetPacket> packets = Build(*sample.Form, sender);
        ASSERT_EQ(packets.size(), 1u);
        EXPECT_EQ(ToHex(packets[0]), ToHex(Hex(sample.Packet)));
        const CMwNodRef<CNetNod> read = Decode(packets[0], receiver);
        ASSERT_TRUE(read);
        // A fresh state is needed because the counter of `sender` has moved on to 1, which would
        // change the number in the packet.
        SNetMessageState again(2048);
        EXPECT_EQ(Build(*read, again), packets);
    }
    CNetFormConnectionAdmin test(ENetAdmin::UdpTest);
    test.ConnectionId = 0x80010001;
    SNetMessageState numbering(2048);
    const FNetPacket packet = Build(test, numbering).at(0);
    // 6 bytes of header, without a number, and 1392 bytes of body.
    EXPECT_EQ(packet.size(), 1398u);
    EXPECT_EQ(ToHex(std::span(packet).first(18)), ToHex(Hex("80 03 B3 7B 9F 54 09 00 00 00 02 01 00 01 80 00 01 02")));
    EXPECT_TRUE(Decode(packet, numbering));
}

TEST(NetCodec, DamagedPacketsAreRefusedAndLeaveNoState)
{
    const CLogCapture log;
    for (const SSample& sample : Samples()) {
        const FNetPacket packet = Hex(sample.Packet);
        // The second byte is the type, and 0 is the query, the one sample without a checksum. A
        // changed letter in its text can still be read as a valid query, so only its shortened
        // packets must fail.
        const bool hasChecksum = packet[1] != 0;
        SNetMessageState numbering(2048);
        for (size_t i = 0; i < packet.size(); ++i) {
            SCOPED_TRACE(sample.Name + (" " + std::to_string(i)));
            FNetPacket damaged = packet;
            // In the first byte this turns 80 into 90, which breaks the mark; elsewhere the type
            // is unknown or the checksum no longer fits.
            damaged[i] ^= 0x10;
            if (hasChecksum) EXPECT_FALSE(Decode(damaged, numbering));
            EXPECT_FALSE(Decode(FNetPacket(packet.begin(), packet.begin() + ptrdiff_t(i)), numbering));
        }
        // A refused packet must not be recorded, or the intact one with the same number would be
        // taken for a repeat below.
        EXPECT_EQ(numbering.Received.Expected, 0u);
        EXPECT_TRUE(Decode(packet, numbering)) << "the damaged ones left something behind";
    }
    EXPECT_EQ(log.Text, "");
}

TEST(NetCodec, LongMessagesTravelInParts)
{
    // One byte more than fits into a single packet.
    std::vector<u8> body(1393);
    std::iota(body.begin(), body.end(), u8(0));
    SNetMessageState sender(2048);
    // Makes the number visible in the headers below, as 07 00.
    sender.SendingCounter = 7;
    CNetTestMessage longer(body);
    const std::vector<FNetPacket> parts = Build(longer, sender);
    ASSERT_EQ(parts.size(), 2u);
    // The first part is full, with 11 + 1389 bytes. The second has the remaining 4 bytes, so 11 +
    // 4 = 15.
    EXPECT_EQ(parts[0].size(), 1400u);
    EXPECT_EQ(parts[1].size(), 15u);
    EXPECT_EQ(ToHex(std::span(parts[0]).first(5)), ToHex(Hex("82 04 07 00 00")));
    EXPECT_EQ(ToHex(std::span(parts[1]).first(5)), ToHex(Hex("86 04 07 00 01")));
    body.pop_back();
    CNetTestMessage shorter(body);
    EXPECT_EQ(Build(shorter, sender).size(), 1u);
    // Would need 256 parts, one more than the limit.
    CNetTestMessage longest(std::vector<u8>(255 * 1389 + 1));
    EXPECT_TRUE(Build(longest, sender).empty());
}

TEST(NetCodec, PartsAreJoinedInAnyOrder)
{
    std::mt19937 random(1);
    SNetMessageState sender(2048), receiver(2048);
    std::vector<std::vector<u8>> bodies(20);
    std::vector<FNetPacket> packets;
    for (std::vector<u8>& body : bodies) {
        // Up to 9000 bytes, so a message has between one and seven parts.
        body.resize(1 + random() % 9000);
        std::ranges::generate(body, random);
        CNetTestMessage message(body);
        // Adds each packet twice, so that repeats are tested along with the disorder.
        for (FNetPacket& packet : Build(message, sender)) packets.insert(packets.end(), 2, packet);
    }
    std::ranges::shuffle(packets, random);
    std::vector<std::vector<u8>> arrived;
    for (const FNetPacket& packet : packets)
        if (const CMwNodRef<CNetNod> form = Decode(packet, receiver))
            arrived.push_back(static_cast<CNetTestMessage&>(*form).Bytes);
    // Messages are complete in a random order, so both lists are sorted before they are compared.
    // A message that was delivered twice would make them differ.
    std::ranges::sort(arrived);
    std::ranges::sort(bodies);
    EXPECT_EQ(arrived, bodies);
    // Late numbers must be taken off the count of losses again; here all 20 arrive in the end.
    EXPECT_EQ(receiver.Received.Lost, 0u);
}

TEST(NetCodec, DropsPartsOfTheOldestMessagesAboveALimit)
{
    // The numbers wrap on the way: the last one is 65000 + 3999 - 65536 = 3463. The oldest message
    // thus has a higher number than the newest, and age cannot be judged by plain comparison.
    constexpr u16 kFirst = 65000, kCount = 4000;
    const std::vector<u8> part(1389);
    std::vector<u8> message;
    CNetMessageJoiner parts;
    for (u16 i = 0; i < kCount; ++i)
        ASSERT_EQ(parts.Add(u16(kFirst + i), 0, false, part, &message), CNetMessageJoiner::Kept);
    // The second part would complete the message if its first part were still there. Kept shows
    // that the first part was dropped.
    EXPECT_EQ(parts.Add(kFirst, 1, true, part, &message), CNetMessageJoiner::Kept);
    EXPECT_EQ(parts.Add(u16(kFirst + kCount - 1), 1, true, part, &message), CNetMessageJoiner::Complete);
    EXPECT_EQ(message.size(), 2 * part.size());
}

TEST(NetCodec, CompressedMessagesKeepTheirBytes)
{
    SNetMessageState sender(2048), receiver(2048);
    CNetFormConnectionAdmin form(ENetAdmin::ServerDetails);
    form.QueryTime = 42;
    // Equal bytes pack very well, so the message fits into one packet although its type cannot be
    // split.
    form.ServerRecord.assign(60000, 7);
    const FNetPacket packet = Build(form, sender).at(0);
    EXPECT_LT(packet.size(), 1000u);
    const CMwNodRef<CNetNod> read = Decode(packet, receiver);
    ASSERT_TRUE(read);
    EXPECT_EQ(static_cast<CNetFormConnectionAdmin&>(*read).ServerRecord, form.ServerRecord);
}

// A compressed message is refused if no program compresses messages of its kind, because a few bytes from a stranger
// could unpack to a great many.
TEST(NetCodec, UnpacksOnlyMessageKindsThatPeersCompress)
{
    CNetFormConnectionAdmin form(ENetAdmin::ServerDetails);
    form.ServerRecord.assign(60000, 7);
    SNetMessageState sender(2048), receiver(2048);
    FNetPacket packet = Build(form, sender).at(0);
    const FNetPacket fromStranger = packet;
    packet.erase(packet.begin() + 2, packet.begin() + 6); // removes the checksum
    // This type has neither checksum nor number, so the changed packet is well formed up to the
    // test whether its type may be packed.
    packet[1] = 0;                                        // the TypeNumber of CNetFormQuerrySessions
    EXPECT_FALSE(Decode(packet, receiver));
    // Still zero, which shows that the packet was refused before its size was counted or anything
    // was unpacked.
    EXPECT_EQ(receiver.UnpackedBytes, 0u);
    // The null state marks a sender without a connection, from whom packed messages are refused
    // even if their type allows packing.
    EXPECT_FALSE(CNetForm::DecodePacket(packet = fromStranger, kConfig, nullptr, false));
    EXPECT_TRUE(Decode(fromStranger, receiver));
    // More than the record alone, because the other fields of the message count too.
    EXPECT_GT(receiver.UnpackedBytes, 60000u);
}

TEST(NetCodec, RefusesToSendMessagesThatPeersWouldReject)
{
    CLogCapture log;
    CNetFormRpcCall call;
    call.Text.assign(CNetFormRpcCall::kMaxText + 1, 'a');
    EXPECT_FALSE(CNetForm::Encode(call, kConfig));
    EXPECT_EQ(log.Text, "[Net] Message refused: too long (CNetFormRpcCall)\n");
    CNetFormQuerrySessions query;
    query.GameID = "abc";
    EXPECT_FALSE(CNetForm::Encode(query, kConfig));
}

TEST(NetNumbers, RefusesRepeatedAndFarAwayNumbers)
{
    CNetReceivedNumbers numbers(64);
    // The first number, 10, counts 0 to 9 as lost. The late 9 is accepted and takes one off. 16397
    // is 16384 ahead of the expected 13 and is refused. 80 skips 13 to 79, which are 67 numbers,
    // so the losses rise from 9 to 76.
    const struct {
        u16 Number;
        bool IsAccepted;
        u32 Expected, Lost;
    } cases[] = {
        { 10, true, 11, 10 }, { 11, true, 12, 10 },    { 12, true, 13, 10 }, { 11, false, 13, 10 },
        { 9, true, 13, 9 },   { 16397, false, 13, 9 }, { 80, true, 81, 76 },
    };
    for (const auto& [number, isAccepted, expected, lost] : cases) {
        SCOPED_TRACE(number);
        EXPECT_EQ(numbers.Accepts(number), isAccepted);
        // Accepts leaves the decision to the caller, and Record then counts the number. Refused
        // ones are not recorded, so the totals must stay as they were.
        if (isAccepted) numbers.Record(number);
        EXPECT_EQ(numbers.Expected, expected);
        EXPECT_EQ(numbers.Lost, lost);
    }
}

// Sends numbers that run three times from 0 to 65535, with losses, repeats and disorder. In each of the three rounds, a
// number must be accepted when it first comes, and refused when it comes again.
TEST(NetNumbers, AcceptsEachNumberOnceUntilTheyWrapAround)
{
    constexpr u32 kWindow = 64, kCount = 3 * 65536;
    std::mt19937 random(1);
    CNetReceivedNumbers numbers(kWindow);
    // Indexed by the full count and not by the 16-bit number, so that the three rounds stay apart.
    // The extra room is for `sent`, which can be up to 39 ahead of `i`.
    std::vector<bool> hasCome(kCount + 64);
    u32 next = 0;
    for (u32 i = 0; i < kCount; ++i) {
        // Numbers come at most 39 late, which is less than the window of 64, so lateness alone
        // must not cause a refusal.
        const u32 sent = i + random() % 40; // in disorder; some numbers are never sent
        if (sent % 65536 == 65535) continue;
        EXPECT_EQ(numbers.Accepts(u16(sent)), !hasCome[sent]) << sent;
        if (hasCome[sent]) continue;
        hasCome[sent] = true;
        numbers.Record(u16(sent));
        next = std::max(next, sent + 1);
        ASSERT_EQ(numbers.Expected, next % 65536);
    }
}

TEST(NetNumbers, AcceptsLatePacketsFromTcp)
{
    SNetMessageState sender(64), receiver(64);
    CNetFormPing ping;
    // Has number 0 and is held back while 1 to 10000 arrive, which leaves it far outside the
    // window of 64.
    const FNetPacket heldUp = Build(ping, sender).at(0);
    for (int i = 0; i < 10000; ++i) ASSERT_TRUE(Decode(Build(ping, sender).at(0), receiver));
    EXPECT_FALSE(Decode(heldUp, receiver));
    // The same packet counts when it comes from TCP. It fills the only gap, so no loss remains,
    // and the expected number does not go back.
    EXPECT_TRUE(Decode(heldUp, receiver, true));
    EXPECT_EQ(receiver.Received.Expected, 10001u);
    EXPECT_EQ(receiver.Received.Lost, 0u);
}

TEST(NetCursor, WritesIdsInFullAndLimitsNewNames)
{
    // The first byte tells the kind of id: 00 for none, 01 and 02 for the two kinds of name, 03
    // for a number. A name follows with its length in four bytes and its letters.
    const struct {
        CMwId Id;
        const char* Bytes;
    } cases[] = {
        { CMwId(), "00" },
        { CMwId("Sea"), "01 03 00 00 00 53 65 61" },
        { CMwId::FromUniqueName("Sea"), "02 03 00 00 00 53 65 61" },
        { CMwId::FromNumber(5), "03 05 00 00 00" },
    };
    for (const auto& [id, bytes] : cases) {
        SCOPED_TRACE(bytes);
        CClassicBufferMemory written, stored(Hex(bytes));
        CClassicArchive writer(written, CClassicArchive::Writes), reader(stored, CClassicArchive::Reads);
        // `read` starts with another id, so that a cursor that stores nothing is noticed, even in
        // the case of the empty id.
        CMwId copy = id, read("other");
        SNetFormCursor(writer).DoMwId(&copy);
        SNetFormCursor(reader).DoMwId(&read);
        EXPECT_EQ(ToHex(written.Bytes), ToHex(Hex(bytes)));
        EXPECT_EQ(read, id);
    }

    // Names from messages stay in memory for good, so other machines may only add a limited amount.
    CFastString name(1000, 'x');
    const auto isTaken = [&] {
        CClassicBufferMemory buffer;
        CClassicArchive writer(buffer, CClassicArchive::Writes);
        // Writes the bytes of a name by hand, in the form with 01 from above, so that the name
        // does not become an id before the reader sees it.
        DoFields(writer, u8(1), name);
        buffer.SetPosition(0);
        CClassicArchive reader(buffer, CClassicArchive::Reads);
        CMwId read;
        SNetFormCursor(reader).DoMwId(&read);
        return read.IsAssigned();
    };
    u32 count = 0;
    for (; count < 20000; ++count) {
        // The number has five digits from 10000 to 29999, so each name is new while its length
        // stays 1000.
        name.replace(0, 5, std::to_string(10000 + count));
        if (!isTaken()) break;
    }
    EXPECT_GT(count, 1000u);
    EXPECT_LT(count, 20000u);
    // This name is known from the cases above, so it takes no new memory and must be accepted even
    // when the limit is reached.
    name = "Sea";
    EXPECT_TRUE(isTaken());
}
