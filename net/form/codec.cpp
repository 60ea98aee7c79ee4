/*
 * Turns messages into packets and back. Encode writes the fields of a message into a body, packed
 * if the message asks for it, and BuildPackets puts headers around that body, in several parts if
 * need be. DecodePacket goes the other way: it checks the header, joins the parts, unpacks, and
 * only then creates the message. Format 1 names the class by an id in front of the fields, format
 * 3 by a one-byte number in the header. SNetMessageState carries numbers and incomplete messages
 * from call to call, so each connection needs its own.
 */
#include "net/form/codec.h"

#include "core/log.h"
#include "net/form/connection_admin.h"
#include "net/form/sessions.h"
#include "net/form/timed.h"
#include "system/crypto/digest.h"

#include <algorithm>
#include <cstring>

#include <lzo/lzo1x.h>

static constexpr SNetFormType kBasicTypes[] = {
    // class, function that creates a message, number; whether messages have a checksum, are sequenced, may be split,
    // may be packed
    { &CNetFormQuerrySessions::ClassInfo, MwNew<CNetFormQuerrySessions>, 0, false, false, false },
    { &CNetFormEnumSessions::ClassInfo, MwNew<CNetFormEnumSessions>, 1, false, false, false },
    { &CNetFormPing::ClassInfo, MwNew<CNetFormPing>, 2, true, true, false },
    { &CNetFormConnectionAdmin::ClassInfo, MwNew<CNetFormConnectionAdmin>, 3, true, false, false, true },
    { &CNetFormRpcCall::ClassInfo, MwNew<CNetFormRpcCall>, 8, true, true, false },
};
constinit const std::span<const SNetFormType> kNetBasicFormTypes = kBasicTypes;

namespace {

// The flags in the first byte of a packet of format 3. The high four bits must equal kMark. The
// first part of a split message has 0x82, and its last part 0x86.
constexpr u8 kMark = 0x80, kCompressed = 1, kSplit = 2, kLast = 4;
// A whole message has up to 8 bytes of header: flags, type, number (2) and checksum (4). A part
// adds its index (1) and its size (2), which makes 11. So 8 + 1392 and 11 + 1389 both give packets
// of at most 1400 bytes. The index is a single byte, which limits the number of parts.
constexpr u32 kMaxHeader = 8, kMaxPartHeader = 11, kMaxWhole = 1392, kPartSize = 1389, kMaxParts = 255;
// the first bytes of each packet of format 1; plus 1 if the packet is compressed
constexpr u32 kPlainHeader = 0x00010000;

// Returns a checksum, which finds damage. It does not protect against forgery, because the key is no secret.
u32 ComputeCheck(std::span<const u8> packet)
{
    constexpr std::string_view kKey = "DrovaSphere.Net1";
    // The span has a fixed length, so kKey must keep at least 16 characters, or the digest would
    // read past its end.
    const std::span<const u8, 16> key(reinterpret_cast<const u8*>(kKey.data()), 16);
    const SMd5 digest = HmacMd5(key, { reinterpret_cast<const char*>(packet.data()), packet.size() });
    u32 words[4];
    std::memcpy(words, digest.data(), sizeof words);
    // Folds the 16 bytes of the digest into the 4 that the header has room for.
    return words[0] ^ words[1] ^ words[2] ^ words[3];
}

// Copies the value in the byte order of the machine. Packets have the lowest byte first, so this
// needs a little-endian machine.
template <class T> void Append(FNetPacket& packet, T value)
{
    const u8* const bytes = reinterpret_cast<const u8*>(&value);
    packet.insert(packet.end(), bytes, bytes + sizeof value);
}

// Takes values from the front of a packet. If too few bytes are left, Take returns 0 and clears IsWhole.
struct SReader {
    std::span<const u8> Rest;
    bool IsWhole = true;

