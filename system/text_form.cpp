/*
 * Turns objects into XML and back by way of their class tables, with an element for each member
 * that takes part. WriteXml builds a document through WriteMembersXml and CWriter and then saves
 * it. LoadFromXml picks a class by the root's name, creates an object and has CReader fill it; if
 * that object is a CSystemNodWrapper, the result is what the wrapper creates. Errors gather in a
 * string of the caller: writing stops at the first one, while reading goes on with the next
 * member.
 */
#include "system/text_form.h"

#include "core/class_registry.h"
#include "core/log.h"
#include "core/members/member_kind.h"
#include "core/members/member_path.h"
#include "core/text/format.h"
#include "core/text/units.h"
#include "core/text/xml_tree.h"
#include "system/archive_nod.h"
#include "system/engine.h"
#include "system/file_kinds.h"
#include "system/paths.h"
#include "system/xml_values.h"

#include <algorithm>

MW_CLASS_TABLE(CSystemNodWrapper) = {
    .ClassId = 0x0B017000,
    .Factory = MwNew<CSystemNodWrapper>,
};

// A member needs this tag as well as one of the caller's `tags`.
constexpr u32 kTextArchivable = 0x400000;
constexpr u32 kObjectName = 0x01001000;

bool IsTextFormName(std::u16string_view fileName)
{
    if (!StringIntEndsWithNoCase(fileName, ".kvz.xml")) return false;
    const u32 kind = ClassIdFromFileName(fileName);
    // 0xFFFFFFFF means that the name tells no class. A name that belongs to a class other than
    // CPlugFileText is refused in spite of its ending.
    return kind == 0xFFFFFFFF || kind == ClassIdOf<CPlugFileText>;
}

// Writer and reader both ask this, so that the reader does not refuse what the writer wrote with
// the same tags. A member that can be read but not set is left out, since it could not be
// restored. The name is left out for an object without an id.
static bool TakesPart(const SMwMemberInfo& member, CMwNod& nod, u32 tags)
{
    return (member.Access & kReadWrite) == kReadWrite && (member.GetTags() & kTextArchivable) &&
           (member.GetTags() & tags) && (member.Id() != kObjectName || nod.GetIdPtr());
}

// CWriter writes the members of an object, and of the objects within it, as XML, and CReader reads them. Both are
// classes because they hold what all levels of a document need.
namespace {

class CWriter {
public:
    CWriter(u32 tags, CFastString& errors) : m_Tags(tags), m_Errors(errors) {}

    bool WriteMembers(CMwNod& nod, TiXmlElement& element)
    {
        // m_Open holds the objects from the root down to the present one. Meeting one of them
        // again would recurse without end. An object that is held twice side by side is no error:
        // it has left m_Open by then and is written twice.
        if (std::ranges::count(m_Open, &nod)) return Fail("An object holds itself");
        m_Open.push_back(&nod);
        const bool done = WriteMembersOf(&nod.GetClassInfo(), nod, element);
        m_Open.pop_back();
        return done;
    }

private:
    // Returns false, so that a caller can report an error and pass the failure up in one
    // statement.
    bool Fail(const CFastString& error)
    {
        m_Errors += error + "\r\n";
        return false;
    }

    static TiXmlElement& Append(TiXmlElement& parent, const char* name)
    {
        // The parent owns the new element from here on and deletes it, so callers keep no more
        // than a reference.
        return *parent.LinkEndChild(new TiXmlElement(name))->ToElement();
    }

    static void AppendText(TiXmlElement& parent, const char* name, std::u16string_view text)
    {
        Append(parent, name).LinkEndChild(new TiXmlText(ToUtf8(text).c_str()));
    }

    bool WriteMembersOf(const CMwClassInfo* info, CMwNod& nod, TiXmlElement& element)
    {
        if (!info) return true;
        // The parent class goes first, so inherited members stand above the object's own. A member
        // that takes no part counts as done, and the first failure ends the walk.
        return WriteMembersOf(info->ParentInfo, nod, element) &&
               std::ranges::all_of(info->Members, [&](const SMwMemberInfo& member) {
                   return !TakesPart(member, nod, m_Tags) || WriteMember(member, nod, element);
               });
    }

