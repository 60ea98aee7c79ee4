#pragma once

#include "core/buffer.h"
#include "core/nod_link.h"
#include "core/text/text.h"

class TiXmlAttribute;
class TiXmlDocument;
class TiXmlNode;

class CXmlAttribute : public CMwNod {
    MW_CLASS(CXmlAttribute, CMwNod)

    TiXmlAttribute* Xml = nullptr; // null once its document is gone

private:
    CFastString GetName() const;
    CFastString GetValue() const;
    void SetName(const CFastString& name);
    void SetValue(const CFastString& value);
};

// Stands for one node of an XML document, so that tools can look at it and change it. A change that would make the
// document unreadable has no effect.
class CXmlNod : public CMwNod {
    MW_CLASS(CXmlNod, CMwNod)

    ~CXmlNod() override;
    virtual void BuildFromTiXml(TiXmlNode* xml);
    void AddChild(CMwNodRef<CXmlNod> child);
    void InsertChild(u32 index, CMwNodRef<CXmlNod> child);

    // Returns what tools see in place of the node, or null if they see nothing. Mostly, this is the node itself.
    virtual CMwNod* GetValueNode() { return this; }
    virtual bool AcceptsNod(const CMwNod*) const { return false; }
    // Takes the object that a tool has put in place of the shown one. Returns false if tools are to see the old one
    // again.
    virtual bool SetValueNode(CMwNod*) { return true; }

    CFastBuffer<CMwNodRef<CXmlNod>> Children;
    CXmlNod* Parent = nullptr;
    TiXmlNode* Xml = nullptr; // null once its document is gone

protected:
    CFastString GetText() const;
    void ForgetDocument(); // makes this node and all below it forget the document

    CFastBuffer<CMwNodRef<CXmlAttribute>> Attributes;

private:
    void ShowToTools(CXmlNod& child);
    void TakeUIChilds(const CFastBuffer<CMwNodLink<CMwNod>>& changed);

    struct SShown {
        CXmlNod* Child;
        CMwNodLink<CMwNod> Value;
    };
    CFastBuffer<CMwNodLink<CMwNod>> UIChilds;
    // A copy of UIChilds, with the child that each object belongs to. The copy tells which objects a tool has replaced.
    std::vector<SShown> m_Shown;
};

CMwNodRef<CXmlNod> CreateXmlNodFromTiXml(TiXmlNode* xml);

class CXmlDocument : public CXmlNod {
    MW_CLASS(CXmlDocument, CXmlNod)

    CXmlDocument();
    ~CXmlDocument() override;
    void BuildFromTiXml(TiXmlNode* document) override; // takes ownership of `document`
    virtual bool HasError() const;

private:
    std::unique_ptr<TiXmlNode> m_Document;
};

class CXmlElement : public CXmlNod {
    MW_CLASS(CXmlElement, CXmlNod)

    void BuildFromTiXml(TiXmlNode* element) override;

private:
    void SetName(const CFastString& name);
};

class CXmlText : public CXmlNod {
    MW_CLASS(CXmlText, CXmlNod)

protected:
    void SetText(const CFastString& text);
};

class CXmlComment : public CXmlNod {
    MW_CLASS(CXmlComment, CXmlNod)

    CMwNod* GetValueNode() override { return nullptr; }

private:
    void SetComment(const CFastString& comment);
};

class CXmlDeclaration : public CXmlNod {
    MW_CLASS(CXmlDeclaration, CXmlNod)

private:
    CFastString GetVersion() const;
    CFastString GetEncoding() const;
    CFastString GetStandalone() const;
};

class CXmlUnknown : public CXmlNod {
    MW_CLASS(CXmlUnknown, CXmlNod)
};
