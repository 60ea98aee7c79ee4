/*
 * Gives a cover flow description its table of editable members and reads and writes its chunks.
 * The table sends each chunk to one method, which settles the version first and then handles the
 * fields that this version has. Layouts and sounds are arrays indexed by arrangement, and both
 * chunks store a count ahead of their elements. Older data ends up in the same members:
 * ReadOldLayouts fills the same Layouts as ArchiveLayouts, and ReadOldMood fills the mood inside
 * Style.
 */
#include "game/menus/cover_flow_desc.h"

#include "core/chunk_rows.h"
#include "core/known_version.h"
#include "game/menus/drovalink3d_style.h"
#include "plug/sound/sound.h"
#include "system/fids.h"

// clang-format off
#define LAYOUT_FIELD(prefix, name) FIELD_AS(prefix##name, Layouts[prefix].name)
// `prefix` is used twice: as the start of the member's name and as the index of the arrangement.
// LAYOUT_FIELD(Grid, StepX) thus exposes Layouts[Grid].StepX as GridStepX, so each prefix must
// also be a constant that can index the array.
#define LAYOUT_FIELDS(prefix) \
    FIELD_AS(prefix##Separator0, Separator), \
    LAYOUT_FIELD(prefix, OffsetX), LAYOUT_FIELD(prefix, OffsetY), LAYOUT_FIELD(prefix, OffsetZ), \
    LAYOUT_FIELD(prefix, StepX), LAYOUT_FIELD(prefix, StepY), LAYOUT_FIELD(prefix, StepZ0), LAYOUT_FIELD(prefix, StepZ1), \
    LAYOUT_FIELD(prefix, AngleMax0), LAYOUT_FIELD(prefix, AngleMax1), LAYOUT_FIELD(prefix, AutoSnapFocus), \
    LAYOUT_FIELD(prefix, SpeedMove), LAYOUT_FIELD(prefix, SpeedFocus), LAYOUT_FIELD(prefix, BumpY), \
    LAYOUT_FIELD(prefix, ZoomDistance), LAYOUT_FIELD(prefix, TransitionDuration0), \
    LAYOUT_FIELD(prefix, TransitionDuration1), LAYOUT_FIELD(prefix, TransitionDuration2)

#define SOUND_FIELD(prefix, name) FIELD_AS(prefix##Sound_##name, Sounds[prefix].name)
// Separator1 refers to the same member as Separator0 above. Only the exposed name differs, which
// keeps the names in the table distinct.
#define SOUND_FIELDS(prefix) \
    FIELD_AS(prefix##Separator1, Separator), \
    SOUND_FIELD(prefix, FocusGained), SOUND_FIELD(prefix, FocusLoop), SOUND_FIELD(prefix, FocusLost), \
    SOUND_FIELD(prefix, Select), SOUND_FIELD(prefix, Edit), SOUND_FIELD(prefix, Clear), \
    SOUND_FIELD(prefix, GroupEnter), SOUND_FIELD(prefix, GroupLoop), SOUND_FIELD(prefix, GroupLeave), \
    SOUND_FIELD(prefix, TransitionBump), SOUND_FIELD(prefix, TransitionZoomIn), SOUND_FIELD(prefix, TransitionZoomOut)

// Chunk 0x001 is only read; layouts are saved through 0x002. The order of fields within the chunk
// methods is the file format, whereas the order of the members here does not affect it.
MW_CLASS_TABLE(CGameCoverFlowDesc) = {
    .ClassId = 0x0316F000,
    .Factory = MwNew<CGameCoverFlowDesc>,
    .Members = {
        FIELD(SceneFid, .Target = ClassIdOf<CMwNod>, SET(SetScene)),
        FIELD(GameSkin),
        FIELD(GameSkinFolder),
        FIELD(TimeRemapped),
        NODE(Style, CGameDrovalink3dStyle),
        FIELD(SpeedChangeGroup),
        FIELD(SpeedZ),
        FIELD(TransitionRotateAngleDegPrev),
        FIELD(TransitionRotateAngleDegNext),
        LAYOUT_FIELDS(Linear), LAYOUT_FIELDS(Grid), LAYOUT_FIELDS(Free),
        SOUND_FIELDS(Linear), SOUND_FIELDS(Grid), SOUND_FIELDS(Free),
    },
    .Chunks = {
        {0x000, kSaved, RUNS(it.ArchiveScene(archive))},
        {0x001, kReadOnly, RUNS(it.ReadOldLayouts(archive))},
        {0x002, kSaved, RUNS(it.ArchiveLayouts(archive))},
        {0x003, kSaved, RUNS(it.ArchiveSounds(archive))},
    },
};
// clang-format on

CGameCoverFlowDesc::CGameCoverFlowDesc() : Style(new CGameDrovalink3dStyle) {}

// Accepts a file or a loaded scene. For a scene, the master of its file is kept; a scene that has
// no file clears SceneFid, as null does.
void CGameCoverFlowDesc::SetScene(CMwNod* sceneOrFile)
{
    auto* const file = NodAs<CSystemFid>(sceneOrFile);
    SceneFid = file ? file : sceneOrFile && sceneOrFile->Fid ? &sceneOrFile->Fid->GetMaster() : nullptr;
}

void CGameCoverFlowDesc::ArchiveScene(CClassicArchive& archive)
{
    u32 version = 5;
    if (!CheckChunkVersion(archive, &version)) return;
    archive.DoFid(&SceneFid);
    DoFields(archive, GameSkin);
    archive.DoFids(&GameSkinFolder);
    DoFields(archive, TimeRemapped);
    // From version 5 on, the whole style is stored, mood included. Older files hold only a mood,
    // which the lines below put into the style.
    if (version >= 5) return DoFields(archive, Style);
    if (!Style) Style = new CGameDrovalink3dStyle;
    // A new mood makes the values that an old file lacks start from their defaults, not from what
    // an earlier mood held.
    Style->Mood = new CGameDrovalink3dMood;
    if (version == 4)
        Style->Mood->Archive(archive);
    else
        ReadOldMood(archive, version);
}

// Needs Style and its Mood to exist, which ArchiveScene ensures just before the call.
void CGameCoverFlowDesc::ReadOldMood(CClassicArchive& archive, u32 version)
{
    CGameDrovalink3dMood& mood = *Style->Mood;
    // Version 0 holds this single value. Later versions store two colours ahead of it, so the
    // reads below cannot be shared.
    if (version == 0) return DoFields(archive, mood.LDir0.Intens);
    DoFields(archive, mood.LAmbient_LinearRgb, mood.LDir0.LinearRgb, mood.LDir0.Intens, mood.LBall_LinearRgb,
             mood.LBall_Intens, mood.LBall_Radius, mood.CloudsRgbMin, mood.CloudsRgbMax, mood.FogColorSrgb);
    // Each version appends to the one before. Version 2, for example, reads the nine values above
    // and these two angles, and leaves LDir1 at its defaults.
    if (version >= 2) DoFields(archive, mood.LDir0.DirTheta, mood.LDir0.DirPhi);
    if (version >= 3)
        DoFields(archive, mood.LDir1.LinearRgb, mood.LDir1.Intens, mood.LDir1.DirTheta, mood.LDir1.DirPhi);
}

void CGameCoverFlowDesc::ReadOldLayouts(CClassicArchive& archive)
{
    u32 version = 3;
    if (!CheckChunkVersion(archive, &version)) return;
    for (u32 i = 0; i < 3; ++i) {
        // From version 2 on, each layout is preceded by its index, so layouts stored as 2, 0, 1 go
        // to those elements. Before that, the position in the file is the index.
        const u32 index = version >= 2 ? ReadField<u32>(archive) : i;
        // The index comes from the file, so it must be checked before it selects an element of
        // Layouts.
        if (index >= ArrangementCount) archive.ThrowCorrupted("An unknown arrangement");
        SLayout& layout = Layouts[index];
        // This format does not store AutoSnapFocus, so it follows from the index: set for 0 and 3,
        // cleared for the others.
        layout.AutoSnapFocus = index == 0 || index == 3;
        // The order differs from that in ArchiveLayouts: here SpeedMove comes first and the
        // offsets come after the angles. The two lists cannot be merged.
        DoFields(archive, layout.SpeedMove, layout.StepX, layout.StepY, layout.StepZ0, layout.StepZ1, layout.AngleMax0,
                 layout.AngleMax1, layout.OffsetX, layout.OffsetY, layout.OffsetZ, layout.BumpY, layout.ZoomDistance,
                 layout.TransitionDuration0, layout.TransitionDuration1, layout.TransitionDuration2);
    }
    // Here the speeds follow the layouts; ArchiveLayouts has them in front.
    if (version >= 3) DoFields(archive, SpeedChangeGroup, SpeedZ);
}

// Reads or writes the number of arrangements that follow.
static u32 DoArrangementCount(CClassicArchive& archive)
{
    // When writing, this is the count that goes into the file; when reading, the file's count
    // replaces it.
    u32 count = CGameCoverFlowDesc::ArrangementCount;
    DoFields(archive, count);
    // The callers use the count as the length of a span over a fixed array, so a larger one would
    // run past its end. A smaller one is accepted, and the remaining elements keep their values.
    if (count > CGameCoverFlowDesc::ArrangementCount) archive.ThrowCorrupted("Unknown arrangements", kNewerVersionCode);
    return count;
}

void CGameCoverFlowDesc::ArchiveLayouts(CClassicArchive& archive)
{
    u32 version = 4;
    if (!CheckChunkVersion(archive, &version)) return;
    DoFields(archive, SpeedChangeGroup, SpeedZ);
    // Version 3 must read the angles as well, although they are reset next, because the count
    // comes after them in the file.
    if (version >= 3) DoFields(archive, TransitionRotateAngleDegPrev, TransitionRotateAngleDegNext);
    // In files of version 3, the two angles have another meaning, so their values are dropped.
    if (version == 3) TransitionRotateAngleDegPrev = TransitionRotateAngleDegNext = 0;
    const u32 count = DoArrangementCount(archive);
    for (SLayout& layout : std::span(Layouts, count)) {
        DoFields(archive, layout.OffsetX, layout.OffsetY, layout.OffsetZ, layout.StepX, layout.StepY, layout.StepZ0,
                 layout.StepZ1, layout.AngleMax0, layout.AngleMax1, layout.SpeedMove, layout.AutoSnapFocus);
        // SpeedFocus sits in the middle of each layout, so the test has to be made here, once per
        // layout. With version 1 the member keeps its value.
        if (version >= 2) DoFields(archive, layout.SpeedFocus);
        DoFields(archive, layout.ZoomDistance, layout.BumpY, layout.TransitionDuration0, layout.TransitionDuration1,
                 layout.TransitionDuration2);
    }
}

// The same list serves for reading and writing. Reordering or inserting a sound here changes the
// format, which would need a new version in ArchiveSounds.
void CGameCoverFlowDesc::SSounds::Archive(CClassicArchive& archive)
{
    DoFields(archive, FocusGained, FocusLoop, FocusLost, Select, Edit, Clear, GroupEnter, GroupLoop, GroupLeave,
             TransitionBump, TransitionZoomIn, TransitionZoomOut);
}

void CGameCoverFlowDesc::ArchiveSounds(CClassicArchive& archive)
{
    u32 version = 1;
    if (!CheckChunkVersion(archive, &version)) return;
    const u32 count = DoArrangementCount(archive);
    for (SSounds& sounds : std::span(Sounds, count)) sounds.Archive(archive);
}
