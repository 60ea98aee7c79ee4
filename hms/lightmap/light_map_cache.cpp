// Stores the results of light-map computations, and shows stored ones.
#include "core/text/format.h"
#include "hms/lightmap/alloc_t3.h"
#include "hms/lightmap/cache/cache_images.h"
#include "hms/lightmap/cache/cache_small.h"
#include "hms/lightmap/cache/cache_small_tuning.h"
#include "hms/lightmap/cache/container.h"
#include "hms/lightmap/image_math.h"
#include "hms/lightmap/light_map.h"
#include "hms/packer/zone_vpacker.h"
#include "plug/file/bitmap.h"
#include "plug/file/bitmap_array.h"
#include "system/engine.h"

#include <algorithm>
#include <bit>

namespace {

using EImageKind = CHmsLightMap::EImageKind;
using SImages = std::vector<CMwNodRef<CPlugFileImg>>;

// Lies above the direction indexes, so GetCacheFileName answers it with the name of the single
// image, "LightMap0.dds".
constexpr u32 kNoIndex = 0xFFFFFFFF, kDirectionCount = 3;
// SaveHarmonics writes this into the description of the SH container and IsShCacheValid compares
// it. Changing it therefore makes SH containers stored with the old value invalid.
constexpr u32 kShTileEdge = 4;
constexpr const char* kSpriteName = "LightMapSprite0.dds";
// Passed to OnImagesShown as the saturation of the scratch image. ValueRange takes precedence and
// selects 128. Otherwise a full light map gets 64, and a small cache gets 64 above Ultra quality
// and 8 up to it.
constexpr float kSaturation = 64, kSaturationOfRange = 128, kSaturationOfSmall = 8;

// DropCacheLink relies on the test for zero: it clears the id in MapKey, so that FindCacheEntry
// and SaveCacheIfReady stop here.
bool IsUsable(const SHmsLightMapCacheKey& key)
{
    return key.ChallengeJointId != 0 && key.IdCollection != CMwId() && key.IdDecoration != CMwId();
}

// BumpMode counts only together with Bump: a key with Bump false and BumpMode 1 is still Single.
EImageKind ImageKindOf(const SHmsLightMapCacheKey& key)
{
    return !key.Bump ? EImageKind::Single : key.BumpMode == 1 ? EImageKind::Compact : EImageKind::Directional;
}

// The order matters. SaveCache and LoadCachedImages match images to names by position, and
// CheckCache and HasCachedLightMap look for the first name alone. Compact gives Avg and then
// Intens; Directional gives X, Y, Z.
std::vector<CFastString> GetNames(EImageKind imageKind)
{
    if (imageKind == EImageKind::Single) return { CHmsLightMap::GetCacheFileName(kNoIndex, false) };
    std::vector<CFastString> names;
    const bool isCompact = imageKind == EImageKind::Compact;
    for (u32 i = 0; i < (isCompact ? 2 : kDirectionCount); ++i)
        names.push_back(CHmsLightMap::GetCacheFileName(i, isCompact));
    return names;
}

// The span points into the array, which must outlive it. A null array gives an empty span.
std::span<const CHmsLightMap::BitmapRef> BitmapsOf(const CPlugBitmapArray* array)
{
    return array ? std::span<const CHmsLightMap::BitmapRef>(array->Bitmaps)
                 : std::span<const CHmsLightMap::BitmapRef>();
}

CFastString GetShName(size_t index) { return Format("LightMap0_SH%02u.dds", u32(index)); }

const CPlugFileImg* ImageOf(const CHmsLightMap::BitmapRef& bitmap) { return bitmap ? bitmap->Image.Get() : nullptr; }

// Returns null while there is no engine, so callers have to test the result before they use the
// folder.
CMwNodRef<CSystemFids> GetUserFolder(std::u16string_view name)
{
    if (!CSystemEngine::s_Instance) return nullptr;
    return &CSystemEngine::s_Instance->GetUserFolder()->GetOrCreateFolderByPath(name);
}
CMwNodRef<CSystemFids> GetShFolder() { return GetUserFolder(u"CacheLightMapSH\\"); }

// The name has no checksum, so ShowBounce can rebuild it from the key and the count without a
// search. For the key 0x100000002, Kyrel, Day with Bump, three bounces give
// "0000000100000002_Kyrel_Day.Bump.Bounce03.LightMap.zip".
CFastStringInt GetBounceName(const SHmsLightMapCacheKey& key, u32 bounceCount)
{
    return CHmsLightMapContainer::MakeFileNameOfPart(CHmsLightMapContainer::MakeNameWithoutChecksum(key),
                                                     FromUtf8(Format("Bounce%02u", bounceCount)));
}

constexpr u32 kSmoothFilter = 2; // the texture filter of light maps that are shown; it is off while they are computed

// The image must not be null. The texture filter is not touched here; the callers that need the
// smooth one set it afterwards.
void ShowStored(CPlugBitmap& bitmap, const CMwNodRef<CPlugFileImg>& image)
{
    const bool isReal = HoldsReals(*image);
    const u32 size = std::max(image->Layout().Width / 2048, 1u);
    bitmap.SetPixelUpdate(CPlugBitmap::kNoUpdate);
    bitmap.SetUsage(isReal ? CPlugBitmap::kFloat : CPlugBitmap::kColor);
    bitmap.WantedColorDepth = isReal ? CPlugBitmap::kColor16b : CPlugBitmap::kColor32b;
    // Each doubling of the width beyond 2048 lets one more level be skipped: 4096 / 2048 = 2 has a
    // bit width of 2, which gives 1, and 8192 gives 2. The lower bound of 1 on the size keeps the
    // bit width at 1 or more, so the subtraction cannot wrap.
    bitmap.MipLevelSkipCountMax = isReal ? 0 : u32(std::bit_width(size)) - 1;
    ShowImage(bitmap, image);
}

// The size is compared first because begin() + count would otherwise point past the end of a short
// array.
bool HoldsTargets(const CPlugBitmapArray* array, size_t count)
{
    return array && array->Bitmaps.size() >= count &&
           std::all_of(array->Bitmaps.begin(), array->Bitmaps.begin() + ptrdiff_t(count),
                       [](const auto& bitmap) { return bool(bitmap); });
}

// Makes the bitmap black, in the size that it had.
void ClearBitmap(CPlugBitmap& bitmap)
{
    // A bitmap that has no image yet falls back to the default layout, and the lower bound of 1
    // then keeps both sides from being zero.
    const SPlugImgLayout old = bitmap.Image ? bitmap.Image->Layout() : SPlugImgLayout();
    bitmap.SetGeneratedImage({}, std::max(old.Width, 1u), std::max(old.Height, 1u));
}

} // namespace

