#pragma once

#include "core/buffer.h"
#include "core/nod_link.h"
#include "game/hud/ui_layer.h"
#include "game/hud/ui_messages.h"
#include "game/hud/ui_values.h"
#include "script/traits/storage.h"

#include <optional>

class CGameNetPlayerInfo;
class CGamePlayerInfo;
class CGamePlaygroundUIConfigMgr;
class SPlayerPageAnswers;
enum EMwParamResult : int;

// The variables that the script of a server and that of a player's interface write for each other. Each side has such a
// pair: `WrittenHere` holds its own variables, and `ReadHere` those of the other side.
struct SGameUIVariables {
    CScriptTraitStorage ReadHere, WrittenHere;
};

// What a mode's script shows to one player, or to all. The players' screens follow it: game/hud/ui_config_mgr.h.
class CGamePlaygroundUIConfig : public CMwNod {
    MW_CLASS(CGamePlaygroundUIConfig, CMwNod)

    static constexpr u8 kAll = 255;

    CGamePlaygroundUIConfig(CGamePlaygroundUIConfigMgr* manager, u8 playerId,
                            CMwNodRef<CGamePlaygroundUILayer> drovalinkPageLayer,
                            CGameNetPlayerInfo* recordWithAnswers = nullptr);
    ~CGamePlaygroundUIConfig() override;
    CMwId* GetIdPtr() override { return &Id; }
    SScriptTraitsSet* GetScriptTraits() override { return &m_Traits; }
    void SetNetVariables(std::shared_ptr<SGameUIVariables> variables);

    void Reset();
    const SGameUIValues& GetValues() const { return m_Values; }
    void SetValues(SGameUIValues values);
    // Sets one value, as in ui.Set<&SGameUIValues::StatusMessage>(u"Ready?").
    template <auto Field> void Set(const std::remove_cvref_t<decltype(SGameUIValues().*Field)>& value)
    {
        if (m_Values.*Field == value) return;
        m_Values.*Field = value;
        m_LastChange = ++g_UIChangeCount;
    }
    void SetUISequence(const EUISequence& sequence);

    void AddLayer(CGamePlaygroundUILayer* layer);
    void RemoveLayer(const CGamePlaygroundUILayer& layer);
    void RemoveLayers();
    const CFastBuffer<CMwNodRef<CGamePlaygroundUILayer>>& GetLayers() const { return UILayers; }

    u8 GetPlayerId() const { return m_PlayerId; }
    CGamePlaygroundUILayer* GetDrovalinkPageLayer() const { return m_DrovalinkPageLayer.Get(); }
    u64 GetLastChange() const; // the value of g_UIChangeCount at the last change of this object or of one of its layers

private:
    friend CGamePlaygroundUIConfigMgr;

    SPlayerPageAnswers* GetAnswers() const;
    void RemoveLayerAt(u32 index);
    template <u32 Bit> bool GetFlag() const { return m_Values.Flags >> Bit & 1; }
    template <u32 Bit> void SetFlag(const bool& isSet)
    {
        Set<&SGameUIValues::Flags>((m_Values.Flags & ~(1u << Bit)) | u32(isSet) << Bit);
    }
    template <auto Field> CMwId GetPlayer() const { return IdOfFirstMobil(m_Values.*Field); }
    template <auto Field> void SetPlayer(const CMwId& player) { Set<Field>(FirstMobilNumberOfId(player)); }
    static CMwId IdOfFirstMobil(u32 firstMobilNumber);
    static u32 FirstMobilNumberOfId(CMwId id);
    CFastStringInt GetDrovalinkPage() const;
    void SetDrovalinkPage(const CFastStringInt& page);
    void SetCameraType(const u32& type);
    s32 GetForcedClan() const;
    void SetForcedClan(const s32& clan);

    // Returns whether this is the configuration of a screen at this machine. The chat and the notices of such a
    // configuration are not sent to players, but shown at this machine alone.
    bool IsLocalScreen() const { return !m_DrovalinkPageLayer; }
    EMwParamResult SendChat(const CFastStringInt& text);
    EMwParamResult SendNotice(const CFastStringInt& text, ENoticeLevel level, CGamePlayerInfo* avatar,
                              EAvatarVariant avatarVariant, EUISound sound, u32 soundVariant);
    EMwParamResult GetLayerDrovalinkAction(CFastString& action, CGamePlaygroundUILayer* layer);
    EMwParamResult ClearLayerDrovalinkAction(CGamePlaygroundUILayer* layer);
    EMwParamResult CheckKeepsAnswers(const CGamePlaygroundUILayer* layer) const;

    const CMwNodLink<CGamePlaygroundUIConfigMgr> m_Manager;
    const u8 m_PlayerId;
    CMwId Id; // the id that stands for this player in members like SpectatorAutoTarget
    const CMwNodRef<CGamePlaygroundUILayer> m_DrovalinkPageLayer;
    CMwNodLink<CGameNetPlayerInfo> m_RecordWithAnswers;
    SGameUIValues m_Values;
    CFastBuffer<CMwNodRef<CGamePlaygroundUILayer>> UILayers;
    SScriptTraitsSet m_Traits;
    std::shared_ptr<SGameUIVariables> m_NetVariables;
    u64 m_LastChange = ++g_UIChangeCount;

    bool UISequenceIsCompleted = true;
    bool m_HasNewSequence = false;
    std::optional<u32> m_SequenceTime; // the game time at which the present UISequence began, in ms

    // What the player's screen shows, and since when a change waits to be sent.
    struct SSent {
        SGameUISnapshotRef Message;
        std::optional<u32> UnsentSince;
        u64 Change = 0; // the number of the newest change that the screen has got
    } m_Sent;
};
