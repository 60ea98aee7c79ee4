#pragma once

#include "system/fid.h"

#include <tinyxml.h>

// Objects as people write them: ".kvz.xml" files, which name members instead of holding chunks. Loading goes on after
// what it cannot read, and says so in the log.

// Classes that the root of such a file may be of.
inline std::vector<u32> TextFormClasses;

bool IsTextFormName(std::u16string_view fileName); // not where a kind of file has that ending for itself
// Only members with one of the tags take part.
bool WriteXml(CMwNod& nod, CSystemFid& fid, u32 tags = 0xFFFFFFFF);
CMwNodRef<CMwNod> LoadFromXml(CSystemFid& fid, u32 tags = 0xFFFFFFFF);
u32 ClassIdFromXml(const CSystemFid& fid); // 0xFFFFFFFF when the file holds no such object

// The parts of which the whole is made. An error is a line of the text.
bool WriteMembersXml(CMwNod& nod, TiXmlElement& element, CFastString* errors, u32 tags = 0xFFFFFFFF);
bool ReadMembersXml(const TiXmlElement& element, CMwNod& nod, CSystemFids* folder, CFastString* errors,
                    u32 tags = 0xFFFFFFFF);

// What such a file may hold in place of an object: the description of one.
class CSystemNodWrapper : public CMwNod {
    MW_CLASS(CSystemNodWrapper, CMwNod)

    virtual u32 GetWrappedClassId() const { return 0xFFFFFFFF; }
    virtual CMwNodRef<CMwNod> CreateWrappedNod() { return {}; }
    virtual bool UpdateWrappedNod(CMwNod&) { return false; } // false: the description does not apply to it
};
