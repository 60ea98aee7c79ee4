/*
 * Turns the active beams and shields of a model into vertices, anew in each frame. For beams,
 * Update first drops released shapes and makes new visuals if the display type was edited, then
 * works out the place and camera distance of each active beam. The drawing methods append to
 * m_Mesh or m_DoubleSidedHelices, which are cleared before and written to the visuals of the trees
 * afterwards; wide lines and shields skip these meshes and fill their visual directly. The kind of
 * visual must fit the display type, because the drawing code casts it without a check.
 */
#include "scene/particles/beams.h"

#include "core/gm/gm_distance.h"
#include "plug/geometry/visuals/visual_indexed_lines.h"
#include "plug/shading/material.h"
#include "plug/shading/shader_apply.h"
#include "system/archive_nod.h"

#include <algorithm>
#include <cmath>

using EDisplay = CPlugBeamEmitterModel::EDisplayType;
using CVertices = std::vector<SPlugVisual3DVertex>;

// What the drawing methods need to know of one beam in one frame. They build their vertices around
// the z axis, from 0 to Length, and leave it to Location to put them into the scene.
struct SSceneBeamGroup::SDrawnBeam {
    std::shared_ptr<const SSceneBeam> Beam;
    GmIso4 Location; // its z axis runs along the beam
    float Length;
    // CameraDistance: the distance of the nearest camera, times its HalfPixelSlope. Nearest: the distance from the
    // start of the beam to the point of the beam that is nearest to this camera.
    float CameraDistance, Nearest;

    // Without views the distance stays infinite and Nearest 0, so the beam counts as far from any
    // camera.
    SDrawnBeam(std::shared_ptr<const SSceneBeam> beam, std::span<const SHmsCameraLodInfo> views)
        : Beam(std::move(beam)), CameraDistance(INFINITY), Nearest(0)
    {
        GmVec3 direction = Beam->End - Beam->Start;
        Length = ::Length(direction);
        // A beam whose direction can't be normalized is treated as having no length, which also
        // keeps the range of the clamp below valid.
        if (!direction.Normalize()) Length = 0;
        Location = { GmMat3().SetFromDir(direction), Beam->Start };
        for (const SHmsCameraLodInfo& view : views) {
            // The camera is projected onto the beam and held between its ends. For a beam of
            // length 10 and a camera level with 12, the nearest point is at 10.
            const float along = std::clamp(Dot(view.Position - Beam->Start, direction), 0.f, Length);
            const float distance = ::Length(view.Position - Beam->Start - direction * along) * view.HalfPixelSlope;
            // The negated test also skips a distance that is NaN, so CameraDistance is never NaN
            // and can be used for sorting.
            if (!(distance < CameraDistance)) continue;
            CameraDistance = distance;
            Nearest = along;
        }
    }
};

namespace {

// 0x10000 vertices are as many as 16-bit indices can address. The second number leaves six
// indices, or two triangles, for each vertex.
constexpr SSceneParticleMesh::SLimits kLimits = { 0x10000, 0x60000 };

// Relies on the order of the enumerators: a type added between these two would be drawn as a
// helix.
bool HasHelix(EDisplay type) { return type >= EDisplay::Helix && type <= EDisplay::DoubleHelixWithHelix; }
// DrawHelixBeams gives both of these types a cylinder, but only HelixWithCylinder gets a separate
// tree for its helices.
bool IsHelixInTube(EDisplay type)
{
    return type == EDisplay::HelixWithCylinder || type == EDisplay::DoubleHelixWithHelix;
}

// Returns the vertices of a cylinder: one ring at each end. The cylinder is to be seen from outside, or from inside if
// `isInside` is set.
CVertices MakeCylinder(u32 sideCount, float radius, float length, const GmVec4& color, bool isInside)
{
    CVertices vertices;
    // Fewer than two sides give no vertices, and so does a count too large to index. The sum is
    // made in 64 bits because 0xFFFFFFFF + 1 would wrap to 0 and pass the check.
    if (sideCount < 2 || !SSceneParticleMesh::CanIndexVertices(2 * (u64(sideCount) + 1))) return vertices;
    // A negative sign runs the ring the other way round, which reverses the winding of the
    // triangles, and turns the normals towards the axis.
    const float side = isInside ? -1 : 1;
    // Each ring repeats its first vertex at the end, so that a texture can reach 1 there while it
    // starts at 0. Five sides thus take 2 * 6 = 12 vertices.
    for (const float z : { 0.f, length })
        for (u32 i = 0; i <= sideCount; ++i) {
            const float angle = side * 2 * kPi * float(i) / float(sideCount);
            const float x = std::cos(angle), y = std::sin(angle);
            vertices.push_back({ { x * radius, y * radius, z }, GmVec3{ x, y, 0 } * side, color });
        }
    return vertices;
}

} // namespace

