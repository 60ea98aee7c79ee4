/*
 * Checks how a light map is read from and written to its stored chunks. Most tests build the words
 * of one chunk by hand, load them into a new CHmsLightMap and look at the resulting fields. For
 * references, an archive hands out a fresh object per reference, and the field in which each
 * object ends up gives it a name to compare with a table. The last test saves whole maps to files
 * and loads them again after a restart.
 */
#include "hms/lightmap/light_map.h"

#include "core/class_registry.h"
#include "hms/lightmap/mood.h"
#include "plug/file/bitmap.h"
#include "plug/file/bitmap_array.h"
#include "system/fid.h"
#include "system/fid_parameters.h"
#include "tests/chunk_words.h"
#include "tests/fixtures.h"
#include "tests/installation.h"

#include <algorithm>
#include <map>

namespace {

// The number of a chunk is added to this: chunk 0x1C is stored as 0x0602101C. Words are stored low
// byte first, so chunk 0x01 appears in a saved map as 01100206.
constexpr u32 kFirstChunk = 0x06021000;
using Names = std::map<const CMwNod*, std::string>;

// What a light map refers to, by the names that the table below uses.
Names NameReferences(const CHmsLightMap& map)
{
    Names names;
    const auto nameAll = [&](const char* prefix, const auto& list) {
        for (size_t i = 0; i < list.size(); ++i) names[list[i].Nod()] = prefix + std::to_string(i);
    };
    nameAll("S", map.PassShaders);
    nameAll("V", map.PassShadersVariant);
    nameAll("W", map.PassShadersVariant2);
    nameAll("Index", map.LightIndexMaps);
    nameAll("Source", map.SourceBitmapFiles);
    nameAll("File", map.ResourceFiles);
    if (map.DirTargets) nameAll("Dir", map.DirTargets->Bitmaps);
// Only the field is turned into text, so `NAME(map.Param, Mood)` gives the plain name Mood.
#define NAME(owner, field)                                                                                             \
    {                                                                                                                  \
        owner.field.Nod(), #field                                                                                      \
    }
    const auto& pass = map.PassBitmaps;
    // Empty fields share the null key, so the name found there means nothing. Look up only objects
    // that exist.
    names.insert({ NAME(map, LightMap),        NAME(map, DirTargets),       NAME(map, ShadowMap),
                   NAME(map, ShadowMap2),      NAME(map, ExtraTarget),      NAME(map, ColorPeeled),
                   NAME(map, IndirectFile),    NAME(map, SharedFile0),      NAME(map, SharedFile1),
                   NAME(map, PassResource0),   NAME(map, PassResource1),    NAME(map, PassResource2),
                   NAME(map, PointsInSphere),  NAME(map.Param, Mood),       NAME(pass, BounceSource),
                   NAME(pass, PeeledLighting), NAME(pass, ShTargets),       NAME(pass, Sprite),
                   NAME(pass, SpritePeel),     NAME(pass, SpritePositions), NAME(pass, SpriteExtents) });
    return names;
}

// Creates a new object or file for each reference that is read, and lists them in `Given`. In the data, a reference is
// one word.
struct SListingArchive : CClassicArchive {
    explicit SListingArchive(CClassicBuffer& buffer) : CClassicArchive(buffer, Reads) {}

    // A field that accepts any node gets a bitmap; for the others, the class that they expect is
    // created.
    void DoNodPtr(CMwNod** nod, u32 expectedClass) override
    {
        *nod = Give(expectedClass == ClassIdOf<CMwNod> ? new CPlugBitmap : CreateNodByClassId(expectedClass));
    }
    void DoFid(CMwNodRef<CSystemFid>* fid) override { fid->SetNod(Give(new CSystemFid)); }
    // Steps over the one word of the reference, so that the next read starts at the right place.
    // `Given` keeps the object alive even if the map drops it. Otherwise a later object could get
    // the same address and be mistaken for it.
    CMwNod* Give(CMwNod* nod)
    {
        SkipData(sizeof(u32));
        return Given.emplace_back(nod).Get();
    }

    std::vector<CMwNodRef<CMwNod>> Given;
};

CMwNodRef<CHmsLightMap> LoadChunk(u32 chunk, std::vector<SWord> words)
{
    const CMwNodRef<CHmsLightMap> map = new CHmsLightMap;
    // A fatal assertion cannot be used in a function that returns a value, so a failed load is
    // reported and the map is returned all the same.
    EXPECT_TRUE(Load(*map, MakeStoredObject(kFirstChunk + chunk, std::move(words))));
    return map;
}

} // namespace

