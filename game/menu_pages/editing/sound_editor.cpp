/*
 * Shows a dialog in which the player picks a sound from a list, edits its values and listens to
 * it. EditSoundInit fills SoundsToEdit from the audio port and builds a grid with the list in
 * column 0; selecting a line makes ShowSound rebuild column 1 with the values and column 2 with
 * the curves of an engine. The edit controls are bound to members of the sound itself, so changes
 * need no copying back. One preview at most exists at a time, and StopPreview ends it before
 * another sound is shown and when the dialog ends.
 */
#include "game/menu_pages/editing/sound_editor.h"

#include "audio/port.h"
#include "control/button.h"
#include "control/lists/grid.h"
#include "control/lists/list.h"
#include "control/style/style.h"
#include "core/members/member_path.h"
#include "core/text/format.h"
#include "game/application/ctn_app.h"
#include "game/menus/menu_answers.h"
#include "game/menus/menu_controls.h"
#include "game/menus/menu_frame.h"
#include "plug/sound/sound_engine.h"
#include "plug/sound/sound_multi.h"
#include "plug/sound/sound_surface.h"
#include "system/archive_nod.h"

// clang-format off
MW_PART_TABLE(CSoundEditor, MenusPart<CSoundEditor>) = { 0x1A0, {
    NODE(SoundsToEdit, CSystemFid, .Access = kRead),
    ACTION(EditSoundClose),
    ACTION(EditSoundSolo),
    ACTION(EditSoundOnLineSelected),
} };
// clang-format on

using CNames = std::initializer_list<const char*>;
// These lists hold names of members, which serve both as the label and as the path that the value
// control is bound to. A name that the object lacks leaves its label without a value.
static constexpr CNames kSound = { "VolumedB",    "IsLooping",     "IsContinuous",
                                   "RefDistance", "EnableDoppler", "DopplerFactor" };
static constexpr CNames kRandom = { "ForceUseRandom" };
static constexpr CNames kImpacts = { "SmallImpactAttenuation", "BigImpactAttenuation" };
static constexpr CNames kComponent = { "MinVolume",          "MaxVolume",       "FadeInStartRpm", "FadeInEndRpm",
                                       "FadeOutStartRpm",    "FadeOutEndRpm",   "MinPitch",       "MaxPitch",
                                       "PitchShiftStartRpm", "PitchShiftEndRpm" };
static constexpr CNames kCurves = { "Volume_Speed", "Volume_Distance", "Volume_Rpm", "Volume_Accel",
                                    "Alpha_Speed",  "Alpha_Distance",  "Alpha_Rpm",  "Alpha_Accel" };
static constexpr CNames kPreview = { "Play", "Stop", "PlayCursorUi" };
static constexpr CNames kEnginePreview = { "RpmNormalised", "Rpm", "Accel", "VehicleSpeed", "TestMode", "Alpha" };

// Returns a style without sounds, because the player listens to the sounds that are edited.
static CMwNodRef<CControlStyle> MakeSilentStyle()
{
    // The default style is cloned because clearing its sounds directly would silence other
    // controls that use it.
    const CMwNodRef<CControlStyle> style = LoadDefaultControlStyle()->Clone();
    for (auto sound : { &CControlStyle::FocusSound, &CControlStyle::ActionSound, &CControlStyle::ActionBackSound,
                        &CControlStyle::EnumSound, &CControlStyle::SliderSound })
        style.Get()->*sound = {};
    return style;
}

// Controls.

static CMwNodRef<CControlGrid> AddGrid(CControlGrid& grid, u32 column, u32 row)
{
    const CMwNodRef<CControlBase> added = grid.CreateChild({ .Type = "Grid" });
    grid.AddControl(*added, { float(column), float(row), 0 });
    return static_cast<CControlGrid*>(added.Get());
}

namespace {

// Makes controls that are all of one style.
struct SValueControls {
    void AddLabel(CControlGrid& grid, std::string_view id, const CFastStringInt& text, u32 column, u32 row) const
    {
        Add(grid, grid.CreateChild({ .Id = id, .Type = "Label", .Text = text, .Style = Style.Get() }), column, row);
    }