SSceneBeamGroup::SSceneBeamGroup(CPlugBeamEmitterModel& model, CPlugTree& parent)
    : SSceneShapeGroup(model, parent), m_Mesh(kLimits), m_DoubleSidedHelices(kLimits)
{
    // Sets m_DisplayTypeOfVisuals and the visual of the tree for the first time. Update reads
    // both, so this can't wait until then.
    CreateEmptyVisuals();
}

void SSceneBeamGroup::CreateEmptyVisuals()
{
    const CPlugBeamEmitterModel& model = *m_Model;
    m_DisplayTypeOfVisuals = model.DisplayType;
    // The old child tree must leave the parent here, or its last helices would stay in the scene
    // after a change of type.
    m_Tree->DeleteChilds();
    m_DoubleSidedHelixTree = nullptr;
    // The visuals are not static because their vertices and indices change in each frame. A shader
    // passed in takes the place of the model's material.
    const auto show = [&model]<class T>(CPlugTree& tree, CMwNodRef<T> visual, CPlugShader* shader) {
        visual->SetIsGeometryStatic(false);
        visual->SetIsIndexationStatic(false);
        tree.SetVisual(visual.Get(), shader, shader ? nullptr : model.Material.Get());
        visual->SetUseVertexColor(true);
        return visual;
    };
    CPlugShader* const shader = model.Material ? model.Material->GetShader() : nullptr;
    if (model.DisplayType == EDisplay::LinesWide) {
        const auto lines = show(*m_Tree, CMwNodRef(new CPlugVisualIndexedLines), nullptr);
        lines->SetIndexMode(1);
        lines->AddTexCoordLayer();
        return;
    }
    const auto mesh = show(*m_Tree, CMwNodRef(new CPlugVisualIndexedTriangles), nullptr);
    // Only DrawTexturedCylinder passes texture coordinates to the mesh.
    if (model.DisplayType == EDisplay::Cylinder) mesh->AddTexCoordLayer();
    if (model.DisplayType != EDisplay::HelixWithCylinder) return;
    m_DoubleSidedHelixTree = new CPlugTree;
    m_Tree->AddChild(m_DoubleSidedHelixTree.Get());
    CMwNodRef<CPlugShader> doubleSided;
    if (shader) {
        // The flag is set on a copy, since the cylinder in the parent tree goes on using the
        // material's own shader and must stay one-sided.
        doubleSided = CloneNodViaArchive(*shader);
        doubleSided->RenderFlags.IsDoubleSided = true;
    }
    show(*m_DoubleSidedHelixTree, CMwNodRef(new CPlugVisualIndexedTriangles), doubleSided.Get());
}

