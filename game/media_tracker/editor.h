#pragma once

#include "game/clips/clip_group.h"
#include "game/clips/clip_player.h"
#include "game/clips/tracker_context.h"
#include "game/editors/editor.h"

#include <functional>
#include <optional>

class CEditedValues;
class CGameCtnGhost;
class CGameCtnMediaBlockEditor;
class CTrackerCameras;
class CTrackerScreen;
class CMapModes;

// A colour effect has colours for what is near and for what is far: those that the user edits.
enum class EFxColorsZ : u32 { Near, Far };
template <> inline constexpr SMwEnum EnumOf<EFxColorsZ> = { "", { "|FxColors|Near", "|FxColors|Far" } };

// Edits cut scenes, the media tracker: one clip, or in turn those that start in the cells of a map. A player shows the
// clip meanwhile; the present time is his. Most of what the user does is one of 45 commands: buttons and keys queue
// them, and the next frame runs them. What takes longer ends the run for a moment.
class CGameCtnZizuzUzeveda : public CGameCtnEditor {
    MW_CLASS(CGameCtnZizuzUzeveda, CGameCtnEditor)

    // A selected block sets one of the other values, by its kind.
    enum EEditionMode : u32 { kNoMode = 0, kRecordGhost = 14, kTriggers = 15, kGroupPreview = 17, kFurtherModal = 26 };
    using SSelection = CGameCtnZizuzUzevedaContext::SSelection;

    CGameCtnZizuzUzeveda();
    ~CGameCtnZizuzUzeveda() override;
    void SetContext(CGameCtnZizuzUzevedaContext* context) { ZizuzUzevedaContext = context; } // before it is active
    void SetInitialCameraLocation(const SCameraOrbital& camera) { InitialCameraLocation = camera; }

    void Activate() override; // lifecycle.cpp
    void Deactivate() override;
    void Suspend() override;
    void Resume() override;
    bool ShowsSceneFx() const override { return true; }
    bool GetView(SView* view) const override;                           // where somebody drives for a clip
    CMwRoutineOf<EEditorStatus> RunEditor() override;                   // tasks.cpp
    void DrawHelpers(const SEditorHelperDrawContext& context) override; // frame.cpp
    bool OnInputEvent(const SInputValue& event) override;               // commands.cpp
    bool HasInterfaceFocus() const override;

    // By its place in the table, as members from 0x030B1008 on have it.
    static constexpr u32 kCommandCount = 45;
    enum ECommand : u32 { kTimeFirstFrame = 7, kClipInsert = 9 }; // some that the editor runs itself
    static const char* GetCommandName(u32 command);
    void QueueCommand(u32 command) { m_Queue.push_back(command); }
    bool IsCommandAvailable(u32 command) const;
    void RunCommand(u32 command);

    bool IsModal() const;
    bool IsBusy() const;
    bool CanEdit() const { return EditedClip && !IsModal(); }

    // Times in seconds. Whatever sets the time stops the clip, and no key stays selected.
    float GetTime() const { return MediaClipPlayer ? MediaClipPlayer->GetTime() : 0; }
    void SetTime(float time);
    float GetFrameRate() const;
    s32 TimeToFrame(float time) const;
    float FrameToTime(s32 frame) const { return float(frame) / GetFrameRate(); }
    void Play();
    void StopPlaying();

    // The indices of what is selected, -1 for none. What does not exist is never selected.
    const SSelection& GetSelection() const { return m_Selection; }
    void SetSelection(const SSelection& selection);
    void Select(s32 track, s32 block = -1, s32 key = -1) { SetSelection({ m_Selection.Clip, track, block, key }); }
    CGameCtnMediaTrack* GetSelectedTrack() const;
    CGameCtnMediaBlock* GetSelectedBlock() const;
    template <class T> T* GetSelectedBlockOfKind() const
    {
        CGameCtnMediaBlock* const block = GetSelectedBlock();
        return block && block->IsKindOf(ClassIdOf<T>) ? static_cast<T*>(block) : nullptr;
    }
    CGameCtnGhost* GetSelectedGhost() const;
    SGameCtnMediaClipTrigger* GetTrigger() const; // of the edited clip; null for one without a group

    // Changes. Whatever is new is selected.
    bool CanInsertBlockKind(s32 track, u32 kind) const; // a track of -1: a new one
    bool IsKindOfOtherTrack(s32 track, u32 kind) const; // of those that lie in one track of a clip
    void AddTrack(CGameCtnMediaTrack* track);
    void RemoveTrack(s32 track);
    void InsertNewBlock(s32 track, u32 kind);
    void InsertKey();
    void OnClipChanged(); // its player and its map follow, and so does the screen
    // Their cameras look at the ghosts that came with them.
    void TakeGhostsOf(std::span<const CMwNodRef<CGameCtnMediaTrack>> tracks);
    void ReattachGhost();  // the selected one: it is shown as its model has become
    void OnSoundChanged(); // of the selected block, which lasts as long as it plays
    void MarkModified() const;
    void ReloadClip(); // into the player, with the ghosts that are shown beside it

