#pragma once

#include "core/commands/cmd.h"
#include "game/clips/clip_group.h"
#include "game/clips/clip_player.h"
#include "input/desc.h"

// Implemented by code that is told when a clip viewer starts and stops its clip.
struct SMediaViewerListener {
    virtual ~SMediaViewerListener() = default;
    virtual void OnClipStarts(CGameCtnMediaClip& clip) = 0;
    virtual void OnClipStops() = 0;
    virtual bool TakesInput(const SInputValue&) { return false; } // true: the viewer ignores the input
};

// Plays a main clip in a scene of the game. If the viewer also has a group of clips, these play beside the main clip as
// the player comes into their triggers.
class CGameCtnMediaClipViewer : public CMwNod {
    MW_CLASS(CGameCtnMediaClipViewer, CMwNod)

    enum class EStatus : u32 { Running, Exit, Next, Idle };
    enum class EEndMode { Next, SameAsNext, Restart, None };
    enum class EInputMode { None, AnyExits, ClickExits, EscapeExits };

    ~CGameCtnMediaClipViewer() override { Release(); }

    // If `isRunByEngine`, the frames of the engine drive the viewer. Otherwise the caller of Init has to call Frame.
    void Init(CGameCtnMediaContext* context, CGameCtnMediaClip* clip, CGameCtnMediaClipGroup* group,
              bool isRunByEngine);
    void Start(float playSpeed);
    void Stop();
    void Release();
    void SetStatus(EStatus status); // Exit and Next also stop the viewer
    EStatus GetStatus() const { return ViewerStatus; }

    void Frame(float time, float dt);
    void SetTime(float time);
    void Tick(float dt);
    void ApplyAndRenderCamera();

    void SetPlaySpeed(float speed);
    void SetViewportRect(const GmRect& rect);
    CGameCtnMediaClipPlayer* GetClipPlayer() const { return ClipPlayer.Get(); }
    CGameCtnMediaClipPlayer* GetClipGroupPlayer() const { return ClipGroupPlayer.Get(); }
    u32 GetLastTriggeredClipIndex() const { return ClipGroupIndex; }
    u32 GetLoopCount() const { return m_LoopCount; }

    SMediaViewerListener* Listener = nullptr; // called only while DoInputs is set
    bool DoInputs = true;
    bool ControlDepthOfField = false;
    EEndMode EndMode = EEndMode::Restart;
    EInputMode InputMode = EInputMode::EscapeExits;

private:
    static constexpr u32 kNone = 0xFFFFFFFF;

    CMwNodRef<CGameCtnMediaClipPlayer> MakePlayer(bool autoAdvance) const;
    void TickByEngine();
    void OnClipEnd();
    void CheckTriggers();
    void HandleInputs();
    void StartGroupClip(CGameCtnMediaClip& clip);
    void StopGroupPlayer();
    void SwitchToLocalPlayerCamera();
    void SetDepthOfField(bool isOn);
    bool IsMainClipInstalled() const { return ClipPlayer && ClipPlayer->AreBlocksInstalled(); }
    bool IsGroupClipInstalled() const { return ClipGroupPlayer && ClipGroupPlayer->AreBlocksInstalled(); }

    EStatus ViewerStatus = EStatus::Idle;
    CMwNodRef<CGameCtnMediaClip> Clip;
    CMwNodRef<CGameCtnMediaClipPlayer> ClipPlayer;
    float PlaySpeed = 1;
    CMwNodRef<CGameCtnMediaClipGroup> ClipGroup;
    CMwNodRef<CGameCtnMediaClip> ClipGroupClip; // the clip of the group that was started last
    CMwNodRef<CGameCtnMediaClipPlayer> ClipGroupPlayer;
    u32 ClipGroupIndex = kNone;
    float ClipGroupStartTime = 0; // the time of the main clip when ClipGroupClip started

    CMwNodRef<CGameCtnMediaContext> m_Context;
    CMwNodRef<CMwCmd> m_TickCommand, m_ApplyCommand;
    GmRect m_ViewportRect{ -1, -1, 1, 1 };
    GmVec3 m_LastPlayerPosition;
    bool m_HasLastPlayerPosition = false;
    u32 m_LoopCount = 0;
    u32 m_LastTickMs = 0;
};
template <>
inline constexpr SMwEnum EnumOf<CGameCtnMediaClipViewer::EStatus> = { "Status", { "Running", "Exit", "Next" } };
