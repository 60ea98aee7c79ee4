/*
 * Checks that light maps survive being stored, reloaded and interrupted. The fixture builds a zone
 * with three items and fills the targets with seeded random pixels in place of rendered light. A
 * test lays out and lights the map, saves it through SaveCache, and then compares pixels, file
 * names or container bytes after a restart, a failed write, a killed process or a change to the
 * small cache. The light map has to be saved before the harmonics, whose container is named after
 * it.
 */
#include "core/gm/gm_color.h"
#include "hms/lightmap/alloc_t3.h"
#include "hms/lightmap/cache/cache_small.h"
#include "hms/lightmap/cache/container.h"
#include "plug/file/bitmap.h"
#include "plug/file/bitmap_array.h"
#include "plug/file/image_codecs.h"
#include "tests/full_disk.h"
#include "tests/installation.h"
#include "tests/light_map_in_zone.h"
#include "tests/plain_codec.h"

#include <csignal>
#include <map>
#include <random>
#include <set>
#include <sys/wait.h>
#include <unistd.h>

namespace {

using enum CHmsLightMap::EResult;
using enum EHmsLightMapQuality;

// The same seed gives the same pixels. With bytes up to 0x3F, the largest half real is 0x3F3F,
// about 1.81, so no pixel is negative, infinite or not a number, and comparisons stay exact.
CMwNodRef<CPlugBitmap> RandomBitmap(u32 width, u32 height, EPlugImgFormat format, u32 seed)
{
    const SPlugImgLayout layout{ format, 4, width, height };
    std::mt19937 random(seed);
    std::vector<u8> pixels(layout.ByteCount());
    for (u8& byte : pixels) byte = u8(random() & 0x3F); // small numbers, also when read as half reals
    const CMwNodRef<CPlugFileImg> image = new CPlugFileImg;
    image->SetPixels(layout, std::move(pixels));
    const CMwNodRef<CPlugBitmap> bitmap = new CPlugBitmap;
    bitmap->SetImage(image);
    return bitmap;
}

// Holds a map with three receivers and a cache folder. A test has to call Light or LayOut before
// it saves, since the description records where the receivers lie.
class StoredLightMaps : public LightMapInZone {
protected:
    StoredLightMaps() : Small(std::make_shared<SHmsLightMapCacheSmall>())
    {
        // The three solids differ in UnitsPerUv, with 2, 3 and 4, so the receivers are not
        // interchangeable.
        for (u32 i = 0; i < 3; ++i) {
            SPlugPreLight light;
            light.UnitsPerUv = float(i + 2);
            light.FirstUvRect = light.SecondUvRect = { { 0, 0 }, { 1, 1 } };
            light.SpriteBlockWidth = light.SpriteBlockHeight = 2;
            NewSolid(light);
        }
        GiveBitmaps(*Map);
        for (u32 i = 0; i < Items.size(); ++i) Zone.AddItem(*Items[i], PlaceAt({ float(i) * 9, 0, 0 }));
        Map->SetCacheLocation(&GetFolder(), &Key, nullptr, Small);
    }

