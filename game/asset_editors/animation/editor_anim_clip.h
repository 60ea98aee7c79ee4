#pragma once

#include "core/gm/gm_box.h"
#include "core/nod_link.h"
#include "game/asset_editors/animation/clip_state.h"
#include "game/asset_editors/animation/posed_body.h"
#include "input/desc.h"
#include "plug/anim/anim_file.h"

class CControlListCard;
class CControlTimeLine2;
class CGameControlEdit;
class SUndoStack;
enum class EGameControlDragPhase : u32;
struct SEditorHelperDrawContext;
struct SSceneHelperDrawSet;

// Edits one clip of an animation file on a character: the user poses the character with gizmos, and sets the poses as
// keys. CGameEditorAnim creates a new clip editor for each clip. Parts of the scene, the screen and the character may
// be missing, and are then left out.
class CGameEditorAnimClip : public CMwNod {
    MW_CLASS(CGameEditorAnimClip, CMwNod)

    using ELayer = SPlugAnimEditionClip::ELayer;
    struct SHost {
        CMwNodLink<CGameCtnEditor> Editor; // shows the notices of the clip editor
        CMwNodLink<CGameScene> GameScene;
        CMwNodLink<CSceneCamera> Camera;
        CMwNodLink<CInputPort> InputPort;
        std::shared_ptr<SUndoStack> UndoStack; // stores states that ArchiveState writes and reads
    };
    struct SScreen {
        CMwNodLink<CControlTimeLine2> TimeLine;
        CMwNodLink<CControlBase> EntryTime;
        CMwNodLink<CControlContainer> FrameParamTemplate, FrameClipEditParams, FrameClipParams, FrameKeyParams;
        CMwNodLink<CControlContainer> FrameJoints;
    };
    struct SCharacter {
        CMwNodRef<CPlugSolid2Model> Model;
        u32 Instance = 0xFFFFFFFF; // the id of the body's instance in CHmsMgrVisDyna
        GmIso4 Location;
        CMwNodRef<CPlugCharPhyModel> Physics;
        GmBoxAligned DrawnRefBox;
    };
    CGameEditorAnimClip();
    ~CGameEditorAnimClip() override;
    void Setup(const SHost& host, const SScreen& screen, const SCharacter& character, CPlugAnimFile& file, u32 clip);
    void Release(); // closes the clip, as Setup does first; call it before the clips of the file change their places

    // Call Update and then Draw once in each frame.
    void Update(u32 timeMs, float period);
    void Draw(const SEditorHelperDrawContext& context) const;
    bool OnInput(const SInputValue& event); // returns true if the event was meant for the clip
    void ReleaseHeldInputs();               // ends drags; called when the inputs pass to other code, or back
    bool IsBusy() const;                    // returns true during a drag in the view or the preview of a spot

    static constexpr u32 kActionCount = 21;
    bool CanRunAction(u32 action) const { return action < kActionCount && !IsBusy(); }
    void RunAction(u32 action);

    // Returns null while no clip is open.
    SPlugAnimEditionClip* GetClip() const;
    CPlugSkel* GetSkel() const;
    const GmIso4& GetLocation() const { return m_Character.Location; } // the place of the character in the scene
    void SetLocation(const GmIso4& location) { m_Character.Location = location; }

    // Time.
    void SetTime(float time); // also stops playing
    // With `isSpotPreview`, keys and buttons do nothing until the clip ends.
    void PlayFromStart(bool isSpotPreview = false);
    // whether the clip has come to its end since PlayFromStart, or does not play
    bool HasEndedOrStopped() const;
    void CreateTimeLineIo(); // call it after the option SnapOnFrame has changed

    // Layers.
    void SetLayer(ELayer layer);
    void ToggleRootMotionLayer();

    // Commands that change keys, most of them in the present layer. Each command is one step for undo.
    void KeySet();
    void KeyRemove();
    void KeysRemoveAll();
    void KeyInsertIdentity();
    void RootMotionAutoCreate();
    void FirstPersonCameraAutoCreate();
    void MirrorClip();
    // Replaces the clip by the motion of another skeleton. Returns false, and changes nothing, if no clip is edited, or
    // if CClipRetargeting cannot transfer the motion.
    bool RetargetImportedClip(const SPlugAnimBakedClip& source, const CPlugSkel& skel);

    // Once the poses have changed, Release makes root motion and camera anew from them. Release keeps a track that the
    // user has changed since, unless no keys are left in it. Code that changes the poses calls MarkTracksAsOutdated.
    // Before a file is saved, RemakeOutdatedTracks makes the tracks that are missing or older than the poses.
    void MarkTracksAsOutdated() { m_IsRootMotionOld = m_IsCameraOld = true; }
    void RemakeOutdatedTracks();

    // Undo.
    void TakeUndoState(); // stores the present state for undo; call it before a change
    void DropUndoState(); // removes the state of TakeUndoState again; call it if the change did not happen
    void ArchiveState(CClassicArchive& archive);

    SGameEditorAnimClipState State;
    CMwNodRef<CGameControlCameraEditorOrbital> OrbitalCamera;

private:
    struct SAction;
    static const SAction s_Actions[kActionCount];
    class CTimeLineIo;

