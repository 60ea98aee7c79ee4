#pragma once

#include "core/scoped_value.h"
#include "hms/lightmap/compute/pass_constants.h"
#include "hms/lightmap/compute/pass_programs.h"
#include "hms/lightmap/compute/pass_shaders.h"
#include "hms/lightmap/compute/renderer.h"
#include "hms/lightmap/compute/sampling.h"
#include "hms/lightmap/light_map.h"
#include "plug/renderer.h"

#include <map>
#include <set>

class CHmsLightLists;
class CHmsVPackerOutput;

// Computes the light of a light map on a rendering engine: the computation decides which light is drawn from where,
// with what weight, into which target and in which order. A computation may be destroyed whenever it waits for a frame.
// Its temporary settings are then undone, but the light map loses its layout, and its images may be unfinished.
class CHmsLightMapComputation {
public:
    struct SRequest {
        bool ChecksSolidTimes = true;
        bool AcceptsSmallCache = false;
        bool AllowCompute = true; // false: a stored result is shown, or none
        u32 MaxSize = 2048;
        CFastStringInt* StepText = nullptr;
        std::vector<CMwNodRef<CPlugBitmap>>* Bitmaps = nullptr; // gets the bitmaps that were computed
    };
    // Counts what has failed. A failed call of the renderer does not end ComputeLighting(): this routine waits at its
    // next YieldWhenDue(), and the code that drives the routine decides how to go on.
    struct SErrors {
        u32 DeviceLostCount = 0, OtherErrorCount = 0, NoCacheCount = 0, BounceFailCount = 0;
    };

    // `renderer` may be null if only a stored result is to be shown.
    CHmsLightMapComputation(CHmsLightMap& map, CHmsLightMapRenderer* renderer, const SRequest& request);
    ~CHmsLightMapComputation();

    CMwRoutine ComputeLighting();
    bool IsOutdated() const; // the scenery has changed, so this computation is of no use any more

    bool Success = false;
    SErrors Errors;

    // Returns into how many tiles a side of the atlas is cut. Each tile is drawn by itself. Returns 0 if the device has
    // no textures.
    static u32 GetTilesPerSide(SHmsAtlasSize atlas, const CPlugRenderer::SDevice& device, u64 screenTexelCount);

private:
    using BitmapRef = CHmsLightMap::BitmapRef;
    using ImageRef = CMwNodRef<CPlugFileImg>;
    using ERadius = CHmsCorpusLight::ERadius;
    using SBlock = CHmsLightMapRenderer::SBlock;
    using SDraw = CHmsLightMapRenderer::SDraw;
    using SLightDirect = CHmsLightMap::SLightDirect;
    using SLight = SLightDirect::SLight;

    // For the harmonics of the scenery, each of the 9 coefficients has one of the 4 x 4 cells of the target.
    static constexpr u32 kCoefCount = 9, kCellsPerSide = 4;
    static GmScaleOffset2 GetCellOf(u32 coef);

    SHmsYieldOnTimeOut::SYield YieldWhenDue() { return m_Map.YieldOnTimeOut.YieldWhenDue(); }
    bool Check(bool hasSucceeded); // returns `hasSucceeded`, and counts a failure
    void SetStep(std::u16string_view text);
    u32 GetSubSampleGrid() const { return SHmsLightMapSampling::Of(m_Map.Quality).SubSampleGrid; }

    CMwNodRef<CHmsLightMapCache> LoadStored();
    void PrepareReceiverMaterials();
    CMwRoutine RenderTiles();
    CMwRoutine RenderLighting(); // renders the light of one tile
    void FillGutters();
    void FillGutter(CPlugBitmap& target);
    void KeepTile();
    void SaveResult(CHmsLightMapCache& description);

    // The images that light is drawn into, and how they are read back: defined in targets.cpp.
    void PrepareTile();
    struct SPrecision {
        bool IsFloat;
        bool Has32BitFloats; // if IsFloat: the target should have floats of 32 bits instead of 16
    };
    void SetUpTarget(BitmapRef& target, SHmsAtlasSize size, SPrecision precision = {});
    void SetUpShadows(u32 size);
    ImageRef ReadBack(CPlugBitmap& target);
    void ReadBackAndCompress(bool isWhole);
    void CompressTarget(CPlugBitmap& target, bool compresses, std::vector<s8>* carriedError);
    void BuildCompactForm();

