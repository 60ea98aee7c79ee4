#pragma once

#include "core/id.h"
#include "plug/plug.h"

// A kind of mark on surfaces: a flat picture from an atlas, a sprite that stands in space, or a body of its own.
class CPlugDecalModel : public CPlug {
    MW_CLASS(CPlugDecalModel, CPlug)

    struct SFlags {
        bool IsObsolete : 1 = false; // editors no longer offer the model, and its decals on bitmaps are not shown
        u32 Unused : 31 = 0;
    };

    // The atlas of DiffuseA says where each picture lies in DiffuseA, Specular and Normal. A decal is flat if its model
    // has DiffuseA.
    CMwNodRef<CPlugBitmap> DiffuseA, Specular, Normal;
    float TexelByMeter = 256;
    // The cosine of the largest angle between a flat decal and the normal of the surface: 85 degrees. Nothing here
    // reads it.
    float MaxAngleCos = 0.08715574f;
    bool FadeNormalAndZ = true;
    CMwNodRef<CPlugSolid> Solid;
    CMwNodRef<CPlugBitmap> SpriteBitmap3d;
    CMwId SpriteGroupId3d;
    bool RandomInstances = true;
    // The cosine of the largest angle between a decal that is not flat and the normal of the surface: 60 degrees.
    // Nothing here reads it.
    float MaxAngleCos3d = 0.5f;
    CMwNodRef<CPlugBitmap> Icon;
    float ImpactSize = 0.1f;
    SFlags Flags;

private:
    float GetMaxAngleN() const;
    void SetMaxAngleN(float degrees);
    float GetMaxAngleN3d() const;
    void SetMaxAngleN3d(float degrees);
};
