/*
 * Turns the text of a Collada document into a tree of nodes with triangle meshes. The entry
 * function at the end loads the XML and hands it to a reader object, which walks the children of
 * the root in file order: geometries become finished meshes, stored by id, and scenes and animated
 * nodes are noted until the scene element starts the recursion over nodes. Faults that end the
 * reading are thrown and become the caller's error text, while faults in single sources leave a
 * warning and an empty list. Counts and indices from the file are checked before they size a
 * buffer or address an array, and later steps rely on this.
 */
#include "importer/readers/reader_collada.h"

#include "core/text/format.h"
#include "importer/readers/collada_document.h"
#include "importer/readers/model_limits.h"
#include "importer/warnings.h"
#include "plug/model/mesh/triangulation.h"
#include "plug/model/model_lod_mesh.h"
#include "plug/model/model_mesh.h"

#include <algorithm>
#include <map>
#include <set>
#include <unordered_map>

namespace {

constexpr std::string_view kNoCount = "\"count\" attribute not found";
constexpr std::string_view kBadCorners = "Faile to read p";

// Ends the reading from any depth of the recursion. ReadColladaModel catches the exception and
// hands its text to the caller, so code after a call may rely on the condition that was checked.
[[noreturn]] void Fail(CFastStringInt reason) { throw CClassicBufferException{ 0, std::move(reason) }; }
[[noreturn]] void Fail(std::string_view reason) { Fail(WidenLatin1(reason)); }

// Calls `call` for each child element called `name`, or for all child elements if `name` is null.
template <class Do> void ForEach(const TiXmlElement* parent, const char* name, Do call)
{
    // The next sibling is looked up after `call` returns, so `call` must not remove the child from
    // the document. `parent` must not be null.
    for (const TiXmlElement* child = name ? parent->FirstChildElement(name) : parent->FirstChildElement(); child;
         child = name ? child->NextSiblingElement(name) : child->NextSiblingElement())
        call(child);
}

// A missing attribute and an empty one give the same empty view, so callers that must tell them
// apart ask the element itself. The view points into the document, and the maps of the reader keep
// such views as keys.
std::string_view GetAttribute(const TiXmlElement* element, const char* name)
{
    const char* const value = element->Attribute(name);
    return value ? std::string_view(value) : std::string_view();
}

// Accepts a null parent, so that ReadAsset can pass on a contributor element that may not exist.
std::string_view GetText(const TiXmlElement* parent, const char* child)
{
    const TiXmlElement* const element = parent ? parent->FirstChildElement(child) : nullptr;
    const char* const text = element ? element->GetText() : nullptr;
    return text ? std::string_view(text) : std::string_view();
}

// Vectors of two or three numbers. `Stride` is larger if the source has other numbers between them.
struct SVectors {
    // All numbers of the source, including those that the stride skips.
    std::vector<float> Numbers;
    // Count is the length of Numbers divided by Stride. It is 0 if the source could not be read,
    // so every index into such a list is refused.
    u32 Stride = 0, Count = 0;