// An index outside the three directions selects the single image, whatever isCompact says.
CFastString CHmsLightMap::GetCacheFileName(u32 index, bool isCompact)
{
    if (index >= kDirectionCount) return "LightMap0.dds";
    if (isCompact) return index == 1 ? "LightMap0_Intens.jpg" : "LightMap0_Avg.jpg";
    // Index 0, 1 or 2 is added to 'X', so 2 gives "LightMap0_TgtZ.dds".
    return Format("LightMap0_Tgt%c.dds", char('X' + index));
}

// Points the light map at another cache entry and opens what is stored there. Without a key, just
// the bump fields are filled, from Param.
void CHmsLightMap::SetCacheLocation(CSystemFids* folder, const SHmsLightMapCacheKey* key, CSystemFids* compactFolder,
                                    std::weak_ptr<SHmsLightMapCacheSmall> smallCache)
{
    SHmsLightMapCacheKey wanted = key ? *key : SHmsLightMapCacheKey();
    if (!key) {
        wanted.Bump = Param.IsBump;
        wanted.BumpMode = Param.SkipTyTz;
    }
    // The folders and the small cache are taken over even if the key is unchanged and the method
    // returns early below.
    CacheRoot = folder;
    CompactCacheRoot = compactFolder;
    SmallCacheData = std::move(smallCache);
    // An open container for the same key is kept. If none is open, the search runs again, which
    // finds a container that has been stored since the last call.
    if (wanted == MapKey && m_Container) return;
    MapKey = wanted;
    // The old entry must be gone before the search, since FindCacheEntry leaves the members as
    // they are when it finds nothing. It also reads CacheRoot and MapKey, which therefore have to
    // be set by now.
    ForgetCacheEntry();
    ResetAllocation();
    SmallCacheTest = nullptr;
    FindCacheEntry();
}

// m_ShownCache is kept on purpose of the later save: it describes the light still on display,
// which SaveCacheIfReady can store under a new key.
void CHmsLightMap::ForgetCacheEntry()
{
    m_Container = m_ShContainer = nullptr;
    LoadedCache = nullptr;
    LoadedCacheSH = nullptr;
    ContainerByteSize = 0;
}

