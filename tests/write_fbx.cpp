/*
 * Builds FBX test files in two steps that meet in a tree of SFbxTestRecord. MakeFbxScene runs
 * nodes and then takes through CSceneWriter, which lists objects and the connections between them;
 * MakeFbxMesh, MakeFbxCubeMesh and MakeFbxTorusScene supply the geometry. WriteFbx then turns any
 * such tree into text or binary. The version matters in both steps and should be the same in each:
 * from 7000 on, objects have numbers and arrays are values of their own, and from 7500 on, binary
 * offsets take 8 bytes.
 */
#include "tests/write_fbx.h"

#include "core/compress.h"
#include "core/text/format.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <map>

namespace {

// Merges several lambdas into one object whose call operator is overloaded, so that std::visit
// picks the lambda by the type that the value holds.
template <class... T> struct SOverloads : T... {
    using T::operator()...;
};
template <class... T> SOverloads(T...) -> SOverloads<T...>;

// Appends everything to m_File and goes back to fill in sizes once they are known. Offsets count
// from the start of the file, so m_File has to hold the whole file so far whenever a record
// begins. A writer is good for one call of Write.
class CBinaryWriter {
public:
    explicit CBinaryWriter(const SFbxTestFormat& format) : m_Format(format)
    {
        // The length is given because the text contains zeros, at which the constructor would
        // otherwise stop. The last of the 23 bytes tells the byte order and is set below, before
        // the first number is written.
        m_File = std::string("Kaydara FBX Binary  \0\x1A\0", 23);
        m_File[22] = format.IsBigEndian;
        Put(format.Version);
    }

    std::string Write(const std::vector<SFbxTestRecord>& records)
    {
        PutList(records);
        return m_File + "footer";
    }

private:
    // Appends the number, or overwrites the bytes at `at` without changing the file's length. The
    // bytes come in the order of the host, so the reversal gives big-endian numbers on a
    // little-endian host.
    template <class T> void Put(T number, size_t at = std::string::npos)
    {
        auto bytes = std::bit_cast<std::array<char, sizeof(T)>>(number);
        if (m_Format.IsBigEndian) std::ranges::reverse(bytes);
        if (at == std::string::npos)
            m_File.append(bytes.data(), bytes.size());
        else
            m_File.replace(at, bytes.size(), bytes.data(), bytes.size());
    }
    // The width has to agree with offsetSize in PutList, which reserves the space that is filled
    // here.
    void PutOffset(u64 offset, size_t at = std::string::npos)
    {
        if (m_Format.Version >= 7500)
            Put(offset, at);
        else
            Put(u32(offset), at);
    }
    template <class T> void PutArray(char kind, const std::vector<T>& list)
    {
        // Before version 7000 there is no array type. Each number is written as a single value,
        // whose type is the capital letter: 'd' - 32 is 'D'.
        if (m_Format.Version < 7000) {
            for (T number : list) {
                m_File += char(kind - 32);
                Put(number);
            }
            return;
        }
        m_File += kind;
        Put(u32(list.size()));
        // Put can only write to m_File, so the file is set aside while the numbers are collected
        // in an empty string, and is put back afterwards. The byte length has to stand before the
        // data, but is known only after packing.
        const std::string before = std::exchange(m_File, {});
        for (T number : list) Put(number);
        std::string bytes = std::exchange(m_File, before);
        if (m_Format.IsPacked) {
            const std::vector<u8> packed = Deflate({ reinterpret_cast<const u8*>(bytes.data()), bytes.size() });
            bytes.assign(packed.begin(), packed.end());
        }
        Put(u32(m_Format.IsPacked));
        Put(u32(bytes.size()));
        m_File += bytes;
    }
    void PutValue(const SFbxTestRecord::FValue& value)
    {
        std::visit(SOverloads{
                       [&](s64 number) { m_File += 'L', Put(number); },
                       [&](double number) { m_File += 'D', Put(number); },
                       [&](const std::string& text) {
                           std::string stored = text;
                           // Binary files store the two parts of an object's name the other way
                           // round, with the bytes 0 and 1 between them: "Model::Cube" becomes
                           // "Cube", 0, 1, "Model". This happens to every text with "::" in it,
                           // and the split is at the first one.
                           if (const size_t end = text.find("::"); end != text.npos)
                               stored = text.substr(end + 2) + std::string("\0\1", 2) + text.substr(0, end);
                           m_File += 'S', Put(u32(stored.size()));
                           m_File += stored;
                       },
                       [&](const std::vector<double>& list) { PutArray('d', list); },
                       [&](const std::vector<s32>& list) { PutArray('i', list); },
                       [&](const std::vector<float>& list) { PutArray('f', list); },
                       [&](char letter) { m_File += 'C', Put(letter); },
                   },
                   value);
    }
    // Writes the records one after another, each with its nested records inside it, and closes the
    // list with an empty record.
    void PutList(const std::vector<SFbxTestRecord>& records)
    {
        const size_t offsetSize = m_Format.Version >= 7500 ? 8 : 4;
        for (const SFbxTestRecord& record : records) {
            // Keeps room for three numbers that are known only later: where the record ends, and
            // two about its values.
            const size_t head = m_File.size();
            m_File.append(3 * offsetSize, '\0');
            // The length of the name is a single byte, so a name can have at most 255 characters.
            m_File += char(record.Name.size());
            m_File += record.Name;
            const size_t values = m_File.size();
            for (const SFbxTestRecord::FValue& value : record.Values) PutValue(value);
            PutOffset(record.Values.size(), head + offsetSize);
            // Has to come before the nested records are written, because the length covers the
            // values alone.
            PutOffset(m_File.size() - values, head + 2 * offsetSize);
            if (!record.Records.empty()) PutList(record.Records);
            // The end lies behind the nested records and the empty record that closes them.
            PutOffset(m_File.size(), head);
        }
        // A record of zeros ends the list: 13 bytes with 4-byte offsets, 25 with 8-byte ones. It
        // is written even if the list is empty, but PutList is not called for a record without
        // nested records.
        m_File.append(3 * offsetSize + 1, '\0');
    }

