#include "plug/model/mesh/library_material.h"

#include "core/text/format.h"
#include "plug/model/model_mesh.h"

#include <algorithm>

// The material of the library that an artist's material stands for: "TDSN", or "_TDSN_Rock" with textures of its own.
static const SLibraryMaterial* FindLibraryMaterial(CMwId name, std::span<const SLibraryMaterial> library,
                                                   CFastStringInt* error)
{
    const auto parsed = ParseLibraryMaterialName(name.GetText());
    const CMwId record = parsed ? CMwId(parsed->Record) : name;
    const auto material = std::ranges::find(library, record, &SLibraryMaterial::Name);
    if (material != library.end()) return &*material;
    *error += Widen("Mesh : material not found : " + record.GetText(true));
    return nullptr;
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
    if (ofMesh < count) {
        *error += Widen(Format("Mesh : not enough UvLayers for material (%u < %u)", ofMesh, count));
        return nullptr;
    }
    if (!mesh.PolyFormat.IsVertexTangent) mesh.ComputeTangents();
    if (ofMesh > count) {
        std::vector<u32> layers(count, 1);
        for (const auto [kind, target] : material->UvLayers)
            if (target < count) layers[target] = std::min(u32(kind), ofMesh - 1) + 1;
        mesh.RemapUvLayers(layers);
    }
    return material;
}
