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
    CFastString Checksum; // the SHA-256 of the part's content, as 64 hexadecimal digits
    u32 TimeStamp = 0;
    CFastString Url;
    bool IsDeleted = false;
};

// The parts of an account that UpdateOnlineProfile can change.
enum EAccountPart : u32 { kNickNamePart = 1, kEMailPart = 2, kNewsPart = 4, kPasswordPart = 8 };

// The player's profile as the master server has described it. Values that the server has not sent are empty.
struct SOnlineProfile {
    bool IsKnown = false;
    CFastStringInt NickName = {}, Zone = {};
    // how many more times the player may change the nickname; -1: any number
    std::optional<s32> NickNameChangesLeft = {};
    std::optional<bool> ReceivesNews = {};
    SPackedDateTime Date = {};                // when the profile was last changed
    SPackedDateTime GetDateForChange() const; // the date for the next change: now, but always after `Date`
    bool HasOfflineChanges = false;           // the profile on this machine has changes that are still to be sent
    // the EAccountPart values that were sent, but not answered: the server may have changed these parts or not
    u32 UnconfirmedPartsMask = 0;
    std::shared_ptr<const TiXmlElement> Buddies = {};
    std::vector<std::shared_ptr<const SGameStationDesc>> Stations = {};
};

// What the player wants to change in the account on the server. An empty field leaves the server's value as it is,
// because the player may have changed that value elsewhere since signing in.
struct SOnlineProfileChange {
    CFastStringInt NickName = {}; // empty: the nickname stays as it is
    std::optional<CFastString> EMail = {};
    std::optional<bool> AcceptsNews = {};
    SPackedDateTime Date = {}; // the date of these changes
};

std::vector<SProfileChunkInfo> ReadProfileChunkInfos(const CGameMasterAnswer& answer);
