#pragma once

#include "game/clips/keyed_block.h"

struct SMediaShapeKey {
    void SetInterpolated(const SMediaShapeKey& a, const SMediaShapeKey& b, float t);

    float Time = 0;
    std::vector<GmVec3> Positions; // one for each vertex
};

// A shape of coloured triangles. Its vertices move from key to key. Its colours and triangles stay the same.
class CGameCtnMediaBlockTriangles : public CGameCtnMediaBlockKeyed<SMediaShapeKey> {
    MW_CLASS(CGameCtnMediaBlockTriangles, CGameCtnMediaBlock)

    void OnCreate() override;
    void Apply(const SMediaBlockTime& time) override;
    s32 InsertKeyAt(float time) override;
    void OnKeysChanged() override { UpdateBounds(); }

    CFastBufferKeyBase* GetKeys() override { return nullptr; } // keys added through this list would have no vertices
    bool CropToRange(float, float) override { return false; }

    CFastBuffer<GmVec4> VertexColors; // one for each vertex
    CFastBuffer<GmNat3> Triangles;
    // If EditPlaneEnabled is set, editors add the vertices of a 3D shape in this plane.
    bool EditPlaneEnabled = true;
    GmVec3 EditPlaneNormal{ 0, 0, 1 }, EditPlaneOrigin;

protected:
    virtual CScene* FindScene() const = 0;
    virtual void SetUpShader(CPlugShaderApply& shader) const = 0;
    void OnInstall() override;
    void OnUninstall() override;
    void OnSwitchOn() override { SetVisible(true); }
    void OnSwitchOff() override { SetVisible(false); }

private:
    void ArchiveShape(CClassicArchive& archive);
    void SetVisible(bool isVisible);
    void UpdateBounds();

    CMwNodRef<CSceneMobil> Mobil;
    CMwNodRef<CPlugVisualIndexedTriangles> m_Visual;
};

// A shape that lies over the picture.
class CGameCtnMediaBlockTriangles2D : public CGameCtnMediaBlockTriangles {
    MW_CLASS(CGameCtnMediaBlockTriangles2D, CGameCtnMediaBlockTriangles)

protected:
    CScene* FindScene() const override;
    void SetUpShader(CPlugShaderApply& shader) const override;
};

// A shape that stands in the scene.
class CGameCtnMediaBlockTriangles3D : public CGameCtnMediaBlockTriangles {
    MW_CLASS(CGameCtnMediaBlockTriangles3D, CGameCtnMediaBlockTriangles)

    void TransformPositions(const SMediaPlacement& place) override;

protected:
    CScene* FindScene() const override;
    void SetUpShader(CPlugShaderApply& shader) const override;
};
