/*
 * Describes how the game's shared resources are stored, and converts what older files hold. The
 * class table lists the members and gives a row for each chunk, and reading or saving runs these
 * rows on a CGameResources object. Simple rows name their fields in the order of the file. Rows
 * that need a decision call the functions above the table or the methods below it, which turn old
 * contents into today's members. Many members refer to a file, and the credits music shows how
 * such a file is loaded at the time of need.
 */
#include "game/resources.h"

#include "core/chunk_rows.h"
#include "core/class_registry.h"
#include "plug/geometry/solid.h"
#include "plug/shading/shader_apply.h"
#include "plug/sound/file_snd.h"
#include "plug/sound/sound.h"
#include "scene/objects/mobil.h"
#include "system/redirects.h"

using OldFile = FidNodRef<CMwNod>;
// Stands in for file references that have a place in a chunk but no member. What is read into them
// is dropped with the temporary object, and a saved chunk writes them empty. Leaving one out would
// shift every field behind it in that chunk.
template <size_t N> using OldFiles = std::array<OldFile, N>;

// Archives the reference to a file, if there is one. A flag in front says whether there is.
template <class T> static void ArchiveFileIfSet(CClassicArchive& archive, FidNodRef<T>& file)
{
    // When saving, the flag comes from `file`. When reading, DoField replaces it with the flag
    // from the archive, so the same code serves both ways. Without a file the reference is
    // cleared, or an object that is read a second time would keep its former file.
    bool isSet(file);
    DoField(archive, isSet);
    if (isSet)
        DoField(archive, file);
    else
        file = {};
}

// Reads the painter's settings from an old chunk of CGameResources. The class table of CGameCtnPainterSetting has a row
// for each such chunk.
static void ReadOldPainterSetting(CClassicArchive& archive, CMwNodRef<CGameCtnPainterSetting>& painter)
{
    // The old chunk has the number of a row in the painter's own table, so that row is looked up
    // by the archive's current chunk and run on a new object. The new setting replaces the former
    // one as a whole. FindChunk must find a row, so a chunk may be sent here only if the painter's
    // table knows it.
    const CMwNodRef<CMwNod> setting = CreateNodByClassId(ClassIdOf<CGameCtnPainterSetting>);
    setting->GetClassInfo().FindChunk(archive.ChunkId)->Archive.Run(*setting, archive);
    painter.SetNod(setting.Get());
}

static void SkipFolders(CClassicArchive& archive, u32 count)
{
    // The folders are read just to move the archive past them. One variable takes them in turn and
    // is then dropped.
    for (CMwNodRef<CSystemFids> folder; count--;) archive.DoFids(&folder);
}

// clang-format off
#define FOLDER_ROW(name) FIELD(name, .Target = ClassIdOf<CSystemFidsFolder>)
// These macros only work inside a chunk row, where `archive` and `it`, the object at hand, are
// known.
#define FILE_IF_SET(name) RUNS(ArchiveFileIfSet(archive, it.name))
#define FOLDER_CHUNK(name) RUNS(archive.DoFids(&it.name))

