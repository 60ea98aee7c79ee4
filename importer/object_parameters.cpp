/*
 * Applies an XML file to an item. LoadObjectXml parses the file and walks the root's child
 * elements in document order, writing the values straight into the item. Misspelled names and
 * unreadable numbers outside a Pivot only cause warnings, while a file that cannot be opened or
 * parsed, or a bad Pivot, ends the load with false. Pivots can also be made from the box of the
 * item's mesh, so the item needs its VisModelStatic before the load.
 */
#include "importer/object_parameters.h"

#include "core/text/format.h"
#include "importer/warnings.h"
#include "platform/files.h"
#include "plug/anim/anim_file.h"
#include "plug/geometry/solid2_model.h"
#include "plug/physics/map_object_models.h"
#include "system/xml_values.h"

#include <algorithm>

// If the attribute is there, warns that it cannot be read and is left out. Always returns false, so that callers can
// return the result.
static bool NoteUnread(const TiXmlElement& element, const char* name)
{
    if (const char* const text = element.Attribute(name))
        Warn(element.ValueStr() + " " + name + "=\"" + text +
             "\" is left out: write numbers with blanks between them.");
    return false;
}

// Warns of elements and attributes that are not known. Upper and lower case matter.
static void NoteUnknown(const TiXmlElement& element)
{
    // An element handled in LoadObjectXml needs its row here too, or the artist is told that it is
    // left out although it is read. Pivot children are not checked against this table.
    constexpr std::pair<const char*, std::string_view> kKnown[] = { { "Pivots", "Gen" },
                                                                    { "Cube", "Center Size" },
                                                                    { "GridSnap", "HStep VStep HOffset VOffset" } };
    const auto known = std::ranges::find(kKnown, element.ValueStr(), &std::pair<const char*, std::string_view>::first);
    if (known == std::end(kKnown))
        return Warn(element.ValueStr() + " is left out, because it is unknown: see samples/Kyrel/Crate.xml.");
    // Whole words are compared, because a search in the joined text would also accept "Step" as a
    // part of "HStep".
    for (const TiXmlAttribute* each = element.FirstAttribute(); each; each = each->Next())
        if (std::ranges::count(Split(known->second, " ", true), each->NameTStr()) == 0)
            Warn(element.ValueStr() + " " + each->Name() + " is left out: it can have " + CFastString(known->second) +
                 ".");
}

static bool ReadFloat(const TiXmlElement& element, const char* name, float* value)
{
    // NoteUnread runs only when the read has failed. It stays silent if the attribute is absent,
    // so a false result means either absent or unreadable.
    return XmlGetAttributeFloat(element, name, value) || NoteUnread(element, name);
}

// Adds a pivot at the middle of each side of the item's box. An item with an animation file gets no pivots: a warning
// tells the artist what to write to get the same ones. This matters because maps store the number of the pivot on which
// an item stands. Without its pivots, the item would stand elsewhere.
static void AddBoxPivots(CGameCtnObjectInfo& item)
{
    // The mesh is either VisModelStatic itself or the Solid within an animated model. If neither
    // cast finds a mesh, there is no box and no pivot is added.
    const auto* const animated = dynamic_cast<const CPlugMapObjectVisModel*>(item.VisModelStatic.Get());
    const CMwNod* const model = animated ? animated->Solid.Get() : item.VisModelStatic.Get();
    const auto* const mesh = dynamic_cast<const CPlugSolid2Model*>(model);
    if (!mesh) return;
    const bool hasAnimationFile = animated && animated->AnimFile && animated->AnimFile->Fid;
    const GmBoxAligned box = mesh->GetBox();
    CFastString leftOut;
    // The order sets the pivot numbers: low then high side on x, then y, then z. With center (0,
    // 1, 0) and half sizes (2, 1, 3), the first is (-2, 1, 0), the third (0, 0, 0) and the last
    // (0, 1, 3).
    for (u32 axis = 0; axis < 3; ++axis)
        for (const float side : { -1.f, 1.f }) {
            GmVec3 pivot = box.Center;
            pivot[axis] += side * box.HalfDiag[axis];
            if (hasAnimationFile)
                leftOut += Format("<Pivot Pos=\"%g %g %g\"/>", pivot.x, pivot.y, pivot.z);
            else
                item.PivotPositions.push_back(pivot);
        }
    if (hasAnimationFile)
        Warn("Pivots Gen adds no pivots to an item with an .Anim.kvz file, so the item may sink into the ground on "
             "maps. " +
             ("Take Gen out, and write this before Pivots: <Pivots>" + leftOut) + "</Pivots>");
}