    CSystemFids& GetFolder() { return *Files->CreateFolderByPath(u":user:\\LightMaps\\"); }
    // Keyed by the file name without its folder. Files with another extension are left out, so
    // these are just the containers.
    std::map<std::string, std::string> ReadContainers()
    {
        std::map<std::string, std::string> contents;
        for (const auto& file : std::filesystem::recursive_directory_iterator(Files.Disk.Host))
            if (file.path().extension() == ".zip")
                contents[file.path().filename()] = Files.Disk.Read(std::filesystem::relative(file, Files.Disk.Host));
        return contents;
    }
    void GiveBitmaps(CHmsLightMap& map)
    {
        // Matches Key, which has Bump set and BumpMode 0: the light map is directional and has
        // three targets.
        map.Param.IsBump = true;
        map.SetOutsideBlockMode(1);
        map.IsRenderReady = true;
        map.LightMap = new CPlugBitmap;
        map.DirTargets = new CPlugBitmapArray;
        map.PassBitmaps.ShTargets = new CPlugBitmapArray;
        // One bitmap serves three roles at first; Light later replaces the one for the sprites.
        map.PassBitmaps.Sprite = map.PassBitmaps.SpritePositions = map.PassBitmaps.SpriteExtents = new CPlugBitmap;
        for (u32 i = 0; i < 3; ++i) map.DirTargets->Bitmaps.push_back(new CPlugBitmap);
        for (u32 i = 0; i < 2; ++i) map.PassBitmaps.ShTargets->Bitmaps.push_back(new CPlugBitmap);
    }
    // Runs the mapping routine to its end in one go. Without a cache it makes a new layout; with
    // one it takes the stored places.
    void LayOut(CHmsLightMapCache* cache = nullptr)
    {
        bool result = false;
        CMwRoutine mapping = Map->UpdateMapping(cache, 64, nullptr, &result);
        while (mapping.Resume()) {
        }
        ASSERT_TRUE(result);
    }
    // Fills the targets, as a renderer would, with random light.
    void Light(u32 seed)
    {
        // The layout comes first because the size of the sprite image depends on it, and the SH
        // blocks are needed by SaveHarmonics.
        LayOut();
        Map->LayoutShBlocks(nullptr, 64);
        // LoadStoredSprites accepts just this size, three atlases along each side. The width
        // serves for both sides, so the atlas has to be square.
        const u32 spriteSide = 3 * Map->Param.AllocT3Sprite->Size.Width;
        // Six seeds are used in a row: Light(1) takes 1 to 6 and Light(50) takes 50 to 55, so the
        // two share no image.
        for (auto& target : Map->DirTargets->Bitmaps) target = RandomBitmap(64, 64, EPlugImgFormat::Bgra, seed++);
        Map->PassBitmaps.Sprite = RandomBitmap(spriteSide, spriteSide, EPlugImgFormat::Rgba16F, seed++);
        for (auto& target : Map->PassBitmaps.ShTargets->Bitmaps)
            target = RandomBitmap(16, 16, EPlugImgFormat::Rgba16F, seed++);
    }
    bool SaveLightMap()
    {
        const CMwNodRef<CHmsLightMapCache> description = new CHmsLightMapCache;
        description->Fill(Map->MapKey, Map->Param, Map->Quality, Map->Receivers.CopyListAs<SHmsLightMapReceiver>());
        return Map->SaveCache(LightMap, description.Get());
    }
    // Returns six images: the sprites, three directions and two SH targets. They must have images,
    // so this is called after Light or a load.
    static std::vector<std::vector<u8>> PixelsOf(const CHmsLightMap& map)
    {
        std::vector<std::vector<u8>> pixels = { map.PassBitmaps.Sprite->Image->Pixels() };
        for (const auto& array : { map.DirTargets, map.PassBitmaps.ShTargets })
            for (const auto& target : array->Bitmaps) pixels.push_back(target->Image->Pixels());
        return pixels;
    }

    CInstallation Files;
    // The id needs more than 32 bits, so a loss of its upper half would show in the file name.
    const SHmsLightMapCacheKey Key = { 0x100000002, CMwId("Kyrel"), CMwId("Day"), true, 0 };
    // The fixture is the owner, as the map holds the small cache weakly. Setting this to null
    // destroys it.
    std::shared_ptr<SHmsLightMapCacheSmall> Small;
};

} // namespace

