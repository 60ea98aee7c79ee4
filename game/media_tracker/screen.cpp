/*
 * Connects the interface scene of the media tracker with its editor. A table pairs named controls
 * with named members of the editor; the constructor finds these controls, binds them and remembers
 * them. After that, Refresh brings the whole screen in line with the selection, while Update
 * handles what depends on available commands and on playback. The time line reaches the editor
 * through an object of its own, which checks that editing is allowed before it changes the clip.
 * The scene belongs to the shared resources and is used again by later editors, so the destructor
 * takes out the callbacks and list cards.
 */
#include "game/media_tracker/screen.h"

#include "control/editors/color_chooser2.h"
#include "control/entry.h"
#include "game/application/ctn_app.h"
#include "game/cameras/game_camera.h"
#include "game/cards/card.h"
#include "game/clips/block_kinds.h"
#include "game/map/document/challenge.h"
#include "game/media_tracker/clip_edits.h"
#include "game/media_tracker/edited_values.h"
#include "game/media_tracker/film_undo.h"
#include "game/menus/list_rows.h"
#include "game/resources.h"
#include "scene/pocs/camera.h"
#include "scene/scene2d.h"
#include "scene/sector.h"
#include "system/archive_nod.h"

#include <algorithm>

// What the time line shows and changes.
class CTrackerScreen::CTimeLineIo : public CControlTimeLine2::SIo {
public:
    explicit CTimeLineIo(CGameCtnZizuzUzeveda& editor) : m_Editor(editor) {}

    u32 GetTrackCount() override { return m_Editor.EditedClip ? u32(m_Editor.EditedClip->Tracks.size()) : 0; }
    bool IsTrackReadOnly(u32 track) override { return !CanEdit() || GetTrack(track).IsReadOnly; }
    u32 GetBlockCount(u32 track) override { return u32(GetTrack(track).Blocks.size()); }
    float GetBlockStart(u32 track, u32 block) override { return GetBlock(track, block).GetStart(); }
    float GetBlockEnd(u32 track, u32 block) override { return GetBlock(track, block).GetEnd(); }
    void GetBlockColor(u32 track, u32 block, GmColor* color) override
    {
        *color = GetMediaBlockKind(GetBlock(track, block).GetClassId()).Color;
    }
    u32 GetKeyCount(u32 track, u32 block) override { return GetBlock(track, block).GetKeyCount(); }
    float GetKeyTime(u32 track, u32 block, u32 key) override { return GetBlock(track, block).GetKeyTime(key); }

    void ChangeTime(float time) override
    {
        // A negative index means that nothing is selected at that level. The test avoids a new
        // selection at each change of the time when there is no key to deselect.
        const auto [clip, track, block, key] = m_Editor.GetSelection();
        if (key >= 0) m_Editor.Select(track, block); // deselects the key, because the user now sees another time
        m_Editor.SetTime(time);
    }
    void SetBlockStart(u32 track, u32 block, float time) override
    {
        if (!CanEdit()) return;
        MoveBlock(GetTrack(track), block, time);
        m_Editor.OnClipChanged(); // the moved block may make the clip longer
    }
    void SetKeyTime(u32 track, u32 block, u32 key, float time) override
    {
        if (!CanEdit()) return;
        GetBlock(track, block).SetKeyTime(key, time);
        m_Editor.OnClipChanged();
        // The editor's time follows the moved key, so that the view shows the moment where the key
        // now is. ShowTime is needed too, because Update passes the time on to the time line only
        // during playback.
        m_Editor.SetTime(time);
        m_Editor.Screen->ShowTime(time);
    }
    void Select(s32 track, s32 block, s32 key) override
    {
        // Tests IsReadOnly and not CanEdit, so the user can still select things while only the
        // editor's own CanEdit forbids changes.
        if (!IsReadOnly()) m_Editor.Select(track, block, key);
    }
    // Works in two stages. A key of any block with the same class as the selected one is passed to
    // LoadKey. Only if the picked block is the selected block itself, and a key is selected there,
    // is the key's value copied as well: with key 2 selected, picking key 0 of that block calls
    // CopyKeyValue(0, 2).
    void PickKey(u32 track, u32 block, u32 key) override
    {
        CGameCtnMediaBlock& picked = GetBlock(track, block);
        const CGameCtnMediaBlock* const selected = m_Editor.GetSelectedBlock();
        if (!CanEdit() || !selected) return;
        if (picked.GetClassId() == selected->GetClassId()) m_Editor.Values->LoadKey(picked, key);
        // A click with Ctrl on a key of the selected block copies the whole value of this key to the selected one.
        // LoadKey is not enough for that, because some blocks, such as triangles, have no values that it could load.
        const s32 to = m_Editor.GetSelection().Key;
        if (&picked != selected || to < 0) return;
        picked.CopyKeyValue(key, u32(to));
        m_Editor.MarkMapAsModified();
    }
    void Copy(s32 track, s32 block, s32 key) override
    {
        if (IsReadOnly()) return;
        // Only a block without a key can be copied: Copy(1, 2, -1) keeps block 2 of track 1, while
        // Copy(1, 2, 0) or a track alone empties m_Copied, so that Paste cannot insert an older
        // block by surprise. This holds a reference to the block and no duplicate, so changes made
        // to the block before Paste appear in the pasted one.
        m_Copied = track >= 0 && block >= 0 && key < 0 ? &GetBlock(u32(track), u32(block)) : nullptr;
    }
    void Paste(s32, s32, s32) override // inserts the copied block into the selected track, at the present time
    {
        CGameCtnMediaTrack* const track = m_Editor.GetSelectedTrack();
        // Takes the block out of m_Copied before the checks, so one Copy serves one Paste, even if
        // that Paste then inserts nothing.
        const CMwNodRef<CGameCtnMediaBlock> copied = std::exchange(m_Copied, {});
        if (!CanEdit() || !copied || !track) return;
        if (m_Editor.IsKindTakenByOtherTrack(m_Editor.GetSelection().Track, copied->GetClassId())) return;
        // The track needs a node of its own. If the same block were inserted twice, moving a key
        // in one place would move it in the other. Cloning can fail, hence the test of `copy`
        // below.
        const CMwNodRef<CGameCtnMediaBlock> copy = CloneNodViaArchive(*copied);
        const float start = m_Editor.GetTime();
        // The pasted block keeps the length of the copied one. A block from 4 to 7 that is pasted
        // at time 10 ends at 10 + 7 - 4 = 13. The result kNone means that the track did not take
        // the block, and then the clip has not changed.
        if (copy && InsertBlock(*track, *copy, start, start + copied->GetEnd() - copied->GetStart()) != track->kNone)
            m_Editor.OnClipChanged();
    }