    bool WriteMember(const SMwMemberInfo& member, CMwNod& nod, TiXmlElement& parent)
    {
        SMwMemberPath path;
        path.Push(member);
        SMwParamValue value;
        // What value.Ptr means depends on the type: the object itself for a class, which may be
        // null, the list for a list, and otherwise the address of the value.
        if (nod.ParamGetByPath(path, &value) != kParamDone) return Fail(CFastString("Cannot read ") + member.Name);
        if (IsList(member.Type)) return WriteList(member, const_cast<void*>(value.Ptr), parent);
        if (member.Type == EMwParam::Class)
            return WriteNod(static_cast<CMwNod*>(const_cast<void*>(value.Ptr)), parent, member.Name);
        if (!HasText(member.Type)) return Fail(CFastString("Uhandled Param type for param ") + member.Name);
        AppendText(parent, member.Name, ValueToText(member.Type, value.Ptr, member.ValueNames(), ETextFor::Files));
        return true;
    }

    // Writes the name of the object's file, or else the object itself. Objects of a list are written themselves, even
    // if they have a file.
    bool WriteNod(CMwNod* nod, TiXmlElement& parent, const char* name, bool isOfList = false)
    {
        // A null object leaves no element, so reading does not touch that member.
        if (!nod) return true;
        const bool isFid = nod->IsKindOf(CSystemFid::ClassInfo.ClassId);
        // A Fid is a reference already and is written as a path even in a list. Another object is
        // written as the path of its file if it has one and is not of a list.
        CSystemFid* const fid = isFid ? static_cast<CSystemFid*>(nod) : isOfList ? nullptr : nod->Fid;
        if (!fid) return WriteMembers(*nod, Append(parent, name));
        // The full name contains separators, so ReadNod looks it up through the engine and not in
        // the document's own folder.
        AppendText(parent, name, fid->GetMaster().GetFullFileName(true));
        return true;
    }

    bool WriteList(const SMwMemberInfo& member, void* list, TiXmlElement& parent)
    {
        if (!member.Array) return Fail(CFastString("Uhandled Param type for param ") + member.Name);
        TiXmlElement& element = Append(parent, member.Name);
        const EMwParam kind = ElementKind(member.Type);
        // The name is for human readers: ReadList takes the children in order and does not look at
        // what they are called.
        const char* const name = member.ElementName ? member.ElementName : "Elem";
        const u32 count = member.Array->Count(list);
        CFastStringInt reals;
        for (u32 i = 0; i < count; ++i) {
            void* const value = member.Array->At(list, i);
            if (kind == EMwParam::Class) {
                if (!WriteNod(member.Slot.Get(value), element, name, true)) return false;
                continue;
            }
            const CFastStringInt text = ValueToText(kind, value, member.ValueNames(), ETextFor::Files);
            // Real numbers share one text instead of having an element each. "0.5" gets two blanks
            // to fill five places, "12.25" gets one, and the last number gets none.
            if (kind != EMwParam::Real)
                AppendText(element, name, text);
            else // real numbers are padded with blanks, so that they stand in columns
                reals += i + 1 == count ? text : text + CFastStringInt(text.size() < 4 ? 5 - text.size() : 1, u' ');
        }
        // An empty list leaves an empty element, which tells the reader to empty the list, unless
        // it holds objects.
        if (!reals.empty()) element.LinkEndChild(new TiXmlText(ToUtf8(reals).c_str()));
        return true;
    }

    const u32 m_Tags;
    CFastString& m_Errors;
    std::vector<const CMwNod*> m_Open;
};

class CReader {
public:
    CReader(u32 tags, CSystemFids* folder, CFastString& errors) : m_Tags(tags), m_Folder(folder), m_Errors(errors) {}

    bool ReadMembers(const TiXmlElement& element, CMwNod& nod)
    {
        // The results are joined with &=, which does not skip calls: after a bad member the rest
        // are still read and their errors reported.
        bool done = true;
        for (const TiXmlElement* child = element.FirstChildElement(); child; child = child->NextSiblingElement())
            done &= ReadMember(*child, nod);
        return done;
    }

private:
    bool Fail(const CFastString& error)
    {
        m_Errors += error + "\r\n";
        return false;
    }

