/*
 * Loads, upgrades, saves and describes a map. The class table lists the members for tools and
 * scripts and the chunks of the file, many of which call helpers that take the map as an argument.
 * After reading, OnArchiveRead fills gaps from the header, moves the cells of old maps, and
 * supplies missing parameters and checkpoints. Other methods keep values in step that belong
 * together: the author with the identifier, the decoration with its mood name, the music with its
 * pack, and the light map with the content it was computed for.
 */
#include "game/map/document/challenge.h"

#include "core/chunk_rows.h"
#include "core/compress.h"
#include "core/members/member_path.h"
#include "core/members/member_tags.h"
#include "core/skip_nod_list.h"
#include "core/text/i18n.h"
#include "core/text/time_text.h"
#include "core/text/user_text.h"
#include "core/text/xml_tree.h"
#include "game/content_uid.h"
#include "game/current_game.h"
#include "game/map/blocks/block.h"
#include "game/map/custom_content.h"
#include "game/map/cut_scene.h"
#include "game/map/decoration/decoration.h"
#include "game/map/document/challenge_chunks.h"
#include "game/map/document/challenge_header.h"
#include "game/map/document/live_nods.h"
#include "game/map/script_name.h"
#include "game/resources.h"
#include "game/scores/league_manager.h"
#include "game/user_folders.h"
#include "hms/lightmap/cache/cache_small.h"
#include "hms/lightmap/light_map.h"
#include "plug/file/bitmap.h"
#include "plug/sound/sound_multi.h"
#include "script/traits/containers.h"
#include "system/archive_encapsuled_chunk.h"
#include "system/config/config.h"
#include "system/engine.h"
#include "system/packs/data.h"
#include "system/packs/pack_manager.h"
#include "system/packs/used_files.h"
#include "system/paths.h"
#include "system/read_header_chunk.h"

#include <algorithm>

using SParameters = CGameCtnChallengeParameters;

// clang-format off
#define MEDAL_TIME(name) GET(GetMedalTime<&SParameters::name>), SET(SetMedalTime<&SParameters::TryRace##name>)

constexpr u32 kAuthorText = kReadOnlyForScripts | kUserText;