// Rows marked kReadOnly accept chunks of older files, and kSaved rows are also written. Where a
// layout changed, the old row stays beside its successor: 0x00E holds one file, and 0x00F the same
// file and a further one. The order of fields in a row is the order in the file, so it must not
// change. Versioned rows can grow at their end: 0x038 stops after two shaders in version 0, and
// goes on with two more fields from version 1. Numbers that files have used must not get another
// meaning.
MW_CLASS_TABLE(CGameResources) = {
    .ClassId = 0x0302D000,
    .Factory = MwNew<CGameResources>,
    .Members = {
        NODE(Sounds, CPlugSound),
        NODE(Musics, CPlugMusic),
        NODE(AudioSounds, CAudioSound, .Access = kRead),
        FOLDER_ROW(HymnsFolder),
        FOLDER_ROW(MenuBackgroundsFolder),
        FOLDER_ROW(FolderGlobalEnvBanners),
        NODE(EditorSpawnHelper, CSceneMobil, .Target = ClassIdOf<CMwNod>, SET(SetEditorSpawnHelper)),
        NODE(BitmapCubeMenuDrovaSphere3d, CPlugBitmap),
        NODE(MaterialSkyDomeMenu, CPlugMaterial),
        NODE(InterfaceBg, CPlugShader),
        NODE(StyleSheetFid, CControlStyleSheet),
        NODE(StyleDefaultTitleLogos, CControlStyle),
        NODE(InterfaceFont, CPlugFont),
        NODE(ReplayInterfaceFid, CScene2d),
        NODE(InterfaceEditorFid, CScene2d),
        NODE(InterfacePuzzleFid, CScene2d),
        NODE(InterfaceEditorSimpleFid, CScene2d),
        NODE(InterfaceBlockEditorFid, CScene2d),
        NODE(RaceInterfaceFid, CScene2d),
        NODE(RaceNetInterfaceFid, CScene2d),
        NODE(StoryInterfaceFid, CScene2d),
        NODE(ZizuzUzevedaInterfaceFid, CScene2d),
        NODE(EditorAnimInterfaceFid, CControlFrame),
        NODE(MenusFid, CGameMenu),
        NODE(DialogsFid, CGameMenu),
        NODE(BasicDialogsFid, CGameMenu),
        NODE(SystemDialogsFid, CGameMenu),
        NODE(ProgressOverlayFid, CScene2d),
        NODE(SystemOverlayFid, CScene2d),
        NODE(BulletinBoardFid, CScene2d),
        NODE(BulletinBoardTabletFid, CPlugSolid),
        NODE(StationGoldFid, CPlugSolid),
        NODE(StationSilverFid, CPlugSolid),
        NODE(StationBronzeFid, CPlugSolid),
        NODE(StationServerFid, CPlugSolid),
        NODE(StationGameSkin, CPlugGameSkin),
        NODE(QuenzarSolidFid, CPlugSolid),
        NODE(CardStationMainFid, CControlFrame),
        NODE(CardStationSummaryFid, CControlFrame),
        NODE(CardQuenzarMenu1Fid, CControlFrame),
        NODE(CardQuenzarMenu2Fid, CControlFrame),
        NODE(CardQuenzarServerMainFid, CControlFrame),
        NODE(CardQuenzarServerSummaryFid, CControlFrame),
        NODE(CardQuenzarServerRackSummaryFid, CControlFrame),
        NODE(MenuDrovalink3dFid, CGameDudavuvud3uVozuv),
        NODE(MenuDrovalink3d_MaterialBoxFid, CPlugMaterial),
        NODE(MenuDrovalink3d_Solid2ModelBoxFid, CPlugSolid2Model),
        NODE(MenuDrovalink3d_DefaultStyleFid, CGameDrovalink3dStyle),
        NODE(MenuDrovalink3d_DefaultSkyGradientV, CPlugFileImg),
        FOLDER_ROW(TitleTemplateFolder),
        NODE(DefaultAvatarBitmapFid, CPlugBitmap),
        NODE(DefaultMTBlockBitmapFid, CPlugBitmap),
        NODE(DefaultMTBlockSoundFid, CPlugSound),
        NODE(DefaultLeagueLogoBitmapFid, CPlugBitmap),
        NODE(DefaultOnlineNewsIconBitmapFid, CPlugBitmap),
        NODE(DefaultTeamLogoBitmapFid, CPlugBitmap),
        NODE(DefaultTagBitmapFid, CPlugBitmap),
        NODE(CreditsMusicFid, CPlugFileSnd),
        NODE(EmptyChallengeCustomMusicFid, CPlugFileSnd),
        NODE(PainterSetting, CGameCtnPainterSetting),
        NODE(GeneralCardManager, CGameControlCardManager),
        NODE(SceneFxNodRoot, CSceneFxNod),
        NODE(PodiumScene, CScene3d),
        NODE(DefaultSkillScoreComputerFid, CPlugFileTextScript),
        NODE(ImageTurboRoulette, CPlugFileImg),
        NODE(EditorModelSpritesBitmapFid, CPlugBitmap),
        NODE(EditorModelDefaultMaterialFid, CPlugMaterial),
        NODE(DefaultTransitionInClipFid, CGameCtnMediaClip),
        NODE(DefaultTransitionOutClipFid, CGameCtnMediaClip),
        NODE(AudioBalance_Base, CPlugAudioBalance),
        NODE(AudioBalance_Menus, CPlugAudioBalance),
        NODE(AudioBalance_Editor, CPlugAudioBalance),
        NODE(OffZoneSurfaceShaderFid, CPlugShaderApply),
        NODE(OffZoneLayerShaderFid, CPlugShaderApply),
    },
    .Chunks = {
        {0x000, kSaved, RUNS(ArchiveGameSounds(archive, it.Sounds, it.Musics))},
        {0x001, kReadOnly, RUNS(it.ReadOldInterfaceBg(archive))},
        {0x002, kReadOnly, STORES(it.InterfaceFont, it.InterfaceBg, OldNods<4>())},
        {0x003, kSaved, FILE_IF_SET(ReplayInterfaceFid)},
        {0x004, kSaved, FILE_IF_SET(InterfaceEditorFid)},
        {0x005, kSaved, FILE_IF_SET(InterfacePuzzleFid)},
        {0x006, kReadOnly, STORES(it.InterfaceFont, it.InterfaceBg, OldNods<2>())},
        {0x007, kSaved, FILE_IF_SET(RaceInterfaceFid)},
        {0x008, kSaved, STORES(it.DefaultAvatarBitmapFid, OldFile())},
        {0x009, kSaved, RUNS(
            DoFields(archive, it.InterfaceFont, it.InterfaceBg, OldNods<6>());
            OldFile file;
            ArchiveFileIfSet(archive, file))},
        // The chunks 0x00A to 0x00D date from before the painter's settings were an object of their own.
        {0x00A, kReadOnly, RUNS(ReadOldPainterSetting(archive, it.PainterSetting))},
        {0x00B, kReadOnly, RUNS(ReadOldPainterSetting(archive, it.PainterSetting))},
        {0x00C, kReadOnly, RUNS(ReadOldPainterSetting(archive, it.PainterSetting))},
        {0x00D, kReadOnly, RUNS(ReadOldPainterSetting(archive, it.PainterSetting))},
        {0x00E, kReadOnly, STORES(it.ZizuzUzevedaInterfaceFid)},
        {0x00F, kSaved, STORES(it.ZizuzUzevedaInterfaceFid, OldFile())},
        {0x010, kSaved, STORES(it.StyleSheetFid)},
        {0x011, kReadOnly, STORES(OldFiles<2>())},
        {0x012, kSaved, STORES(it.EmptyChallengeCustomMusicFid)},
        {0x013, kReadOnly, STORES(OldFile(), it.DefaultMTBlockBitmapFid)},
        {0x014, kReadOnly, STORES(it.DefaultMTBlockBitmapFid)},
        {0x015, kSaved, STORES(OldFiles<2>(), it.DefaultMTBlockBitmapFid, it.DefaultMTBlockSoundFid)},
        {0x016, kSaved, STORES(it.PainterSetting)},
        {0x017, kReadOnly, RUNS(it.ReadOldHymnsFolder(archive))},
        {0x018, kReadOnly, STORES(OldNod())},
        {0x019, kSaved, STORES(it.DefaultLeagueLogoBitmapFid, OldFile())},
        {0x01A, kSaved, STORES(it.GeneralCardManager)},
        {0x01B, kSaved, FOLDER_CHUNK(HymnsFolder)},
        {0x01C, kReadOnly, STORES(OldFiles<2>())},
        {0x01D, kReadOnly, STORES(OldFiles<2>())},
        {0x01E, kSaved, STORES(it.DefaultOnlineNewsIconBitmapFid, OldFile())},
        {0x01F, kSaved, STORES(it.DefaultTeamLogoBitmapFid, OldFile())},
        {0x020, kSaved, FOLDER_CHUNK(FolderGlobalEnvBanners)},
        {0x021, kSaved, STORES(it.PodiumScene)},
        {0x022, kSaved, FOLDER_CHUNK(MenuBackgroundsFolder)},
        {0x023, kSaved, STORES(it.DefaultTagBitmapFid)},
        {0x024, kReadOnly, STORES(OldFile())},
        {0x025, kSaved},
        {0x026, kSaved, STORES(it.CreditsMusicFid)},
        {0x027, kSaved, STORES(it.DefaultSkillScoreComputerFid)},
        {0x028, kSaved, FILE_IF_SET(RaceNetInterfaceFid)},
        {0x029, kSaved, STORES(it.MenusFid, it.DialogsFid, it.BasicDialogsFid, it.SystemDialogsFid, OldFile(),
                               it.ProgressOverlayFid, it.SystemOverlayFid)},
        {0x02A, kReadOnly, RUNS(DoFields(archive, OldNod()); SkipFolders(archive, 2))},
        {0x02B, kSaved, STORES(it.ImageTurboRoulette)},
        {0x02C, kSaved, FILE_IF_SET(InterfaceEditorSimpleFid)},
        {0x02D, kSaved, STORES(it.SceneFxNodRoot)},
        {0x02E, kSaved, FILE_IF_SET(InterfaceBlockEditorFid)},
        {0x02F, kReadOnly, STORES(it.EditorModelSpritesBitmapFid)},
        {0x030, kSaved, STORES(it.EditorModelSpritesBitmapFid, it.EditorModelDefaultMaterialFid)},
        {0x031, kSaved, VERSIONED(0, DoFields(archive, it.StoryInterfaceFid))},
        {0x032, kSaved, STORES(it.EditorSpawnHelper)},
        {0x033, kSaved, VERSIONED(1, DoFields(archive, it.AudioBalance_Base, it.AudioBalance_Menus, OldNod(),
                                              it.AudioBalance_Editor, OldNods<7>()))},
        {0x034, kSaved, VERSIONED(0, DoFields(archive, it.EditorAnimInterfaceFid))},
        {0x035, kSaved, VERSIONED(0, DoFields(archive, it.DefaultTransitionInClipFid, it.DefaultTransitionOutClipFid))},
        {0x036, kSaved, RUNS(it.ArchiveStationResources(archive))},
        {0x037, kSaved, VERSIONED(0, archive.DoFids(&it.TitleTemplateFolder))},
        {0x038, kSaved, VERSIONED(1, {
            DoFields(archive, it.OffZoneSurfaceShaderFid, it.OffZoneLayerShaderFid);
            if (version >= 1) DoFields(archive, it.BitmapCubeMenuDrovaSphere3d, it.MaterialSkyDomeMenu);
        })},
    },
};
// clang-format on

