/*
 * Draws sprites and segments as quads, and polylines as plain lines, directly in the 3D scene.
 * Update rebuilds this geometry in each frame, because the quads turn with the camera and fade
 * with distance. The objects that hold it are made only when there is something to draw, and are
 * then kept. Changing the pictures drops the quad layer, and the next Update that needs one builds
 * it with the new bitmap.
 */
#include "game/hud/hud3d_shapes.h"

#include "game/hud/hud3d_marker.h"
#include "plug/file/bitmap.h"
#include "plug/file/bitmap_atlas.h"
#include "plug/geometry/tree.h"
#include "plug/geometry/visuals/visual_indexed_lines.h"
#include "plug/geometry/visuals/visual_indexed_triangles.h"
#include "plug/shading/shader_apply.h"
#include "scene/helpers/helper_drawer.h"
#include "scene/scene3d.h"

#include <ranges>

// The object in the scene that draws all sprites and segments.
class CHud3dShapes::CLayer {
public:
    CLayer(CScene3d& scene, CPlugBitmap* pictures)
    {
        constexpr u32 kBeforeAll = 31;
        const CMwNodRef<CPlugShaderApply> shader = new CPlugShaderApply;
        // Without pictures the quads show just their vertex colour, which also carries the opacity
        // of each quad.
        if (pictures) shader->AddBitmapApply(pictures, CPlugBitmapApply::Modulate, 0)->Name = CMwId("Diffuse");
        shader->SetVertexColor(CPlugShaderGeneric::CopyVertex);
        shader->SetBlend(kBlendAlpha);
        shader->RenderFlags.BiasZ = kBeforeAll;
        Quads->SetIsGeometryStatic(false);
        Quads->SetIsIndexationStatic(false);
        // AddQuad writes picture coordinates into this layer. Without it, FindVertexData would
        // have none to return.
        Quads->AddTexCoordLayer();
        const CMwNodRef<CPlugTree> tree = new CPlugTree;
        tree->Flags.TestBBoxVisibility = tree->Flags.IsShadowCaster = false;
        tree->SetVisualAndShading(*Quads, *shader);
        m_Mobil->IsSavedWithScene = false;
        m_Mobil->SetTree(tree.Get());
        scene.AddObject(*m_Mobil);
    }
    CLayer(const CLayer&) = delete;
    ~CLayer() { m_Mobil->RemoveFromScene(); }

    void Clear()
    {
        // Indices must go together with the vertices, or they would refer to vertices that no
        // longer exist.
        Quads->SetVertexCount(0);
        Quads->GetIndices().clear();
    }
    void Show() { m_Mobil->SetIsVisible(Quads->GetOwnVertexCount() > 0); }

    const CMwNodRef<CPlugVisualIndexedTriangles> Quads = new CPlugVisualIndexedTriangles;

private:
    const CMwNodRef<CSceneMobil> m_Mobil = new CSceneMobil;
};

CHud3dShapes::CHud3dShapes(CScene3d& scene) : m_Scene(&scene) {}
CHud3dShapes::~CHud3dShapes() = default;

void CHud3dShapes::SetPictures(CPlugBitmap* bitmap)
{
    m_Pictures = bitmap;
    // The layer's shader was built with the old bitmap, so the layer is thrown away instead of
    // changed.
    m_Quads = nullptr;
}

void CHud3dShapes::Update(const GmIso4& camera, float greatestDistance)
{
    // The scene is held by a link, and once that is empty there is nothing to draw into.
    if (!m_Scene) return;
    if (!m_Quads && !(Sprites.empty() && Segments.empty()))
        m_Quads = std::make_unique<CLayer>(*m_Scene, m_Pictures.Get());
    // An existing layer is also cleared and hidden when both lists have become empty, so the last
    // quads do not linger.
    if (m_Quads) {
        m_Quads->Clear();
        AddQuads(*m_Quads->Quads, camera, greatestDistance);
        m_Quads->Show();
    }
    if (!m_Lines && !Polylines.empty()) m_Lines = std::make_unique<CSceneHelperDrawer>(*m_Scene);
    if (!m_Lines) return;
    // Taken and flushed even if there are no polylines left. A polyline of three points gives two
    // lines, and one with fewer than two points gives none.
    CPlugVisualIndexedLines& lines = *m_Lines->TakeDrawSet().Lines0;
    for (const SPolyline& line : Polylines)
        for (size_t i = 1; line.IsEnabled && i < line.Points.size(); ++i)
            lines.AddLine(line.Points[i - 1], line.Points[i], { 1, 1, 1, 1 });
    m_Lines->Flush();
}

