/*
 * Turns a mesh into visuals of a single kind. Polygons are passed on to BuildTriangleVisuals,
 * while sprites and lines are converted here by copying the mesh's arrays entry by entry. Sprites
 * may also need a bitmap from the mesh's first material, which supplies drawing parameters and an
 * atlas in which cells are found by name. Problems with the atlas are logged and do not stop the
 * conversion.
 */
#include "plug/model/mesh/visuals.h"

#include "core/log.h"
#include "platform/files.h"
#include "plug/file/bitmap.h"
#include "plug/file/bitmap_atlas.h"
#include "plug/geometry/visuals/visual_lines.h"
#include "plug/geometry/visuals/visual_sprite.h"
#include "plug/model/model_mesh.h"
#include "plug/shading/material.h"
#include "plug/shading/material_custom.h"
#include "system/archive_nod.h"

#include <bit>

// Searches the bitmaps of the mesh's first material. Returns the first one with an atlas of sprites, or the last one if
// none has an atlas.
static CMwNodRef<CPlugBitmap> FindSpriteBitmap(const CPlugModelMesh& mesh)
{
    CPlugMaterial* const material = mesh.Materials.empty() ? nullptr : mesh.Materials[0].Material.Get();
    const CPlugMaterialCustom* const custom = material ? material->GetCustom() : nullptr;
    CMwNodRef<CPlugBitmap> bitmap;
    if (!custom) return bitmap;
    for (const CPlugMaterialCustom::SBitmap& slot : custom->Bitmaps) {
        const auto loaded = slot.Fid ? LoadNodRefFromFid<CPlugBitmap>(*slot.Fid) : nullptr;
        // Slots without a file, or whose file does not load, leave the earlier find in place. A
        // bitmap without an atlas is still of use to BuildSprites, which can take its SpriteParam.
        if (loaded) bitmap = loaded;
        if (loaded && loaded->Atlas) break;
    }
    return bitmap;
}

static CMwNodRef<CPlugVisual3D> BuildSprites(const CPlugModelMesh& mesh)
{
    const SPlugModelMeshSpriteFormat& format = mesh.SpriteFormat;
    const auto& flags = format.Flags;
    const CMwNodRef<CPlugBitmap> bitmap = flags.SpriteIsTextureSubId ? FindSpriteBitmap(mesh) : nullptr;
    const CPlugBitmapAtlas* const atlas = bitmap ? bitmap->Atlas.Get() : nullptr;
    if (flags.SpriteIsTextureSubId && !atlas) Log("Can't find texture atlas in given Material.Kvz");
    const CMwNodRef<CPlugVisualSprite> visual = new CPlugVisualSprite;
    CPlugSpriteParam& param = visual->GetSpriteParam();
    // Parameters stored with the bitmap take precedence over the mesh's own format, which is then
    // ignored for the flags, direction and pivot.
    if (bitmap && bitmap->SpriteParam)
        param.CopyFrom(*bitmap->SpriteParam);
    else {
        param.SetFlags(std::bit_cast<CPlugSpriteParam::SFlags>(u32(flags.SpriteDrawFlags)));
        param.GlobalDirection = format.GlobalDirection;
        param.PivotPoint = format.PivotPoint;
    }
    if (atlas)
        visual->BitmapAtlas = bitmap;
    else
        visual->SetAtlasGrid(format.TextureAtlasColumns, format.TextureAtlasRows);
    visual->SetIsGeometryStatic(true);
    visual->SetVertexCount(u32(mesh.SpriteVertexIndices.size()));
    for (u32 i = 0; i < visual->GetOwnVertexCount(); ++i) {
        // The position is looked up through the sprite's vertex index, but the other arrays have
        // one entry per sprite. They are read just if their flag is set, so the arrays of unset
        // flags may be empty.
        CPlugVisualSprite::SSprite sprite{ .Position = mesh.Positions[mesh.SpriteVertexIndices[i]] };
        if (flags.SpriteIsDiameter) sprite.Size = mesh.SpriteDiameters[i];
        if (flags.SpriteIsColor) sprite.Color = mesh.SpriteColors[i];
        if (flags.SpriteIsRotAngle) sprite.Rotation = mesh.SpriteRotAngles[i];
        if (flags.SpriteIsXYRatio) sprite.XYRatio = mesh.SpriteXYRatios[i];
        if (flags.SpriteIsTextureAtlas) sprite.CellIndex = s32(mesh.SpriteTextureAtlases[i]);
        // Runs after the numbered cell was set, so a name wins over a number. An unknown name
        // leaves a negative CellIndex in the sprite, which is still added.
        if (atlas) {
            const CMwId name = mesh.SpriteTextureSubIds[i];
            sprite.CellIndex = atlas->FindSpriteIndex(name);
            if (sprite.CellIndex < 0)
                Log("Can't find texture sub. name \"" + name.GetText() + "\" in atlas of texture \"" +
                    HostPath(bitmap->Fid->GetMaster().GetFullFileName()) + '"');
        }
        visual->SetSprite(i, sprite);
    }
    return visual.Get();
}

static CMwNodRef<CPlugVisual3D> BuildLines(const CPlugModelMesh& mesh)
{
    const CMwNodRef<CPlugVisualLines> visual = new CPlugVisualLines;
    // Lines do not share vertices, since a position may have another colour in the next line:
    // three lines make six vertices. LineColors needs an entry for each line.
    for (u32 i = 0; i < mesh.Lines.size(); ++i) {
        const auto& [vertex0, vertex1] = mesh.Lines[i];
        visual->AddVertexPair({ mesh.Positions[vertex0], { 1, 1, 1 }, mesh.LineColors[i].Color0 },
                              { mesh.Positions[vertex1], { 1, 1, 1 }, mesh.LineColors[i].Color1 });
    }
    return visual.Get();
}

CVisualList BuildVisualsOfOneKind(const CPlugModelMesh& mesh, const SPlugModelConvertParams& params)
{
    // The parameters affect polygons alone; sprites and lines are built without them.
    if (mesh.GetPolyCount()) return BuildTriangleVisuals(mesh, params);
    if (!mesh.SpriteVertexIndices.empty()) return { BuildSprites(mesh) };
    if (!mesh.Lines.empty()) return { BuildLines(mesh) };
    return {};
}
