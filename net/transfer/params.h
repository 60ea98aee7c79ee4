#pragma once

#include "platform/types.h"

// How file transfers between players behave.
struct SNetFileTransferParams {
    // What is allowed at all, whatever the player's settings say: to fetch files from players, to send them files, to
    // use the web addresses of files, and to send messages about files through the session.
    bool DownloadSwitch = true, UploadSwitch = true, LocatorSwitch = true, RelayEnabled = true;

    // The shortest time between two updates, in ms.
    u32 MinUpdateInterval = 30;

    // If UseFixedLimits is set, the limits below replace those that follow from the player's rates.
    bool UseFixedLimits = false;
    u32 FixedMaxDownloadRateLeft = 81920, FixedMaxDownloadChannelLeft = 80, FixedMaxUploadRateLeft = 9216,
        FixedMaxUploadChannelLeft = 9, FixedMinSizeTransfer = 200, FixedMaxSizeTransfer = 1000, FixedMaxDownloads = 10,
        FixedMaxUploads = 5;
    u16 FixedMaxChannelPerTransfer = 9;
    u32 FixedMaxSourceMessagesPerUpdate = 2, FixedMaxQueueAnswersPerUpdate = 1;

    // Bytes a second. The game keeps the reserve of a player's rate for itself. Transfers get at most half of the rest,
    // and nothing if the rate is below the threshold.
    u32 DownloadRateThreshold = 34768, DownloadRateReserve = 32768, UploadRateThreshold = 7120,
        UploadRateReserve = 5120;

    // These decide how large data messages are, how many transfers run at a time, and how many channels each of them
    // gets at most: the bandwidth that a player has left for transfers is divided by the divisor, if there is one, and
    // the result is kept between the limits Low and High.
    u32 MinSizeTransferDivisor = 30, MaxSizeTransferDivisor = 10, MinSizeTransferLow = 200, MinSizeTransferHigh = 4000,
        MaxSizeTransferLow = 500, MaxSizeTransferHigh = 64000, MaxDownloadsLow = 5, MaxDownloadsHigh = 50,
        MaxDownloadsDivisor = 5, MaxUploadsLow = 3, MaxUploadsHigh = 20, MaxUploadsDivisor = 2;
    u16 MaxChannelPerTransferLow = 1, MaxChannelPerTransferHigh = 300;

    bool CapBandwidthByRates = true;

    // Limits for one update, for all transfers together.
    u32 MaxSourceMessagesPerUpdate = 2, MaxQueueAnswersPerUpdate = 1, DownloadActivationsPerUpdate = 1,
        UploadActivationsPerUpdate = 1;

    // A transfer may become active if its place in the sorted list is below the ActivationWindow. It stays active while
    // its place is below the ActiveWindow.
    u32 DownloadActivationWindow = 50, DownloadActiveWindow = 60, UploadActivationWindow = 50, UploadActiveWindow = 60;

    // A transfer may be given up if its place in the sorted list has reached DropIndex, and its priority is
    // DropPriority or less urgent.
    u32 DownloadDropIndex = 200, DownloadDropPriority = 200, UploadDropIndex = 200, UploadDropPriority = 200;

    // What the kind of a file adds to the priority with which the file is requested.
    u8 KindPriorityAvatar = 10, KindPriorityMap = 0, KindPriorityMapMod = 40, KindPriorityMapSkin = 20,
       KindPriorityTagSkin = 15, KindPriorityVehicleSkin = 30, KindPriorityUnknown = 50;

    // Transfers open no further connections, except to the session's server, while the game's client has
    // MaxClientConnections of any kind, or is still making MaxClientConnectionsInProgress.
    u32 MaxClientConnections = 50, MaxClientConnectionsInProgress = 10;

    // How many failures it takes until something is given up.
    u32 MaxConnectionAttempts = 3, MaxRelayAttempts = 5, MaxSourceAttempts = 5, MaxUploadAttempts = 5,
        MaxMessageAttempts = 10, MaxWriteErrors = 10;

    // If set, the session's server is asked for a file last, unless the game waits for the file, or the priority of the
    // file's kind is at most SkipServerPriorityThreshold.
    bool DefaultSkipServerSource = true;
    u32 SkipServerPriorityThreshold = 10;

    // In one update, a download deals with at most this many players of whom it does not know yet whether they answer.
    u32 MaxUntestedSourcesPerUpdate = 20;

    // Writing to the disk: how often a write is tried, how many bytes are written at once, and after how many ms
    // without a write the file is closed.
    u32 MaxWriteTries = 3, WriteChunkBudget = 5000000, WriteIdleTimeout = 90000;

    // ms. A download that needs less time than this is nearly finished. Another player only takes over if that saves
    // more than this time.
    u32 NearFinishedTime = 30000;

    // Downloads from the web.
    u32 UrlRestartDelay = 30000, UrlDownloadsAhead = 2, UrlQueuePositionLimit = 2;
    float UrlTimeFactor = 1.0;

    // Uploads. A transfer gets at most one channel for each ChannelBytesPerFileSize bytes of the file, and at least
    // one.
    u32 ChannelBytesPerFileSize = 10000, MaxReadAheadBlocks = 3, MaxReadTries = 3, ReadChunkBudget = 5000000,
        ReadIdleTimeout = 90000;

    // Times in ms.
    u32 ConnectJitter = 20000, NewConnectionDelayForDownload = 300, NewConnectionDelayForUpload = 300,
        RelayDelayForDownload = 500, RelayDelayForUpload = 500, SendShortageGrace = 10000, ReceiveShortageGrace = 10000;

    // Transfers may keep this many channels beyond their limit. A channel is one byte per millisecond.
    u32 SendChannelTolerance = 1, ReceiveChannelTolerance = 2;

    // Times in ms.
    u32 PeerLifetime = 600000, PlayerPeerLifetime = 1800000, ConnectRetryDelay = 20000, IdleConnectionTimeout = 60000,
        SourceMessageInterval = 500, UploadMessageInterval = 500, SourceConnectTimeout = 120000,
        SourceRetryDelay = 30000, SourceRelayRetryDelay = 30000, RequestTimeout = 120000, RefreshTimeout = 120000,
        QueueTimeout = 300000, LocatorTimeout = 60000, TransferTimeout = 60000, KeepAliveInterval = 300000,
        SourceSettleTime = 10000, DownloadLifetime = 3600000, ActivationDelay = 10000, UploadConnectTimeout = 120000,
        UploadRetryDelay = 30000, UploadRelayRetryDelay = 30000, TransferStartTimeout = 120000, PausedTimeout = 60000,
        FinalAckTimeout = 60000, UploadValidity = 1000000, ChannelCutHold = 15000, UploadIdleDropDelay = 30000,
        UploadSettleTime = 10000;
};
inline SNetFileTransferParams g_NetTransferParams;

// Limits for this player's transfers, most of which follow from the player's rates. A channel is one byte per
// millisecond.
struct SNetTransferLimits {
    u32 MaxDownloadRateLeft = 0, MaxDownloadChannelLeft = 0; // bytes a second, channels
    u32 MaxUploadRateLeft = 0, MaxUploadChannelLeft = 0;
    u32 MinSizeTransfer = 0, MaxSizeTransfer = 0; // bytes of one data message
    u32 MaxDownloads = 0, MaxUploads = 0;         // how many transfers may hold channels at a time
    u32 MaxChannelPerTransfer = 0;
    u32 MaxSourceMessagesPerUpdate = 0, MaxQueueAnswersPerUpdate = 0;
};
SNetTransferLimits ComputeTransferLimits(u32 downloadRate, u32 uploadRate);
