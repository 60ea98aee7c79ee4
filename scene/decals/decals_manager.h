#pragma once

#include "core/commands/routine.h"
#include "core/nod_link.h"
#include "scene/decals/decal_generation.h"
#include "scene/decals/decal_grid.h"
#include "scene/helpers/helper_drawer.h"
#include "scene/manager.h"

#include <map>

// Draws the decals of a scene: the flat ones by the zone's arrays, the others as sprites of a mobil. Code that changes
// decals calls Draw or DrawSync afterwards, which rebuild what has changed.
class CSceneDecalsManager : public CSceneManager {
    MW_CLASS(CSceneDecalsManager, CSceneManager)

    CSceneDecalsManager();
    ~CSceneDecalsManager() override;

    void Attach(CScene& scene) override;
    void Detach() override;
    void OnMobilRemoved(CSceneMobil& mobil) override;
    void SetGrid(const SDecalGrid& grid) { m_Draw2d.Grid = m_Draw3d.Grid = grid; }

    // Layers belong to the code that creates them, and may outlive the manager.
    std::unique_ptr<SDecalLayer> CreateLayer(s32 priority);
    void AddLayer(SDecalLayer& layer);
    void RemoveLayer(SDecalLayer& layer);
    const std::multimap<s32, SDecalLayer*>& GetLayers() const { return m_Layers; } // returns the layers by priority
    void Invalidate(SDecalLayer::EGroup group) { m_Groups[group].IsDirty = true; }
    void InvalidateAll();

    // Attach enables decals as the display settings say. SetEnableDecals2d and SetEnableDecals3d change what Attach has
    // set.
    void SetEnableDecals2d(bool isEnabled) { SetEnabled(m_Draw2d, isEnabled); }
    void SetEnableDecals3d(bool isEnabled) { SetEnabled(m_Draw3d, isEnabled); }
    bool GetIsVisible() const;
    void SetVisible(bool isVisible);
    void EdShowHide() { SetVisible(!GetIsVisible()); }

    CMwRoutine Draw();
    void DrawSync();
    // To be called when the light of the map has been computed or loaded, because decals are lit like the surfaces on
    // which they lie. Decals that come from the materials exist only while this light is valid.
    CMwRoutine OnLightmapChange();
    void SetLightmapValid() { SetLightmapValidity(Valid); }
    void SetLightmapInvalid() { SetLightmapValidity(Invalid); }

    // Makes decals from the materials of the scenery. Only tests set this function. If it is empty, only the decals of
    // the layers are shown.
    FDecalGenerator SceneryDecalGenerator;
    GmVec3 MapBlockSize; // the size of a block that fills one cell of the map, for `SceneryDecalGenerator`

private:
    enum ELightmapValidity : u32 { Invalid, Valid, Unknown };
    struct SGroup {
        CMwNodRef<CPlugTree> Tree; // holds the sprites of the group
        std::vector<GmNat3> CellsWithSprites;
        std::vector<CMwNodRef<CHmsDecalArray>> Arrays;
        bool IsDirty = false;
    };
    struct SDrawParams {
        SDecalGrid Grid;
        bool IsEnabled = true;
        u32 DrawnCount = 0;
    };

    CMwRoutine RebuildGroupIfDirty(SDecalLayer::EGroup group);
    void Build(SDecalLayer::EGroup group, const SGeneratedDecals& generated);
    void ReplaceArrays(SDecalLayer::EGroup group, std::vector<CMwNodRef<CHmsDecalArray>> arrays);
    void SetLightmapValidity(ELightmapValidity validity);
    void SetEnabled(SDrawParams& params, bool isEnabled);
    void SetShowOverflows(bool isShown) { ShowOverflows = isShown, DrawSync(); }
    void SetEdShowHelpers(bool isShown) { EdShowHelpers = isShown, DrawSync(); }
    void DrawHelpers();

    CMwNodLink<CHmsZone> m_Zone;
    CMwNodRef<CSceneMobil> Decal3dMobil;
    std::multimap<s32, SDecalLayer*> m_Layers; // layers of equal priority are in the order in which they were added
    std::array<SGroup, SDecalLayer::kGroupCount> m_Groups;
    SDrawParams m_Draw2d, m_Draw3d;
    u32 DiscardCount3d = 0;
    bool ShowOverflows = false; // shows the cells that have sprites
    bool EdShowHelpers = false; // shows boxes around the flat decals that are drawn, and around the placed sprites
    std::unique_ptr<CSceneHelperDrawer> m_HelperDrawer;
    ELightmapValidity m_LightmapValidity = Unknown;
};