    // The index is not checked here: it must be below Count. With a stride of 3, index 2 reads the
    // numbers 6 and 7.
    GmVec2 GetVec2(u32 index) const { return { Numbers[index * Stride], Numbers[index * Stride + 1] }; }
    GmVec3 GetVec3(u32 index) const
    {
        return { Numbers[index * Stride], Numbers[index * Stride + 1], Numbers[index * Stride + 2] };
    }
    void Normalize() // some programs write normals whose length is not 1
    {
        for (u32 i = 0; i < Count; ++i) {
            GmVec3 vector;
            // Copies the three floats at once, because Normalize would have to wait for three single copies.
            std::copy_n(&Numbers[i * Stride], 3, &vector.x);
            // If Normalize reports a failure, the numbers stay as they are.
            if (vector.Normalize()) std::copy_n(&vector.x, 3, &Numbers[i * Stride]);
        }
    }
};

// The vertices of a mesh that were made from one <source> element.
struct SVertexRange {
    // First is a place in the mesh's Positions, while indices in the file start at 0 for each
    // source. If an earlier source gave 8 vertices, First is 8 and index 3 of the next source
    // means position 11.
    u32 First = 0, Count = 0;
    const TiXmlElement* Element = nullptr; // the <vertices> element, which may name normals and UVs, too
};

// The polygons of one material: where the file has them, and what the numbers of their corners refer to.
struct SPrimitives {
    const TiXmlElement* Element;
    SVertexRange Vertices;
    // Once ReadCornerCounts has run, polygons without corners are no longer counted here.
    u32 PolyCount = 0;
    // NumbersPerCorner is the largest offset of an input plus one. Each offset is the place of one
    // index within the group of numbers that describes a corner.
    u32 NumbersPerCorner = 0, VertexOffset = 0, NormalOffset = 0;
    // Null if this part has no usable normals. The pointer leads into m_Vectors, so that map must
    // not be cleared before the polygons are read.
    const SVectors* Normals = nullptr;
    struct SUvLayer {
        const SVectors* Uvs;
        u32 Offset;
    };
    std::vector<SUvLayer> UvLayers = {};
    std::vector<u32> CornerCounts = {}; // corners of each polygon; empty: all are triangles
    // CornerCount is for a single <p> element, TriangleCount is the sum over all of them. Both
    // have 64 bits because sums of 32-bit counts from the file may not fit into 32.
    u64 CornerCount = 0, TriangleCount = 0;
};

// Has to run before SetCorner or any other use of the corner's indices, because the lists
// themselves check nothing. One index out of range ends the reading of the whole file.
void CheckCorner(const SPrimitives& primitives, const u32* numbers)
{
    const auto check = [&](u32 offset, u32 count) {
        if (numbers[offset] >= count) Fail(kBadCorners);
    };
    check(primitives.VertexOffset, primitives.Vertices.Count);
    if (primitives.Normals) check(primitives.NormalOffset, primitives.Normals->Count);
    for (const auto& [uvs, offset] : primitives.UvLayers) check(offset, uvs->Count);
}

// Writes one corner of a triangle. `place` counts corners over the whole mesh, not within the
// part. Without normals in this part, the normal is left for SetFlatNormals.
void SetCorner(CPlugModelMesh& mesh, u32 place, const SPrimitives& primitives, const u32* numbers)
{
    SPlugModelMeshPolyGroup& lists = mesh.PolyGroups[0];
    lists.VertexIndices[place] = primitives.Vertices.First + numbers[primitives.VertexOffset];
    if (primitives.Normals) lists.Normals[place] = primitives.Normals->GetVec3(numbers[primitives.NormalOffset]);
    // The layers of a corner lie side by side: with 2 layers, corner 5 starts at entry 10. The
    // step uses the layer count of the mesh, which may be larger than that of this part; the
    // entries of the further layers are not written.
    GmVec2* uv = lists.UvsByCorner.data() + size_t(place) * mesh.PolyFormat.UvLayerCount();
    for (const auto& [uvs, offset] : primitives.UvLayers) *uv++ = uvs->GetVec2(numbers[offset]);
}

// Gives a triangle normals that stand at right angles to it. This is for parts of a mesh that have no normals in the
// file, while other parts have some.
void SetFlatNormals(CPlugModelMesh& mesh, u32 place)
{
    // The three vertex indices must already be set, as the positions are looked up through them.
    // The corners (0, 0, 0), (1, 0, 0) and (0, 1, 0) give the normal (0, 0, 1), so the order of
    // the corners decides the side.
    SPlugModelMeshPolyGroup& lists = mesh.PolyGroups[0];
    const auto positionOf = [&](u32 corner) { return mesh.Positions[lists.VertexIndices[place + corner]]; };
    GmVec3 flat = Cross(positionOf(1) - positionOf(0), positionOf(2) - positionOf(0));
    flat.Normalize();
    std::fill_n(&lists.Normals[place], 3, flat);
}

// Warns that some meshes of the file are left out. If they are all, the file fails for this reason.
void WarnOfMissingMeshes(const CFastString& text)
{
    WarnOfFlaw(text);
    NoteFault(text);
}

void NoteLeftOut(const CFastString& what)
{
    Warn(what + " left out: export matrices (in Blender, \"Transform\" has to be \"Matrix\"), or apply rotations and " +
         "scales before.");
}

// Returns whether an artist may have made an element without a mesh only to mark a place. Returns false for joints, and
// for nodes that hold other nodes, cameras, lights or skinned meshes.
bool IsPlace(const TiXmlElement* element)
{
    constexpr std::array kOthers{ "node", "instance_camera", "instance_light", "instance_controller", "instance_node" };
    // The test of the element's name matters because ReadNode also handles the <visual_scene>
    // element, which is no place that an artist marked.
    return element->ValueStr() == "node" && GetAttribute(element, "type") != "JOINT" &&
           std::ranges::none_of(kOthers, [&](const char* other) { return element->FirstChildElement(other); });
}

// An object reads one document once, as its maps and sums are never reset as a whole. The document
// must outlive it, because the maps hold pointers and views into it.
class CColladaReader {
public:
    explicit CColladaReader(const CColladaDocument& document) : m_Document(document) {}

    CMwNodRef<CPlugModelTree> Read();

