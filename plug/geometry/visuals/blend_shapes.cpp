#include "plug/geometry/visuals/blend_shapes.h"

#include "core/archive.h"
#include "plug/geometry/visuals/visual_3d.h"

#include <algorithm>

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
    BlendVals.assign(Shapes.size(), 0);
    for (const SShape& shape : Shapes) {
        if (!shape.VertexIndices.empty() && *std::ranges::max_element(shape.VertexIndices) >= RestVertices.size())
            archive.ThrowCorrupted("A shape of other vertices");
        if (!std::ranges::is_sorted(shape.Keys, {}, &SKey::Weight)) archive.ThrowCorrupted("Keys out of order");
        for (const SKey& key : shape.Keys)
            if (key.Deltas.size() < shape.VertexIndices.size()) archive.ThrowCorrupted("Deltas of other vertices");
    }
}

// These did not say which vertices their deltas belong to, so such shapes move none.
void CPlugBlendShapes::ReadOldShapes(CClassicArchive& archive)
{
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
        shape.Keys.resize(1);
        for (const SOldDelta& delta : deltas) shape.Keys[0].Deltas.push_back(delta.Delta);
    }
    BlendVals.assign(Shapes.size(), 0);
}

void CPlugBlendShapes::SetBlendVals(const CFastArray<float>& values)
{
    BlendVals = values;
    if (m_Owner) Apply(*m_Owner);
}

void CPlugBlendShapes::Apply(CPlugVisual3D& visual)
{
    const std::span<SPlugVisual3DVertex> vertices = visual.GetVertexArray();
    if (RestVertices.size() != vertices.size() || BlendVals.size() != Shapes.size()) return;
    std::vector<bool> isTouched(vertices.size());
    for (size_t i = 0; i < vertices.size(); ++i) {
        vertices[i].Pos = RestVertices[i].Pos;
        if (BlendNormals) vertices[i].Normal = {};
    }

    const auto add = [&](const SShape& shape, const SKey& key, float factor) {
        for (size_t i = 0; i < shape.VertexIndices.size(); ++i) {
            const u32 vertex = shape.VertexIndices[i];
            vertices[vertex].Pos += key.Deltas[i].Pos * factor;
            if (!BlendNormals) continue;
            vertices[vertex].Normal += key.Deltas[i].Normal * factor;
            isTouched[vertex] = true;
        }
    };
    for (size_t s = 0; s < Shapes.size(); ++s) {
        const auto& keys = Shapes[s].Keys;
        const float value = BlendVals[s];
        if (keys.empty() || std::fabs(value) < 1e-5f) continue;
        const auto above = size_t(std::ranges::upper_bound(keys, value, {}, &SKey::Weight) - keys.begin());
        if (above == 0 || keys.size() == 1) {
            if (keys[0].Weight != 0) add(Shapes[s], keys[0], value / keys[0].Weight);
            continue;
        }
        // Beyond the last key the last two go on as they are.
        const size_t next = std::min(above, keys.size() - 1);
        const SKey &from = keys[next - 1], &to = keys[next];
        const float t = from.Weight == to.Weight ? 1 : (value - from.Weight) / (to.Weight - from.Weight);
        add(Shapes[s], from, 1 - t);
        add(Shapes[s], to, t);
    }

    for (size_t i = 0; i < vertices.size() && BlendNormals; ++i) {
        if (!isTouched[i])
            vertices[i].Normal = RestVertices[i].Normal;
        else if (NormalizeNormals)
            vertices[i].Normal.Normalize();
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
    for (SRestVertex& vertex : RestVertices) vertex.Normal = -vertex.Normal;
    ForEachDelta([](SDelta& delta) { delta.Normal = -delta.Normal; });
}

void CPlugBlendShapes::TransformRigid(const GmIso4& place)
{
    for (SRestVertex& vertex : RestVertices) {
        vertex.Pos.MultIso4(place);
        vertex.Normal.MultMat3(place);
    }
    ForEachDelta([&](SDelta& delta) {
        delta.Pos.MultMat3(place);
        delta.Normal.MultMat3(place);
    });
}

void CPlugBlendShapes::TransformByMatrix(const GmIso4& matrix)
{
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
