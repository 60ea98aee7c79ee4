#pragma once

#include "game/clips/clip_group.h"
#include "game/clips/clip_player.h"
#include "game/clips/tracker_context.h"
#include "game/editors/editor.h"

#include <functional>
#include <optional>

class CEditedValues;
class CFilmUndo;
class CGameCtnGhost;
class CGameCtnMediaBlockEditor;
class CTrackerCameras;
class CTrackerScreen;
class CMapModes;

// Which colours of a colour effect the user edits: those for near things, or those for far things.
enum class EFxColorsZ : u32 { Near, Far };
template <> inline constexpr SMwEnum EnumOf<EFxColorsZ> = { "", { "|FxColors|Near", "|FxColors|Far" } };

// The editor of cut scenes (the media tracker). It edits a single clip, or the clips of a group, one at a time. A clip
// player shows the edited clip and keeps the present time. Much of what the user does is one of 45 commands: buttons
// and keys queue them, and the next frame runs them. Long tasks interrupt the run of the editor: see tasks.h.
class CGameCtnZizuzUzeveda : public CGameCtnEditor {
    MW_CLASS(CGameCtnZizuzUzeveda, CGameCtnEditor)

    // Values of EditionMode. Most kinds of blocks have a further value, which EditionMode takes while such a block is
    // selected.
    enum EEditionMode : u32 { kNoMode = 0, kRecordGhost = 14, kTriggers = 15, kGroupPreview = 17, kFurtherModal = 26 };
    using SSelection = CGameCtnZizuzUzevedaContext::SSelection;

    CGameCtnZizuzUzeveda();
    ~CGameCtnZizuzUzeveda() override;
    // Must be called before Activate.
    void SetContext(CGameCtnZizuzUzevedaContext* context) { ZizuzUzevedaContext = context; }
    void SetInitialCameraLocation(const SCameraOrbital& camera) { InitialCameraLocation = camera; }

    void Activate() override; // this function and the next three are in lifecycle.cpp
    void Deactivate() override;
    void Suspend() override;
    void Resume() override;
    bool ShowsSceneFx() const override { return true; }
    // While the user drives to record a ghost, `driveStart` gets the start that the user has chosen, and the view of
    // the camera. Otherwise returns false.
    bool GetDriveStart(SDriveStart* driveStart) const override;
    CMwRoutineOf<EEditorStatus> RunEditor() override;                   // defined in tasks.cpp
    void DrawHelpers(const SEditorHelperDrawContext& context) override; // defined in frame.cpp
    bool OnInputEvent(const SInputValue& event) override;               // defined in commands.cpp
    bool HasInterfaceFocus() const override;

    // The number of a command is its place in the table of commands.cpp. The class members that run the commands have
    // the ids from 0x030B1008 on.
    static constexpr u32 kCommandCount = 45;
    enum ECommand : u32 { kTimeFirstFrame = 7, kClipInsert = 9 }; // commands that the editor may run when it opens
    static const char* GetCommandName(u32 command);
    void QueueCommand(u32 command) { m_Queue.push_back(command); }
    bool IsCommandAvailable(u32 command) const;
    void RunCommand(u32 command);

    bool IsModal() const;
    bool IsBusy() const;
    bool CanEdit() const { return EditedClip && !IsModal(); }

    // Times are in seconds. SetTime stops the clip, and deselects the key unless the time line is being dragged.
    float GetTime() const { return MediaClipPlayer ? MediaClipPlayer->GetTime() : 0; }
    void SetTime(float time);
    float GetFrameRate() const;
    s32 TimeToFrame(float time) const;
    float FrameToTime(s32 frame) const { return float(frame) / GetFrameRate(); }
    void Play();
    void StopPlaying();