    // Drops the copied block if it belongs to `clip`. The reference in m_Copied would otherwise
    // keep the block alive and let the user paste it after its clip is gone. A block copied from
    // another clip stays available.
    void ForgetCopyOf(const CGameCtnMediaClip& clip)
    {
        const auto blocks = clip.CollectBlocks();
        if (std::ranges::find(blocks, m_Copied.Get()) != blocks.end()) m_Copied = {};
    }

    // Tells whether the time line as a whole takes no changes, which includes simple mode and an
    // editor without a context. CanEdit is stricter, because it also asks the editor whether it
    // allows changes at present. Methods that change blocks or keys use CanEdit.
    bool IsReadOnly() const
    {
        return m_Editor.IsSimpleMode || !m_Editor.ZizuzUzevedaContext || m_Editor.ZizuzUzevedaContext->IsReadOnly;
    }

private:
    bool CanEdit() const { return !IsReadOnly() && m_Editor.CanEdit(); }
    // GetTrack and GetBlock check nothing. Callers must pass indices below GetTrackCount and
    // GetBlockCount, and there must be an edited clip. Without one GetTrackCount returns 0, so
    // that no track index is valid.
    CGameCtnMediaTrack& GetTrack(u32 track) const { return *m_Editor.EditedClip->Tracks[track]; }
    CGameCtnMediaBlock& GetBlock(u32 track, u32 block) const { return *GetTrack(track).Blocks[block]; }

    CGameCtnZizuzUzeveda& m_Editor;
    CMwNodRef<CGameCtnMediaBlock> m_Copied;
};

// When the user may use a control that runs no command. kWithClip: only while a clip is edited. While the editor is
// modal (IsModal), only controls with kAnyTime can be used, and the control that ends the mode.
enum EUse : u8 { kWithClip, kUnmodal, kAnyTime, kNever }; // kNever: the control shows something, but takes no input

// One line of the table below. The frame is part of the key because control names repeat:
// EntryPosX, for example, exists in the frames for images, texts and sounds. The names are looked
// up in the scene and in the editor at run time, so a changed name on either side must be changed
// here as well.
struct CTrackerScreen::SControlRow {
    const char *Frame, *Control, *Member;
    EUse Use = kWithClip;
    u32 EndedMode = CGameCtnZizuzUzeveda::kNoMode; // the modal EditionMode that the control ends, if any
};

// clang-format off
#define CAMERA_ROWS(frame, name) \
    { frame, "EntryPosX" name, "CamPosX" name }, { frame, "EntryPosY" name, "CamPosY" name }, { frame, "EntryPosZ" name, "CamPosZ" name }, \
    { frame, "EntryPitch" name, "CamPitch" name }, { frame, "EntryYaw" name, "CamYaw" name }, { frame, "EntryRoll" name, "CamRoll" name }, \
    { frame, "EntryFov" name, "CamFov" name }, { frame, "EntryNearZ" name, "CamNearZ" name }, \
    { frame, "EntryTargetPosX" name, "CamTargetPosX" name }, { frame, "EntryTargetPosY" name, "CamTargetPosY" name }, \
    { frame, "EntryTargetPosZ" name, "CamTargetPosZ" name }, \
    { frame, "EntryAnchor" name, "CamAnchorName" name, kNever }, { frame, "EntryTarget" name, "CamTargetName" name, kNever }, \
    { frame, "ButtonPrevAnchor", "ButCamAnchorPrev" }, { frame, "ButtonNextAnchor", "ButCamAnchorNext" }, \
    { frame, "ButtonPrevTarget", "ButCamTargetPrev" }, { frame, "ButtonNextTarget", "ButCamTargetNext" }, \
    { frame, "ButtonUseAnchorOrientation" name, "CamUseAnchorOrientation" name }, \
    { frame, "ButtonAnchorVisible" name, "CamIsAnchorVisible" name }
// Here only the member gets the prefix, since the control names are the same in each frame. The
// compiler joins adjacent literals, so PLACE_ROWS("FrameBlockText", "Text") starts with {
// "FrameBlockText", "EntryPosX", "TextPosX" }.
#define PLACE_ROWS(frame, name) \
    { frame, "EntryPosX", name "PosX" }, { frame, "EntryPosY", name "PosY" }, { frame, "EntryDepth", name "Depth" }, \
    { frame, "EntryRot", name "Rot" }, { frame, "EntryScaleX", name "ScaleX" }, { frame, "EntryScaleY", name "ScaleY" }
