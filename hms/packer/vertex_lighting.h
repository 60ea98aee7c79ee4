#pragma once

#include "core/gm/gm.h"
#include "core/nod.h"

#include <deque>
#include <unordered_map>

// How light in the vertices of scenery is used, as the map's collection asks for it.
// Modulated lighting is combined with the colours that the vertices had, Plain lighting is not.
enum class EHmsVertexLighting : u32 { None, Modulated, Plain };

// Scenery may carry its light as colours in its vertices: baked light, or light that the scenery gives off by itself.
// The nodes then get a variant of their shader that reads these colours, and a visual with a stream that holds them.
class CHmsVPackerVertexLighting {
public:
    struct SShaderCacheEntry {
        CMwNodRef<CPlugShader> Source, Substitute;
        bool HasAmbient = true;
        // How `Substitute`, the variant of `Source` that takes light from vertex colours, reads baked light. 2: by the
        // define DKvzVDefinedPC3_Prelight_Tech4, from Color0, Color1 and Color2. 1: by this define, but not from all
        // three colours. 0: in another way, or not at all.
        u32 Tech4ColorMode = 0;
        u32 Format = 0; // the vertex data that `Substitute` requires
    };
    struct SColorRange {
        float Offset, Scale;
    };

    EHmsVertexLighting GetVertexLighting() const { return m_Mode; }

    CPlugShader& GetVertexLitShader(CPlugShader& shader); // `shader` itself if it needs no substitute or has none
    const SShaderCacheEntry* FindShaderCacheEntry(const CPlugShader& substitute) const;
    void ApplyVertexLitShader(CPlugTree& node);
    void PrepareVertexLitStreams(CPlugTree& node);
    // Copies a visual of triangles. All copies of a visual share one stream, which holds its vertices without Color0.
    // The caller gives each copy a second stream for its light.
    CMwNodRef<CPlugVisual> GetVertexLitCopy(CPlugVisual& visual, const CPlugShader& shader,
                                            const SShaderCacheEntry* entry);
    // sets the second colour of all vertices
    static void FillVertexColor(CPlugVisual& visual, const GmVec4& emittedLight);

    static inline SColorRange GlobalVertexColorRange = { 0, 1 };

protected:
    // On devices whose SPlugDeviceLevel has a `Major` of 3 or more, the mode Plain counts as None unless
    // `keepsPlainLightingOnNewDevices` is set.
    void SetVertexLighting(EHmsVertexLighting mode, bool keepsPlainLightingOnNewDevices);

private:
    struct SCopy {
        CMwNodRef<CPlugVisual> Source, Copy;
    };

    bool NeedsBakedVertexLight(const CPlugShader& shader) const;
    CMwNodRef<CPlugVertexStream> CopyVerticesWithoutFirstColor(const CPlugVisual& visual, const CPlugShader& shader,
                                                               const SShaderCacheEntry* entry) const;

    EHmsVertexLighting m_Mode = EHmsVertexLighting::None;
    bool m_DropsNormals = false, m_KeepsColors = false;
    std::deque<SShaderCacheEntry> m_ShaderCache;
    std::unordered_map<const CPlugVisual*, SCopy> m_Copies;
};

// Loads the shader's file again, with `parameters` on top of those it was loaded with. Returns null if that fails.
CMwNodRef<CPlugShader> ReloadShaderWithParams(const CPlugShader& shader, const CSystemFidParameters& parameters);
