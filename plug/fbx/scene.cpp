/*
 * Links the records of an FBX document into a graph of objects and answers questions about it.
 * Objects are gathered first, under the keys that the file uses for them, and connections are then
 * resolved through these keys; without an "Objects" record, the links come from the models
 * themselves. Later calls flatten the models into a list of nodes and look up properties and
 * transforms in the records. Objects point into the document, so it has to outlive the scene.
 */
#include "plug/fbx/scene.h"

#include "core/stream.h"
#include "core/text/format.h"

#include <algorithm>
#include <set>

using namespace std::string_view_literals;

// The keys by which connections name the scene itself: an id or a name, each as text files and as binary files write
// it.
constexpr std::string_view kRootKeys[] = { "0", "\0\0\0\0\0\0\0\0"sv, "\"Model::Scene\"", "Scene\0\1Model"sv };

namespace {

// Binary files write a name as "Cube\0\1Model", text files as "Model::Cube"; both give "Cube". A
// name with neither mark stays whole.
std::string_view CutClass(std::string_view name)
{
    if (const size_t end = name.find("\0\1"sv); end != name.npos) return name.substr(0, end);
    const size_t start = name.find("::");
    return start == name.npos ? name : name.substr(start + 2);
}

// Finds the record of a property, and the place of its first value. If a property is written twice, the last record
// counts.
const CFbxRecord* FindProperty(const CFbxRecord* owner, std::string_view name, u32* value)
{
    const CFbxRecord* found = nullptr;
    // In Properties70 four values stand before the first number, the name among them, in
    // Properties60 three. The index is stored even if the property isn't found, so callers must go
    // by the returned record.
    for (const auto& [list, first] : { std::pair("Properties70"sv, 4u), std::pair("Properties60"sv, 3u) }) {
        const CFbxRecord* const properties = owner ? owner->Find(list) : nullptr;
        if (!properties) continue;
        for (const CFbxRecord& property : properties->Records)
            if (property.GetText(0) == name) found = &property;
        *value = first;
    }
    return found;
}

} // namespace

const CFbxRecord* FindNamedFbxRecord(const CFbxRecord* owner, std::string_view recordName, std::string_view text)
{
    if (!owner) return nullptr;
    for (const CFbxRecord& record : owner->Records)
        if (record.Name == recordName && record.GetText(0) == text) return &record;
    return nullptr;
}

u32 FindFbxNode(std::span<const SFbxNode> nodes, std::string_view name)
{
    for (u32 node = 1; node < nodes.size(); ++node)
        if (nodes[node].Model->Name == name) return node;
    return kNoFbxNode;
}

CFbxScene::CFbxScene(const CFbxDocument& document) : m_Document(document)
{
    // A deque doesn't move its elements when it grows at the end, so the pointers in m_Keys and in
    // Children stay valid. The root has no record.
    m_Objects.emplace_back();
    for (std::string_view key : kRootKeys) m_Keys.emplace(key, &m_Objects.front());
    const CFbxRecord* const objects = document.Root.Find("Objects");
    m_IsVersion5 = !objects;
    if (m_IsVersion5) {
        ReadVersion5Models();
        return;
    }

    // All objects need their keys before the connections are read, because a connection to an
    // unknown key is dropped.
    for (const CFbxRecord& record : objects->Records) AddObject(record, record.GetKey(0));
    if (const CFbxRecord* definitions = document.Root.Find("Definitions"))
        for (const CFbxRecord& type : definitions->Records)
            if (const CFbxRecord* properties = type.Find("PropertyTemplate"))
                m_Templates.emplace(type.GetText(0), properties);
    if (const CFbxRecord* connections = document.Root.Find("Connections")) ReadConnections(*connections);
}

SFbxObject& CFbxScene::AddObject(const CFbxRecord& record, std::string_view key)
{
    // The name of the object is the first value of its record, or the second if the object has an id.
    const bool isNameFirst = m_Document.IsText ? record.GetKey(0).starts_with('"') : !record.GetText(0).empty();
    const std::string name = m_Document.DecodeEntities(CutClass(record.GetText(isNameFirst ? 0 : 1)));
    SFbxObject& object = m_Objects.emplace_back(SFbxObject{ record.Name, name, &record, {} });
    // If the key is taken, it stays with the earlier object, or with the root; the new object is
    // still kept in m_Objects.
    m_Keys.try_emplace(key, &object);
    return object;
}