// The suffix separates the two sets of members: "" gives FxColorsHue for the near frame, and "F"
// gives FxColorsHueF for the far one.
#define COLOR_ROWS(frame, suffix) \
    { frame, "SliderInverseRGB", "FxColorsInverseRGB" suffix }, { frame, "SliderHue", "FxColorsHue" suffix }, \
    { frame, "SliderSaturation", "FxColorsSaturation" suffix }, { frame, "SliderBrightness", "FxColorsBrightness" suffix }, \
    { frame, "SliderContrast", "FxColorsContrast" suffix }, { frame, "SliderModulateR", "FxColorsModulateR" suffix }, \
    { frame, "SliderModulateG", "FxColorsModulateG" suffix }, { frame, "SliderModulateB", "FxColorsModulateB" suffix }
// Makes two rows for one member, so that the user can type a value or drag it. With the name
// SepMax, both EntrySepMax and SliderSepMax are bound to StereoSepMax.
#define BOTH_ROWS(frame, name, member) { frame, "Entry" name, member }, { frame, "Slider" name, member }

// The controls of the editor, with the member that each one shows or calls. `Use` does not matter for commands: their
// controls are visible while the command is available.
constinit const CTrackerScreen::SControlRow CTrackerScreen::s_Rows[] = {
    { "FrameGeneral", "ButtonExit", "ButExit" },
    { "FrameGeneral", "ButtonSave", "ButSave", kUnmodal },
    { "FrameGeneral", "ButtonShootVideo", "ButShootVideo" },
    { "FrameGeneral", "ButtonShootScreen", "ButShootScreen" },
    { "FrameGeneral", "ButtonComputeShadows", "ButComputeShadows" },
    { "FrameGeneral", "ButtonDisplayPlayerNames", "IsDisplayPlayerNames" },
    { "FrameGeneral", "Button3dPreview", "But3dPreview" },
    { "FrameAdvancedGeneral", "ButtonImportClip", "ButImportClip" },
    { "FrameAdvancedGeneral", "ButtonImportGhosts", "ButImportGhosts" },
    { "FrameAdvancedGeneral", "ButtonExportClip", "ButExportClip" },
    { "FrameTimeButtons", "ButtonStop", "TimeStop" },
    { "FrameTimeButtons", "ButtonSlowForward", "TimeSlowForward" },
    { "FrameTimeButtons", "ButtonNormalForward", "TimeNormalForward" },
    { "FrameTimeButtons", "ButtonPlay", "TimePlay" },
    { "FrameTimeButtons", "ButtonFirstFrame", "TimeFirstFrame" },
    { "FrameTimeButtons", "ButtonLastFrame", "TimeLastFrame" },
    { "FrameTimeButtons", "ButtonShowFullTimeLine", "ButShowFullTimeLine" },
    { "FrameTimeButtons", "ButtonIsLooping", "ButIsLooping" },
    { "FrameTimeButtons", "EntryPlaySpeed", "EntryPlaySpeed" },
    { "FrameTimeButtons", "ButtonPrevFrame", "ButPrevFrame" },
    { "FrameTimeButtons", "ButtonNextFrame", "ButNextFrame" },
    { "FrameCamera", "ButtonCamClip", "ButClipCam" },
    { "FrameCamera", "ButtonCamFree", "ButFreeCam" },
    { "FrameCamera", "ButtonCamMoveFaster", "MoveFaster" },
    { "FrameCamera", "ButtonCamMoveSlower", "MoveSlower" },
    { "FrameCamera", "ButtonCamResetDir", "ButResetDir" },
    { "FrameCamera", "ButtonCamResetRoll", "ButResetRoll" },
    { "FrameEditing", "ButtonInsertBlock", "BlockInsert" },
    { "FrameEditing", "ButtonRemoveBlock", "BlockRemove" },
    { "FrameEditing", "ButtonInsertKey", "KeyInsert" },
    { "FrameEditing", "ButtonRemoveKey", "KeyRemove" },
    { "FrameEditing", "ButtonRemoveAllKeys", "KeyRemoveAll" },
    { "FrameEditing", "ButtonSmoothSpeed", "ButSmoothSpeed" },
    { "FrameSimpleEditing", "ButtonInsertCameraKey", "CameraKeyInsert" },
    { "FrameSimpleEditing", "ButtonCutAfter", "CutAfter" },
    { "FrameSimpleEditing", "ButtonCutBefore", "CutBefore" },
    { "FrameTimeLine", "EntryReplayTime", "ReplayTime" },
    { "FrameTimeLine", "ButtonPreview", "ButPreview" },
    { "FrameSimpleTimeLine", "EntryReplayTime", "ReplayTime" },
    { "FrameSimpleTimeLine", "ButtonPreview", "ButPreview" },
    { "FrameTrackListButtons", "ButtonAddTrack", "TrackInsert" },
    { "FrameTrackListButtons", "ButtonRemoveTrack", "TrackRemove" },
    { "FrameTrackListButtons", "ButtonRenameTrack", "TrackRename" },
    { "FrameTrackListButtons", "ButtonRecordGhost", "ButRecordGhost", kWithClip, CGameCtnZizuzUzeveda::kRecordGhost },
    { "FrameClipList", "ButtonAddClip", "ClipInsert" },
    { "FrameClipList", "ButtonRemoveClip", "ClipRemove" },
    { "FrameClipList", "ButtonRenameClip", "ClipRename" },
    { "FrameClipList", "ButtonTriggerMode", "ButTriggerMode", kWithClip, CGameCtnZizuzUzeveda::kTriggers },
    { "FrameClipList", "ButtonSetAsGlobalClip", "SetAsGlobalClip" },
    { "FrameClipGroupInfo", "ButtonPreviewClipGroup", "ButPreviewClipGroup", kUnmodal, CGameCtnZizuzUzeveda::kGroupPreview },
    { "FrameClipGroupInfo", "EnumRefGhost", "ZizuzUzevedaGhostRefIndex" },
    { "FrameClipInfo", "EnumClipTriggerCond", "ClipTriggerCond" },
    { "FrameClipInfo", "EntryClipTriggerCondValue", "ClipTriggerCondValue" },
    { "FrameTrackInfo", "EntryTrackName", "TrackName" },
    { "FrameTrackInfo", "ButtonKeepPlaying", "TrackKeepPlaying" },
    { "FrameBlockInfo", "EntryBlockStart", "BlockStart" },
    { "FrameBlockInfo", "EntryBlockEnd", "BlockEnd" },
    BOTH_ROWS("FrameBlock3dStereo", "SepMax", "StereoSepMax"),
    BOTH_ROWS("FrameBlock3dStereo", "SepUpToMax", "StereoSepUpToMax"),
    BOTH_ROWS("FrameBlock3dStereo", "ScreenDist", "StereoScreenDist"),
    { "FrameBlockFxColors", "SliderFxIntensity", "FxColorsFxIntensity" },
    { "FrameBlockFxColors", "EnumZMode", "FxColorsZMode" },
    { "FrameBlockFxColorsNearZ", "EntryZ", "FxColorsZ_Near" },
    COLOR_ROWS("FrameBlockFxColorsNearZ", ""),
    { "FrameBlockFxColorsFarZ", "SliderBlendZ", "FxColorsIntensityF" },
    { "FrameBlockFxColorsFarZ", "EntryZ", "FxColorsZ_Far" },
    COLOR_ROWS("FrameBlockFxColorsFarZ", "F"),
    { "FrameBlockFxBloom", "SliderFxIntensity", "FxBloomFxIntensity" },
    { "FrameBlockFxBloom", "SliderSensitivity", "FxBloomSensitivity" },
    { "FrameBlockFxBlurDepth", "EntryLensSize", "FxBlurDepthLensSize" },
    { "FrameBlockFxBlurDepth", "ButtonForceZ", "FxBlurDepthForceZ" },
    { "FrameBlockFxBlurDepth", "EntryFocusZ", "FxBlurDepthFocusZ" },
    { "FrameBlockCameraGame", "ButtonCameraGamePrev", "ButCamGamePrev" },
    { "FrameBlockCameraGame", "ButtonCameraGameNext", "ButCamGameNext" },
    { "FrameBlockCameraGame", "EntryCameraGameCur", "CamGameCur", kNever },
    { "FrameBlockCameraGame", "EntryTarget", "CamGameTargetName", kNever },
    { "FrameBlockCameraGame", "ButtonPrevTarget", "ButCamGameTargetPrev" },
    { "FrameBlockCameraGame", "ButtonNextTarget", "ButCamGameTargetNext" },
    { "FrameBlockTime", "EntryTimeValue", "TimeValue" },
    { "FrameBlockTime", "EntryTimeTangent", "TimeTangent" },
    CAMERA_ROWS("FrameBlockCameraPath", "CamPath"),
    { "FrameBlockCameraPath", "EntryWeightCamPath", "CamWeightCamPath" },
    CAMERA_ROWS("FrameBlockCameraCustom", "CamCustom"),
    { "FrameBlockCameraCustom", "EnumInterpolationCamCustom", "CamInterpCamCustom" },
    { "FrameBlockCameraCustom", "EntryLeftTangentXCamCustom", "CamLeftTangentXCamCustom" },
    { "FrameBlockCameraCustom", "EntryLeftTangentYCamCustom", "CamLeftTangentYCamCustom" },
    { "FrameBlockCameraCustom", "EntryLeftTangentZCamCustom", "CamLeftTangentZCamCustom" },
    { "FrameBlockCameraCustom", "EntryRightTangentXCamCustom", "CamRightTangentXCamCustom" },
    { "FrameBlockCameraCustom", "EntryRightTangentYCamCustom", "CamRightTangentYCamCustom" },
    { "FrameBlockCameraCustom", "EntryRightTangentZCamCustom", "CamRightTangentZCamCustom" },
    { "FrameBlockCameraFxShake", "EntryIntensityCamFxShake", "CamFxShakeIntensity" },
    { "FrameBlockCameraFxShake", "EntrySpeedCamFxShake", "CamFxShakeSpeed" },
    { "FrameBlockCameraFxScript", "ButtonEditScript", "ButtonEditCameraEffectScript", kAnyTime },
    { "FrameBlockCameraFxScript", "EntryKeyA", "CamFxScriptA" },
    { "FrameBlockCameraFxScript", "EntryKeyB", "CamFxScriptB" },
    { "FrameBlockCameraFxScript", "EntryKeyC", "CamFxScriptC" },
    { "FrameBlockImage", "EntryTrackImage", "TrackImage", kNever },
    PLACE_ROWS("FrameBlockImage", "Image"),
    { "FrameBlockImage", "SliderOpacityImage", "ImageOpacity" },
    { "FrameBlockImage", "ButtonChooseImage", "ButChooseImage" },
    { "FrameBlockText", "EntryTrackText", "TrackText" },
    PLACE_ROWS("FrameBlockText", "Text"),
    { "FrameBlockText", "SliderOpacity", "TextOpacity" },
    { "FrameBlockMusicEffect", "SliderMusicVolume", "MusicVolume" },
    { "FrameBlockMusicEffect", "SliderSoundVolume", "GlobalSoundVolume" },
    { "FrameBlockSound", "SliderVolume", "SoundVolume" },
    { "FrameBlockSound", "EntryPosX", "SoundPos.x" },
    { "FrameBlockSound", "EntryPosY", "SoundPos.y" },
    { "FrameBlockSound", "EntryPosZ", "SoundPos.z" },
    { "FrameBlockSound", "EntryTrackSound", "TrackSound", kNever },
    { "FrameBlockSound", "ButtonChooseSound", "ButChooseSound" },
    { "FrameBlockSound", "ButtonLooping", "SoundLooping" },
    { "FrameBlockSound", "EntryPlayCount", "SoundPlayCount" },
    { "FrameBlockSound", "ButtonIsMusic", "SoundIsMusic" },
    { "FrameBlockTransitionFade", "SliderOpacityTransFade", "TransFadeOpacity" },
    { "FrameBlockGhost", "EntryGhostName", "GhostName" },
    { "FrameBlockGhost", "EntryGhostSkin", "GhostSkin", kNever },
    { "FrameBlockGhost", "ButtonGhostSkinSelect", "ButGhostSkinSelect" },
    { "FrameBlockGhost", "EntryGhostRaceTime", "GhostRaceTime", kNever },
    { "FrameBlockGhost", "EntryStartOffset", "GhostStartOffset" },
    { "FrameBlockGhost", "ButtonNoDamage", "GhostNoDamage" },
    { "FrameBlockGhost", "ButtonNoLight", "GhostNoLight" },
    { "FrameBlockGhost", "ButtonForceTeamColor", "GhostForceTeamColor" },
    BOTH_ROWS("FrameBlockDOF", "FocusZ", "DofFocusZ"),
    BOTH_ROWS("FrameBlockDOF", "LensSize", "DofLensSize"),
    { "FrameBlockDOF", "EntryTarget", "DofTargetName", kNever },
    { "FrameBlockDOF", "ButtonPrevTarget", "ButDofTargetPrev" },
    { "FrameBlockDOF", "ButtonNextTarget", "ButDofTargetNext" },
    { "FrameBlockDOF", "EntryTargetPosX", "DofTargetPosX" },
    { "FrameBlockDOF", "EntryTargetPosY", "DofTargetPosY" },
    { "FrameBlockDOF", "EntryTargetPosZ", "DofTargetPosZ" },
    { "FrameBlockToneMapping", "EntryExposure", "ToneMapExposure" },
    { "FrameBlockToneMapping", "EntryMaxHDR", "ToneMapMaxHDR" },
    { "FrameBlockToneMapping", "EntryLightTrailScale", "ToneMapLightTrailScale" },
    { "FrameBlockBloomHdr", "EntryIntensity", "BloomHdrBloomIntensity" },
    { "FrameBlockBloomHdr", "EntryStreaksIntensity", "BloomHdrStreaksIntensity" },
    { "FrameBlockBloomHdr", "EntryStreaksAttenuation", "BloomHdrStreaksAttenuation" },
    { "FrameBlockTimeSpeed", "EntryTimeSpeed", "TimeSpeedValue" },
    { "FrameBlockDrovalink", "EntryDrovalink", "DrovalinkURL" },
    { "FrameBlockFxCameraMap", "EntryFileName", "FxCameraMapFileName" },
    { "FrameBlockFxCameraMap", "ButtonScreenShot", "ButFxCameraMapScreenShot" },
    { "FrameBlockFxCameraMap", "ButtonReloadFile", "ButFxCameraMapReloadFile" },
    { "FrameBlockDirtyLens", "SliderDirtIntensity", "DirtyLensIntensity" },
    { "FrameBlockColoringCapturable", "EntryCapturableIndex", "ColoringCapturableIndex" },
    { "FrameBlockColoringCapturable", "SliderHue", "ColoringCapturableHue" },
    { "FrameBlockColoringCapturable", "SliderGauge", "ColoringCapturableGauge" },
    { "FrameBlockColoringCapturable", "EntryEmblemIndex", "ColoringCapturableEmblemIndex" },
    { "FrameBlockColoringCapturable", "ButtonEmblemBlink", "ColoringCapturableEmblemBlink" },
    { "FrameBlockColoringBase", "EntryBaseIndex", "ColoringBaseBaseIndex" },
    { "FrameBlockColoringBase", "SliderHue", "ColoringBaseHue" },
    { "FrameBlockColoringBase", "SliderIntensity", "ColoringBaseIntensity" },
    { "FrameBlockFxCameraBlend", "SliderCaptureWeight", "FxCameraBlendCaptureWeight" },
    { "FrameBlockCamFxTracking", "ButtonTracking", "SelBlockCamFxTracking.TrackingEnabled" },
    { "FrameBlockCamFxTracking", "ButtonAutoFocus", "SelBlockCamFxTracking.AutoFocusEnabled" },
    { "FrameBlockCamFxTracking", "ButtonAutoZoom", "SelBlockCamFxTracking.AutoZoomEnabled" },
    { "FrameBlockCamFxTracking", "EntryMinDist", "SelBlockCamFxTracking.AutoZoomMinDist" },
    { "FrameBlockCamFxTracking", "EntryMaxDist", "SelBlockCamFxTracking.AutoZoomMaxDist" },
    { "FrameBlockCamFxTracking", "EntryMinFov", "SelBlockCamFxTracking.AutoZoomMinFov" },
    { "FrameBlockCamFxTracking", "EntryMaxFov", "SelBlockCamFxTracking.AutoZoomMaxFov" },
};
// clang-format on

