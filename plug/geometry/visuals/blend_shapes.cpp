/*
 * Deforms a visual by adding weighted deltas to the rest positions of its vertices. SetBlendVals
 * stores the values and calls Apply, which starts from RestVertices each time, so that repeated
 * calls do not add up. Loading checks the indices, key order and delta counts that Apply relies on
 * without checking them again. When the vertices of the visual are reordered, turned round or
 * transformed, the same change must be made here, or the next Apply brings back the old state.
 */
#include "plug/geometry/visuals/blend_shapes.h"

#include "core/archive.h"
#include "plug/geometry/visuals/visual_3d.h"

#include <algorithm>

// BlendVals is set through SetBlendVals, so changing it as a member moves the visual at once.
MW_CLASS_TABLE(CPlugBlendShapes) = {
    .ClassId = 0x0903E000,
    .Factory = MwNew<CPlugBlendShapes>,
    .Members = {
        FIELD(BlendVals, SET(SetBlendVals)),
        FIELD(NormalizeNormals),
        FIELD(BlendNormals),
    },
    .Chunks = {
        {0x000, kReadOnly, [](Self& shapes, CClassicArchive& archive) { shapes.ReadOldShapes(archive); }},
        {0x001, kSaved, [](Self& shapes, CClassicArchive& archive) {
            archive.DoBool(&shapes.BlendNormals);
            archive.DoBool(&shapes.NormalizeNormals);
        }},
        {0x002, kSaved, [](Self& shapes, CClassicArchive& archive) { shapes.ArchiveShapes(archive); }},
    },
};

// m_Owner stays null, so SetBlendVals on the copy stores the values without moving any vertices.
CPlugBlendShapes::CPlugBlendShapes(const CPlugBlendShapes& source)
    : CPlug(), BlendVals(source.BlendVals), Shapes(source.Shapes), RestVertices(source.RestVertices),
      NormalizeNormals(source.NormalizeNormals), BlendNormals(source.BlendNormals), m_Id(source.m_Id)
{
}

void CPlugBlendShapes::ArchiveShapes(CClassicArchive& archive)
{
    archive.DoArray(&RestVertices);
    archive.DoCount(&Shapes, 3 * sizeof(u32));
    for (SShape& shape : Shapes) {
        shape.Name.Archive(archive);
        archive.DoArray(&shape.VertexIndices);
        archive.DoCount(&shape.Keys, 2 * sizeof(u32));
        for (SKey& key : shape.Keys) {
            archive.DoReal(&key.Weight);
            archive.DoArray(&key.Deltas);
        }
    }
    if (archive.IsWriting) return;
    // Blend values are not in the file; a loaded visual starts at rest.
    BlendVals.assign(Shapes.size(), 0);
    for (const SShape& shape : Shapes) {
        if (!shape.VertexIndices.empty() && *std::ranges::max_element(shape.VertexIndices) >= RestVertices.size())
            archive.ThrowCorrupted("A shape refers to a vertex that does not exist");
        if (!std::ranges::is_sorted(shape.Keys, {}, &SKey::Weight))
            archive.ThrowCorrupted("The keys of a shape are out of order");
        // Apply reads one delta of every key for each entry of VertexIndices. Surplus deltas do no
        // harm, as nothing reaches them.
        for (const SKey& key : shape.Keys)
            if (key.Deltas.size() < shape.VertexIndices.size())
                archive.ThrowCorrupted("A key of a shape has values for too few vertices");
    }
}

// Old files do not say which vertices a shape moves, so these shapes move none.
void CPlugBlendShapes::ReadOldShapes(CClassicArchive& archive)
{
    // The first word only keeps the layout of the file and is dropped below.
    struct SOldDelta {
        u32 Unused;
        SDelta Delta;
    };
    archive.DoArray(&RestVertices);
    archive.DoCount(&Shapes, 2 * sizeof(u32));
    for (SShape& shape : Shapes) {
        CFastArray<SOldDelta> deltas;
        shape.Name.Archive(archive);
        archive.DoArray(&deltas);
        // The single key keeps its default weight of 1.
        shape.Keys.resize(1);
        for (const SOldDelta& delta : deltas) shape.Keys[0].Deltas.push_back(delta.Delta);
    }
    BlendVals.assign(Shapes.size(), 0);
}

void CPlugBlendShapes::SetBlendVals(const CFastArray<float>& values)
{
    // The number of values is not checked here. If it differs from the number of shapes, Apply
    // returns and the visual stays as it was.
    BlendVals = values;
    if (m_Owner) Apply(*m_Owner);
}

