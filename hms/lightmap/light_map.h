#pragma once

#include "hms/light.h"
#include "hms/lightmap/cache/cache.h"
#include "hms/lightmap/compute/progress.h"
#include "hms/lightmap/param.h"
#include "hms/lightmap/receivers.h"
#include "hms/packer/light_map.h"
#include "hms/view/layer_set.h"

class CHmsLightMapContainer;
struct SHmsLightMapCacheSmall;

// The baked light of one scene: the parameters and the resources of the passes that compute it, and the corpora that
// receive it. Its file holds no results, those go into caches. The passes themselves take a renderer.
class CHmsLightMap : public CHmsVPackerLightMap {
    MW_CLASS(CHmsLightMap, CMwNod)

    using FileRef = CMwNodRef<CSystemFid>;
    using BitmapRef = CMwNodRef<CPlugBitmap>;

    enum class ELightingChanged : u32 {
        NotYet,
        Done,      // a receiver more or less makes the cache that of another scene
        Untracked, // corpora leave the packer only to come back
    };
    struct SPassBitmaps {
        BitmapRef Lighting, ExtraLighting;
        CMwNodRef<CPlugBitmapArray> ShTargets;
        BitmapRef Sprite, SpritePeel, SpritePositions, SpriteDirections;
    };
    enum class ECacheMode : u32 { Small, Full };
    struct SCacheSize {
        u32 Total = 0;
        u32 Diffuse = 0, Bump = 0, Other = 0; // known for small caches
    };
    struct SCacheTexts {
        CFastString Label, Formats, Size;
    };
    struct SDisplayCaps {
        bool IsEnabled, HasLightIndex, IsOldGraphics;
    };
    // In which images the light is kept.
    enum class EForm : u32 {
        Single,
        Directional, // one for each of three directions
        Compact,     // their mean, and how they share it
    };
    enum class EResult : u32 { LightMap, Compact, Harmonics };

    CHmsLightMap();
    ~CHmsLightMap() override;
    void OnArchiveRead() override;
    void CollectDependencies(const CSystemFidParameters& source, CSystemFidParameters& used,
                             std::vector<SFidDependency>&) override;

    // What the user's settings and his device allow. Without settings there are no light maps, without a renderer none
    // is computed.
    static inline const CSystemConfigDisplay* s_Display = nullptr;
    static EHmsLightMapQuality QualityFromConfig();
    static bool IsDisplayLightMapEnabled();
    static SDisplayCaps GetDisplayCaps(bool isWanted);
    static void ApplyDisplayLoadParameters(CSystemFidParameters& parameters, const SHmsLightMapCacheKey& key);
    static bool CanUseLevel(u32 level, bool needsExtraCaps);

    u32 GetLevel() const { return Param.IsHdr ? 3 : 2; } // the generation of devices that it is made for
    bool CanComputeOnDevice(const CHmsZone* zone) const override;
    bool IsComputeAllowed() const;
    bool IsReadyToCompute(u32 count) const;
    bool AreLightIndexMapsComplete() const;
    bool IsOnlyIndirectDir0() const { return Param.IsOnlyIndirectDir0(); }
    bool UsePeeledIndirect() const; // light from other surfaces, layer by layer
    EForm GetForm() const
    {
        return !Param.IsBump ? EForm::Single : Param.SkipTyTz ? EForm::Compact : EForm::Directional;
    }
    void SetAreTargetsSized(bool areSized) { AreTargetsSized = areSized; }
    void SetOutsideBlockMode(u32 mode) { Param.OutsideBlockMode = mode; }
    bool GetComputeTime(u32* ms) const override;

    void AddReceiver(CHmsCorpus& corpus) override;
    void RemoveReceiver(CHmsCorpus& corpus) override;
    bool HasPlaceFor(const CHmsCorpus& corpus) const override;
    void SetUpLayer(CPlugTree&, const GmIso4&, u32) override {} // nothing is kept of what has no place
    std::optional<u32> SampleImage(GmVec2 uv) const override;
    u64 GetMostRecentSolidTime(bool isEnabled) const;

