#pragma once

#include "core/id.h"
#include "core/nod.h"
#include "core/stream.h"
#include "game/players/page_answers.h"
#include "game/players/player_ids.h"
#include "platform/sockets.h"

class CGameAvatar;

// How much of a player's record is sent: only what changes often, also the name and the ladder results, or all of it.
enum EPlayerInfoLevel : u32 { kPlayerState = 1, kPlayerScores = 2, kPlayerAll = 3 };

// A player of a session. Each machine of the session has such a record of the player.
class CGameNetPlayerInfo : public CMwNod {
    MW_CLASS(CGameNetPlayerInfo, CMwNod)

    enum class EPlayerType : u32 { Human, Computer, Net, Spectator };
    enum class ESpectatorMode : u32 { Void, Watcher, LocalWatcher, Target };

    ~CGameNetPlayerInfo() override;
    CMwId* GetIdPtr() override { return &LoginId; }

    virtual void Reset(); // prepares the record for another session
    // Reads or writes the record. Reading skips what a newer program has added.
    virtual void NetArchive(CClassicArchive& archive, u32 level, bool unusedBit = false);
    // Returns the login in the record that comes next, or an empty text if a record of this `level` has none. The
    // archive stays where it is.
    static CFastString PeekNetFormLogin(CClassicArchive& archive, u32 level);

    void SetPlayerId(u8 id); // the id becomes free again when the record is destroyed
    u8 GetPlayerId() const { return PlayerId; }
    // With `unique`, `Address` becomes a part of the login.
    void SetLogin(const CFastString& login, bool unique = false);
    const CFastString& GetLogin() const { return Login; }
    void SetRates(u32 download, u32 upload);
    void ResetLiveState();
    void MarkChanged() { Changed = true; }
    // Returns false for a machine at which nobody plays or watches.
    bool IsPerson() const { return !IsRelay && (HasPlayerPlace || !IsServer); }

    CFastStringInt Name = u"Unnamed", Description;
    CFastString ClubLink, Language;
    CMwNodRef<CGameAvatar> Avatar;
    SSockAddr Address = { .Ip = 0x7F000001 };
    u16 TransferPort = 0; // the port and the key for exchanging files with this player
    u32 TransferKey = 0;
    u32 DownloadRate = 0x100000, UploadRate = 0x10000; // bytes a second
    u32 MachineWord = 0, CpuVendorCode, OsVersionCode;

    EPlayerType PlayerType = EPlayerType::Human;
    bool IsServer = false, IsRelay = false, IsReferee = false;
    bool HasPlayerPlace = true; // the player holds one of the places for players, even while watching
    bool PlaysOnInternet = false, IsInactive = false;
    bool WishSpectator = false, ForcedSpectator = false;
    bool CustomDataDeactivated = false;
    u8 SpectatorTargetId = SNetPlayerIdPool::kNone;
    u32 NbSpectators = 0;
    ESpectatorMode SpectatorMode = ESpectatorMode::Void;

    // a value of game/game_state.h, and since when it holds: in ms, by the clock of the player's own machine
    u32 State = 0, StateTime = 0;
    u32 ChallengeSequenceNumber = 0;
    u32 LatestNetUpdate = 0;
    bool Live_IsRegisteredToMasterServer = false;
    u32 Live_UpdatingCount = 0, Live_UpdateLastTime = 0, LiveUpdate_Counter = 0xFFFFFFFF;
    SPlayerPageAnswers PageAnswers;

    bool Changed = true;         // the record must be sent again
    u32 NetLevel = kPlayerState; // the level at which the record is sent next
    CClassicBufferMemory Buffer; // on servers: the player's record as it was last sent

protected:
    CGameNetPlayerInfo();

private:
    void ArchiveIdentity(CClassicArchive& archive);

    CFastString Login;
    CMwId LoginId;
    u8 PlayerId = SNetPlayerIdPool::kNone;
};
