#pragma once

#include "core/gm/gm.h"
#include "core/id.h"
#include "core/nod_link.h"

class CPlugBitmap;
class CPlugVisualIndexedLines;
class CPlugVisualIndexedTriangles;
class CSceneHelperDrawer;

// Pictures and lines in a scene, drawn over whatever stands before them. Pictures far away fade.
class CHud3dShapes {
public:
    explicit CHud3dShapes(CScene3d& scene);
    ~CHud3dShapes();

    struct SSprite { // a picture that always faces the camera
        GmVec3 Position;
        float Size = 1;
        CMwId Picture = {}; // a sprite in the atlas of the bitmap; if there is no sprite of this name, the whole bitmap
        bool IsEnabled = true;
    };
    struct SSegment { // a picture that is drawn along a line
        GmVec3 From, To;
        float Width = 1;
        CMwId Picture = {};
        bool IsEnabled = true;
    };
    struct SPolyline {
        std::vector<GmVec3> Points;
        bool IsEnabled = true;
    };
    std::vector<SSprite> Sprites;
    std::vector<SSegment> Segments;
    std::vector<SPolyline> Polylines;

    void SetPictures(CPlugBitmap* bitmap); // null: plain white
    void Update(const GmIso4& camera, float greatestDistance);

    void AddQuads(CPlugVisualIndexedTriangles& quads, const GmIso4& camera, float greatestDistance) const;

private:
    struct SQuad;
    class CLayer;
    void AddQuad(CPlugVisualIndexedTriangles& quads, const SQuad& quad, CMwId picture) const;

    const CMwNodLink<CScene3d> m_Scene;
    CMwNodRef<CPlugBitmap> m_Pictures;
    // m_Quads and m_Lines are null until there is something to draw.
    std::unique_ptr<CLayer> m_Quads;
    std::unique_ptr<CSceneHelperDrawer> m_Lines;
};