static bool ReadPivots(const TiXmlElement& pivots, CGameCtnObjectInfo& item)
{
    // Generated pivots are added before the Pivot children of the same element, so those children
    // are numbered after them.
    const char* const gen = pivots.Attribute("Gen");
    if (gen && std::string_view(gen) == "FromBoxFaceCenters")
        AddBoxPivots(item);
    else if (gen)
        Warn("Pivots Gen is left out: it can only be FromBoxFaceCenters.");
    for (const TiXmlElement* pivot = pivots.FirstChildElement("Pivot"); pivot;
         pivot = pivot->NextSiblingElement("Pivot")) {
        GmVec3 position;
        // Unlike the other values, a Pos that cannot be read stops the whole load. Pivots added
        // before it stay in the item.
        if (!XmlGetAttributeVec3(*pivot, "Pos", &position)) return false;
        item.PivotPositions.push_back(position);
    }
    return true;
}

bool LoadObjectXml(const CSystemFid& file, CGameCtnObjectInfo& item, CFastStringInt* message)
{
    const std::unique_ptr<CClassicBuffer> buffer = file.OpenForReading();
    if (!buffer) {
        *message += u"Failed to open xml Anim file\r\n";
        return false;
    }
    CXmlTree document;
    // A document without a root element counts as a failed parse too, which makes the dereference
    // of RootElement below valid.
    if (!document.LoadFromBuffer(*buffer) || !document.RootElement()) {
        *message = FromUtf8(HostPath(file.GetFullFileName())) +
                   Widen(Format("\r\nFailed to parse xml file (row %d, column %d) :%s.\r\n", document.ErrorRow(),
                                document.ErrorCol(), document.ErrorDesc()));
        return false;
    }
    const TiXmlElement& root = *document.RootElement();
    for (const TiXmlElement* element = root.FirstChildElement(); element; element = element->NextSiblingElement()) {
        const std::string_view name = element->Value();
        NoteUnknown(*element);
        // ReadPivots fills the item as part of this condition, and the left side keeps it from
        // running for other elements.
        if (name == "Pivots" && !ReadPivots(*element, item)) {
            WarnOfFault(ToUtf8(file.FileName) +
                        " : a Pivot needs three numbers with blanks between them, as in <Pivot Pos=\"0.5 0 0.5\"/>.");
            *message += u"\r\nFailed to parse Pivot.\r\n";
            return false;
        }
        if (name == "Cube") {
            if (!XmlGetAttributeVec3(*element, "Center", &item.CubeCenter)) NoteUnread(*element, "Center");
            // One number gives all three sides: Size="2" makes a cube of 2 by 2 by 2. If it is not
            // read, CubeSize keeps its value.
            if (float size; ReadFloat(*element, "Size", &size)) item.CubeSize = { size, size, size };
        }
        if (name == "GridSnap") {
            ReadFloat(*element, "HStep", &item.GridHorizontalSize);
            ReadFloat(*element, "VStep", &item.GridVerticalSize);
            // The horizontal offset holds for both x and z, so z follows x only when a new value
            // has been read.
            if (ReadFloat(*element, "HOffset", &item.GridOffset.x)) item.GridOffset.z = item.GridOffset.x;
            ReadFloat(*element, "VOffset", &item.GridOffset.y);
        }
    }
    const char* const author = root.Attribute("AuthorName");
    // The item keeps its present author unless the attribute gives an assigned id.
    if (const CMwId id(author ? author : ""); id.IsAssigned()) item.Ident.Author = id;
    return true;
}
