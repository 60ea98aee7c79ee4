/*
 * Reads and writes the stored form of a light map as numbered chunks, and brings what was read
 * into the form that the rest of the class expects. Several groups of fields have a row for each
 * of their successive layouts: older ones are only read, and helpers with a count or a list of
 * indices serve them all. Once an archive is read, OnArchiveRead lifts old compression modes,
 * supplies a missing mood and prepares the passes. CollectDependencies passes on to the parameters
 * whether the optional sets of bitmaps are complete.
 */
#include "hms/lightmap/light_map.h"

#include "core/chunk_rows.h"
#include "hms/lightmap/mood.h"
#include "plug/file/bitmap_array.h"

#include <algorithm>

namespace {

constexpr u32 kHdrCompression = 3; // a value of CompressMode; 1 and 2 are older forms

void DoFiles(CClassicArchive& archive, std::span<CHmsLightMap::FileRef> files)
{
    for (CHmsLightMap::FileRef& file : files) archive.DoFid(&file);
}

// The reference has to be read even though nobody wants it, or the fields after it would be read
// from the wrong position.
void SkipFile(CClassicArchive& archive)
{
    CHmsLightMap::FileRef dropped;
    archive.DoFid(&dropped);
}

// `kindCount`: each chunk knows only the kinds of passes that there were when the chunk was new.
void DoPassShaders(CHmsLightMap& map, CClassicArchive& archive, u32 kindCount)
{
    // `kindCount` must not exceed the size of PassShaders. Kinds beyond it keep the value they
    // had.
    DoFiles(archive, std::span(map.PassShaders).first(kindCount));
}

// The order is part of the stored format: two references, then the files of both variants in turn
// for each kind, then the source bitmaps and one more reference.
void DoVariants(CHmsLightMap& map, CClassicArchive& archive, u32 kindCount)
{
    DoFields(archive, map.LightMap, map.PassResource0);
    for (u32 kind = 0; kind < kindCount; ++kind) {
        archive.DoFid(&map.PassShadersVariant[kind]);
        archive.DoFid(&map.PassShadersVariant2[kind]);
    }
    DoFiles(archive, map.SourceBitmapFiles);
    DoFields(archive, map.PassResource1);
}

// The three layouts differ only in the words at their end, 0, 1 or 2 of them, which are passed
// over and kept nowhere.
void DoLightingTargets(CHmsLightMap& map, CClassicArchive& archive, u32 unusedWordCount)
{
    DoFields(archive, map.ColorPeeled, map.PassBitmaps.BounceSource, map.PassBitmaps.PeeledLighting);
    while (unusedWordCount--) DoFields(archive, u32());
}

// The order of `indices` is the order in the archive, so it must not be rearranged.
void DoLightIndexMaps(CHmsLightMap& map, CClassicArchive& archive, std::initializer_list<u32> indices)
{
    for (u32 index : indices) DoField(archive, map.LightIndexMaps[index]);
}

// True for an empty span as well, so a caller that needs a certain number of bitmaps has to check
// the size itself.
bool AreAllSet(std::span<const CHmsLightMap::BitmapRef> bitmaps)
{
    return std::ranges::all_of(bitmaps, [](const CHmsLightMap::BitmapRef& bitmap) { return bool(bitmap); });
}

} // namespace