void SSceneBeamGroup::DrawLines(std::span<const SDrawnBeam> beams)
{
    auto& lines = static_cast<CPlugVisualIndexedLines&>(*m_Tree->Visual);
    const CPlugShader* const shader = m_Tree->GetShader();
    // Replaces the setting made with the visual: colors are used only if the shader asks for them.
    lines.SetUseVertexColor(shader && shader->GetVertexRequirements() & VertexFormatBit(EPlugVertexUsage::Color0));
    lines.SetVertexCount(0);
    lines.GetIndices().clear();
    // Each beam becomes one line of two vertices. The last value grows with the length, so a
    // longer beam repeats the texture instead of stretching it.
    for (const auto& [beam, location, length, distance, nearest] : beams)
        lines.AddLineEx({ beam->Start, beam->ColorOrHueCode, m_Model->Radius, 0 },
                        { beam->End, beam->ColorOrHueCode, m_Model->Radius, m_Model->UVScale * length });
    lines.MarkChanged();
    lines.MarkIndexationChanged();
}

// The texture runs along the beam and around it.
void SSceneBeamGroup::DrawTexturedCylinder(const SDrawnBeam& beam, u32 time)
{
    const CPlugBeamEmitterModel& model = *m_Model;
    // The difference is taken unsigned and then read as signed, so a beam that starts later gets a
    // negative age: time 500 and start 1500 give -1 second.
    const float age = float(s32(time - beam.Beam->StartTime)) * 0.001f;
    // With BackFace the tube is added twice, once for each side, in contrast to DrawCylinder,
    // which draws one side or the other.
    for (const bool isInside : { false, true }) {
        if (isInside && !model.BackFace) break;
        const CVertices vertices =
            MakeCylinder(model.CylinderSideCount, model.Radius, beam.Length, beam.Beam->ColorOrHueCode, isInside);
        std::vector<GmVec2> uvs;
        for (size_t i = 0; i < vertices.size(); ++i) {
            const u32 perRing = model.CylinderSideCount + 1;
            // With five sides there are six vertices per ring: vertex 5 gets 1 around the beam,
            // and vertex 6, the first of the far ring, gets 0 again. The divisor can't be 0,
            // because a cylinder with fewer than two sides has no vertices.
            uvs.push_back({ float(i % perRing) / float(perRing - 1) + model.USpeed * age,
                            model.VSpeed * age + (i < perRing ? 0 : beam.Length * model.UVScale) });
        }
        m_Mesh.AddRows(vertices, model.CylinderSideCount + 1, false, beam.Location, uvs);
    }
}

void SSceneBeamGroup::DrawCylinder(const SDrawnBeam& beam)
{
    const CPlugBeamEmitterModel& model = *m_Model;
    const CVertices vertices =
        MakeCylinder(model.CylinderSideCount, model.Radius, beam.Length, beam.Beam->ColorOrHueCode, model.BackFace);
    m_Mesh.AddRows(vertices, model.CylinderSideCount + 1, false, beam.Location);
}