void CPlugBlendShapes::Apply(CPlugVisual3D& visual)
{
    const auto positions = visual.FindVertexData<GmVec3>(EPlugVertexUsage::Position);
    const auto normals = visual.FindVertexData<GmVec3>(EPlugVertexUsage::Normal);
    if (RestVertices.size() != positions.Count || BlendVals.size() != Shapes.size()) return;
    const bool blendsNormals = BlendNormals && normals;
    // Normals are summed from zero, not from the rest normal: those in the deltas are whole
    // normals, not differences. A vertex that no active shape lists must get its rest normal back
    // at the end, and this marks the others.
    std::vector<bool> isTouched(positions.Count);
    for (u32 i = 0; i < positions.Count; ++i) {
        positions[i] = RestVertices[i].Pos;
        if (blendsNormals) normals[i] = {};
    }

    const auto add = [&](const SShape& shape, const SKey& key, float factor) {
        for (size_t i = 0; i < shape.VertexIndices.size(); ++i) {
            const u32 vertex = shape.VertexIndices[i];
            positions[vertex] += key.Deltas[i].Pos * factor;
            if (!blendsNormals) continue;
            normals[vertex] += key.Deltas[i].Normal * factor;
            isTouched[vertex] = true;
        }
    };
    for (size_t s = 0; s < Shapes.size(); ++s) {
        const auto& keys = Shapes[s].Keys;
        const float value = BlendVals[s];
        if (keys.empty() || std::fabs(value) < 1e-5f) continue;
        // The first key with a weight above the value. At 0 the value lies below every key, and
        // the first key is scaled in proportion: with weight 0.5, a value of 0.25 gives the factor
        // 0.5, and -0.5 gives -1. A single key is scaled like this for any value.
        const auto above = size_t(std::ranges::upper_bound(keys, value, {}, &SKey::Weight) - keys.begin());
        if (above == 0 || keys.size() == 1) {
            if (keys[0].Weight != 0) add(Shapes[s], keys[0], value / keys[0].Weight);
            continue;
        }
        // For a blend value above the weight of the last key, the result is extrapolated from the last two keys.
        const size_t next = std::min(above, keys.size() - 1);
        const SKey &from = keys[next - 1], &to = keys[next];
        // With keys at 0.5 and 1, the value 0.75 gives t = 0.5, and 2 gives t = 3, so factors of
        // -2 and 3. Equal weights can meet here only as the last two keys, and then the last one
        // applies in full.
        const float t = from.Weight == to.Weight ? 1 : (value - from.Weight) / (to.Weight - from.Weight);
        add(Shapes[s], from, 1 - t);
        add(Shapes[s], to, t);
    }

    for (u32 i = 0; i < normals.Count && blendsNormals; ++i) {
        if (!isTouched[i])
            normals[i] = RestVertices[i].Normal;
        else if (NormalizeNormals)
            normals[i].Normalize();
    }
    visual.MarkChanged();
}

template <class F> void CPlugBlendShapes::ForEachDelta(F change)
{
    for (SShape& shape : Shapes)
        for (SKey& key : shape.Keys)
            for (SDelta& delta : key.Deltas) change(delta);
}

void CPlugBlendShapes::NegNormals()
{
    // Both are turned, since Apply takes a normal from one or the other.
    for (SRestVertex& vertex : RestVertices) vertex.Normal = -vertex.Normal;
    ForEachDelta([](SDelta& delta) { delta.Normal = -delta.Normal; });
}

// A vertex may appear in `sources` several times, and each copy gets its own deltas; one that is
// missing loses them. With sources {1, 0, 2}, a shape that moved vertex 1 moves vertex 0
// afterwards. An empty list removes all vertices.
void CPlugBlendShapes::RemapVertices(std::span<const u32> sources)
{
    const CFastArray<SRestVertex> old = RestVertices;
    // Changes nothing if an index in `sources` lies beyond the end of RestVertices.
    if (!sources.empty() && *std::ranges::max_element(sources) >= old.size()) return;
    RestVertices.clear();
    for (u32 source : sources) RestVertices.push_back(old[source]);
    for (SShape& shape : Shapes) {
        // Needed because the indices and deltas are rebuilt in place while the old ones are still
        // being read.
        const SShape was = shape;
        std::vector<std::vector<u32>> deltas(old.size()); // for each vertex, the indices of its deltas
        for (u32 i = 0; i < was.VertexIndices.size(); ++i) deltas[was.VertexIndices[i]].push_back(i);
        shape.VertexIndices.clear();
        for (SKey& key : shape.Keys) key.Deltas.clear();
        for (u32 vertex = 0; vertex < sources.size(); ++vertex)
            for (u32 delta : deltas[sources[vertex]]) {
                shape.VertexIndices.push_back(vertex);
                for (size_t k = 0; k < shape.Keys.size(); ++k)
                    shape.Keys[k].Deltas.push_back(was.Keys[k].Deltas[delta]);
            }
    }
}

void CPlugBlendShapes::TransformRigid(const GmIso4& place)
{
    for (SRestVertex& vertex : RestVertices) {
        vertex.Pos.MultIso4(place);
        vertex.Normal.MultMat3(place);
    }
    ForEachDelta([&](SDelta& delta) {
        // A delta is a difference between positions, so it is rotated but not shifted like the
        // rest position.
        delta.Pos.MultMat3(place);
        delta.Normal.MultMat3(place);
    });
}

void CPlugBlendShapes::TransformByMatrix(const GmIso4& matrix)
{
    // Under uneven scaling or shearing, normals need a matrix of their own to stay perpendicular
    // to the surface. Their length changes too, hence Normalize, which the rigid version can do
    // without.
    const GmMat3 forNormals = GmMat3().SetForNormals(matrix);
    for (SRestVertex& vertex : RestVertices) {
        vertex.Pos.MultIso4(matrix);
        vertex.Normal.MultMat3(forNormals).Normalize();
    }
    ForEachDelta([&](SDelta& delta) {
        delta.Pos.MultMat3(matrix);
        delta.Normal.MultMat3(forNormals).Normalize();
    });
}