// Several rows fill the same members, since old chunks stay as kReadOnly rows beside the kSaved
// ones. Chunk 0x017 is left out while the checkpoints are guessed, because reading it sets
// CheckpointsKnown and would make the guess final. Chunk 0x011 derives Kind from the validation
// before it writes, so a Kind that was set by hand is not kept. Chunk 0x01C names a map type if
// the map has none yet, so it does not replace one that was read before.
MW_CLASS_TABLE(CGameCtnChallenge) = {
    .ClassId = 0x03043000,
    .Factory = MwNew<CGameCtnChallenge>,
    .ScriptDeclareFlags = 0x13, // scripts may declare plain, persistent and metadata variables
    .Members = {
        VALUE(CFastString, EdChallengeId, GET(GetUidText), SET(SetUidText)),
        NODE(MapInfo, CGameCtnChallengeInfo, .Tags = kReadOnlyForScripts),
        FIELD(MapName, .Tags = kAuthorText, SET(SetMapName)),
        FIELD(Comments, .Tags = kAuthorText | kUserTextLines),
        VALUE(CFastString, AuthorZoneIconUrl, .Access = kRead, .Tags = kReadOnlyForScripts, GET(GetAuthorZoneIconUrl)),
        VALUE(CFastString, CollectionName, .Access = kRead, .Tags = kAuthorText, GET(GetCollectionName)),
        VALUE(CFastString, DecorationName, .Access = kRead, .Tags = kAuthorText, GET(GetDecorationName)),
        FIELD_AS(AuthorLogin, Author.Login, .Tags = kAuthorText),
        FIELD_AS(AuthorNickName, Author.NickName, .Tags = kAuthorText),
        FIELD_AS(AuthorZonePath, Author.ZonePath, .Tags = kAuthorText),
        SCRIPT_NAME(MapType, GetMapType()),
        SCRIPT_NAME(MapStyle, GetMapStyle()),
        VALUE(u32, SKObjective_AuthorTime, .Tags = kReadOnlyForScripts, GET(GetMedalTime<&SParameters::AuthorTime>), SET(SetAuthorTime)),
        VALUE(u32, SKObjective_GoldTime, .Tags = kReadOnlyForScripts, MEDAL_TIME(GoldTime)),
        VALUE(u32, SKObjective_SilverTime, .Tags = kReadOnlyForScripts, MEDAL_TIME(SilverTime)),
        VALUE(u32, SKObjective_BronzeTime, .Tags = kReadOnlyForScripts, MEDAL_TIME(BronzeTime)),
        FIELD(ObjectiveTextAuthor, .Tags = kWrittenLikeMetadata | kUserText),
        FIELD(ObjectiveTextGold, .Tags = kWrittenLikeMetadata | kUserText),
        FIELD(ObjectiveTextSilver, .Tags = kWrittenLikeMetadata | kUserText),
        FIELD(ObjectiveTextBronze, .Tags = kWrittenLikeMetadata | kUserText),
        FIELD(CopperPrice, .Tags = kReadOnlyForScripts),
        FIELD(Size, .Tags = kReadOnlyForScripts),
        NODE(ChallengeParameters, CGameCtnChallengeParameters),
        NODE(BlockStock, CGameCtnCollectorList),
        VALUE(CPlugFileImg*, AuthorZoneIcon, .Access = kRead, GET(GetAuthorZoneIcon)),
        VALUE(CFastStringInt, MapTypeOrLegacyMode, .Access = kRead, GET(GetMapTypeOrLegacyMode)),
        VALUE(CFastString, HashedPassword, GET(GetPasswordStars), SET(SetPassword)),
        FIELD(NbLaps, .Tags = kReadOnlyForScripts),
        FIELD_AS(VehicleName, VehicleIdentifier.Id, .Access = kRead),
        FIELD_AS(VehicleAuthor, VehicleIdentifier.Author, .Access = kRead),
        VALUE(EGameCollection, VehicleCollection, .Access = kRead, GET(GetVehicleCollection)),
        FIELD(NeedUnlock),
        FIELD(Kind),
        FIELD(Difficulty),
        NODE(Decoration, CGameCtnDecoration, SET(SetDecoration)),
        NODE(ModPackDesc, CSystemPackDesc),
        NODE(CustomMusicPackDesc, CSystemPackDesc),
        NODE(CustomMusic, CPlugMusic),
        NODE(Collection, CGameCtnCollection),
        NODE(Blocks, CGameCtnBlock, .Access = kReadWrite | kRefusesNull),
        NODE(BakedBlocks, CGameCtnBlock, .Access = kReadWrite | kRefusesNull),
        FIELD_AS(TrafficGraph, Traffic.Graph),
        FIELD_AS(TrafficElemDescs, Traffic.ElemDescs, .Access = kReadWrite | kRefusesNull),
        FIELD_AS(TrafficPathSplines, Traffic.PathSplines, .Access = kReadWrite | kRefusesNull),
        FIELD_AS(TrafficPathSquares, Traffic.PathSquares, .Access = kReadWrite | kRefusesNull),
        FIELD_AS(TrafficZoneSquares, Traffic.ZoneSquares, .Access = kReadWrite | kRefusesNull),
        ACTION(CheckPlayField),
        FIELD(VertexCount),
        FIELD(TargetTime),
        FIELD(IsBlockHelpers, SET(SetIsBlockHelpers)),
        METHOD(ComputeCrc32, "Crc", "Nod"),
        NODE(ClipIntro, CGameCtnMediaClip),
        NODE(ClipGroupInGame, CGameCtnMediaClipGroup),
        NODE(ClipGroupGamePlay, CGameCtnMediaClipGroup),
        NODE(ClipGroupEndRace, CGameCtnMediaClipGroup),
        FIELD(MapCoordTarget),
        FIELD(MapCoordOrigin),
        FIELD(CarMarksBuffer, .Access = kReadWrite | kRefusesNull),
        ACTION(TmpBlockOffsetMoulinette),
        FIELD(TmpBlockOffsetMoulinetteY),
        VALUE(u32, LightMapCacheSmallByteSize, .Access = kRead, GET(GetLightMapCacheSmallByteSize)),
        NODE(AnchoredObjects, CGameCtnAnchoredObject, .Access = kReadWrite | kRefusesNull),
        NODE(AnimLibrary, CPlugAnimFile),
        NODE(ScriptMetadata, CScriptTraitsMetadata, .Access = kRead),
        FIELD(ChallengeScript),
        FIELD_AS(ThumbnailCam_TransX, ThumbnailCamera.Position.x),
        FIELD_AS(ThumbnailCam_TransY, ThumbnailCamera.Position.y),
        FIELD_AS(ThumbnailCam_TransZ, ThumbnailCamera.Position.z),
        FIELD_AS(ThumbnailCam_Yaw, ThumbnailCamera.Yaw),
        FIELD_AS(ThumbnailCam_Pitch, ThumbnailCamera.Pitch),
        ACTION(UpdateBases),
    },
    .Chunks = {
        {0x000, kReadOnly},
        {0x001, kReadOnly},
        {0x002, kReadOnly, RUNS(DoUnusedNods(archive, 1))},
        {0x003, kReadOnly, STORES(it.Decoration)},
        {0x004, kReadOnly},
        {0x005, kReadOnly, STORES(OldNod(), it.ChallengeParameters)},
        {0x006, kReadOnly},
        {0x007, kReadOnly, RUNS(
            DoFields(archive, it.Identifier.Id, it.Size, it.Collection);
            ArchiveOldMapBlocks(it, archive);
            CFastBuffer<u32> terrain; // not needed: the blocks show it as well
            archive.DoArray(&terrain);
            if (it.Collection) it.Identifier.Collection = it.Collection.Nod()->GetId();
            it.Identifier.Author = CMwId::FromUniqueName("Anonymous"))},
        {0x008, kReadOnly},
        {0x009, kReadOnly, RUNS(
            DoFields(archive, it.Identifier, it.Size, it.Collection);
            ArchiveOldMapBlocks(it, archive);
            it.NeedUnlock = false)},
        {0x00A, kReadOnly | kNotInR, RUNS(
            CFastBuffer<CMwNodRef<CSystemFid>> files;
            archive.DoCount(&files, sizeof(u32));
            for (auto& file : files) archive.DoFid(&file))},
        {0x00B, kReadOnly, RUNS(
            DoFields(archive, it.Identifier, it.Size, it.Collection);
            ArchiveOldMapBlocks(it, archive);
            DoFields(archive, it.NeedUnlock))},
        {0x00C, kReadOnly, RUNS(
            DoFields(archive, it.BlockStock, OldNod());
            for (u32 i = 0; i < 3; ++i) DoFields(archive, it.ChallengeParameters))},
        {0x00D, kSaved, STORES(it.VehicleIdentifier)},
        {0x00E, kReadOnly, RUNS(
            for (u32 i = 0; i < 3; ++i) DoFields(archive, it.BlockStock);
            DoUnusedNods(archive, 1);
            for (u32 i = 0; i < 3; ++i) DoFields(archive, it.ChallengeParameters))},
        {0x00F, kReadOnly, RUNS(
            DoFields(archive, it.Identifier, it.Size);
            ArchiveOldMapBlocks(it, archive);
            DoFields(archive, it.NeedUnlock, it.DecorationIdentifier))},
        {0x010, kReadOnly, STORES(it.BlockStock, it.ChallengeParameters)},
        {0x011, kSaved, RUNS(
            if (archive.IsWriting) it.GetKindFromValidation();
            DoFields(archive, it.BlockStock, it.ChallengeParameters, it.Kind))},
        {0x012, kReadOnly, STORES(it.MapName)},
        {0x013, kReadOnly, RUNS(ArchiveMapIdentifierAndBlocks(it, archive, false))},
        {0x014, kReadOnly | kSkippable, RUNS(ArchiveOldMapPassword(it, archive))},
        {0x015, kReadOnly | kSkippable, STORES(it.IsLapRace)},
        {0x016, kReadOnly | kSkippable, STORES(bool())},
        {0x017, kSaved | kSkippable, RUNS(
            archive.DoArray(&it.CheckpointCoords);
            it.CheckpointsKnown = true),
            [](const Self& map) { return !map.m_AreCheckpointsGuessed; }},
        {0x018, kSaved | kSkippable, STORES(it.IsLapRace, it.NbLaps)},
        {0x019, kSaved | kSkippable, RUNS(CSystemPackManager::ArchivePackDescRef(archive, &it.ModPackDesc, false))},
        {0x01A, kReadOnly, RUNS(DoUnusedNods(archive, 1))},
        {0x01B, kReadOnly, RUNS(
            for (u32 count = ReadField<u32>(archive); count != 0; --count)
                DoFields(archive, OldNod(), std::array<u32, 3>()))},
        {0x01C, kReadOnly | kSkippable, RUNS(
            const bool isRace = ReadField<u32>(archive) == 0;
            if (isRace && it.ChallengeParameters && it.GetMapType().empty())
                it.ChallengeParameters->MapType = u"Skarnvelde\\Race")},
        {0x01D, kReadOnly, RUNS(DoUnusedNods(archive, 1))},
        {0x01E, kReadOnly, RUNS(DoUnusedNods(archive, 1))},
        {0x01F, kSaved, RUNS(ArchiveMapIdentifierAndBlocks(it, archive, true))},
        {0x020, kReadOnly, STORES(it.ClipIntro, OldNod(), OldNod(), it.ClipGroupInGame, it.ClipGroupEndRace)},
        {0x021, kReadOnly, STORES(it.ClipIntro, it.ClipGroupInGame, it.ClipGroupEndRace)},
        {0x022, kSaved, RUNS(
            u32 isCorrected = 1;
            DoFields(archive, isCorrected);
            it.m_IsLevelCorrected = isCorrected != 0)},
        {0x023, kReadOnly, RUNS(
            DoFields(archive, it.MapCoordOrigin);
            it.MapCoordTarget = it.MapCoordOrigin)},
        {0x024, kSaved, RUNS(CSystemPackManager::ArchivePackDescRef(archive, &it.CustomMusicPackDesc, false))},
        {0x025, kSaved, STORES(it.MapCoordOrigin, it.MapCoordTarget)},
        {0x026, kSaved, RUNS(DoUnusedNods(archive, 1))},
        {0x027, kReadOnly, RUNS(it.ThumbnailCamera.ArchiveOld(archive))},
        {0x028, kSaved, RUNS(
            it.ThumbnailCamera.ArchiveOld(archive);
            DoFields(archive, it.Comments))},
        {0x029, kSaved | kSkippable, RUNS(ArchiveMapPassword(it, archive))},
        {0x02A, kSaved, STORES(it.CreatedWithEditorSimple)},
        {0x02B, kReadOnly, RUNS(DoUnusedNodList(archive))},
        {0x02C, kReadOnly, RUNS(DoUnusedNodList(archive))},
        {0x02D, kReadOnly, STORES(it.ThumbnailCamera, it.Comments)},
        {0x02E, kReadOnly, RUNS(DoUnusedNodList(archive))},
        {0x02F, kReadOnly, RUNS(DoNodListWithoutNulls(archive, it.AnchoredObjects))},
        {0x030, kReadOnly, RUNS(
            SGameCtnDeck deck{ CMwId("Deck"), {} };
            DoList(archive, deck.EventCards, 3 * sizeof(u32));
            if (!deck.EventCards.empty()) it.Decks.push_back(std::move(deck)))},
        {0x031, kReadOnly, RUNS(DoList(archive, it.Decks, 3 * sizeof(u32)))},
        {0x032, kReadOnly, RUNS(ArchiveOldMapDecals(it, archive, false))},
        {0x033, kReadOnly, RUNS(ArchiveOldMapDecals(it, archive, true))},
        {0x034, kSaved | kSkippable, RUNS(archive.DoArray(&it.DecalsData))},
        {0x035, kReadOnly, STORES(it.ClipGroupGamePlay)},
        {0x036, kSaved | kSkippable, STORES(it.ThumbnailCamera, it.Comments)},
        {0x037, kReadOnly | kSkippable}, // the meaning of its content is unknown
        {0x038, kSaved | kSkippable, RUNS(DoList(archive, it.Decks, 3 * sizeof(u32)))},
        {0x039, kReadOnly | kSkippable, STORES(CFastString())},
        {0x03A, kReadOnly | kSkippable, RUNS(
            CFastBuffer<u8> unused;
            std::vector<SGameCtnIdentifier> unusedIdentifiers;
            DoFields(archive, u32());
            archive.DoArray(&unused);
            DoList(archive, unusedIdentifiers, 3 * sizeof(u32)))},
        {0x03B, kReadOnly | kSkippable, RUNS(
            CMwNodRef<CMwNod> marks;
            DoFields(archive, marks);
            if (marks) it.CarMarksBuffer.push_back(marks))},
        {0x03C, kReadOnly | kSkippable, RUNS(DoUnusedNodList(archive))},
        {0x03D, kSaved | kSkippable, RUNS(ArchiveMapLightMaps(it, archive))},
        {0x03E, kSaved | kSkippable, VERSIONED(0, DoNodListWithoutNulls(archive, it.CarMarksBuffer))},
        {0x03F, kReadOnly, VERSIONED(0, DoNodListWithoutNulls(archive, it.AnchoredObjects))},
        {0x040, kSaved | kSkippable, RUNS(ArchiveMapItems(it, archive))},
        {0x041, kSaved | kSkippable, RUNS(
            CSystemArchiveEncapsuledChunk::Do(archive, [&](auto& chunk) { DoFields(chunk, it.ClipGroupGamePlay); }))},
        {0x042, kSaved | kSkippable, RUNS(ArchiveMapAuthor(it, archive))},
        {0x043, kSaved | kSkippable, RUNS(
            CSystemArchiveEncapsuledChunk::Do(archive, [&](auto& chunk) { chunk.DoUnversionedNodList(&it.TerrainCells); }))},
        {0x044, kSaved | kSkippable, RUNS(
            CSystemArchiveEncapsuledChunk::Do(archive, [&](auto& chunk) { it.ScriptMetadata->Archive(chunk); }))},
        {0x045, kReadOnly | kSkippable, STORES(bool())},
        {0x046, kReadOnly | kSkippable, STORES(std::array<u32, 3>())},
        {0x047, kSaved | kSkippable, VERSIONED(0, DoFields(archive, it.ChallengeScript))},
        {0x048, kSaved | kSkippable, VERSIONED(0, ArchiveMapBakedBlocks(it, archive))},
        {0x049, kSaved, RUNS(ArchiveMapClips(it, archive))},
        {0x04A, kReadOnly | kSkippable, RUNS(ArchiveMapTraffic(it, archive, false))},
        {0x04B, kSaved | kSkippable, STORES(it.ObjectiveTextAuthor, it.ObjectiveTextGold, it.ObjectiveTextSilver,
                                            it.ObjectiveTextBronze)},
        {0x04C, kReadOnly, VERSIONED(0, ArchiveOldMapAnimations(it, archive))},
        {0x04D, kSaved | kSkippable, RUNS(ArchiveMapTraffic(it, archive, true))},
        {0x04E, kSaved | kSkippable, VERSIONED(0,
            CSystemArchiveEncapsuledChunk::Do(archive, [&](auto& chunk) { ArchiveMapAnimations(it, chunk); }))},
        {0x04F, kSaved | kSkippable, VERSIONED(1,
            CSystemArchiveEncapsuledChunk::Do(archive, [&](auto& chunk) {
                // Both fields go through `chunk`, the archive of the enclosed data, while
                // `version` belongs to the row around it.
                DoFields(chunk, it.Traffic.Graph);
                // Data of version 0 ends after Graph, so BodyGraph keeps its value.
                if (version >= 1) DoFields(chunk, it.Traffic.BodyGraph);
            }))},
        {0x050, kSaved | kSkippable, VERSIONED(0, DoFields(archive, it.OutOfZoneVolume))},
        {0x051, kSaved | kSkippable, VERSIONED(0,
            DoFields(archive, it.TitleId, CFastString(CSystemEngine::kBuildInfo)))},
        // The high number leaves room for chunks that other programs may add to maps. They step over this one.
        {0xF00, kSaved | kSkippable, VERSIONED(0, DoFields(archive, it.Difficulty)),
            [](const Self& map) { return map.Difficulty < EMapDifficulty::Unknown; }},
    },
    .HeaderChunks = {
        {0x002, kSaved, RUNS(SGameCtnChallengeSummary(it).Archive(archive))},
        {0x003, kSaved, RUNS(SGameCtnChallengeDescription(it).Archive(archive))},
        {0x004, kSaved, STORES(u32(kNewestMapFamily))},
        {0x005, kSaved | kHeavy, STORES(MakeMapXmlSummary(it))},
        {0x007, kSaved | kHeavy, RUNS(WriteMapThumbnail(it, archive))},
        {0x008, kSaved, STORES(u32(1), it.Author)},
    },
};
// clang-format on

