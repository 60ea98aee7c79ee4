/*
 * Marks each sound in the scene with a small sphere and a cone that points where the sound is
 * directed. Draw goes through the sound sources, and DrawSound places the sound and its parts
 * relative to their source. Blue means that the source is busy, and a fainter red that it is not.
 */
#include "plug/geometry/visuals/visual_indexed_triangles.h"
#include "plug/sound/sound.h"
#include "scene/helpers/scene_helpers.h"
#include "scene/pocs/sound_manager.h"
#include "scene/pocs/sound_source.h"
#include "scene/scene.h"

#include <cmath>

namespace {

// Shows where sounds are, and in which direction they are loud.
class CSceneHelperMgrSound : public CSceneHelperMgr {
public:
    bool CanShow(const CScene& scene) const override { return scene.GetManager<CSceneSoundManager>(); }
    void Draw(CScene& scene, const SSceneHelperDrawSet& overlay, const SSceneHelperDrawSet& inScene) override;
};
const SSceneHelperMaker Maker("CSceneHelperMgrSound", MwNew<CSceneHelperMgrSound>);

// Adds a cone along the z axis of `location`, with its tip there.
void AddCone(CPlugVisualIndexedTriangles& triangles, const GmIso4& location, float length, float halfAngle,
             const GmVec4& color)
{
    constexpr u32 kSides = 6;
    std::vector<SPlugVisual3DVertex> vertices = { { location.Transl, -location.GetAxisZ(), color } };
    std::vector<u16> indices;
    for (u16 i = 0; i < kSides; ++i) {
        const float angle = 2 * kPi * float(i) / kSides, out = std::sin(halfAngle);
        // The direction has length 1, so the rim lies at `length` from the tip along the slanted
        // side, not along the axis.
        const GmVec3 direction = { out * std::cos(angle), out * std::sin(angle), std::cos(halfAngle) };
        vertices.push_back({ (direction * length).MultIso4(location), GmVec3(direction).MultMat3(location), color });
        // Index 0 is the tip and 1 to 6 are the rim. The remainder closes the ring: for i = 5 the
        // next point is 1. The wide end stays open.
        indices.insert(indices.end(), { 0, u16((i + 1) % kSides + 1), u16(i + 1) });
    }
    triangles.AddMesh(vertices, indices);
}

void DrawSound(const CPlugSound& sound, const CSceneSoundSource& source, CPlugVisualIndexedTriangles& triangles)
{
    const bool isBusy = source.IsBusy();
    const GmVec4 marker = isBusy ? GmVec4{ 0, 0, 0.9f, 0.85f } : GmVec4{ 0.9f, 0, 0, 0.5f },
                 cone = isBusy ? GmVec4{ 0.1f, 0.2f, 0.8f, 0.15f } : GmVec4{ 0.8f, 0.2f, 0.1f, 0.05f };
    const GmIso4& place = source.GetHmsSource().Location;
    // The position is moved and turned with the source, but the direction is only turned.
    const GmVec3 position = GmVec3(sound.RelativePos).MultIso4(place),
                 direction = GmVec3(sound.RelativeDir).MultMat3(place);
    const GmIso4 location = GmIso4().SetLookAt(position, position + direction);
    triangles.AddSphere({ .Radius = 0.1f, .Color = marker, .Location = location, .Segments = 4 });
    // InsideConeAngle is the full angle in degrees. Dividing by 360 rather than 180 also halves
    // it: 90 becomes a quarter of pi.
    AddCone(triangles, location, sound.RefDistance, float(sound.InsideConeAngle) * kPi / 360, cone);
}

void CSceneHelperMgrSound::Draw(CScene& scene, const SSceneHelperDrawSet&, const SSceneHelperDrawSet& inScene)
{
    for (const CMwNodRef<CSceneSoundSource>& source : scene.Sounds) {
        const CPlugSound* const sound = source->GetSound();
        if (!sound) continue;
        DrawSound(*sound, *source, *inScene.Triangles0);
        // Parts are drawn at their own relative places, but with the colour of the shared source.
        for (const CMwNodRef<CPlugSound>& part : sound->SubSources)
            if (part) DrawSound(*part, *source, *inScene.Triangles0);
    }
}

} // namespace
