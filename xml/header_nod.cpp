/*
 * Lets tools choose a file where a header holds a path. Reading goes from text to file: the text
 * looks its path up in the data folder and remembers the result. Writing goes the other way: the
 * path of the chosen file, relative to that folder, becomes the text. An element that holds a file
 * name passes the file on to its text child, and this child asks its parent whether to hide
 * itself.
 */
#include "xml/header_nod.h"

#include "system/engine.h"

#include <tinyxml.h>

MW_CLASS_TABLE(CHdrComment) = {
    .ClassId = 0x14009000,
    .Factory = MwNew<CHdrComment>,
};

MW_CLASS_TABLE(CHdrDeclaration) = {
    .ClassId = 0x1400A000,
    .Factory = MwNew<CHdrDeclaration>,
};

MW_CLASS_TABLE(CHdrDocument) = {
    .ClassId = 0x1400B000,
    .Factory = MwNew<CHdrDocument>,
};

MW_CLASS_TABLE(CHdrElement) = {
    .ClassId = 0x1400C000,
    .Factory = MwNew<CHdrElement>,
};

MW_CLASS_TABLE(CHdrText) = {
    .ClassId = 0x1400D000,
    .Factory = MwNew<CHdrText>,
};

MW_CLASS_TABLE(CHdrUnknown) = {
    .ClassId = 0x1400E000,
    .Factory = MwNew<CHdrUnknown>,
};

static CSystemFids* GetDataFolder()
{
    return CSystemEngine::s_Instance ? CSystemEngine::s_Instance->GetDataFolder() : nullptr;
}

template <class T> static T* FindFirst(const CXmlNod& parent)
{
    for (const auto& child : parent.Children)
        if (T* const found = NodAs<T>(child.Get())) return found;
    return nullptr;
}

// Looks the path up again at each call. A '#' in front and blanks at the end do not count:
// "#Solids\a.txt \n" finds "Solids\a.txt".
CMwNod* CHdrText::GetValueNode()
{
    const CFastString text = GetText();
    std::string_view name = TrimRight(text);
    if (name.starts_with('#')) name.remove_prefix(1);
    CSystemFids* const folder = GetDataFolder();
    m_NamedFid = folder ? folder->GetFidByPath(Widen(name)) : nullptr;
    // Comes after the lookup, so that GetNamedFid also works for a hidden text.
    if (const auto* const parent = NodAs<CHdrElement>(Parent); parent && parent->HoldsFileName()) return nullptr;
    return m_NamedFid ? m_NamedFid.Nod() : this;
}

bool CHdrText::AcceptsNod(const CMwNod* nod) const { return NodAs<CSystemFidFile>(nod); }

bool CHdrText::SetValueNode(CMwNod* nod)
{
    auto* const file = NodAs<CSystemFidFile>(nod);
    if (!file) return false;
    m_NamedFid = file;
    const CSystemFids* const folder = GetDataFolder();
    CFastStringInt path;
    if (!folder || !m_NamedFid->GetRelativePath(*folder, &path)) path.clear();
    SetText(ToLatin1(path));
    return true;
}

bool CHdrElement::HoldsFileName() const
{
    const CFastString name = GetText();
    return name == "Model" || name == "import";
}

bool CHdrElement::AcceptsNod(const CMwNod* nod) const { return HoldsFileName() && NodAs<CSystemFidFile>(nod); }

bool CHdrElement::SetValueNode(CMwNod* fileToName)
{
    if (!HoldsFileName()) return true;
    if (auto* const text = FindFirst<CHdrText>(*this)) text->SetValueNode(fileToName);
    return false; // false, so that tools go on to see this element, and not the file
}

void CHdrDocument::BuildFromTiXml(TiXmlNode* parsedXml)
{
    CXmlDocument::BuildFromTiXml(parsedXml);
    if (!Children.empty()) return;
    auto* const header = new TiXmlElement("Header");
    header->LinkEndChild(new TiXmlComment(" header file "));
    header->LinkEndChild(new TiXmlElement("Camera"));
    header->LinkEndChild(new TiXmlElement("Models"));
    // The base class has already walked the tree, so these late nodes need their nods made here.
    // The tree owns the nodes.
    for (TiXmlNode* node : std::initializer_list<TiXmlNode*>{ new TiXmlDeclaration("1.0", "", "no"), header })
        AddChild(CreateXmlNodFromTiXml(parsedXml->LinkEndChild(node)));
    // TinyXML reports an empty text as an error, which HasError must no longer pass on.
    m_WasEmpty = true;
}

CMwNod* CHdrDocument::GetValueNode()
{
    CHdrElement* const element = FindFirst<CHdrElement>(*this);
    return element ? element->GetValueNode() : this;
}
