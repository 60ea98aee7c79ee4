#pragma once

#include "core/gm/gm_box.h"
#include "game/asset_editors/animation/clip_state.h"
#include "game/asset_editors/animation/shown_body.h"
#include "game/editors/editor.h"
#include "plug/anim/anim_file.h"

class CAnimScreen;
class CControlListItem;
class CGameEditorAnimClip;
class CGameEditorTrigger;
class CPlugMapObjectPhyModel;
class CShownItem;
class SUndoStack;

// Edits an animation file on a character, one clip at a time, in a CGameEditorAnimClip. The clips of an item are those
// of its spots, and triggers say where a character begins to use a spot. Buttons and keys queue commands, which
// DrawHelpers runs. While a command asks the user something, the editor itself does not run: see PostTask.
class CGameEditorAnim : public CGameCtnEditor {
    MW_CLASS(CGameEditorAnim, CGameCtnEditor)

    struct SStart {
        CMwNodRef<CPlugAnimFile> AnimFile = {}; // null: the character's own animations
        u32 Spot = kNoAnimIndex;
        // where the character stands; if this is the origin, GetStartLocation chooses another place
        GmIso4 Location = {};
        bool IsFromMapEditor = false;
    };
    CGameEditorAnim() : CGameEditorAnim(SStart()) {}
    explicit CGameEditorAnim(SStart start);
    ~CGameEditorAnim() override;

    void InitEditor(CGameCtnApp& app) override;
    void UninitEditor() override;
    void Suspend() override;
    void Resume() override;
    static constexpr EEditorStatus kBackToMap{ 15 };
    CMwRoutineOf<EEditorStatus> RunEditor() override; // defined in anim_tasks.cpp
    bool OnInputEvent(const SInputValue& event) override;
    void ReleaseHeldInputs() override;
    void DrawHelpers(const SEditorHelperDrawContext& context) override;

    // Commands are known by their places in the table of anim_commands.cpp. They are also members, from 0x03157003 on.
    static constexpr u32 kCommandCount = 59;
    struct SCommandState {
        bool IsShown, IsAvailable;
    };
    static const char* GetCommandName(u32 command);
    static const char16_t* GetCommandToolTip(u32 command);
    SCommandState GetCommandState(u32 command) const;
    void QueueCommand(u32 command) { m_Queue.push_back(command); }
    bool IsBusy() const; // returns true while something in the view is dragged, or a spot is previewed

    // These functions take an index. With kNoAnimIndex, SelectClip selects no clip, and SelectSpot no spot. SelectPhase
    // needs a phase that exists.
    void SelectClip(u32 clip);
    void SelectSpot(u32 spot);
    void SelectPhase(u32 phase);
    u32 GetSpot() const { return m_Spot; }
    bool IsSpotSelected() const { return AnimFile && m_Spot < AnimFile->PhasedClips.size(); }
    // Returns AnimFile, or null if AnimFile is a copy of the character's animations.
    CPlugAnimFile* GetOwnFile() const { return m_HasOwnFile ? AnimFile.Get() : nullptr; }
    CPlugMapObjectPhyModel* GetItemModel() const;

    // Shows the character with `skin`, or with its usual look if `skin` is null. Changes to the character's own
    // animations are lost.
    void LoadCharacter(CSystemFid* skin);
    void OpenAnimations(const CMwNodRef<CPlugAnimFile>& file, CFastStringInt name);
    void ImportItem(const CMwNodRef<CGameCtnObjectInfo>& item, CSystemFid& file); // `file` holds the item

    CMwNodRef<CPlugAnimFile> AnimFile;
    CMwNodRef<CGameEditorAnimClip> ClipEditor; // null while no clip is open
    u32 ClipIndex = kNoAnimIndex;
    CFastBuffer<CMwNodRef<CControlListItem>> ClipList_Items, SpotList_Items, TrackList_Items; // TrackList: always empty

private:
    friend struct SAnimCommands;
    friend struct SAnimTasks;
    friend struct SAnimEditorMembers;
    // If a task returns Running, the editor goes on.
    using FTask = CMwRoutineOf<EEditorStatus> (*)(CMwNodRef<CGameEditorAnim>);

