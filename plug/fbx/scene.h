#pragma once

#include "core/text/text.h"
#include "plug/fbx/document.h"
#include "plug/fbx/transform.h"

#include <deque>
#include <functional>
#include <map>

// An object of a scene with its children, such as models, meshes and materials, in the order of the file.
struct SFbxObject {
    std::string_view Class; // "Model", "Geometry", "Material"...
    std::string Name;
    const CFbxRecord* Record = nullptr;
    struct SChild {
        const SFbxObject* Object;
        std::string_view Property; // the parent's property that the object drives; empty if it drives none
    };
    std::vector<SChild> Children;
};

inline constexpr u32 kNoFbxNode = 0xFFFFFFFF;

// A model at its place in the tree of a scene.
struct SFbxNode {
    const SFbxObject* Model;
    u32 Parent;
};
// Returns the index of the first node below the root that has this name, or kNoFbxNode.
u32 FindFbxNode(std::span<const SFbxNode> nodes, std::string_view name);

// Returns the first entry of `owner` that is called `recordName` and has `text` as its first value, or null. `owner`
// may be null.
const CFbxRecord* FindNamedFbxRecord(const CFbxRecord* owner, std::string_view recordName, std::string_view text);

// The objects of an FBX file of any version.
class CFbxScene {
public:
    explicit CFbxScene(const CFbxDocument& document);

    const SFbxObject& GetRoot() const { return m_Objects.front(); }
    bool IsEmpty() const { return m_Objects.size() == 1; }
    const CFbxDocument& GetDocument() const { return m_Document; }
    const std::deque<SFbxObject>& GetObjects() const { return m_Objects; }
    // Returns the root and the models below it, each followed by the models below itself. A model with several parents
    // stands below one of them.
    std::vector<SFbxNode> GetNodes() const;

    double GetNumber(const SFbxObject& object, std::string_view property, double missing) const;
    double GetSetting(std::string_view property, double missing) const; // a property of the whole scene

    // Returns the transform of `model` without animation.
    SFbxTransform GetTransform(const SFbxObject& model) const;
    SFbxMatrix GetGeometricTransform(const SFbxObject& model) const; // moves the mesh of `model`, but not its children
    static const CFbxRecord* GetMesh(const SFbxObject& model);       // null if `model` has no mesh

private:
    SFbxObject& AddObject(const CFbxRecord& record, std::string_view key);
    void ReadConnections(const CFbxRecord& connections);
    void ReadVersion5Models();
    CFbxVector GetVector(const SFbxObject& object, std::string_view property, CFbxVector missing) const;
    SFbxTransform GetVersion5Transform(const SFbxObject& model) const;

    const CFbxDocument& m_Document;
    std::deque<SFbxObject> m_Objects; // the root first
    std::map<std::string_view, SFbxObject*> m_Keys;
    std::map<std::string_view, const CFbxRecord*> m_Templates; // the default properties of each class
    bool m_IsVersion5; // FBX version 5, which has no properties and no connections
};

// Passes the scene of a file to `read` and returns its answer. If the file is damaged or no FBX file, returns false and
// adds a text with the file's path to `error`.
bool ReadFbxScene(std::string_view file, std::u16string_view path, CFastStringInt* error,
                  const std::function<bool(const CFbxScene&)>& read);
