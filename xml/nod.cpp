/*
 * Builds a tree of nods over a TinyXML tree. Each nod points to its node, creates its children
 * recursively and lists in UIChilds what they show to tools. Names and texts are read from and
 * written to the TinyXML tree itself, so there is no second copy to keep in step. The document nod
 * owns that tree and clears the pointers of the nods below before it goes, so that a nod still
 * held elsewhere reads as empty.
 */
#include "xml/nod.h"

#include "core/members/member_tags.h"

#include <tinyxml.h>

#include <algorithm>

// Tools may replace entries of UIChilds but not add or remove them, because TakeUIChilds pairs
// them with m_Shown by index.
MW_CLASS_TABLE(CXmlNod) = {
    .ClassId = 0x14001000,
    .Factory = MwNew<CXmlNod>,
    .Members = {
        NODE(Attributes, CXmlAttribute, .Access = kRead),
        NODE(UIChilds, CMwNod, .Access = kReadWrite | kFixedLength | kRefusesNull, SET(TakeUIChilds)),
    },
};

MW_CLASS_TABLE(CXmlAttribute) = {
    .ClassId = 0x14002000,
    .Factory = MwNew<CXmlAttribute>,
    .Members = {
        VALUE(CFastString, Name, GET(GetName), SET(SetName)),
        VALUE(CFastString, Value, GET(GetValue), SET(SetValue)),
    },
};

MW_CLASS_TABLE(CXmlComment) = {
    .ClassId = 0x14003000,
    .Factory = MwNew<CXmlComment>,
    .Members = {
        VALUE(CFastString, Comment, GET(GetText), SET(SetComment)),
    },
};

MW_CLASS_TABLE(CXmlDeclaration) = {
    .ClassId = 0x14004000,
    .Factory = MwNew<CXmlDeclaration>,
    .Members = {
        VALUE(CFastString, Version, .Access = kRead, GET(GetVersion)),
        VALUE(CFastString, Encoding, .Access = kRead, GET(GetEncoding)),
        VALUE(CFastString, Standalone, .Access = kRead, GET(GetStandalone)),
    },
};

MW_CLASS_TABLE(CXmlDocument) = {
    .ClassId = 0x14005000,
    .Factory = MwNew<CXmlDocument>,
};

MW_CLASS_TABLE(CXmlElement) = {
    .ClassId = 0x14006000,
    .Factory = MwNew<CXmlElement>,
    .Members = {
        VALUE(CFastString, Name, GET(GetText), SET(SetName)),
    },
};

MW_CLASS_TABLE(CXmlText) = {
    .ClassId = 0x14007000,
    .Factory = MwNew<CXmlText>,
    .Members = {
        VALUE(CFastString, Text, GET(GetText), SET(SetText)),
    },
};

MW_CLASS_TABLE(CXmlUnknown) = {
    .ClassId = 0x14008000,
    .Factory = MwNew<CXmlUnknown>,
};

