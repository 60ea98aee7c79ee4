/*
 * Keeps the record of a player in a session and exchanges it with other machines at several levels
 * of detail. The state and flags are in every record, the name and link in all but the smallest,
 * and the identity with login, address and avatar in the full one. One function both reads and
 * writes each part, so the order of its calls is the format. Text that arrives is normalized and
 * cut before the record goes on. The player's number is registered in g_PlayerIds, which has to be
 * told when the number changes or the object dies.
 */
#include "game/players/net_player_info.h"

#include "core/archive_fields.h"
#include "core/members/member_tags.h"
#include "core/text/encode.h"
#include "core/text/user_text.h"
#include "game/player_name.h"
#include "game/players/avatar.h"
#include "net/master/account_rules.h"
#include "net/socket/address.h"
#include "system/machine/system_info.h"
#include "system/packs/pack_desc.h"

#include <algorithm>

constexpr SMwEnum kPlayerTypeNames{ "EPlayerType", { "Human", "Computer", "Net", "Spectator" } };
constexpr SMwEnum kSpectatorModeNames{ "ESpectatorMode", { "Void", "Watcher", "LocalWatcher", "Target" } };

MW_CLASS_TABLE(CGameNetPlayerInfo) = {
    .ClassId = 0x0300E000,
    .MemberTags = kForScripts | kUserText,
    .Members = {
        FIELD(Name, .Access = kRead),
        FIELD(Login, .Access = kRead),
        FIELD(Language, .Access = kRead),
        FIELD(Description, .Access = kRead),
        FIELD(ClubLink, .Access = kRead, .Tags = kForScripts),
        FIELD(Live_IsRegisteredToMasterServer, .Tags = kForTools),
        FIELD(Live_UpdatingCount, .Access = kRead),
        FIELD(Live_UpdateLastTime, .Access = kRead),
        FIELD(LiveUpdate_Counter, .Access = kRead),
        ENUM_FIELD(PlayerType, kPlayerTypeNames, .Access = kRead),
        FIELD(State, .Access = kRead),
        FIELD(ChallengeSequenceNumber, .Access = kRead),
        FIELD(LatestNetUpdate, .Access = kRead),
        FIELD(DownloadRate, .Access = kRead),
        FIELD(UploadRate, .Access = kRead),
        FIELD(CustomDataDeactivated, .Tags = kForTools),
        FIELD(NbSpectators, .Access = kRead),
        ENUM_FIELD(SpectatorMode, kSpectatorModeNames, .Access = kRead),
    },
};

CGameNetPlayerInfo::CGameNetPlayerInfo()
    : CpuVendorCode(GetSystemInfo().CpuVendorKind), OsVersionCode(GetSystemInfo().OsVersionCode)
{
}

// The pool was given this object in SetPlayerId and would otherwise still refer to it.
CGameNetPlayerInfo::~CGameNetPlayerInfo() { g_PlayerIds.ReleaseId(PlayerId, this); }

// Takes back the state and the detail level, but leaves name, login and number alone.
void CGameNetPlayerInfo::Reset()
{
    State = ChallengeSequenceNumber = StateTime = LatestNetUpdate = 0;
    Live_IsRegisteredToMasterServer = false;
    Live_UpdateLastTime = 0;
    PageAnswers = {};
    Changed = true;
    NetLevel = kPlayerState;
    Buffer.Bytes.clear();
    Buffer.SetPosition(0);
}

void CGameNetPlayerInfo::ResetLiveState()
{
    Live_IsRegisteredToMasterServer = false;
    Live_UpdatingCount = Live_UpdateLastTime = 0;
}

void CGameNetPlayerInfo::SetRates(u32 download, u32 upload)
{
    DownloadRate = download;
    UploadRate = upload;
}

void CGameNetPlayerInfo::SetPlayerId(u8 id)
{
    // The old number is released before the new one is taken. Setting the same number again just
    // registers the player anew.
    if (id != PlayerId) g_PlayerIds.ReleaseId(PlayerId, this);
    PlayerId = id;
    g_PlayerIds.SetIdPlayer(id, *this);
}

void CGameNetPlayerInfo::SetLogin(const CFastString& login, bool unique)
{
    // The name replaces a missing login only where the address is added as well, because names
    // alone may repeat.
    CFastString name = login.empty() && unique ? MakeLoginFromName(Name) : login;
    if (unique) {
        CFastString place = "/" + SockAddrToString(Address);
        KeepIdentifierChars(place, '_');
        KeepIdentifierChars(name, '_');
        // Players may have the same name, so the address makes the login unique. The name is cut to leave room for it.
        const size_t longest = GetLongestLogin(false);
        // The inner min keeps the unsigned difference from wrapping. If 40 characters were allowed
        // and the place took 18, the name would keep at most 22; a place of 40 or more would leave
        // nothing of it.
        name.resize(std::min(name.size(), longest - std::min(longest, place.size())));
        name += place;
    }
    Login = NormalizeLogin(name, false);
    SanitizeLogin(Login);
    // LoginId has to be set last, from the final form of the login. Code that assigns Login
    // directly would leave the two different.
    LoginId.SetName(Login);
}