    float LowerJaw = 0;
    // Defined in editor_anim_clip.cpp.
    u32 GetTimeMs() const;
    CMwId GetClipName() const;
    void SetClipName(CMwId name);
    float GetClipDuration() const;
    void SetClipDuration(float duration);
    bool GetClipIsLooping() const;
    void SetClipIsLooping(bool isLooping);
    void SetUpScreen();
    void SetUpGizmos();
    void AddNotice(std::string_view text) const;
    template <bool SGameEditorAnimClipOptions::*Option> void Toggle()
    {
        State.Options.*Option = !(State.Options.*Option);
    }
    template <SGameEditorAnimClipOptions::EGizmoMode Mode> void SetGizmoMode() { State.Options.GizmoMode = Mode; }
    // Changes an option without a step for undo, because the editor itself makes the change, not the user.
    void SetWithoutUndo(bool SGameEditorAnimClipOptions::*option, bool value);

    // Defined in clip_frame.cpp.
    void TrackOptionsAndTimeForUndo();
    void Advance(float period);
    void UpdateEditedFromClip();
    SAnimClipMoment Sample() const;
    void UpdateBody();
    void UpdateCamera(u32 timeMs, float period);
    GmIso4 GetFirstPersonPlace() const; // the place of the first-person camera, not turned by m_LookAside
    void SelectJointsInList();

    // The time line. Its functions are defined in clip_time_line.cpp.
    bool CanEditNow() const; // returns false while the clip plays, or RemoveRootMotion is set
    void UpdateKeyTimes();
    void UpdateTimeLine() const;
    void MoveKey(u32 track, float from, float to);
    void TrackTimeLineDragForUndo();

    // Functions that are defined in clip_commands.cpp.
    void UpdateOldTrackMarks(ELayer changedLayer);
    void CopyKey(float from, float to);
    CHmsCollZone* GetCollZone() const;
    void RemakeRootMotionTrack();
    void RemakeCameraTrack();
    u16 GetStdJoint(u32 stdJoint) const;
    void ResetJointRotLocal();
    void ResetAllJointsRotLocal();
    void ResetJointRotGlobal();
    void SelectRuleJointsOfHovered(bool alsoOfRightClick);

    // Defined in clip_input.cpp.
    bool IsHeld(SInputName input) const;
    void LookAside(const SInputValue& event);
    void UpdateSelectables();
    void OnSelectionChanged();
    const SPlugSkelBoneRule* FindRule(u32 joint, bool isRightClick) const;
    void UpdateGizmoLocation();
    void CenterCameraOnSelection();
    void PinJoint();
    void OnJointListSelect(u32 joint);
    void OnMoveDrag(EGameControlDragPhase phase, const GmVec3& change);
    void OnRotateDrag(EGameControlDragPhase phase, const GmVec3& drag);
    // Takes an undo state when a drag begins. If the drag is cancelled, the caller drops this state. Returns true if
    // `phase` is Update.
    bool TrackDragForUndo(EGameControlDragPhase phase);
    void MoveHandleOrLookRanges(const GmVec3& way);
    void TurnCameraOrAuxiliary(const GmVec3& drag);
    void TurnJoints(const GmVec3& drag);
    CAnimPosing::FFindContact GetFindContact() const;

    // Defined in clip_overlay.cpp: what is drawn over the scene.
    void DrawScene(const SSceneHelperDrawSet& set) const;
    void DrawHandle(const SSceneHelperDrawSet& set, const GmVec4& color) const;
    void DrawMarkedSkinParts(const SSceneHelperDrawSet& set) const;
    void DrawJointCurves(CPlugVisualIndexedLines& lines) const;
    void DrawTexts(const SSceneHelperDrawSet& set) const;
    void DrawJointStateList(const SSceneHelperDrawSet& set) const;
    u32 GetHoveredJoint() const;
    bool IsJointKindSelected(std::initializer_list<EPlugSkelJointRole> roles) const;
    CFastString GetHelpLine() const;

    SHost m_Host;
    SScreen m_Screen;
    SCharacter m_Character;
    CMwNodRef<CPlugAnimFile> m_File;
    u32 m_Clip = kNoAnimIndex;
    SGameEditorAnimClipState m_LastFrameState; // `State` after the last frame
    // What the clip had at State.Time in the last frame. State.Edited also has changes that are not set as keys yet.
    SAnimClipMoment m_LastFrameSample;
    bool m_SkipsNextUndoState = true;                      // the next TrackOptionsAndTimeForUndo takes no state
    bool m_HasClipEnded = false;                           // the clip has come to its end since PlayFromStart
    bool m_IsRootMotionOld = false, m_IsCameraOld = false; // Release makes this track anew

    std::shared_ptr<CTimeLineIo> m_TimeLineIo;
    std::vector<std::vector<float>> m_KeyTimes; // the times of the keys, for each track of the time line
    struct STimeLineDrag {
        float ClipTimeBefore;
        bool HasMovedKey = false;
    };
    std::optional<STimeLineDrag> m_TimeLineDrag;

    std::vector<u32> m_ActionQueue;
    CMwNodRef<CGameControlEdit> m_Gizmos;
    bool m_IsMouseForCamera = false;
    bool m_IsListChoice = false; // the joints were selected in the list: they stay selected until the next click
    GmVec2 m_LookAside;          // in radians: how far the user looks left, and down, in the first-person preview
    CAnimPosing m_Posing;
    bool m_IsPosing = false;
    SPlugSkelBoneRule m_Rule; // how a drag turns the selected joints
    SAnimClipMoment m_DragStart;
    SPosedSkin m_Skin;
    std::vector<GmTransQuat> m_SkinPose; // the pose that m_Skin was built for
    std::shared_ptr<GmSurfCapsule> m_BodyCapsule, m_CameraHandle;
    CMwNodLink<CControlListCard> m_JointList;
    CFastBuffer<CMwNodRef<CControlListItem>> m_JointItems;
};