    template <class T> T Take()
    {
        T value = 0;
        // Nothing sets IsWhole back to true, so one look at it after several calls of Take covers
        // them all.
        if (Rest.size() < sizeof value) return IsWhole = false, T(0);
        std::memcpy(&value, Rest.data(), sizeof value);
        Rest = Rest.subspan(sizeof value);
        return value;
    }
};

bool Unpack(std::span<const u8> data, u32 size, std::vector<u8>* out)
{
    // Checked before the resize, so that a short packet cannot demand a huge buffer: 10 bytes may
    // claim at most 2550. The product is computed in 64 bits so that it cannot overflow.
    if (size > 255 * u64(data.size())) return false; // a packed byte can unpack to 255 bytes at most
    out->resize(size);
    lzo_uint length = size;
    // The length is compared too, because data that unpacks to fewer bytes than announced would
    // leave zeros at the end of `out`.
    return lzo1x_decompress_safe(data.data(), data.size(), out->data(), &length, nullptr) == LZO_E_OK && length == size;
}

// Creates an empty message and lets it read its own fields. Fields that run past the end of the
// body throw, which gives null here.
CMwNodRef<CNetNod> Read(const SNetFormType& type, CClassicBufferMemory& body)
{
    const CMwNodRef<CNetNod> form(static_cast<CNetNod*>(type.Create()));
    CClassicArchive archive(body, CClassicArchive::Reads);
    try {
        form->Archive(archive);
    } catch (const CClassicBufferException&) {
        return {};
    }
    return form;
}

// Decodes format 1, which has no number, checksum or parts, so `numbering` only serves to count
// unpacked bytes. A packet too short for the header yields 0 there, which matches neither kind and
// is refused.
CMwNodRef<CNetNod> DecodePlain(const FNetPacket& packet, const SNetSessionConfig& config, SNetMessageState* numbering)
{
    SReader reader{ packet };
    const u32 header = reader.Take<u32>();
    std::vector<u8> unpacked;
    if (header == (kPlainHeader | kCompressed)) {
        const u32 size = reader.Take<u32>(), packedSize = reader.Take<u32>();
        if (!numbering || size > config.MaxPacketSize || packedSize > reader.Rest.size()) return {};
        numbering->UnpackedBytes += size;
        if (!Unpack(reader.Rest.first(packedSize), size, &unpacked)) return {};
        // `unpacked` is declared outside this block because Rest points into it from here on.
        reader.Rest = unpacked;
    } else if (header != kPlainHeader)
        return {};
    // Read only now, because Encode packs the class id together with the fields.
    const u32 classId = reader.Take<u32>();
    const auto type =
        std::ranges::find(config.FormTypes, classId, [](const SNetFormType& known) { return known.Class->ClassId; });
    if (type == config.FormTypes.end()) return {};
    CClassicBufferMemory body(std::vector<u8>(reader.Rest.begin(), reader.Rest.end()));
    return Read(*type, body);
}

} // namespace

std::unique_ptr<SNetEncodedForm> CNetForm::Encode(CNetNod& form, const SNetSessionConfig& config)
{
    auto encoded = std::make_unique<SNetEncodedForm>();
    CClassicBufferMemory body;
    if (config.Format == 1) {
        u32 classId = form.GetClassId();
        body.Write(&classId, sizeof classId);
    } else {
        const auto type = std::ranges::find(config.FormTypes, &form.GetClassInfo(), &SNetFormType::Class);
        if (config.Format != 3 || type == config.FormTypes.end()) return nullptr;
        encoded->Type = &*type;
    }
    CClassicArchive archive(body, CClassicArchive::Writes);
    try {
        form.Archive(archive);
    } catch (const CClassicBufferException& error) {
        Log("[Net] " + ToUtf8(error.Text) + " (" + form.GetClassInfo().Name + ")");
        return nullptr;
    }
    // Measured before packing, because the receiver compares the unpacked size with the same
    // limit.
    if (body.GetSize() + kMaxHeader > config.MaxPacketSize) {
        Log("[Net] Message refused: too long (" + CFastString(form.GetClassInfo().Name) + ")");
        return nullptr;
    }
    encoded->IsCompressed = form.IsCompressed();
    if (encoded->IsCompressed && encoded->Type && !encoded->Type->IsPackable) {
        Log("[Net] Message refused: its type is never packed (" + CFastString(form.GetClassInfo().Name) + ")");
        return nullptr;
    }
    // The move empties `body`, so its size had to be checked earlier.
    encoded->Body = encoded->IsCompressed ? CompressLzoBlock(body.Bytes) : std::move(body.Bytes);
    // Format 3 leaves out the packed size, because the length of the message tells it.
    if (encoded->IsCompressed && encoded->Type)
        encoded->Body.erase(encoded->Body.begin() + 4, encoded->Body.begin() + 8);
    return encoded;
}