CGameCtnChallenge::CGameCtnChallenge()
    : LightMapCacheSmall(std::make_shared<SHmsLightMapCacheSmall>()), ScriptMetadata(new CScriptTraitsMetadata),
      m_ScriptTraits(std::make_shared<SScriptTraitsSet>())
{
    // Points into ScriptMetadata, so that object must stay the same for the life of the map. Chunk
    // 0x044 reads into it and does not replace it, and the table gives tools read access alone.
    m_ScriptTraits->Metadata = &ScriptMetadata->Storage;
}

CGameCtnChallenge::~CGameCtnChallenge()
{
    // Removes the last item first, which is quick even if thousands are linked to one: see ~CGameCtnAnchoredObject.
    while (!AnchoredObjects.empty()) AnchoredObjects.pop_back();
    ClearBlocks(true);
}

// The values of a map before anything else fills it: 8 by 2 by 8 cells, with parameters of its
// own. OnArchiveRead makes new parameters if none are left after reading.
void CGameCtnChallenge::OnCreate()
{
    Size = { 8, 2, 8 };
    ChallengeParameters = new CGameCtnChallengeParameters;
    Kind = EMapKind::InProgress;
    NeedUnlock = false;
}

void CGameCtnChallenge::Archive(CClassicArchive& archive)
{
    CUsedFilesRecorder::NoteOrRecallContents(archive, CustomContents);
    CMwNod::Archive(archive);
}