// Rows marked kReadOnly exist for reading older archives, while kSaved rows are written too. What
// a row reads must stay as it is, because existing archives hold that layout; a new field needs a
// new row or, where a chunk has a version, a new version.
MW_CLASS_TABLE(CHmsLightMap) = {
    .ClassId = 0x06021000,
    .Factory = MwNew<CHmsLightMap>,
    .Chunks = {
        {0x000, kReadOnly, RUNS(DoVariants(it, archive, 4))},
        {0x001, kSaved, STORES(it.PointsInSphere)},
        {0x002, kSaved, RUNS(archive.DoFid(&it.SharedFile0))},
        {0x003, kSaved, STORES(it.Param.Mood)},
        {0x004, kReadOnly, RUNS(DoVariants(it, archive, 5))},
        {0x005, kReadOnly, RUNS(SkipFile(archive))},
        {0x006, kReadOnly, [](Self& map, CClassicArchive& archive) {
            map.DirTargets = new CPlugBitmapArray;
            for (u32 i = 0; i < 3; ++i) DoField(archive, map.DirTargets->Bitmaps.emplace_back());
            // The three targets are of use only together, so one missing bitmap drops the whole
            // array.
            if (!AreAllSet(map.DirTargets->Bitmaps)) map.DirTargets = nullptr;
        }},
        {0x007, kReadOnly, RUNS(DoPassShaders(it, archive, 5))},
        {0x008, kReadOnly, STORES(it.Param.SunDiscDownward)},
        {0x009, kReadOnly, [](Self& map, CClassicArchive& archive) {
            archive.DoBool(&map.Param.IsHdr);
            // This chunk holds no mode of its own: HDR implies the current compression, and
            // anything else means none.
            map.Param.CompressMode = map.Param.IsHdr ? kHdrCompression : 0;
        }},
        {0x00A, kReadOnly, RUNS(DoVariants(it, archive, 7))},
        {0x00B, kReadOnly, RUNS(DoPassShaders(it, archive, 7))},
        {0x00C, kReadOnly, RUNS(DoLightingTargets(it, archive, 0))},
        {0x00D, kReadOnly, RUNS(DoLightingTargets(it, archive, 1))},
        {0x00E, kSaved, STORES(it.Param.UpperHemisphereOnly, it.Param.SunDiscDownward)},
        {0x00F, kSaved, RUNS(DoLightingTargets(it, archive, 2))},
        {0x010, kSaved, RUNS(DoVariants(it, archive, 8))},
        {0x011, kReadOnly, RUNS(DoPassShaders(it, archive, 8))},
        {0x012, kReadOnly, STORES(it.Param.UseAltLightColor, CMwNodRef<CMwNod>())},
        {0x013, kSaved, STORES(it.PassBitmaps.ShTargets)},
        {0x014, kSaved, STORES(it.DirTargets)},
        {0x015, kReadOnly, RUNS(DoPassShaders(it, archive, 9))},
        {0x016, kSaved, RUNS(DoPassShaders(it, archive, 10))},
        {0x017, kSaved, [](Self& map, CClassicArchive& archive) {
            CHmsLightMapParam& param = map.Param;
            DoFields(archive, param.IsHdr, param.UseAltLightColor, param.CompressMode);
            // Compression needs both flags. With both set, a stored 0 becomes 3, while 1 and 2
            // pass through here and are lifted in OnArchiveRead; with either flag off, even a
            // stored 3 becomes 0.
            if (!param.IsHdr || !param.UseAltLightColor)
                param.CompressMode = 0;
            else if (param.CompressMode == 0)
                param.CompressMode = kHdrCompression;
        }},
        {0x018, kSaved, [](Self& map, CClassicArchive& archive) {
            DoFields(archive, map.PassBitmaps.Sprite, map.PassBitmaps.SpritePositions, map.PassBitmaps.SpritePeel);
            DoFiles(archive, map.ResourceFiles);
        }},
        {0x019, kSaved, STORES(it.ShadowMap, it.ShadowMap2)},
        {0x01A, kReadOnly, [](Self& map, CClassicArchive& archive) {
            // The unused reference comes before the maps in this layout, but after them in chunks
            // 0x020 and 0x021.
            DoUnusedNods(archive, 1);
            DoLightIndexMaps(map, archive, { 4, 5 });
        }},
        {0x01B, kReadOnly, [](Self& map, CClassicArchive& archive) {
            DoUnusedNods(archive, 1);
            DoLightIndexMaps(map, archive, { 0, 4, 5 });
        }},
        {0x01C, kReadOnly, [](Self& map, CClassicArchive& archive) {
            // The older yes or no becomes one of two modes; chunk 0x025 stores the mode itself.
            bool isByDay = false;
            archive.DoBool(&isByDay);
            map.Param.OnlyIndirectDir0Mode = isByDay ? CHmsLightMapParam::kByDay : CHmsLightMapParam::kNever;
        }},
        {0x01D, kSaved, STORES(it.Param.IsSpriteLDirInAlpha)},
        {0x01E, kReadOnly, [](Self& map, CClassicArchive& archive) {
            // Same shaders as chunk 0x016, followed by one more file that is no longer kept.
            DoPassShaders(map, archive, 10);
            SkipFile(archive);
        }},
        {0x01F, kSaved, STORES(it.PassResource2)},
        {0x020, kReadOnly, [](Self& map, CClassicArchive& archive) {
            DoLightIndexMaps(map, archive, { 1, 3 });
            DoUnusedNods(archive, 2);
        }},
        {0x021, kReadOnly, [](Self& map, CClassicArchive& archive) {
            // Index 2 is absent here and has chunk 0x026 to itself; chunk 0x028 stores the maps
            // all together.
            DoLightIndexMaps(map, archive, { 0, 1, 3, 4, 5 });
            DoUnusedNods(archive, 2);
        }},
        {0x022, kSaved, RUNS(archive.DoFid(&it.SharedFile1))},
        {0x023, kSaved, STORES(it.ExtraTarget)},
        {0x024, kSaved, STORES(it.PassBitmaps.SpriteExtents)},
        {0x025, kSaved, STORES(it.Param.OnlyIndirectDir0Mode)},
        {0x026, kReadOnly, STORES(it.LightIndexMaps[2])},
        {0x027, kSaved, STORES(it.Param.IndirectPeelFlag, it.Param.ComputeTimeSeconds)},
        {0x028, kSaved, STORES(it.LightIndexMaps)},
        {0x029, kSaved, [](Self& map, CClassicArchive& archive) {
            u32 version = 0;
            // The file is touched only if the version is accepted.
            if (CheckChunkVersion(archive, &version)) archive.DoFid(&map.IndirectFile);
        }},
    },
};

void CHmsLightMap::OnArchiveRead()
{
    // Done after all chunks are read, and before PreparePasses, so that the passes never see the
    // older modes.
    if (Param.CompressMode == 1 || Param.CompressMode == 2) Param.CompressMode = kHdrCompression;
    // The archive may hold no mood, or a null one.
    if (!Param.Mood) Param.Mood = new CHmsLightMapMood;
    PreparePasses();
}

void CHmsLightMap::CollectDependencies(const CSystemFidParameters& source, CSystemFidParameters& used,
                                       std::vector<SFidDependency>&)
{
    // The size is tested as well because AreAllSet accepts an empty array.
    const bool hasThreeDirTargets = DirTargets && DirTargets->Bitmaps.size() == 3 && AreAllSet(DirTargets->Bitmaps);
    Param.SetFromLoadParameters(source, used, hasThreeDirTargets, AreLightIndexMapsComplete());
}

bool CHmsLightMap::AreLightIndexMapsComplete() const { return AreAllSet(LightIndexMaps); }
