/*
 * Puts the current weather on an object by one of two paths. FindWeatherTrees must run first: it
 * collects the trees whose material belongs to the sky or sea of some weather, and notes their
 * role. ApplyWeather then gives those trees the material of the current weather, or hands clouds
 * to the object if no tree was found. ColorSea writes the sea values of a look into the shaders of
 * the collected trees.
 */
#include "motion/weather/weather.h"

#include "core/chunk_rows.h"
#include "core/log.h"
#include "function/weather.h"
#include "platform/files.h"
#include "plug/geometry/solid.h"
#include "plug/shading/gpu_params.h"
#include "plug/shading/material.h"
#include "plug/shading/shader_pass.h"
#include "system/archive_nod.h"

// clang-format off
MW_CLASS_TABLE(CMotionWeather) = {
    .ClassId = 0x08054000,
    .Factory = MwNew<CMotionWeather>,
    .Members = {VALUE(CMotionManagerWeathers*, Manager, .Access = kRead, GET(GetManager))},
    .Chunks = {
        {0x000, kReadOnly, [](Self&, CClassicArchive& archive) {
            if (!ReadField<OldNod>(archive)) return;
            CFastString message = "Please load & save (old chunk->memleak)";
            const auto files = CSystemArchiveNod::GetLoadingFiles();
            if (!files.empty()) message += " : " + HostPath(files.back()->GetMaster().GetFullFileName());
            Log(message);
        }},
    },
};
// clang-format on

// kMaterials holds the materials of the skies, by the period of the day, then those of the two seas.
constexpr u32 kSkyCount = 4;
// FindMaterial returns an index into this table and ApplyWeather computes one. Entries 0 to 3 must
// stay in the order of EMotionDayPeriod, and the seas must follow at 4 and 5.
constexpr FidNodRef<CPlugMaterial> CFuncWeather::*kMaterials[] = {
    &CFuncWeather::MaterialSky_Night,   &CFuncWeather::MaterialSky_SunRise, &CFuncWeather::MaterialSky_Day,
    &CFuncWeather::MaterialSky_SunFall, &CFuncWeather::MaterialSea0,        &CFuncWeather::MaterialSea1,
};

bool IsLoadedFrom(const CPlugMaterial& material, const CMwNodRef<CSystemFid>& fid)
{
    return fid && material.Fid && &material.Fid->GetMaster() == &fid->GetMaster();
}

std::optional<SMotionClouds> LoadClouds(CFuncWeather& weather, CPlugFxLightning* lightning)
{
    if (!weather.FuncClouds || !weather.FuncClouds->Solids) return {};
    SMotionClouds clouds{ *weather.FuncClouds, {}, lightning, bool(weather.BitmapFlareSun) };
    // A solid that fails to load is skipped. If none is left, the result is empty, as for a
    // weather without solids.
    for (FidNodRef<CPlugSolid>& solid : weather.FuncClouds->Solids->SolidFids)
        if (CPlugSolid* loaded = solid.GetOrLoad()) clouds.Solids.emplace_back(loaded);
    return clouds.Solids.empty() ? std::nullopt : std::optional(std::move(clouds));
}

static std::optional<u32> FindMaterial(const CPlugMaterial& material, std::span<const CMwNodRef<CFuncWeather>> weathers)
{
    // Null weathers are skipped. If a material serves several places, the first one found counts.
    for (const CMwNodRef<CFuncWeather>& weather : weathers)
        for (u32 i = 0; weather && i < std::size(kMaterials); ++i)
            if (IsLoadedFrom(material, (*weather.*kMaterials[i]).Fid)) return i;
    return {};
}

void CMotionWeather::OnRemovedFromScene()
{
    m_SkyOrSeaTrees.clear();
    CMotionManaged::OnRemovedFromScene();
}

void CMotionWeather::FindWeatherTrees(std::span<const CMwNodRef<CFuncWeather>> weathers)
{
    m_SkyOrSeaTrees.clear();
    CPlugTree* const root = m_Object ? m_Object->GetTree() : nullptr;
    if (!root) return;
    for (CPlugTree* tree : root->GetHierarchy()) {
        // The search covers the given weathers, not just the current one, so a tree that still
        // shows the material of another weather is found too.
        const std::optional<u32> place = tree->Material ? FindMaterial(*tree->Material, weathers) : std::nullopt;
        if (!place) continue;
        m_Role = *place < kSkyCount ? kSky : *place == kSkyCount ? kSea0 : kSea1;
        m_SkyOrSeaTrees.emplace_back(tree);
    }
}

void CMotionWeather::ApplyWeather(CFuncWeather& weather, const SMotionWeatherLook& look, CPlugFxLightning* lightning)
{
    if (m_SkyOrSeaTrees.empty()) {
        const std::optional<SMotionClouds> clouds = m_Object ? LoadClouds(weather, lightning) : std::nullopt;
        if (clouds) m_Object->SetClouds(*clouds);
        return;
    }
    // At dusk a sky takes entry 3, MaterialSky_SunFall; a kSea1 object takes entry 4 + 1 = 5 at
    // any time of day.
    const u32 place = m_Role == kSky ? u32(look.Time.Period) : kSkyCount + (m_Role == kSea1);
    CPlugMaterial* const material = (weather.*kMaterials[place]).GetOrLoad();
    // A link becomes null when its tree is deleted. If the material does not load, the trees keep
    // the one they have.
    for (const CMwNodLink<CPlugTree>& tree : m_SkyOrSeaTrees)
        if (tree && material) tree->SetMaterial(material);
    // This must come after SetMaterial, because the values go into the shader of the material that
    // the trees show now.
    ColorSea(look);
}

void CMotionWeather::ColorSea(const SMotionWeatherLook& look) const
{
    if (m_Role == kSky) return;
    for (const CMwNodLink<CPlugTree>& tree : m_SkyOrSeaTrees) {
        const CPlugShader* const shader = tree ? tree->GetShader() : nullptr;
        if (!shader) continue;
        // A stage starts from a copy of its Constants. Later calls find OwnConstants filled and do
        // not reset it.
        for (const CMwNodRef<CPlugShaderPass>& pass : shader->Passes)
            for (CPlugShaderPass::SStage& stage : pass->Stages)
                if (stage.OwnConstants.empty()) stage.OwnConstants = stage.Constants;
        SetGpuParam(*shader, "WaterColor", { look.WaterColor.r, look.WaterColor.g, look.WaterColor.b, 1 });
        // A single number travels in the first component of the vector.
        SetGpuParam(*shader, "ReflecIntens", { look.ReflecIntens, 0, 0, 1 });
        SetGpuParam(*shader, "ReflecIntensMid", { look.ReflecIntensMid, 0, 0, 1 });
        SetGpuParam(*shader, "ReflecIntensTM", { look.ReflecIntensTM, 0, 0, 1 });
        SetGpuParam(*shader, "ReflecIntensTMmid", { look.ReflecIntensTMmid, 0, 0, 1 });
    }
}
