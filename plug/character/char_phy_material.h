#pragma once

#include "core/nod.h"
#include "plug/physics/surface_id.h"

// How a character should move on one kind of ground. No code moves characters by these values so far.
class CPlugCharPhyMaterial : public CMwNod {
    MW_CLASS(CPlugCharPhyMaterial, CMwNod)

    CPlugCharPhyMaterial() { UpdateSlopeCosines(); }
    void OnArchiveRead() override { UpdateSlopeCosines(); }

    void SetWalkMaxSlopeAngleDeg(float degrees);
    void SetSlideMaxSlopeAngleDeg(float degrees);

    u8 MaterialId = 0; // these values hold on ground with this surface id
    // the least y of a ground's normal to walk, or to slide, on it; nothing uses these values
    float WalkMaxSlopeCos, SlideMaxSlopeCos;
    float MoveSpeedCoef = 1;
    float FrictionMax = -1, AccelMax = -1;
    float Blast = 1;
    bool Slide = false, Climb = false, WallJump = false, Grapple = false;
    bool NoUnderWaterWalk = false, WalkSticky = false;
    float GlideCoef = 1;
    float MaterialAuxReal = 1;

private:
    ESurfaceId GetMaterialId() const { return ESurfaceId(MaterialId); }
    void SetMaterialId(ESurfaceId id) { MaterialId = u8(id); }
    void UpdateSlopeCosines();

    float WalkMaxSlopeAngleDeg = 60, SlideMaxSlopeAngleDeg = 60;
};
