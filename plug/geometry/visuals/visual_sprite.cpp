/*
 * Packs each sprite into a single vertex and unpacks it again, and divides a texture into a grid
 * of numbered cells. SetSprite puts the size, the cell with the rotation, and the ratio into the
 * place of the vertex normal; GetSprite splits them again. Both constructors make a SpriteParam of
 * the visual's own. Later changes copy values into it and never replace the object, so its Owner
 * stays right until the destructor clears it.
 */
#include "plug/geometry/visuals/visual_sprite.h"

#include "core/archive.h"

MW_CLASS_TABLE(CPlugVisualSprite) = {
    .ClassId = 0x09010000,
    .Factory = MwNew<CPlugVisualSprite>,
    .Members = {
        FIELD(UseTextureAtlas),
        FIELD(SpriteIndexTC1),
        NODE(SpriteParam, CPlugSpriteParam, SET(CopySpriteParam)),
        NODE(BitmapAtlas, CPlugBitmap),
    },
    .Chunks = {
        {0x000, kSaved, [](Self& visual, CClassicArchive& archive) {
            u32 version = 0;
            if (!CheckChunkVersion(archive, &version)) return;
            archive.DoBool(&visual.UseTextureAtlas);
            archive.DoBool(&visual.SpriteIndexTC1);
            // Read in place and not as a node reference, so the object with its Owner stays the
            // same.
            visual.SpriteParam->Archive(archive);
            archive.DoNodRef(&visual.BitmapAtlas);
            // The numbers pass through SetAtlasGrid so that a 0 in a file becomes 1, because
            // GetAtlasGridCell divides by both.
            u32 columns = visual.m_Columns, rows = visual.m_Rows;
            archive.DoNat32(&columns);
            archive.DoNat32(&rows);
            visual.SetAtlasGrid(columns, rows);
            CFastBuffer<GmVec2> uvs = visual.SecondTexCoords;
            // AddSprite does not extend this list, so a list in use is brought to the number of
            // sprites before it is saved. Otherwise the check below would refuse the file.
            if (!uvs.empty()) uvs.resize(visual.GetOwnVertexCount());
            archive.DoArray(&uvs);
            if (!uvs.empty() && uvs.size() != visual.GetOwnVertexCount())
                archive.ThrowCorrupted("The numbers of texture coordinates and sprites differ");
            visual.SecondTexCoords = std::move(uvs);
        }},
    },
};

CPlugVisualSprite::CPlugVisualSprite() : SpriteParam(new CPlugSpriteParam) { SpriteParam->Owner = this; }
CPlugVisualSprite::CPlugVisualSprite(const CPlugVisualSprite& source)
    : CPlugVisual3D(source), SecondTexCoords(source.SecondTexCoords), BitmapAtlas(source.BitmapAtlas),
      SpriteParam(new CPlugSpriteParam), UseTextureAtlas(source.UseTextureAtlas), SpriteIndexTC1(source.SpriteIndexTC1),
      m_Columns(source.m_Columns), m_Rows(source.m_Rows)
{
    SpriteParam->CopyFrom(*source.SpriteParam);
    SpriteParam->Owner = this;
}

// Another reference can keep SpriteParam alive for longer than the visual.
CPlugVisualSprite::~CPlugVisualSprite() { SpriteParam->Owner = nullptr; }

void CPlugVisualSprite::CopySpriteParam(CPlugSpriteParam* param)
{
    if (param) SpriteParam->CopyFrom(*param);
}

void CPlugVisualSprite::TransformVertices(const GmIso4& place)
{
    // Only positions are transformed: a rotation would mix up the values packed into the normals.
    for (SPlugVisual3DVertex& vertex : m_Vertices) vertex.Pos.MultIso4(place);
    MarkChanged();
}

void CPlugVisualSprite::AddSprite(const SSprite& sprite)
{
    SetVertexCount(GetOwnVertexCount() + 1);
    SetSprite(GetOwnVertexCount() - 1, sprite);
}

// Stores the rotation as a fraction that is added to the number of the texture cell. The steps of this fraction are so
// large that cell numbers below 4096 stay exact.
void CPlugVisualSprite::SetSprite(u32 index, const SSprite& sprite)
{
    constexpr s32 kSteps = 4096;
    // The mask turns negative steps into positive ones: -pi/2 is -0.25 of a turn, so step -1024,
    // which becomes 3072, or 0.75 of a turn.
    const s32 step = s32(std::lround(std::remainder(sprite.Rotation / (2 * kPi), 1.f) * float(kSteps))) & (kSteps - 1);
    const float cell = float(sprite.CellIndex) + float(step) / float(kSteps);
    m_Vertices[index] = { sprite.Position, { sprite.Size, cell, sprite.XYRatio }, sprite.Color };
    MarkChanged();
}

CPlugVisualSprite::SSprite CPlugVisualSprite::GetSprite(u32 index) const
{
    const auto& [position, packed, color] = m_Vertices[index];
    // Rounding down also works for cell -1: with a fraction of 0.75 the packed value is -0.25,
    // which gives -1 and 0.75 again.
    const float cell = std::floor(packed.y);
    return { position, packed.x, color, (packed.y - cell) * 2 * kPi, packed.z, s32(cell) };
}

void CPlugVisualSprite::SetAtlasGrid(u32 columns, u32 rows)
{
    m_Columns = std::max(columns, 1u);
    m_Rows = std::max(rows, 1u);
}

GmRect CPlugVisualSprite::GetAtlasGridCell(u32 cellIndex) const
{
    const float width = 1 / float(m_Columns), height = 1 / float(m_Rows);
    // Cells run along the rows. With 4 columns and 2 rows, cell 6 begins at (0.5, 0.5), and cell 8
    // wraps around to cell 0.
    const float x = float(cellIndex % m_Columns) * width, y = float(cellIndex / m_Columns % m_Rows) * height;
    return { x, y, x + width, y + height };
}