    // Functions of drawing.cpp. They draw the scenery, and whole images into each other.
    void CollectBlocks(const CHmsVPackerOutput& found);
    void CollectAllBlocks();
    bool CollectBlocksIn(const GmBoxAligned& box); // returns false if there are no blocks in the box
    void CollectShBlocks(const GmBoxAligned* box);
    std::vector<SBlock> PlaceShBlocks(SHmsAtlasSize target, const GmScaleOffset2& cell = {}) const;
    // returns each block once for every coefficient, in the cell of that coefficient
    std::vector<SBlock> PlaceForAllCoefs() const;
    void DrawBlocks(CPlugBitmap& target, u32 dirTargetNumber);
    void DrawTargets(); // draws the blocks into all targets, for the current pass
    void DrawImage(CPlugBitmap& target, const BitmapRef& source, EHmsImageProgram program, u32 channels = 0xF);
    // Draws the light of the current pass into `target`, as harmonics of the sprites or of the probes. Does nothing if
    // `target` is null, or while the harmonics of the scenery are computed.
    void DrawHarmonics(const BitmapRef& target, bool isForProbes = false);
    void DrawSkyOfSprites(CPlugBitmap& target);
    void DrawShadow(const GxLight& light, const GmIso4& location, const GmBoxAligned& receivers,
                    const BitmapRef& target, bool isClippedToReceivers = false);
    void BeginSamples(u32 samplesPerLight, float sumOfSampleWeights);
    void SetTexelOffset(std::array<u32, 2> subSample);
    // Draws the blocks into all targets, once for each sample of a texel. The shaders get `light`, and `frame` has the
    // axes of this light.
    void DrawSubSamples(const SHmsLightConstants& light, const GmMat3& frame);
    void ResolveSamples();
    bool MarkDrawnIfNotYet(const CPlugBitmap& target) { return m_Drawn.insert(&target).second; }
    // clears a target if nothing was drawn into it, because it may hold older light
    void ClearUnlessDrawn(CPlugBitmap& target);

    // Defined in direct_light.cpp.
    CMwRoutine RenderLightDirect(SLightDirect direct, GmBoxAligned receivers, ERadius radius);
    CMwRoutine RenderLightDirMulti(SLight light, GmBoxAligned receivers, CMwNodRef<GxLight> skyInsteadOfLight);
    CMwRoutine RenderLightDir0ToBitmap(SLight sun, GmBoxAligned receivers, BitmapRef bitmap);
    CMwRoutine RenderLightSpotMulti(SLight spot, GmBoxAligned receivers, ERadius radius);
    CMwRoutine RenderLightBallMulti(SLight ball, GmBoxAligned receivers, ERadius radius);
    CMwRoutine RenderLightAmbientDome(GmBoxAligned receivers);
    void RenderLocalLight(const SLight& light, GmVec3 offset, const GmBoxAligned& receivers, ERadius radius);
    void RenderCoverage();

    // Defined in indirect_light.cpp:
    CMwRoutine RenderLightIndirectBounces(SLightDirect direct, GmBoxAligned receivers);
    CMwRoutine RenderLightIndirectDome(GmBoxAligned receivers);
    CMwRoutine RenderLightIndirectPeel(GmVec3 direction, GmBoxAligned receivers);
    void SetUpPeeling();
    void MakeBounceDirections(u32 count);
    void CopyLatestLightToBounceSource();
    void AddBounceToSum(const BitmapRef& target, ImageRef& sum, float scale);
    void RenderEmittedLight();

    CMwRoutine ComputeSH();         // defined in harmonics.cpp
    CMwRoutine ComputeLightIndex(); // defined in light_index.cpp
    void WriteLightLists(const CHmsLightLists& lists);
    void WriteLightParameters(std::span<const SLight> lights);

    CHmsLightMap& m_Map;
    CHmsLightMapRenderer* const m_Renderer;
    const SRequest m_Request;
    u32 m_SceneryStamp;
    // The static lights at the start of the computation. IsOutdated() compares these pointers with the present lights.
    // Do not dereference them, because some lights may be gone.
    std::vector<const CHmsCorpusLight*> m_StaticLightsAtStart;
    CMwNodRef<GxLight> m_Sky; // the ambient light of the zone, which may have none
    CHmsPassShaders m_Shaders{ m_Map };
    std::map<std::pair<EHmsImageProgram, const CPlugBitmap*>, CMwNodRef<CPlugShaderApply>> m_ImageShaders;
    CScopedValue<bool> m_IsComputing;
    CScopedValue<float> m_LodCoarseness;
    std::optional<CScopedValue<u32>> m_SliceSetting;

    SHmsAtlasSize m_TileSize;
    std::vector<BitmapRef> m_Targets;
    std::vector<ImageRef> m_TargetImages; // the targets, read back into memory; each bounce of light is added to them
    ImageRef m_SpriteImage, m_ProbeImage, m_TiledImage, m_LitSceneryImage;
    BitmapRef m_ResolvedTarget, m_Shadow, m_PeelDepth, m_EmittedLight, m_SpriteBounce, m_ProbeBounce;
    std::set<const CPlugBitmap*> m_Drawn; // the targets that were drawn into: the next drawing adds to them

    u32 m_Pass = kPassAmbient;
    std::vector<SBlock> m_Blocks;
    SHmsPassConstants m_Constants;
    CHmsSampleJitter m_SpriteJitter;
    u32 m_SampleCount = 1, m_BounceIndex = 0;
    float m_ShadowSharpeningLodBias = 0;
};
