/*
 * Describes a message between players to the class system, by named fields and by the chunk that
 * saves it.
 */
#include "game/online/online_message.h"

#include "core/chunk_rows.h"

// The order of the values in chunk 0x000 is the file format, so UnusedFlag must keep its place
// between Donation and Date.
MW_CLASS_TABLE(CGameNetOnlineMessage) = {
    .ClassId = 0x03028000,
    .Factory = MwNew<CGameNetOnlineMessage>,
    .Members = {
        FIELD(ReceiverLogin),
        FIELD(SenderLogin),
        FIELD(Subject),
        FIELD(Message),
        FIELD(Donation),
    },
    .Chunks = {
        {0x000, kSaved, STORES(it.ReceiverLogin, it.SenderLogin, it.Subject, it.Message, it.Donation, it.UnusedFlag, it.Date)},
    },
};
