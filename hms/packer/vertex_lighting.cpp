/*
 * Lets nodes take light from colours in their vertices. SetVertexLighting() chooses the mode,
 * ApplyVertexLitShader() swaps a node's shader for a reloaded variant, and
 * PrepareVertexLitStreams() then gives the node's visual the streams that this variant reads. The
 * last two must run in this order, because the streams depend on the cache entry, which is found
 * by the substitute shader. Stream 0 holds the vertices and is shared by all copies of a visual,
 * while stream 1 holds the colours of one node. SetVertexLighting() leaves the cached shaders and
 * copies as they are, so the mode should be set before they are made.
 */
#include "hms/packer/vertex_lighting.h"

#include "plug/geometry/tree.h"
#include "plug/geometry/visuals/vertex_stream.h"
#include "plug/geometry/visuals/visual.h"
#include "plug/shading/device_level.h"
#include "plug/shading/gpu/file_hlsl.h"
#include "plug/shading/shader_generic.h"
#include "system/archive_nod.h"

using enum EPlugVertexUsage;

namespace {

u32 AllColors() { return VertexFormatBit(Color0) | VertexFormatBit(Color1) | VertexFormatBit(Color2); }

bool UsesEngineDefine(const CPlugShader& shader, std::string_view name)
{
    return shader.GetVertexProgram() && shader.GetVertexProgram()->UsesEngineDefine(name);
}

// Returns true if the shader reads normals, or if it shows shadows on one-sided surfaces, which needs normals, too.
bool NeedsNormals(const CPlugShader& shader)
{
    return shader.GetVertexRequirements() & VertexFormatBit(Normal) ||
           (shader.RenderFlags2.ShadowRecvGrps & 1 && !shader.RenderFlags.IsDoubleSided);
}

// Copies the values of `usage` if they have the size of T both in the visual and in `data`.
template <class T> void CopyValues(const CPlugVisual& visual, EPlugVertexUsage usage, const SPlugVertexData& data)
{
    const auto from = visual.FindVertexData<T>(usage);
    const auto to = data.As<T>();
    for (u32 i = 0; i < std::min(from.Count, to.Count); ++i) to[i] = from[i];
}

void CopyUsage(const CPlugVisual& visual, EPlugVertexUsage usage, const SPlugVertexData& data)
{
    // Of these calls, only the one whose type has the size of the stored values copies anything.
    CopyValues<u32>(visual, usage, data);
    CopyValues<GmVec2>(visual, usage, data);
    CopyValues<GmVec3>(visual, usage, data);
    CopyValues<GmVec4>(visual, usage, data);
    // the visual may hold each colour as four floats, where `data` has one number
    const auto colors = visual.FindVertexData<GmVec4>(usage);
    const auto words = data.As<u32>();
    for (u32 i = 0; i < std::min(colors.Count, words.Count); ++i) words[i] = PackColor(colors[i]);
}

} // namespace

CMwNodRef<CPlugShader> ReloadShaderWithParams(const CPlugShader& shader, const CSystemFidParameters& parameters)
{
    // A shader that did not come from a file cannot be loaded again.
    if (!shader.Fid) return {};
    // Both objects must live until the load below is done, because the parameters are meant to
    // apply during it.
    const CSystemFidParameters::CPush own(shader.Fid->Parameters), added(parameters);
    return LoadNodRefFromFid<CPlugShader>(shader.Fid->GetMaster());
}

void CHmsVPackerVertexLighting::SetVertexLighting(EHmsVertexLighting mode, bool keepsPlainLightingOnNewDevices)
{
    using enum EHmsVertexLighting;
    const bool isNewDevice = SPlugDeviceLevel::GetCurrent().Major >= 3;
    // On a device of level 3 or higher, Plain becomes None unless the caller asks to keep it.
    // Modulated stays, and m_KeepsColors is then set.
    m_Mode = mode == Plain && isNewDevice && !keepsPlainLightingOnNewDevices ? None : mode;
    m_DropsNormals = mode != None && !isNewDevice;
    m_KeepsColors = mode == Modulated && isNewDevice;
    // This setting is static, so it affects all programs. With None it keeps its former value.
    if (mode != None) CPlugFileVHlsl::s_ModulatesPreLight = mode == Modulated;
}

bool CHmsVPackerVertexLighting::NeedsBakedVertexLight(const CPlugShader& shader) const
{
    return m_Mode != EHmsVertexLighting::None && !shader.VIdFlags.VIdLightGenP;
}