// Sets what happens when the user stops typing in any entry below `control`.
static void SetOnEditionEnds(CControlBase& control, SMwBoundMethod<void, CControlEntry*> method)
{
    // Both tests run for each control, so the search also goes on below a control that is an entry
    // and a container at once. An empty method removes the callback, which is how the destructor
    // uses this function. Entries that are created later are not reached.
    if (auto* const entry = NodAs<CControlEntry>(&control)) entry->OnEditionEnds = method;
    if (auto* const container = NodAs<CControlContainer>(&control))
        for (const auto& child : container->GetChilds()) SetOnEditionEnds(*child, method);
}

CTrackerScreen::CTrackerScreen(CGameCtnZizuzUzeveda& editor)
    : m_Editor(editor), m_Io(std::make_unique<CTimeLineIo>(editor))
{
    CGameResources* const resources = editor.App ? editor.App->Resources.Get() : nullptr;
    CScene2d* const scene = resources ? resources->ZizuzUzevedaInterfaceFid.GetOrLoad() : nullptr;
    auto* const root = NodAs<CControlContainer>(scene ? scene->GetInterfaceRoot() : nullptr);
    // Without a root the screen stays empty: m_Scene, m_Root and the controls remain null.
    // Refresh, OnInputEvent, HasFocus and the destructor test for this.
    if (!root) return;
    m_Scene = scene;
    m_Root = root;
    if (editor.GameCamera && editor.GameCamera->SceneCamera) editor.GameCamera->SceneCamera->AddOverlay(*m_Scene);

    // Shows the controls now, because hidden ones have no size, and the last editor that used them has hidden them.
    SetShown(true);
    editor.SetViewRectFromCard(FindControlByName(m_Root.Get(), "QuadDrawRect"), *m_Scene);
    const char* const timeLineFrame = editor.IsSimpleMode ? "FrameSimpleTimeLine" : "FrameTimeLine";
    // The time lines of both modes are called TimeLine2, so the search must start at the frame of
    // the present mode and not at the root.
    m_TimeLine = FindNamed<CControlTimeLine2>(FindControlByName(m_Root.Get(), timeLineFrame), "TimeLine2");
    if (m_TimeLine) m_TimeLine->SetIo(m_Io.get());
    if (m_TimeLine && editor.IsSimpleMode) m_TimeLine->SetSingleTrackLook();
    m_Clips = FindNamed<CControlListCard>(m_Root.Get(), "ListCardClip");
    m_Tracks = FindNamed<CControlListCard>(m_Root.Get(), "ListCardTrack");
    BindControls();
    BindSpecialControls();
    // Value entries report to OnValueTyped. The name entries in the rows of the lists are given
    // OnNameTyped by FocusName when the user is about to type in them.
    SetOnEditionEnds(*m_Root, MwBind<&CTrackerScreen::OnValueTyped, CControlEntry*>(*this));
}

