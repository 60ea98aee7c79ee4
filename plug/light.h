#pragma once

#include "gx/light.h"
#include "plug/plug.h"

// A light as a resource: how it shines, with its images, its animation and how scenes are to use it.
class CPlugLight : public CPlug {
    MW_CLASS(CPlugLight, CPlug)

    struct SResourceFlags { // the word that files hold
        bool NightOnly : 1 = true;
        bool ReflectByGround : 1 = false;
        bool DuplicateGxLight : 1 = false; // each tree shines with a copy of its own
        bool SceneLightOnlyWhenTreeVisible : 1 = false;
        bool SceneLightAlwaysActive : 1 = false;
        u32 Unnamed : 27 = 0;
    };

    ~CPlugLight() override { SetLight(nullptr); }
    void OnCreate() override { MakeBall(); }
    void OnArchiveRead() override { UpdateColorFromProjector(); }

    GxLight* GetLight() const { return Light.Get(); }
    void SetLight(GxLight* light);

    // A light of another kind, with the colour, the intensity and the switches of the one before.
    void MakePoint();
    void MakeBall();
    void MakeFrustum();
    void MakeSpot();

    // A light that cannot project its image takes the image's average colour.
    void UpdateColorFromProjector();

    CMwNodRef<CFuncLight> FuncLight;
    CMwNodRef<CPlugBitmap> BitmapFlare, BitmapProjector;
    SResourceFlags ResourceFlags;
    GmVec3 ProjectorExtra; // goes into the copies of a frustum light

private:
    void ArchiveNods(CClassicArchive& archive);
    void ReplaceLight(GxLight* light);

    CMwNodRef<GxLight> Light; // names this resource for as long as it is held here
};