    // Adds nothing if `object` does not have the member, such as the third key of a curve with two.
    void AddValue(CControlGrid& grid, CMwNod& object, const CFastString& member, u32 column, u32 row,
                  const CFastString& id = {}) const
    {
        // A path that does not resolve means that the member does not exist. A path can also
        // resolve and still have no readable value, so the value is read once as a test. Actions
        // are exempt from this, since they are run rather than read.
        SMwMemberPath path;
        if (path.SetFromText(object, member) != 0) return;
        SMwParamValue value;
        if (path.GetTargetInfo().Type != EMwParam::Action && object.ParamGetByPath(path, &value) != kParamDone) return;
        Add(grid,
            grid.CreateChild(
                { .Id = id.empty() ? member : id, .MemberOwner = &object, .MemberPath = member, .Style = Style.Get() }),
            column, row);
    }

    u32 AddRows(CControlGrid& grid, CMwNod& object, CNames names, u32 row = 0) const // returns the first free row
    {
        // The row advances even if AddValue adds nothing, so labels and values stay aligned. The
        // six names of kSound fill rows 0 to 5, and 6 is returned for the next list.
        for (const char* name : names) {
            AddLabel(grid, name, WidenLatin1(name), 0, row);
            AddValue(grid, object, name, 1, row++);
        }
        return row;
    }

    void AddCurve(CControlGrid& grid, CPlugSoundEngine& engine, const CFastString& name) const
    {
        AddLabel(grid, name, WidenLatin1(name), 0, 0);
        // Keys run from left to right, with positions in row 1 and values in row 2. A curve with
        // two keys leaves column 2 empty, because AddValue skips the missing one. The value
        // controls are bound to "Ys" but get an id with "Reals", such as "Volume_Speed.Reals[0]".
        for (u32 key = 0; key < 3; ++key) {
            AddValue(grid, engine, name + Format(".Xs[%u]", key), key, 1);
            AddValue(grid, engine, name + Format(".Ys[%u]", key), key, 2, name + Format(".Reals[%u]", key));
        }
    }

    static void Add(CControlGrid& grid, const CMwNodRef<CControlBase>& control, u32 column, u32 row)
    {
        // Accepts null, so callers can pass the result of CreateChild without checking it.
        if (control) grid.AddControl(*control, { float(column), float(row), 0 });
    }

    const CMwNodRef<CControlStyle> Style = MakeSilentStyle();
};

} // namespace

static CFastStringInt GetFileName(const CMwNod* nod) { return nod && nod->Fid ? nod->Fid->FileName : CFastStringInt(); }

// The dialog.

CSoundEditor::~CSoundEditor()
{
    StopPreview();
    if (m_ListAndValuesGrid)
        m_ListAndValuesGrid->RemoveAllControls(); // otherwise the list in the grid would still call this object
}

// Without a port or a frame nothing is opened. Otherwise the dialog is shown first and filled
// afterwards, since the end of an earlier dialog clears SoundsToEdit and would empty a list that
// had been filled before.
void CSoundEditor::EditSoundInit()
{
    m_Port = Menus.App ? Menus.App->AudioPort.Get() : nullptr;
    CGameMenuFrame* const frame = Menus.FindDialog("FrameDialogGrid");
    if (!m_Port || !frame) return;
    BindMenuControls(Menus, frame,
                     { { "ButtonAddItem", "", { .IsHidden = true } },
                       { "ButtonPrev", "", { .IsHidden = true } },
                       { "ButtonNext", "", { .IsHidden = true } },
                       { "ButtonCancel", "EditSoundClose" } });
    SetControlText(FindControlByName(frame, "ButtonCancel"), u"Close");

    const CGameCtnMenus::CAnswer answer = Menus.ShowDialog(frame); // ShowDialog first ends the dialog that was open
    StopPreview();
    // The stored parameters are loaded before the sounds are shown, so that the controls start
    // with those values.
    RunMemberAction(*m_Port, "LoadExternalSoundParam");
    SoundsToEdit.clear();
    for (const CPlugSound* sound : m_Port->CollectPlugSounds()) SoundsToEdit.emplace_back(sound->Fid);
    if (auto* const container = FindNamed<CControlContainer>(frame, "GridContainer")) {
        // Other contents may be left in this frame, including the grid of an earlier visit, so it
        // is emptied before the new grid goes in.
        container->RemoveAllControls();
        const CMwNodRef<CControlBase> grid = container->CreateChild({ .Type = "Grid" });
        container->AddControl(*grid);
        m_ListAndValuesGrid = static_cast<CControlGrid*>(grid.Get());
        AddSoundListAndButtons(*m_ListAndValuesGrid);
    }
    // Shows a sound right away, without waiting for the first click.
    EditSoundOnLineSelected();
    m_StopPreviewTask.Start(StopPreviewAtDialogEnd(answer));
}