    // Places the receivers in the atlases: as a stored result has them, or anew. The answer is false when there is
    // nothing to place, no room, or a receiver that has moved since.
    CMwRoutine UpdateMapping(CMwNodRef<CHmsLightMapCache> cache, u32 mapSize, CFastStringInt* stepText, bool* result);
    void LayoutShBlocks(const CHmsLightMapCache* cache, u32 mapSize);
    void ResetAllocation();
    float GetTexelDensity() const; // per metre; 0 before the blocks are placed

    // Results are kept in containers, one for each key; a new one replaces the old one only when it is whole. Where a
    // function asks whether it checks solids, a result older than one of them does not serve.
    void SetCacheLocation(CSystemFids* folder, const SHmsLightMapCacheKey* key, CSystemFids* compactFolder,
                          std::weak_ptr<SHmsLightMapCacheSmall> smallCache);
    static bool HasCachedLightMap(const SHmsLightMapCacheKey& key, CSystemFids& folder, EHmsLightMapQuality quality);
    std::optional<EHmsLightMapQuality> GetStoredQuality() const;
    bool IsCacheValid(bool checksSolids, EHmsLightMapQuality quality) const;
    bool SaveCache(EResult kind, CHmsLightMapCache* description = nullptr); // harmonics have none
    bool SaveCacheIfReady(); // for a map that has a new key, since it was saved
    bool LoadCache(bool checksSolids);
    void ShowComputed(); // the light in the targets, which could not be saved
    static CFastString GetCacheFileName(u32 index, bool isCompact);

    // Both show a stored result if they can, and answer at once without a renderer. The second one computes the light
    // where none is stored, from frame to frame; whoever waits for it may lower the quality, to have it soon.
    struct SComputeOut {
        float Progress = 0; // to 1
        CFastStringInt ErrorText, StepText;
        std::unique_ptr<SHmsLayerSet> OverlaySet; // what the screen shows until the caller drops it
        bool ShadowsReduced = false;              // they are off now
    };
    bool ComputeLightingFromCache(bool checksSolids, EHmsLightMapQuality quality, bool acceptsSmallCache,
                                  bool callerCanCompute);
    CMwRoutine ComputeLighting_CancelByDisablingShadows(SComputeOut& out, CMwNodRef<CHmsZoneOverlay> overlay,
                                                        bool checksSolids, const EHmsLightMapQuality& quality,
                                                        bool acceptsSmallCache);

    // The same with the small cache of the map.
    bool IsSmallCacheValid(bool checksSolids, EHmsLightMapQuality quality, u64 time = 0) const;
    bool RestoreFromSmallCache(bool checksSolids, u64 time = 0);
    void BuildSmallCache(); // from the stored result; without codecs it stays as it is
    // For choosing its codecs.
    void RefreshFromCache(); // shows the other one of both
    void BuildSmallCacheTest();
    bool StepDebugView(s32 step);    // of the mean light,
    bool StepDebugViewAlt(s32 step); // and of all

    // For whoever looks into the bounces of light: a computation stores what there was after each.
    bool KeepsBounces = false;
    void SaveBounce(u32 bounce, std::span<const CMwNodRef<CPlugFileImg>> images, const CPlugFileImg* sprites);
    void ShowBounce(std::optional<u32> bounce); // none, or one that is not stored: the computed light

    SCacheSize GetCacheByteSize() const; // of the one in use
    SCacheTexts DescribeCache() const;

    CHmsLightMapParam Param;
    EHmsLightMapQuality Quality = EHmsLightMapQuality::Default;
    bool IsComputing = false, AreTargetsSized = true;
    bool IsRenderReady = false; // a renderer has the shaders of all passes

    // What a computation samples, and how far it has come.
    struct SLightDirect {
        struct SLight {
            CMwNodRef<GxLight> Light;
            GmIso4 Location; // it shines along z
            GmBoxAligned Reach;
        };
        std::vector<SLight> Suns, Spots, Balls; // one sun at most
    };
    SLightDirect GetLocalLights(GmBoxAligned* receiverBox, CHmsCorpusLight::ERadius radius);
    std::vector<GmVec3> Directions, SunDiscDirections, AreaSamples;
    SHmsLightMapProgress Progress;
    void PrepareLightIndexMaps(); // for no lamps at all
    u32 TileCountX = 1, TileCountY = 1, TileX = 0, TileY = 0;
    u32 ShCoefCount = 0; // 0 unless it is at the harmonics
    SHmsYieldOnTimeOut YieldOnTimeOut;