CTrackerScreen::~CTrackerScreen()
{
    // The controls live on in the shared scene, so whatever in them leads back to this object has
    // to be removed. A callback that stayed behind would reach a destroyed screen.
    for (const auto& chooser : { m_TextColor, m_FadeColor, m_TrailColor })
        if (chooser) chooser->Listener = {};
    for (const auto& list : { m_Clips, m_Tracks })
        if (list) list->OnPageChanged = nullptr, list->ClearListCards();
    // The constructor sets m_Scene and m_Root together, so past this test m_Root is not null
    // either.
    if (!m_Scene) return;
    SetOnEditionEnds(*m_Root, {});
    SetShown(false);
    // Tests the camera again, because it need not still be there just because the constructor
    // found it.
    if (m_Editor.GameCamera && m_Editor.GameCamera->SceneCamera)
        m_Editor.GameCamera->SceneCamera->RemoveOverlay(*m_Scene);
}

void CTrackerScreen::BindControls()
{
    for (const SControlRow& row : s_Rows) {
        // Looks for the control only inside its frame, since the same name can occur in others. A
        // row whose control is not in the scene is left out, and the remaining rows work without
        // it.
        CControlBase* const control = FindControlByName(FindControlByName(m_Root.Get(), row.Frame), row.Control);
        if (!control) continue;
        u32 command = 0;
        // Finds the index of the command with the member's name, comparing the text and not the
        // pointers. If no command matches, `command` ends at kCommandCount, which marks the row as
        // a plain member. Refresh and Update divide m_Bound by this value: with 50 commands, rows
        // with 0 to 49 would belong to Update and rows with 50 to Refresh.
        while (command < m_Editor.kCommandCount && std::string_view(row.Member) != m_Editor.GetCommandName(command))
            ++command;
        BindControlMember(control, &m_Editor, row.Member);
        // The pointer to the row stays valid, because s_Rows is static and constant.
        m_Bound.push_back({ control, &row, command });
    }
    for (const SMediaBlockKind& kind : GetMediaBlockKinds()) {
        // These controls are not in the table, because they are found through the panel of each
        // block kind. The advanced part starts hidden, and ToggleAdvancedFrame shows it on demand.
        CControlBase* const keys = FindControlByName(FindPanel(kind.Panel), "FrameKey");
        BindControlMember(FindControlByName(keys, "ButtonAdvanced"), &m_Editor, "ButFrameKeyAdvanced");
        SetControlVisible(FindControlByName(keys, "FrameAdvanced"), false);
    }
}