CPlugSound* CGameResources::GetSound(u32 index, EAudioBalanceGroup* group) const
{
    *group = GetGameSoundGroup(index);
    // An index past the end gives null, but `group` has been set by then, so a caller gets the
    // group in either case.
    return index < Sounds.size() ? Sounds[index].Get() : nullptr;
}

CMwNodRef<CPlugFileSnd> CGameResources::LoadCreditsMusic() const
{
    // The file is loaded when this is called, and without a file the result is null. `music` holds
    // the loaded object until the returned reference takes it over. The member itself stays as it
    // is, so the caller decides how long the music lives.
    const CMwNodRef<CMwNod> music = CreditsMusicFid.Fid ? LoadNodFromFidWithRedirects(*CreditsMusicFid.Fid) : nullptr;
    return NodAs<CPlugFileSnd>(music.Get());
}

// Takes null or a mobil as it is, and makes a mobil from a solid. Other objects are ignored.
void CGameResources::SetEditorSpawnHelper(CMwNod* nod)
{
    // The table declares this member with the general class CMwNod and sets it through here, so an
    // object of any class can arrive. Null clears the helper.
    if (!nod || nod->IsKindOf(ClassIdOf<CSceneMobil>)) return EditorSpawnHelper.SetNod(nod);
    const CMwNodRef<CPlugSolid> solid = CPlugSolid::CreateFromModel(nod);
    // If no solid can be made from the object, the helper that was there before stays.
    if (!solid) return;
    EditorSpawnHelper = new CSceneMobil;
    EditorSpawnHelper->SetSolid(solid.Get());
}