    void SetEditionMode(u32 mode);
    void ShowMessage(std::u16string_view text, std::u16string_view argument = {}) const;
    void Refresh(); // the screen
    void SetUiVisible(bool isVisible);
    void OnClipRow(u32 row) { SetSelection({ s32(row) }); }
    void OnTrackRow(u32 row) { Select(s32(row)); }
    void OnTrackPage(u32 page);
    float GetUsualLength() const; // of the map's intro and podium, in seconds; 0: as long as its blocks
    bool HasClipCamera() const { return IsCameraClip && EditedClip && EditedClip->HasCameraBlock(); }
    CGameCtnChallenge* GetMap() const; // null for none

    CMwNodRef<CGameCtnZizuzUzevedaContext> ZizuzUzevedaContext;
    CMwNodRef<CGameCtnMediaClip> EditedClip;
    CMwNodRef<CGameCtnMediaClipGroup> EditedClipGroup; // null: the clip stands alone
    CMwNodRef<CGameCtnMediaClipPlayer> MediaClipPlayer;
    CMwNodRef<CGameCtnMediaClipViewer> ClipViewer;   // of a preview
    CFastBuffer<CMwNodRef<CGameCtnGhost>> GhostList; // shown beside the clip
    u32 ZizuzUzevedaGhostRefIndex = 0;               // the one whose run starts the clips
    u32 EditionMode = kNoMode;
    float EntryPlaySpeed = 1;
    bool ButIsLooping = true, SnapTimeToFrames = false;
    bool IsSimpleMode = false; // of a replay that its player cuts after the race
    bool IsCameraClip = true;  // it is seen through its own cameras
    bool IsUiVisible = true;
    bool DrawGhostPaths = false, DrawCameraPaths = false;
    EFxColorsZ FxColorsZMode = EFxColorsZ::Near;
    SCameraOrbital InitialCameraLocation{ { 500, 0, kPi / 4, { 200, 0, 200 } }, { .Fov = 60 } }; // of the free camera
    CMwNodRef<CGameSafeFrame> SafeFrame;
    CMwNodRef<CGameCtnMediaBlockEditor> BlockEditor; // null: the selected block has none
    CMwNodRef<CGamePopUp> PopupMenu;

    // The user chooses one of these files: its place, or none of them for "nothing". No answer when he cancels.
    using CFiles = std::vector<CMwNodRef<CSystemPackDesc>>;
    using CFileChoice = std::optional<u32>;
    std::function<CMwRoutineOf<CFileChoice>(CFiles files, const char16_t* title, const char16_t* nothing)> ChooseFile;
    // The user drives from the start that he has chosen, and the editor begins anew afterwards. Null: nobody can drive.
    std::function<CMwRoutineOf<CMwNodRef<CGameCtnGhost>>()> RecordGhostHook;
    std::optional<GmIso4> RecordingStart;

    void StartGroupPreview(); // tasks.cpp
    void StopGroupPreview();
    CMwNodRef<CGameCtnMediaClip> BuildShootClip(); // as it is seen now

    const std::unique_ptr<CEditedValues> Values;
    const std::unique_ptr<CTrackerCameras> Cameras;
    const std::unique_ptr<CMapModes> MapModes;
    std::unique_ptr<CTrackerScreen> Screen; // while it is active

private:
    friend struct SMediaTrackerCommands;
    friend struct SMediaTrackerMembers;

    void ButExportClip(); // clip_dialogs.cpp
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
    void ChooseDocument();
    void OpenSelection();
    void SelectClip(s32 clip);
    std::vector<CMwNodRef<CGameCtnMediaBlock>> CollectGhosts() const;
    void KeepGhostNumbers();
    void MoveTimeTo(float time);
    void LoadValues();
    void OpenBlockEditor();
    void OnEndOfClip();
    void RunQueue();
    void EditValues();
    void UpdateSafeFrame();
    void PlayFrame(const SEditorHelperDrawContext& context);
    void DrawPaths(const SSceneHelperDrawSet& visuals) const;
    void SelectShownBlock();

    SSelection m_Selection{ .Clip = -1 };
    std::vector<CMwNodRef<CGameCtnMediaBlock>> m_Ghosts; // as cameras number them
    std::vector<u32> m_Queue;
    bool m_IsSettingTime = false;
    bool m_AsksToValidate = false;
    bool m_IsSafeFrameHidden = false; // while the editor rests
    u32 m_StartTimeMs = 0;
    std::shared_ptr<void> m_GroupPreview, m_HighQuality, m_Stereo; // while they are held
    CMwNodRef<CGameHud3d> m_PlayerNames;                           // where no game has some
};
