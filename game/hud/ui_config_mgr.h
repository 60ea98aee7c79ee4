#pragma once

#include "game/hud/ui_config.h"

// A message that players are shown once. The message may have a picture and a sound.
struct SGameUINotice {
    CFastStringInt Text;
    CFastString AvatarLogin;
    EAvatarVariant AvatarVariant = {};
    EUISound Sound = {};
    u8 SoundVariant = 0;
    ENoticeLevel Level = {};
    u32 QueueTime = 0; // when QueueNotice got the notice, in ms of EMwClock::Computer
};

// What the interface of players needs of the session. A player's id may be CGamePlaygroundUIConfig::kAll.
class SGameUISession {
public:
    virtual bool IsOnline() const = 0;
    virtual void ShowServerChat(const CFastStringInt& /*text*/) {} // shows the text to the local player alone
    virtual void SendUI(u8 playerId, const SGameUIDifference& difference) = 0;
    virtual void SendServerChat(u8 playerId, const CFastStringInt& text) = 0;
    virtual void SendNotice(u8 playerId, const SGameUINotice& notice) = 0;
    // for kAll, returns the variables of the interface at this machine
    virtual std::shared_ptr<SGameUIVariables> GetScriptVariables(u8 /*playerId*/) { return {}; }
    virtual void Update(u32 /*now*/) {}

protected:
    ~SGameUISession() = default;
};

// What all players see. On the server, the script of a mode sets it for all and for each player, and each player is
// sent the result. On the player's machine, the result arrives as LocalPlayerConfig, which the interface follows.
class CGamePlaygroundUIConfigMgr : public CMwNod {
    MW_CLASS(CGamePlaygroundUIConfigMgr, CMwNod)

    explicit CGamePlaygroundUIConfigMgr(SGameUISession* session = nullptr);
    ~CGamePlaygroundUIConfigMgr() override;

    // Clears all that modes have shown to players. `isModeScriptHere`: from now on, a mode's script at this machine
    // rules what players see.
    void SetMode(bool isModeScriptHere);
    bool IsModeScriptHere() const { return m_IsModeScriptHere; }
    void AddPlayer(CGameNetPlayerInfo& player);
    void RemovePlayer(CGameNetPlayerInfo& player);
    void SyncToPlayers(u32 now);                 // called each frame; `now` is in ms
    void UpdateSequenceCompletion(u32 gameTime); // called each frame; `gameTime` is in ms, and stands still in a pause
    // Gives `screen` the values that the mode's script shows to a player at this machine. Layers are not copied.
    void CopyShownValues(u8 playerId, CGamePlaygroundUIConfig& screen) const;

    // Takes a difference that SendUI has sent. Returns false if it is damaged, or builds on a state that this player
    // does not have.
    bool ReceiveUI(const SGameUIDifference& difference);
    void QueueNotice(SGameUINotice notice); // shows the notice in the interface's next frame, if that comes within 5 s
    void ForgetAnswers(CMwId layer);        // forgets what players have answered to the layer
    // Changes what the local player sees, on top of what the mode's script sets. `flags`: bits of SGameUIValues::EFlag
    // to be set as well. `scoreTableHiding`: 0 leaves the table of scores as the script sets it; 1 shows it only while
    // the player holds its key, and not even then if the script hides it; higher values always hide it.
    void SetServerToolOverrides(u32 flags, u32 scoreTableHiding);

    void ResetAll();
    EMwParamResult UILayerCreate(CGamePlaygroundUILayer*& layer);
    EMwParamResult UILayerDestroy(CGamePlaygroundUILayer* layer);
    void UILayerDestroyAll();
    CGamePlaygroundUIConfig* FindUI(u8 playerId) const;
    bool FindChildPath(const CMwNod& target, SMwMemberPath* path) override;

    CGamePlaygroundUIConfig& GetUIAll() const { return *UIAll; }
    CGamePlaygroundUIConfig& GetLocalPlayerConfig() const { return *LocalPlayerConfig; }

    std::vector<SGameUINotice> Notices;
    SGameUISession* Session; // receives what is sent to the players; null if there is no session, or if it is destroyed

private:
    EMwParamResult GetUI(CGamePlaygroundUIConfig*& ui, CMwNod* player);
    SGameUISnapshotRef BuildSnapshotIfBudgetAllows(const CGamePlaygroundUIConfig& ui,
                                                   CGameUISnapshots& snapshots) const;
    void SyncPlayer(CGamePlaygroundUIConfig& ui, u32 now, u32 delayAfterChange, CGameUISnapshots& snapshots);
    // Returns false if the work that is allowed in one frame is already done. The caller then has to try again in the
    // next frame.
    bool SendIfBudgetAllows(CGamePlaygroundUIConfig& ui, CGameUISnapshots& snapshots);
    bool ReadReceivedSnapshot();

    bool m_IsModeScriptHere = false;
    CGameUILayers UILayers; // the layers that the mode's script has made
    u16 m_LastLayerNumber = kLowestScriptLayerNumber;
    CMwNodRef<CGamePlaygroundUIConfig> UIAll;
    CFastBuffer<CMwNodRef<CGamePlaygroundUIConfig>> UI; // first UIAll, then one for each player
    CMwNodRef<CGamePlaygroundUIConfig> LocalPlayerConfig;
    u32 m_Turn = 0;
    std::vector<u8> m_ReceivedSnapshot;
    u32 m_ServerToolFlags = 0, m_ServerToolScoreTableHiding = 0;
};

// Returns the record that keeps the answers of a player. Players who share a screen share one.
CGameNetPlayerInfo& GetRecordWithAnswers(CGameNetPlayerInfo& player);