void CFbxScene::ReadConnections(const CFbxRecord& connections)
{
    std::set<std::array<std::string_view, 3>> known; // the connections read so far, because some files repeat them
    for (const CFbxRecord& record : connections.Records) {
        if (record.Name != "C" && record.Name != "Connect") continue;
        // The child, the parent and the property: `C: "OP",5,7,"DiffuseColor"` makes object 5 a
        // child of 7 that drives DiffuseColor. The same pair may therefore occur once for each
        // property.
        const std::array<std::string_view, 3> ends{ record.GetKey(1), record.GetKey(2), record.GetText(3) };
        const auto child = m_Keys.find(ends[0]), parent = m_Keys.find(ends[1]);
        if (child != m_Keys.end() && parent != m_Keys.end() && known.insert(ends).second)
            parent->second->Children.push_back({ child->second, ends[2] });
    }
}

// Reads version 5, where models name their children and contain their materials. A model that no other one names is a
// child of the scene itself.
void CFbxScene::ReadVersion5Models()
{
    for (const CFbxRecord& record : m_Document.Root.Records)
        if (record.Name == "Model") AddObject(record, record.GetText(0));
    // Materials are appended to m_Objects below, so the count is taken first to keep both loops to
    // the models.
    const size_t modelCount = m_Objects.size();
    std::set<const SFbxObject*> isChild;
    for (size_t i = 1; i < modelCount; ++i) {
        SFbxObject& model = m_Objects[i];
        for (const CFbxRecord& record : model.Record->Records)
            if (record.Name == "Material")
                model.Children.push_back(
                    { &m_Objects.emplace_back(SFbxObject{
                          record.Name, m_Document.DecodeEntities(CutClass(record.GetText(0))), &record, {} }),
                      {} });
            else if (record.Name == "Children")
                for (const std::string_view name : record.GetTexts()) {
                    const auto child = m_Keys.find(name);
                    if (child != m_Keys.end() && isChild.insert(child->second).second)
                        model.Children.push_back({ child->second, {} });
                }
    }
    // Runs after all children are known, since a model may be named by a later one.
    for (size_t i = 1; i < modelCount; ++i)
        if (!isChild.contains(&m_Objects[i])) m_Objects.front().Children.push_back({ &m_Objects[i], {} });
}

CFbxVector CFbxScene::GetVector(const SFbxObject& object, std::string_view property, CFbxVector missing) const
{
    u32 first = 0;
    // The object's own value comes first, then the default of its class, then `missing`.
    const CFbxRecord* record = FindProperty(object.Record, property, &first);
    if (!record) {
        const auto common = m_Templates.find(object.Class);
        if (common != m_Templates.end()) record = FindProperty(common->second, property, &first);
    }
    if (!record) return missing;
    // A property with a single number gives 0 for the other two, so GetNumber can use this
    // function as well.
    return { record->GetReal(first), record->GetReal(first + 1), record->GetReal(first + 2) };
}

double CFbxScene::GetNumber(const SFbxObject& object, std::string_view property, double missing) const
{
    return GetVector(object, property, { missing, 0, 0 })[0];
}

// FBX files of version 6 hold the settings among their objects.
double CFbxScene::GetSetting(std::string_view property, double missing) const
{
    const CFbxRecord *settings = m_Document.Root.Find("GlobalSettings"), *objects = m_Document.Root.Find("Objects");
    if (!settings && objects) settings = objects->Find("GlobalSettings");
    return GetNumber({ {}, {}, settings, {} }, property, missing);
}

// Walks the tree depth first with a stack. Children are pushed in reverse, so the first is popped
// first: a root with A and B, and C below A, gives root, A, C, B. A parent thus has a lower index
// than its children.
std::vector<SFbxNode> CFbxScene::GetNodes() const
{
    std::vector<SFbxNode> nodes, waiting{ { &GetRoot(), kNoFbxNode } };
    std::set<const SFbxObject*> known;
    while (!waiting.empty()) {
        const SFbxNode node = waiting.back();
        waiting.pop_back();
        // Skips a model that is already listed, which also ends cycles.
        if (!known.insert(node.Model).second) continue;
        for (auto child = node.Model->Children.rbegin(); child != node.Model->Children.rend(); ++child)
            if (child->Object->Class == "Model" && child->Property.empty())
                waiting.push_back({ child->Object, u32(nodes.size()) });
        nodes.push_back(node);
    }
    return nodes;
}

