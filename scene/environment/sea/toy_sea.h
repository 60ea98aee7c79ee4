#pragma once

#include "scene/environment/sea/toy_sea_houle_table.h"
#include "scene/objects/toy.h"
#include "system/fid_nod_ref.h"

class CPlugShader;
class CPlugTreeFrustum;
class CPlugVisualGrid;
class CSeaWorkers;
class CSystemConfig;
struct SPlugTreeView;

// The open sea: for each view, a grid over the water that it shows, as high as the swell and with its foam.
class CSceneToySea : public CSceneToy {
    MW_CLASS(CSceneToySea, CSceneToy)

    CSceneToySea();
    ~CSceneToySea() override;
    void OnCreate() override;
    void OnArchiveRead() override;
    void OnAddedToScene() override;
    void OnRemovedFromScene() override;

    // How fine the seas are that are loaded from now on, and how many threads compute those that enter a scene.
    static void ApplyConfig(const CSystemConfig& config);
    // The newest of a scene, in the zone if one is given; null: none.
    static CSceneToySea* FindIn(const CScene& scene, const CHmsZone* zone = nullptr);

    // Heights are those at the time that was set; it is to be cleared after a series of them. Both answer the time.
    u32 UpdateHoulesTime(bool isSet);    // as the sea is seen
    u32 UpdateHoulesTimeAlt(bool isSet); // of the physics

    void SetHoules(CSceneToySeaHouleTable* houles); // null: a flat sea
    CSceneToySeaHouleTable& GetHoules() const { return *Houles; }
    void ComputeFrame(CPlugTreeFrustum& tree, const SPlugTreeView& view); // a renderer does, by the tree's hook

private:
    struct SGrid;
    u32 SetHoulesTime(u32 time, bool isSet);
    void BindShader(CPlugShader* shader);
    void WriteShaderValues(const GmVec3& eye) const;
    void PrepareVisual(CPlugVisualGrid& visual);
    void ComputeRow(const SGrid& grid, u32 row) const;
    void ArchiveTree(CClassicArchive& archive);
    void ReadOneHoule(CClassicArchive& archive);
    void ReadHoules(CClassicArchive& archive);

    void SetCoefMovTexture(float coef) { Houles->CoefMovTexture = CoefMovTexture = coef; }
    void SetMinTextureView(float distance) { Houles->MinTextureView = MinTextureView = distance; }
    void SetMaxTextureView(float distance) { Houles->MaxTextureView = MaxTextureView = distance; }
    void SetCoefMinView(float coef) { Houles->CoefMinView = CoefMinView = coef; }

    CMwNodRef<CPlugTreeFrustum> m_Tree;
    CMwNodRef<CSceneToySeaHouleTable> Houles = new CSceneToySeaHouleTable; // never null
    FidNodRef<CSceneToySeaHouleTable> HouleTable3, HouleTable4, HouleTable5, HouleTable6, HouleTable7;
    float CoefMovTexture = 0;                           // how far missing foam shifts the texture
    float MinTextureView = 1500, MaxTextureView = 3000; // where the foam fades
    float CoefMinView = 0;                              // what is left of it beyond
    float Valtest1 = 0.6f, Valtest2 = 0.3f;             // how fast foam goes and comes, each frame
    float UpdateGeomTimeMs = 0;

    CMwNodLink<CPlugShader> m_Shader;
    bool m_HasFoamColors = true, m_HasFoamTexCoords = true; // as the shader wants
    bool m_IsFirstFrame = true;
    std::shared_ptr<CSeaWorkers> m_Workers; // all seas share them
};
