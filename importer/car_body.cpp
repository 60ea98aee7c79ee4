#include "importer/car_body.h"

#include "core/text/format.h"
#include "importer/import_solid.h"
#include "importer/part_names.h"
#include "importer/warnings.h"
#include "plug/geometry/solid.h"
#include "plug/geometry/tree.h"
#include "plug/vehicle/vehicle_body.h"
#include "plug/vehicle/vehicle_body_trees.h"
#include "system/fid.h"
#include "system/paths.h"
#include "system/xml_values.h"

#include <algorithm>
#include <cstring>

namespace {

CFastString Quote(const CPlugTree& part) { return '"' + CFastString(part.Name.GetText()) + '"'; }

void AddToList(CFastString& list, const CFastString& name) { list += (list.empty() ? "" : ", ") + name; }

CFastString GetName(const CPlugTree& part) { return GetModernTreeName(part.Name).GetText(); }

// Returns the name of a part without the letter of its material: "FLWheel" for both "sFLWheel" and "@sFLWheel".
CFastString GetPieceName(const CPlugTree& part)
{
    const CFastString name = GetName(part);
    return name.substr(std::min<size_t>(name.size(), name.starts_with('@') ? 2 : 1));
}

const CPlugTree* FindPiece(const CPlugTree& car, std::string_view piece)
{
    const auto found = std::ranges::find(car.GetChilds(), piece, [](const auto& part) { return GetPieceName(*part); });
    return found == car.GetChilds().end() ? nullptr : found->Get();
}

// Returns whether a part is a wheel, or one that opens. Parts below such a part are meant to move with it.
bool IsMoving(const CPlugTree& part)
{
    const CFastString piece = GetPieceName(part);
    return piece.ends_with("Wheel") || std::ranges::count(kVehiclePartNames, std::string_view(piece));
}

// Returns whether `tree` was cut off a mesh that has several materials or too many vertices. Such trees lie below the
// node of the mesh, and have no places of their own.
bool IsSplitOff(const CPlugTree& tree) { return tree.Visual && !tree.Flags.UseLocation; }

// Warns the artist of parts that hang below `part`: no car shows them, because cars are made of parts without a parent.
// Also warns if `part` does not fit into one mesh.
void NoteHangingParts(CPlugTree& part)
{
    CFastString names;
    bool hasMoving = false;
    for (const CPlugTree* below : part.GetHierarchy()) {
        if (below != &part && !IsSplitOff(*below)) AddToList(names, Quote(*below));
        hasMoving |= IsMoving(*below) && !below->GetChilds().empty();
    }
    if (std::ranges::any_of(part.GetChilds(), [](const auto& child) { return IsSplitOff(*child); }))
        Warn(Quote(part) + " does not fit into one mesh: a part can only have one material, and all parts whose names "
                           "begin with the same letter can only have 65,535 vertices together.");
    if (!names.empty())
        Warn("cars do not show the parts below " + Quote(part) + ": " + names +
             ". Clear their parents, but keep their places (in Blender, Object > Parent > Clear and Keep "
             "Transformation)." +
             (hasMoving ? " Name a part \"dLDoor\" if it shall move with \"sLDoor\"." : ""));
}

constexpr std::initializer_list<std::string_view> kWheels = { "FLWheel", "FRWheel", "RLWheel", "RRWheel" };

// The names by which cars find some of their parts. If a car lacks one of the Names, and another part has the Word in
// its name, the artist has probably misnamed that part.
constexpr struct {
    std::string_view Word;
    bool IsPiece; // a letter comes before each of the Names, as in "sLDoor"
    std::initializer_list<std::string_view> Names;
} kWorkingParts[] = {
    { "wheel", true, kWheels },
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
            return isPiece ? GetPieceName(part) == name : GetName(part).starts_with(name);
        };
        CFastString missing, others;
        for (const std::string_view name : names)
            if (std::ranges::none_of(parts, [&](const auto& part) { return isNamed(*part, name); }))
                AddToList(missing, CFastString(isPiece ? "s" : "").append(name));
        for (const auto& part : parts)
            if (FindTextInName(part->Name.GetText(), word) != std::string_view::npos && !isNamed(*part, "LightFProj") &&
                std::ranges::none_of(names, [&](std::string_view name) { return isNamed(*part, name); }))
                AddToList(others, Quote(*part));
        if (!missing.empty() && !others.empty())
            Warn("the car has no " + missing + ". If one of these parts is meant to be that, rename it: " + others);
    }
}

// Checks the origin of a part. Wheels turn about their origin. Parts that open need their origin at the hinge: at an
// edge of the part, or a little beside it.
void CheckOrigin(const CPlugTree& part)
{
    const GmVec3 offset = Abs(part.Location.Transl - part.BBox.Center), half = part.BBox.HalfDiag;
    const CFastString name = GetName(part);
    CFastString fault;
    if (std::ranges::count(kWheels, std::string_view(GetPieceName(part)))) {
        if (offset.y > half.y / 4 || offset.z > half.z / 4)
            fault = " does not turn about its middle: set its origin there (in Blender, Object > Set Origin > Origin "
                    "to Geometry)";
    } else if (name.starts_with('s') && std::ranges::count(kVehiclePartNames, std::string_view(name).substr(1))) {
        constexpr float kBeside = 0.15f;
        // A door turns about an upright axis, other parts about one across the car. The origin may lie anywhere along
        // that axis.
        const bool isDoor = name.ends_with("Door");
        const bool isFar =
            offset.z > half.z + kBeside || (isDoor ? offset.x > half.x + kBeside : offset.y > half.y + kBeside);
        if (isFar || (offset.y < half.y / 2 && offset.z < half.z / 2))
            fault = " opens about its origin, which is not at its hinge: set it there (in Blender, put the 3D cursor "
                    "at the hinge, then Object > Set Origin > Origin to 3D Cursor)";
    }
    if (!fault.empty())
        Warn(Quote(part) + fault + ", and do not apply its location. FBX files lose origins: export Collada or .3ds.");
}