CPlugShader& CHmsVPackerVertexLighting::GetVertexLitShader(CPlugShader& shader)
{
    const CPlugShader::SCustomPassShader& decal = shader.Customs[CPlugShader::kTech3DeferredDecal];
    const bool shines = shader.Tech3Flags.Tech3SelfIllum,
               needsBakedLight = NeedsBakedVertexLight(shader) && !decal.Fid && !decal.Shader;
    const auto* const generic = NodAs<CPlugShaderGeneric>(&shader);
    if ((!shines && !needsBakedLight) || !generic) return shader;
    // Comparing with the substitute as well makes repeated calls harmless: a shader that is
    // already a substitute comes back unchanged instead of being reloaded again.
    for (const SShaderCacheEntry& entry : m_ShaderCache)
        if (entry.Source.Get() == &shader || entry.Substitute.Get() == &shader) return *entry.Substitute;

    // The shader must offer everything that is needed. If it shines and needs baked light, but
    // lacks one of the two parameters, it stays as it is.
    if (shines && !shader.HasGpuParam("VSelfIllum")) return shader;
    if (needsBakedLight && !generic->UsesPreLightV()) return shader;
    CSystemFidParameters parameters;
    if (shines) parameters.SetParam(CSystemFidParameters::SParam_Id(CMwId("VSelfIllum"), 1));
    if (needsBakedLight) parameters.SetParam(CSystemFidParameters::SParam_Id(CMwId("PreLightV"), 1));
    const CMwNodRef<CPlugShader> substitute = ReloadShaderWithParams(shader, parameters);
    // A failed reload is not cached, so the next call tries again.
    if (!substitute) return shader;

    SShaderCacheEntry entry{ .Source = &shader, .Substitute = substitute };
    // Taken from the substitute, because its parameters can change which vertex data it reads.
    entry.Format = substitute->GetVertexRequirements();
    entry.HasAmbient = !needsBakedLight || !UsesEngineDefine(*substitute, "DKvzVGenCodePC3_Prelight_NoAmbient");
    // The mode is 2 if the substitute reads all three colours, and 1 if it reads fewer.
    // PrepareVertexLitStreams() and CopyVerticesWithoutFirstColor() depend on this.
    if (needsBakedLight && UsesEngineDefine(*substitute, "DKvzVDefinedPC3_Prelight_Tech4"))
        entry.Tech4ColorMode = (entry.Format & AllColors()) == AllColors() ? 2 : 1;
    m_ShaderCache.push_back(entry);
    return *substitute;
}

// Finds substitutes only, so an original shader yields null. The pointer leads into the cache and
// should not be kept across a call of GetVertexLitShader(), which can add entries.
auto CHmsVPackerVertexLighting::FindShaderCacheEntry(const CPlugShader& substitute) const -> const SShaderCacheEntry*
{
    for (const SShaderCacheEntry& entry : m_ShaderCache)
        if (entry.Substitute.Get() == &substitute) return &entry;
    return nullptr;
}

void CHmsVPackerVertexLighting::ApplyVertexLitShader(CPlugTree& node)
{
    CPlugShader* const shader = node.GetShader();
    CPlugShader* const lit = shader ? &GetVertexLitShader(*shader) : nullptr;
    // A node without a shader of its own uses that of its material. It only gets its own if the shader has to change,
    // because from then on it no longer follows the material.
    if (lit != shader) node.Shader = lit;
}

void CHmsVPackerVertexLighting::PrepareVertexLitStreams(CPlugTree& node)
{
    if (!node.Visual || !node.GetShader()) return;
    const CPlugShader& shader = *node.GetShader();
    // Without an entry, the node can still get a stream for its own shine, but none for baked
    // light.
    const SShaderCacheEntry* const entry = NeedsBakedVertexLight(shader) ? FindShaderCacheEntry(shader) : nullptr;
    const bool shines = shader.Tech3Flags.Tech3SelfIllum,
               needsBakedLight = entry && entry->Format & VertexFormatBit(Color0);
    if (!shines && !needsBakedLight) return;
    if (!node.Visual->IsKindOf(ClassIdOf<CPlugVisualIndexedTriangles>) ||
        !shader.IsKindOf(ClassIdOf<CPlugShaderGeneric>))
        return;

    // A visual with two streams has been prepared before, so it is not copied a second time.
    if (node.Visual->VertexStreams.size() < 2) {
        node.Visual = GetVertexLitCopy(*node.Visual, shader, entry);
        node.Visual->VertexStreams.push_back(new CPlugVertexStream);
    }
    CPlugVisual& visual = *node.Visual;
    CPlugVertexStream& colors = *visual.VertexStreams[1];
    // A shader that shines and needs baked light gets Color0 and Color1. Mode 2 replaces this by
    // all three colours, whether the shader shines or not.
    u32 format = (needsBakedLight ? VertexFormatBit(Color0) : 0) | (shines ? VertexFormatBit(Color1) : 0);
    if (entry && entry->Tech4ColorMode == 2) format = AllColors();
    // If the stream already fits, it is left alone, so colours written since the last call
    // survive.
    if (colors.GetFormat() == format && colors.GetVertexCount() == visual.GetVertexCount()) return;
    colors.SetFormat(format, visual.GetVertexCount());
    visual.MarkStructureChanged();
    // The shine starts as plain white. Color1 lies in stream 1, which is the last stream, where
    // FillVertexColor() writes.
    if (shines) FillVertexColor(visual, { 1, 1, 1, 1 });
}