// Goes further than ForgetCacheEntry. With the id at zero and m_ShownCache null, SaveCacheIfReady
// refuses until a new key has been set and light has been shown again.
void CHmsLightMap::DropCacheLink()
{
    ForgetCacheEntry();
    CacheRoot = CompactCacheRoot = {};
    MapKey.ChallengeJointId = 0;
    m_ShownCache = nullptr;
}

void CHmsLightMap::FindCacheEntry()
{
    // An unusable key is not even looked up, and leaves the file null.
    const CMwNodRef<CSystemFid> file =
        CacheRoot && IsUsable(MapKey) ? CHmsLightMapContainer::FindInCacheOrTitle(*CacheRoot, MapKey) : nullptr;
    if (file) OpenCacheEntry(*file);
    // The SH container is sought only if the light map opened, so `file` is not null where its
    // name is read. Its name derives from the complete name of the light map's file, which ties
    // the two containers together.
    if (const auto shFolder = m_Container && PassBitmaps.ShTargets ? GetShFolder() : nullptr)
        if (CSystemFid* const sh =
                shFolder->GetFidByPath(CHmsLightMapContainer::MakeFileNameOfPart(file->FileName, u"SH")))
            OpenShEntry(*sh);
}

// The members change only after both the container and its description could be read, so a failure
// leaves the previous entry in use.
bool CHmsLightMap::OpenCacheEntry(const CSystemFid& file)
{
    const auto container = CHmsLightMapContainer::Open(file);
    const auto description = container ? container->LoadDescription<CHmsLightMapCache>() : nullptr;
    if (!description) return false;
    m_Container = container;
    LoadedCache = description;
    // The size is kept in 32 bits, so a larger file is reported as 0xFFFFFFFF instead of wrapping
    // to a small number.
    ContainerByteSize = u32(std::min<u64>(file.GetSize(), 0xFFFFFFFF));
    return true;
}

// The members are replaced even on failure. A container whose description cannot be read stays set
// with LoadedCacheSH null, which IsShCacheValid reports as invalid.
bool CHmsLightMap::OpenShEntry(const CSystemFid& file)
{
    m_ShContainer = CHmsLightMapContainer::Open(file);
    LoadedCacheSH = m_ShContainer ? m_ShContainer->LoadDescription<CHmsLightMapCacheSH>() : nullptr;
    return bool(LoadedCacheSH);
}

// Answers for a key without touching a light map object, so it has no solids or parameters to
// compare and passes 0 and null for them. No image is decoded; the first name merely has to be
// present.
bool CHmsLightMap::HasCachedLightMap(const SHmsLightMapCacheKey& key, CSystemFids& folder, EHmsLightMapQuality quality)
{
    const CMwNodRef<CSystemFid> file = IsUsable(key) ? CHmsLightMapContainer::FindInCacheOrTitle(folder, key) : nullptr;
    const auto container = file ? CHmsLightMapContainer::Open(*file) : nullptr;
    const auto description = container ? container->LoadDescription<CHmsLightMapCache>() : nullptr;
    return description && description->IsValid(key, quality, 0, nullptr) &&
           container->Has(GetNames(ImageKindOf(key))[0]);
}

// Asking for VeryFast keeps the demand low, so that the stored quality is returned instead of
// being compared with a wanted one. A value also implies that LoadedCache is not null, which
// BuildSmallCache relies on.
std::optional<EHmsLightMapQuality> CHmsLightMap::GetStoredQuality() const
{
    if (!LoadedCache ||
        !LoadedCache->IsValid(MapKey, EHmsLightMapQuality::VeryFast, GetMostRecentSolidTime(true), &Param))
        return std::nullopt;
    return LoadedCache->Quality;
}

bool CHmsLightMap::CheckCache(bool checksSolidTimes, EHmsLightMapQuality quality) const
{
    if (!m_Container || !LoadedCache || !CacheRoot) return false;
    if (!LoadedCache->IsValid(MapKey, quality, GetMostRecentSolidTime(checksSolidTimes), &Param)) return false;
    // When sprites are laid out, the stored sprite image must exist and fit them. This loads the
    // image, so the check costs more than a look at the description.
    if (Param.AllocT3Sprite && !LoadStoredSprites()) return false;
    return m_Container->Has(GetNames(GetImageKind())[0]);
}

bool CHmsLightMap::IsCacheValid(bool checksSolidTimes, EHmsLightMapQuality quality) const
{
    return CheckCache(checksSolidTimes, quality) && IsShCacheValid();
}