    CFastStringInt Warning; // the last fault in the sources of meshes; such faults do not end the reading

private:
    void ReadAsset(const TiXmlElement* asset);
    void ReadAnimations(const TiXmlElement* element);
    void ReadGeometry(const TiXmlElement* geometry);
    const TiXmlElement* FindSource(const TiXmlElement* input);
    SVectors ReadVectors(const TiXmlElement* source, u32 size);
    const SVectors* ReadSharedVectors(const TiXmlElement* input, u32 size);
    SPrimitives ReadInputs(const TiXmlElement* element, const SVertexRange& vertices);
    SVertexRange AddVertices(const TiXmlElement* source, CPlugModelMesh& mesh);
    void ReadCornerCounts(SPrimitives& primitives);
    // `place` is how many corners of triangles were written to the mesh so far. The function adds the corners that it
    // writes.
    void ReadPolygons(const SPrimitives& primitives, CPlugModelMesh& mesh, u32* place);
    CMwNodRef<CPlugModelTree> ReadScene(const TiXmlElement* scene);
    CMwNodRef<CPlugModelTree> ReadNode(const TiXmlElement* element);
    void NoteSkipped(const TiXmlElement* node);
    template <size_t Count> bool ReadFloats(const TiXmlElement* element, std::array<float, Count>* numbers) const;

    const CColladaDocument& m_Document;
    // Metres per unit of the file. It scales vertices and the <translate> elements of nodes, but
    // not the translation in a <matrix>.
    float m_Unit = 1;
    std::map<std::string_view, const TiXmlElement*> m_Scenes;        // by their ids; null once they were read
    std::unordered_map<u32, CMwNodRef<CPlugModelMesh>> m_Geometries; // by the number (CMwId::Value) of the mesh's id
    size_t m_VertexCount = 0, m_PolyCount = 0;                       // the sums over all copies of meshes
    std::set<std::string_view> m_Animated;                           // the ids of the nodes that are animated

