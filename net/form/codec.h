#pragma once

#include "net/form/nod.h"
#include "net/form/parts.h"
#include "net/form/received_numbers.h"
#include "net/form/session_config.h"

// What a connection remembers of the messages before.
struct SNetNumbering {
    explicit SNetNumbering(u16 window) : Received(window) {}

    u32 SendingCounter = 0;
    u32 SplitMessagesSent = 0, SplitPartsSent = 0;
    CNetReceivedNumbers Received;
    u32 LatestSize = 0;    // of the latest message, unpacked
    u32 UnpackedBytes = 0; // of all packets, good or not
    CNetParts Parts;
};

using FNetPacket = std::vector<u8>;

// A message made ready once, however many players it goes to.
struct SNetEncodedForm {
    const SNetFormType* Type = nullptr;
    bool IsCompressed = false;
    std::vector<u8> Body;
};

struct CNetForm {
    // Null when no peer could read it; then the log says why.
    static std::unique_ptr<SNetEncodedForm> Encode(CNetNod& form, const SNetSessionConfig& config);
    // One packet, or as many datagrams as it takes. Each begins behind that many bytes for the caller.
    static std::vector<FNetPacket> BuildPackets(const SNetEncodedForm& form, SNetNumbering* numbering, bool maySplit,
                                                u32 headRoom = 0);
    // Null for whatever is not a whole new message. Nothing is written to the log, and nothing is remembered of a
    // packet that is refused. The packet's bytes are used up.
    static CMwNodRef<CNetNod> DecodePacket(FNetPacket& packet, const SNetSessionConfig& config,
                                           SNetNumbering* numbering, bool isFromTcp);
};