CControlContainer* CTrackerScreen::FindPanel(const SMediaBlockPanel& panel) const
{
    // An empty frame name means that the kind has no panel. The result is then null, as it is when
    // the scene lacks the frame.
    return *panel.Frame ? FindNamed<CControlContainer>(m_Root.Get(), panel.Frame) : nullptr;
}

void CTrackerScreen::SetShown(bool isShown)
{
    if (m_Scene) m_Scene->SetVisible(isShown);
}

void CTrackerScreen::SetFrameVisible(const char* frame, bool isVisible) const
{
    SetControlVisible(FindControlByName(m_Root.Get(), frame), isVisible);
}

// Shows the frames that have something to show. The frames about clips need a clip group, and the
// info frames need a selected clip, track or block. Simple mode hides the frames for tracks and
// blocks, and replaces the full time line with the simple one.
void CTrackerScreen::RefreshFrames() const
{
    const auto [clip, track, block, key] = m_Editor.GetSelection();
    const bool hasGroup = bool(m_Editor.EditedClipGroup), isFull = !m_Editor.IsSimpleMode;
    SetFrameVisible("FrameClipList", hasGroup);
    SetFrameVisible("FrameClipGroupInfo", hasGroup);
    SetFrameVisible("FrameClipInfo", hasGroup && clip >= 0);
    SetFrameVisible("FrameTrackList", isFull && m_Editor.EditedClip);
    SetFrameVisible("FrameTrackInfo", isFull && track >= 0);
    SetFrameVisible("FrameBlockOps", isFull && track >= 0);
    SetFrameVisible("FrameBlockInfo", isFull && block >= 0);
    SetFrameVisible("FrameCamera", isFull);
    SetFrameVisible("FrameAdvancedGeneral", isFull);
    SetFrameVisible("FrameTimeLine", isFull);
    SetFrameVisible("FrameSimpleTimeLine", !isFull);
    SetFrameVisible("FrameSimpleEditing", !isFull);

    const CGameCtnMediaBlock* const selected = m_Editor.GetSelectedBlock();
    // Class id 0 stands for no selected block, so that the code below needs no separate case for
    // it.
    const SMediaBlockPanel& shown = GetMediaBlockKind(selected ? selected->GetClassId() : 0).Panel;
    SetFrameVisible("FrameKeyOps", shown.HasKeys);
    // Compares the names of the frames and not the kinds. If two kinds use the same panel, both
    // passes of the loop then give the same result, and the second one cannot hide what the first
    // has shown.
    for (const SMediaBlockKind& kind : GetMediaBlockKinds())
        SetControlVisible(FindPanel(kind.Panel), std::string_view(kind.Panel.Frame) == shown.Frame);
}

