#pragma once

#include "core/nod.h"
#include "system/xml_values.h"

// An object whose file is XML, with one element at its root.
class CGameXmlNod : public CMwNod {
public:
    bool LoadFromFid(CSystemFid& fid) override;
    SResult SaveToFid(CSystemFid& fid) override;

    // Reads the members of this object from `element`. Members that `element` lacks stay as they are. Objects and lists
    // in `element` replace the present ones as a whole.
    virtual void ReadXml(const TiXmlElement& element) = 0;
    virtual void WriteXml(TiXmlElement& element) const = 0;

protected:
    virtual const char* GetRootName() const = 0;
};

TiXmlElement& XmlAddChild(TiXmlNode& parent, const char* name);
template <class F> void XmlForEachChild(const TiXmlElement& parent, const char* name, const F& read)
{
    for (const TiXmlElement* it = parent.FirstChildElement(name); it; it = it->NextSiblingElement(name)) read(*it);
}