// Draws bands around the beam. Bands far from the nearest camera have fewer sides, or are left out.
void SSceneBeamGroup::DrawRings(const SDrawnBeam& beam)
{
    const CPlugBeamEmitterModel& model = *m_Model;
    const float step = model.BeamWithCylinders_StepSize, half = model.BeamWithCylinders_HalfWidth;
    // Written as a negation so that NaN is refused too. The quotient bounds the number of bands,
    // and with it the loop below.
    if (!(step > 0 && half > 0 && beam.Length / step < float(kLimits.VertexCount))) return;
    const float inner = model.BeamWithCylinders_InnerRadius, outer = model.BeamWithCylinders_OutterRadius,
                middle = (inner + outer) / 2;
    // The outline of a band, cut along the beam. The eight points go once around it, and the last
    // row is joined to the first, hence 48 indices per side: eight strips of two triangles.
    const struct {
        float Radius, Z, Out, Along;
    } profile[] = { { inner, -half, -1, 0 }, { middle, -half, 0, -1 }, { outer, -half, 1, 0 }, { outer, 0, 1, 0 },
                    { outer, half, 1, 0 },   { middle, half, 0, 1 },   { inner, half, -1, 0 }, { inner, 0, -1, 0 } };
    // By Pythagoras this gives the stretch of beam within reach: with reach 5 and distance 3 it is
    // 4 to each side of Nearest, so a Nearest of 10 makes the bands from 6 to 14 smooth.
    const float reach = model.BeamWithCylinders_DistLOD;
    // `smoothHalf` is NaN if the camera is too far away. No part of the beam is then smooth.
    const float smoothHalf = std::sqrt(reach * reach - beam.CameraDistance * beam.CameraDistance);
    const float fineCount = float(model.BeamWithCylinders_NbSubDiv);
    CVertices vertices;
    for (u32 i = 0;; ++i) {
        // The first band begins exactly at the start of the beam, and a band that would pass the
        // end is not drawn.
        const float at = half + float(i) * step;
        if (!(at <= beam.Length - half)) return;
        const bool isSmooth = smoothHalf > std::fabs(at - beam.Nearest);
        const float wanted = std::nearbyint(isSmooth ? fineCount : fineCount * model.BeamWithCylinders_CoeffLowDef);
        // Must come before the conversion to u32, which is undefined for NaN or values out of
        // range. A band with too few sides is skipped, but the loop goes on, since a later one may
        // be near the camera.
        if (!(wanted >= 2 && wanted < float(kLimits.VertexCount))) continue;
        const u32 count = u32(wanted);
        // The bands stop at the first one that does not fit; those already added stay.
        if (!m_Mesh.HasRoom(8 * (u64(count) + 1), 48 * u64(count))) return;
        vertices.clear();
        for (const auto& [radius, z, out, along] : profile)
            for (u32 k = 0; k <= count; ++k) {
                // The modulo gives the last vertex the very same angle as the first, so rounding
                // can't leave a gap.
                const float angle = 2 * kPi * float(k % count) / float(count), x = std::cos(angle), y = std::sin(angle);
                vertices.push_back(
                    { { x * radius, y * radius, at + z }, { x * out, y * out, along }, beam.Beam->ColorOrHueCode });
            }
        m_Mesh.AddRows(vertices, count + 1, true, beam.Location);
    }
}

// Draws a ribbon that winds around the beam. If the model has a Helix_CoeffLowDef, turns far from the camera have fewer
// steps.
void SSceneBeamGroup::DrawHelix(const SDrawnBeam& beam, float startAngle, bool isClockwise, float detail)
{
    constexpr float kFewest = 4, kMax = float(kLimits.VertexCount);
    const CPlugBeamEmitterModel& model = *m_Model;
    // Each step adds three vertices, so 30 vertices per turn at full detail make 10 steps.
    const float finest = std::min(std::nearbyint(detail * float(model.Helix_VerticesCountPerTurn) / 3), kMax);
    const float turnLength = model.Helix_TurnLength;
    // A detail of 0 ends here, as do turns that are NaN or not longer than 0 and would never reach
    // the end of the beam.
    if (!(finest > 0 && turnLength > 0)) return;
    const float inner = model.Helix_InnerRadius, outer = model.Helix_OutterRadius, middle = (inner + outer) / 2;
    CVertices vertices;
    for (u32 turn = 0;; ++turn) {
        const float from = float(turn) * turnLength;
        if (!(from <= beam.Length)) break;
        const float distance = std::nearbyint(std::fabs(from - beam.Nearest) - 0.5f);
        // Subtracting 0.5 before rounding rounds down, apart from ties. At a distance of 10 with a
        // coefficient of 1 this gives 3, so a turn of 10 steps keeps 7. No turn gets fewer than
        // four.
        const float fewer = std::max(std::nearbyint(distance * model.Helix_CoeffLowDef / 3 - 0.5f), 0.f);
        const float stepCount = kFewest + fewer < finest ? finest - fewer : kFewest;
        for (float i = 0; i < stepCount; ++i) {
            const float z = from + i * turnLength / stepCount;
            // A row exactly at the end is still drawn: length 1 with turns of 0.2 and 10 steps
            // gives 5 * 10 + 1 = 51 rows.
            if (!(z <= beam.Length)) break;
            const float angle = startAngle + (isClockwise ? 1.f : -1.f) * 2 * kPi * i / stepCount;
            const float x = std::cos(angle), y = std::sin(angle);
            vertices.push_back({ { x * inner, y * inner, z }, { -x, -y, 0 }, beam.Beam->ColorOrHueCode });
            // The middle vertex has a fixed grey, so the color of the beam shows towards the two
            // edges.
            vertices.push_back({ { x * middle, y * middle, z }, { 0, 0, 1 }, { 0.7f, 0.7f, 0.7f, 1 } });
            vertices.push_back({ { x * outer, y * outer, z }, { x, y, 0 }, beam.Beam->ColorOrHueCode });
        }
        // A helix with too many vertices is left out as a whole, unlike the bands of DrawRings.
        // This check also ends the loop when the turns are tiny compared to the beam.
        if (!SSceneParticleMesh::CanIndexVertices(vertices.size())) return;
    }
    (m_DoubleSidedHelixTree ? m_DoubleSidedHelices : m_Mesh).AddRows(vertices, 3, false, beam.Location);
}