// Climbs from `control` through its parents until it meets `frame`. The frame counts as within
// itself. If either argument is null, the climb ends at null and the result is false.
static bool IsWithin(const CControlBase* control, const CControlBase* frame)
{
    while (control && control != frame) control = control->GetParent();
    return control;
}

// Brings the whole screen in line with the editor. It chooses the visible frames and fills the
// lists, then binds the plain members again and sets which of them take input. Update then does
// the same for the commands, and the time line gets the selection and the time last.
void CTrackerScreen::Refresh()
{
    if (!m_Root) return;
    RefreshFrames();
    RefreshLists();
    // Without a selected key, entered values would be lost at the next change of the time, so their controls are
    // read-only.
    const CGameCtnMediaBlock* const block = m_Editor.GetSelectedBlock();
    const SMediaBlockPanel& shown = GetMediaBlockKind(block ? block->GetClassId() : 0).Panel;
    const bool isKeyMissing = m_Editor.GetSelection().Key < 0;
    CControlBase* const keys = FindControlByName(FindPanel(shown), "FrameKey");
    // Must come before the loop. With a key selected, this call makes all controls in the frame
    // editable, and the loop then locks those that must stay locked, such as the rows with kNever.
    // In the opposite order they would end up editable.
    if (shown.EditorClassId == 0) SetControlReadOnly(keys, isKeyMissing, EControlReach::WithChildren);
    for (const auto& [control, row, command] : m_Bound) {
        if (!control || command < m_Editor.kCommandCount) continue;
        // Binds the control anew, because the path of its member may lead through the selected block.
        BindControlMember(control.Get(), &m_Editor, row->Member);
        // While the editor is in the mode kTriggers, only a row whose EndedMode is kTriggers
        // escapes this lock, so that the user can leave the mode with the control that started it.
        const bool isLocked = m_Editor.IsModal() && m_Editor.EditionMode != row->EndedMode;
        // kAnyTime is tested first and so overrides the lock. With no mode and no edited clip, a
        // kUnmodal row can be used and a kWithClip row cannot.
        const bool mayUse =
            row->Use == kAnyTime || (row->Use != kNever && !isLocked && (row->Use == kUnmodal || m_Editor.EditedClip));
        // A missing key locks only the controls inside the FrameKey of the shown panel. For
        // controls elsewhere, mayUse alone decides.
        SetControlReadOnly(control.Get(), !mayUse || (isKeyMissing && keys && IsWithin(control.Get(), keys)));
    }
    const CGameCtnMediaBlockCameraPath* const path = m_Editor.GetSelectedBlockOfKind<CGameCtnMediaBlockCameraPath>();
    CControlBase* const smooth = FindControlByName(m_Root.Get(), "ButtonSmoothSpeed");
    SetControlVisible(smooth, path);
    // Comes after the loop, because this button has a row in the table too and the loop may set
    // its state. With two keys the button is read-only, and from the third key on it can be used.
    SetControlReadOnly(smooth, !path || path->GetKeyCount() < 3);
    RefreshSpecialControls();
    Update();
    if (!m_TimeLine) return;
    const auto [clip, selectedTrack, selectedBlock, selectedKey] = m_Editor.GetSelection();
    m_TimeLine->SetSelection({ selectedTrack, selectedBlock, selectedKey });
    m_TimeLine->SetContentEnd(m_Editor.GetUsualIntroOrPodiumLength());
    // Update has passed on the time only if the player is running, so this line is what shows the
    // right time while it stands still.
    m_TimeLine->SetTime(m_Editor.GetTime());
}