    // The indices of the selected clip, track, block and key, -1 for none. Indices of things that do not exist become
    // -1.
    const SSelection& GetSelection() const { return m_Selection; }
    void SetSelection(const SSelection& selection);
    void Select(s32 track, s32 block = -1, s32 key = -1) { SetSelection({ m_Selection.Clip, track, block, key }); }
    CGameCtnMediaTrack* GetSelectedTrack() const;
    CGameCtnMediaBlock* GetSelectedBlock() const;
    template <class T> T* GetSelectedBlockOfKind() const
    {
        CGameCtnMediaBlock* const block = GetSelectedBlock();
        return NodAs<T>(block);
    }
    CGameCtnGhost* GetSelectedGhost() const;
    // Returns the trigger of the edited clip, or null if the clip is in no group.
    SGameCtnMediaClipTrigger* GetTrigger() const;

    // Changes. New tracks, blocks and keys become selected.
    bool CanInsertBlockKind(s32 track, u32 kind) const; // `track` -1: a new track
    // Some kinds of blocks may lie in one track of a clip only. Cameras of all kinds count as one such kind. Returns
    // true if `kind` is such a kind, and has blocks in another track, but none in `track`.
    bool IsKindTakenByOtherTrack(s32 track, u32 kind) const;
    void AddTrack(CGameCtnMediaTrack* track);
    void RemoveTrack(s32 track);
    void InsertNewBlock(s32 track, u32 kind);
    void InsertKey();
    void StoreValues();   // stores the values on the screen into the selected key, if there is one
    void OnClipChanged(); // updates the clip player, and marks the map as modified if the clip belongs to it
    // Numbers the ghosts in imported `tracks` after those that the editor already has, and changes the cameras in these
    // tracks accordingly, so that they still look at the same ghosts.
    void NumberGhostsOf(std::span<const CMwNodRef<CGameCtnMediaTrack>> tracks);
    // To be called after a change of the ghost's name, skin or lights.
    void RefreshSelectedGhost();
    // Fits the length of the selected sound block to the time for which its sound plays, as far as the next block
    // allows. If the sound loops, the block keeps its length.
    void FitSoundBlockLength();
    // Must be called after each change, even of a clip that belongs to no map, because undo needs to know of it, too.
    void MarkMapAsModified() const;
    void ReloadClip(); // loads the clip into the clip player, together with the ghosts of GhostList
    // Loads the clip again, and goes back to `selection` and `time`. Call it after another clip was shown, or after the
    // content of the clip was replaced.
    void ShowAgain(const SSelection& selection, float time);

    void SetEditionMode(u32 mode);
    void ShowMessage(std::u16string_view text, std::u16string_view argument = {}) const;
    void Refresh(); // updates the editor's screen
    void SetUiVisible(bool isVisible);
    void OnClipRow(u32 row) { SetSelection({ s32(row) }); }
    void OnTrackRow(u32 row) { Select(s32(row)); }
    void OnTrackPageChanged(u32 page);
    // returns how long the map's intro or podium clip usually is, in seconds, or 0 if another clip is edited
    float GetUsualIntroOrPodiumLength() const;
    bool IsClipCameraChosen() const { return IsCameraClip && EditedClip && EditedClip->HasCameraBlock(); }
    CGameCtnChallenge* GetMap() const; // may be null

    CMwNodRef<CGameCtnZizuzUzevedaContext> ZizuzUzevedaContext;
    CMwNodRef<CGameCtnMediaClip> EditedClip;
    CMwNodRef<CGameCtnMediaClipGroup> EditedClipGroup; // null if a single clip is edited
    CMwNodRef<CGameCtnMediaClipPlayer> MediaClipPlayer;
    CMwNodRef<CGameCtnMediaClipViewer> ClipViewer; // plays the preview; null while there is none
    // ghosts that are shown together with the edited clip, but do not belong to it
    CFastBuffer<CMwNodRef<CGameCtnGhost>> GhostList;
    u32 ZizuzUzevedaGhostRefIndex = 0; // the ghost in GhostList whose run starts the clips
    u32 EditionMode = kNoMode;
    float EntryPlaySpeed = 1;
    bool ButIsLooping = true, SnapTimeToFrames = false;
    bool IsSimpleMode = false; // the simple editor of replays, in which the player only cuts them and changes cameras
    bool IsCameraClip = true;  // shows the clip through its own cameras, if it has any
    bool IsUiVisible = true;
    bool DrawGhostPaths = false, DrawCameraPaths = false;
    EFxColorsZ FxColorsZMode = EFxColorsZ::Near;
    // The view of the free camera when the editor opens.
    SCameraOrbital InitialCameraLocation{ { 500, 0, kPi / 4, { 200, 0, 200 } }, { .Fov = 60 } };
    CMwNodRef<CGameSafeFrame> SafeFrame;
    CMwNodRef<CGameCtnMediaBlockEditor> BlockEditor; // the extra editor of the selected block, or null
    CMwNodRef<CGamePopUp> PopupMenu;

