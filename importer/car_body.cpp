#include "importer/car_body.h"

#include "core/text/format.h"
#include "importer/notes.h"
#include "importer/part_names.h"
#include "plug/geometry/solid.h"
#include "plug/geometry/tree.h"
#include "plug/vehicle/vehicle_body.h"
#include "plug/vehicle/vehicle_body_trees.h"
#include "system/fid.h"
#include "system/paths.h"
#include "system/xml_values.h"

#include <algorithm>

namespace {

CFastString Quote(const CPlugTree& part) { return '"' + CFastString(part.Name.GetText()) + '"'; }

// "sFLWheel" and "@sFLWheel" are the "FLWheel" of the car.
std::string_view GetPieceName(std::string_view part)
{
    part.remove_prefix(part.starts_with('@'));
    return part.substr(std::min<size_t>(part.size(), 1));
}

// Cars are made of what has no parent.
void NoteHangingParts(CPlugTree& part)
{
    CFastString names;
    for (const CPlugTree* below : part.GetHierarchy()) {
        const bool isOfSeveralMaterials = !part.Visual && below->Name.GetText().starts_with(part.Name.GetText() + "_");
        if (below != &part && !isOfSeveralMaterials) names += (names.empty() ? "" : ", ") + Quote(*below);
    }
    if (!names.empty())
        Note("no car shows what hangs below " + Quote(part) + ": " + names +
             ". Clear their parents, and keep their places (in Blender, Object > Parent > Clear and Keep " +
             "Transformation).");
}

// What the game moves or lights, and the word by which artists may mean it under another name.
constexpr struct {
    std::string_view Word;
    bool IsPiece; // with a letter before the name
    std::initializer_list<std::string_view> Names;
} kWorkingParts[] = {
    { "wheel", true, { "FLWheel", "FRWheel", "RLWheel", "RRWheel" } },
    { "door", true, { "LDoor", "RDoor" } },
    { "hood", true, { "Hood" } },
    { "bonnet", true, { "Hood" } },
    { "trunk", true, { "Trunk" } },
    { "boot", true, { "Trunk" } },
    { "light", false, { "FLLight", "FRLight", "RLLight", "RRLight" } },
    { "exhaust", false, { "Exhaust1" } },
};

void NoteIdleParts(std::span<const CMwNodRef<CPlugTree>> parts)
{
    for (const auto& [word, isPiece, names] : kWorkingParts) {
        const auto isNamed = [&](const CPlugTree& part, std::string_view name) {
            const CFastString text = part.Name.GetText();
            return isPiece ? GetPieceName(text) == name : text.starts_with(name);
        };
        CFastString missing;
        for (const std::string_view name : names)
            if (std::ranges::none_of(parts, [&](const auto& part) { return isNamed(*part, name); }))
                missing += (missing.empty() ? "" : ", ") + CFastString(isPiece ? "s" : "").append(name);
        if (missing.empty()) continue;
        for (const auto& part : parts)
            if (FindWord(part->Name.GetText(), word) != std::string_view::npos &&
                std::ranges::none_of(names, [&](std::string_view name) { return isNamed(*part, name); }))
                Note(Quote(*part) + " is shown and does nothing. The car has no " + missing + '.');
    }
}

// Closed, but with all faces turned inwards: as those of a mirrored part are when its scale is applied.
bool ShowsInside(const CPlugTree& part)
{
    const auto* const visual = dynamic_cast<const CPlugVisualIndexedTriangles*>(part.Visual.Get());
    if (!visual || !visual->VertexStreams.empty()) return false;
    const std::span<const SPlugVisual3DVertex> vertices = visual->GetVertexArray();
    const std::span<const u16> indices = visual->GetIndexArray();
    const GmBoxAligned box = visual->GetBBox();
    GmVec3 sum;
    float area = 0, volume = 0;
    for (size_t i = 0; i + 2 < indices.size(); i += 3) {
        const auto corner = [&](size_t offset) { return vertices[indices[i + offset]].Pos - box.Center; };
        const GmVec3 face = Cross(corner(1) - corner(0), corner(2) - corner(0));
        sum += face;
        area += Length(face);
        volume += Dot(face, corner(0));
    }
    return Length(sum) < 0.01f * area && volume < -0.01f * area * Length(box.HalfDiag);
}

// Wheels turn about the origins of their nodes.
void CheckPart(const CPlugTree& part)
{
    if (ShowsInside(part))
        Note(Quote(part) +
             " shows its inside: apply its scale, then recalculate its normals (in Blender, Mesh > Normals > " +
             "Recalculate Outside).");
    if (!CFastString(part.Name.GetText()).ends_with("Wheel")) return;
    const GmVec3 offset = Abs(part.Location.Transl - part.BBox.Center), half = part.BBox.HalfDiag;
    if (offset.y > half.y / 4 || offset.z > half.z / 4)
        Note(Quote(part) + " does not turn about its middle: set its origin there (in Blender, Object > Set Origin > " +
             "Origin to Geometry), and do not apply its location. FBX files lose origins: export Collada or .3ds.");
}

void CheckHinge(const TiXmlElement& part)
{
    for (const TiXmlElement* value = part.FirstChildElement(); value; value = value->NextSiblingElement()) {
        const CFastString name = value->ValueStr();
        float numbers[3];
        if (name == "axis" || name == "dir") {
            if (!XmlGetTextFloats(*value, numbers))
                Note(name + " is left out: write three numbers with blanks between.");
        } else if (name != "minangle" && name != "maxangle")
            Note(name + " is left out: a part can have axis, dir, minangle and maxangle.");
        else if (!XmlGetTextFloats(*value, std::span(numbers).first(1)) || std::fabs(numbers[0]) > 2 * kPi)
            Note(name + " is a number of radians: 1.57 are 90 degrees.");
    }
}

bool LooksAlongZ(const CPlugTree& car)
{
    const auto find = [&](std::string_view piece) {
        const auto found = std::ranges::find_if(
            car.GetChilds(), [&](const auto& part) { return GetPieceName(part->Name.GetText()) == piece; });
        return found == car.GetChilds().end() ? nullptr : found->Get();
    };
    const CPlugTree *const front = find("FLWheel"), *const rear = find("RLWheel");
    const GmVec3 half = car.BBox.HalfDiag;
    return half.z >= std::max(half.x, half.y) && (!front || !rear || front->BBox.Center.z >= rear->BBox.Center.z);
}

} // namespace