// Having no SH container counts as valid here. LoadCache is stricter and demands one if there are
// SH targets and flagged receivers.
bool CHmsLightMap::IsShCacheValid() const
{
    return !m_ShContainer ||
           (LoadedCacheSH && LoadedCacheSH->IsValid(Param.AllocT3SH.get()) && LoadedCacheSH->TileEdge == kShTileEdge);
}

// Returns null if the stored image does not fit the present layout of the sprites.
CMwNodRef<CPlugFileImg> CHmsLightMap::LoadStoredSprites() const
{
    // m_Container must be set, which CheckCache ensures for its callers by testing it first.
    const CMwNodRef<CPlugFileImg> image = m_Container->LoadImage(kSpriteName);
    // Without a present layout there is nothing to compare, so the image is returned as it was
    // read, or null if it could not be.
    if (!image || !Param.AllocT3Sprite) return image;
    const SPlugImgLayout& layout = image->Layout();
    const SHmsAtlasSize size = Param.AllocT3Sprite->Size;
    // The image is a grid with kSpriteAtlasesPerSide atlases along each side. With three per side,
    // an atlas of 32 x 16 needs an image of 96 x 48.
    const bool isOfThese = layout.Width == kSpriteAtlasesPerSide * size.Width &&
                           layout.Height == kSpriteAtlasesPerSide * size.Height &&
                           layout.Shape == SPlugImgLayout::Plane;
    return isOfThese ? image : nullptr;
}

// Writes one container and, except for the compact form, opens it and shows its images, so that
// what is displayed is what was stored. Harmonics need no description, because SaveHarmonics makes
// its own.
bool CHmsLightMap::SaveCache(EResult kind, CHmsLightMapCache* description)
{
    // Light from a computation with render errors is not stored, since later runs would load it as
    // a good result.
    if (YieldOnTimeOut.RenderErrorCount != 0) return false;
    if (kind == EResult::Harmonics) return SaveHarmonics();
    CMwNodRef<CSystemFids> folder = kind == EResult::LightMap ? CacheRoot : CompactCacheRoot;
    if (!folder || !description || !IsUsable(description->Key)) return false;
    const bool hasCompactImages = CompactAvgImage && CompactIntensImage;
    // A directional light map above VeryFast quality also gets a compact copy in its own folder.
    // The nested call has the kind Compact, so it cannot enter this branch again, and its failure
    // does not stop the main save.
    if (kind == EResult::LightMap && GetImageKind() == EImageKind::Directional && CompactCacheRoot &&
        hasCompactImages && Quality > EHmsLightMapQuality::VeryFast) {
        SaveCache(EResult::Compact, description);
        CompactAvgImage = CompactIntensImage = nullptr;
    }

    CHmsLightMapContainerWriter writer;
    writer.AddDescription(*description);
    const EImageKind imageKind = kind == EResult::Compact ? EImageKind::Compact : GetImageKind();
    const std::vector<CFastString> names = GetNames(imageKind);
    // A missing image is passed on as null instead of being left out, so the save fails rather
    // than storing an incomplete set.
    for (u32 i = 0; i < names.size(); ++i)
        writer.AddImage(names[i], imageKind == EImageKind::Single ? ImageOf(LightMap)
                                  : imageKind == EImageKind::Compact
                                      ? (i == 0 ? CompactAvgImage : CompactIntensImage).Get()
                                  : DirTargets && i < DirTargets->Bitmaps.size() ? ImageOf(DirTargets->Bitmaps[i])
                                                                                 : nullptr);
    // With a sprite layout the image is required, even if that means passing null and failing.
    // Without one it is stored only if it holds real numbers.
    if (const CPlugFileImg* sprites = ImageOf(PassBitmaps.Sprite);
        Param.AllocT3Sprite || (sprites && HoldsReals(*sprites)))
        writer.AddImage(kSpriteName, sprites);
    CSystemFid* const file = folder->GetOrCreateFidByPath(CHmsLightMapContainer::MakeFileName(*description));
    if (!file || !writer.Close(*file)) return false;
    // A compact copy is not opened, as m_Container has to stay the container of the main light
    // map. The solid times are not checked when the new container is read back.
    return kind == EResult::Compact ||
           (OpenCacheEntry(*file) && LoadCachedImages(false) && LoadedCache->Mapping.IsUsable());
}