struct CHud3dShapes::SQuad {
    // `HalfWidth` leads from the centre to the edge that shows the left side of the picture.
    GmVec3 Center, HalfWidth, HalfHeight;
    float Opacity;
};

void CHud3dShapes::AddQuads(CPlugVisualIndexedTriangles& quads, const GmIso4& camera, float greatestDistance) const
{
    const auto fade = [&](const GmVec3& center) {
        return Hud3dDistanceFade(Length(center - camera.Transl), greatestDistance);
    };
    // Sprites are added from last to first, so the first one in the list is drawn after the
    // others.
    for (const SSprite& sprite : Sprites | std::views::reverse) {
        // Built from the camera's axes, a sprite faces the camera however it turns.
        const GmVec3 width = camera.GetAxisX() * (sprite.Size / 2), height = camera.GetAxisY() * (sprite.Size / 2);
        if (sprite.IsEnabled) AddQuad(quads, { sprite.Position, width, height, fade(sprite.Position) }, sprite.Picture);
    }
    for (const SSegment& segment : Segments) {
        const GmVec3 center = (segment.From + segment.To) * 0.5f;
        // A segment runs along its real direction in the scene, and only its thickness follows the
        // camera's up axis. The half width points to `To`, so that end shows the left side of the
        // picture.
        const GmVec3 width = (segment.To - segment.From) * 0.5f, height = camera.GetAxisY() * (segment.Width / 2);
        if (segment.IsEnabled) AddQuad(quads, { center, width, height, fade(center) }, segment.Picture);
    }
}

void CHud3dShapes::AddQuad(CPlugVisualIndexedTriangles& quads, const SQuad& quad, CMwId picture) const
{
    const auto& [center, width, height, opacity] = quad;
    if (opacity == 0) return;
    // Remembers where the new vertices begin, both to find them for the picture coordinates and to
    // notice that none were added.
    const u32 first = quads.GetOwnVertexCount();
    quads.AddQuad(
        { center + width - height, center - width - height, center - width + height, center + width + height },
        { 1, 1, 1, opacity });
    const auto uvs = quads.FindVertexData<GmVec2>(EPlugVertexUsage::TexCoord0);
    if (!uvs || quads.GetOwnVertexCount() == first) return; // if the visual is full, AddQuad has added nothing
    // The whole bitmap is used if there is no atlas, or if the atlas has no sprite of that name.
    GmRect part = { 0, 0, 1, 1 };
    const CPlugBitmapAtlas* const atlas = m_Pictures && m_Pictures->Image ? m_Pictures->Atlas.Get() : nullptr;
    if (const s32 sprite = atlas ? atlas->FindSpriteIndex(picture) : -1; sprite >= 0) {
        const SPlugImgLayout& image = m_Pictures->Image->Layout();
        part = CPlugBitmapAtlas::GetSpriteUVRect(atlas->Sprites[size_t(sprite)],
                                                 { float(image.Width), float(image.Height) });
    }
    // The corners must keep the order of the vertices given to AddQuad above: lower left, lower
    // right, upper right, upper left. YMin therefore belongs to the lower edge.
    const GmVec2 corners[] = {
        { part.XMin, part.YMin }, { part.XMax, part.YMin }, { part.XMax, part.YMax }, { part.XMin, part.YMax }
    };
    for (u32 i = 0; i < std::size(corners); ++i) uvs[first + i] = corners[i];
}
