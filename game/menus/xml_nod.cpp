/*
 * Loads and saves objects as XML text: parsing and file access happen here, while a derived class
 * reads and writes the contents of the root element.
 */
#include "game/menus/xml_nod.h"

#include "core/log.h"
#include "system/fid.h"

bool CGameXmlNod::LoadFromFid(CSystemFid& fid)
{
    CXmlTree document;
    CFastString error;
    const TiXmlElement* const root = XmlLoadFidText(fid, &document, &error) ? document.FirstChildElement() : nullptr;
    if (!root) Log(ToUtf8(fid.FileName) + " : " + (error.empty() ? "No element" : error));
    if (root) ReadXml(*root);
    return root;
}

SResult CGameXmlNod::SaveToFid(CSystemFid& fid)
{
    CXmlTree document;
    WriteXml(XmlAddChild(document, GetRootName()));
    return XmlSaveFid(document, fid);
}

TiXmlElement& XmlAddChild(TiXmlNode& parent, const char* name)
{
    // The parent takes ownership of the new element, so the reference lasts only as long as the
    // parent keeps it.
    return *parent.LinkEndChild(new TiXmlElement(name))->ToElement();
}
