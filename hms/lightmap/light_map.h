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
// receive it. The file of a light map holds no results, because those go into caches. The passes themselves need a
// renderer.
class CHmsLightMap : public CHmsVPackerLightMap {
    MW_CLASS(CHmsLightMap, CMwNod)

    using FileRef = CMwNodRef<CSystemFid>;
    using BitmapRef = CMwNodRef<CPlugBitmap>;

    enum class ELightingChanged : u32 {
        NotYet,
        // A computation has ended, or stored light was shown. From then on, the light map forgets its stored result
        // whenever a receiver is added or removed.
        Done,
        // Set while the materials of receivers are prepared: receivers that leave and come back meanwhile stay in the
        // lists, and the stored result stays, too.
        Untracked,
    };
    struct SPassBitmaps {
        BitmapRef BounceSource, PeeledLighting;
        CMwNodRef<CPlugBitmapArray> ShTargets;
        BitmapRef Sprite, SpritePeel, SpritePositions, SpriteExtents;
    };
    enum class ECacheMode : u32 { Small, Full };
    struct SCacheSize {
        u32 Total = 0;
        u32 Diffuse = 0, Bump = 0, Other = 0; // the parts of `Total`; 0 for a full cache, whose parts are not counted
    };
    struct SCacheTexts {
        CFastString Label, Formats, Size;
    };
    struct SDisplayCaps {
        bool IsEnabled, HasLightIndex, IsLowQuality;
    };
    // In which images the light is kept.
    enum class EImageKind : u32 {
        Single,
        Directional, // one image for each of three directions
        Compact,     // the mean light of the three directions, and the share that each has in it
    };
    enum class EResult : u32 { LightMap, Compact, Harmonics };

    CHmsLightMap();
    ~CHmsLightMap() override;
    void OnArchiveRead() override;
    void CollectDependencies(const CSystemFidParameters& source, CSystemFidParameters& used,
                             std::vector<SFidDependency>&) override;

    // What the player's settings and device allow. Without settings there are no light maps. Without a renderer, none
    // are computed.
    static inline const CSystemConfigDisplay* s_Display = nullptr;
    static EHmsLightMapQuality QualityFromConfig();
    static bool IsDisplayLightMapEnabled();
    static SDisplayCaps GetDisplayCaps(bool isWanted);
    static void ApplyDisplayLoadParameters(CSystemFidParameters& parameters, const SHmsLightMapCacheKey& key);
    static bool CanUseLevel(u32 level, bool needsExtraCaps);

    // Returns the generation of graphics devices that this light map is made for.
    u32 GetLevel() const { return Param.IsHdr ? 3 : 2; }
    bool CanComputeOnDevice(const CHmsZone* zone) const override;
    bool IsComputeAllowed() const;
    bool IsReadyToCompute(u32 count) const;
    bool AreLightIndexMapsComplete() const;
    bool IsOnlyIndirectDir0() const { return Param.IsOnlyIndirectDir0(); }
    bool UsePeeledIndirect() const; // whether surfaces also light each other, which is computed layer by layer
    EImageKind GetImageKind() const
    {
        return !Param.IsBump ? EImageKind::Single : Param.SkipTyTz ? EImageKind::Compact : EImageKind::Directional;
    }
    void SetAreTargetsSized(bool usesFullSize) { AreTargetsSized = usesFullSize; }
    void SetOutsideBlockMode(u32 cacheCheckMode) { Param.OutsideBlockMode = cacheCheckMode; }
    bool GetComputeTime(u32* sceneTimeMs) const override;

    void AddReceiver(CHmsCorpus& corpus) override;
    void RemoveReceiver(CHmsCorpus& corpus) override;
    bool CanLight(const CHmsCorpus& corpus) const override;
    void OnUnlitNode(CPlugTree&, const GmIso4&, u32) override {} // does nothing, because the node gets no baked light
    std::optional<u32> SampleImage(GmVec2 uv) const override;
    u64 GetMostRecentSolidTime(bool checksSolidTimes) const;

    // Places the receivers in the atlas: as in the stored result `cache`, or anew if that is null or holds no places.
    // `result` becomes false if there is no renderer, nothing to place or no room, or if a receiver is new or has moved
    // since `cache` was stored.
    CMwRoutine UpdateMapping(CMwNodRef<CHmsLightMapCache> cache, u32 mapSize, CFastStringInt* stepText, bool* result);
    void LayoutShBlocks(const CHmsLightMapCache* cacheForMapSize, u32 mapSize);
    void ResetAllocation();
    float GetTexelDensity() const; // texels per metre; 0 unless UpdateMapping has placed the blocks anew