TEST(LightMapContainers, AreNamedAfterTheirMap)
{
    const CMwId kyrel("Kyrel"), day("Day");
    const struct {
        SHmsLightMapCacheKey Key;
        const char* Name;
    } cases[] = {
        { { 0x100000002, kyrel, day, true, 0 }, "0000000100000002_Kyrel_Day.Bump.LightMap.zip" },
        { { 2, kyrel, day, true, 1 }, "0000000000000002_Kyrel_Day.BumpIntens.LightMap.zip" },
        { { 2, CMwId(), day, false, 1 }, "0000000000000002_???_Day.LightMap.zip" },
    };
    for (const auto& [key, name] : cases) EXPECT_EQ(ToUtf8(CHmsLightMapContainer::MakeNameWithoutChecksum(key)), name);
    EXPECT_EQ(CHmsLightMapContainer::MakeFileNameOfPart(u"x.Bump.LightMap.zip", u"SH"), u"x.Bump.SH.LightMap.zip");
    EXPECT_EQ(CHmsLightMapContainer::MakeFileNameOfPart(u"x.LightMap.zip", u"SH"), u"x.SH.LightMap.zip");
    // The part goes directly behind ".Bump", not in front of ".LightMap".
    EXPECT_EQ(CHmsLightMapContainer::MakeFileNameOfPart(u"x.Bump.y.LightMap.zip", u"SH"), u"x.Bump.SH.y.LightMap.zip");
    EXPECT_EQ(CHmsLightMap::GetCacheFileName(1, true), "LightMap0_Intens.jpg");
    EXPECT_EQ(CHmsLightMap::GetCacheFileName(2, false), "LightMap0_TgtZ.dds");
}

TEST_F(StoredLightMaps, ComeBackAfterARestart)
{
    Light(1);
    ASSERT_TRUE(SaveLightMap());
    ASSERT_TRUE(Map->SaveCache(Harmonics));
    std::set<std::string> names;
    for (const auto& [name, content] : ReadContainers()) {
        // The names start with 64 hexadecimal digits, and the first other character is the
        // underscore at position 64. The digits are cut off so that the rest can be compared with
        // fixed names.
        EXPECT_EQ(name.find_first_not_of("0123456789ABCDEFabcdef"), 64u);
        names.insert(name.substr(64));
    }
    EXPECT_EQ(names, (std::set<std::string>{ "_0000000100000002_Kyrel_Day.Bump.LightMap.zip",
                                             "_0000000100000002_Kyrel_Day.Bump.SH.LightMap.zip" }));
    const auto pixels = PixelsOf(*Map);
    std::vector<SHmsAtlasRect> rects;
    // Takes each rectangle out and leaves an empty one, so the later comparison passes only if the
    // stored mapping puts them back.
    for (const auto& receiver : Map->Receivers) rects.push_back(std::exchange(receiver.Constants->LightMapRect, {}));

    Files.Restart();
    GiveBitmaps(*Map);
    // Without this call, SetCacheLocation could keep a container that is already open for the same
    // key, and nothing would be read from the disk.
    Map->SetCacheLocation(nullptr, nullptr, nullptr, {});
    EXPECT_FALSE(Map->GetStoredQuality());
    Map->SetCacheLocation(&GetFolder(), &Key, nullptr, Small);
    EXPECT_EQ(Map->GetStoredQuality(), Default);
    // a computation that is abandoned leaves this filter, and LoadCache has to replace it
    for (const auto& target : Map->DirTargets->Bitmaps) target->SetTexFilter(0);
    ASSERT_TRUE(Map->LoadCache(true));
    for (const auto& target : Map->DirTargets->Bitmaps) EXPECT_EQ(target->TexFilter, 2u);
    EXPECT_EQ(PixelsOf(*Map), pixels);
    // Passing the loaded description makes the routine use the stored places, which must equal the
    // ones from before the restart.
    LayOut(Map->LoadedCache.Get());
    for (size_t i = 0; const auto& receiver : Map->Receivers) EXPECT_EQ(receiver.Constants->LightMapRect, rects[i++]);
    EXPECT_TRUE(Map->IsCacheValid(true, Default));
    EXPECT_FALSE(Map->IsCacheValid(true, High));
    EXPECT_TRUE(CHmsLightMap::HasCachedLightMap(Key, GetFolder(), Default));
    EXPECT_FALSE(CHmsLightMap::HasCachedLightMap(Key, GetFolder(), High));

    // The light on particles is the mean of the three directions.
    const u32 mean = *Map->SampleImage({ 0.01f, 0.99f });
    // The sampled point (0.01, 0.99) lies at 0.64 and 63.36 in an image of 64 x 64, which is pixel
    // (0, 63). The mean is taken of linear values and then coded as sRGB again; the mean of the
    // bytes would differ.
    float sum = 0;
    for (const auto& target : Map->DirTargets->Bitmaps) sum += SrgbByteToLinear(u8(target->Image->GetPixel(0, 63)));
    EXPECT_EQ(u8(mean), LinearToSrgbByte(sum / 3));
    // An atlas one wider would need an image three wider than the stored one, so LoadStoredSprites
    // rejects it.
    Map->Param.AllocT3Sprite->Size.Width += 1;
    EXPECT_FALSE(Map->LoadCache(true)) << "the sprites lie elsewhere";
}