CMwNodRef<CPlugVisual> CHmsVPackerVertexLighting::GetVertexLitCopy(CPlugVisual& visual, const CPlugShader& shader,
                                                                   const SShaderCacheEntry* entry)
{
    // The first request for a visual decides the format of the shared vertices. Later requests get
    // the same stream, whatever shader and entry they pass.
    SCopy& known = m_Copies[&visual];
    if (!known.Copy) {
        known = { &visual, visual.NewInstance() };
        // The vertices and texture coordinates move into the stream made below, so the copy gives
        // up its own.
        known.Copy->SetVertexCount(0);
        known.Copy->RemoveTexCoordLayers();
        known.Copy->VertexStreams = { CopyVerticesWithoutFirstColor(visual, shader, entry) };
    }
    // Each caller gets its own instance with its own list of streams. A colour stream added to one
    // instance thus does not appear in the others, although they share the vertices.
    const CMwNodRef<CPlugVisual> instance = known.Copy->NewInstance();
    instance->VertexStreams = known.Copy->VertexStreams;
    return instance;
}

// Leaves out Color0, because baked light may take its place. With m_KeepsColors, the Color0 of the visual can become
// the Color1 of the copy.
CMwNodRef<CPlugVertexStream>
CHmsVPackerVertexLighting::CopyVerticesWithoutFirstColor(const CPlugVisual& visual, const CPlugShader& shader,
                                                         const SShaderCacheEntry* entry) const
{
    const u32 own = visual.GetVertexFormat();
    u32 format = own & ~VertexFormatBit(Color0);
    // Normals are left out only where the mode allows it and the shader can do without them.
    if (m_DropsNormals && !NeedsNormals(shader)) format &= ~VertexFormatBit(Normal);
    // If the visual has a Color0 and the entry has no Tech4 mode, Color1 is added or removed
    // according to m_KeepsColors. In all other cases, Color1 stays as the visual has it.
    if (own & VertexFormatBit(Color0) && !(entry && entry->Tech4ColorMode != 0))
        format = m_KeepsColors ? format | VertexFormatBit(Color1) : format & ~VertexFormatBit(Color1);

    const CMwNodRef<CPlugVertexStream> stream = new CPlugVertexStream;
    stream->SetFormat(format, visual.GetVertexCount());
    for (u32 i = 0; i < u32(Count); ++i) {
        const auto usage = EPlugVertexUsage(i);
        // Color1 is filled from Color0 only if the visual has no Color1. If it has both, its own
        // Color1 is copied and Color0 is lost.
        const bool isMoved = usage == Color1 && !(own & VertexFormatBit(Color1));
        // The loop runs over all usages and relies on CopyUsage() copying nothing for those that
        // the new format lacks.
        CopyUsage(visual, isMoved ? Color0 : usage, stream->FindVertexData(usage));
    }
    return stream;
}

// Writes into the last stream, because several visuals can share the first one.
void CHmsVPackerVertexLighting::FillVertexColor(CPlugVisual& visual, const GmVec4& emittedLight)
{
    if (visual.VertexStreams.empty()) return;
    CPlugVertexStream& stream = *visual.VertexStreams.back();
    const u32 packed = PackColor(emittedLight);
    // Writes only where Color1 is stored as one number per vertex.
    for (u32& word : stream.FindVertexData(Color1).As<u32>()) word = packed;
    // Comes after the loop, so that the stream is marked once its new values are in place.
    stream.MarkChanged();
}
