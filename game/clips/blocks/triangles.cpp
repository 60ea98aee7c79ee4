/*
 * Draws a shape of coloured triangles whose vertices move between keys. OnInstall builds a mesh, a
 * shader and an object in the scene, hidden until the block is switched on; Apply refills the mesh
 * from the block's lists, and OnUninstall takes the object out again. The subclasses choose the
 * scene and finish the shader. Keys, colours and triangles depend on each other: each key needs
 * one position for each colour, and triangles refer to vertices by index.
 */
#include "game/clips/blocks/triangles.h"

#include "core/chunk_rows.h"
#include "game/clips/block_context.h"
#include "plug/geometry/tree.h"
#include "plug/geometry/visuals/visual_indexed_triangles.h"
#include "plug/shading/material.h"
#include "plug/shading/shader_apply.h"
#include "scene/objects/mobil.h"
#include "scene/scene2d.h"
#include "scene/scene3d.h"

#include <algorithm>
#include <ranges>

// clang-format off
MW_CLASS_TABLE(CGameCtnMediaBlockTriangles) = {
    .ClassId = 0x03029000,
    .Members = {
        NODE(Mobil, CSceneMobil, .Access = kRead),
    },
    .Chunks = {
        {0x000, kReadOnly, RUNS(it.ArchiveShape(archive))},
        {0x001, kSaved, RUNS(
            it.ArchiveShape(archive);
            DoFields(archive, it.EditPlaneEnabled, it.EditPlaneNormal, it.EditPlaneOrigin))},
    },
};
// The two concrete classes add only a factory. The base class has none because it is abstract, and
// it holds the chunks with the shape.
MW_CLASS_TABLE(CGameCtnMediaBlockTriangles2D) = {
    .ClassId = 0x0304B000,
    .Factory = MwNew<CGameCtnMediaBlockTriangles2D>,
};
MW_CLASS_TABLE(CGameCtnMediaBlockTriangles3D) = {
    .ClassId = 0x0304C000,
    .Factory = MwNew<CGameCtnMediaBlockTriangles3D>,
};
// clang-format on

static GmVec3 Blend(const GmVec3& a, const GmVec3& b, float t) { return a + (b - a) * t; }

void SMediaShapeKey::SetInterpolated(const SMediaShapeKey& a, const SMediaShapeKey& b, float t)
{
    // The size comes from a, so b must have at least as many positions.
    Positions.resize(a.Positions.size());
    for (size_t i = 0; i < Positions.size(); ++i) Positions[i] = Blend(a.Positions[i], b.Positions[i], t);
}

void CGameCtnMediaBlockTriangles::ArchiveShape(CClassicArchive& archive)
{
    // The times are stored as an array of their own, ahead of the positions, so they are gathered
    // here for saving and handed back to the keys after reading.
    CFastBuffer<float> times;
    for (const SMediaShapeKey& key : Keys.Keys) times.push_back(key.Time);
    u32 keyCount = GetKeyCount(), vertexCount = u32(VertexColors.size());
    archive.DoArray(&times);
    DoFields(archive, keyCount, vertexCount);
    if (!archive.IsWriting) {
        if (keyCount != times.size()) archive.ThrowCorrupted("The numbers of keys and times differ");
        // Multiplied in 64 bits, because a product such as 65536 * 65536 would wrap to 0 in 32
        // bits and pass the check.
        archive.CheckBytesLeft(u64(keyCount) * vertexCount * sizeof(GmVec3));
        Keys.Keys.assign(keyCount, {});
        for (u32 i = 0; i < keyCount; ++i) Keys.Keys[i].Time = times[i];
        CheckTimesAreFinite(archive);
    }
    for (SMediaShapeKey& key : Keys.Keys)
        for (u32 i = 0; i < vertexCount; ++i) {
            // Adds the positions one by one. If a damaged file claims to have too many, its end comes before they take
            // much memory.
            if (i == key.Positions.size()) key.Positions.emplace_back();
            DoFields(archive, key.Positions[i]);
        }
    archive.DoArray(&VertexColors);
    archive.DoArray(&Triangles);
    if (VertexColors.size() != vertexCount) archive.ThrowCorrupted("The numbers of vertices and colours differ");
    // Indices count from 0: with 4 vertices, 3 is the highest one allowed. Comparing the largest
    // corner covers all three.
    const auto isBeyond = [vertexCount](const GmNat3& t) { return std::max({ t.x, t.y, t.z }) >= vertexCount; };
    if (std::ranges::any_of(Triangles, isBeyond))
        archive.ThrowCorrupted("A triangle refers to a vertex that does not exist");
}

void CGameCtnMediaBlockTriangles::OnCreate()
{
    // One position for each existing colour, so that both keys match the colours from the start.
    const std::vector<GmVec3> positions(VertexColors.size());
    Keys.Keys = { { 0, positions }, { 1, positions } };
}

s32 CGameCtnMediaBlockTriangles::InsertKeyAt(float time)
{
    // without keys, none can be added, because a new key gets its positions from the keys beside it
    return GetKeyCount() > 0 ? CGameCtnMediaBlockKeyed::InsertKeyAt(time) : -1;
}