    bool ReadMember(const TiXmlElement& element, CMwNod& nod)
    {
        const CFastString name = element.Value();
        SMwMemberPath path;
        // GetTargetInfo needs a last entry, so an empty path is refused along with an unknown
        // name.
        if (path.SetFromText(nod, name) != 0 || path.Entries.empty()) return Fail("Unknown parameter : " + name);
        const auto [member, type] = path.GetTargetInfo();
        if (!TakesPart(*member, nod, m_Tags)) return Fail("Param " + name + " : not archivable");
        EMwUnitConversion unit = EMwUnitConversion::None;
        const char* const conversion = element.Attribute("Conv");
        if (conversion && !UnitCodeFromKeyword(conversion, &unit))
            return Fail(CFastString("Unknown Conv attribute : ") + conversion);
        if (IsList(type)) return ReadList(element, nod, path, *member, unit);
        if (type == EMwParam::Class) {
            const char* const action = element.Attribute("Action");
            if (action && CFastString(action) != "Modif")
                return Fail(CFastString("Unknown Action attribute : ") + action);
            // Keeps the object alive between its creation and the moment the member takes it.
            CMwNodRef<CMwNod> value;
            return ReadNod(element, *member, &value) && Set(nod, path, value.Nod(), name);
        }
        CFastStringInt text = XmlReadElementTextInt(&element);
        // An element without text counts as done and leaves the member's present value.
        if (text.empty()) return true;
        SMwParamValue value;
        // The unit changes the text itself and so has to come before the parsing. The error below
        // therefore shows the converted text.
        ApplyUnitToText(unit, text);
        if (HasText(type) && ValueFromText(type, text, member->ValueNames(), &value))
            return Set(nod, path, value.Ptr, name);
        CFastString error = "Bad parameter value : <" + name + ">" + ToUtf8(text) + "</" + name + ">";
        if (type == EMwParam::Enum) {
            // The first separator opens the list and later ones divide it: names A and B give ",
            // expecting {A, B}".
            const char* separator = ", expecting {";
            for (const char* valueName : member->ValueNames()) {
                (error += separator) += valueName;
                separator = ", ";
            }
            error += "}";
        }
        return Fail(error);
    }

    bool Set(CMwNod& nod, const SMwMemberPath& path, const void* value, const CFastString& name)
    {
        return nod.ParamSetByPath(path, value) == kParamDone || Fail("Cannot set " + name);
    }

    // Reads an object that is written in place, or loads it from a file. An element for a file holds the name of the
    // file, if that is in the same folder, or its whole path.
    bool ReadNod(const TiXmlElement& element, const SMwMemberInfo& member, CMwNodRef<CMwNod>* value)
    {
        const char* const fileName = element.Attribute("FileName");
        // The attribute comes first. Child elements mean that the object is written in place, and
        // only without them is the text taken as a path. An element with neither gives a new
        // object as its class creates it.
        const CFastStringInt path = fileName                      ? FromUtf8(fileName)
                                    : element.FirstChildElement() ? u""
                                                                  : XmlReadElementTextInt(&element);
        if (!path.empty()) {
            CSystemFid* fid =
                m_Folder && path.find_first_of(u"\\/:") == path.npos ? m_Folder->GetFidByPath(path) : nullptr;
            // A bare name that is not in the folder gets a second chance here. Without an engine,
            // the file counts as not found.
            if (!fid && CSystemEngine::s_Instance) fid = CSystemEngine::s_Instance->GetFidByPath(path);
            if (!fid) return Fail("File not found : " + ToUtf8(path));
            // A member that wants a Fid gets the file itself, which is then not loaded.
            if (IsClassIdKindOf(member.TargetClass(), CSystemFid::ClassInfo.ClassId))
                *value = fid;
            else
                *value = CSystemArchiveNod::LoadNodFromFid(*fid);
            return true;
        }
        *value = CreateNodByClassId(member.TargetClass());
        // One bad member fails the whole object: both callers store `value` only after success.
        return *value && ReadMembers(element, **value);
    }