// In old files, the background of the interface is a picture.
void CGameResources::ReadOldInterfaceBg(CClassicArchive& archive)
{
    // The picture is read in the condition, so it leaves the archive even when it is null. In that
    // case InterfaceBg keeps its value.
    if (const auto bitmap = ReadField<CMwNodRef<CPlugBitmap>>(archive)) {
        const CMwNodRef<CPlugShaderApply> shader = new CPlugShaderApply;
        shader->SetVertexColorMode(CPlugShaderGeneric::CopyVertex, {});
        // The interface now expects a shader, so the picture gets one: it takes the colour of the
        // vertices and modulates it with the picture.
        shader->AddBitmapApply(bitmap, CPlugBitmapApply::Modulate, 1);
        InterfaceBg = shader.Get();
    }
    // These fields follow the picture in the chunk whether it is set or not, so they are read
    // outside the branch. The first has no member any more and is dropped.
    DoFields(archive, OldNod(), InterfaceFont);
}

// In old files, the hymns are listed one by one. HymnsFolder is the folder of the first hymn.
void CGameResources::ReadOldHymnsFolder(CClassicArchive& archive)
{
    std::vector<OldFile> hymns;
    // The list is read to its end although just the first entry counts, because the archive has to
    // stand behind the chunk's contents afterwards. Only the folder is taken, so no hymn is loaded
    // here. If the list is empty or its first entry has no file, HymnsFolder stays as it was.
    DoList(archive, hymns);
    if (!hymns.empty() && hymns[0].Fid) HymnsFolder = hymns[0].Fid->Folder;
}