// Archives the flags as one byte, beginning with its lowest bit.
static void DoFlags(CClassicArchive& archive, std::initializer_list<bool*> flags)
{
    // For the flags true, false, true this gives 1 + 4 = 5. One byte is archived, so a call can
    // carry at most eight flags, and their order in the list is part of the format.
    u32 bits = 0, place = 0;
    for (const bool* flag : flags) bits |= u32(*flag) << place++;
    u8 byte = u8(bits);
    archive.DoNat8(&byte);
    if (archive.IsWriting) return;
    // The bits are taken in the same order as above. Bits beyond the listed flags are ignored.
    for (place = 0; bool* flag : flags) *flag = byte >> place++ & 1;
}

void CGameNetPlayerInfo::NetArchive(CClassicArchive& archive, u32 level, bool unusedBit)
{
    constexpr size_t kLongestLink = 2000;
    // The level is not in the record, so the reader has to pass the one that the sender used.
    // NetLevel remembers the highest level received and falls back only in Reset.
    if (!archive.IsWriting && level != kPlayerState) NetLevel = std::max(NetLevel, level);
    DoFields(archive, State, ChallengeSequenceNumber, StateTime);
    // `unusedBit` holds the seventh place. It is a parameter by value, so what is read into it is
    // dropped.
    DoFlags(archive, { &WishSpectator, &HasPlayerPlace, &IsReferee, &ForcedSpectator, &CustomDataDeactivated,
                       &IsInactive, &unusedBit });
    DoFields(archive, SpectatorTargetId);
    if (level != kPlayerState) {
        DoFields(archive, Name, ClubLink);
        if (!archive.IsWriting) {
            NormalizePlayerName(Name);
            // Encoding can turn one character into three, so the length is checked afterwards.
            UrlEncodeInPlace(ClubLink);
            if (ClubLink.size() > kLongestLink) ClubLink.clear(); // a shortened link would lead elsewhere
        }
    }
    if (level == kPlayerAll) ArchiveIdentity(archive);
    // Written as 0. A sender may announce more bytes here, which are skipped, so that whatever
    // follows the record is still read from the right place.
    u32 furtherSize = 0;
    DoFields(archive, furtherSize);
    if (!archive.IsWriting) archive.SkipData(furtherSize);
}

void CGameNetPlayerInfo::ArchiveIdentity(CClassicArchive& archive)
{
    // Number and login are read into copies, because an arriving record must not simply replace
    // them. When writing, the copy equals PlayerId and the check below passes.
    u8 id = PlayerId;
    CFastString login = Login;
    DoFields(archive, id, Description, Language, login, Address.Ip, Address.Port, TransferPort, TransferKey);
    // A player without a number accepts any, but the number is not taken over here.
    if (id != PlayerId && PlayerId != SNetPlayerIdPool::kNone)
        archive.ThrowCorrupted("The record belongs to another player");
    if (!archive.IsWriting) {
        MakeOneLine(Description);
        LimitSharedText(Description, 1000);
        KeepIdentifierChars(Language, 0);
        LimitSharedText(Language);
        // The first login stays: later records can't rename the player. SetLogin also keeps
        // LoginId in step.
        if (Login.empty()) SetLogin(login);
    }
    bool hasAvatar = bool(Avatar);
    // CustomDataDeactivated has to be known before the avatar is archived, which depends on it. It
    // and IsInactive are also among the flags of NetArchive, and when reading, the values from
    // here win.
    DoFlags(archive, { &hasAvatar, &IsServer, &IsRelay, &IsInactive, &CustomDataDeactivated, &PlaysOnInternet });
    // A record without an avatar leaves the present one in place.
    if (hasAvatar) {
        const CMwNodRef<CGameAvatar> avatar(archive.IsWriting ? Avatar.Get() : new CGameAvatar);
        avatar->NetArchive(archive, CustomDataDeactivated);
        // The former picture is released only now, so that its file stays requested if the new picture uses the same
        // file.
        Avatar = avatar;
    }
    DoFields(archive, DownloadRate, UploadRate, LiveUpdate_Counter);
}

// Finds the login in a full record without changing any player, so that the caller can learn whose
// record it is before reading it. The login is returned as it was sent, not normalized as in
// SetLogin. Empty when writing or at a lower level.
CFastString CGameNetPlayerInfo::PeekNetFormLogin(CClassicArchive& archive, u32 level)
{
    CFastString login;
    if (archive.IsWriting || level != kPlayerAll) return login;
    const u32 start = archive.Buffer->GetPosition();
    CFastString skipped;
    CFastStringInt skippedInt;
    // Repeats the layout of NetArchive and ArchiveIdentity up to the login: three numbers, the
    // flags, the spectator's target, name, link, player number, description and language. A field
    // added there before the login has to be added here too.
    DoFields(archive, u32(), u32(), u32(), u8(), u8(), skippedInt, skipped, u8(), skippedInt, skipped, login);
    // Goes back to the start, so that NetArchive can read the same record afterwards.
    archive.Buffer->SetPosition(start);
    return login;
}
