#pragma once

#include "core/buffer.h"
#include "core/id.h"
#include "plug/plug.h"
#include "plug/shading/device_level.h"

// What surfaces are drawn with: for each generation of devices a shader, by day and by night. A material can take over
// the shaders of another one and have them loaded with textures and values of its own.
class CPlugMaterial : public CPlug {
    MW_CLASS(CPlugMaterial, CPlug)

    CPlugMaterial();
    explicit CPlugMaterial(CPlugShader* shader);
    ~CPlugMaterial() override;

    // A shader is known by its file, or stored in the material.
    struct SVariant {
        CMwNodRef<CSystemFid> Fid;
        CMwNodRef<CPlugShader> Shader; // loaded when it is first needed
        bool IsBroken = false;         // the file gave none
    };
    struct SEntry {
        SPlugDeviceLevel Level; // the lowest that it is for
        SVariant Day, Night;    // a shader stored in the material is that of the day, for both
    };

    const std::vector<SEntry>& GetEntries() const { return m_Entries; }
    bool AddShader(CPlugShader* shader, u32 minMajor = 0, u32 minQuality = 0); // false: in place of another
    // The last one that the device can take, else the first.
    s32 GetEntryIndexForDevice() const;
    CPlugShader* GetShader();
    void SelectVariant(bool night) { m_IsNight = night; }
    // Each entry's for the day, then for the night, each followed by the one that draws for it when lighting is
    // deferred.
    std::vector<CPlugShader*> GetAllShaders();
    void DropLoadedShaders(); // they are loaded again, as this material then wants them
    u32 GetVertexRequirements();
    u32 GetMaxTexCoordCount(); // the most texture layers that any of its shaders reads
    // Which layers of a mesh with more than those it takes, counted from 1.
    std::span<const u32> GetUvLayers() const { return m_UvLayers; }

    CPlugMaterial* GetBaseMaterial() const { return m_Base.Get(); }
    void SetBaseMaterial(CPlugMaterial* base); // refuses one that has a base itself
    CPlugMaterialCustom* GetCustom() const;
    bool SetCustom(CPlugMaterialCustom* custom); // false for one that another material has

    // What shows the material takes over what it says about visibility and about the data of vertices.
    void ApplyToTree(CPlugTree& tree);
    void ApplyToVisual(CPlugVisual& visual);

    struct SFlags {
        u32 SurfaceId : 8 = 0;
        u32 Former : 8 = 0;
        bool Unnamed : 1 = false;
        bool IsVisible : 1 = true;
        bool IsShadowCaster : 1 = true;
        bool SetsVertexColor : 1 = true;
        bool SetsVertexNormal : 1 = false;
        u32 Inherited : 4 = 0;
        u32 Unused : 6 = 0;
        bool IsWhole : 1 = true;

        void ApplyToTree(CPlugTree& tree) const;
        void ApplyToVisual(CPlugVisual& visual, u32 vertexRequirements) const;
    };
    struct SState {
        u32 Unused : 2 = 0;
        bool InlineShaders : 1 = false; // and no others
        u32 Unused2 : 1 = 0;
        bool NeedsVertexTextures : 1 = false;
        u32 Unused3 : 27 = 0;
    };
    SFlags Flags;
    SState State;
    CMwNodRef<CPlugMaterialFx> MaterialFx;
    CFastBuffer<CMwId> SkipSamplerIds; // what materials based on this one do without

    void OnArchiveRead() override;
    void CollectDependencies(const CSystemFidParameters& source, CSystemFidParameters& used,
                             std::vector<SFidDependency>& files) override;

private:
    enum EEntryForm { kNodes, kFiles, kEither, kVariants, kQuality }; // each adds to the one before
    void ArchiveEntries(CClassicArchive& archive, EEntryForm form);
    void ArchiveShaders(CClassicArchive& archive, EEntryForm form, bool hasUvLayers);
    void ArchiveFlags(CClassicArchive& archive);
    void AbsorbFlags();
    CPlugShader* Load(SEntry& entry, bool night);

    std::vector<SEntry> m_Entries;
    bool m_IsNight = false;
    CMwNodRef<CPlugMaterial> m_Base;
    CMwNodRef<CPlugMaterialCustom> m_Custom;
    CFastBuffer<u32> m_UvLayers;
    float m_StoredReal = 1;
};