TEST_F(StoredLightMaps, AreFoundOnlyByTheirCompleteKey)
{
    Light(1);
    ASSERT_TRUE(SaveLightMap());
    // The first three keys each lack one part and are unusable. The last is complete but belongs
    // to another map. VeryFast is asked for so that quality cannot be the reason for the refusal.
    for (const SHmsLightMapCacheKey& key : { SHmsLightMapCacheKey{ 0, Key.IdCollection, Key.IdDecoration, true, 0 },
                                             { 0x100000002, {}, Key.IdDecoration, true, 0 },
                                             { 0x100000002, Key.IdCollection, {}, true, 0 },
                                             { 0x100000003, Key.IdCollection, Key.IdDecoration, true, 0 } })
        EXPECT_FALSE(CHmsLightMap::HasCachedLightMap(key, GetFolder(), VeryFast));

    // A map that has changed has a new key. SaveCacheIfReady stores the shown light again under that key.
    const SHmsLightMapCacheKey next = { 7, Key.IdCollection, Key.IdDecoration, true, 0 };
    EXPECT_FALSE(Map->SaveCacheIfReady()) << "it has its container";
    // No container exists for the new key, but the description of the shown light is kept, and
    // SaveCacheIfReady needs both.
    Map->SetCacheLocation(&GetFolder(), &next, nullptr, Small);
    EXPECT_TRUE(Map->SaveCacheIfReady());
    EXPECT_TRUE(CHmsLightMap::HasCachedLightMap(next, GetFolder(), Default));
}

// The containers are compared byte by byte, so a damaged, replaced or additional one would be
// noticed.
TEST_F(StoredLightMaps, AFailedSaveLeavesTheOldOne)
{
    Light(1);
    ASSERT_TRUE(SaveLightMap());
    const auto before = ReadContainers();
    ASSERT_EQ(before.size(), 1u);
    // New light, so that a save that went through by mistake would change the containers.
    Light(50);
    const auto targets = Map->DirTargets->Bitmaps;
    {
        // Lasts for this block, so the saves further down fail for their own reasons and not for
        // lack of space.
        const CFullDisk disk(1000);
        EXPECT_FALSE(SaveLightMap());
    }
    EXPECT_TRUE(ReadContainers() == before);

    Map->Param.SkipTyTz = true; // the compact form of a light map, which this program cannot encode
    // Both images are given, so the failure comes from encoding them and not from a missing one.
    Map->CompactAvgImage = Map->CompactIntensImage = targets[0]->Image;
    EXPECT_FALSE(SaveLightMap());
    Map->Param.SkipTyTz = false;
    // A bitmap without an image reaches the writer as null, and the whole save has to fail.
    Map->DirTargets->Bitmaps[2] = new CPlugBitmap;
    EXPECT_FALSE(SaveLightMap()) << "an image is missing";
    EXPECT_TRUE(ReadContainers() == before);
}

