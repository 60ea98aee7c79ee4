#pragma once

#include "core/gm/gm_2d.h"
#include "hms/dyna_visual.h"
#include "plug/shading/gpu/constants.h"

#include <optional>
#include <vector>

// The kinds of CHmsSolidVisCst. All but Static have the numbers of CPlugSolid2Model::EKind.
enum class EHmsVisKind : u32 { Static = 1, Dynamic, SkCar, BoBody };

// A solid may have two sets of texture coordinates for baked light: First for the colours of the light map, Second for
// light that is stored as spherical harmonics.
enum class EHmsLightMapSet : u8 { First, Second };

// The shader constants that one instance of a solid has for itself.
class CHmsSolidVisCst {
public:
    virtual ~CHmsSolidVisCst() = default;
    virtual bool IsKind(EHmsVisKind kind) const = 0;

    std::span<GmVec4> GetOrAddConstant(EGpuConstant id);         // a new constant is all zeros
    std::span<const GmVec4> FindConstant(EGpuConstant id) const; // empty if there is no such constant

    // The transform from the solid's own light-map coordinates to those of the atlas.
    std::optional<GmScaleOffset2> GetLightMapTransform(EHmsLightMapSet set = EHmsLightMapSet::First) const;
    void SetLightMapTransform(const GmScaleOffset2& transform, EHmsLightMapSet set = EHmsLightMapSet::First);
    // The place of the solid's sprites in the atlas of all sprites.
    std::optional<GmScaleOffset2> GetAllocTransform() const;
    void SetAllocTransform(const GmScaleOffset2& spriteTransform);

private:
    struct SConstant {
        EGpuConstant Id;
        std::vector<GmVec4> Values;
    };
    std::vector<SConstant> m_Constants; // in the order of their first use
};

// A size in texels.
struct SHmsAtlasSize {
    u32 Width = 0, Height = 0;
    bool operator==(const SHmsAtlasSize&) const = default;
};
struct SHmsAtlasRect {
    s32 x = -1, y = -1;
    u32 Width = 0, Height = 0;
    bool operator==(const SHmsAtlasRect&) const = default;
};

// How a bitmap of the kind SurfaceMapped lies on the flat surface of the solid for which a renderer draws it.
struct SHmsSurfaceMapping {
    GmIso4 UvToVisual;    // from texture coordinates, and the height above the surface, to the space of the visual
    GmIso4 VisualToSolid; // the place of the visual in the solid
    GmScaleOffset2 Window = {};
};

// The shader constants of a corpus, and the place of its light in the atlas.
class CHmsSolidVisCst_Static : public CHmsSolidVisCst {
public:
    bool IsKind(EHmsVisKind kind) const override { return kind == EHmsVisKind::Static; }

    // Maps `solidUvRect`, which is in the solid's own light-map coordinates, onto `LightMapRect`.
    void SetLightMapTransformFromRect(SHmsAtlasSize atlas, const GmRect& solidUvRect,
                                      EHmsLightMapSet set = EHmsLightMapSet::First);
    void SetSceneValue(float value) { SceneValue = value; }

    SHmsAtlasRect LightMapRect;
    float SceneValue = -1; // a value for shaders, such as the hue of an object that players can capture
    u32 SplitIndex = 0;    // a number that shaders can read for each object of a merged mesh; only the low byte counts
    std::optional<SHmsSurfaceMapping> SurfaceMapping;
};

// The shader constants of an instance of a moving model.
class CHmsSolidVisCst_Dynamic : public CHmsSolidVisCst {
public:
    bool IsKind(EHmsVisKind kind) const override { return kind == EHmsVisKind::Dynamic; }

    void SetFactor(bool isDimmed, float brightness);
    float GetBrightness() const { return m_Brightness; }

    SHmsDynaVisual Visual;

private:
    float m_Brightness = 1; // 1: not dimmed
};

class CHmsSolidVisCst_SkCar : public CHmsSolidVisCst_Dynamic {
public:
    bool IsKind(EHmsVisKind kind) const override { return kind == EHmsVisKind::Dynamic || kind == EHmsVisKind::SkCar; }

    float Dirt = 0;
    float LightFront = 0, LightRear = 0, LightSelfIllum = 0; // how bright the car's lamps look
    GmVec2 ParticleLighting{ -1, -1 }; // the light where the car stands; -1 unless a renderer sets it
    GmIso4 PrevLocation; // for motion blur; becomes the car's location when the car jumps to another place
};

class CHmsSolidVisCst_BoBody : public CHmsSolidVisCst_Dynamic {
public:
    bool IsKind(EHmsVisKind kind) const override { return kind == EHmsVisKind::Dynamic || kind == EHmsVisKind::BoBody; }

    struct SLook {
        float EnergyScale = 1;
        bool ShowsTeamColors = false;
        std::array<GmColor, 2> OwnTeamColors;
        float TeamGlow = 0;                    // how strongly the first team colour shows on the whole body
        float EliminatedTeleportIntensity = 0; // the effect with which an eliminated body vanishes, from 0 to 1
        GmColor EliminatedHighlightColor = {};
    } Look;
};