// Runs when the chunks have been read. The header fills its gaps first, and the cells are moved
// before the checkpoints are searched, so that UpdateCheckpointCoords meets the blocks at their
// final places.
void CGameCtnChallenge::OnArchiveRead()
{
    // MarkIncomplete reports to this file later.
    m_Source = Fid;
    for (CFastStringInt* text : { &MapName, &Author.NickName, &Author.ZonePath }) MakeOneLine(*text);
    AddValuesFromHeader();
    for (const auto& block : Blocks) {
        // Blocks without an author count as made by kMakerId. They also take the collection of the
        // map, if there is one.
        if (block->Identifier.Author.IsAssigned()) continue;
        block->Identifier.Author = kMakerId;
        if (Collection) block->Identifier.Collection = Collection.Nod()->GetId();
    }
    // A file may name its author in the identifier alone. That text then serves as login and as
    // nickname. SetAuthorInfo goes the opposite way, from the login to the identifier.
    if (Author.Login.empty()) {
        Author.Login = Identifier.Author.GetText(true);
        Author.NickName = FromUtf8(Author.Login);
    }
    ShiftCellsOfOldMap();
    // Numbers beyond Unknown become Unknown, which chunk 0xF00 leaves out when the map is saved.
    Difficulty = std::min(Difficulty, EMapDifficulty::Unknown); // a file may hold any number
    if (!ChallengeParameters) ChallengeParameters = new CGameCtnChallengeParameters;
    for (const auto& pack : CollectPacks()) pack->ContentKind = CSystemConfig::MapSkin + 1;
    if (!CheckpointsKnown) {
        // Keeps IsLapRace if the file has set it. UpdateCheckpointCoords would clear it, because only the models of the
        // blocks tell whether the map has laps, and the models are not loaded yet.
        const bool wasLapRace = IsLapRace;
        UpdateCheckpointCoords();
        IsLapRace |= wasLapRace;
    }
}