    void PostTask(FTask task);
    void RunQueue();
    EMwParamResult ModelOpenFromName(const CFastStringInt& name);
    EMwParamResult ClipSelect(const CFastString& name);

    void FillLists();
    bool ListsPhases() const; // true: the list shows the phases of the spot, not all clips
    void OnClipRow(u32 row) { ListsPhases() ? SelectPhase(row) : SelectClip(row); }
    void SelectClipInList();
    void SelectFirstSpotOrClip();

    // The character and its clip.
    GmIso4 GetStartLocation() const;
    void MakeClipEditable(); // makes the selected clip editable, unless the editor was started with the clip's file
    void CloseClipEditor();
    void OpenSelectedClipIfNew();
    void ArchiveState(CClassicArchive& archive);
    void SetFullScreen(bool isFull);

    // Spots. Defined in anim_spots.cpp.
    void AddSpot();
    void RemoveSelectedSpot();
    void ChangeSpot(void (*change)(CPlugAnimFile& file, u32 spot)); // calls `change` for the selected spot
    void SwitchSpotType();
    void CopyFormerPhaseEndPose();
    void StartSpotPreview();
    void UpdateSpotPreview();
    void ToggleTriggerEditing();
    void AddTrigger();
    GmIso4 GetFirstTriggerLocation() const; // only while an item is shown
    void UpdateItemTriggers(const SEditorHelperDrawContext& context);
    CMwId GetSpotName() const { return IsSpotSelected() ? AnimFile->PhasedClips[m_Spot].Name : CMwId(); }

    // Copied and stored poses: anim_poses.cpp
    void CopyPose();
    void PastePose();
    void StorePose();
    void RemoveStoredPose();
    void PasteStoredPose(bool keepsHips);
    void SelectAndPasteStoredPose(u32 pose);

    void Notice(std::u16string_view text, SGameEditorNotices::EColor color);

    // Returns a number that changes with the animations and the item, to find unsaved changes.
    u64 ComputeDigest() const;
    void MarkAsSaved() { m_SavedDigest = ComputeDigest(); }

    const SStart m_Start;
    bool m_HasOwnFile = false;
    u32 m_Spot = kNoAnimIndex, m_Phase = 0, m_StoredPose = kNoAnimIndex;
    bool m_IsFullScreen = false;
    std::vector<u32> m_Queue;
    FTask m_Task = nullptr;

    SAnimCharacter m_Character;
    GmBoxAligned m_DrawnRefBox;
    GmIso4 m_StartLocation;
    std::unique_ptr<CShownBody> m_Body;
    struct SOpenAttempt {
        CPlugAnimFile* File = nullptr;
        CPlugSolid2Model* Model = nullptr;
        u32 Clip = kNoAnimIndex;
        bool operator==(const SOpenAttempt&) const = default;
    } m_LastOpenAttempt; // what OpenSelectedClipIfNew has last tried to open
    SGameEditorAnimClipOptions m_OptionsForNextClip;
    std::shared_ptr<SUndoStack> m_UndoStack;
    std::optional<SCameraOrbitalKey> m_View; // the camera's orbit when the last clip was closed
    std::unique_ptr<CAnimScreen> m_Screen;
    CFastBuffer<CMwNodRef<CControlListItem>> m_PoseItems;

    CMwNodRef<CGameCtnObjectInfo> m_Item;
    CMwNodRef<CSystemFid> m_ItemFile;
    u64 m_SavedDigest = 0;
    u64 m_ItemFileTime = 0; // when m_ItemFile was written, as known at the last import or save
    CFastStringInt m_ItemOrAnimName;
    std::unique_ptr<CShownItem> m_ShownItem;
    CMwNodRef<CGameEditorTrigger> m_Triggers; // null unless triggers are edited, in place of poses
    std::optional<u32> m_PreviewedPhase;

    struct SCopiedPose {
        SAnimClipMoment Moment;
        CMwNodRef<CPlugSkel> Skel;
        CFastBuffer<u32> SelectedJoints; // the joints that were selected when the pose was copied
    };
    std::optional<SCopiedPose> m_CopiedPose;
};
