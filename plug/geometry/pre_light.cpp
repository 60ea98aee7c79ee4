/*
 * Stores the record of how an object lies in its baked-light texture, and computes the scale and
 * extent in it from the object's triangles. SetUp sums over all geometries, so one scale and one
 * rectangle serve the whole object. It does not touch the sprite block or the boxes.
 */
#include "plug/geometry/pre_light.h"

#include "core/archive.h"
#include "plug/geometry/visuals/visual.h"

#include <cfloat>

void SPlugPreLight::Archive(CClassicArchive& archive, std::optional<SPlugPreLight>* record)
{
    bool isPresent = record->has_value();
    archive.DoBool(&isPresent);
    // Reading starts from an empty record, so nothing from before survives if the archive holds
    // none.
    if (!archive.IsWriting) record->reset();
    if (!isPresent) return;

    if (!*record) record->emplace();
    SPlugPreLight& light = **record;
    archive.DoReal(&light.UnitsPerUv);
    for (SRect* rect : { &light.FirstUvRect, &light.SecondUvRect }) {
        rect->Min.Archive(archive);
        rect->Max.Archive(archive);
    }
    archive.DoNat32(&light.SpriteBlockWidth);
    archive.DoNat32(&light.SpriteBlockHeight);
    archive.DoArray(&light.BoxesLitAsSprites);
}

bool SPlugPreLight::SetUp(std::span<const SGeom> geoms, CFastString* error)
{
    double area = 0, uvArea = 0;
    GmVec2 min = { FLT_MAX, FLT_MAX }, max = { -FLT_MAX, -FLT_MAX };
    for (const SGeom& geom : geoms) {
        const auto positions = geom.Visual->FindVertexData<GmVec3>(EPlugVertexUsage::Position);
        const auto uvs = geom.Visual->FindVertexData<GmVec2>(TexCoordUsage(geom.UvLayer));
        if (!positions || !uvs) {
            *error += "No texture coordinates for the baked light.\r\n";
            return false;
        }
        std::vector<u16> room;
        const std::span<const u16> indices = geom.Visual->GetTriangles(room);
        for (size_t i = 0; i + 3 <= indices.size(); i += 3) {
            GmVec3 corners[3];
            GmVec2 uv[3];
            for (u32 k = 0; k < 3; ++k) {
                corners[k] = GmVec3(positions[indices[i + k]]).MultIso4(geom.Location);
                uv[k] = uvs[indices[i + k]];
                min = { std::min(min.x, uv[k].x), std::min(min.y, uv[k].y) };
                max = { std::max(max.x, uv[k].x), std::max(max.y, uv[k].y) };
            }
            // This is twice the area of the triangle. The sum for the texture is doubled as well,
            // so the factor cancels out in the ratio.
            area += Length(Cross(corners[1] - corners[0], corners[2] - corners[0]));
            const GmVec2 a = uv[1] - uv[0], b = uv[2] - uv[0];
            // The sign depends on the winding, so without fabs mirrored triangles would cancel out
            // others.
            uvArea += std::fabs(a.x * b.y - a.y * b.x);
        }
    }
    // The root turns a ratio of areas into one of lengths: 50 square metres on an area of 0.5 give
    // sqrt(100) = 10 metres per unit. If the texture area is 0, the result is infinite or not a
    // number, and the test below returns false.
    UnitsPerUv = float(std::sqrt(area / uvArea));
    FirstUvRect = SecondUvRect = { min, max };
    if (uvArea > 0 && std::isfinite(UnitsPerUv)) return true;
    *error += "The texture coordinates for the baked light cover no area.\r\n";
    return false;
}