    // The sources, vectors and vertices of the geometry that is being read.
    std::map<std::string_view, const TiXmlElement*> m_Sources;
    // The size is part of the key because the same source gives another stride, and normalized
    // numbers, when it is read as normals instead of UVs. A std::map keeps its entries in place,
    // so SPrimitives may point to them while more are added.
    std::map<std::pair<const TiXmlElement*, u32>, SVectors> m_Vectors;
    std::map<const TiXmlElement*, SVertexRange> m_Vertices; // the vertices that were made from each <source> element
};

// Gives a tree or throws, but never returns null.
CMwNodRef<CPlugModelTree> CColladaReader::Read()
{
    constexpr std::string_view kNoScene = "No scene / sceneinstance found";
    const TiXmlElement* const root = m_Document.GetRoot();
    if (!root) Fail(kNoScene);
    ReadAsset(root->FirstChildElement("asset"));
    CMwNodRef<CPlugModelTree> tree;
    // The order in the file counts: the scene finds just those geometries, animations and scenes
    // that stand before it. The asset was read ahead of the loop since geometries need the unit.
    ForEach(root, nullptr, [&](const TiXmlElement* element) {
        // ForEach cannot be left early, so the remaining elements are skipped here once there is a
        // tree. A scene that gave none does not stop the search.
        if (tree) return;
        const std::string_view name = element->Value();
        if (name == "library_geometries")
            ForEach(element, "geometry", [&](const TiXmlElement* geometry) { ReadGeometry(geometry); });
        else if (name == "library_animations")
            ReadAnimations(element);
        else if (name == "library_visual_scenes")
            ForEach(element, "visual_scene",
                    [&](const TiXmlElement* scene) { m_Scenes.try_emplace(GetAttribute(scene, "id"), scene); });
        else if (name == "scene")
            tree = ReadScene(element->FirstChildElement("instance_visual_scene"));
    });
    // This is also reached if a scene was found but none of its nodes has a mesh, since ReadNode
    // then returns null for the scene.
    if (!tree) {
        WarnOfFault("There is no mesh in it: with \"Selection Only\", Blender exports nothing but what is selected.");
        Fail(kNoScene);
    }
    return tree;
}

// Animations may be nested, so the function calls itself for the inner ones before it takes the
// channels of this one.
void CColladaReader::ReadAnimations(const TiXmlElement* element)
{
    ForEach(element, "animation", [&](const TiXmlElement* animation) { ReadAnimations(animation); });
    ForEach(element, "channel", [&](const TiXmlElement* channel) {
        const std::string_view target = GetAttribute(channel, "target"); // "Door/transform"
        // Cuts the target at the first slash, so "Door/transform" notes "Door". Without a slash,
        // find gives npos and the whole text is taken.
        m_Animated.insert(target.substr(0, target.find('/')));
    });
}

void CColladaReader::ReadAsset(const TiXmlElement* asset)
{
    if (!asset) return;
    // Blender always writes that z is up, even if it has turned the meshes so that y is up. So its files give no
    // warning.
    const bool isOfBlender = GetText(asset->FirstChildElement("contributor"), "authoring_tool").starts_with("Blender");
    // "Y_UP" has neither letter, "X_UP" and "Z_UP" have one. The model is not turned, the artist
    // just gets the warning.
    if (!isOfBlender && GetText(asset, "up_axis").find_first_of("XZ") != std::string_view::npos)
        WarnOfFlaw("It lies on its side: export with y up.");
    const TiXmlElement* const unit = asset->FirstChildElement("unit");
    if (!unit) return;
    // Works on a copy because a decimal comma is replaced: "0,01" becomes "0.01". `text` is a view
    // of this copy, so the copy must live until the number is taken.
    CFastString meter(GetAttribute(unit, "meter"));
    std::ranges::replace(meter, ',', '.');
    std::string_view text = meter;
    float value = 0;
    // With any other value the unit stays 1. A unit of 0 would put all vertices into one point.
    if (TakeNumbers(&text, { &value, 1 }) && std::isfinite(value) && value > 0) m_Unit = value;
}

// Returns null and sets Warning if the source is missing. The callers pass the null on, and
// ReadVectors turns it into an empty list.
const TiXmlElement* CColladaReader::FindSource(const TiXmlElement* input)
{
    const std::string_view reference = GetAttribute(input, "source");
    if (reference.empty()) {
        Warning = u"Source attribute not found";
        return nullptr;
    }
    // Drops the leading "#" of the reference: "#Box-positions" finds the id "Box-positions". The
    // test for an empty reference must come first, because substr(1) throws on an empty text.
    const auto source = m_Sources.find(reference.substr(1));
    if (source != m_Sources.end()) return source->second;
    Warning = FormatArgs("Source not found %1", { FromUtf8(reference) });
    return nullptr;
}

// Every failure returns an empty list with a Count of 0 instead of ending the reading, so a bad
// source does harm only if a polygon needs it.
SVectors CColladaReader::ReadVectors(const TiXmlElement* source, u32 size)
{
    const TiXmlElement* const list = source ? source->FirstChildElement("float_array") : nullptr;
    if (!list) return {};
    int count = 0, stride = 0;
    if (list->QueryIntAttribute("count", &count) != TIXML_SUCCESS) {
        Warning = WidenLatin1(kNoCount);
        return {};
    }
    if (const TiXmlElement* common = source->FirstChildElement("technique_common"))
        if (const TiXmlElement* accessor = common->FirstChildElement("accessor"))
            accessor->QueryIntAttribute("stride", &stride);
    // A missing or negative stride counts as 0, and the stride is then raised to at least `size`,
    // so GetVec2 and GetVec3 stay within one vector. It is thus never 0 in the division below. UVs
    // with a stride of 3 and a count of 12 give 4 vectors.
    SVectors vectors{ {}, std::max(size, u32(std::max(stride, 0))), 0 };
    if (count < 0 || u32(count) % vectors.Stride) {
        Warning = WidenLatin1(Format("\"count\" attribute not multiple of %u", vectors.Stride));
        return {};
    }

    std::string_view numbers = m_Document.GetNumbers(list);
    // Each number takes at least one character, so a count above the length of the text cannot be
    // true. Testing this before the resize keeps a false count from claiming huge memory.
    if (u32(count) > numbers.size()) return {};
    vectors.Numbers.resize(u32(count));
    if (!TakeNumbers(&numbers, vectors.Numbers)) return {};
    vectors.Count = u32(count) / vectors.Stride;
    return vectors;
}

// Reads a source on its first use and returns the stored list afterwards. The result is never
// null, but may be empty. It stays valid until ReadGeometry clears m_Vectors for the next
// geometry.
const SVectors* CColladaReader::ReadSharedVectors(const TiXmlElement* input, u32 size)
{
    const TiXmlElement* const source = FindSource(input);
    const auto [vectors, isNew] = m_Vectors.try_emplace({ source, size });
    if (isNew) {
        vectors->second = ReadVectors(source, size);
        // Must happen before Normalize, so that a number that is not finite cannot spread to the
        // whole vector.
        std::ranges::replace_if(
            vectors->second.Numbers, [](float number) { return !std::isfinite(number); }, 0.0f);
        // Size 3 is requested for normals alone. Positions take another way, through AddVertices,
        // and so keep their lengths.
        if (size == 3) vectors->second.Normalize();
    }
    return &vectors->second;
}

// Collects what the corners of one primitive element refer to. `vertices` comes from the last
// <vertices> element before it, whose own inputs are added after those of the primitive.
SPrimitives CColladaReader::ReadInputs(const TiXmlElement* element, const SVertexRange& vertices)
{
    SPrimitives primitives{ element, vertices };
    int count = 0;
    if (element->QueryIntAttribute("count", &count) != TIXML_SUCCESS || count < 0) Fail(kNoCount);
    primitives.PolyCount = u32(count);
    // Needed because a VertexOffset of 0 is valid and also the default, so it cannot show whether
    // there was a VERTEX input.
    bool hasVertices = false;
    // Lists of fewer than `minCount` vectors are left out.
    const auto readVectors = [&](const TiXmlElement* input, u32 offset, u32 minCount) {
        const std::string_view semantic = GetAttribute(input, "semantic");
        if (semantic == "NORMAL") {
            const SVectors* const normals = ReadSharedVectors(input, 3);
            // Inputs of the primitive have their own indices, which CheckCorner tests later, so
            // one vector is enough for them. Inputs of <vertices> share the index of the vertex
            // and need a vector for each: 6 normals for 8 vertices are left out.
            if (normals->Count < minCount) return;
            primitives.Normals = normals;
            primitives.NormalOffset = offset;
        } else if (semantic == "TEXCOORD" && primitives.UvLayers.size() < kMaxUvLayers) {
            const SVectors* const uvs = ReadSharedVectors(input, 2);
            // A single UV would give all corners the same point of the texture, so such a list
            // makes no layer.
            if (uvs->Count >= std::max(minCount, 2u)) primitives.UvLayers.push_back({ uvs, offset });
        } else if (semantic == "COLOR")
            Warn("Its vertex colours are left out: export as FBX.");
    };
    ForEach(element, "input", [&](const TiXmlElement* input) {
        int offset = 0;
        if (input->QueryIntAttribute("offset", &offset) != TIXML_SUCCESS || offset < 0)
            Fail("An input has no valid \"offset\"");
        // Inputs that are left out count as well, because their indices still stand in <p>. The
        // offsets 0, 1 and 3 make groups of 4 numbers.
        primitives.NumbersPerCorner = std::max(primitives.NumbersPerCorner, u32(offset) + 1);
        if (GetAttribute(input, "semantic") != "VERTEX") return readVectors(input, u32(offset), 1);
        hasVertices = true;
        primitives.VertexOffset = u32(offset);
    });
    if (!hasVertices) Fail("Vertex offset not defined");
    if (vertices.Element)
        ForEach(vertices.Element, "input", [&](const TiXmlElement* input) {
            // Normals named by the primitive itself take precedence over those of <vertices>. UVs
            // of both are taken, up to the limit of layers.
            if (!primitives.Normals || GetAttribute(input, "semantic") != "NORMAL")
                readVectors(input, primitives.VertexOffset, vertices.Count);
        });
    // Comes last because it divides by NumbersPerCorner, which is final only now, and at least 1
    // thanks to the VERTEX input.
    ReadCornerCounts(primitives);
    return primitives;
}

// Finds out how many corners and triangles the part has, so that ReadGeometry can make room for
// them in the mesh before any polygon is read.
void CColladaReader::ReadCornerCounts(SPrimitives& primitives)
{
    std::vector<u32>& counts = primitives.CornerCounts;
    u64 trianglesPerList = primitives.PolyCount;
    primitives.CornerCount = 3 * trianglesPerList;
    if (primitives.Element->ValueStr() != "triangles") {
        const TiXmlElement* const list = primitives.Element->FirstChildElement("vcount");
        if (!list) Fail("No vcount elem for polylist");
        std::string_view numbers = m_Document.GetNumbers(list);
        for (u32 count; TakeNumbers(&numbers, { &count, 1 });) counts.push_back(count);
        // The loop above ends at the end of the text as well as at something that is no number.
        // Anything but white space in the rest means the latter.
        if (numbers.find_first_not_of(" \t\r\n") != numbers.npos) Fail("failed to read vcount");
        if (counts.size() != primitives.PolyCount) Fail("PolyVertexCount != PolyCount");
        // Polygons without corners have no numbers in <p>, so dropping them shifts nothing. It
        // must follow the comparison with the count of the file, which includes them. If none are
        // left, the empty list would mean triangles, but a PolyCount of 0 keeps ReadPolygons from
        // using it.
        std::erase(counts, 0);
        primitives.PolyCount = u32(counts.size());
        primitives.CornerCount = trianglesPerList = 0;
        for (const u32 count : counts) {
            primitives.CornerCount += count;
            // A polygon with n corners makes n - 2 triangles. The maximum keeps a count of 1 from
            // wrapping around: the counts 4, 3 and 1 give 2 + 1 + 0 triangles.
            trianglesPerList += std::max(count, 2u) - 2;
        }
    }
    ForEach(primitives.Element, "p", [&](const TiXmlElement* list) {
        // Again, a number needs at least one character. With 3 numbers per corner, 600 characters
        // hold at most 200 corners, so 100 triangles with 300 corners fail. The division avoids a
        // product that could overflow, and the test bounds the memory for the mesh.
        if (primitives.CornerCount > m_Document.GetNumbers(list).size() / primitives.NumbersPerCorner)
            Fail(kBadCorners);
        // ReadPolygons reads all PolyCount polygons from each <p>, so each one adds the full
        // number of triangles.
        primitives.TriangleCount += trianglesPerList;
    });
}

void CColladaReader::ReadPolygons(const SPrimitives& primitives, CPlugModelMesh& mesh, u32* place)
{
    // If there are no polygons, NumbersPerCorner was not checked. In a damaged file it may be so large that `corners`
    // would fill the memory.
    if (!primitives.PolyCount || !primitives.Element->FirstChildElement("p")) return;
    const size_t perCorner = primitives.NumbersPerCorner;
    std::vector<u32> corners(3 * perCorner); // all numbers of one polygon's corners
    std::vector<GmVec3> positions;
    std::vector<std::array<u32, 3>> triangles;
    ForEach(primitives.Element, "p", [&](const TiXmlElement* list) {
        std::string_view numbers = m_Document.GetNumbers(list);
        for (u32 poly = 0; poly < primitives.PolyCount; ++poly) {
            // For plain triangles the buffer keeps its first size of three corners.
            if (!primitives.CornerCounts.empty()) corners.resize(primitives.CornerCounts[poly] * perCorner);
            if (!TakeNumbers(&numbers, corners)) Fail(kBadCorners);
            positions.clear();
            for (size_t corner = 0; corner < corners.size(); corner += perCorner) {
                const u32* const ofCorner = &corners[corner];
                // Has to come before the next line, which uses the vertex index.
                CheckCorner(primitives, ofCorner);
                positions.push_back(mesh.Positions[primitives.Vertices.First + ofCorner[primitives.VertexOffset]]);
            }
            // The numbers of the polygon were already taken, so the next one still starts at the
            // right place. A skipped polygon leaves room in the mesh that KeepPolygons cuts off
            // later.
            if (!std::ranges::all_of(positions, [](const GmVec3& position) { return IsUsable(position); })) continue;
            triangles.clear();
            // The triangles name corners of this polygon, not vertices. The mesh has room for n -
            // 2 of them per polygon, so there must not be more.
            TriangulateWithoutOverlaps(positions, &triangles);
            for (const std::array<u32, 3>& triangle : triangles) {
                // Leads from a corner of the polygon to its group of numbers: with 3 numbers per
                // corner, corner 2 starts at number 6.
                for (u32 i = 0; i < 3; ++i) SetCorner(mesh, *place + i, primitives, &corners[triangle[i] * perCorner]);
                if (mesh.PolyFormat.IsVertexNormal && !primitives.Normals) SetFlatNormals(mesh, *place);
                *place += 3;
            }
        }
    });
}

SVertexRange CColladaReader::AddVertices(const TiXmlElement* source, CPlugModelMesh& mesh)
{
    const SVectors positions = ReadVectors(source, 3);
    // Must be made before the positions are appended, as First is the number of vertices so far. A
    // null source gives an empty range.
    const SVertexRange range{ mesh.GetVertexCount(), positions.Count };
    // Positions that are not finite are appended as they are, so that the indices stay right and
    // ReadPolygons can recognize and skip their polygons.
    for (u32 i = 0; i < range.Count; ++i) mesh.Positions.push_back(positions.GetVec3(i) * m_Unit);
    return range;
}

// Works in two passes: first all inputs and counts of all parts are collected, then the mesh gets
// its format and size and the polygons are written. One format serves all parts, so it cannot be
// known earlier.
void CColladaReader::ReadGeometry(const TiXmlElement* geometry)
{
    const CMwId id(GetAttribute(geometry, "id"));
    // No node could refer to a geometry without an id.
    if (!geometry->Attribute("id")) return;
    const CMwNodRef<CPlugModelMesh> mesh(new CPlugModelMesh);
    std::vector<SPrimitives> parts;
    // Cleared once per geometry and not per <mesh>, because the parts of all its <mesh> elements
    // point into the vectors until the polygons are read.
    m_Vectors.clear();
    m_Vertices.clear();
    ForEach(geometry, "mesh", [&](const TiXmlElement* element) {
        m_Sources.clear();
        ForEach(element, "source",
                [&](const TiXmlElement* source) { m_Sources.try_emplace(GetAttribute(source, "id"), source); });
        // Keeps its value from child to child, so each primitive uses the <vertices> element that
        // came last before it.
        SVertexRange vertices;
        ForEach(element, nullptr, [&](const TiXmlElement* child) {
            const std::string_view name = child->Value();
            if ((name == "polygons" || name == "tristrips" || name == "trifans") && !child->FirstChildElement("vcount"))
                WarnOfMissingMeshes("Its " + CFastString(name) +
                                    " cannot be read: triangulate the meshes before the export.");
            if (name == "vertices")
                ForEach(child, "input", [&](const TiXmlElement* input) {
                    if (GetAttribute(input, "semantic") != "POSITION") return;
                    const TiXmlElement* const source = FindSource(input);
                    // If several <vertices> elements name the same source, its positions are added
                    // to the mesh once and the range is shared.
                    const auto [range, isNew] = m_Vertices.try_emplace(source);
                    if (isNew) range->second = AddVertices(source, *mesh);
                    vertices = range->second;
                    // Set on the copy and not in the map, because another <vertices> element with
                    // the same positions may name other normals or UVs.
                    vertices.Element = child;
                });
            else if (name == "triangles" || name == "polylist" || name == "polygons")
                parts.push_back(ReadInputs(child, vertices));
        });
    });
    // Such a geometry is not stored, so a node that refers to it is treated as one without a mesh.
    if (parts.empty()) return;

    SPlugModelMeshPolyFormat& format = mesh->PolyFormat;
    u64 triangleCount = 0;
    for (const SPrimitives& part : parts) {
        triangleCount += part.TriangleCount;
        format.IsMaterialIndex |= part.Element->Attribute("material") != nullptr;
        format.IsVertexNormal |= part.Normals != nullptr;
        // The part with the most UV layers decides for the whole mesh.
        format.UvLayerIds.resize(std::max<size_t>(format.UvLayerIds.size(), part.UvLayers.size()));
    }
    // The names of materials in the file are not taken. If any part names one, the mesh gets this
    // single entry.
    if (format.IsMaterialIndex) mesh->Materials.push_back({ CMwId("NoMat"), {} });
    // Makes room for the largest possible number of triangles. `corner` then runs on through all
    // parts, and KeepPolygons cuts the mesh down to what was written.
    mesh->AddPolygons(3, u32(triangleCount));
    u32 corner = 0;
    for (const SPrimitives& part : parts) ReadPolygons(part, *mesh, &corner);
    mesh->KeepPolygons(corner / 3);
    // Must follow ReadPolygons. Otherwise bad corners would lie at the origin and pass its test,
    // and their polygons would be stretched to there.
    std::ranges::replace_if(
        mesh->Positions, [](const GmVec3& position) { return !IsUsable(position); }, GmVec3());
    mesh->NameId = id;
    // If an id occurs twice, the first geometry with polygons is kept.
    m_Geometries.try_emplace(id.Value, mesh);
}

// Returns true if the element starts with `Count` finite numbers; the array must not be used
// otherwise. ReadNode also passes null for a missing child, which has to count as no numbers.
template <size_t Count>
bool CColladaReader::ReadFloats(const TiXmlElement* element, std::array<float, Count>* numbers) const
{
    std::string_view list = m_Document.GetNumbers(element);
    return TakeNumbers(&list, *numbers) &&
           std::ranges::all_of(*numbers, [](float number) { return std::isfinite(number); });
}

// Warns the artist if other programs show the meshes of a node differently, because this reader leaves out animations,
// scales, and all meshes and rotations but the first.
void CColladaReader::NoteSkipped(const TiXmlElement* node)
{
    if (m_Animated.contains(GetAttribute(node, "id")))
        Warn("Its key frames are left out: set the frame that it shall show (Blender's export has left the last one), "
             "then export without animations.");
    ForEach(node, "scale", [&](const TiXmlElement* scale) {
        if (std::array<float, 3> v; ReadFloats(scale, &v) && v != std::array{ 1.f, 1.f, 1.f })
            NoteLeftOut("The scales of nodes are");
    });
    const TiXmlElement* const instance = node->FirstChildElement("instance_geometry");
    if (instance && instance->NextSiblingElement("instance_geometry"))
        Warn("Only the first mesh of a node is shown: give each a node of its own.");
    const TiXmlElement* const first = node->FirstChildElement("rotate");
    ForEach(node, "rotate", [&](const TiXmlElement* rotate) {
        // A rotation by 0 degrees changes nothing, so it gives no warning. Of "0 0 1 90", "0 1 0
        // 0" and "1 0 0 0", the first is applied and the others pass silently.
        if (std::array<float, 4> v; rotate != first && ReadFloats(rotate, &v) && v[3] != 0)
            NoteLeftOut("All but the first rotation of a node is");
    });
}

// Returns null for a branch without any mesh, so empty nodes vanish from the leaves upwards. The
// sums of vertices and polygons run on through the whole recursion.
CMwNodRef<CPlugModelTree> CColladaReader::ReadNode(const TiXmlElement* element)
{
    const CMwNodRef<CPlugModelTree> tree(new CPlugModelTree);
    tree->Id.SetName(GetAttribute(element, "name"));

    GmTransQuat pose;
    // All translations are added up in units of the file, then scaled once. One that cannot be
    // read is passed over.
    ForEach(element, "translate", [&](const TiXmlElement* translate) {
        if (std::array<float, 3> v; ReadFloats(translate, &v)) pose.Trans += { v[0], v[1], v[2] };
    });
    pose.Trans *= m_Unit;
    if (std::array<float, 4> v; ReadFloats(element->FirstChildElement("rotate"), &v)) {
        // The file has an axis and an angle in degrees, while a quaternion needs the half angle in
        // radians. "0 0 1 90" gives a half of about 0.785 and the quaternion (0.707, 0, 0, 0.707).
        const float half = v[3] * kPi / 180 / 2, s = std::sin(half);
        pose.Rot = { std::cos(half), v[0] * s, v[1] * s, v[2] * s };
    }
    tree->Location.SetFromTransQuat(pose);
    // A readable matrix replaces the translations and the rotation from above. The file writes it
    // row by row, so each axis is a column: the x axis is m[0], m[4], m[8], and the last column is
    // the translation.
    if (std::array<float, 16> m; ReadFloats(element->FirstChildElement("matrix"), &m)) {
        tree->Location.SetFromAxes({ m[0], m[4], m[8] }, { m[1], m[5], m[9] }, { m[2], m[6], m[10] });
        tree->Location.Transl = { m[3], m[7], m[11] };
        // The vertices were multiplied by the unit, but this translation was not. With a unit of
        // 0.01 the nodes therefore stand 1 / 0.01 = 100 times too far from the origin, which is
        // the factor in the text.
        if (m_Unit != 1 && tree->Location.Transl != GmVec3())
            WarnOfFlaw(Format("Its nodes stand %.4g times too %s the origin, as its unit is %g m: export in metres",
                              m_Unit < 1 ? 1 / m_Unit : m_Unit, m_Unit < 1 ? "far from" : "close to", m_Unit) +
                       " (in Blender, scale all about the scene's origin by its \"Unit Scale\", then set that to 1).");
    }

    if (const TiXmlElement* instance = element->FirstChildElement("instance_geometry")) {
        const std::string_view url = GetAttribute(instance, "url");
        // Drops the "#" of the reference; for an empty one, substr(0) changes nothing and cannot
        // throw. An unknown id is no failure, the node just gets no mesh.
        const auto geometry = m_Geometries.find(CMwId(url.substr(!url.empty())).Value);
        if (geometry != m_Geometries.end()) {
            // A mesh counts again for each node that shows it, so a short file that repeats a
            // large mesh many times is refused too.
            m_VertexCount += geometry->second->GetVertexCount();
            m_PolyCount += geometry->second->GetPolyCount();
            if (std::max(m_VertexCount, m_PolyCount) > kMaxVerticesOrPolygons) Fail("Too many polygons");
            tree->LodMeshes.push_back({ new CPlugModelLodMesh(geometry->second.Get()), {} });
        }
    }
    if (element->FirstChildElement("instance_controller"))
        WarnOfMissingMeshes("Meshes that are moved by skeletons are left out: apply the skeletons before the export "
                            "(in Blender, Object > Apply > Visual Geometry to Mesh).");
    if (element->FirstChildElement("instance_node"))
        WarnOfMissingMeshes("Instances of nodes are left out: make meshes of them before the export.");
    // The result is null for a branch without meshes, and the check below relies on such a null
    // not becoming a child. The temporary reference ends with this statement, so the tree must
    // hold its own by then.
    ForEach(element, "node", [&](const TiXmlElement* node) { tree->AddChild(ReadNode(node).Get()); });
    // Can be decided only after the children were read, since a node without a mesh stays if
    // something below it has one.
    if (tree->LodMeshes.empty() && tree->Childs.empty()) {
        if (IsPlace(element))
            Warn("Nodes without a mesh are left out. Give a small mesh to each node that marks a place. If Blender "
                 "shows an instance there, use Object > Apply > Make Instances Real.");
        return {};
    }
    // Comes after the return for empty nodes, so that nobody is warned about nodes that do not
    // appear.
    NoteSkipped(element);
    return tree;
}

CMwNodRef<CPlugModelTree> CColladaReader::ReadScene(const TiXmlElement* instance)
{
    if (!instance) return {};
    const std::string_view url = GetAttribute(instance, "url");
    // The view is empty for a missing attribute as well as for an empty one, so the element is
    // asked again to give the right reason.
    if (!instance->Attribute("url")) Fail("url attribute not found");
    const auto scene = m_Scenes.find(url.substr(!url.empty()));
    if (scene == m_Scenes.end()) Fail(FormatArgs("Scene not found %1", { FromUtf8(url) }));
    // A scene without meshes is not read again, even if the file refers to it many times.
    const TiXmlElement* const element = std::exchange(scene->second, nullptr);
    if (!element) return {};
    // The scene element is read like a node and becomes the root of the tree, with its nodes as
    // children.
    return ReadNode(element);
}

} // namespace

// Returns null and sets `error` if the text is no readable Collada document or has no mesh to
// show. On success, `error` is left untouched.
CMwNodRef<CPlugModelTree> ReadColladaModel(std::string_view text, CFastStringInt* error)
{
    CColladaDocument document;
    if (CFastString reason; !document.Load(text, &reason)) {
        WarnOfFault("It is damaged, or not a Collada file: export it again.");
        *error = FormatArgs("%1 : Could not read Collada\r\n", { FromUtf8(reason) });
        return {};
    }
    // Stands outside the try block, so that its Warning can still be read after a failure. The
    // document is declared before it and so outlives it.
    CColladaReader reader(document);
    CMwNodRef<CPlugModelTree> tree;
    try {
        tree = reader.Read();
    } catch (const CClassicBufferException& failure) {
        *error = failure.Text;
    }
    // Passed on after success and failure alike, as a bad source may explain why the reading
    // failed later.
    Warn(reader.Warning);
    return tree;
}