void CTrackerScreen::RefreshLists()
{
    const s32 clip = m_Editor.GetSelection().Clip, track = m_Editor.GetSelection().Track;
    // With no clip selected, the cast turns -1 into 4294967295, which is not the index of any
    // clip. The list is left as it is without a clip group, since RefreshFrames hides it then.
    if (m_Clips && m_Editor.EditedClipGroup)
        FillNamedRowsWithGlobal(*m_Clips, m_Editor.EditedClipGroup->Clips, m_Editor.EditedClipGroup->ExcludedClipIndex,
                                u32(clip), { m_Editor, &CGameCtnZizuzUzeveda::OnClipRow }, {});
    if (!m_Tracks) return;
    // Without an edited clip the track list is filled from this empty buffer, which removes the
    // rows of the clip edited before.
    const CFastBuffer<CMwNodRef<CGameCtnMediaTrack>> none;
    FillNamedRows(*m_Tracks, m_Editor.EditedClip ? m_Editor.EditedClip->Tracks : none,
                  { m_Editor, &CGameCtnZizuzUzeveda::OnTrackRow },
                  { m_Editor, &CGameCtnZizuzUzeveda::OnTrackPageChanged });
    // The rows must be filled before one can be selected. The page is read last, so that the time
    // line follows the page on which the list has ended up.
    if (track >= 0) m_Tracks->SelectCard(u32(track));
    ScrollTimeLineToTrackPage(m_Tracks->GetCurrentPage());
}

void CTrackerScreen::ScrollTimeLineToTrackPage(u32 page)
{
    // Keeps the time line level with the list, so that both show the same tracks side by side.
    // With 8 rows per page, page 2 starts at track 2 * 8 = 16.
    if (m_TimeLine && m_Tracks) m_TimeLine->SetFirstShownTrack(page * m_Tracks->GetPageSize());
}

// Sets the state of the controls that run commands. A command that is not available is hidden. One
// that is available but has nothing to work on stays visible and is read-only, so that the buttons
// do not come and go with each change of the selection.
void CTrackerScreen::Update()
{
    const auto [clip, track, block, key] = m_Editor.GetSelection();
    for (const auto& [control, row, command] : m_Bound) {
        if (!control || command >= m_Editor.kCommandCount) continue;
        const bool isAvailable = m_Editor.IsCommandAvailable(command);
        SetControlVisible(control.Get(), isAvailable);
        const std::string_view name = row->Member;
        const CGameCtnMediaBlock* const selected = m_Editor.GetSelectedBlock();
        // A key can be inserted only into a selected track and while no key is selected, and can
        // be removed only while one is. KeyRemoveAll needs a block with more than two keys: with 2
        // keys it is read-only, with 3 it can be used.
        const bool hasUse = name == "KeyInsert"      ? track >= 0 && key < 0
                            : name == "KeyRemove"    ? key >= 0
                            : name == "KeyRemoveAll" ? selected && selected->GetKeyCount() > 2
                                                     : true;
        SetControlReadOnly(control.Get(), !isAvailable || !hasUse);
    }
    // Runs after the commands, so for a control that is in both lists the condition decides
    // whether it is visible.
    for (const auto& [control, isShown] : m_ConditionalControls) SetControlVisible(control.Get(), isShown(m_Editor));
    if (m_TimeLine && m_Editor.MediaClipPlayer->IsPlaying()) m_TimeLine->SetTime(m_Editor.GetTime());
}

// Unlike Refresh and Update, this also scrolls, so that the given time comes into view.
void CTrackerScreen::ShowTime(float time)
{
    if (!m_TimeLine) return;
    m_TimeLine->SetTime(time);
    m_TimeLine->ScrollToTime(time);
}

void CTrackerScreen::ShowWholeTimeLine()
{
    if (m_TimeLine) m_TimeLine->FitTimeRange();
}

// The click that ends the typing may begin a drag, which must not become one undo step with the typed value.
void CTrackerScreen::OnValueTyped(CControlEntry*) { m_Editor.Undo->EndStep(); }

// Takes the place of OnValueTyped for names in the lists, so it calls that method itself to end
// the undo step after it has marked the map.
void CTrackerScreen::OnNameTyped(CControlEntry* entry)
{
    m_Editor.MarkMapAsModified();
    OnValueTyped(entry);
}

// Lets the user type the name in the given row of a list. The callback is set here and not only in
// the constructor, because the rows are filled later by RefreshLists and the constructor's walk
// over the entries cannot have reached them.
void CTrackerScreen::FocusName(const char* list, u32 row)
{
    auto* const cards = FindNamed<CControlListCard>(m_Root.Get(), list);
    CControlBase* const name = cards ? FindControlByName(cards->GetListCard(row), "EntryName") : nullptr;
    // Unlocks the entry before it gets the focus, so that the user can type at once.
    SetControlReadOnly(name, false);
    if (auto* const entry = NodAs<CControlEntry>(name))
        entry->OnEditionEnds = MwBind<&CTrackerScreen::OnNameTyped, CControlEntry*>(*this);
    FocusControlOrCardContent(name);
}

void CTrackerScreen::ToggleAdvancedFrame() const
{
    const CGameCtnMediaBlock* const block = m_Editor.GetSelectedBlock();
    CControlBase* const keys =
        block ? FindControlByName(FindPanel(GetMediaBlockKind(block->GetClassId()).Panel), "FrameKey") : nullptr;
    CControlBase* const advanced = FindControlByName(keys, "FrameAdvanced");
    // Shows the frame if it is hidden and hides it if it is visible. The first test keeps
    // GetIsVisible from being called on null when no block is selected or its panel has no such
    // frame.
    SetControlVisible(advanced, advanced && !advanced->GetIsVisible());
}

bool CTrackerScreen::OnInputEvent(const SInputValue& event)
{
    // Returns false without looking at the event while the controls are missing or hidden, so a
    // screen that the user cannot see does not react to input.
    return m_Root && m_Root->GetIsVisible() && m_Root->HandleActionOrUrlLink(event);
}

void CTrackerScreen::ForgetCopyOf(const CGameCtnMediaClip& clip) const { m_Io->ForgetCopyOf(clip); }

// If the deepest focused control is the root itself, nothing below it has the focus, and the
// result is false.
bool CTrackerScreen::HasFocus() const { return m_Root && m_Root->GetDeepestFocused() != m_Root.Get(); }