// Checks bytes, not characters: those from 128 on belong to the non-ASCII characters of UTF-8 and
// count as letters. Digits, '-', '.' and ':' may not come first, so "a1" passes and "1a" does not.
static bool IsXmlName(std::string_view name)
{
    const auto isLetter = [](char c) {
        return u8(c) >= 128 || (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || c == '_';
    };
    return !name.empty() && isLetter(name[0]) && std::ranges::all_of(name, [&](char c) {
        return isLetter(c) || (c >= '0' && c <= '9') || c == '-' || c == '.' || c == ':';
    });
}

CFastString CXmlAttribute::GetName() const { return Xml ? Xml->Name() : CFastString(); }
CFastString CXmlAttribute::GetValue() const { return Xml ? Xml->ValueStr() : CFastString(); }

void CXmlAttribute::SetName(const CFastString& name)
{
    if (!Xml || !IsXmlName(name)) return;
    // Two attributes of one element must not share a name. The search starts at the front of the
    // list to cover those before this one too.
    const TiXmlAttribute* first = Xml;
    while (first->Previous()) first = first->Previous();
    for (; first; first = first->Next())
        if (first != Xml && name == first->Name()) return;
    Xml->SetName(name);
}

void CXmlAttribute::SetValue(const CFastString& value)
{
    if (Xml) Xml->SetValue(value);
}

// If `xml` is a document, the new nod takes ownership of it. Other nodes stay with their tree.
CMwNodRef<CXmlNod> CreateXmlNodFromTiXml(TiXmlNode* xml)
{
    constexpr CMwNod* (*kFactories[])() = {
        // the factories stand in the order of TiXmlNode::NodeType
        MwNew<CXmlDocument>, MwNew<CXmlElement>, MwNew<CXmlComment>,
        MwNew<CXmlUnknown>,  MwNew<CXmlText>,    MwNew<CXmlDeclaration>,
    };
    CMwNodRef<CXmlNod> nod(static_cast<CXmlNod*>(kFactories[xml->Type()]()));
    nod->BuildFromTiXml(xml);
    return nod;
}

CXmlNod::~CXmlNod() { ForgetDocument(); }

void CXmlNod::ForgetDocument()
{
    Xml = nullptr;
    for (const auto& attribute : Attributes) attribute->Xml = nullptr;
    // Others may hold a child longer than this nod lives, so the child must lose its parent as
    // well.
    for (const auto& child : Children) {
        child->Parent = nullptr;
        child->ForgetDocument();
    }
}

void CXmlNod::BuildFromTiXml(TiXmlNode* xml)
{
    Xml = xml;
    for (TiXmlNode* child = xml->FirstChild(); child; child = child->NextSibling())
        AddChild(CreateXmlNodFromTiXml(child));
}

void CXmlNod::AddChild(CMwNodRef<CXmlNod> child)
{
    // The parent must be set before ShowToTools, because GetValueNode of a child may ask for it,
    // as that of CHdrText does.
    child->Parent = this;
    Children.push_back(std::move(child));
    ShowToTools(*Children.back());
}

void CXmlNod::InsertChild(u32 index, CMwNodRef<CXmlNod> child)
{
    child->Parent = this;
    Children.insert(Children.begin() + std::min<size_t>(index, Children.size()), std::move(child));
    // Hidden children make the indices of Children and UIChilds differ, so both lists are made
    // anew rather than patched. An index past the end appends.
    UIChilds.clear();
    m_Shown.clear();
    for (const auto& each : Children) ShowToTools(*each);
}

void CXmlNod::ShowToTools(CXmlNod& child)
{
    CMwNod* const value = child.GetValueNode();
    if (!value) return;
    UIChilds.push_back(value);
    m_Shown.push_back({ &child, value });
}

// A tool may have replaced objects in UIChilds. Hands each new object to the child whose object it has replaced. If
// SetValueNode of this child returns false, puts the old object back.
void CXmlNod::TakeUIChilds(const CFastBuffer<CMwNodLink<CMwNod>>&)
{
    for (size_t i = 0; i < m_Shown.size(); ++i) {
        CMwNod* const value = UIChilds[i].Nod();
        if (value == m_Shown[i].Value.Nod()) continue;
        if (m_Shown[i].Child->SetValueNode(value))
            m_Shown[i].Value = value;
        else
            UIChilds[i] = m_Shown[i].Value;
    }
}

CFastString CXmlNod::GetText() const { return Xml ? Xml->ValueStr() : CFastString(); }

CXmlDocument::CXmlDocument() = default;
// m_Document is destroyed after this body but before the destructor of CXmlNod runs. Without this
// call, the nods would point into a deleted tree in between.
CXmlDocument::~CXmlDocument() { ForgetDocument(); }

void CXmlDocument::BuildFromTiXml(TiXmlNode* document)
{
    m_Document.reset(document);
    CXmlNod::BuildFromTiXml(document);
}

bool CXmlDocument::HasError() const { return Xml && Xml->ToDocument()->Error(); }

void CXmlElement::BuildFromTiXml(TiXmlNode* element)
{
    CXmlNod::BuildFromTiXml(element);
    for (TiXmlAttribute* each = element->ToElement()->FirstAttribute(); each; each = each->Next()) {
        Attributes.emplace_back(new CXmlAttribute);
        Attributes.back()->Xml = each;
    }
}

void CXmlElement::SetName(const CFastString& name)
{
    if (Xml && IsXmlName(name)) Xml->SetValue(name);
}

void CXmlText::SetText(const CFastString& text)
{
    // Nothing is escaped in a CDATA section, so "]]>" would end it. In other texts, TinyXML
    // escapes special characters when it writes them.
    const bool endsTooEarly = Xml && Xml->ToText()->CDATA() && text.find("]]>") != text.npos;
    if (Xml && !endsTooEarly) Xml->SetValue(text);
}

void CXmlComment::SetComment(const CFastString& comment)
{
    // A comment may neither contain "--" nor end in '-'. The added '-' lets one search find both:
    // "a-" becomes "a--".
    if (Xml && (comment + '-').find("--") == comment.npos) Xml->SetValue(comment);
}

CFastString CXmlDeclaration::GetVersion() const { return Xml ? Xml->ToDeclaration()->Version() : CFastString(); }
CFastString CXmlDeclaration::GetEncoding() const { return Xml ? Xml->ToDeclaration()->Encoding() : CFastString(); }
CFastString CXmlDeclaration::GetStandalone() const { return Xml ? Xml->ToDeclaration()->Standalone() : CFastString(); }
