/*
 * Looks after the controls of the cut scene editor that need code of their own.
 * BindSpecialControls finds them by name below m_Root, stores some with the test that decides
 * whether they are of use, and connects the colour choosers to the On...Color methods.
 * RefreshSpecialControls then carries the editor's state to the controls, while the On...Color
 * methods carry a chosen colour back to the selected block or ghost. Binding has to come first,
 * because a chooser without a link is skipped. Every use of a chooser also allows for its absence.
 */
#include "control/editors/color_chooser2.h"
#include "control/entry.h"
#include "control/values/enum.h"
#include "game/application/translated.h"
#include "game/clips/blocks/fade.h"
#include "game/clips/blocks/sound.h"
#include "game/clips/blocks/text.h"
#include "game/map/document/challenge.h"
#include "game/media_tracker/edited_values.h"
#include "game/media_tracker/screen.h"
#include "game/replays/race_ghost.h"

// The parts of the screen that bound members alone cannot show: colours, names for numbers, and controls that are only
// sometimes of use.

namespace {

// The control is looked up inside its frame, so a name needs to be unique only there. The test is
// a plain function without state, which gets the editor at each call.
struct SConditionalControl {
    const char *Frame, *Control;
    bool (*IsShown)(const CGameCtnZizuzUzeveda& editor);
};

bool SnapsToFrames(const CGameCtnZizuzUzeveda& editor) { return editor.SnapTimeToFrames; }
bool HasFocusDistance(const CGameCtnZizuzUzeveda& editor) { return editor.Values->Blur.ForceZ; }
bool ShowsNearColors(const CGameCtnZizuzUzeveda& editor) { return editor.FxColorsZMode == EFxColorsZ::Near; }
// Defined as the opposite of the near test, so exactly one of the two colour frames applies,
// whatever the mode.
bool ShowsFarColors(const CGameCtnZizuzUzeveda& editor) { return !ShowsNearColors(editor); }
// A missing trigger counts the same as condition 0: there is no value to enter.
bool HasTriggerCondition(const CGameCtnZizuzUzeveda& editor)
{
    const SGameCtnMediaClipTrigger* const trigger = editor.GetTrigger();
    return trigger && trigger->Condition != 0;
}

bool CanComputeShadows(const CGameCtnZizuzUzeveda& editor)
{
    return editor.GetMap() && editor.GetMap()->CanComputeLightMap();
}
bool CanRecordGhost(const CGameCtnZizuzUzeveda& editor) { return bool(editor.RecordGhostHook); }
// Needs both a selected sound block and one that can be placed; any other selection gives false.
bool HasPlacedSound(const CGameCtnZizuzUzeveda& editor)
{
    const auto* const sound = editor.GetSelectedBlockOfKind<CGameCtnMediaBlockSound>();
    return sound && sound->CanBePlaced();
}

bool Never(const CGameCtnZizuzUzeveda&) { return false; }

// A label needs a row of its own, as LabelFocusZ has beside EntryFocusZ, since nothing ties it to
// its entry.
constexpr SConditionalControl kConditionalControls[] = {
    { "FrameGeneral", "ButtonComputeShadows", CanComputeShadows },
    { "FrameTimeButtons", "ButtonPrevFrame", SnapsToFrames },
    { "FrameTimeButtons", "ButtonNextFrame", SnapsToFrames },
    { "FrameClipInfo", "EntryClipTriggerCondValue", HasTriggerCondition },
    { "FrameTrackListButtons", "ButtonRecordGhost", CanRecordGhost },
    { "FrameBlockFxColors", "FrameBlockFxColorsNearZ", ShowsNearColors },
    { "FrameBlockFxColors", "FrameBlockFxColorsFarZ", ShowsFarColors },
    { "FrameBlockFxBlurDepth", "EntryFocusZ", HasFocusDistance },
    { "FrameBlockFxBlurDepth", "LabelFocusZ", HasFocusDistance },
    { "FrameBlockSound", "SliderPan", Never }, // never shown, because Position has replaced Pan in SMediaSoundKey
    { "FrameBlockSound", "EntryPosX", HasPlacedSound },
    { "FrameBlockSound", "EntryPosY", HasPlacedSound },
    { "FrameBlockSound", "EntryPosZ", HasPlacedSound },
};

} // namespace

void CTrackerScreen::BindSpecialControls()
{
    // Controls that are not found get no entry. Found ones are appended, so calling this again
    // without emptying the list would store them twice.
    for (const SConditionalControl& row : kConditionalControls)
        if (CControlBase* const control = FindControlByName(FindControlByName(m_Root.Get(), row.Frame), row.Control))
            m_ConditionalControls.emplace_back(control, row.IsShown);
    m_TextColor = FindNamed<CControlColorChooser2>(m_Root.Get(), "TextColorChooser");
    m_FadeColor = FindNamed<CControlColorChooser2>(m_Root.Get(), "TransFadeColorChooser");
    m_TrailColor = FindNamed<CControlColorChooser2>(m_Root.Get(), "ColorChooserGhostTrail");
    for (const auto& chooser : { m_TextColor, m_FadeColor, m_TrailColor })
        if (chooser) chooser->SetHueSliderColor({ 0.17f, 0.898f, 0.898f });
    if (m_TextColor) m_TextColor->Listener = MwBind<&CTrackerScreen::OnTextColor, GmColor, bool>(*this);
    if (m_FadeColor) m_FadeColor->Listener = MwBind<&CTrackerScreen::OnFadeColor, GmColor, bool>(*this);
    if (m_TrailColor) m_TrailColor->Listener = MwBind<&CTrackerScreen::OnTrailColor, GmColor, bool>(*this);
}