TEST(LightMapFile, NewLightMapSavesItsDefaults)
{
    // An empty reference is saved as the word FFFFFFFF, which takes eight digits.
    const auto none = [](size_t count) { return std::string(8 * count, 'F'); };
    // Chunk 0x10 has 21 empty references: the ten in `head` of the next test, four more pairs of V
    // and W, and the three in `tail`. In chunk 0x27, FA000000 is 250, the default of
    // ComputeTimeSeconds. The last word, 0xFACADE01, ends the object.
    const std::string expected =
        "01100206" + none(1) + "02100206" + none(1) + "03100206" + none(1) + "0E100206 00000000 00000000" + "0F100206" +
        none(3) + "00000000 00000000 10100206" + none(21) + "13100206" + none(1) + "14100206" + none(1) + "16100206" +
        none(10) + "17100206 00000000 01000000 00000000 18100206" + none(6) + "19100206" + none(2) +
        "1D100206 00000000 1F100206" + none(1) + "22100206" + none(1) + "23100206" + none(1) + "24100206" + none(1) +
        "25100206 00000000 27100206 00000000 FA000000 28100206" + none(6) + "29100206 00000000" + none(1) + "01DECAFA";
    CHmsLightMap map;
    EXPECT_EQ(ToHex(Save(map)), ToHex(Hex(expected)));
}

TEST(LightMapFile, EachReferenceReachesItsField)
{
    // `head` ends with a space and `tail` does not, because the spaces are counted below to find
    // the number of references.
    const std::string head = "LightMap PassResource0 V0 W0 V1 W1 V2 W2 V3 W3 ", tail = "Source0 Source1 PassResource1";
    const std::string shaders = "S0 S1 S2 S3 S4", targets = "ColorPeeled BounceSource PeeledLighting";
    const struct {
        u32 Chunk;
        std::string Fields; // "-" stands for a reference that is read and dropped
        u32 OtherWords = 0;
    } cases[] = {
        { 0x00, head + tail },
        { 0x01, "PointsInSphere" },
        { 0x02, "SharedFile0" },
        { 0x03, "Mood" },
        { 0x04, head + "V4 W4 " + tail },
        { 0x05, "-" },
        { 0x06, "Dir0 Dir1 Dir2" },
        { 0x07, shaders },
        { 0x0A, head + "V4 W4 V5 W5 V6 W6 " + tail },
        { 0x0B, shaders + " S5 S6" },
        { 0x0C, targets },
        { 0x0D, targets, 1 },
        { 0x0F, targets, 2 },
        { 0x10, head + "V4 W4 V5 W5 V6 W6 V7 W7 " + tail },
        { 0x11, shaders + " S5 S6 S7" },
        { 0x13, "ShTargets" },
        { 0x14, "DirTargets" },
        { 0x15, shaders + " S5 S6 S7 S8" },
        { 0x16, shaders + " S5 S6 S7 S8 S9" },
        { 0x18, "Sprite SpritePositions SpritePeel File0 File1 File2" },
        { 0x19, "ShadowMap ShadowMap2" },
        { 0x1A, "- Index4 Index5" },
        { 0x1B, "- Index0 Index4 Index5" },
        { 0x1E, shaders + " S5 S6 S7 S8 S9 -" },
        { 0x1F, "PassResource2" },
        { 0x20, "Index1 Index3 - -" },
        { 0x21, "Index0 Index1 Index3 Index4 Index5 - -" },
        { 0x22, "SharedFile1" },
        { 0x23, "ExtraTarget" },
        { 0x24, "SpriteExtents" },
        { 0x26, "Index2" },
        { 0x28, "Index0 Index1 Index2 Index3 Index4 Index5" },
        { 0x29, "IndirectFile", 1 },
    };
    for (const auto& [chunk, fields, otherWords] : cases) {
        SCOPED_TRACE(chunk);
        // There is one name more than there are spaces. Chunk 0x0D has three names and one other
        // word, so it gets 1 + 2 + 1 = 4 words, all zero.
        const size_t wordCount = 1 + std::ranges::count(fields, ' ') + otherWords;
        CClassicBufferMemory buffer(MakeStoredObject(kFirstChunk + chunk, std::vector<SWord>(wordCount, 0)));
        SListingArchive archive(buffer);
        CHmsLightMap map;
        map.Archive(archive);
        // A chunk that reads a word too few or too many does not end exactly here.
        EXPECT_EQ(buffer.GetPosition(), buffer.GetSize());
        Names names = NameReferences(map);
        std::string found;
        // Goes through the objects in the order in which they were read. One that no field holds
        // gets the name "-", while an existing name stays as it is.
        for (const auto& nod : archive.Given) found += names.try_emplace(nod.Get(), "-").first->second + ' ';
        EXPECT_EQ(found, fields + ' ');
    }
}

TEST(LightMapFile, ReadsParametersOfOldAndNewChunks)
{
    EXPECT_TRUE(LoadChunk(0x08, { 1 })->Param.SunDiscDownward);
    // In chunk 0x0E the first word is UpperHemisphereOnly and the second is SunDiscDownward.
    // Setting one at a time would show if they were swapped.
    EXPECT_TRUE(LoadChunk(0x0E, { 1, 0 })->Param.UpperHemisphereOnly);
    EXPECT_TRUE(LoadChunk(0x0E, { 0, 1 })->Param.SunDiscDownward);
    EXPECT_FALSE(LoadChunk(0x12, { 0, -1 })->Param.UseAltLightColor);
    EXPECT_EQ(LoadChunk(0x1C, { 1 })->Param.OnlyIndirectDir0Mode, CHmsLightMapParam::kByDay);
    EXPECT_EQ(LoadChunk(0x25, { 2 })->Param.OnlyIndirectDir0Mode, CHmsLightMapParam::kAlways);
    EXPECT_TRUE(LoadChunk(0x1D, { 1 })->Param.IsSpriteLDirInAlpha);
    EXPECT_TRUE(LoadChunk(0x27, { 1, 7 })->Param.IndirectPeelFlag);
    EXPECT_EQ(LoadChunk(0x27, { 1, 7 })->Param.ComputeTimeSeconds, 7u);
}