void CGameCtnMediaBlockTriangles::OnInstall()
{
    // FindScene uses the context without a test, so it may only be called when there is one.
    CScene* const scene = GetContext() ? FindScene() : nullptr;
    if (!scene) return;
    m_Visual = new CPlugVisualIndexedTriangles;
    // Apply rewrites both vertices and indices, so neither may be treated as fixed.
    m_Visual->SetIsGeometryStatic(false);
    m_Visual->SetIsIndexationStatic(false);
    const CMwNodRef<CPlugShaderApply> shader = new CPlugShaderApply;
    shader->SetVertexColor(CPlugShaderGeneric::CopyVertex);
    shader->RenderFlags.IsDoubleSided = true;
    // The subclass makes its settings before MarkChanged, so that this one call covers them too.
    SetUpShader(*shader);
    shader->MarkChanged();
    const CMwNodRef<CPlugTree> tree = new CPlugTree;
    tree->SetVisualAndShading(*m_Visual, *CMwNodRef<CPlugMaterial>(new CPlugMaterial(shader.Get())));
    Mobil = new CSceneMobil;
    Mobil->SetTree(tree.Get());
    scene->AddObject(*Mobil);
    SetVisible(false);
    // Comes last because it needs both the visual and the tree of Mobil.
    UpdateBounds();
}

void CGameCtnMediaBlockTriangles::OnUninstall()
{
    if (Mobil) Mobil->RemoveFromScene();
    Mobil = nullptr;
    m_Visual = nullptr;
}

void CGameCtnMediaBlockTriangles::SetVisible(bool isVisible)
{
    if (Mobil) Mobil->SetIsVisible(isVisible);
}

void CGameCtnMediaBlockTriangles::UpdateBounds()
{
    // Mobil needs no test of its own: it is set and cleared together with m_Visual.
    if (!m_Visual || GetKeyCount() == 0 || VertexColors.empty()) return;
    // The box encloses the positions of all keys. A vertex between two keys lies on the straight
    // line between them and so stays inside, which is why Apply need not compute the box again.
    const auto positions = Keys.Keys | std::views::transform(&SMediaShapeKey::Positions) | std::views::join;
    m_Visual->SetBBox(GmBoxAligned().SetAroundPoints(positions));
    Mobil->GetTree()->UpdateBBox();
}

void CGameCtnMediaBlockTriangles::Apply(const SMediaBlockTime& time)
{
    if (!m_Visual) return;
    CFastBuffer<u16>& indices = m_Visual->GetIndices();
    // Triangle i fills the places 3i to 3i + 2, so two triangles need six indices.
    indices.resize(3 * Triangles.size());
    for (size_t i = 0; i < Triangles.size(); ++i) {
        const GmNat3& triangle = Triangles[i];
        std::ranges::copy(std::array{ u16(triangle.x), u16(triangle.y), u16(triangle.z) }, &indices[3 * i]);
    }
    m_Visual->MarkIndexationChanged();
    // This flag hides an empty shape, apart from SetVisible, which follows the block being on or
    // off.
    Mobil->GetTree()->Flags.IsVisible = !indices.empty();

    if (m_Visual->GetVertexCount() != VertexColors.size()) m_Visual->SetVertexCount(u32(VertexColors.size()));
    // Without an interpolation the vertices stay as they are, though the triangles above have been
    // updated.
    if (!Keys.GetInterpolation(time.Time, &m_Span)) return;
    const std::span<SPlugVisual3DVertex> vertices = m_Visual->GetVertexArray();
    const std::vector<GmVec3>&from = Keys.Keys[m_Span.Prev].Positions, &to = Keys.Keys[m_Span.Next].Positions;
    // Stops at the shortest list, in case a key has fewer positions than there are colours. The
    // vertex count was just matched to the colours, so VertexColors[i] exists.
    for (size_t i = 0; i < std::min({ vertices.size(), from.size(), to.size() }); ++i)
        vertices[i] = { Blend(from[i], to[i], m_Span.Factor), { 0, 0, -1 }, VertexColors[i] };
    m_Visual->MarkChanged();
}

CScene* CGameCtnMediaBlockTriangles2D::FindScene() const { return GetContext()->Scene2d.Get(); }
void CGameCtnMediaBlockTriangles2D::SetUpShader(CPlugShaderApply& shader) const { shader.SetBlend(kBlendAlpha); }

CScene* CGameCtnMediaBlockTriangles3D::FindScene() const { return GetContext()->GetScene3d(); }
void CGameCtnMediaBlockTriangles3D::SetUpShader(CPlugShaderApply& shader) const
{
    shader.SetShadowRecvGroups(0);
    shader.RenderFlags.ProjectorReceiver = false;
    shader.SetVertexColorLighting(false, false);
}

void CGameCtnMediaBlockTriangles3D::TransformPositions(const SMediaPlacement& place)
{
    const GmIso4 location = place.GetLocation();
    for (SMediaShapeKey& key : Keys.Keys)
        for (GmVec3& position : key.Positions) position.MultIso4(location);
    // The box still encloses the old place, so it has to be computed again from the moved
    // positions.
    OnKeysChanged();
}