void SSceneBeamGroup::DrawHelixBeams(std::vector<SDrawnBeam>& beams)
{
    constexpr float kFirstAngle = 0;
    const CPlugBeamEmitterModel& model = *m_Model;
    // Nearest beams come first, so that the limit on helices below drops the farthest ones. Beams
    // at equal distance keep their order, which stops them from swapping between frames.
    std::ranges::stable_sort(beams, {}, &SDrawnBeam::CameraDistance);
    for (u32 i = 0; i < beams.size(); ++i) {
        const SDrawnBeam& beam = beams[i];
        // Falls from 1 at the camera to 0 at Helix_DistLOD. At 0 the first helix is not drawn.
        const float detail =
            model.Helix_DistLOD > 0 ? 1 - std::clamp(beam.CameraDistance / model.Helix_DistLOD, 0.f, 1.f) : 0;
        // The limit holds for this helix only; the cylinder and the second helix are drawn for
        // each beam.
        if (i < model.Helix_MaxHelixCount) DrawHelix(beam, kFirstAngle, model.Helix_ClockWise, detail);
        if (IsHelixInTube(model.DisplayType)) DrawCylinder(beam);
        if (model.DisplayType >= EDisplay::DoubleHelix)
            DrawHelix(beam, model.DoubleHelix_StartAngle, model.DoubleHelix_ClockWise, 1);
    }
}

void SSceneBeamGroup::Update(u32 time, std::span<const SHmsCameraLodInfo> views)
{
    DropReleased();
    // Has to come before any drawing, because the casts below assume visuals of the current type.
    if (m_DisplayTypeOfVisuals != m_Model->DisplayType) CreateEmptyVisuals();
    std::vector<SDrawnBeam> beams;
    GmBoxAligned box;
    for (auto& beam : GetActive()) {
        for (const GmVec3& end : { beam->Start, beam->End }) box.AddBox({ end, {} });
        // The pointer is moved out of the temporary list and keeps the beam alive until the
        // drawing is done.
        beams.emplace_back(std::move(beam), views);
    }
    m_Tree->Flags.IsVisible = !beams.empty();
    m_Tree->BBox = box;
    m_Tree->Visual->SetBBox(box);
    if (m_Model->DisplayType == EDisplay::LinesWide) return DrawLines(beams);

    m_Mesh.Clear();
    m_DoubleSidedHelices.Clear();
    if (HasHelix(m_Model->DisplayType))
        DrawHelixBeams(beams);
    else
        for (const SDrawnBeam& beam : beams)
            if (m_Model->DisplayType == EDisplay::Cylinder)
                DrawTexturedCylinder(beam, time);
            else if (m_Model->DisplayType == EDisplay::BeamWithCylinders) {
                // The cylinder goes first, so the bands get only the room it leaves.
                DrawCylinder(beam);
                DrawRings(beam);
            }
    const auto write = [](const SSceneParticleMesh& mesh, CPlugTree& tree) {
        mesh.WriteTo(static_cast<CPlugVisualIndexedTriangles&>(*tree.Visual), tree.GetShader());
    };
    // Written even when the mesh is empty, or the triangles of the last frame would remain.
    write(m_Mesh, *m_Tree);
    if (!m_DoubleSidedHelixTree) return;
    write(m_DoubleSidedHelices, *m_DoubleSidedHelixTree);
    m_DoubleSidedHelixTree->Flags.IsVisible = m_DoubleSidedHelices.GetVertexCount() > 0;
    m_DoubleSidedHelixTree->BBox = box;
    m_DoubleSidedHelixTree->Visual->SetBBox(box);
}

