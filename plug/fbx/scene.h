#pragma once

#include "plug/fbx/document.h"
#include "plug/fbx/transform.h"

#include <deque>
#include <map>

// An object of a scene with all that is connected to it, in the order of the connections.
struct SFbxObject {
    std::string_view Class; // "Model", "Geometry", "Material"...
    std::string Name;
    const CFbxRecord* Record = nullptr;
    struct SChild {
        const SFbxObject* Object;
        std::string_view Property; // that it drives; empty for a plain member
    };
    std::vector<SChild> Children;
};

// The objects of an FBX file of any version.
class CFbxScene {
public:
    explicit CFbxScene(const CFbxDocument& document);

    const SFbxObject& GetRoot() const { return m_Objects.front(); }
    bool IsEmpty() const { return m_Objects.size() == 1; }

    // The transform without animation.
    SFbxTransform GetTransform(const SFbxObject& model) const;
    SFbxMatrix GetGeometricTransform(const SFbxObject& model) const; // of the model's mesh, not of its children
    static const CFbxRecord* GetMesh(const SFbxObject& model);       // null for anything else

private:
    SFbxObject& AddObject(const CFbxRecord& record, std::string_view key);
    void Connect(std::string_view child, std::string_view parent, std::string_view property);
    void ReadConnections(const CFbxRecord& connections);
    void ReadOldModels();
    CFbxVector GetVector(const SFbxObject& object, std::string_view property, CFbxVector missing) const;
    SFbxTransform GetOldTransform(const SFbxObject& model) const;

    const CFbxDocument& m_Document;
    std::deque<SFbxObject> m_Objects; // the root first
    std::map<std::string_view, SFbxObject*> m_Keys;
    std::map<std::string_view, const CFbxRecord*> m_Templates; // properties of a class where objects have none
    bool m_IsOld;                                              // version 5: no properties and no connections
};