void CheckCarBody(const CPlugSolid& solid)
{
    const CFastStringInt& name = solid.Fid->FileName;
    const CNotePlace place(ToUtf8(name));
    const auto faults = FindVehicleBodyFaults(PathStripAllExtensions(name), solid);
    if (!faults) return Note("no car shows it: bodies are named MainBody, MainBodyHigh and MainBodyVeryHigh.");
    if (!faults->empty())
        Note(*faults + " Players may see the game's own car: see the README, \"Packing a car skin\".");
    const CPlugTree* const car = solid.GetTree();
    if (!car) return;
    if (!LooksAlongZ(*car))
        Note("the car has to look along z, with y up. In Blender, let it look along -Y, and export Collada with "
             "\"Apply Global Orientation\", \"-Z\" forward and \"Y\" up, but .3ds with z up.");
    for (const auto& part : car->GetChilds()) {
        NoteHangingParts(*part);
        CheckPart(*part);
    }
    NoteIdleParts(car->GetChilds());
}

void CheckCarDescription(CClassicBuffer& file)
{
    const CNotePlace place("Desc.xml");
    CXmlTree description;
    if (!description.LoadFromBuffer(file) || !description.RootElement())
        return Note(Format("no car reads it: %s (line %d)", description.ErrorDesc(), description.ErrorRow()));
    const TiXmlElement* part = description.RootElement()->FirstChildElement();
    for (; part; part = part->NextSiblingElement()) {
        const char* const name = part->Attribute("name");
        if (part->ValueStr() == "part" && name && std::ranges::count(kVehiclePartNames, std::string_view(name)))
            CheckHinge(*part);
        else
            Note(part->ValueStr() + " \"" + (name ? name : "") +
                 "\" is left out: there can be a part named LDoor, RDoor, Hood and Trunk.");
    }
}