// The light map must have been saved or opened before, because the name of the SH container is
// made from LoadedCache.
bool CHmsLightMap::SaveHarmonics()
{
    const CMwNodRef<CSystemFids> folder = GetShFolder();
    if (!folder || !LoadedCache || !PassBitmaps.ShTargets || !Param.AllocT3SH) return false;
    const CMwNodRef<CHmsLightMapCacheSH> description = new CHmsLightMapCacheSH;
    description->WantedTexelByMeter = Param.WantedTexelByMeter;
    description->TotalLmSurfaceMeter = Param.AllocT3SH->TotalLmSurfaceMeter;
    description->TileEdge = kShTileEdge;
    CHmsLightMapContainerWriter writer;
    writer.AddDescription(*description);
    for (size_t i = 0; const BitmapRef& target : PassBitmaps.ShTargets->Bitmaps) {
        const CPlugFileImg* const image = ImageOf(target);
        // The first image may hold all coefficients. Then there are no other images.
        if (i != 0 && !(image && image->IsInSystemMemory())) break;
        writer.AddImage(GetShName(i++), image);
    }
    // Built in the same way as in FindCacheEntry, so that the container is found again beside its
    // light map.
    const CFastStringInt name = CHmsLightMapContainer::MakeFileName(*LoadedCache);
    CSystemFid* const file = folder->GetOrCreateFidByPath(CHmsLightMapContainer::MakeFileNameOfPart(name, u"SH"));
    return file && writer.Close(*file) && OpenShEntry(*file) && LoadCachedSH();
}

// Stores the shown light again when its map has a new key and no container yet. A receiver without
// a place blocks this.
bool CHmsLightMap::SaveCacheIfReady()
{
    const bool areAllPlaced = std::ranges::all_of(Receivers, &CHmsLightMapReceivers::SReceiver::IsPlaced);
    if (!m_ShownCache || m_Container || !CacheRoot || !IsUsable(MapKey) || !areAllPlaced) return false;
    const CMwNodRef<CHmsLightMapCache> description = new CHmsLightMapCache;
    // A copy is made because m_ShownCache must keep its own key. The new key is set afterwards, as
    // the copy brings the old one along.
    description->CopyFromByArchive(*m_ShownCache);
    description->Key = MapKey;
    return SaveCache(EResult::LightMap, description.Get());
}

bool CHmsLightMap::LoadCache(bool checksSolidTimes)
{
    if (!LoadCachedImages(checksSolidTimes)) return false;
    if (PassBitmaps.ShTargets && !ReceiversFlagged.empty()) {
        if (!m_ShContainer) return false;
        // The blocks are laid out first because LoadCachedSH needs Param.AllocT3SH and compares
        // the stored description with it.
        LayoutShBlocks(LoadedCache.Get(), Param.MapSize);
        if (!LoadCachedSH()) return false;
    }
    CacheMode = ECacheMode::Full;
    return true;
}

// Shows the images of the stored light map. Nothing changes unless all of them can be read.
bool CHmsLightMap::LoadCachedImages(bool checksSolidTimes)
{
    // Both targets and images are checked before the first bitmap changes. VeryFast is asked for,
    // so the stored quality is not held against the wanted one.
    if (!CheckCache(checksSolidTimes, EHmsLightMapQuality::VeryFast)) return false;
    const EImageKind imageKind = GetImageKind();
    SImages images;
    for (const CFastString& name : GetNames(imageKind))
        if (!images.emplace_back(m_Container->LoadImage(name))) return false;
    const CMwNodRef<CPlugFileImg> sprites = PassBitmaps.Sprite ? LoadStoredSprites() : nullptr;
    // A container without a sprite image is accepted, and the sprites become black. One whose
    // sprite image cannot be read or does not fit is refused.
    if (PassBitmaps.Sprite && !sprites && m_Container->Has(kSpriteName)) return false;
    // The scratch image is the light that gets sampled on the CPU: the mean of the three
    // directions, or a copy of the first image for the other kinds.
    const CMwNodRef<CPlugFileImg> scratch =
        imageKind == EImageKind::Directional ? AverageColors(images) : CopyAsBgra(*images[0]);
    // A compact light map shows its average image in the first direction target; the intensities
    // are just kept in CompactIntensImage.
    const size_t shownCount = imageKind == EImageKind::Directional ? kDirectionCount : 1;
    if (imageKind == EImageKind::Single ? !LightMap : !HoldsTargets(DirTargets.Get(), shownCount)) return false;

    for (size_t i = 0; i < shownCount; ++i) {
        CPlugBitmap& target = imageKind == EImageKind::Single ? *LightMap : *DirTargets->Bitmaps[i];
        ShowStored(target, images[i]);
        target.SetTexFilter(kSmoothFilter);
    }
    CompactAvgImage = imageKind == EImageKind::Compact ? images[0] : nullptr;
    CompactIntensImage = imageKind == EImageKind::Compact ? images[1] : nullptr;
    ShowSprites(sprites);
    OnImagesShown(scratch, imageKind != EImageKind::Directional, ValueRange ? kSaturationOfRange : kSaturation, false);
    // Lets SaveCacheIfReady store this light under another key later.
    m_ShownCache = LoadedCache;
    return true;
}

