/*
 * Switches a viewport to the configuration that a scene holds for the graphics device level, and
 * back to the engine's own. CSceneConfig picks the CSceneConfigVision, which remembers the
 * viewport it configured so that Unapply can find it later.
 */
#include "scene/config.h"

#include "core/chunk_rows.h"
#include "hms/engine.h"
#include "hms/view/viewport.h"

#include <algorithm>

// clang-format off
MW_CLASS_TABLE(CSceneConfigVision) = {
    .ClassId = 0x0A041000,
    .Factory = MwNew<CSceneConfigVision>,
    .Members = {VALUE(CHmsConfig*, HmsConfig, .Access = kRead, GET(GetHmsConfig))},
    .Chunks = {{0x000, kSaved, RUNS(it.HmsConfig->Archive(archive))}},
};

MW_CLASS_TABLE(CSceneConfig) = {
    .ClassId = 0x0A040000,
    .Factory = MwNew<CSceneConfig>,
    .Members = {
        NODE(VisionPC0, CSceneConfigVision),
        NODE(VisionPC1, CSceneConfigVision),
        NODE(VisionPC2, CSceneConfigVision),
        NODE(VisionPC3, CSceneConfigVision),
    },
    .Chunks = {{0x000, kSaved, STORES(it.VisionPC0, it.VisionPC1, it.VisionPC2, it.VisionPC3)}},
};
// clang-format on

static CHmsConfig* GetUsualConfig()
{
    const CMwEngine* const engine = CMwEngineMain::s_Instance ? CMwEngineMain::s_Instance->GetEngine(0x06) : nullptr;
    return engine ? static_cast<const CHmsEngine*>(engine)->Config.Get() : nullptr;
}

void CSceneConfigVision::ApplyTo(CHmsViewport& viewport)
{
    // Must come before the link is replaced, or the former viewport would keep this configuration.
    if (m_ConfiguredViewport.Get() != &viewport) Unapply();
    m_ConfiguredViewport = &viewport;
    viewport.SetConfig(HmsConfig.Get());
}

void CSceneConfigVision::Unapply()
{
    // Restores only a viewport that still uses this configuration. If another vision has been
    // applied to it since, that one stays in effect.
    if (m_ConfiguredViewport && m_ConfiguredViewport->Config.Get() == HmsConfig.Get())
        m_ConfiguredViewport->SetConfig(GetUsualConfig());
    m_ConfiguredViewport = nullptr;
}

std::array<CSceneConfigVision*, 4> CSceneConfig::GetVisionsByDeviceLevel() const
{
    return { VisionPC0.Get(), VisionPC1.Get(), VisionPC2.Get(), VisionPC3.Get() };
}

void CSceneConfig::ApplyVision(CHmsViewport& viewport, u32 level) const
{
    const std::array<CSceneConfigVision*, 4> visions = GetVisionsByDeviceLevel();
    // Counts one above the index, because an unsigned index could not go below 0 to end the loop.
    // Level 7 starts at VisionPC3; if only VisionPC0 is set, the loop ends there, and with none
    // set the viewport stays unchanged.
    for (u32 count = std::min(level, 3u) + 1; count != 0; --count)
        if (visions[count - 1]) return visions[count - 1]->ApplyTo(viewport);
}

void CSceneConfig::UnapplyAll()
{
    for (CSceneConfigVision* vision : GetVisionsByDeviceLevel())
        if (vision) vision->Unapply();
}