    const SFbxTestFormat m_Format;
    std::string m_File;
};

// 17 digits are enough to read back exactly the same double. Integers and floats lose nothing on
// the way to double either.
template <class T> std::string JoinNumbers(const std::vector<T>& list)
{
    std::string text;
    for (T number : list) text += Format("%s%.17g", text.empty() ? "" : ",", double(number));
    return text;
}

std::string WriteText(const std::vector<SFbxTestRecord>& records, u32 version, const std::string& indent = "")
{
    std::string text;
    for (const SFbxTestRecord& record : records) {
        std::string values;
        bool hasBraces = !record.Records.empty();
        // From version 7000 on, an array opens a brace that is closed only at the end of the
        // record: {1, 2} becomes "*2 {", then "a: 1,2" on a line of its own. There is one closing
        // brace per record, so an array has to be the last value of a record that has no nested
        // records.
        const auto putArray = [&](const auto& list) {
            if (version < 7000) return JoinNumbers(list);
            hasBraces = true;
            return "*" + std::to_string(list.size()) + " {\n" + indent + "\ta: " + JoinNumbers(list);
        };
        // putArray accepts any type, but a plain lambda wins where both fit equally well, so only
        // the lists reach it.
        for (const SFbxTestRecord::FValue& value : record.Values)
            values += (values.empty() ? "" : ", ") +
                      std::visit(SOverloads{
                                     [](s64 number) { return std::to_string(number); },
                                     [](double number) { return Format("%.17g", number); },
                                     [](const std::string& quoted) { return '"' + quoted + '"'; },
                                     [](char letter) { return std::string(1, letter); },
                                     putArray,
                                 },
                                 value);
        text += indent + record.Name + ": " + values;
        if (!record.Records.empty()) text += " {\n" + WriteText(record.Records, version, indent + '\t');
        text += hasBraces ? "\n" + indent + "}\n" : "\n";
    }
    return text;
}

// Turns nodes and takes into the records Objects, Connections and Takes. The maps remember the key
// of what was added, by its plain name, so whatever a node or curve refers to has to be added
// before it.
class CSceneWriter {
public:
    using CKey = SFbxTestRecord::FValue; // files refer to an object by its number, or before version 7000 by its name