std::vector<FNetPacket> CNetForm::BuildPackets(const SNetEncodedForm& form, SNetMessageState* numbering, bool maySplit,
                                               u32 headRoom)
{
    const std::span<const u8> body = form.Body;
    const SNetFormType* const type = form.Type;
    std::vector<FNetPacket> packets(1);
    const auto begin = [&](FNetPacket& packet, size_t size) {
        packet.reserve(headRoom + kMaxPartHeader + size);
        packet.resize(headRoom);
    };
    // Encode leaves Type null for format 1, whose messages always go out as one packet.
    if (!type) {
        begin(packets[0], body.size());
        Append(packets[0], kPlainHeader | u32(form.IsCompressed));
        packets[0].insert(packets[0].end(), body.begin(), body.end());
        return packets;
    }
    // Only sequenced messages can be split, because the receiver finds the parts that belong
    // together by their number.
    const bool isSplit = maySplit && numbering && type->IsSequenced && type->IsSplittable && body.size() > kMaxWhole;
    if (isSplit) {
        // Rounds up: 1393 bytes give 1392 / 1389 + 1 = 2 parts. A message that needs too many
        // parts returns before any counter changes, so it uses up no number.
        const size_t count = (body.size() - 1) / kPartSize + 1;
        if (count > kMaxParts) return {};
        packets.resize(count);
        ++numbering->SplitMessagesSent;
        numbering->SplitPartsSent += u32(count);
    }
    // Taken once before the loop, so that all parts share it. The counter wraps from 65535 to 0.
    u16 number = 0;
    if (type->IsSequenced && numbering) {
        number = u16(numbering->SendingCounter);
        numbering->SendingCounter = u16(number + 1);
    }
    for (size_t i = 0; i < packets.size(); ++i) {
        const std::span<const u8> part =
            isSplit ? body.subspan(i * kPartSize, std::min<size_t>(kPartSize, body.size() - i * kPartSize)) : body;
        FNetPacket& packet = packets[i];
        begin(packet, part.size());
        const bool isLast = isSplit && i + 1 == packets.size();
        packet.push_back(
            u8(kMark | (form.IsCompressed ? kCompressed : 0) | (isSplit ? kSplit : 0) | (isLast ? kLast : 0)));
        packet.push_back(type->TypeNumber);
        if (type->IsSequenced) Append(packet, number);
        if (isSplit) packet.push_back(u8(i));
        const size_t checkAt = packet.size();
        // Holds the place of the checksum, which is computed with zeros here once the rest of the
        // packet is complete. DecodePacket puts the zeros back before it compares.
        if (type->HasChecksum) Append(packet, u32(0));
        if (isSplit) Append(packet, u16(part.size()));
        packet.insert(packet.end(), part.begin(), part.end());
        if (!type->HasChecksum) continue;
        // Leaves out the head room, which the caller may still fill and which does not belong to
        // the message.
        const u32 check = ComputeCheck(std::span(packet).subspan(headRoom));
        std::memcpy(packet.data() + checkAt, &check, sizeof check);
    }
    return packets;
}

CMwNodRef<CNetNod> CNetForm::DecodePacket(FNetPacket& packet, const SNetSessionConfig& config,
                                          SNetMessageState* numbering, bool isFromTcp)
{
    if (config.Format == 1) return DecodePlain(packet, config, numbering);
    SReader reader{ packet };
    const u8 flags = reader.Take<u8>(), typeNumber = reader.Take<u8>();
    const auto type = std::ranges::find(config.FormTypes, typeNumber, &SNetFormType::TypeNumber);
    if (config.Format != 3 || (flags & 0xF0) != kMark || type == config.FormTypes.end()) return {};
    const bool isSplit = flags & kSplit, isPacked = flags & kCompressed;
    // Senders without a connection have no `numbering`. Their messages may be neither sequenced, nor split, nor packed.
    if ((type->IsSequenced || isSplit || isPacked) && !numbering) return {};
    if (isPacked && !type->IsPackable) return {};
    const u16 number = type->IsSequenced ? reader.Take<u16>() : 0;
    const u8 partIndex = isSplit ? reader.Take<u8>() : 0;
    if (type->HasChecksum) {
        // Found before Take moves on. In a sequenced packet of 25 bytes, 21 are left after flags,
        // type and number, so the checksum is at offset 4.
        u8* const place = packet.data() + (packet.size() - reader.Rest.size());
        const u32 check = reader.Take<u32>();
        if (!reader.IsWhole) return {};
        std::memset(place, 0, sizeof check);
        if (ComputeCheck(packet) != check) return {};
    }
    // Packets from TCP skip the test of the number, since they may arrive long after newer
    // datagrams. Accepts only asks; the number is recorded at the end, so the other parts of a
    // split message still pass.
    if (!reader.IsWhole || (type->IsSequenced && !isFromTcp && !numbering->Received.Accepts(number))) return {};

    std::vector<u8> joined, unpacked;
    if (isSplit) {
        const u16 size = reader.Take<u16>();
        if (!reader.IsWhole || size > reader.Rest.size() || !type->IsSplittable) return {};
        const bool isLast = flags & kLast;
        if (numbering->Parts.Add(number, partIndex, isLast, reader.Rest.first(size), &joined) !=
            CNetMessageJoiner::Complete)
            return {};
        reader.Rest = joined;
    }
    // Unpacks after joining, because the sender packs the whole body before it cuts it into parts.
    if (isPacked) {
        const u32 size = reader.Take<u32>();
        if (size > config.MaxPacketSize) return {};
        numbering->UnpackedBytes += size;
        if (!Unpack(reader.Rest, size, &unpacked)) return {};
        reader.Rest = unpacked;
    }
    std::vector<u8>& source = isPacked ? unpacked : isSplit ? joined : packet;
    CClassicBufferMemory body(std::move(source));
    // Skips the header if the body is the packet itself: with 25 bytes and 17 left to read,
    // reading starts at 8. Joined or unpacked bytes have no header, so there it starts at 0.
    body.SetPosition(body.GetSize() - u32(reader.Rest.size()));
    const CMwNodRef<CNetNod> form = Read(*type, body);
    if (form && numbering) numbering->LatestReceivedSize = body.GetSize();
    if (!form || !type->IsSequenced) return form;
    // Reached only when the message could be read, so a damaged one does not block a later valid
    // packet with the same number.
    numbering->Received.Record(number);
    if (config.SequenceWindow != 0)
        numbering->Parts.DropBefore(u16(numbering->Received.Expected - config.SequenceWindow));
    return form;
}