void CSoundEditor::AddSoundListAndButtons(CControlGrid& grid)
{
    const CMwNodRef<CControlGrid> left = AddGrid(grid, 0, 0);
    const CMwNodRef<CControlStyle> style = MakeSilentStyle();
    const CMwNodRef<CControlBase> control = CreateControl(ClassIdOf<CControlList>);
    auto& list = static_cast<CControlList&>(*control);
    list.Id = CMwId("ListSounds");
    list.SetNbColumns(1);
    list.SetNbLinesPerPage(25);
    // The single column has index 1, here and in the width and style below.
    list.ColumnStacks[1] = "ShortFileName";
    list.ColumnsWidth[1] = 0.3f;
    list.LinesHeight = 0.03f;
    list.SetColumnStyle(1, style.Get());
    left->AddControl(list);
    // The list shows SoundsToEdit itself, so a line number in the list is also an index into it.
    // EditSoundOnLineSelected relies on this.
    BindControlMember(&list, &Menus, "SoundsToEdit");
    // The list runs this command when the player clicks one of its lines.
    list.AddFastCallCommand(kCommandLineClicked, MwBind<&CSoundEditor::EditSoundOnLineSelected>(*this));

    const CMwNodRef<CControlGrid> buttons = AddGrid(*left, 0, 1);
    // Each action is looked up in its owner: loading and saving belong to the audio port, while
    // muting is an action of this part and is reached through the menus.
    const struct {
        const char* Text;
        CMwNod* Owner;
        const char* Action;
    } actions[] = { { "load", m_Port.Get(), "LoadExternalSoundParam" },
                    { "save", m_Port.Get(), "SaveExternalSoundParam" },
                    { "mute", &Menus, "EditSoundSolo" } };
    float column = 0;
    for (const auto& [text, owner, action] : actions)
        buttons->AddControl(*buttons->CreateChild({ .Id = text,
                                                    .Type = "Button",
                                                    .Text = WidenLatin1(text),
                                                    .MemberOwner = owner,
                                                    .MemberPath = action,
                                                    .Style = style.Get() }),
                            { column++, 0, 0 });
}

void CSoundEditor::EditSoundOnLineSelected()
{
    const auto* const list = FindNamed<CControlList>(m_ListAndValuesGrid.Get(), "ListSounds");
    const u32 line = list && list->GetFocusedOrTopLine() < SoundsToEdit.size() ? list->GetFocusedOrTopLine() : 0;
    if (line >= SoundsToEdit.size()) return;
    const CMwNodRef<CPlugSound> sound = LoadNodRefFromFid<CPlugSound>(*SoundsToEdit[line]);
    ShowSound(sound.Get());
}

