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
#include "plug/model/mesh/cleaning.h"
#include "plug/model/mesh/splitting.h"
#include "plug/model/model_lod_mesh.h"
#include "plug/model/model_mesh.h"
#include "system/paths.h"

#include <algorithm>
#include <functional>
#include <set>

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

// Returns whether a mesh has no large holes.
static bool IsClosed(CPlugModelMesh& mesh)
{
    GmVec3 sum;
    float area = 0;
    mesh.ForEachPolygon([&](u32, std::span<const u32> vertices) {
        const auto corner = [&](size_t i) { return mesh.Positions[vertices[i]] - mesh.Positions[vertices[0]]; };
        for (size_t i = 2; i < vertices.size(); ++i) {
            const GmVec3 face = Cross(corner(i - 1), corner(i));
            sum += face;
            area += Length(face);
        }
    });
    return Length(sum) < 0.01f * area;
}

// Returns whether a mesh is closed, but has its faces turned inwards. This happens to mirrored parts when their scale
// is applied.
static bool ShowsInside(CPlugModelMesh& mesh)
{
    if (!IsClosed(mesh)) return false;
    const GmBoxAligned own = GmBoxAligned().SetAroundPoints(mesh.Positions);
    GmVec3 volume; // as measured along each axis; less along an axis that leads through openings, as in a pipe
    GmVec3 bulk;   // like `volume`, but faces that are turned outwards do not count against the others
    float area = 0;
    mesh.ForEachPolygon([&](u32, std::span<const u32> vertices) {
        const auto corner = [&](size_t i) { return mesh.Positions[vertices[i]] - own.Center; };
        for (size_t i = 2; i < vertices.size(); ++i) {
            const GmVec3 face = Cross(corner(i - 1) - corner(0), corner(i) - corner(0));
            const GmVec3 filled = Scaled(face, corner(0) + corner(i - 1) + corner(i));
            area += Length(face);
            volume += filled;
            bulk += Abs(filled);
        }
    });
    const auto [lowest, highest] = std::minmax({ volume.x, volume.y, volume.z }); // not equal in an open passage
    const GmVec3 rest = volume + bulk * 0.5f; // not below 0 if the mesh has a shell around it that is turned inwards
    return highest < 0.95f * lowest && highest < -0.01f * area * Length(own.HalfDiag) &&
           std::min({ rest.x, rest.y, rest.z }) < 0;
}

// Returns whether nothing is left of a piece when it is converted, because it is as thin as a wire. `location` is its
// place in the model.
static bool GetsLost(CPlugModelMesh& piece, const GmIso4& location)
{
    constexpr float kThin = 0.01f; // in metres; thicker pieces never vanish
    const float scale = GetScaleInModel(location);
    const GmVec3 size = GmBoxAligned().SetAroundPoints(piece.Positions).HalfDiag * (2 * scale);
    const float thickness = std::max(std::min(size.x, size.y), std::min(std::max(size.x, size.y), size.z));
    if (thickness > kThin || !IsClosed(piece)) return false;
    CleanMesh(piece, {}, scale);
    return piece.GetPolyCount() == 0;
}

// A mesh in a model or, if the mesh has several pieces that are not connected, one of these.
struct SModelPart {
    CFastString Name; // of the node
    bool IsPiece;
    GmBoxAligned Box; // in the model
    bool ShowsInside;
    std::vector<SPlugModelMeshMaterial> Materials;

    float GetVolume() const { return 8 * Box.HalfDiag.x * Box.HalfDiag.y * Box.HalfDiag.z; }
};

// Also warns of pieces that are too thin. Lists no pieces if there are very many, such as the leaves of a tree.
static std::vector<SModelPart> ListModelParts(CPlugModelTree& model)
{
    constexpr size_t kManyParts = 5000;
    std::vector<SModelPart> parts;
    std::set<const CPlugModelMesh*> known;
    SPlugModelTreeIterator walk(model);
    while (CPlugModelTree* const node = walk.Next())
        for (const auto& [lodMesh, location] : node->LodMeshes) {
            const GmIso4 place = GmIso4(location).MultLeft(node->GetGlobalLocation());
            const auto add = [&](CPlugModelMesh& mesh, bool isPiece) {
                const GmBoxAligned box = GmBoxAligned().SetAroundPoints(mesh.Positions).Transform(place);
                parts.push_back({ node->Id.GetText(), isPiece, box, ShowsInside(mesh), mesh.Materials });
            };
            CPlugModelMesh& mesh = *lodMesh->Levels[0].Meshes[0].Nod;
            add(mesh, false);
            if (!known.insert(&mesh).second) continue; // another node has shown the same mesh
            CMeshSplitter splitter(mesh);
            const std::vector<SMeshSelection> pieces = splitter.SelectPieces();
            if (pieces.size() < 2 || parts.size() + pieces.size() > kManyParts) continue;
            bool losesPieces = false;
            for (const SMeshSelection& selection : pieces) {
                const CMwNodRef<CPlugModelMesh> piece = splitter.Extract(selection);
                add(*piece, true);
                losesPieces = losesPieces || GetsLost(*piece, place); // changes the piece
            }
            if (!losesPieces) continue;
            const CWarningPlace nodePlace("node \"" + node->Id.GetText() + "\"");
            Warn("Thin pieces of it are lost, because vertices within 3 mm of each other become one.");
        }
    return parts;
}

// Warns of parts that show their inside. This may be meant so for a room or a sky, in which a player can stand. It may
// also be meant so for a part that lies in another one or close around it, and fills a tenth of it: the cabin of a car,
// the inner side of a bottle, or an outline. A part with the size and the materials of another one is probably its
// mirrored copy: it is no room, and has to fill more than half of the part around it. Of the pieces of a mesh, only
// such copies count.
static void NoteInsideOutMeshes(CPlugModelTree& model)
{
    std::vector<SModelPart> parts = ListModelParts(model);
    const auto insideOut = std::ranges::stable_partition(parts, std::logical_not(), &SModelPart::ShowsInside);
    const std::span<const SModelPart> others(parts.begin(), insideOut.begin());
    for (const SModelPart& part : insideOut) {
        const GmVec3 half = part.Box.HalfDiag;
        const bool isCopy = std::ranges::any_of(others, [&](const SModelPart& other) {
            return Length(half - other.Box.HalfDiag) < 0.001f * Length(half) &&
                   std::ranges::equal(part.Materials, other.Materials, {}, &SPlugModelMeshMaterial::Name,
                                      &SPlugModelMeshMaterial::Name);
        });
        const auto belongsTo = [&](const SModelPart& other) {
            return part.Box.IsInside({ other.Box.Center, other.Box.HalfDiag * 1.2f }) &&
                   part.GetVolume() > (isCopy ? 0.6f : 0.1f) * other.GetVolume();
        };
        const bool isRoom = !isCopy && half.y > 1 && std::min(half.x, half.z) > 0.5f; // 2 m high, 1 m wide
        if (isRoom || (part.IsPiece && !isCopy) || std::ranges::any_of(others, belongsTo)) continue;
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