    bool ReadList(const TiXmlElement& element, CMwNod& nod, const SMwMemberPath& path, const SMwMemberInfo& member,
                  EMwUnitConversion unit)
    {
        const EMwParam kind = ElementKind(member.Type);
        u32 count = 0;
        if (kind == EMwParam::Real) {
            std::vector<float> values;
            XmlGetTextFloatList(element, &values);
            for (const float number : values) {
                const float value = ConvertUnit(unit, number);
                // The position in the text is the index in the list, and the first failure leaves
                // the list without the call of Shorten.
                if (!PutValue(nod, path, count++, &value)) return false;
            }
        } else
            for (const TiXmlElement* child = element.FirstChildElement(); child; child = child->NextSiblingElement())
                if (!ReadElement(*child, nod, path, count++, member, kind)) return false;
        // Lists of objects keep their surplus, since an element with a Name changes an object that
        // is already there, and the number of elements then says nothing about the length.
        if (kind != EMwParam::Class) Shorten(nod, path, member, count);
        return true;
    }

    // Sets the element `index` of the list, or adds it if the list is shorter. A new object may already have elements.
    // Some classes also show one list as several members, such as the times and the values of a curve's keys: the first
    // member in the text then adds the elements, and the others fill them in.
    static bool Put(CMwNod& nod, const SMwMemberPath& list, u32 index, const void* value)
    {
        SMwMemberPath element = list;
        element.PushIndex(index);
        // Relies on setting to fail for an index past the end: with two elements, index 2 cannot
        // be set and is added.
        return nod.ParamSetByPath(element, value) == kParamDone || nod.ParamAddByPath(list, value) == kParamDone;
    }

    static void Shorten(CMwNod& nod, const SMwMemberPath& list, const SMwMemberInfo& member, u32 count)
    {
        SMwParamValue value;
        if (!member.Array || nod.ParamGetByPath(list, &value) != kParamDone) return;
        // Goes from the end, so that the remaining indices stay valid. With 5 elements and a count
        // of 3, it removes 4, then 3. The comparison comes before the decrement, so an empty list
        // stops at once.
        for (u32 last = member.Array->Count(value.Ptr); last-- > count;) nod.ParamSubByPath(list, &last);
    }

    bool PutValue(CMwNod& nod, const SMwMemberPath& list, u32 index, const void* value)
    {
        return Put(nod, list, index, value) || Fail("Invalid xml param value in array");
    }

    bool ReadElement(const TiXmlElement& element, CMwNod& nod, const SMwMemberPath& list, u32 index,
                     const SMwMemberInfo& member, EMwParam kind)
    {
        SMwParamValue value;
        if (kind != EMwParam::Class)
            return ValueFromText(kind, XmlReadElementTextInt(&element), member.ValueNames(), &value)
                       ? PutValue(nod, list, index, value.Ptr)
                       : Fail("Invalid xml param value in array");
        // An element with a name describes the object of this name, which must be in the list already.
        if (const char* const name = element.Attribute("Name")) {
            // The object is changed where it lies. Nothing is put into the list, though ReadList
            // still counts the element.
            SMwMemberPath path = list;
            path.PushIdKey(CMwId(name));
            return nod.ParamGetByPath(path, &value) == kParamDone && value.Ptr
                       ? ReadMembers(element, *static_cast<CMwNod*>(const_cast<void*>(value.Ptr)))
                       : Fail("Invalid xml param in array");
        }
        CMwNodRef<CMwNod> held;
        if (!ReadNod(element, member, &held)) return false;
        const auto add = [&] {
            // A member with kAdd gets the object added, whatever the index. For others, Put
            // replaces the object at the index while there is one.
            return member.Access & kAdd ? nod.ParamAddByPath(list, held.Nod()) == kParamDone
                                        : Put(nod, list, index, held.Nod());
        };
        // `held` is null if the file was found but gave no object; this is reported here.
        return (held && add()) || Fail("Invalid xml param in array");
    }

