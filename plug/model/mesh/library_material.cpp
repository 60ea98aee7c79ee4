/*
 * Looks up what a material needs and then adapts the mesh to it, in a fixed order. The number of
 * UV layers is checked first, so a mesh with too few is left unchanged. Tangents are computed
 * next, while the mesh still has all its own layers, and surplus layers are removed last. Messages
 * are appended to `error`, so earlier text in it stays.
 */
#include "plug/model/mesh/library_material.h"

#include "core/text/foreign_text.h"
#include "core/text/format.h"
#include "plug/geometry/visuals/visual.h"
#include "plug/model/model_mesh.h"
#include "plug/shading/material.h"

#include <algorithm>

// Returns the library material that the name of an artist's material stands for: "TDSN", or "_TDSN_Rock" for a material
// with its own textures.
static const SLibraryMaterial* FindLibraryMaterial(CMwId name, std::span<const SLibraryMaterial> library,
                                                   CFastStringInt* error)
{
    const auto parsed = ParseLibraryMaterialName(name.GetText());
    // A name that cannot be parsed is looked up as it stands.
    const CMwId libraryMaterialName = parsed ? CMwId(parsed->LibraryMaterial) : name;
    const auto material = std::ranges::find(library, libraryMaterialName, &SLibraryMaterial::Name);
    if (material != library.end()) return &*material;
    *error += u"Mesh : material not found : " + FromUtf8OrLatin1(libraryMaterialName.GetText(true));
    return nullptr;
}

static bool HasUvLayers(const CPlugModelMesh& mesh, u32 count, CFastStringInt* error)
{
    const u32 ofMesh = mesh.PolyFormat.UvLayerCount();
    if (ofMesh < count) *error += Widen(Format("Mesh : not enough UvLayers for material (%u < %u)", ofMesh, count));
    return ofMesh >= count;
}

const SLibraryMaterial* PrepareForLibraryMaterial(CPlugModelMesh& mesh, std::span<const SLibraryMaterial> library,
                                                  CFastStringInt* error)
{
    if (mesh.Materials.empty()) {
        *error += u"Mesh : no material !";
        return nullptr;
    }
    const SLibraryMaterial* const material = FindLibraryMaterial(mesh.Materials[0].Name, library, error);
    if (!material) return nullptr;
    const u32 count = u32(material->UvLayers.size()), ofMesh = mesh.PolyFormat.UvLayerCount();
    if (!HasUvLayers(mesh, count, error)) return nullptr;
    // A material without UV layers gets no tangents.
    if (count && !mesh.PolyFormat.IsVertexTangent) mesh.ComputeTangents();
    if (ofMesh > count) {
        // Entries are numbers of mesh layers, counted from 1. A target that the material does not
        // list keeps layer 1. A kind beyond the last layer takes the last: with 3 mesh layers,
        // kind 5 gives min(5, 2) + 1 = 3.
        std::vector<u32> layers(count, 1);
        for (const auto [kind, target] : material->UvLayers)
            if (target < count) layers[target] = std::min(u32(kind), ofMesh - 1) + 1;
        mesh.RemapUvLayers(layers);
    }
    return material;
}

bool PrepareForMaterial(CPlugModelMesh& mesh, CPlugMaterial& material, CFastStringInt* error)
{
    const u32 count = material.GetMaxTexCoordCount(), ofMesh = mesh.PolyFormat.UvLayerCount();
    if (!HasUvLayers(mesh, count, error)) return false;
    const u32 kTangents = VertexFormatBit(EPlugVertexUsage::TangentU) | VertexFormatBit(EPlugVertexUsage::TangentV);
    if (!mesh.PolyFormat.IsVertexTangent && (material.GetVertexRequirements() & kTangents)) mesh.ComputeTangents();
    const std::span<const u32> layers = material.GetUvLayersFromMesh();
    // Layers count from 1 here too. For 0 the subtraction wraps around to the largest u32, so 0
    // fails like a number that is too high.
    const auto isThere = [&](u32 layer) { return layer - 1 < ofMesh; };
    // If a listed layer is absent, the mesh keeps all its layers, and this still counts as
    // success.
    if (ofMesh > count && !layers.empty() && std::ranges::all_of(layers, isThere)) mesh.RemapUvLayers(layers);
    return true;
}