SFbxTransform CFbxScene::GetTransform(const SFbxObject& model) const
{
    if (m_IsVersion5) return GetVersion5Transform(model);
    const auto get = [&](std::string_view name, CFbxVector missing = {}) { return GetVector(model, name, missing); };
    const auto getNumber = [&](std::string_view name) {
        const double number = get(name)[0];
        // The limit comes before the cast, because converting a double too large for u32 is
        // undefined: 1e20 gives 1000, and -1 gives 0.
        return number > 0 ? u32(std::min(number, 1000.0)) : 0; // the property may be NaN
    };
    SFbxTransform transform{
        .Translation = get("Lcl Translation"),
        .Rotation = get("Lcl Rotation"),
        .Scaling = get("Lcl Scaling", { 1, 1, 1 }),
        .RotationOffset = get("RotationOffset"),
        .RotationPivot = get("RotationPivot"),
        .ScalingOffset = get("ScalingOffset"),
        .ScalingPivot = get("ScalingPivot"),
        .InheritType = getNumber("InheritType"),
    };
    // Otherwise these three stay at the defaults of SFbxTransform, while pivots and offsets count
    // either way.
    if (getNumber("RotationActive") && !getNumber("RotationSpaceForLimitOnly")) {
        transform.PreRotation = get("PreRotation");
        transform.PostRotation = get("PostRotation");
        transform.RotationOrder = getNumber("RotationOrder");
    }
    return transform;
}

SFbxTransform CFbxScene::GetVersion5Transform(const SFbxObject& model) const
{
    const CFbxRecord* owner = model.Record;
    // A model without channels of its own takes those of the model with the same name in the
    // current take. If a lookup fails, `owner` is null and the defaults below remain.
    if (!owner->Find("Channel"))
        if (const CFbxRecord* takes = m_Document.Root.Find("Takes")) {
            const CFbxRecord* const current = takes->Find("Current");
            const CFbxRecord* const take = FindNamedFbxRecord(takes, "Take", current ? current->GetText(0) : ""sv);
            owner = FindNamedFbxRecord(take, "Model", owner->GetText(0));
        }
    const CFbxRecord* const channel = FindNamedFbxRecord(owner, "Channel", "Transform");
    const auto get = [&](std::string_view name, CFbxVector vector) {
        // Each axis is a channel of its own, nested as in Transform, T, X. An axis without a
        // "Default" keeps its number from `vector`.
        const CFbxRecord* const part = FindNamedFbxRecord(channel, "Channel", name);
        for (u32 i = 0; i < 3; ++i)
            if (const CFbxRecord* axis = FindNamedFbxRecord(part, "Channel", "XYZ"sv.substr(i, 1)))
                if (const CFbxRecord* value = axis->Find("Default")) vector[i] = value->GetReal(0);
        return vector;
    };
    return { .Translation = get("T", {}), .Rotation = get("R", {}), .Scaling = get("S", { 1, 1, 1 }) };
}

SFbxMatrix CFbxScene::GetGeometricTransform(const SFbxObject& model) const
{
    const SFbxTransform transform{ .Translation = GetVector(model, "GeometricTranslation", {}),
                                   .Rotation = GetVector(model, "GeometricRotation", {}),
                                   .Scaling = GetVector(model, "GeometricScaling", { 1, 1, 1 }) };
    return transform.ToMatrixWithoutPivots();
}

const CFbxRecord* CFbxScene::GetMesh(const SFbxObject& model)
{
    // The third value tells a mesh from other geometry. Without such a child, the model's own
    // record may hold the vertices; the root has no record, hence the check for null.
    for (const auto& [child, property] : model.Children)
        if (child->Class == "Geometry" && child->Record->GetText(2) == "Mesh") return child->Record;
    return model.Record && model.Record->Find("Vertices") ? model.Record : nullptr;
}

bool ReadFbxScene(std::string_view file, std::u16string_view path, CFastStringInt* error,
                  const std::function<bool(const CFbxScene&)>& read)
{
    // HasFbxMark and the document look for their marks at the very start of the file.
    if (file.starts_with(kUtf8Mark)) file.remove_prefix(kUtf8Mark.size());
    const auto fail = [&](const char* text, std::u16string_view reason) {
        *error += FormatArgs(text, { path, reason });
        return false;
    };
    try {
        // Both live only until the end of this block, so `read` must not keep pointers to objects
        // or records. Its exceptions are caught here too, as values are decoded only when asked
        // for.
        const CFbxDocument document(file);
        const CFbxScene scene(document);
        // A file without the binary mark is parsed as text, whatever it is, so a scene without
        // objects is passed on only if the file has a mark.
        if (!scene.IsEmpty() || CFbxDocument::HasFbxMark(file)) return read(scene);
    } catch (const CClassicBufferException& failure) {
        if (CFbxDocument::HasFbxMark(file)) return fail("Unable to import file %1 .Error reported:%2", failure.Text);
    }
    return fail("Unable to initialize import for %1", {});
}