    explicit CSceneWriter(u32 version) : m_HasIds(version >= 7000)
    {
        // The root is not in Objects, but is known here under the name "Scene", so that nodes can
        // name it as their parent.
        m_Models["Scene"] = m_HasIds ? CKey(s64(0)) : "Model::Scene";
    }

    SFbxTestRecord MakeProperties(const FFbxTestProperties& list) const
    {
        SFbxTestRecord properties{ m_HasIds ? "Properties70" : "Properties60" };
        for (const auto& [name, numbers] : list) {
            SFbxTestRecord property{ m_HasIds ? "P" : "Property", { name, name, "A" } };
            // Version 7000 added one more text before the numbers, so they start at the fifth
            // value instead of the fourth.
            if (m_HasIds) property.Values.emplace_back("");
            for (double number : numbers) property.Values.emplace_back(number);
            properties.Records.push_back(std::move(property));
        }
        return properties;
    }

    // Adds the model and connects it with its parents, mesh, materials and skin. Parents and bones
    // have to come earlier in the scene, as `at` throws for a name that is not yet known.
    void AddNode(const SFbxTestNode& node)
    {
        std::vector<SFbxTestRecord> model{ MakeProperties(node.Properties) };
        // Before version 7000 the mesh is part of the model. Later it is a Geometry object, which
        // several models can share.
        if (!m_HasIds) model.insert(model.end(), node.Mesh.begin(), node.Mesh.end());
        const CKey key = Add("Model", node.Name, node.Mesh.empty() ? "Null" : "Mesh", std::move(model));
        m_Models.emplace(node.Name, key);
        for (const std::string& parent : node.Parents) Connect(key, m_Models.at(parent));
        if (m_HasIds && !node.Mesh.empty()) m_Meshes.emplace(node.Name, Add("Geometry", "", "Mesh", node.Mesh));
        // A node with MeshOf uses the mesh of an earlier node. Before version 7000 m_Meshes stays
        // empty, so nothing is connected here.
        const auto mesh = m_Meshes.find(node.MeshOf.empty() ? node.Name : node.MeshOf);
        if (mesh != m_Meshes.end()) Connect(mesh->second, key);
        // A material is created when its name first appears and is shared from then on. The
        // connections keep the order of the list, because the material numbers in a mesh count the
        // materials connected to its model.
        for (const std::string& name : node.Materials) {
            if (!m_Materials.contains(name)) m_Materials[name] = Add("Material", name, "", {});
            Connect(m_Materials[name], key);
        }
        // From version 7000 on, the skin hangs on the geometry, so a node with a skin needs a
        // mesh, its own or that of MeshOf.
        if (!node.Skin.empty()) AddSkin(node, m_HasIds ? mesh->second : key);
    }

    void AddTake(const SFbxTestTake& take)
    {
        const double start = take.Start * kFbxTicksPerSecond, stop = take.Stop * kFbxTicksPerSecond;
        // Old files keep the curves inside the take, with no objects or connections for them.
        if (!m_HasIds) {
            SFbxTestRecord record{ "Take", { take.Name }, { { "LocalTime", { s64(start), s64(stop) } } } };
            for (const SFbxTestCurve& curve : take.Curves) AddOldCurve(record, curve);
            return Takes.Records.push_back(std::move(record));
        }
        const CKey stack = Add("AnimationStack", take.Name, "",
                               { MakeProperties({ { "LocalStart", { start } }, { "LocalStop", { stop } } }) });
        AddLayer(stack, take.Curves, {});
        if (!take.SecondLayerCurves.empty()) AddLayer(stack, take.SecondLayerCurves, take.SecondLayerProperties);
    }