    // Those with blocks, those of them that probes light, and those with sprites.
    CHmsLightMapReceivers Receivers, ReceiversFlagged, ReceiversSecond;
    ELightingChanged LightingChanged = ELightingChanged::NotYet;
    u32 SceneryStamp = 0; // another one after each corpus that comes or goes

    // Where the results are kept.
    SHmsLightMapCacheKey MapKey;
    CMwNodRef<CSystemFids> CacheRoot, CompactCacheRoot;
    u32 CacheRootByteSize = 0;
    CMwNod* CacheProvider = nullptr; // a renderer's
    ECacheMode CacheMode = ECacheMode::Full;
    CMwNodRef<CHmsLightMapCache> LoadedCache;             // the description of the result under that key
    CMwNodRef<CHmsLightMapCacheSH> LoadedCacheSH;         // and of its harmonics
    std::weak_ptr<SHmsLightMapCacheSmall> SmallCacheData; // the map's
    CMwNodRef<CHmsLightMapCacheSmallTest> SmallCacheTest; // given: its variants are shown in place of that
    bool ValueRange = false;                              // the light reaches further than usual
    static inline bool s_IsSingleImage = false;           // for renderers, of the light that is shown

    // What the passes draw into,
    BitmapRef LightMap;
    CMwNodRef<CPlugFileImg> ScratchImage; // a copy of that in eight bits, once there is light in it
    CMwNodRef<CPlugBitmapArray> DirTargets;
    CMwNodRef<CPlugFileImg> CompactAvgImage, CompactIntensImage;
    BitmapRef ProbeInput;               // where the zone's probes stand, for the peeled light
    BitmapRef ShadowMap, ShadowMap2;    // the second one is a cube
    BitmapRef ExtraTarget, ColorPeeled; // the two targets of depth peeling
    SPassBitmaps PassBitmaps;
    std::array<BitmapRef, 6> LightIndexMaps;
    std::array<FileRef, 2> SourceBitmapFiles; // where several lights add up

    // and what they draw with.
    std::array<FileRef, 10> PassShaders; // by the kind of pass
    std::array<FileRef, 8> PassShadersVariant, PassShadersVariant2;
    FileRef IndirectFile;
    std::array<FileRef, 3> ResourceFiles; // two shaders for spherical harmonics, one for sprites
    FileRef SharedFile0, SharedFile1;
    CMwNodRef<CMwNod> PassResource0, PassResource1, PassResource2;
    CMwNodRef<CPlugPointsInSphereOpt> PointsInSphere; // the directions of all samples

private:
    void PrepareRender();
    void DropCacheLink();
    void PlaceSprites();
    void BuildProbeInput();
    void InitSamples(const SLightDirect& direct);

    void FindCacheEntry();
    void ForgetCacheEntry();
    bool OpenCacheEntry(const CSystemFid& file);
    bool OpenShEntry(const CSystemFid& file);
    bool CheckCache(bool checksSolids, EHmsLightMapQuality quality) const;
    bool IsShCacheValid() const;
    bool SaveHarmonics();
    CMwNodRef<CPlugFileImg> LoadStoredSprites() const;
    bool LoadCachedImages(bool checksSolids);
    bool LoadCachedSH();
    void ShowSprites(const CMwNodRef<CPlugFileImg>& image);
    void OnImagesShown(CMwNodRef<CPlugFileImg> scratch, bool isSingle, float saturation, bool isSmall);

    std::vector<BitmapRef> GetShownTargets() const;

    std::shared_ptr<CHmsLightMapContainer> m_Container, m_ShContainer;           // under the key
    std::vector<std::pair<BitmapRef, CMwNodRef<CPlugFileImg>>> m_ComputedImages; // while a bounce is shown
    std::optional<u32> m_ShownBounce;
    CMwNodRef<CHmsLightMapCache> m_ShownCache; // perhaps of another key
};