void CTrackerScreen::RefreshSpecialControls() const
{
    // Both frames contain controls with the same names, which is why the search starts from each
    // frame and not from the root.
    for (const char* const name : { "FrameTimeLine", "FrameSimpleTimeLine" }) {
        CControlBase* const frame = FindControlByName(m_Root.Get(), name);
        SetControlText(FindControlByName(frame, "LabelReplayTime"),
                       Translated(m_Editor.SnapTimeToFrames ? u"|TimelineUnit|Frames" : u"|TimelineUnit|Time"));
        auto* const time = FindNamed<CControlEntry>(frame, "EntryReplayTime");
        const EEntryType type = m_Editor.SnapTimeToFrames ? EEntryType::Integer : EEntryType::TimeMmSsCc;
        // The entry is rebuilt only when the unit has really changed, not at each refresh.
        if (!time || time->Type == type) continue;
        time->Type = type;
        // Must follow the change of type, because the old text was written in the other format.
        time->UpdateFromBoundValue();
    }
    const bool canImport = m_Editor.ZizuzUzevedaContext->CanImport, isCameraClip = m_Editor.IsCameraClip;
    // This only locks buttons and never unlocks them: one that has a use keeps the state it
    // already had. Of the two camera buttons, the one for the current kind of clip is locked.
    for (const auto& [control, hasUse] : { std::pair("ButtonCamClip", !isCameraClip),
                                           { "ButtonCamFree", isCameraClip },
                                           { "ButtonImportClip", canImport },
                                           { "ButtonImportGhosts", canImport } })
        if (!hasUse) SetControlReadOnly(FindControlByName(m_Root.Get(), control), true);
    // Without a selected text block the chooser keeps its last colour. The fade and trail choosers
    // below work the same way.
    if (const auto* const text = m_Editor.GetSelectedBlockOfKind<CGameCtnMediaBlockText>(); text && m_TextColor)
        m_TextColor->SetColor(text->GetColor());
    if (const auto* const fade = m_Editor.GetSelectedBlockOfKind<CGameCtnMediaBlockTransitionFade>();
        fade && m_FadeColor)
        m_FadeColor->SetColor(fade->Color);
    if (const CGameCtnGhost* const ghost = m_Editor.GetSelectedGhost(); ghost && m_TrailColor)
        m_TrailColor->SetColor(ghost->Driver.LightTrailColor);
    // The names are rebuilt from nothing because the number of ghosts can change. Three ghosts
    // give the endings 0, 1 and 2, which are their positions in GhostList.
    if (auto* const ghosts = FindNamed<CControlEnum>(m_Root.Get(), "EnumRefGhost")) {
        ghosts->ValueNames.clear();
        for (u32 i = 0; i < m_Editor.GhostList.size(); ++i)
            ghosts->ValueNames.push_back("ZizuzUzevedaGhost" + std::to_string(i));
        // Set in both directions, unlike the buttons above, so the list opens again once there are
        // ghosts and the editor is not modal.
        SetControlReadOnly(ghosts, ghosts->ValueNames.empty() || m_Editor.IsModal());
    }
}

// The flag for the drag is ignored: each colour that arrives is stored and marks the map as
// modified.
void CTrackerScreen::OnTextColor(GmColor color, bool)
{
    auto* const text = m_Editor.GetSelectedBlockOfKind<CGameCtnMediaBlockText>();
    if (!text) return;
    text->SetColor(color);
    m_Editor.MarkMapAsModified();
}

void CTrackerScreen::OnFadeColor(GmColor color, bool)
{
    auto* const fade = m_Editor.GetSelectedBlockOfKind<CGameCtnMediaBlockTransitionFade>();
    // The selection is looked up at each call, so a colour that arrives while no fade block is
    // selected is dropped and the map stays unmarked.
    if (!fade) return;
    fade->Color = color;
    m_Editor.MarkMapAsModified();
}

// The colour goes to the ghost that is selected at the moment of the call, not to one remembered
// from an earlier refresh.
void CTrackerScreen::OnTrailColor(GmColor color, bool isSameDrag)
{
    CGameCtnGhost* const ghost = m_Editor.GetSelectedGhost();
    if (!ghost) return;
    ghost->SetLightTrailColor(color);
    isSameDrag ? m_Editor.MarkMapAsModified() : m_Editor.RefreshSelectedGhost();
}