    SFbxTestRecord Objects{ "Objects" }, Connections{ "Connections" }, Takes{ "Takes" };

private:
    CKey Add(const std::string& type, const std::string& name, const std::string& kind,
             std::vector<SFbxTestRecord> records)
    {
        SFbxTestRecord object{ type, { type + "::" + name, kind }, std::move(records) };
        // Numbers start at 1, since 0 is the root. Before version 7000 the name itself is the key,
        // so two objects of one type need different names.
        const CKey key = m_HasIds ? CKey(++m_LastId) : object.Values[0];
        if (m_HasIds) object.Values.insert(object.Values.begin(), key);
        Objects.Records.push_back(std::move(object));
        return key;
    }

    void Connect(const CKey& child, const CKey& parent, const std::string& property = "")
    {
        // "OO" connects an object to an object, "OP" an object to a property of one, whose name
        // then follows as the last value.
        Connections.Records.push_back(
            { m_HasIds ? "C" : "Connect", { property.empty() ? "OO" : "OP", child, parent } });
        if (!property.empty()) Connections.Records.back().Values.emplace_back(property);
    }

    void AddSkin(const SFbxTestNode& node, const CKey& mesh)
    {
        const CKey skin = Add("Deformer", node.Name, "Skin", {});
        // Relies on Add having just put the skin at the end of Objects, so this has to come before
        // the clusters are added.
        if (!node.SkinningType.empty())
            Objects.Records.back().Records.push_back({ "SkinningType", { node.SkinningType } });
        Connect(skin, mesh);
        // One cluster per bone. The connections run from the bone to the cluster, the skin and
        // then the mesh, each being the child of the next.
        for (const auto& [bone, vertices, weights] : node.Skin) {
            const CKey cluster = Add("Deformer", node.Name + bone, "Cluster",
                                     { { "Indexes", { vertices } }, { "Weights", { weights } } });
            Connect(cluster, skin);
            Connect(m_Models.at(bone), cluster);
        }
    }

    void AddLayer(const CKey& stack, const std::vector<SFbxTestCurve>& curves, const FFbxTestProperties& properties)
    {
        const CKey layer = Add("AnimationLayer", "", "", { MakeProperties(properties) });
        Connect(layer, stack);
        // Curves for the same node and part share one curve node, so X, Y and Z of a translation
        // end up together. The map belongs to this call, which gives a second layer curve nodes of
        // its own.
        std::map<std::string, CKey> curveNodes;
        for (const auto& [node, part, axis, keys] : curves) {
            if (!curveNodes.contains(node + part)) {
                const CKey& curveNode = curveNodes[node + part] = Add("AnimationCurveNode", "", "", {});
                Connect(curveNode, layer);
                Connect(curveNode, m_Models.at(node),
                        part == 'T'   ? "Lcl Translation"
                        : part == 'R' ? "Lcl Rotation"
                                      : "Lcl Scaling");
            }
            // The times are doubles because a value can hold no list of 64-bit integers.
            std::vector<double> times;
            std::vector<float> values;
            for (const auto& [time, value] : keys) {
                times.push_back(time * kFbxTicksPerSecond);
                values.push_back(float(value));
            }
            constexpr s32 kLinear = 4;
            // All keys share one set of attributes, and KeyAttrRefCount tells how many use it: 3
            // for a curve with three keys.
            const CKey curve = Add("AnimationCurve", "", "",
                                   { { "KeyTime", { times } },
                                     { "KeyValueFloat", { values } },
                                     { "KeyAttrFlags", { std::vector{ kLinear } } },
                                     { "KeyAttrDataFloat", { std::vector<float>(4) } },
                                     { "KeyAttrRefCount", { std::vector{ s32(keys.size()) } } } });
            Connect(curve, curveNodes[node + part], std::string("d|") + axis);
        }
    }

