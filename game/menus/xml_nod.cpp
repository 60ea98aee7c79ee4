#include "game/menus/xml_nod.h"

bool CGameXmlNod::LoadFromFid(CSystemFid& fid)
{
    CXmlTree document;
    CFastString error;
    const TiXmlElement* const root = XmlLoadFidText(fid, &document, &error) ? document.FirstChildElement() : nullptr;
    if (root) ReadXml(*root);
    return root;
}

bool CGameXmlNod::SaveToFid(CSystemFid& fid)
{
    CXmlTree document;
    CFastString error;
    WriteXml(XmlAddChild(document, GetRootName()));
    return XmlSaveFid(document, fid, &error);
}

TiXmlElement& XmlAddChild(TiXmlNode& parent, const char* name)
{
    return *parent.LinkEndChild(new TiXmlElement(name))->ToElement();
}