    // ChooseFile lets the user choose one of `files`, and returns the index of the chosen file. For the entry
    // `nothing`, ChooseFile returns a higher number, and if the user cancels, no value.
    using CFiles = std::vector<CMwNodRef<CSystemPackDesc>>;
    using CFileChoice = std::optional<u32>;
    std::function<CMwRoutineOf<CFileChoice>(CFiles files, const char16_t* title, const char16_t* nothing)> ChooseFile;
    // Lets the user drive from CurrentRecordingStart, and activates the editor again afterwards. This function is null
    // if the user cannot drive here.
    std::function<CMwRoutineOf<CMwNodRef<CGameCtnGhost>>()> RecordGhostHook;
    std::optional<GmIso4> CurrentRecordingStart;

    void StartGroupPreview(); // defined in tasks.cpp
    void StopGroupPreview();
    // Returns a copy of the edited clip for a preview, a video or a picture. The ghosts of GhostList are in this copy,
    // too. If the copy has no camera, it gets one with the view of the free camera.
    CMwNodRef<CGameCtnMediaClip> BuildShootClip();

    const std::unique_ptr<CEditedValues> Values;
    const std::unique_ptr<CTrackerCameras> Cameras;
    const std::unique_ptr<CMapModes> MapModes;
    const std::unique_ptr<CFilmUndo> Undo;
    std::unique_ptr<CTrackerScreen> Screen; // null while the editor is not active

private:
    friend struct SMediaTrackerCommands;
    friend struct SMediaTrackerMembers;

    void ButExportClip(); // defined in clip_dialogs.cpp
    void ButExportClip_OnOk();
    void ButImportClip();
    void ButImportClip_OnOk();
    void ButImportGhosts();
    void ButImportGhosts_OnOk();
    void ClipRemove_Ok();
    void TrackRemove_Ok();
    void BlockRemove_Ok();
    void SafeFrameCreate();
    void SafeFrameDestroy() { SafeFrame = {}; }

    const CFastBuffer<CMwNodRef<CGameCtnMediaClip>>& ListClips() const;
    const CFastBuffer<CMwNodRef<CGameCtnMediaTrack>>& ListTracks() const;
    bool ShowsPlayerNames() const;
    void ShowPlayerNames(bool areShown);

    void ShowScreen(bool isVisible);
    void OpenDocument();
    void ApplyContextSelection();
    void SelectClip(s32 clip);
    std::vector<CMwNodRef<CGameCtnMediaBlock>> CollectGhostBlocks() const;
    void UpdateGhostNumbers();
    void StopAndMoveTo(float time);
    void LoadValues();
    void OpenBlockEditor();
    void OnEndOfClip();
    void RunQueue();
    void FitSafeFrameToView();
    void PlayFrame(const SEditorHelperDrawContext& context);
    void DrawPaths(const SSceneHelperDrawSet& visuals) const;
    void SelectShownBlock();

    SSelection m_Selection{ .Clip = -1 };
    // cameras know the first of these ghosts as number 1, because number 0 is the local player
    std::vector<CMwNodRef<CGameCtnMediaBlock>> m_GhostBlocks;
    std::vector<u32> m_Queue;
    bool m_IsSettingTime = false;
    bool m_MustShowValidateMessage = false;
    // whether the editor has hidden the safe frame, which it does while it is suspended
    bool m_MustRestoreSafeFrame = false;
    u32 m_OpenedAtMs = 0;
    std::shared_ptr<void> m_GroupPreview, m_HighQuality, m_Stereo; // each effect lasts until its pointer is reset
    CMwNodRef<CGameHud3d> m_PlayerNames;                           // made by the editor if the scene has no Hud3d
};