// Reads values from the header that the rest of the file may lack.
void CGameCtnChallenge::AddValuesFromHeader()
{
    // Gives false if the map has no file or the chunk can't be read, and the member in question
    // then keeps its value. The id joins the class and the number of the chunk: 0x03043000 | 0x005
    // is 0x03043005.
    const auto read = [this](u32 chunkId, auto& record) {
        return Fid && ReadHeaderChunk(*Fid, ClassInfo.ClassId | chunkId, record);
    };
    if (SGameCtnChallengeSummary summary; read(0x002, summary)) CopperPrice = summary.CopperPrice;
    // GetLightMapInfo uses this key when the map has no light map cache.
    if (SGameCtnChallengeDescription description; read(0x003, description)) {
        m_HeaderValues.PackMask = description.PackMask;
        m_HeaderValues.LightMapKey = description.LightMapKey;
    }
    if (CFastString text; read(0x005, text)) {
        CXmlTree xml;
        // Each step may fail: the text may be no XML, or lack a root, the `desc` element or its
        // `mood`. MoodName then stays as it is, and GetMoodName falls back to other sources.
        const TiXmlElement* const root = xml.LoadFromMemory(text) ? xml.RootElement() : nullptr;
        const TiXmlElement* const description = root ? root->FirstChildElement("desc") : nullptr;
        if (const char* mood = description ? description->Attribute("mood") : nullptr) m_HeaderValues.MoodName = mood;
    }
    // The test for an empty thumbnail comes first, so that this heavy chunk is not read for a map
    // that already has its picture.
    if (SGameCtnChallengeThumbnail thumbnail; ThumbnailJpeg.empty() && read(0x007, thumbnail))
        ThumbnailJpeg = std::move(thumbnail.Jpeg);
}

