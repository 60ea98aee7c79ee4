#pragma once

#include "core/buffer.h"
#include "core/id.h"
#include "core/nod.h"
#include "script/machine/value.h"

// One element of a document that a script reads.
class CXmlScriptNode : public CMwNod {
    MW_CLASS(CXmlScriptNode, CMwNod)

    CMwId* GetIdPtr() override { return &Id; }
    // Leaves the search to CXmlScriptDocument, which has a shorter path to each element: it finds the element in
    // `Nodes`.
    bool FindChildPath(const CMwNod&, SMwMemberPath*) override { return false; }

    CXmlScriptNode* GetFirstChild(const CFastString& name) const;
    CFastStringInt GetAttributeText(const CFastStringInt& name, const CFastStringInt& defaultValue) const;
    s32 GetAttributeInteger(const CFastStringInt& name, s32 defaultValue) const;
    float GetAttributeReal(const CFastStringInt& name, float defaultValue) const;
    bool GetAttributeBoolean(const CFastStringInt& name, bool defaultValue) const;

    struct SAttribute {
        CFastStringInt Name, Value;
    };

    CMwId Id; // the node's place among the nodes of the document
    CFastStringInt Name, TextContents;
    CFastBuffer<CMwNodRef<CXmlScriptNode>> Children;
    std::vector<SAttribute> Attributes;

private:
    const CFastStringInt* FindAttribute(const CFastStringInt& name) const;
};

// A copy of a whole document. The copy never changes.
class CXmlScriptDocument : public CMwNod {
    MW_CLASS(CXmlScriptDocument, CMwNod)

    CMwId* GetIdPtr() override { return &Id; }
    bool FindChildPath(const CMwNod& target, SMwMemberPath* path) override;

    bool Parse(const CFastString& contents); // returns false if the text is no XML, or has no element
    CXmlScriptNode* GetFirstChild(const CFastString& name) const { return Root->GetFirstChild(name); }

    CMwId Id;
    CMwNodRef<CXmlScriptNode> Root;
    CFastBuffer<CMwNodRef<CXmlScriptNode>> Nodes; // all elements, level by level
    CFastString TextContents;

private:
    CScriptMemoryUse m_Memory;
};

// Gives scripts the XML documents that they read.
class CXmlScriptManager : public CMwNod {
    MW_CLASS(CXmlScriptManager, CMwNod)

    bool FindChildPath(const CMwNod& target, SMwMemberPath* path) override;

    // Returns null if the text is no XML, or if all documents together would have too many elements.
    CXmlScriptDocument* Create(const CFastString& contents);
    void Destroy(CXmlScriptDocument* document);

    CFastBuffer<CMwNodRef<CXmlScriptDocument>> Documents;

private:
    // The Id of the next document. No Id is used twice: otherwise a script that still refers to a destroyed document
    // would get a new one in its place.
    u32 m_NextNumber = 0;
};
