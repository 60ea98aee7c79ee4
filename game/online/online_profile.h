#pragma once

#include "core/text/text.h"
#include "system/packed_date_time.h"

#include <memory>
#include <optional>

class CGameMasterAnswer;
class TiXmlElement;
struct SGameStationDesc;

// A part of the player's profile, as the master server has it.
struct SProfileChunkInfo {
    u32 ClassId = 0;
    CFastString ChunkName, GameName;
    CFastString Checksum; // 64 digits, of its bytes without their frame
    u32 TimeStamp = 0;
    CFastString Url;
    bool IsDeleted = false;
};

// What the player may change of his account.
enum EAccountPart : u32 { kNickNamePart = 1, kEMailPart = 2, kNewsPart = 4, kPasswordPart = 8 };

// The player's profile as the master server has it. What it has not told is empty.
struct SOnlineProfile {
    bool IsKnown = false;
    CFastStringInt NickName = {}, Zone = {};
    std::optional<s32> NickNameChanges = {}; // that are left
    std::optional<bool> ReceivesNews = {};
    SPackedDateTime Date = {};           // of its last change
    SPackedDateTime GetNextDate() const; // of a change that is made now
    bool HasOfflineChanges = false;      // the player has changed his own since
    u32 Unanswered = 0;                  // parts of the account that were sent, and perhaps taken
    std::shared_ptr<const TiXmlElement> Buddies = {};
    std::vector<std::shared_ptr<const SGameStationDesc>> Stations = {};
};

// What the player wants to be otherwise there. Nothing else is sent: he may have changed it elsewhere since he signed
// in here.
struct SOnlineProfileChange {
    CFastStringInt NickName = {}; // empty: stays
    std::optional<CFastString> EMail = {};
    std::optional<bool> AcceptsNews = {};
    SPackedDateTime Date = {}; // of all that he has changed
};

std::vector<SProfileChunkInfo> ReadProfileChunkInfos(const CGameMasterAnswer& answer);