// Moves the content of an old map if maps of its environment are larger today, or if its blocks lie a level too low.
void CGameCtnChallenge::ShiftCellsOfOldMap()
{
    // Border is added on both sides of the map, so the size grows by twice that much. Grid holds
    // the width and height of a cell, which MoveWithMap needs to move the clips.
    static const struct {
        CMwId Collection;
        GmNat3 Border;
        SCellGeometry Grid;
    } kGrown[] = {
        { CMwId("Vorrit"), { 2, 1, 2 }, { 64, 8 } },
        { CMwId("Sennit"), { 2, 2, 2 }, { 32, 8 } },
        { CMwId("Haldune"), { 2, 3, 2 }, { 16, 4 } },
    };
    constexpr GmNat3 kFormerSize{ 32, 32, 32 };
    const auto grown = std::ranges::find(kGrown, Identifier.Collection, [](const auto& row) { return row.Collection; });
    // Example: a map of 32 by 32 by 32 cells in the first collection becomes 36 by 34 by 36, and
    // its cell {0, 0, 0} becomes {2, 1, 2}. The new size differs from kFormerSize, so a map that
    // is saved after this is not enlarged twice.
    if (Size == kFormerSize && grown != std::end(kGrown)) {
        const GmNat3& border = grown->Border;
        ShiftCells(border, grown->Grid);
        Size = { Size.x + 2 * border.x, Size.y + 2 * border.y, Size.z + 2 * border.z };
    }
    // `grown == kGrown` means the first row, so this concerns one collection, whatever the size of
    // the map. The blocks at y = 1 go, and the rest moves up by one. If the border was added just
    // before, the blocks that go are those that had y = 0 in the file.
    if (!m_IsLevelCorrected && grown == kGrown) {
        std::erase_if(Blocks, [](const auto& block) { return block->Coord.y == 1; });
        ShiftCells({ 0, 1, 0 }, grown->Grid);
    }
    // Chunk 0x022 writes a 1, so the next read of a saved map skips the correction above.
    m_IsLevelCorrected = true;
}

// Moves blocks, checkpoints and clips by the same number of cells, so that they still fit
// together. Size is left to the caller.
void CGameCtnChallenge::ShiftCells(const GmNat3& cells, const SCellGeometry& grid)
{
    const auto move = [&](GmNat3& cell) { cell = { cell.x + cells.x, cell.y + cells.y, cell.z + cells.z }; };
    for (const auto& block : Blocks) move(block->Coord);
    for (GmNat3& cell : CheckpointCoords) move(cell);
    // The cast relies on these clips and clip groups being of type CGameMapCutScene. Empty
    // references are passed over.
    for (CMwNod* clip : { ClipIntro.Nod(), ClipGroupInGame.Nod(), ClipGroupEndRace.Nod(), ClipGroupGamePlay.Nod() })
        if (clip) static_cast<CGameMapCutScene*>(clip)->MoveWithMap(cells, grid.SquareSize, grid.SquareHeight);
}

// Takes the name and the old id out of the map while the new id is made, so that neither has a
// part in it.
void CGameCtnChallenge::CreateUid()
{
    // Puts the values back when the method ends, even by an exception. Members are initialized in
    // the order of their declaration, so `Map` must stay before the two that read from it.
    struct SRestore {
        CGameCtnChallenge& Map;
        CFastStringInt Name = std::move(Map.MapName);
        SGameCtnIdentifier Identifier = Map.Identifier;
        ~SRestore()
        {
            Map.MapName = std::move(Name);
            Map.Identifier = Identifier;
        }
    } former{ *this };
    // A string that was moved from may still hold text, so it is cleared explicitly.
    MapName.clear();
    Identifier.Id = {};
    // Goes into the saved identifier and not into the map, because the destructor of `former`
    // overwrites the identifier of the map. If CreateContentUid throws, the old id returns.
    former.Identifier.Id = CreateContentUid(*this);
}

void CGameCtnChallenge::InitNewMap(CMwId collection, const SGameCtnIdentifier& decoration,
                                   CGameCtnChallengeParameters* parameters)
{
    // Leaves the id and the author unassigned. CreateUid and SetAuthorInfo can fill them later.
    Identifier = { {}, collection, {} };
    MapName = CClassicI18n::s_Instance.Translate(u"|Map|Unnamed");
    SetDecorationIdentifier(decoration, nullptr);
    ChallengeParameters = parameters;
}

void CGameCtnChallenge::SetDecorationIdentifier(const SGameCtnIdentifier& decoration, CSystemPackDesc* modPack)
{
    DecorationIdentifier = decoration;
    ModPackDesc = modPack;
    // The name from the header belongs to the former decoration. GetMoodName would still prefer it
    // as long as no decoration is loaded.
    m_HeaderValues.MoodName.clear();
}

CFastString CGameCtnChallenge::GetMoodName() const
{
    if (!Decoration && !m_HeaderValues.MoodName.empty()) return m_HeaderValues.MoodName;
    if (Decoration && Decoration != m_StandIn && !Decoration->Name.empty()) return ToUtf8(Decoration->Name);
    return GetDecorationIdentifier().Id.GetText(true);
}

const SGameCtnIdentifier& CGameCtnChallenge::GetDecorationIdentifier() const
{
    return Decoration && Decoration != m_StandIn ? Decoration->Ident : DecorationIdentifier;
}

void CGameCtnChallenge::MarkIncomplete()
{
    m_IsIncomplete = true;
    if (m_Source) m_Source->MarkIncomplete(*this);
}

void CGameCtnChallenge::SetDecoration(CGameCtnDecoration* decoration)
{
    m_StandIn = {}; // `decoration` was chosen, so it does not stand in for a missing one
    if (decoration == Decoration.Get()) return;
    Decoration = decoration;
    if (decoration) decoration->InitWithNoSkin();
}

// Author.Login and Identifier.Author must name the same author, so both change together here.
void CGameCtnChallenge::SetAuthorInfo(const SGameCtnAuthorInfo& author)
{
    Author = author;
    Identifier.Author = CMwId::FromUniqueName(author.Login);
}