    const u32 m_Tags;
    // May be null; bare file names then go straight to the engine.
    CSystemFids* const m_Folder;
    CFastString& m_Errors;
};

const CMwClassInfo* ClassInfoFromXmlElement(const TiXmlElement* root)
{
    const CMwClassInfo* const info = root ? FindClassInfoByName(root->Value()) : nullptr;
    // The list is asked for the exact class, so a derived class needs its own entry. It governs
    // the root alone: objects within are created by the class of their member.
    return info && std::ranges::count(g_ClassesLoadableFromXml, info->ClassId) ? info : nullptr;
}

bool ParseFidXml(const CSystemFid& fid, CXmlTree& document)
{
    CFastString error;
    if (XmlLoadFidText(fid, &document, &error)) return true;
    Log(error);
    return false;
}

} // namespace

bool WriteMembersXml(CMwNod& nod, TiXmlElement& element, CFastString* errors, u32 tags)
{
    return CWriter(tags, *errors).WriteMembers(nod, element);
}

// On false, the members that could be read have been set all the same. `errors` must not be null.
bool ReadMembersXml(const TiXmlElement& element, CMwNod& nod, CSystemFids* folder, CFastString* errors, u32 tags)
{
    return CReader(tags, folder, *errors).ReadMembers(element, nod);
}

SResult WriteXml(CMwNod& nod, CSystemFid& fid, u32 tags)
{
    CXmlTree old, document;
    // A file that cannot be parsed, or has no root, does not count as old and is overwritten.
    const bool isOld = fid.Exists() && ParseFidXml(fid, old) && old.RootElement();
    const CMwClassInfo* const oldClass = isOld ? FindClassInfoByName(old.RootElement()->Value()) : nullptr;
    // the description of an object, which a CSystemNodWrapper reads, is not replaced
    if (oldClass && oldClass->IsKindOf(CSystemNodWrapper::ClassInfo.ClassId)) return { u"The file is hand-written" };
    auto* const root = new TiXmlElement(nod.GetClassInfo().Name);
    document.LinkEndChild(root);
    CFastString errors;
    // Nothing has been saved up to here, so an error leaves the file on the disk as it was.
    if (!WriteMembersXml(nod, *root, &errors, tags)) return { u"Errors while saving xml\r\n" + FromUtf8(errors) };
    return XmlSaveFid(document, fid);
}

CMwNodRef<CMwNod> LoadFromXml(CSystemFid& fid, u32 tags)
{
    CXmlTree document;
    if (!ParseFidXml(fid, document)) return {};
    const CMwClassInfo* const info = ClassInfoFromXmlElement(document.RootElement());
    const CMwNodRef<CMwNod> nod(info && info->Factory ? info->Factory() : nullptr);
    if (!nod) return {};
    CFastString errors;
    // The result is not used: errors are logged, and the object is returned with the members that
    // could be read.
    ReadMembersXml(*document.RootElement(), *nod, fid.Folder, &errors, tags);
    if (!errors.empty()) Log("while loading xml " + ToUtf8(fid.FileName) + "\r\n" + errors);
    if (!nod->IsKindOf(CSystemNodWrapper::ClassInfo.ClassId)) return nod;
    // `nod` holds the wrapper until the return, so it outlives the call that creates the other
    // object.
    return static_cast<CSystemNodWrapper&>(*nod).CreateWrappedNod();
}

u32 ClassIdFromXml(const CSystemFid& fid)
{
    CXmlTree document;
    if (!fid.Exists() || !ParseFidXml(fid, document)) return 0xFFFFFFFF;
    const CMwClassInfo* const info = ClassInfoFromXmlElement(document.RootElement());
    // An ordinary class answers with its own id, without an object being made. A wrapper stands
    // for another class and has to be created to be asked.
    if (!info || !info->IsKindOf(CSystemNodWrapper::ClassInfo.ClassId)) return info ? info->ClassId : 0xFFFFFFFF;
    const CMwNodRef<CMwNod> wrapper(info->Factory());
    // The wrapper is asked as its factory made it, without the members of the document.
    return static_cast<CSystemNodWrapper&>(*wrapper).GetWrappedClassId();
}