    // Computed light is stored in files, the containers. If several have the same key, the newest counts. A container
    // is written only when it is complete. With `checksSolidTimes`, stored light is not valid if one of the solids is
    // newer.
    void SetCacheLocation(CSystemFids* folder, const SHmsLightMapCacheKey* key, CSystemFids* compactFolder,
                          std::weak_ptr<SHmsLightMapCacheSmall> smallCache);
    static bool HasCachedLightMap(const SHmsLightMapCacheKey& key, CSystemFids& folder, EHmsLightMapQuality quality);
    std::optional<EHmsLightMapQuality> GetStoredQuality() const;
    bool IsCacheValid(bool checksSolidTimes, EHmsLightMapQuality quality) const;
    bool SaveCache(EResult kind, CHmsLightMapCache* description = nullptr); // only Harmonics need no `description`
    bool SaveCacheIfReady(); // stores the shown light under `MapKey` if nothing is stored there yet
    bool LoadCache(bool checksSolidTimes);
    // Copies the shown light into ScratchImage, and updates the values that renderers read. This call is only needed
    // after a computation whose light map could not be saved, because otherwise SaveCache has done the same.
    void CopyShownLightToScratchImage();
    static CFastString GetCacheFileName(u32 index, bool isCompact);

    struct SComputeOut {
        float Progress = 0; // from 0 to 1
        CFastStringInt ErrorText, StepText;
        // while this set exists, the screen shows nothing but the `overlay` that the caller has passed
        std::unique_ptr<SHmsLayerSet> OverlaySet;
        bool ShadowsReduced = false; // the computation has left the renderer's shadows switched off
    };
    // Shows a stored result. Returns false if there is none, or no renderer. Also returns false if
    // Param.ComputeLightIndex and `callerCanCompute` are true, because the light indexes have to be computed then.
    bool ComputeLightingFromCache(bool checksSolidTimes, EHmsLightMapQuality quality, bool acceptsSmallCache,
                                  bool callerCanCompute);
    // Shows a stored result, or computes the light if there is none, which may take many frames. Meanwhile the caller
    // may lower the quality, to get a result soon. Returns at once if there is no renderer.
    CMwRoutine ComputeLighting_CancelByDisablingShadows(SComputeOut& out, CMwNodRef<CHmsZoneOverlay> overlay,
                                                        bool checksSolidTimes,
                                                        const EHmsLightMapQuality& qualityLoweredToCancel,
                                                        bool acceptsSmallCache);

    // The small cache, which the map carries in its own file.
    bool IsSmallCacheValid(bool checksSolidTimes, EHmsLightMapQuality quality, u64 time = 0) const;
    bool RestoreFromSmallCache(bool checksSolidTimes, u64 time = 0);
    // Fills the small cache from the stored light map. Leaves the small cache as it is if the stored light map is
    // missing, outdated or of the quality VeryFast, or if a codec is missing.
    void BuildSmallCache();
    // For developers who choose the codecs of small caches.
    void RefreshFromCache(); // shows the full cache in place of the small one, or the other way round
    void BuildSmallCacheTest();
    // Selects the variant (size, codec and quality) that lies `diffuseCodecStep` places after the selected one, and
    // shows the mean light as this variant leaves it.
    bool StepDebugView(s32 diffuseCodecStep);
    // The shares of the three directions have variants of their own. Selects the variant that lies `bumpCodecStep`
    // places after the selected one, and shows the shares as this variant leaves them.
    bool StepDebugViewAlt(s32 bumpCodecStep);

    // With `SavesEachBounce`, a computation also stores the light as it is after each bounce. ShowBounce shows this
    // light.
    bool SavesEachBounce = false;
    void SaveLightAfterBounces(u32 bounceCount, std::span<const CMwNodRef<CPlugFileImg>> images,
                               const CPlugFileImg* sprites);
    void ShowBounce(std::optional<u32> bounceCount); // shows all light if `bounceCount` is none, or is not stored
    std::optional<u32> GetShownBounceCount() const { return m_ShownBounceCount; } // none: all light is shown

    SCacheSize GetCacheByteSize() const; // the size of the cache in use
    SCacheTexts DescribeCache() const;

    CHmsLightMapParam Param;
    EHmsLightMapQuality Quality = EHmsLightMapQuality::Default;
    bool IsComputing = false, AreTargetsSized = true;
    bool IsRenderReady = false; // there is a renderer that can run the passes

    // The lights that a computation samples.
    struct SLightDirect {
        struct SLight {
            CMwNodRef<GxLight> Light;
            GmIso4 Location; // the light shines along z
            GmBoxAligned Reach;
        };
        std::vector<SLight> Suns, Spots, Balls; // at most one sun
    };
    SLightDirect PrepareLights(GmBoxAligned* receiverBox, CHmsCorpusLight::ERadius radius);
    std::vector<GmVec3> Directions, SunDiscDirections, AreaSamples;
    SHmsLightMapProgress Progress;
    void PrepareLightIndexMaps(); // fills `LightIndexMaps` for a scene without lamps
    u32 TileCountX = 1, TileCountY = 1, TileX = 0, TileY = 0;
    u32 ShCoefCount = 0; // 0 unless harmonics are being computed
    SHmsYieldOnTimeOut YieldOnTimeOut;