CGameLeague* CGameCtnChallenge::GetAuthorZone() const
{
    const CGameLeagueManager* const zones = CurrentGame().WorldZones.Get();
    // The result may be null, for example while there are no zones, so callers have to check it.
    return zones ? zones->FindLeagueByZonePath(Author.ZonePath) : nullptr;
}

CFastString CGameCtnChallenge::GetAuthorZoneIconUrl() const
{
    const CGameLeague* const zone = GetAuthorZone();
    return zone && zone->Logo ? zone->Logo->Url : CFastString();
}

CPlugFileImg* CGameCtnChallenge::GetAuthorZoneIcon() const
{
    const CGameLeague* const zone = GetAuthorZone();
    CPlugFileImg* const logo = zone ? zone->GetLogoImage() : nullptr;
    // Ends with null if there is neither a logo nor a resource object that could give the usual
    // one.
    if (logo || !CurrentGame().Resources) return logo;
    const CMwNodRef<CPlugBitmap> usual = CurrentGame().Resources->DefaultLeagueLogoBitmapFid.GetOrLoad();
    return usual ? usual->Image.Get() : nullptr;
}

void CGameCtnChallenge::SetPassword(const CFastString& password)
{
    HashedPassword = MakeCheckValue(password == "*****" ? CFastString() : password);
}

// Makes a file name of `text`, which may come from a stranger and must not lead out of the folder.
static CFastStringInt MakeSafeName(std::u16string_view text)
{
    const CFastStringInt name = PathSanitize(text, 0);
    // Checks the cleaned name once more, since a name that is not a single part could lead to
    // another folder. Such a name is replaced by `_`.
    return IsSingleName(name) ? name : u"_";
}

// Looks for a file that is named after author and map. Example: the prefix `Old`, the author `abc`
// and the name `Snow/Hill` give `Oldabc\Snow\Hill.Map.Kvz`, if cleaning changes nothing. No
// separator is put between prefix and author, so a prefix that means a folder has to end with one.
CSystemFid* CGameCtnChallenge::FindMapFid(s32 folderKind, std::u16string_view prefix) const
{
    CFastStringInt path = CFastStringInt(prefix) + MakeSafeName(FromUtf8(Identifier.Author.GetText()));
    // Splits before cleaning, so that separators in the name make folders, while each part stays a
    // single name. An empty map name becomes `_`.
    for (const CFastStringInt& part : Split(MapName.empty() ? std::u16string_view(u"_") : MapName, u"/\\", true))
        path += u'\\' + MakeSafeName(part);
    return UserFolders().FindFid(folderKind, path + u".Map.Kvz", true);
}

// Copies the map by writing and reading it, so the copy has what the saved chunks hold, and then
// removes the media from the copy. Writing has one effect on this map: chunk 0x011 derives its
// Kind anew.
CMwNodRef<CGameCtnChallenge> CGameCtnChallenge::CloneWithoutMedia()
{
    const CMwNodRef<CGameCtnChallenge> clone = CloneNodViaArchive(*this);
    if (!clone) return nullptr;
    clone->CustomContents = CustomContents;
    clone->ModPackDesc = clone->CustomMusicPackDesc = {};
    clone->ThumbnailJpeg.clear();
    clone->ClipIntro = clone->ClipPodium = {};
    clone->ClipGroupInGame = clone->ClipGroupEndRace = clone->ClipGroupGamePlay = {};
    clone->DecalsData.clear();
    // The constructor gives each map a cache object of its own, so this leaves that of the
    // original alone.
    clone->LightMapCacheSmall->Clear();
    clone->CarMarksBuffer.clear();
    return clone;
}

// The `::` picks the free function. Without it, the method would find its own name.
bool CGameCtnChallenge::IsRaceMapType() const { return ::IsRaceMapType(GetMapType()); }

// A map is validated if its parameters say so for script modes, or if it is a race with an author
// time. Both 0 and kNone mean that there is no time. On other map types, an author time alone is
// not enough.
bool CGameCtnChallenge::IsValidated() const
{
    if (!ChallengeParameters) return false;
    const u32 time = ChallengeParameters->AuthorTime;
    return ChallengeParameters->IsValidatedForScriptModes ||
           (IsRaceMapType() && time != 0 && time != CGameCtnChallengeParameters::kNone);
}

// Also overwrites Kind, so a kind other than these two that a file or a tool has set is lost.
// Chunk 0x011 calls this before it writes.
EMapKind CGameCtnChallenge::GetKindFromValidation()
{
    return Kind = IsValidated() ? EMapKind::Custom : EMapKind::InProgress;
}

// Races give the time of the medal, other map types the text that the author wrote for it. If no
// row has `medal`, `*objective` stays as it was.
void CGameCtnChallenge::GetTitleTimesText(CFastStringInt* objective, EMedal medal) const
{
    const struct {
        EMedal Medal;
        const CFastStringInt& Objective;
        u32 Time;
    } rows[] = {
        { EMedal::Author, ObjectiveTextAuthor, GetMedalTime<&SParameters::AuthorTime>() },
        { EMedal::Gold, ObjectiveTextGold, GetMedalTime<&SParameters::GoldTime>() },
        { EMedal::Silver, ObjectiveTextSilver, GetMedalTime<&SParameters::SilverTime>() },
        { EMedal::Bronze, ObjectiveTextBronze, GetMedalTime<&SParameters::BronzeTime>() },
    };
    for (const auto& row : rows)
        if (row.Medal == medal)
            *objective = IsRaceMapType() ? Widen(FormatTimeWithHundredths(s32(row.Time))) : row.Objective;
}

