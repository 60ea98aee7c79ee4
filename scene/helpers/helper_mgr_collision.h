#pragma once

#include "core/gm/gm_box.h"
#include "hms/physics/coll_item.h"
#include "scene/helpers/scene_helpers.h"
#include "scene/helpers/surface_drawing.h"

class CHmsCollZone;

// Shows the surfaces that things collide with, and how much memory the collision zone takes.
class CSceneHelperMgrCollision : public CSceneHelperMgr {
    MW_CLASS(CSceneHelperMgrCollision, CSceneHelperMgr)

    enum EDisplayItemMode : u32 { EntireGroup, FlaggedItems };

    struct SSettings {
        EDisplayItemMode DisplayItemMode = EntireGroup;
        SHmsCollItem::EGroup CollisionGroup = SHmsCollItem::Actor; // None shows the items of all groups
        bool DrawAABBs = true, DrawSurfacesPlain = true, DrawSurfacesWireFrame = true, DrawSurfaceLocs = true;
        bool DrawOverlay = true; // draws surfaces over everything else, so that nothing hides them
        bool UseInterAABB = false;
        // With UseInterAABB, only the items that meet this box are shown. Its centre follows the first character, or
        // else the first car that has a body. If InterAABBHalf.x is negative, the box hides nothing.
        GmVec3 InterAABBCenter, InterAABBHalf{ 1, 1, 1 };
        bool DrawAABBTree = false, DrawWaterLayer = false, DrawWorldReferential = false;
        bool DrawWarpExclusionBox = false, DrawStats = false;
        u32 ColorOffset = 0;
        u32 DrawSurfaceOnlyMaterialId = CSceneSurfaceDrawer::kAllSurfaces;
    };

    bool CanShow(const CScene& scene) const override;
    void Draw(CScene& scene, const SSceneHelperDrawSet& overlay, const SSceneHelperDrawSet& inScene) override;
    // Goes to the next of five modes: the settings as they are, and four variants of them. Returns false when it is
    // back at the first mode.
    bool NextMode() { return (m_Mode = (m_Mode + 1) % 5) != 0; }

private:
    void DrawSurfaceAll() { m_Settings.DrawSurfaceOnlyMaterialId = CSceneSurfaceDrawer::kAllSurfaces; }
    SSettings GetModeSettings() const;

    SSettings m_Settings;
    u32 m_Mode = 0;
};