    // Walks down from the take through the model, "Transform", the part and the axis, and adds
    // each level that is not there yet. A second curve for the same node thus lands in the same
    // model record.
    static void AddOldCurve(SFbxTestRecord& take, const SFbxTestCurve& curve)
    {
        SFbxTestRecord* owner = &take;
        for (const std::string& name :
             { "Model::" + curve.Node, std::string("Transform"), { curve.Part }, { curve.Axis } }) {
            std::vector<SFbxTestRecord>& list = owner->Records;
            // The take also contains LocalTime, whose first value is a number and so never equals
            // a name.
            const auto known =
                std::ranges::find(list, CKey(name), [](const SFbxTestRecord& record) { return record.Values[0]; });
            owner = known != list.end()
                        ? &*known
                        : &list.emplace_back(SFbxTestRecord{ owner == &take ? "Model" : "Channel", { name } });
        }
        // The keys form one flat list of three values each: the time in ticks, the value and the
        // letter 'L'.
        std::vector<CKey>& values = owner->Records.emplace_back(SFbxTestRecord{ "Key" }).Values;
        for (const auto& [time, value] : curve.Keys)
            values.insert(values.end(), { s64(time * kFbxTicksPerSecond), value, 'L' });
    }

    const bool m_HasIds;
    s64 m_LastId = 0;
    std::map<std::string, CKey> m_Models, m_Meshes, m_Materials;
};

} // namespace

std::string WriteFbx(const std::vector<SFbxTestRecord>& records, const SFbxTestFormat& format)
{
    // Text has neither byte order nor packing, so those two settings count only for binary files.
    if (format.IsText) return "; FBX project file\n\n" + WriteText(records, format.Version);
    return CBinaryWriter(format).Write(records);
}

std::vector<SFbxTestRecord> MakeFbxScene(const std::vector<SFbxTestNode>& nodes, u32 version,
                                         const std::vector<SFbxTestTake>& takes, const FFbxTestProperties& settings)
{
    CSceneWriter writer(version);
    // Nodes come first, because the curves of the takes look up their models.
    for (const SFbxTestNode& node : nodes) writer.AddNode(node);
    for (const SFbxTestTake& take : takes) writer.AddTake(take);
    std::vector<SFbxTestRecord> records{ { "FBXHeaderExtension", {}, { { "FBXVersion", { s64(version) } } } } };
    for (SFbxTestRecord* list : { &writer.Objects, &writer.Connections }) records.push_back(std::move(*list));
    if (!writer.Takes.Records.empty()) records.push_back(writer.Takes);
    // Before version 7000 the settings belong inside Objects, which is records[1] because it was
    // added right after the header.
    if (!settings.empty())
        (version >= 7000 ? records : records[1].Records)
            .push_back({ "GlobalSettings", {}, { writer.MakeProperties(settings) } });
    return records;
}

std::vector<SFbxTestRecord> MakeFbxMesh(std::vector<double> vertices, const std::vector<std::vector<s32>>& polygons,
                                        std::vector<SFbxTestRecord> more)
{
    std::vector<s32> indices;
    for (const std::vector<s32>& polygon : polygons) {
        indices.insert(indices.end(), polygon.begin(), polygon.end());
        // The last corner of a polygon is marked by flipping its bits, so 0, 4, 6, 2 is stored as
        // 0, 4, 6, -3. A minus sign could not mark corner 0, but ~0 is -1. Each polygon needs at
        // least one corner.
        indices.back() = ~indices.back();
    }
    std::vector<SFbxTestRecord> mesh{ { "Vertices", { std::move(vertices) } },
                                      { "PolygonVertexIndex", { std::move(indices) } } };
    mesh.insert(mesh.end(), more.begin(), more.end());
    return mesh;
}