// Rebuilds the scratch image from what is shown. Directional light contributes its first target
// alone here, not the mean that LoadCachedImages uses. If there is no image, nothing changes.
void CHmsLightMap::CopyShownLightToScratchImage()
{
    const bool isSingle = GetImageKind() == EImageKind::Single || !DirTargets;
    const CPlugFileImg* const light = isSingle          ? ImageOf(LightMap)
                                      : CompactAvgImage ? CompactAvgImage.Get()
                                                        : ImageOf(DirTargets->Bitmaps[0]);
    if (light) OnImagesShown(CopyAsBgra(*light), isSingle, ValueRange ? kSaturationOfRange : kSaturation, false);
}

// A null image makes the sprites black, so that no sprite light of an earlier light map remains.
void CHmsLightMap::ShowSprites(const CMwNodRef<CPlugFileImg>& image)
{
    if (!PassBitmaps.Sprite) return;
    if (image)
        ShowStored(*PassBitmaps.Sprite, image);
    else
        ClearBitmap(*PassBitmaps.Sprite);
}

// Updates the values that describe the shown images. Must be called after a light map has been computed or loaded.
// `isSmall` means that it comes from a small cache, which knows only the mean light of each sprite.
void CHmsLightMap::OnImagesShown(CMwNodRef<CPlugFileImg> scratch, bool isSingle, float sampledSaturation, bool isSmall)
{
    // These are the images that ShowBounce would put back. They belong to the light just replaced,
    // and restoring them later would overwrite the new one.
    m_ReplacedImages.clear();
    m_ShownBounceCount.reset();
    ScratchImage = std::move(scratch);
    s_IsSingleImage = isSingle;
    s_SampledSaturation = sampledSaturation;
    if (ZoneVPacker && !ReceiversSecond.empty()) ZoneVPacker->SetProbeShOrder(isSmall);
}

// Shows images in order until one is missing, as SaveHarmonics may have stored fewer than there
// are targets. At least one is required. Without SH targets there is nothing to load, which counts
// as success.
bool CHmsLightMap::LoadCachedSH()
{
    if (!PassBitmaps.ShTargets) return true;
    if (!m_ShContainer || !Param.AllocT3SH || !IsShCacheValid()) return false;
    size_t count = 0;
    for (const BitmapRef& target : PassBitmaps.ShTargets->Bitmaps) {
        const CMwNodRef<CPlugFileImg> image = target ? m_ShContainer->LoadImage(GetShName(count)) : nullptr;
        if (!image) break;
        ShowStored(*target, image);
        target->SetTexFilter(kSmoothFilter);
        // Overrides what ShowStored derived from the width, so that SH images are not reduced.
        target->MipLevelSkipCountMax = 0;
        ++count;
    }
    return count != 0;
}

// The small cache is held weakly: once its owner has destroyed it, the lock gives null and the
// answer is false. A time of 0 means that the time of the solids is looked up.
bool CHmsLightMap::IsSmallCacheValid(bool checksSolidTimes, EHmsLightMapQuality quality, u64 time) const
{
    const auto small = SmallCacheData.lock();
    return small &&
           small->IsValid(MapKey, quality, time != 0 ? time : GetMostRecentSolidTime(checksSolidTimes), &Param);
}