TEST(LightMapFile, CompressModeDependsOnHdr)
{
    // The mode is 0 unless the first two words of chunk 0x17 are both set. Then a stored mode of
    // 0, 1 or 2 becomes 3, and 4 stays 4. Chunk 0x09 stores no mode: its single word leads to 0 or
    // 3.
    const struct {
        u32 Chunk;
        std::vector<SWord> Words;
        u32 Mode;
    } cases[] = {
        { 0x09, { 0 }, 0 },       { 0x09, { 1 }, 3 },       { 0x17, { 1, 1, 0 }, 3 }, { 0x17, { 0, 1, 3 }, 0 },
        { 0x17, { 1, 0, 3 }, 0 }, { 0x17, { 1, 1, 1 }, 3 }, { 0x17, { 1, 1, 2 }, 3 }, { 0x17, { 1, 1, 4 }, 4 },
    };
    for (const auto& [chunk, words, mode] : cases) {
        SCOPED_TRACE(ToHex(MakeStoredObject(chunk, words)));
        const auto map = LoadChunk(chunk, words);
        EXPECT_EQ(map->Param.CompressMode, mode);
        // The first word also gives the level: 0 means level 2 and 1 means level 3.
        EXPECT_EQ(map->GetLevel(), 2 + words[0].Bits);
    }
}

TEST(LightMapFile, DropsIncompleteTargetsAndRejectsNewerVersions)
{
    // Three references: object 1 with its class and end marker, then none, then object 1 again.
    // Because the middle one is empty, the map keeps no targets at all.
    const auto map = LoadChunk(0x06, { 1, 0x09011000, 0xFACADE01, -1, 1 });
    EXPECT_FALSE(map->DirTargets);
    // The chunk holds no mood, yet the map is expected to have one after loading.
    EXPECT_TRUE(map->Param.Mood);

    // The table above reads this chunk with version 0. Version 1 makes the load fail.
    EXPECT_FALSE(Load(*map, MakeStoredObject(kFirstChunk + 0x29, { 1, -1 }))) << "a newer version";
}

TEST(LightMapFile, TargetsInTheFileDecideWhatIsComputed)
{
    CInstallation files;
    const auto fidOf = [&](std::u16string name) { return files->CreateFidByPath(u":user:\\" + name); };
    files.Disk.Write("user/Bounce.Shader.kvz", "only named");
    {
        // This block ends before the restart, so `map` does not hold on to files from before it.
        const CMwNodRef<CHmsLightMap> map = new CHmsLightMap;
        map->IndirectFile = fidOf(u"Bounce.Shader.kvz");
        map->Param.Mood = new CHmsLightMapMood;
        map->Param.Mood->MaxHDR = 7;
        map->DirTargets = new CPlugBitmapArray;
        map->DirTargets->Bitmaps = { new CPlugBitmap, new CPlugBitmap, nullptr };
        // A clone goes into the first file, so that the original can be changed and saved as the
        // second.
        ASSERT_TRUE(CSystemArchiveNod::SaveNodToFid(*fidOf(u"Plain.kvz"), *CloneNodViaArchive(*map)));
        map->DirTargets->Bitmaps[2] = new CPlugBitmap;
        map->LightIndexMaps.fill(new CPlugBitmap);
        ASSERT_TRUE(CSystemArchiveNod::SaveNodToFid(*fidOf(u"Full.kvz"), *map));
    }
    files.Restart();
    CSystemFidParameters night;
    night.SetParam(CSystemFidParameters::SParam_Id(CMwId("IsNight"), 1));
    // The parameters apply while `push` exists. It needs a name, because a temporary would be gone
    // before the two loads.
    const CSystemFidParameters::CPush push(night);
    const auto plain = LoadNodRefFromFid<CHmsLightMap>(*fidOf(u"Plain.kvz"));
    const auto full = LoadNodRefFromFid<CHmsLightMap>(*fidOf(u"Full.kvz"));
    ASSERT_TRUE(plain && full);
    EXPECT_EQ(full->IndirectFile.Get(), fidOf(u"Bounce.Shader.kvz"));
    EXPECT_EQ(full->Param.Mood->MaxHDR, 7);
    // The two maps were given different contents only in the third target and the light index
    // maps. With both present, the light index is computed and SkipTyTz is off; without them it is
    // the reverse. IsNight comes from the pushed parameters in both cases.
    EXPECT_TRUE(full->Param.IsNight && full->Param.ComputeLightIndex && !full->Param.SkipTyTz);
    EXPECT_TRUE(plain->Param.IsNight && !plain->Param.ComputeLightIndex && plain->Param.SkipTyTz);
}
