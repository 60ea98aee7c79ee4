#pragma once

#include "net/form/message_joiner.h"
#include "net/form/nod.h"
#include "net/form/received_numbers.h"
#include "net/form/session_config.h"

// What one connection keeps between messages: the numbers of the messages that it has sent and received, and the parts
// of messages that are not complete yet.
struct SNetMessageState {
    explicit SNetMessageState(u16 window) : Received(window) {}

    u32 SendingCounter = 0;
    u32 SplitMessagesSent = 0, SplitPartsSent = 0;
    CNetReceivedNumbers Received;
    u32 LatestReceivedSize = 0; // after unpacking, in bytes
    // The sum of the sizes that received compressed messages have after unpacking. If a message cannot be unpacked, the
    // size that it names counts all the same.
    u32 UnpackedBytes = 0;
    CNetMessageJoiner Parts;
};

using FNetPacket = std::vector<u8>;

// A message that is ready to be sent. The same one can go to many players, so that it is encoded only once.
struct SNetEncodedForm {
    const SNetFormType* Type = nullptr;
    bool IsCompressed = false;
    std::vector<u8> Body;
};

struct CNetForm {
    // Returns null if no peer could read the message. The log then says why, unless `config` does not know the class of
    // the message.
    static std::unique_ptr<SNetEncodedForm> Encode(CNetNod& form, const SNetSessionConfig& config);
    // Returns one packet, or several datagrams if the message must be split, or none if it is too long even for that.
    // Each packet begins with `headRoom` bytes that the caller may fill.
    static std::vector<FNetPacket> BuildPackets(const SNetEncodedForm& form, SNetMessageState* numbering, bool maySplit,
                                                u32 headRoom = 0);
    // Returns null unless `packet` completes a new, valid message. Writes nothing to the log. The number of a refused
    // packet does not count as received, because a valid packet with this number may still come. The caller must not
    // use `packet` afterwards.
    static CMwNodRef<CNetNod> DecodePacket(FNetPacket& packet, const SNetSessionConfig& config,
                                           SNetMessageState* numbering, bool isFromTcp);
};
