#pragma once

#include "scene/environment/sea/toy_sea_houle_table.h"
#include "scene/environment/view_numbers.h"
#include "scene/objects/toy.h"
#include "system/fid_nod_ref.h"

class CPlugShader;
class CPlugTreeFrustum;
class CPlugVisualGrid;
class CSeaWorkers;
class CSystemConfig;
struct SPlugTreeView;

// The open sea. For each view, a grid is laid over the water that the view shows. The grid takes its height and its
// foam from the swell.
class CSceneToySea : public CSceneToy {
    MW_CLASS(CSceneToySea, CSceneToy)

    CSceneToySea();
    ~CSceneToySea() override;
    void OnCreate() override;
    void OnArchiveRead() override;
    void OnAddedToScene() override;
    void OnRemovedFromScene() override;

    // Takes two settings: the number of grid points, for seas that are loaded from now on, and the number of threads,
    // for workers that are made from now on.
    static void ApplyConfigToNewSeas(const CSystemConfig& config);
    // Returns the last sea in the scene's list of mobils, or the last one in `zone` if it is given. Returns null if
    // there is none.
    static CSceneToySea* FindIn(const CScene& scene, const CHmsZone* zone = nullptr);

    // Set the time at which the swells are sampled. If `startsSampling` is false, clear this time, as callers do after
    // their samples. Both functions return the time of the clock that they use.
    u32 UpdateHoulesTime(bool startsSampling);    // uses the game's clock, by which the sea is drawn
    u32 UpdateHoulesTimeAlt(bool startsSampling); // uses the clock of the physics

    void SetHoules(CSceneToySeaHouleTable* houles); // null: a flat sea
    CSceneToySeaHouleTable& GetHoules() const { return *Houles; }
    // called by the tree's CustomUpdateForView for each view
    void ComputeFrame(CPlugTreeFrustum& tree, const SPlugTreeView& view);

private:
    struct SGrid;
    u32 SetHoulesTime(u32 time, bool startsSampling);
    void BindShader(CPlugShader* shader);
    void WriteShaderValues(const GmVec3& eye) const;
    void PrepareVisual(CPlugVisualGrid& visual);
    void ComputeRow(const SGrid& grid, u32 row) const;
    void ArchiveTree(CClassicArchive& archive);
    void ReadOneHoule(CClassicArchive& archive);
    void ReadHoules(CClassicArchive& archive);

    void SetCoefMovTexture(float shiftWithoutFoam) { Houles->CoefMovTexture = CoefMovTexture = shiftWithoutFoam; }
    void SetMinTextureView(float foamFadeStart) { Houles->MinTextureView = MinTextureView = foamFadeStart; }
    void SetMaxTextureView(float foamFadeEnd) { Houles->MaxTextureView = MaxTextureView = foamFadeEnd; }
    void SetCoefMinView(float farFoamShare) { Houles->CoefMinView = CoefMinView = farFoamShare; }

    CMwNodRef<CPlugTreeFrustum> m_Tree;
    CMwNodRef<CSceneToySeaHouleTable> Houles = new CSceneToySeaHouleTable; // never null
    FidNodRef<CSceneToySeaHouleTable> HouleTable3, HouleTable4, HouleTable5, HouleTable6, HouleTable7;
    // How many metres the texture of the foam moves while the foam grows from nothing to its full strength.
    float CoefMovTexture = 0;
    float MinTextureView = 1500, MaxTextureView = 3000; // the distances between which the foam fades
    float CoefMinView = 0; // the part of the foam that is still seen beyond `MaxTextureView`
    // In each frame, the foam does this part of the way to its new strength: Valtest1 when it fades, Valtest2 when it
    // grows.
    float Valtest1 = 0.6f, Valtest2 = 0.3f;
    float UpdateGeomTimeMs = 0;

    CMwNodLink<CPlugShader> m_Shader;
    bool m_NeedsFoamColors = true, m_NeedsFoamTexCoords = true; // whether the shader needs the foam in these forms
    std::vector<float> m_Foam[CViewNumbers::kCount]; // for each view, how strong the foam is at each point of the grid
    CViewNumbers m_Views;
    std::shared_ptr<CSeaWorkers> m_Workers; // all seas share them
};