    // `Receivers` get blocks in the atlas. `ReceiversFlagged` are the receivers whose light is also computed as
    // spherical harmonics. `ReceiversSecond` have sprites.
    CHmsLightMapReceivers Receivers, ReceiversFlagged, ReceiversSecond;
    ELightingChanged LightingChanged = ELightingChanged::NotYet;
    u32 SceneryStamp = 0; // changes with each corpus of the scenery that comes or goes

    // Where the results are kept.
    SHmsLightMapCacheKey MapKey;
    CMwNodRef<CSystemFids> CacheRoot, CompactCacheRoot;
    u32 ContainerByteSize = 0;
    // the renderer's viewport; without it, IsReadyToCompute() returns false
    CMwNod* CacheProvider = nullptr;
    ECacheMode CacheMode = ECacheMode::Full;
    CMwNodRef<CHmsLightMapCache> LoadedCache;             // describes the result that is stored under `MapKey`
    CMwNodRef<CHmsLightMapCacheSH> LoadedCacheSH;         // describes light that is stored as spherical harmonics
    std::weak_ptr<SHmsLightMapCacheSmall> SmallCacheData; // the small cache, which the document of the map keeps alive
    CMwNodRef<CHmsLightMapCacheSmallTest> SmallCacheTest; // if set, its variants are shown in place of the small cache
    // true: GetLightMapColorAt() makes dark colours less grey
    bool ValueRange = false;
    static inline bool s_IsSingleImage = false; // tells renderers whether one image has the light of all directions

    // What the passes draw into.
    BitmapRef LightMap;
    CMwNodRef<CPlugFileImg> ScratchImage; // the shown light as a single image in eight bits, or null
    CMwNodRef<CPlugBitmapArray> DirTargets;
    CMwNodRef<CPlugFileImg> CompactAvgImage, CompactIntensImage;
    BitmapRef ProbeInput;               // the places of the zone's probes, for which indirect light is computed
    BitmapRef ShadowMap, ShadowMap2;    // ShadowMap2 is a cube
    BitmapRef ExtraTarget, ColorPeeled; // the two targets of depth peeling
    SPassBitmaps PassBitmaps;
    std::array<BitmapRef, 6> LightIndexMaps;
    std::array<FileRef, 2> SourceBitmapFiles; // only the second file is used, by passes with kPassWithAccumulation

    // What the passes draw with.
    std::array<FileRef, 10> PassShaders; // one for each kind of pass
    std::array<FileRef, 8> PassShadersVariant, PassShadersVariant2;
    FileRef IndirectFile;
    std::array<FileRef, 3> ResourceFiles; // two shaders for spherical harmonics; no code uses the third file
    FileRef SharedFile0, SharedFile1;
    CMwNodRef<CMwNod> PassResource0, PassResource1, PassResource2;
    // evenly spread directions, from which the directions of samples are taken
    CMwNodRef<CPlugPointsInSphereOpt> PointsInSphere;

private:
    void PreparePasses();
    void DropCacheLink();
    void PlaceSprites();
    void BuildProbeInput();
    void InitSamples(const SLightDirect& direct);

    void FindCacheEntry();
    void ForgetCacheEntry();
    bool OpenCacheEntry(const CSystemFid& file);
    bool OpenShEntry(const CSystemFid& file);
    bool CheckCache(bool checksSolidTimes, EHmsLightMapQuality quality) const;
    bool IsShCacheValid() const;
    bool SaveHarmonics();
    CMwNodRef<CPlugFileImg> LoadStoredSprites() const;
    bool LoadCachedImages(bool checksSolidTimes);
    bool LoadCachedSH();
    void ShowSprites(const CMwNodRef<CPlugFileImg>& image);
    void OnImagesShown(CMwNodRef<CPlugFileImg> scratch, bool isSingle, float sampledSaturation, bool isSmall);

    std::vector<BitmapRef> GetShownTargets() const;

    std::shared_ptr<CHmsLightMapContainer> m_Container, m_ShContainer; // the files that are stored under `MapKey`
    // The images with the light of all bounces, kept here while ShowBounce shows others in their place.
    std::vector<std::pair<BitmapRef, CMwNodRef<CPlugFileImg>>> m_ReplacedImages;
    std::optional<u32> m_ShownBounceCount;
    CMwNodRef<CHmsLightMapCache> m_ShownCache; // describes the shown light; its key may differ from `MapKey`
};
