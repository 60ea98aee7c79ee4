#pragma once

#include "platform/sockets.h"

class CMwNod;
struct CMwClassInfo;

// How the messages of one class are sent.
struct SNetFormType {
    const CMwClassInfo* Class;
    // Creates a message. Class tables have no function for that, because neither files nor scripts hold messages.
    CMwNod* (*Create)();
    u8 TypeNumber;           // stands for the class in packets
    bool HasChecksum;        // so that damage is noticed
    bool IsSequenced;        // has a number, so that repeated and late messages are noticed
    bool IsSplittable;       // may be split into several datagrams
    bool IsPackable = false; // whether messages of this class may be packed; otherwise packed ones are refused
};
extern const std::span<const SNetFormType> kNetBasicFormTypes; // the types that sessions themselves need

// The settings of a session. Both ends must use the same Format, and the same TypeNumber for each class.
struct SNetSessionConfig {
    bool UseUdp = true;
    // Whether messages of the class CNetFormTimed are used to compare the clocks of server and client: if they come as
    // datagrams, and if they come by TCP.
    bool StampUdpTimedForms = true, StampTcpTimedForms = true;
    bool AcceptConnections = true;
    bool TcpNoDelay = true;
    u16 TcpPort = 0, UdpPort = 0, P2PPort = 3450; // the ports of a server
    u16 ClientTcpPort = 0, ClientUdpPort = 0;
    SSockAddr BindAddress;
    u16 SequenceWindow = 2048; // a datagram that is so many numbers late is refused; 0: none is refused
    u32 MaxPacketSize = 0x200000;
    // The version of the messages' headers: version 1 has class ids, but no numbers, parts and checksums.
    u32 Format = 3;
    std::span<const SNetFormType> FormTypes = kNetBasicFormTypes;
};

// What all sessions of the program share.
struct SNetSettings {
    u32 HandshakeTimeout = 15000, DisconnectGraceTime = 5000; // ms
    // A server accepts no new connection while MaxPending others, or MaxPendingOfAddress from the same address, are
    // about to end or not admitted yet.
    u32 MaxPending = 256, MaxPendingOfAddress = 64;
    u32 MaxUdpPacketsPerPoll = 128;
    int ListenBacklog = 100;
    bool SendRateLimitEnabled = false;
    float SendGainInitial = 0.2f, SendGainStep = 0.02f, SendGainMax = 0.8f;
    // in ms: if sending uses up its share of the rate limit for so long, the share grows by SendGainStep
    u32 SendGainPeriod = 1000;
    u32 MinSendBudget = 200;        // sending waits until this many bytes may go out at once, or for 1 s
    u32 MaxUnsentBytes = 0x4000000; // if more bytes wait to be sent to a peer, its connection is closed
};
inline SNetSettings g_NetSettings;