// Doors open by default about the y axes of their nodes, hood and trunk about x. The front light shines along z.
void CheckTurn(const CPlugTree& part)
{
    const CFastString name = GetName(part);
    const GmIso4 place = GetPlaceWithoutScale(part.Location);
    float upright = 1;
    if (name == "sLDoor" || name == "sRDoor")
        upright = place.GetAxisY().y;
    else if (name == "sHood" || name == "sTrunk")
        upright = place.GetAxisX().x;
    else if (name == "LightFProj")
        upright = place.GetAxisZ().z;
    if (upright < 0.7f) // some hinges are a little inclined
        Warn(Quote(part) + (name[0] == 's' ? " opens" : " shines") +
             " in the wrong direction, because its node is turned: apply its rotation (in Blender, Object > Apply > "
             "Rotation), and export Collada with \"Apply Global Orientation\".");
}

void CheckHinge(const TiXmlElement& part)
{
    for (const TiXmlElement* value = part.FirstChildElement(); value; value = value->NextSiblingElement()) {
        const CFastString name = value->ValueStr();
        float numbers[3];
        if (name == "axis" || name == "dir") {
            if (!XmlGetTextFloats(*value, numbers))
                Warn(name + " is left out: write three numbers with blanks between.");
        } else if (name != "minangle" && name != "maxangle")
            Warn(name + " is left out: a part can have axis, dir, minangle and maxangle.");
        else if (const char* const text = value->GetText(); text && std::strchr(text, ','))
            Warn(name + " \"" + text + "\" is only read up to the comma: write a point instead.");
        else if (!XmlGetTextFloats(*value, std::span(numbers).first(1)) || std::fabs(numbers[0]) > 2 * kPi)
            Warn(name + " has to be a number in radians: 90 degrees are 1.57.");
    }
}

// Returns the box of a car without its damaged parts, because these may stand beside the car in the file.
GmBoxAligned GetIntactBox(CPlugTree& car)
{
    GmBoxAligned box;
    for (const CPlugTree* tree : car.GetHierarchy()) {
        if (!tree->Visual || GetName(*tree).starts_with('@')) continue;
        const SPlugVisualFrame intact = GetIntactFrame(*tree->Visual);
        GmBoxAligned ofTree = tree->Visual->GetVertexRangeBBox(intact.FirstVertex, intact.VertexCount);
        box.AddBox(ofTree.Transform(tree->GetLocationToAncestor()));
    }
    return box;
}

bool LooksAlongZ(CPlugTree& car)
{
    const CPlugTree *const front = FindPiece(car, "FLWheel"), *const rear = FindPiece(car, "RLWheel");
    const GmVec3 half = GetIntactBox(car).HalfDiag;
    return half.z >= std::max(half.x, half.y) && (!front || !rear || front->BBox.Center.z >= rear->BBox.Center.z);
}

bool HasSidesSwapped(const CPlugTree& car)
{
    const CPlugTree *const left = FindPiece(car, "FLWheel"), *const right = FindPiece(car, "FRWheel");
    return left && right && left->BBox.Center.x < right->BBox.Center.x;
}

} // namespace

SResult CheckCarBody(const CPlugSolid& solid)
{
    const CFastStringInt& name = solid.Fid->FileName;
    const CWarningPlace place(ToUtf8(name));
    const auto faults = FindFaultsIfVehicleBody(PathStripAllExtensions(name), solid);
    if (!faults) {
        Warn("cars do not show this mesh: the body of a car has to be named MainBody, MainBodyHigh or "
             "MainBodyVeryHigh.");
        return {};
    }
    if (!ShowsSomething(solid)) return { FormatArgs("Failed to add \"%1\": there is no mesh in it", { name }) };
    if (!faults->empty())
        Warn(*faults + " Players may see the game's own car instead: see doc/artists.md, \"Packing a car skin\".");
    CPlugTree* const car = solid.GetTree();
    if (!LooksAlongZ(*car))
        Warn(
            "the front of the car has to point along z, and its top along y. In Blender, let the front point along -Y, "
            "and export Collada with \"Apply Global Orientation\", \"-Z\" forward and \"Y\" up, or .3ds with z up.");
    else if (HasSidesSwapped(*car))
        Warn("\"sFLWheel\" is on the right: left and right are those of the driver.");
    for (const auto& part : car->GetChilds()) {
        NoteHangingParts(*part);
        CheckOrigin(*part);
        CheckTurn(*part);
    }
    NoteIdleParts(car->GetChilds());
    return {};
}

void CheckCarDescription(CClassicBuffer& file)
{
    const CWarningPlace place("Desc.xml");
    CXmlTree description;
    if (!description.LoadFromBuffer(file) || !description.RootElement())
        return Warn(
            Format("cars cannot read this file: %s (line %d)", description.ErrorDesc(), description.ErrorRow()));
    const TiXmlElement* part = description.RootElement()->FirstChildElement();
    for (; part; part = part->NextSiblingElement()) {
        const char* const name = part->Attribute("name");
        if (part->ValueStr() == "part" && name && std::ranges::count(kVehiclePartNames, std::string_view(name)))
            CheckHinge(*part);
        else
            Warn(part->ValueStr() + " \"" + (name ? name : "") +
                 "\" is left out: only parts that are named LDoor, RDoor, Hood or Trunk are read.");
    }
}