// Gets the song of the music pack. The request may give the placeholder at first, and
// OnFidReplaced then puts in the song itself when its file takes the place of the placeholder.
void CGameCtnChallenge::LoadCustomMusic(const SGameCtnMapOverrides& overrides)
{
    CSystemPackDesc* const music = GetMusicPack(overrides);
    CSystemPackManager* const packs = CSystemPackManager::s_Instance;
    // Keeps the current song if the pack is the same. If the last attempt gave no song,
    // CustomMusic is empty and the method tries again, even for the same pack.
    if (CustomMusic && music && music == m_LoadedMusic.Get()) return;
    // The former song goes before the checks, so that a map without a pack, or with a refused one,
    // does not keep the music of another.
    CustomMusic = {};
    m_LoadedMusic = music;
    if (!music || !packs || IsCustomContentRefused(*music)) return;
    CustomMusicChanged = false;
    CSystemFid* const file =
        packs->RequestFid(music, ".", ClassIdOf<CPlugFileSnd>, CurrentGame().PlaceholderMusic.Get(), this);
    if (!file) return;
    CustomMusic = new CPlugMusic;
    CustomMusic->OnCreate();
    CustomMusic->PlugFile = LoadNodRefFromFid<CPlugFileSnd>(*file);
    CustomMusic->IsLooping = true; // the song repeats, because no other music follows it
    // Stays false for the placeholder. OnFidReplaced sets it when the song itself is there.
    CustomMusicChanged = file != CurrentGame().PlaceholderMusic.Get();
}

// Swaps the file inside CustomMusic and keeps the object, so that settings such as IsLooping stay.
void CGameCtnChallenge::OnFidReplaced(CSystemFid& old, CSystemFid& fid)
{
    if (!CustomMusic || &old == &fid) return;
    if (CustomMusic->PlugFile && CustomMusic->PlugFile->Fid != &old) return; // the file of a former song was replaced
    // Loads the new file before the old one is let go, so that a failure leaves the music as it
    // is.
    const CMwNodRef<CPlugFileSnd> file = LoadNodRefFromFid<CPlugFileSnd>(fid);
    if (!file) return;
    CustomMusic->PlugFile = file;
    CustomMusic->SetDirty();
    CustomMusicChanged = true;
}

// Both methods rely on the cache object that the constructor makes. A map without a light map has
// an empty cache and not a null pointer.
u32 CGameCtnChallenge::GetLightMapCacheSmallByteSize() const { return LightMapCacheSmall->ByteSize; }
bool CGameCtnChallenge::HasLightMapCache() const { return !LightMapCacheSmall->IsEmpty(); }

// Gives null without a decoration, a mood or a light map in it. GetOrLoad may have to load a file,
// so a call can take time.
CHmsLightMap* CGameCtnChallenge::GetDecorationLightMap() const
{
    return Decoration && Decoration->DecoMood ? Decoration->DecoMood->HmsLightMap.GetOrLoad() : nullptr;
}

CGameCtnChallenge::SLightMapInfo CGameCtnChallenge::GetLightMapInfo()
{
    // If the decoration has no light map, the result is empty. If there is no decoration at all,
    // the method goes on and returns the stored key.
    if (Decoration && !(Decoration->DecoMood && Decoration->DecoMood->HmsLightMap)) return {};
    const CHmsLightMapCache* const cache = HasLightMapCache() ? LightMapCacheSmall->Cache.Get() : nullptr;
    // Without collection or decoration, the content cannot be hashed, so the map counts as unchanged.
    const bool isAsLoaded = !Collection || !Decoration;
    const u64 storedKey = cache ? cache->Key.ChallengeJointId : m_HeaderValues.LightMapKey;
    const u64 key = isAsLoaded ? storedKey : GetContentHash();
    // The version counts just for unchanged content. Example: a cache with key 7 and version 3
    // gives {7, 3} while the content hash is 7. After an edit that makes the hash 9, the result is
    // {9, 0}.
    return { key, cache && storedKey == key ? cache->Version : 0 };
}

bool CGameCtnChallenge::CanComputeLightMap() const
{
    const CHmsLightMap* const lightMap = GetDecorationLightMap();
    return lightMap && lightMap->CanComputeOnDevice(nullptr);
}

std::optional<EHmsLightMapQuality> CGameCtnChallenge::GetLightMapQuality() const
{
    const CHmsLightMap* const lightMap = GetDecorationLightMap();
    // An empty result can mean that there is no light map, or that it has no stored quality.
    return lightMap ? lightMap->GetStoredQuality() : std::nullopt;
}

// Computes the checksum in one of two ways. If the object has a file, the bytes of the file count,
// so changes that are not saved yet are not seen. Otherwise the object is saved to memory and
// those bytes count.
EMwParamResult CGameCtnChallenge::ComputeCrc32(u32& crc, CMwNod* nod)
{
    if (!nod) {
        MwMethodErrorText = "Parameter is not a CMwNod.";
        return kParamFailed;
    }
    if (nod->Fid) {
        const auto file = nod->Fid->OpenForReading();
        return file && ComputeCrc32OfStream(*file, file->GetSize(), &crc) ? kParamDone : kParamFailed;
    }
    CClassicBufferMemory content;
    if (!CSystemArchiveNod::SaveNodToBuffer(content, *nod)) return kParamFailed;
    crc = ::ComputeCrc32(content.Bytes);
    return kParamDone;
}
