#include "plug/model/mesh/visuals.h"

#include "core/log.h"
#include "plug/geometry/visuals/visual_lines.h"
#include "plug/geometry/visuals/visual_sprite.h"
#include "plug/model/model_mesh.h"

#include <bit>

static CMwNodRef<CPlugVisual3D> BuildSprites(const CPlugModelMesh& mesh)
{
    const SPlugModelMeshSpriteFormat& format = mesh.SpriteFormat;
    const auto& flags = format.Flags;
    if (flags.SpriteIsTextureSubId) Log("Can't find texture atlas in given Material.Kvz");
    const CMwNodRef<CPlugVisualSprite> visual = new CPlugVisualSprite;
    CPlugSpriteParam& param = visual->GetSpriteParam();
    param.SetFlags(std::bit_cast<CPlugSpriteParam::SFlags>(u32(flags.SpriteParams)));
    param.GlobalDirection = format.GlobalDirection;
    param.PivotPoint = format.PivotPoint;
    visual->SetAtlasGrid(format.TextureAtlasColumns, format.TextureAtlasRows);
    visual->SetIsGeometryStatic(true);
    visual->SetVertexCount(u32(mesh.SpriteVertexIndices.size()));
    for (u32 i = 0; i < visual->GetRecordCount(); ++i) {
        CPlugVisualSprite::SSprite sprite{ .Position = mesh.Positions[mesh.SpriteVertexIndices[i]] };
        if (flags.SpriteIsDiameter) sprite.Size = mesh.SpriteDiameters[i];
        if (flags.SpriteIsColor) sprite.Color = mesh.SpriteColors[i];
        if (flags.SpriteIsRotAngle) sprite.Rotation = mesh.SpriteRotAngles[i];
        if (flags.SpriteIsXYRatio) sprite.XYRatio = mesh.SpriteXYRatios[i];
        if (flags.SpriteIsTextureAtlas) sprite.TextureIndex = s32(mesh.SpriteTextureAtlases[i]);
        visual->SetSprite(i, sprite);
    }
    return visual.Get();
}

static CMwNodRef<CPlugVisual3D> BuildLines(const CPlugModelMesh& mesh)
{
    const CMwNodRef<CPlugVisualLines> visual = new CPlugVisualLines;
    for (u32 i = 0; i < mesh.Lines.size(); ++i) {
        const auto& [vertex0, vertex1] = mesh.Lines[i];
        visual->AddVertexPair({ mesh.Positions[vertex0], { 1, 1, 1 }, mesh.LineColors[i].Color0 },
                              { mesh.Positions[vertex1], { 1, 1, 1 }, mesh.LineColors[i].Color1 });
    }
    return visual.Get();
}

CVisualList BuildVisualsFromMesh(const CPlugModelMesh& mesh, const SPlugModelConvertParams& params)
{
    if (mesh.GetPolyCount()) return BuildTriangleVisuals(mesh, params);
    if (!mesh.SpriteVertexIndices.empty()) return { BuildSprites(mesh) };
    if (!mesh.Lines.empty()) return { BuildLines(mesh) };
    return {};
}
