#pragma once

#include "hms/lightmap/light_map.h"
#include "plug/shading/device_level.h"
#include "system/config/config_display.h"
#include "system/fids.h"
#include "tests/light_mapped.h"
#include "tests/recording_renderer.h"
#include "tests/scenery.h"

#include <gtest/gtest.h>

// A light map that lights a zone, on a device that can compute it.
class LightMapInZone : public testing::Test {
protected:
    LightMapInZone()
    {
        CHmsLightMap::s_Display = &Display;
        Map->Param.IsHdr = true;
        Map->MapKey = { 1, CMwId("Valley"), CMwId("Day") };
        Map->CacheRoot = new CSystemFids;
        Params.LightMap = Map.Get();
        Zone.SetupVertexPacker(Params);
    }
    ~LightMapInZone() override
    {
        CHmsLightMap::s_Display = nullptr;
        CHmsLightMap::s_SampledSaturation = Saturation;
        SPlugDeviceLevel::SetQuality(Device.Quality);
    }

    // Makes an item, which PlaceAll will add to the zone, and returns its solid. The ImportTime of the solid is the
    // number of the item, by which tests tell the items apart.
    CPlugSolid& NewSolid(std::optional<SPlugPreLight> preLight = SPlugPreLight())
    {
        CPlugSolid& solid = *Items.emplace_back(StaticItemOf(NodeOf(RandomMesh(3), *Shader)))->GetSolid();
        solid.PreLight = preLight;
        solid.ImportTime = Items.size();
        return solid;
    }
    void PlaceAll()
    {
        for (const auto& item : Items) Zone.AddItem(*item, PlaceAt({ 20, 0, 0 }));
    }
    static std::string NumbersOf(const CHmsLightMapReceivers& receivers)
    {
        std::string numbers;
        for (const auto& receiver : receivers) numbers += std::to_string(receiver.SolidImportTime);
        return numbers;
    }

    const float Saturation = CHmsLightMap::s_SampledSaturation;
    const SPlugDeviceLevel Device = SPlugDeviceLevel::GetCurrent();
    std::optional<CRecordingRenderer> Renderer{ std::in_place };
    CSystemConfigDisplay Display;
    const CMwNodRef<CHmsLightMap> Map = new CHmsLightMap;
    SHmsVPackerParams Params = kSmallMapCells;
    CHmsZone Zone;
    const CMwNodRef<CPlugShaderApply> Shader = MakeLightMappedShader();
    std::vector<CMwNodRef<CHmsItem>> Items;
};
