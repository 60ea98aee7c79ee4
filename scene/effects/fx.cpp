/*
 * Holds what effects share: stored values, the levels that a device permits, and queries about
 * display settings and video memory.
 */
#include "scene/effects/fx.h"

#include "core/chunk_rows.h"
#include "system/config/config.h"
#include "system/machine/graphics_adapter.h"

static void SkipOldInputs(CClassicArchive& archive)
{
    CFastBuffer<OldNod> inputs;
    archive.DoUnversionedNodList(&inputs);
    DoFields(archive, u32());
}

MW_CLASS_TABLE(CSceneFx) = {
    .ClassId = 0x0A072000,
    .Members = {
        FIELD(Intensity, .Min = 0, .Max = 1, SET(SetIntensity)),
        FIELD(WantPreLoad),
    },
    .Chunks = {
        {0x000, kReadOnly, STORES(OldNod())},
        {0x001, kReadOnly, RUNS(SkipOldInputs(archive))},
        {0x002, kSaved, STORES(it.WantPreLoad)},
    },
};

bool CSceneFx::CanBeActive() const
{
    const std::span<const u32> levels = GetLeastDeviceLevels();
    // A level beyond the list is not restricted here, whereas SetLevel refuses it unless the list
    // is empty.
    return m_Level >= levels.size() || GetDeviceLevel() >= levels[m_Level];
}

bool CSceneFx::SetLevel(u32 level)
{
    const std::span<const u32> levels = GetLeastDeviceLevels();
    if (!levels.empty() && (level >= levels.size() || GetDeviceLevel() < levels[level])) return false;
    // m_Level already holds the new level when OnLevelChanged runs. The call is made even if the
    // level stays the same.
    OnLevelChanged(level, std::exchange(m_Level, level));
    return true;
}

const CSystemConfigDisplay* CSceneFx::GetDisplaySettings()
{
    return CSystemConfig::s_Instance ? &CSystemConfig::s_Instance->ActiveDisplay() : nullptr;
}

bool CSceneFx::ArePostEffectsEnabled()
{
    const CSystemConfigDisplay* const display = GetDisplaySettings();
    return display && display->PostFxEnable;
}

bool CSceneFx::HasVideoMemoryForScreen(u32 mibFor1024x768) const
{
    const SHmsNat2 size = Viewport ? Viewport->GetSize() : SHmsNat2();
    // A screen of 2048x1536 needs four times `mibFor1024x768`. The products need 64 bits, as 8192
    // * 1024 * 768 already exceeds 32.
    return u64(GraphicsAdapter.VideoMemoryMB) * 1024 * 768 >= u64(size.x) * size.y * mibFor1024x768;
}