bool CHmsLightMap::RestoreFromSmallCache(bool checksSolidTimes, u64 time)
{
    if (!IsSmallCacheValid(checksSolidTimes, Quality, time)) return false;
    if (!HoldsTargets(DirTargets.Get(), kDirectionCount)) return false;
    const std::shared_ptr<SHmsLightMapCacheSmall> small = SmallCacheData.lock();
    // Decoding goes into new bitmaps, so a failure halfway leaves the shown light untouched.
    const std::array<BitmapRef, kDirectionCount> decoded = { new CPlugBitmap, new CPlugBitmap, new CPlugBitmap };
    const BitmapRef sprites = new CPlugBitmap;
    // If a codec test has been built, its images replace those of the small cache, at step 0.
    const bool isDecoded = SmallCacheTest
                               ? SmallCacheTest->SelectDiffuse(0, *decoded[0]) &&
                                     (!Param.IsBump || SmallCacheTest->SelectBump(0, *decoded[1], *decoded[2]))
                               : small->DecodeDiffuse(*decoded[0]) && (!Param.IsBump || small->DecodeBump(*decoded[1]));
    const bool hasSprites = PassBitmaps.Sprite && !small->Sprite.empty();
    if (!isDecoded || (hasSprites && !small->DecodeSprite(*sprites))) return false;

    // A target without decoded light, such as the second and third when Param.IsBump is false,
    // becomes black instead of keeping old light.
    for (u32 i = 0; i < kDirectionCount; ++i)
        if (!ShowImage(*DirTargets->Bitmaps[i], decoded[i]->Image)) ClearBitmap(*DirTargets->Bitmaps[i]);
    ShowSprites(sprites->Image);
    CacheMode = ECacheMode::Small;
    // The reduced light must not be stored as a full light map, and SaveCacheIfReady refuses while
    // this is null.
    m_ShownCache = nullptr;
    const bool isFull = small->Cache->Quality > EHmsLightMapQuality::Ultra;
    OnImagesShown(CopyAsBgra(*decoded[0]->Image), true,
                  ValueRange ? kSaturationOfRange
                  : isFull   ? kSaturation
                             : kSaturationOfSmall,
                  true);
    return true;
}

void CHmsLightMap::BuildSmallCache()
{
    const std::shared_ptr<SHmsLightMapCacheSmall> small = SmallCacheData.lock();
    const auto quality = GetStoredQuality();
    if (!small || !quality || *quality == EHmsLightMapQuality::VeryFast || !LoadedCache->Mapping.IsUsable()) return;
    if (!LoadCache(true) || !ScratchImage) return;
    // Filled aside and moved over at the end, so each early return keeps the former content of the
    // small cache.
    SHmsLightMapCacheSmall filled;
    filled.SetCache(LoadedCache.Get());
    if (!filled.SetDiffuseWebP(*ScratchImage)) return;
    const std::span<const BitmapRef> targets = BitmapsOf(DirTargets.Get());
    // A compact light map supplies its stored intensities; otherwise the bump data come from the
    // direction targets and the scratch image.
    if (CompactIntensImage ? !filled.SetBumpRatios(CompactIntensImage.Get()) : !filled.SetBump(targets, *ScratchImage))
        return;
    const CPlugFileImg* const sprites = ImageOf(PassBitmaps.Sprite);
    // An image of 1 x 1 is what ClearBitmap gives a bitmap that had none, so it does not count as
    // sprites. The product is taken in 64 bits because 65536 x 65536 would wrap to 0 in 32.
    const bool hasSprites = sprites && u64(sprites->Layout().Width) * sprites->Layout().Height >= 2;
    if (!filled.SetSprite(hasSprites ? sprites : nullptr)) return;
    *small = std::move(filled);
}

// Switches between the two forms: from small to full, and from another mode to small. If the other
// form cannot be loaded, the receivers keep their places.
void CHmsLightMap::RefreshFromCache()
{
    const bool isFullNext = CacheMode == ECacheMode::Small;
    if (!(isFullNext ? LoadCache(true) : RestoreFromSmallCache(true))) return;
    const auto small = SmallCacheData.lock();
    const CHmsLightMapCache* const shown = isFullNext ? LoadedCache.Get() : small->Cache.Get();
    // Receivers take the places belonging to the form now shown, and the coordinates are updated
    // after that because they depend on those places.
    shown->Mapping.Apply(Receivers.CopyListAs<SHmsLightMapReceiver>());
    if (ZoneVPacker) ZoneVPacker->UpdateLightMapUVs();
}

std::vector<CHmsLightMap::BitmapRef> CHmsLightMap::GetShownTargets() const
{
    std::vector<BitmapRef> targets = { LightMap };
    if (Param.IsBump && DirTargets) targets.assign(DirTargets->Bitmaps.begin(), DirTargets->Bitmaps.end());
    return targets;
}

