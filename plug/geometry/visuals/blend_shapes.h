#pragma once

#include "core/buffer.h"
#include "core/gm/gm.h"
#include "core/id.h"
#include "plug/plug.h"

// Shapes that a visual can take, a face's expressions for example. Each shape moves some of the vertices from their
// rest, as far as its blend value says.
class CPlugBlendShapes : public CPlug {
    MW_CLASS(CPlugBlendShapes, CPlug)

    struct SRestVertex {
        GmVec3 Pos, Normal;
        u32 Unused = 0;
    };
    struct SDelta {
        GmVec3 Pos, Normal;
    };
    struct SKey {
        float Weight = 1; // the blend value at which the key's deltas apply in full
        CFastArray<SDelta> Deltas;
    };
    struct SShape {
        CMwId Name;
        CFastArray<u32> VertexIndices; // the vertex of each delta
        CFastArray<SKey> Keys;         // by ascending weight
    };

    CPlugBlendShapes() = default;
    CPlugBlendShapes(const CPlugBlendShapes& source); // the copy belongs to no visual yet
    CMwId* GetIdPtr() override { return &m_Id; }

    void SetBlendVals(const CFastArray<float>& values); // also applies them to the visual that has these shapes
    void Apply(CPlugVisual3D& visual);                  // does nothing if the visual has another number of vertices
    void NegNormals();
    void RemapVertices(std::span<const u32> sources); // the new vertex i is the old vertex sources[i]
    void TransformRigid(const GmIso4& place);
    void TransformByMatrix(const GmIso4& matrix); // may scale, shear and mirror

    CFastArray<float> BlendVals; // one for each shape
    CFastArray<SShape> Shapes;
    CFastArray<SRestVertex> RestVertices;
    bool NormalizeNormals = true;
    bool BlendNormals = true;

private:
    friend class CPlugVisual3D;
    void ArchiveShapes(CClassicArchive& archive);
    void ReadOldShapes(CClassicArchive& archive);
    template <class F> void ForEachDelta(F change);

    CPlugVisual3D* m_Owner = nullptr; // the visual that these shapes belong to
    CMwId m_Id;
};
