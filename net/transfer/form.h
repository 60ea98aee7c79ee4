#pragma once

#include "net/form/nod.h"
#include "net/form/session_config.h"
#include "system/crypto/digest.h"

// The messages between a player who fetches a file and one who has it.
class CNetFileTransferForm : public CNetNod {
    MW_CLASS(CNetFileTransferForm, CNetNod)

    enum EKind : u8 {
        NoKind,
        Request,       // asks for a file, again and again while it is queued
        Answer,        // tells that the file is queued, or refused
        TransferStart, // offers channels
        // Answers TransferStart, and now and then Data. The receiver accepts channels, which are shares of bandwidth,
        // and says where in the file the data shall begin. Or it accepts no channels, and the transfer does not go on.
        SourceAnswer,
        Data,
        Completion,
        Locator, // tells the web address of the file
    };
    enum EReason : u8 {
        UnknownKey, // also the value of messages without a reason
        UnknownDownload,
        UnknownSource,
        UnknownUpload,
        UploadsDisabled,
        UnknownPack,
        Unreachable,
        NotNow,
        OnlyUrlAccepted,
    };
    static constexpr u8 kNoPlayer = 255;

    explicit CNetFileTransferForm(EKind kind = NoKind) : Kind(kind) {}
    void ArchiveFields(SNetFormCursor& fields) override;
    bool IsReliable() const override { return true; }
    u32 GetSendPriority() const override { return Kind == Data ? 32 : 0; } // other messages must not wait for data
    u32 EstimateSize() const;

    EKind Kind;
    u8 Version = 7;
    u32 SenderKey = 0, DestKey = 0;
    u32 TimeStamp = 0;
    u16 IdUpload = 0, IdDownload = 0, IdSource = 0;
    u8 SenderPlayerId = kNoPlayer, DestPlayerId = kNoPlayer;
    SSockAddr Address; // the address at which the sender takes connections
    SSha256 Checksum = {};
    u32 DownloadRate = 0, UploadRate = 0;
    bool IsServer = false, UploadEnabled = false, AcceptP2P = false, AcceptUrl = false;
    u8 PriorityLevel = 0;
    CFastStringInt Name;
    u32 TotalSize = 0;
    bool Accepted = false, OwnsFile = false;
    EReason Reason = UnknownKey;
    u16 NbChannels = 0, NbChannelsAccepted = 0;
    u32 DataOffset = 0;
    CFastString Bytes;
    CFastString Url;

private:
    void DoName(SNetFormCursor& fields);
};

extern const SNetFormType kNetFileTransferType; // one of the FormTypes of a session
