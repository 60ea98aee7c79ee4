#include "importer/readers/read_model.h"

#include "core/gm/gm_box.h"
#include "core/gm/gm_by_axis.h"
#include "core/text/format.h"
#include "core/text/i18n.h"
#include "importer/readers/reader_3ds.h"
#include "importer/readers/reader_collada.h"
#include "importer/readers/reader_fbx.h"
#include "importer/warnings.h"
#include "platform/files.h"
#include "platform/mapped_file.h"
#include "plug/model/model_lod_mesh.h"
#include "plug/model/model_mesh.h"
#include "system/paths.h"

#include <algorithm>

struct SModelFile {
    std::string_view Bytes;
    CFastStringInt Path; // the file's path, for messages
    bool With3dsMaterials;
};
using CModelReader = CMwNodRef<CPlugModelTree> (*)(const SModelFile& file, CFastStringInt* error);

constexpr struct {
    std::string_view Extension;
    CModelReader Read;
} kReaders[] = {
    { ".3ds",
      [](const SModelFile& file, CFastStringInt* error) {
          *error = u"It is damaged, too large or not a .3ds file."; // the reason if no model is returned
          return Read3dsModel({ reinterpret_cast<const u8*>(file.Bytes.data()), file.Bytes.size() },
                              file.With3dsMaterials);
      } },
    { ".DAE", [](const SModelFile& file, CFastStringInt* error) { return ReadColladaModel(file.Bytes, error); } },
    { ".fbx",
      [](const SModelFile& file, CFastStringInt* error) { return ReadFbxModel(file.Bytes, file.Path, error); } },
};

// Returns whether a mesh is closed, but has all its faces turned inwards. This happens to mirrored parts when their
// scale is applied. A mesh in which a player can stand may be a room or a sky, which is seen from inside.
static bool ShowsInside(CPlugModelMesh& mesh, const GmIso4& place)
{
    const GmBoxAligned box = GmBoxAligned().SetAroundPoints(mesh.Positions);
    const GmVec3 half = GmBoxAligned(box).Transform(place).HalfDiag;
    if (half.y > 1 && std::min(half.x, half.z) > 0.5f) return false; // higher than 2 m, and wider than 1 m
    GmVec3 sum;
    GmVec3 volume; // as measured along each axis; less along an axis that leads through openings, as in a pipe
    float area = 0;
    mesh.ForEachPolygon([&](u32, std::span<const u32> vertices) {
        const auto corner = [&](size_t i) { return mesh.Positions[vertices[i]] - box.Center; };
        for (size_t i = 2; i < vertices.size(); ++i) {
            const GmVec3 face = Cross(corner(i - 1) - corner(0), corner(i) - corner(0));
            sum += face;
            area += Length(face);
            volume += Scaled(face, corner(0) + corner(i - 1) + corner(i));
        }
    });
    const auto [lowest, highest] = std::minmax({ volume.x, volume.y, volume.z });
    return Length(sum) < 0.01f * area && highest < 0.95f * lowest && highest < -0.01f * area * Length(box.HalfDiag);
}

static void NoteInsideOutMeshes(CPlugModelTree& model)
{
    SPlugModelTreeIterator walk(model);
    while (CPlugModelTree* const node = walk.Next())
        for (const auto& [lodMesh, location] : node->LodMeshes)
            if (ShowsInside(*lodMesh->Levels[0].Meshes[0].Nod, GmIso4(location).MultLeft(node->GetGlobalLocation()))) {
                const CWarningPlace place("node \"" + node->Id.GetText() + "\"");
                WarnOfFlaw("A part shows its inside, because its faces point inwards: apply its scale, then "
                           "recalculate its normals (in Blender, Mesh > Normals > Recalculate Outside).");
            }
}

SMwNodResult<CPlugModel> LoadModelByExtension(CSystemFid& fid, bool with3dsMaterials)
{
    const CClassicI18n& texts = CClassicI18n::s_Instance;
    for (const auto& [extension, read] : kReaders) {
        if (fid.FileName.size() <= extension.size() || !StringIntEndsWithNoCase(fid.FileName, extension)) continue;
        const CFastStringInt path = FromUtf8(HostPath(fid.GetFullFileName()));
        CFastStringInt why;
        const CMwNodRef<CPlugModel> model = new CPlugModel;
        CHostMappedFile file;
        const bool isOpen = file.Open(fid.GetFullFileName());
        if (isOpen) model->ModelTree = read({ file.GetBytes(), path, with3dsMaterials }, &why);
        if (!isOpen)
            why = u"The file cannot be read.";
        else if (file.HasChanged())
            why = u"The file changed while it was read: try again.";
        else if (model->ModelTree) {
            NoteInsideOutMeshes(*model->ModelTree);
            return model;
        }
        if (why.empty()) why = u"There is no mesh in it.";
        NoteFault(ToUtf8(why));
        return SResult{ FormatArgs(texts.Translate(u"Failed to import file \"%1\": %2"), { path, why }) };
    }
    WarnOfFault("The file is not a mesh: only .3ds, .DAE and .fbx files are read.");
    return SResult{ CFastStringInt(texts.Translate(u"Unsupported file format.")) };
}