void CGameResources::ArchiveStationResources(CClassicArchive& archive)
{
    // 13 is the version that is saved. When reading, CheckChunkVersion puts the version of the
    // file here, and if it returns false, no field is touched.
    u32 version = 13;
    if (!CheckChunkVersion(archive, &version)) return;
    // Archives the fields if the chunk's version is at least `first`. A file of version 6 gives
    // the fields of the calls from 0 to 6 and ends there, so the members from StationServerFid on
    // keep their values.
    const auto since = [&](u32 first, auto&... fields) {
        if (version >= first) DoFields(archive, fields...);
    };
    // The calls follow the order in the file, which is the order in which the versions added
    // fields. That is why related members stand apart, such as CardStationSummaryFid at 3 and
    // CardStationMainFid at 8. Moving a field to its relatives would break the reading of existing
    // files.
    since(0, BulletinBoardFid);
    since(1, BulletinBoardTabletFid);
    since(2, StationGoldFid, StationSilverFid, StationBronzeFid, StationGameSkin);
    since(3, CardStationSummaryFid);
    since(4, StyleDefaultTitleLogos);
    since(5, QuenzarSolidFid);
    since(6, CardQuenzarMenu1Fid, CardQuenzarMenu2Fid);
    since(7, StationServerFid, CardQuenzarServerSummaryFid);
    since(8, CardStationMainFid, CardQuenzarServerMainFid);
    since(9, CardQuenzarServerRackSummaryFid);
    since(10, MenuDrovalink3dFid, MenuDrovalink3d_MaterialBoxFid);
    since(11, MenuDrovalink3d_Solid2ModelBoxFid);
    since(12, MenuDrovalink3d_DefaultStyleFid);
    // The last number equals the saved version. A further field needs a call behind this one with
    // 14, and the version above has to rise with it, or the field would never be saved.
    since(13, MenuDrovalink3d_DefaultSkyGradientV);
}
