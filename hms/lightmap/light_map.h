#pragma once

#include "hms/lightmap/cache/cache.h"
#include "hms/lightmap/param.h"
#include "hms/lightmap/receivers.h"
#include "hms/packer/light_map.h"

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

    CHmsLightMap();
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
    void SetAreTargetsSized(bool areSized) { AreTargetsSized = areSized; }
    void SetOutsideBlockMode(u32 mode) { Param.OutsideBlockMode = mode; }
    bool GetComputeTime(u32* ms) const; // during a computation, where the scene's clock stands

    void AddReceiver(CHmsCorpus& corpus) override;
    void RemoveReceiver(CHmsCorpus& corpus) override;
    bool HasPlaceFor(const CHmsCorpus& corpus) const override;
    void SetUpLayer(CPlugTree&, const GmIso4&, u32) override {} // nothing is kept of what has no place
    std::optional<u32> SampleImage(GmVec2 uv) const override;
    u64 GetMostRecentSolidTime(bool isEnabled) const;

    void ResetAllocation();
    float GetTexelDensity() const; // per metre; 0 before the blocks are placed

    SCacheSize GetCacheByteSize() const; // of the one in use
    SCacheTexts DescribeCache() const;

    CHmsLightMapParam Param;
    bool IsComputing = false, AreTargetsSized = true;

    // Those with blocks, those of them that probes light, and those with sprites.
    CHmsLightMapReceivers Receivers, ReceiversFlagged, ReceiversSecond;
    ELightingChanged LightingChanged = ELightingChanged::NotYet;

    // Where the results are kept.
    SHmsLightMapCacheKey MapKey;
    CMwNodRef<CSystemFids> CacheRoot, CompactCacheRoot;
    u32 CacheRootByteSize = 0;
    CMwNod* CacheProvider = nullptr; // a renderer's
    ECacheMode CacheMode = ECacheMode::Full;
    const SHmsLightMapCacheSmall* SmallCacheData = nullptr; // the map's
    CMwNodRef<CHmsLightMapCacheSmallTest> SmallCacheTest;   // given: its variants are shown in place of that

    // What the passes draw into,
    BitmapRef LightMap;
    CMwNodRef<CPlugFileImg> ScratchImage; // a copy of that in eight bits, once there is light in it
    CMwNodRef<CPlugBitmapArray> DirTargets;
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
    void DropCacheLink();
};
