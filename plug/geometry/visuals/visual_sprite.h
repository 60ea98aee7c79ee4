#pragma once

#include "plug/geometry/visuals/visual_3d.h"
#include "plug/shading/sprite_param.h"

// Pictures, one vertex for each. SpriteParam tells how they turn towards the viewer. The normal of a vertex is no
// direction here: it holds the size, the number of the texture cell together with the rotation, and the ratio of width
// to height.
class CPlugVisualSprite : public CPlugVisual3D {
    MW_CLASS(CPlugVisualSprite, CPlugVisual3D)

    struct SSprite {
        GmVec3 Position;
        float Size = 1;
        GmVec4 Color{ 1, 1, 1, 1 };
        float Rotation = 0; // in radians
        float XYRatio = 1;
        s32 CellIndex = 0; // the number of the cell in the texture, or -1 for none
    };

    CPlugVisualSprite();
    CPlugVisualSprite(const CPlugVisualSprite& source);
    ~CPlugVisualSprite() override;

    u32 GetPrimitiveKind() const override { return 7; }
    CPlugVisualSprite* NewInstance() const override { return new CPlugVisualSprite(*this); }
    void Inverse() override {}
    void TransformVertices(const GmIso4& place) override;
    void TransformByLocation(const GmIso4& matrix) override { TransformVertices(matrix); }
    bool IsPackable() const override { return true; }

    void AddSprite(const SSprite& sprite);
    void SetSprite(u32 index, const SSprite& sprite);
    SSprite GetSprite(u32 index) const;

    void SetAtlasGrid(u32 columns, u32 rows); // divides the texture into cells of equal size
    GmRect GetAtlasGridCell(u32 cellIndex) const;

    CPlugSpriteParam& GetSpriteParam() const { return *SpriteParam; }

    CFastBuffer<GmVec2> SecondTexCoords; // empty, or one for each sprite
    CMwNodRef<CPlugBitmap> BitmapAtlas;  // if set, its atlas has the cells that are shown

private:
    void CopySpriteParam(CPlugSpriteParam* param);

    CMwNodRef<CPlugSpriteParam> SpriteParam;
    // For renderers: files and tools set these two flags, and no code here uses them.
    bool UseTextureAtlas = false;
    bool SpriteIndexTC1 = false;
    u32 m_Columns = 1, m_Rows = 1;
};
