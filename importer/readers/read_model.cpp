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

// Returns whether a mesh is closed, but has its faces turned inwards. This happens to mirrored parts when their scale
// is applied.
static bool ShowsInside(CPlugModelMesh& mesh)
{
    const GmBoxAligned own = GmBoxAligned().SetAroundPoints(mesh.Positions);
    GmVec3 sum;
    GmVec3 volume; // as measured along each axis; less along an axis that leads through openings, as in a pipe
    GmVec3 bulk;   // like `volume`, but faces that are turned outwards do not count against the others
    float area = 0;
    mesh.ForEachPolygon([&](u32, std::span<const u32> vertices) {
        const auto corner = [&](size_t i) { return mesh.Positions[vertices[i]] - own.Center; };
        for (size_t i = 2; i < vertices.size(); ++i) {
            const GmVec3 face = Cross(corner(i - 1) - corner(0), corner(i) - corner(0));
            const GmVec3 filled = Scaled(face, corner(0) + corner(i - 1) + corner(i));
            sum += face;
            area += Length(face);
            volume += filled;
            bulk += Abs(filled);
        }
    });
    const auto [lowest, highest] = std::minmax({ volume.x, volume.y, volume.z }); // not equal in an open passage
    const GmVec3 rest = volume + bulk * 0.5f; // not below 0 if the mesh has a shell around it that is turned inwards
    return Length(sum) < 0.01f * area && highest < 0.95f * lowest && highest < -0.01f * area * Length(own.HalfDiag) &&
           std::min({ rest.x, rest.y, rest.z }) < 0;
}

// A mesh in a model, with the name of its node.
struct SModelPart {
    CFastString Name;
    GmBoxAligned Box; // in the model
    CPlugModelMesh* Mesh;

    float GetVolume() const { return 8 * Box.HalfDiag.x * Box.HalfDiag.y * Box.HalfDiag.z; }
};

static std::vector<SModelPart> ListModelParts(CPlugModelTree& model)
{
    std::vector<SModelPart> parts;
    SPlugModelTreeIterator walk(model);
    while (CPlugModelTree* const node = walk.Next())
        for (const auto& [lodMesh, location] : node->LodMeshes) {
            CPlugModelMesh& mesh = *lodMesh->Levels[0].Meshes[0].Nod;
            GmBoxAligned box = GmBoxAligned().SetAroundPoints(mesh.Positions);
            box.Transform(GmIso4(location).MultLeft(node->GetGlobalLocation()));
            parts.push_back({ node->Id.GetText(), box, &mesh });
        }
    return parts;
}

// Warns of parts that show their inside. This may be meant so for a room or a sky, in which a player can stand. It may
// also be meant so for a part that lies in another one or close around it, and fills a tenth of it: the cabin of a car,
// the inner side of a bottle, or an outline. A part with the size and the materials of another one is probably its
// mirrored copy: it is no room, and has to fill half of the part around it.
static void NoteInsideOutMeshes(CPlugModelTree& model)
{
    std::vector<SModelPart> parts = ListModelParts(model);
    const auto isRight = [](const SModelPart& part) { return !ShowsInside(*part.Mesh); };
    const auto insideOut = std::ranges::stable_partition(parts, isRight);
    const std::span<const SModelPart> others(parts.begin(), insideOut.begin());
    for (const SModelPart& part : insideOut) {
        const GmVec3 half = part.Box.HalfDiag;
        const bool isCopy = std::ranges::any_of(others, [&](const SModelPart& other) {
            return Length(half - other.Box.HalfDiag) < 0.001f * Length(half) &&
                   std::ranges::equal(part.Mesh->Materials, other.Mesh->Materials, {}, &SPlugModelMeshMaterial::Name,
                                      &SPlugModelMeshMaterial::Name);
        });
        const auto belongsTo = [&](const SModelPart& other) {
            return part.Box.IsInside({ other.Box.Center, other.Box.HalfDiag * 1.2f }) &&
                   part.GetVolume() > (isCopy ? 0.5f : 0.1f) * other.GetVolume();
        };
        const bool isRoom = !isCopy && half.y > 1 && std::min(half.x, half.z) > 0.5f; // 2 m high, 1 m wide
        if (isRoom || std::ranges::any_of(others, belongsTo)) continue;
        const CWarningPlace place("node \"" + part.Name + "\"");
        WarnOfFlaw("A part shows its inside, because its faces point inwards: apply its scale, then recalculate its "
                   "normals (in Blender, Mesh > Normals > Recalculate Outside).");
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
