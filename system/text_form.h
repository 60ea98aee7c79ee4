#pragma once

#include "system/fid.h"

#include <tinyxml.h>

// Objects in a form that people can write: ".kvz.xml" files, which name members instead of holding chunks. Loading goes
// on after a member with an error, and writes the error into the log.

// The classes that the root element of a ".kvz.xml" file may name.
inline std::vector<u32> g_ClassesLoadableFromXml;

// Returns true for names that end with ".kvz.xml", unless a longer ending makes them another kind of file.
bool IsTextFormName(std::u16string_view fileName);
// Only members with one of the `tags` are written and read.
SResult WriteXml(CMwNod& nod, CSystemFid& fid, u32 tags = 0xFFFFFFFF);
CMwNodRef<CMwNod> LoadFromXml(CSystemFid& fid, u32 tags = 0xFFFFFFFF);
u32 ClassIdFromXml(const CSystemFid& fid); // 0xFFFFFFFF unless the file names one of g_ClassesLoadableFromXml

// WriteMembersXml and ReadMembersXml write and read only the members of an object. They add lines about errors to
// `errors`.
bool WriteMembersXml(CMwNod& nod, TiXmlElement& element, CFastString* errors, u32 tags = 0xFFFFFFFF);
bool ReadMembersXml(const TiXmlElement& element, CMwNod& nod, CSystemFids* folder, CFastString* errors,
                    u32 tags = 0xFFFFFFFF);

// The description of another object. If a ".kvz.xml" file holds one, LoadFromXml returns the object that
// CreateWrappedNod makes.
class CSystemNodWrapper : public CMwNod {
    MW_CLASS(CSystemNodWrapper, CMwNod)

    virtual u32 GetWrappedClassId() const { return 0xFFFFFFFF; }
    virtual CMwNodRef<CMwNod> CreateWrappedNod() { return {}; }
    virtual bool UpdateWrappedNod(CMwNod&) { return false; } // no class overrides this
};
