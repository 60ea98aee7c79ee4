#pragma once

#include "gx/light.h"
#include "plug/plug.h"

// A light as a resource: how it shines, with its images, its animation and how scenes are to use it.
class CPlugLight : public CPlug {
    MW_CLASS(CPlugLight, CPlug)

    struct SResourceFlags { // saved as one word
        bool NightOnly : 1 = true;
        bool ReflectByGround : 1 = false;
        bool DuplicateGxLight : 1 = false; // each tree gets its own copy of the light, even without a FuncLight
        bool SceneLightOnlyWhenTreeVisible : 1 = false;
        bool SceneLightAlwaysActive : 1 = false;
        u32 Unnamed : 27 = 0;
    };

    ~CPlugLight() override { SetLight(nullptr); }
    void OnCreate() override { MakeBall(); }
    void OnArchiveRead() override { UpdateColorFromProjector(); }

    GxLight* GetLight() const { return Light.Get(); }
    void SetLight(GxLight* light);

    // The Make functions replace the light by one of another kind, which keeps the colour, the intensity and the flags.
    void MakePoint();
    void MakeBall();
    void MakeFrustum();
    void MakeSpot();

    // Gives the light the colour of the first pixel in the smallest mip level of `BitmapProjector`. If the image has
    // all mip levels, this is its mean colour. If the image has only one level, the light keeps its colour, because the
    // first pixel may be a black corner. Frustum lights keep theirs, too, because they can project the image itself.
    void UpdateColorFromProjector();

    CMwNodRef<CFuncLight> FuncLight;
    CMwNodRef<CPlugBitmap> BitmapFlare, BitmapProjector;
    SResourceFlags ResourceFlags;
    // For the projector of a vehicle's front lights: the vector from the middle between these lights to the left one,
    // in the axes of the projector. When a CPlugTreeLight copies a frustum light, it gives this value to the copy,
    // where renderers can read it.
    GmVec3 ProjectorExtra;

private:
    void ArchiveNods(CClassicArchive& archive);
    void ChangeLightKind(GxLight* light);

    CMwNodRef<GxLight> Light; // its `PlugLight` points back to this resource
};
