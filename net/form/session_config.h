#pragma once

#include "platform/sockets.h"

class CMwNod;
struct CMwClassInfo;

// How the messages of a class travel.
struct SNetFormType {
    const CMwClassInfo* Class;
    CMwNod* (*Create)();   // here alone: neither files nor scripts hold messages
    u8 TypeNumber;         // stands for the class in packets
    bool IsSigned;         // damage is noticed
    bool IsSequenced;      // numbered: repeats and stragglers are noticed
    bool IsSplittable;     // into several datagrams
    bool IsPacked = false; // some of its messages; else none is unpacked, whoever sends it
};
extern const std::span<const SNetFormType> kNetFormTypes; // of the sessions' own messages

// How the two ends of a session talk. Both need the same.
struct SNetSessionConfig {
    bool UseUdp = true;
    bool StampUdpTimedForms = true, StampTcpTimedForms = true; // clocks are compared by what comes that way
    bool AcceptConnections = true;
    bool TcpNoDelay = true;
    u16 TcpPort = 0, UdpPort = 0, P2PPort = 3450; // of the server
    u16 ClientTcpPort = 0, ClientUdpPort = 0;
    SSockAddr BindAddress;
    u16 SequenceWindow = 2048; // 0: no number is refused
    u32 MaxPacketSize = 0x200000;
    u32 Format = 3; // 1: classes by their ids, without numbers, parts and checks
    std::span<const SNetFormType> FormTypes = kNetFormTypes;
};

// What all sessions of the program share.
struct SNetSettings {
    u32 HandshakeTimeout = 15000, DisconnectGraceTime = 5000; // ms
    u32 MaxPending = 256, MaxPendingOfAddress = 64;           // connections that nobody has admitted, or that end
    u32 MaxUdpPacketsPerPoll = 128;
    int ListenBacklog = 100;
    bool SendRateLimitEnabled = false;
    float SendGainInitial = 0.2f, SendGainStep = 0.02f, SendGainMax = 0.8f;
    u32 SendGainPeriod = 1000;      // ms
    u32 MinSendBudget = 200;        // bytes
    u32 MaxUnsentBytes = 0x4000000; // a peer that takes in nothing is given up
};
inline SNetSettings NetSettings;