std::vector<SFbxTestRecord> MakeFbxCubeMesh(double h, u32 uvLayerCount)
{
    // Each side of the cube covers the whole texture.
    std::vector<double> uvs;
    // "ByPolygonVertex" and "Direct" mean one pair per polygon corner, in order: 6 sides with 4
    // corners make 24 pairs.
    for (u32 side = 0; side < 6; ++side)
        for (const double value : { 0, 0, 1, 0, 1, 1, 0, 1 }) uvs.push_back(value);
    std::vector<SFbxTestRecord> layers;
    for (u32 i = 0; i < uvLayerCount; ++i) {
        layers.push_back({ "LayerElementUV",
                           { s64(i) },
                           { { "MappingInformationType", { "ByPolygonVertex" } },
                             { "ReferenceInformationType", { "Direct" } },
                             { "UV", { uvs } } } });
        // Each layer refers to the UV element with its own number, through TypedIndex.
        layers.push_back(
            { "Layer",
              { s64(i) },
              { { "LayerElement", {}, { { "Type", { "LayerElementUV" } }, { "TypedIndex", { s64(i) } } } } } });
    }
    // The bits of a corner's number choose the sign of x, y and z: corner 5 is h, -h, h.
    return MakeFbxMesh(
        { -h, -h, -h, h, -h, -h, -h, h, -h, h, h, -h, -h, -h, h, h, -h, h, -h, h, h, h, h, h },
        { { 0, 4, 6, 2 }, { 1, 3, 7, 5 }, { 0, 1, 5, 4 }, { 2, 6, 7, 3 }, { 0, 2, 3, 1 }, { 4, 5, 7, 6 } },
        std::move(layers));
}

std::vector<SFbxTestRecord> MakeFbxTorusScene(u32 triangleCount, u32 version)
{
    // Makes about twice as many rows as columns: 20,000 triangles give 70 columns and 142 rows, so
    // 19,880 triangles. The count has to be at least 4, or there are no columns to divide by.
    const u32 across = u32(std::sqrt(triangleCount / 4)), around = triangleCount / 2 / across;
    std::vector<double> vertices, normals, uvs;
    std::vector<s32> indices, corners, materials;
    for (u32 i = 0; i < around; ++i)
        for (u32 j = 0; j < across; ++j) {
            const double a = i * 2 * M_PI / around, b = j * 2 * M_PI / across, radius = 3 + std::cos(b);
            vertices.insert(vertices.end(), { radius * std::cos(a), radius * std::sin(a), std::sin(b) });
            normals.insert(normals.end(), { std::cos(b) * std::cos(a), std::cos(b) * std::sin(a), std::sin(b) });
            uvs.insert(uvs.end(), { i / double(around), j / double(across) });
            const s32 nextRow = s32((i + 1) % around * across), next = s32((j + 1) % across), row = s32(i * across);
            const s32 at = s32(j);
            // The same list serves for positions, normals and texture coordinates, as each point
            // has one of each.
            corners.insert(corners.end(),
                           { row + at, nextRow + at, nextRow + next, row + at, nextRow + next, row + next });
            // One entry per triangle. With 70 columns, column 17 still gets material 0 and column
            // 18 gets 1.
            materials.insert(materials.end(), 2, s32(j * 4 / across));
        }
    indices = corners;
    // Marks the end of each triangle. Only the copy is changed, since the normals and texture
    // coordinates need the plain numbers in `corners`.
    for (size_t i = 2; i < indices.size(); i += 3) indices[i] = ~indices[i];
    const auto element = [](const char* type, const char* mapping, std::vector<SFbxTestRecord> lists) {
        lists.push_back({ "MappingInformationType", { mapping } });
        lists.push_back({ "ReferenceInformationType", { "IndexToDirect" } });
        return SFbxTestRecord{ type, { s64(0) }, std::move(lists) };
    };
    SFbxTestRecord layer{ "Layer", { s64(0) } };
    for (const char* type : { "LayerElementNormal", "LayerElementUV", "LayerElementMaterial" })
        layer.Records.push_back({ "LayerElement", {}, { { "Type", { type } }, { "TypedIndex", { s64(0) } } } });
    std::vector<SFbxTestRecord> mesh{
        { "Vertices", { vertices } },
        { "PolygonVertexIndex", { indices } },
        element("LayerElementNormal", "ByPolygonVertex",
                { { "Normals", { normals } }, { "NormalsIndex", { corners } } }),
        element("LayerElementUV", "ByPolygonVertex", { { "UV", { uvs } }, { "UVIndex", { corners } } }),
        element("LayerElementMaterial", "ByPolygon", { { "Materials", { materials } } }),
        layer,
    };
    return MakeFbxScene({ { .Name = "Torus", .Mesh = std::move(mesh), .Materials = { "M0", "M1", "M2", "M3" } } },
                        version);
}