void CSoundEditor::ShowSound(CPlugSound* sound)
{
    // The old preview goes first, even if the new sound turns out to be null and nothing else
    // changes.
    StopPreview();
    if (!sound || !m_Port || !m_ListAndValuesGrid) return;
    CControlBase* const title = FindControlByName(Menus.FindDialog("FrameDialogGrid"), "LabelTitle");
    SetControlText(title, sound->Fid ? GetFileName(sound) : u"???");
    // Removes the values and curves of the previous sound but keeps column 0, so the list stays in
    // place. Each index is looked up just before its removal, because removing a child can shift
    // the others. Column 2 is empty unless the previous sound was an engine with curves.
    for (const u32 column : { 2u, 1u })
        if (const u32 old = m_ListAndValuesGrid->FindChildAt(column, 0); old != kNoPlace)
            m_ListAndValuesGrid->RemoveControl(*m_ListAndValuesGrid->GetChilds()[old]);

    const SValueControls controls;
    const CMwNodRef<CControlGrid> values = AddGrid(*m_ListAndValuesGrid, 1, 0);
    const CFastStringInt file = GetFileName(sound->PlugFile.Get());
    if (!file.empty()) controls.AddLabel(*values, "title", file, 0, 0);
    const CMwNodRef<CControlGrid> base = AddGrid(*values, 0, 1);
    const u32 row = controls.AddRows(*base, *sound, kSound);
    if (sound->IsKindOf(ClassIdOf<CPlugSoundMulti>)) controls.AddRows(*base, *sound, kRandom, row);
    if (sound->IsKindOf(ClassIdOf<CPlugSoundSurface>)) controls.AddRows(*base, *sound, kImpacts, row);

    // Null for sounds that are not engines, which skips the components, the curves and the engine
    // part of the preview.
    CPlugSoundEngine* const engine = NodAs<CPlugSoundEngine>(sound);
    for (u32 i = 0; engine && i < engine->Components.size(); ++i) {
        CPlugSoundEngineComponent* const component = engine->Components[i].Get();
        if (!component) continue;
        // Components are laid out three to a line, and each line takes a title row and a values
        // row out of three. The first line starts at row 3, below the general values. Component 4
        // gets column 1, its title in row 6 and its values in row 7.
        const u32 column = i % 3, titleRow = 3 * (i / 3 + 1);
        const CFastStringInt componentFile = GetFileName(component->PlugFile.Get());
        if (!componentFile.empty()) controls.AddLabel(*values, "title", componentFile, column, titleRow);
        controls.AddRows(*AddGrid(*values, column, titleRow + 1), *component, kComponent);
    }
    if (engine && engine->Components.size() >= 2) {
        const CMwNodRef<CControlGrid> curves = AddGrid(*m_ListAndValuesGrid, 2, 0);
        u32 curveRow = 0;
        for (const char* curve : kCurves) controls.AddCurve(*AddGrid(*curves, 0, curveRow++), *engine, curve);
    }

    // The port may return no sound, in which case the values can still be edited but there are no
    // preview controls. They are bound to the preview rather than to the edited sound, so they go
    // away with it on the next rebuild.
    m_Preview = m_Port->CreateSound(sound, EAudioBalanceGroup::Menus);
    if (m_Preview) {
        const CMwNodRef<CControlGrid> preview = AddGrid(*values, 1, 1);
        const u32 previewRow = controls.AddRows(*preview, *m_Preview, kPreview);
        if (engine) controls.AddRows(*preview, *m_Preview, kEnginePreview, previewRow);
    }
    m_ListAndValuesGrid->Draw();
}

// The preview of a sound.

void CSoundEditor::EditSoundSolo()
{
    if (!m_Port) return;
    CMwNod* const preview = m_Preview.Get();
    // Works as a switch: if a sound is already exempt from muting, this clears it and all are
    // audible again; otherwise all but the preview are muted. Without a preview nothing is muted.
    m_Port->MuteAllSoundsExpectThis.SetNod(m_Port->MuteAllSoundsExpectThis ? nullptr : preview);
}

void CSoundEditor::StopPreview()
{
    // Called from several places, also when there is no preview, so it has to tolerate being run
    // twice in a row.
    if (m_Port) m_Port->DestroySound(m_Preview.Get()); // also makes all other sounds audible again
    m_Preview = {};
}

// The dialog also ends when another one opens.
CMwRoutine CSoundEditor::StopPreviewAtDialogEnd(CGameCtnMenus::CAnswer answer)
{
    while (*answer == CDialogLayer::kNoAnswer) co_await NextFrame();
    // Repeats the cleanup of EditSoundClose, because the dialog can end without its Close button.
    // Saving happens only there, so a dialog ended by another one does not save by itself.
    StopPreview();
    SoundsToEdit.clear();
}

void CSoundEditor::EditSoundClose()
{
    // The preview stops and the parameters are saved before the dialog is answered. The list of
    // sounds is cleared last, once the dialog no longer needs it.
    StopPreview();
    if (m_Port) RunMemberAction(*m_Port, "SaveExternalSoundParam");
    Menus.AnswerAndClose(CDialogLayer::kOk);
    SoundsToEdit.clear();
}
