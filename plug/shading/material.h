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

    // A shader of the material: either a file, or stored in the material itself.
    struct SVariant {
        CMwNodRef<CSystemFid> Fid;
        CMwNodRef<CPlugShader> Shader; // loaded when it is first needed
        bool IsBroken = false;         // the file has given no shader; it is not asked again before DropLoadedShaders
    };
    struct SEntry {
        SPlugDeviceLevel Level; // the lowest device level that the entry is for
        SVariant Day, Night; // a shader that is stored in the material itself stands in Day, and is also used at night
    };

    const std::vector<SEntry>& GetShaderEntries() const { return m_Entries; }
    // returns false if the material had a shader for the same device level, which the new one replaces
    bool AddShader(CPlugShader* shader, u32 minMajor = 0, u32 minQuality = 0);
    // Returns the index of the last entry that the device can take, or 0 if it can take none. Returns -1 without
    // entries.
    s32 GetEntryIndexForDevice() const;
    CPlugShader* GetShader();
    void SelectVariant(bool night) { m_UsesNightVariants = night; }
    // Returns the shaders of each entry, first for the day, then for the night. A shader that serves both comes twice.
    // Each shader is followed by the one that draws for it when lighting is deferred, if there is one.
    std::vector<CPlugShader*> GetAllShaders();
    void DropLoadedShaders(); // makes the next use load the shaders again, with this material's current changes
    u32 GetVertexRequirements();
    u32 GetMaxTexCoordCount(); // the most texture layers that any shader of the material reads
    // Which texture layers of a mesh are kept if it has more than the material's shaders read. The mesh's first layer
    // has the number 1.
    std::span<const u32> GetUvLayersFromMesh() const { return m_UvLayers; }

    CPlugMaterial* GetBaseMaterial() const { return m_Base.Get(); }
    // Bases this material on `base`, and takes over its shaders. If `base` is null, is this material itself or has a
    // base of its own, or if InlineShaders is set, this material is left without a base and without shaders.
    void SetBaseMaterial(CPlugMaterial* base);
    CPlugMaterialCustom* GetCustom() const;
    bool SetCustom(CPlugMaterialCustom* custom); // returns false if another material has `custom`

    // ApplyToTree and ApplyToVisual pass the material's settings for visibility and vertex data on to a tree or visual
    // that shows the material.
    void ApplyToTree(CPlugTree& tree);
    void ApplyToVisual(CPlugVisual& visual);

    struct SFlags {
        u32 SurfaceId : 8 = 0;
        u32 OldBits : 8 = 0;
        bool Unnamed : 1 = false;
        bool IsVisible : 1 = true;
        bool IsShadowCaster : 1 = true;
        bool SetsUseVertexColor : 1 = true;
        bool SetsUseVertexNormal : 1 = false;
        u32 Inherited : 4 = 0;
        u32 Unused : 6 = 0;
        bool IsFromMaterial : 1 = true;

        void ApplyToTree(CPlugTree& tree) const;
        void ApplyToVisual(CPlugVisual& visual, u32 vertexRequirements) const;
    };
    struct SState {
        u32 Unused : 2 = 0;
        bool InlineShaders : 1 = false; // true: the material cannot be based on another one
        u32 Unused2 : 1 = 0;
        bool NeedsVertexTextures : 1 = false;
        u32 Unused3 : 27 = 0;
    };
    SFlags Flags;
    SState State;
    CMwNodRef<CPlugMaterialFx> MaterialFx;
    CFastBuffer<CMwId> SkipSamplerIds; // the samplers that materials based on this one leave out by default

    void OnArchiveRead() override;
    void CollectDependencies(const CSystemFidParameters& source, CSystemFidParameters& used,
                             std::vector<SFidDependency>& files) override;

private:
    // How files of different ages store an entry, the oldest first.
    enum EEntryForm { kNodes, kFiles, kEither, kVariants, kQuality };
    void ArchiveEntries(CClassicArchive& archive, EEntryForm form);
    void ArchiveBaseOrEntries(CClassicArchive& archive, EEntryForm form, bool hasUvLayers);
    void ArchiveFlags(CClassicArchive& archive);
    void MoveFlagsFromEffects();
    CPlugShader* Load(SEntry& entry, bool night);

    std::vector<SEntry> m_Entries;
    bool m_UsesNightVariants = false;
    CMwNodRef<CPlugMaterial> m_Base;
    CMwNodRef<CPlugMaterialCustom> m_Custom;
    CFastBuffer<u32> m_UvLayers;
    float m_StoredReal = 1;
};