SSceneShieldGroup::SSceneShieldGroup(CPlugShieldEmitterModel& model, CPlugTree& parent)
    : SSceneShapeGroup(model, parent)
{
    const CMwNodRef<CPlugVisualIndexedTriangles> visual = new CPlugVisualIndexedTriangles;
    visual->SetIsGeometryStatic(false);
    visual->SetIsIndexationStatic(false);
    // Update gives this tree no bounding box, so visibility must not be judged by one.
    m_Tree->Flags.TestBBoxVisibility = false;
    CMwNodRef<CPlugShaderApply> plain;
    // Without a material the shield still shows, in its vertex color, added to what is behind it.
    if (!model.Material) {
        plain = new CPlugShaderApply;
        plain->SetVertexColorMode(CPlugShaderGeneric::Custom, { 0.25f, 0.25f, 0.25f });
        plain->SetBlend(kBlendAdditive);
        plain->SetShadowRecvGroups(0);
        plain->RenderFlags.ProjectorReceiver = false;
    }
    m_Tree->SetVisual(visual.Get(), plain.Get(), model.Material.Get());
    visual->SetUseVertexColor(true);
    visual->AddTexCoordLayer();
}

GmRect SSceneShieldGroup::GetAtlasCell(u32 time) const
{
    const u32 columns = m_Model->AtlasColumns, rows = m_Model->AtlasRows;
    // Both counts must be above 0, which Update checks. One cycle shows all pictures once; doubles
    // keep the fraction exact enough at large times.
    const double count = double(columns) * rows, cycles = time * 0.001 * m_Model->AnimFps / count;
    double phase = cycles - std::floor(cycles);
    // The phase now runs from 1 down to 0 and up again, so the animation starts at the last
    // picture.
    if (m_Model->IsPingPong) phase = std::fabs(phase - 0.5) * 2;
    // A phase of 1 would give one picture too many, hence the upper bound.
    const u64 frame = u64(std::clamp(phase * count, 0., count - 1));
    const float width = 1 / float(columns), height = 1 / float(rows);
    // Pictures are counted from the row with the highest y: in a 4 x 4 atlas picture 0 is at (0,
    // 0.75) and picture 15 at (0.75, 0).
    const float x = float(frame % columns) * width, y = float(rows - frame / columns - 1) * height;
    return { x, y, x + width, y + height };
}

void SSceneShieldGroup::Update(u32 time)
{
    DropReleased();
    auto& visual = static_cast<CPlugVisualIndexedTriangles&>(*m_Tree->Visual);
    visual.SetVertexCount(0);
    visual.GetIndices().clear();
    if (m_Model->AtlasColumns > 0 && m_Model->AtlasRows > 0)
        for (const auto& shield : GetActive()) {
            const GmMat3 rotation = GmMat3().SetFromDir(shield->Direction);
            // The shield is a cap of a sphere, so the centre lies one radius behind its middle:
            // with radius 2, facing along z at z = 10, it is at 8.
            const GmVec3 center = shield->Position + shield->Offset - rotation.GetAxisZ() * m_Model->GetSphereRadius();
            visual.AddSector({ m_Model->GetSphereRadius(), shield->Color, { rotation, center } },
                             m_Model->GetHalfAngle(), GetAtlasCell(time), false);
        }
    visual.MarkChanged();
    visual.MarkIndexationChanged();
    m_Tree->Flags.IsVisible = visual.GetOwnVertexCount() > 0;
}