// Several images are named by direction and one alone gets the single name. ShowBounce applies the
// same rule when reading.
void CHmsLightMap::SaveLightAfterBounces(u32 bounceCount, std::span<const CMwNodRef<CPlugFileImg>> images,
                                         const CPlugFileImg* sprites)
{
    CHmsLightMapContainerWriter writer;
    for (u32 i = 0; i < images.size(); ++i)
        writer.AddImage(GetCacheFileName(images.size() > 1 ? i : kNoIndex, false), images[i].Get());
    if (sprites) writer.AddImage(kSpriteName, sprites);
    const auto folder = GetUserFolder(u"CacheDebugBounce\\");
    CSystemFid* const file = folder ? folder->GetOrCreateFidByPath(GetBounceName(MapKey, bounceCount)) : nullptr;
    if (file) writer.Close(*file);
}

// Shows the light as it was after some bounces, or the final light for an empty count.
void CHmsLightMap::ShowBounce(std::optional<u32> bounceCount)
{
    if (bounceCount == m_ShownBounceCount) return;
    // The final images go back first. Going from bounce 2 to 3 would otherwise record the images
    // of bounce 2 as the ones to restore.
    for (const auto& [target, image] : std::exchange(m_ReplacedImages, {})) ShowImage(*target, image);
    m_ShownBounceCount.reset();
    const auto folder = bounceCount ? GetUserFolder(u"CacheDebugBounce\\") : nullptr;
    const CSystemFid* const file = folder ? folder->GetFidByPath(GetBounceName(MapKey, *bounceCount)) : nullptr;
    const auto container = file ? CHmsLightMapContainer::Open(*file) : nullptr;
    if (!container) return;

    std::vector<BitmapRef> targets = GetShownTargets();
    SImages images;
    for (u32 i = 0; i < targets.size(); ++i)
        images.push_back(container->LoadImage(GetCacheFileName(targets.size() > 1 ? i : kNoIndex, false)));
    if (PassBitmaps.Sprite && Param.AllocT3Sprite) {
        targets.push_back(PassBitmaps.Sprite);
        images.push_back(container->LoadImage(kSpriteName));
    }
    // If a target or image is missing, the final light stays and m_ShownBounceCount stays empty,
    // so a later call tries again.
    const auto isMissing = [](const auto& reference) { return !reference; };
    if (std::ranges::any_of(targets, isMissing) || std::ranges::any_of(images, isMissing)) return;
    for (size_t i = 0; i < targets.size(); ++i) {
        m_ReplacedImages.emplace_back(targets[i], targets[i]->Image);
        ShowImage(*targets[i], images[i]);
    }
    m_ShownBounceCount = bounceCount;
}

// Compares codecs against the full light, so it switches from small to full if needed, builds the
// test and switches back. An existing test is reused until SetCacheLocation drops it for another
// key.
void CHmsLightMap::BuildSmallCacheTest()
{
    const auto small = SmallCacheData.lock();
    if (SmallCacheTest || GetImageKind() == EImageKind::Compact || !GetStoredQuality() || !small || small->IsEmpty())
        return;
    const ECacheMode mode = CacheMode;
    if (mode == ECacheMode::Small) RefreshFromCache();
    if (CacheMode == ECacheMode::Full && ScratchImage) {
        const CMwNodRef<CHmsLightMapCacheSmallTest> test = new CHmsLightMapCacheSmallTest;
        test->Build(*ScratchImage, BitmapsOf(Param.IsBump ? DirTargets.Get() : nullptr), *LoadedCache, *small);
        SmallCacheTest = test;
    }
    // Equal modes mean that no switch took place, either because none was needed or because
    // loading failed.
    if (CacheMode != mode) RefreshFromCache();
}

bool CHmsLightMap::StepDebugView(s32 diffuseCodecStep)
{
    BuildSmallCacheTest();
    return SmallCacheTest && DirTargets && SmallCacheTest->SelectDiffuse(diffuseCodecStep, *DirTargets->Bitmaps[0]);
}

// Writes to the second and third targets, while StepDebugView writes to the first, so all three
// must exist.
bool CHmsLightMap::StepDebugViewAlt(s32 bumpCodecStep)
{
    BuildSmallCacheTest();
    return SmallCacheTest && DirTargets && DirTargets->Bitmaps.size() >= kDirectionCount &&
           SmallCacheTest->SelectBump(bumpCodecStep, *DirTargets->Bitmaps[1], *DirTargets->Bitmaps[2]);
}
