#pragma once

#include "game/hud/ui_config.h"

// What players are told once, with a picture and a sound.
struct SGameUINotice {
    CFastStringInt Text;
    CFastString AvatarLogin;
    EAvatarVariant AvatarVariant = {};
    EUISound Sound = {};
    u8 SoundVariant = 0;
    ENoticeLevel Level = {};
    u32 Time = 0; // ms, when it came
};

// The session, as what players see needs it. A player's id may be CGamePlaygroundUIConfig::kAll.
class SGameUISession {
public:
    virtual bool IsOnline() const = 0;
    virtual void ShowServerChat(const CFastStringInt& /*text*/) {} // to the local player alone
    virtual void SendUI(u8 playerId, const SGameUIDifference& difference) = 0;
    virtual void SendServerChat(u8 playerId, const CFastStringInt& text) = 0;
    virtual void SendNotice(u8 playerId, const SGameUINotice& notice) = 0;
    virtual std::shared_ptr<SGameUIVariables> GetVariables(u8 /*playerId*/) { return {}; } // kAll: of the local player
    virtual void Update(u32 /*now*/) {}

protected:
    ~SGameUISession() = default;
};

// What everybody sees. On the server a mode's script says it, for all and for each player; each is sent what became of
// his own screen. Where he plays it arrives as the local player's configuration, which his interface follows.
class CGamePlaygroundUIConfigMgr : public CMwNod {
    MW_CLASS(CGamePlaygroundUIConfigMgr, CMwNod)

    explicit CGamePlaygroundUIConfigMgr(SGameUISession* session = nullptr);
    ~CGamePlaygroundUIConfigMgr() override;

    void SetMode(bool isServer); // all begins anew. Only where a script rules the game it is the server
    void AddPlayer(CGameNetPlayerInfo& player);
    void RemovePlayer(CGameNetPlayerInfo& player);
    void SyncToPlayers(u32 now);         // ms; each frame
    void UpdateCompletion(u32 gameTime); // ms; each frame. It stands still in a pause
    // The same for somebody who shares the screen of this machine.
    void ShowTo(u8 playerId, CGamePlaygroundUIConfig& screen) const;

    // What SendUI sent. False: it does not follow from what this player has, or is damaged.
    bool ReceiveUI(const SGameUIDifference& difference);
    void TakeNotice(SGameUINotice notice); // shown by the next frame of the interface, which empties the list
    void ForgetAnswers(CMwId layer);       // that all have seen
    // Whatever the server wants: flags as those of configurations, and 1 for only the player's key showing the scores,
    // more for no scores.
    void SetLocalOverrides(u32 flags, u32 scoreTable);

    void ResetAll();
    EMwParamResult UILayerCreate(CGamePlaygroundUILayer*& layer);
    EMwParamResult UILayerDestroy(CGamePlaygroundUILayer* layer);
    void UILayerDestroyAll();
    CGamePlaygroundUIConfig* FindUI(u8 playerId) const;
    bool FindChildPath(const CMwNod& target, SMwMemberPath* path) override;

    CGamePlaygroundUIConfig& GetUIAll() const { return *UIAll; }
    CGamePlaygroundUIConfig& GetLocalPlayerConfig() const { return *LocalPlayerConfig; }

    std::vector<SGameUINotice> Notices;
    SGameUISession* Session; // null: nobody is told. It outlives this, or takes itself away

private:
    EMwParamResult GetUI(CGamePlaygroundUIConfig*& ui, CMwNod* player);
    SGameUIMessageRef BuildMessage(const CGamePlaygroundUIConfig& ui, CGameUIMessages& messages) const;
    void SyncPlayer(CGamePlaygroundUIConfig& ui, u32 now, u32 period, CGameUIMessages& messages);
    bool Send(CGamePlaygroundUIConfig& ui, CGameUIMessages& messages); // false: in the next frame
    bool ReadReceived();

    bool m_IsServer = false;
    CGameUILayers UILayers; // of the script
    u16 m_LastLayerNumber = kFirstUILayer;
    CMwNodRef<CGamePlaygroundUIConfig> UIAll;
    CFastBuffer<CMwNodRef<CGamePlaygroundUIConfig>> UI; // that for all first
    CMwNodRef<CGamePlaygroundUIConfig> LocalPlayerConfig;
    u32 m_Turn = 0;
    std::vector<u8> m_Received;
    u32 m_LocalFlags = 0, m_LocalScoreTable = 0;
};

// The record that keeps the answers of a player: those who share a screen share one.
CGameNetPlayerInfo& GetAnsweringRecord(CGameNetPlayerInfo& player);