// Whenever the process is killed, one complete result remains.
TEST_F(StoredLightMaps, KillingTheProcessWhileSavingLeavesACompleteLightMap)
{
    Light(1);
    ASSERT_TRUE(SaveLightMap() && Map->SaveCache(Harmonics));
    const auto pixels = PixelsOf(*Map);
    const size_t fileCount = ReadContainers().size();
    // This reference keeps the description alive when SetCacheLocation or a save replaces
    // LoadedCache.
    const CMwNodRef<CHmsLightMapCache> description = Map->LoadedCache;
    std::mt19937 random(1);
    for (int i = 0; i < 8; ++i) {
        const pid_t saving = fork();
        // The child saves the same light without pause until it is killed, so the kill can fall at
        // different stages of a save.
        if (saving == 0)
            for (;;) Map->SaveCache(LightMap, description.Get());
        // Waits less than 8 ms. The fixed seed repeats the waits, though not the exact point the
        // child has reached.
        usleep(random() % 8000);
        kill(saving, SIGKILL);
        // The parent reads only after the child has ended, so nothing is written during the check.
        waitpid(saving, nullptr, 0);
        // Drops the open container, so that the next call has to search the folder and read what
        // the killed process left.
        Map->SetCacheLocation(nullptr, nullptr, nullptr, {});
        Map->SetCacheLocation(&GetFolder(), &Key, nullptr, Small);
        ASSERT_TRUE(Map->LoadCache(true));
        ASSERT_EQ(PixelsOf(*Map), pixels);
    }
    // The same light gives the same names, so repeated saves must not add containers, not even
    // unfinished ones.
    EXPECT_EQ(ReadContainers().size(), fileCount);
}

TEST_F(StoredLightMaps, LargeLightMapsMaySkipMipLevels)
{
    Map->Param.IsBump = false;
    SHmsLightMapCacheKey key = Key;
    key.Bump = false;
    Map->SetCacheLocation(&GetFolder(), &key, nullptr, Small);
    LayOut();
    // With neither a sprite bitmap nor a sprite layout, SaveCache does not ask for a sprite image.
    Map->PassBitmaps.Sprite = nullptr;
    Map->Param.AllocT3Sprite = nullptr;
    for (const auto& [width, skipped] : { std::pair(2048u, 0u), { 4096u, 1u }, { 8192u, 2u } }) {
        Map->LightMap = RandomBitmap(width, 4, EPlugImgFormat::Bgra, 1);
        // A save reads its container back and shows it, which is what sets the skip count on the
        // bitmap.
        EXPECT_TRUE(SaveLightMap());
        EXPECT_EQ(Map->LightMap->MipLevelSkipCountMax, skipped);
    }
}

TEST_F(StoredLightMaps, SmallCacheIsReplacedOnlyByACompleteOne)
{
    Light(1);
    ASSERT_TRUE(SaveLightMap());
    ASSERT_TRUE(Map->SaveCache(Harmonics));
    // The archived form stands for the whole small cache, so one comparison covers its fields
    // together.
    const auto bytes = [&] {
        CClassicBufferMemory buffer;
        CClassicArchive archive(buffer, CClassicArchive::Writes);
        Small->Archive(archive);
        return buffer.Bytes;
    };
    Small->SetCache(Map->LoadedCache.Get());
    // Made-up content, which has to survive the attempt below, where no codec for WebP is present
    // yet.
    Small->Diffuse = { 1, 2 };
    Small->Bump = { 3 };
    const std::vector<u8> before = bytes();
    Map->BuildSmallCache();
    EXPECT_EQ(bytes(), before);

    // From here on the images can be encoded, and the same call replaces the made-up content.
    const CPlainCodec webP(EImageCodec::WebP), jpeg(EImageCodec::Jpeg), png(EImageCodec::Png);
    Map->BuildSmallCache();
    EXPECT_NE(bytes(), before);
    EXPECT_TRUE(Small->IsValid(Key, Default, 3, nullptr));
    EXPECT_TRUE(Map->RestoreFromSmallCache(true));
    // The small cache yields an image 1024 wide and the container one 64 wide, so the width tells
    // which of them is shown.
    EXPECT_EQ(Map->DirTargets->Bitmaps[0]->Image->Layout().Width, 1024u);
    EXPECT_EQ(Map->CacheMode, CHmsLightMap::ECacheMode::Small);
    // The mode is Small at this point, so the call switches to the full light map.
    Map->RefreshFromCache();
    EXPECT_EQ(Map->DirTargets->Bitmaps[0]->Image->Layout().Width, 64u);

    Small = nullptr; // destroys the small cache, as happens when the challenge that holds it is destroyed
    EXPECT_TRUE(Map->SmallCacheData.expired());
    // With the small cache gone, this must return without doing anything.
    Map->BuildSmallCache();
    EXPECT_FALSE(Map->RestoreFromSmallCache(true));
}
