/*
 * Moves the tunable members of sounds between memory and SoundParams.xml. A schema chosen by class
 * says which members become attributes and which hold further objects, and CTable follows it
 * recursively when it writes. Reading goes by the attributes and elements found in the XML
 * instead, so a file may give just some of the values. The three port methods open the file
 * through SParamsFile: one changes sounds that are already loaded, one loads, changes and saves
 * the sounds' own files, and one writes the present values into the XML. A sound is identified by
 * its path, a part of a sound by its index.
 */
#include "audio/port.h"
#include "core/log.h"
#include "core/members/member_kind.h"
#include "core/members/member_path.h"
#include "system/archive_nod.h"
#include "system/engine.h"
#include "system/xml_values.h"

// Loads and saves the values that sound designers tune while the game runs. The values are in a file of the user's
// folder.

namespace {

// One child element of a sound or part. Its members become attributes of that element.
struct SGroup {
    const char* Name;
    std::vector<const char*> Members;
};
// Describes how objects of one class are laid out in XML. Groups is a pointer because several
// classes share the same groups and differ only in their parts.
struct SSchema {
    u32 ClassId;
    const char* Element;
    const std::vector<SGroup>* Groups;
    std::vector<const char*> Parts; // members that hold objects, which get XML elements of their own
};

// Returns null for a class that has no layout here, and Write then skips the object. The result
// points to static data and stays valid.
const SSchema* FindSchema(const CMwNod& nod)
{
    // One list serves several sound classes. WriteMember skips the names that an object's class
    // does not have.
    static const std::vector<SGroup> s_Sound = {
        { "Wav", { "PlugFile", "IsLooping", "IsContinuous" } },
        { "Volume", { "Volume", "MinDistance", "MaxDistance", "VolumedB", "RefDistance", "MaxDistanceOmni" } },
        { "Doppler", { "EnableDoppler", "DopplerFactor" } },
        { "Other", { "MaxRpm", "MaxSpeed", "SmallImpactAttenuation", "BigImpactAttenuation", "ForceUseRandom" } },
    };
    static const std::vector<SGroup> s_Component = {
        { "Wav", { "PlugFile" } },
        { "Volume",
          { "MinVolume", "MaxVolume", "FadeInStartRpm", "FadeInEndRpm", "FadeOutStartRpm", "FadeOutEndRpm" } },
        { "Pitch", { "MinPitch", "MaxPitch", "PitchShiftStartRpm", "PitchShiftEndRpm" } },
    };
    // Only the first three keys of a curve are covered. Further keys are neither written nor
    // changed by what Write has produced.
    static const std::vector<SGroup> s_Curve = {
        { "Keys", { "Xs[0]", "Xs[1]", "Xs[2]" } },
        { "Values", { "Reals[0]", "Reals[1]", "Reals[2]" } },
    };
    // The first row that fits is taken, so the derived sound classes must stand before CPlugSound.
    // Otherwise an engine would match the plain row and lose its parts.
    static const SSchema s_Schemas[] = {
        { ClassIdOf<CPlugSoundEngine>,
          "Sound",
          &s_Sound,
          { "Components", "Volume_Speed", "Volume_Distance", "Volume_Rpm", "Volume_Accel", "Alpha_Speed",
            "Alpha_Distance", "Alpha_Rpm", "Alpha_Accel" } },
        { ClassIdOf<CPlugSoundSurface>, "Sound", &s_Sound, { "Texture", "Skid" } },
        { ClassIdOf<CPlugSound>, "Sound", &s_Sound, {} },
        { ClassIdOf<CPlugSoundEngineComponent>, "Component", &s_Component, {} },
        { ClassIdOf<CFuncKeysReal>, "KeysReal", &s_Curve, {} },
    };
    for (const SSchema& schema : s_Schemas)
        if (nod.IsKindOf(schema.ClassId)) return &schema;
    return nullptr;
}

// XML takes no brackets in names: "Xs[0]" is the attribute Xs-0-.
CFastString ToAttribute(CFastString member)
{
    for (char& c : member)
        if (c == '[' || c == ']') c = '-';
    return member;
}
// Reverses ToAttribute by turning hyphens into opening and closing brackets in turn: Xs-0- becomes
// Xs[0]. This works because a member's name has no hyphen of its own.
CFastString ToMember(CFastString attribute)
{
    bool opens = true;
    for (char& c : attribute)
        if (c == '-') c = std::exchange(opens, !opens) ? '[' : ']';
    return attribute;
}

// The result of looking up a member in one object. FindMember fills in all but Value, which only
// ReadMember sets.
struct SMember {
    SMwMemberPath Path;
    EMwParam Type = {};
    const SMwMemberInfo* Info = nullptr;
    SMwParamValue Value = {};
};
// Returns the name that a member has in the class table. SoundParams.xml calls the "Ys" of curves "Reals".
CFastString CurrentName(std::string_view name)
{
    // Dropping the five letters of "Reals" leaves the bracket in place, so "Reals[2]" becomes
    // "Ys[2]".
    return name.starts_with("Reals[") ? "Ys" + CFastString(name.substr(5)) : CFastString(name);
}
// Resolves a name without reading the value. Every bit of `access` must be allowed, so kReadWrite
// rejects a member that can only be read.
bool FindMember(CMwNod& nod, std::string_view stored, u32 access, SMember* member)
{
    const CFastString name = CurrentName(stored);
    if (member->Path.SetFromText(nod, name) != 0 || member->Path.Entries.empty()) return false;
    const SMwMemberPath::STargetInfo target = member->Path.GetTargetInfo();
    member->Type = target.Type;
    member->Info = target.Member;
    return (target.Member->Access & access) == access;
}
// Also fails if the path is valid but the value cannot be read.
bool ReadMember(CMwNod& nod, std::string_view name, u32 access, SMember* member)
{
    return FindMember(nod, name, access, member) && nod.ParamGetByPath(member->Path, &member->Value) == kParamDone;
}
// Use this only for a member that holds an object, because the pointer is cast unchecked. The
// result can be null.
CMwNod* NodOf(const SMember& member) { return static_cast<CMwNod*>(const_cast<void*>(member.Value.Ptr)); }

// Returns the object that a member holds, or all objects of its list.
std::vector<CMwNod*> GetParts(CMwNod& nod, const CFastString& name)
{
    std::vector<CMwNod*> parts;
    SMember member;
    // A name that comes from the XML may be unknown or may belong to a plain value. Both give an
    // empty list.
    if (!FindMember(nod, name, kRead, &member) || ElementKind(member.Type) != EMwParam::Class) return parts;
    if (!IsList(member.Type)) {
        if (ReadMember(nod, name, kRead, &member)) parts.push_back(NodOf(member));
        return parts;
    }
    // Reads elements until one fails, which marks the end of the list. With two components,
    // Components[2] is the first to fail. Null elements are kept, so that a position in the result
    // equals the index in the list.
    for (;;) {
        SMember element;
        if (!ReadMember(nod, name + '[' + std::to_string(parts.size()) + ']', kRead, &element)) return parts;
        parts.push_back(NodOf(element));
    }
}

// InsertEndChild stores a copy of the element that it is given, so callers must change the
// returned element and not the temporary one.
TiXmlElement& GetOrAdd(TiXmlElement& parent, const char* name)
{
    TiXmlElement* const known = parent.FirstChildElement(name);
    return known ? *known : *parent.InsertEndChild(TiXmlElement(name))->ToElement();
}

// Reads and writes the elements of sounds. The name of a sound is its path in the user's folder, or in that of the
// game's own data.
class CTable {
public:
    // The user's folder comes first in m_Folders, so a file there takes precedence over one with
    // the same path in the game's data.
    CSystemFid* Find(const CFastString& name) const
    {
        for (CSystemFids* folder : m_Folders)
            if (CSystemFid* fid = folder ? folder->GetFidByPath(FromUtf8(name)) : nullptr) return fid;
        return nullptr;
    }

    // Returns an empty name if `fid` is not a separate file in one of `m_Folders`.
    CFastString NameOf(const CSystemFid* fid) const
    {
        if (!fid || fid->HasBytesElsewhere() || !fid->GetMaster().IsKindOf(ClassIdOf<CSystemFidFile>)) return {};
        for (const CSystemFids* folder : m_Folders)
            if (CFastStringInt path; folder && fid->GetMaster().GetRelativePath(*folder, &path)) return ToUtf8(path);
        return {};
    }

    // A negative `index` means a sound of its own, which needs a name to be found again. A part
    // passes its place in the list and may have no name.
    void Write(CMwNod* nod, TiXmlElement& parent, s32 index) const
    {
        const SSchema* const schema = nod ? FindSchema(*nod) : nullptr;
        const CFastString name = nod ? NameOf(nod->Fid) : CFastString();
        if (!schema || (name.empty() && index < 0)) return;
        TiXmlElement& element = FindElement(parent, schema->Element, name, index);
        // The element may come from an earlier save, when the object still had a file of its own.
        // Its old name must then go.
        if (name.empty())
            element.RemoveAttribute("Name");
        else
            element.SetAttribute("Name", name.c_str());
        if (index < 0)
            element.RemoveAttribute("Index");
        else
            element.SetAttribute("Index", index);
        for (const SGroup& group : *schema->Groups) {
            TiXmlElement& values = GetOrAdd(element, group.Name);
            for (const char* member : group.Members) WriteMember(*nod, member, values);
        }
        for (const char* part : schema->Parts) {
            TiXmlElement& group = FindPart(element, part);
            const std::vector<CMwNod*> nods = GetParts(*nod, part);
            // Null parts write nothing but still count, so the parts after them keep their index.
            for (u32 i = 0; i < nods.size(); ++i) Write(nods[i], group, s32(i));
        }
    }

    // Applies the attributes in the order of the document. The name of a group is not checked, so
    // a value works in whichever group it stands. SubGroup elements lead to the parts.
    void Read(CMwNod& nod, const TiXmlElement& element) const
    {
        for (const TiXmlElement* group = element.FirstChildElement(); group; group = group->NextSiblingElement()) {
            if (group->ValueStr() != "SubGroup") {
                for (const TiXmlAttribute* value = group->FirstAttribute(); value; value = value->Next())
                    ReadMemberText(nod, ToMember(value->Name()), value->ValueStr());
                continue;
            }
            const char* const name = group->Attribute("Name");
            const std::vector<CMwNod*> nods = name ? GetParts(nod, name) : std::vector<CMwNod*>();
            u32 index = 0;
            for (const TiXmlElement* part = group->FirstChildElement(); part && index < nods.size(); ++index) {
                int given = 0;
                // An Index also sets the count for the elements after it: if the first one says 2,
                // a second one without an Index is part 3.
                if (part->QueryIntAttribute("Index", &given) == TIXML_SUCCESS) index = u32(given);
                if (index < nods.size() && nods[index]) Read(*nods[index], *part);
                part = part->NextSiblingElement();
            }
        }
    }

private:
    // Finds the XML element of a sound by the sound's name. A part of a sound, such as a curve, is found by its index
    // instead, because its name changes when it moves to another file. Adds the element if there is none.
    static TiXmlElement& FindElement(TiXmlElement& parent, const char* kind, const CFastString& name, s32 index)
    {
        s32 place = 0;
        for (TiXmlElement* element = parent.FirstChildElement(kind); element; ++place) {
            const char* const known = element->Attribute("Name");
            int given = place;
            // A missing Index leaves `given` as the place among elements of this kind, so the
            // third one counts as index 2.
            element->QueryIntAttribute("Index", &given);
            if (index < 0 ? known && EqualsNoCase(known, name) : given == index) return *element;
            element = element->NextSiblingElement(kind);
        }
        return *parent.InsertEndChild(TiXmlElement(kind))->ToElement();
    }

    static TiXmlElement& FindPart(TiXmlElement& parent, const char* name)
    {
        for (TiXmlElement* part = parent.FirstChildElement("SubGroup"); part;
             part = part->NextSiblingElement("SubGroup"))
            if (const char* known = part->Attribute("Name"); known && std::string_view(known) == name) return *part;
        TiXmlElement& part = *parent.InsertEndChild(TiXmlElement("SubGroup"))->ToElement();
        part.SetAttribute("Name", name);
        return part;
    }

    void WriteMember(CMwNod& nod, const char* name, TiXmlElement& values) const
    {
        SMember member;
        // Asks for both kinds of access, because a value that cannot be set again would be of no
        // use in the file.
        if (!ReadMember(nod, name, kReadWrite, &member)) return;
        CFastString text;
        if (member.Type == EMwParam::Class) {
            const CMwNod* const held = NodOf(member);
            text = held ? NameOf(held->Fid) : "";
            // Empty text stands for no object. An object without a name must not be written that
            // way, so its attribute stays as it was.
            if (held && text.empty()) return;
        } else if (HasText(member.Type))
            text = ToUtf8(ValueToText(member.Type, member.Value.Ptr, member.Info->ValueNames(), ETextFor::Files));
        else
            return;
        values.SetAttribute(ToAttribute(name).c_str(), text.c_str());
    }

    // Plain values, and the empty text of an object member, are handed on as text. Other text for
    // an object member names a file to load, and if that fails, the member keeps its present
    // object.
    void ReadMemberText(CMwNod& nod, const CFastString& name, const CFastString& text) const
    {
        SMember member;
        if (!FindMember(nod, name, kWrite, &member)) return;
        if (member.Type != EMwParam::Class || text.empty()) {
            nod.SetMemberText(CurrentName(name), FromUtf8(text));
            return;
        }
        CSystemFid* const fid = Find(text);
        const CMwNodRef<CMwNod> held = fid ? CSystemArchiveNod::LoadNodFromFid(*fid) : nullptr;
        if (held) nod.ParamSetByPath(member.Path, held.Get());
    }

    // Needs the engine instance. The port methods make a CTable only after Root is known to be
    // set, which implies that the instance exists.
    const std::array<CSystemFids*, 2> m_Folders = { CSystemEngine::s_Instance->GetUserFolder(),
                                                    CSystemEngine::s_Instance->GetDataFolder() };
};

// Holds the file for one operation. Root points into Document, so it must not outlive this object,
// and changes reach the disk only through XmlSaveFid.
struct SParamsFile {
    SParamsFile()
    {
        if (!CSystemEngine::s_Instance) return;
        Fid = CSystemEngine::s_Instance->GetUserFolder()->GetOrCreateFidByPath(u"SoundParams.xml");
        CFastString error;
        if (!Fid->Exists() || !XmlLoadFidText(*Fid, &Document, &error)) return;
        Root = Document.RootElement();
        if (Root && Root->ValueStr() != "KvzSounds") Root = nullptr;
    }
    void ForEachSound(auto run)
    {
        if (!Root) return;
        for (const TiXmlElement* sound = Root->FirstChildElement("Sound"); sound;
             sound = sound->NextSiblingElement("Sound"))
            if (const char* name = sound->Attribute("Name"))
                if (CSystemFid* fid = CTable().Find(name)) run(*fid, *sound);
    }

    CSystemFid* Fid = nullptr;
    CXmlTree Document;
    TiXmlElement* Root = nullptr; // null if the file is missing or cannot be used
};

} // namespace

// Gives the sounds that are loaded their values from SoundParams.xml.
void CAudioPort::LoadExternalSoundParam()
{
    SParamsFile file;
    if (!file.Root) return;
    file.ForEachSound([&](CSystemFid& fid, const TiXmlElement& sound) {
        const CTable table;
        // Sounds that are not loaded are skipped here, not loaded for the purpose.
        if (fid.Nod) table.Read(*fid.Nod, sound);
        for (const CSystemFid* alias : fid.Aliases)
            if (alias->Nod) table.Read(*alias->Nod, sound);
    });
    EdRefreshAllSounds();
}

// Loads all sounds that SoundParams.xml names, changes their values, and saves them.
void CAudioPort::LoadAndApplyExternalSoundParam()
{
    SParamsFile file;
    file.ForEachSound([&](CSystemFid& fid, const TiXmlElement& element) {
        const CMwNodRef<CPlugSound> sound = LoadNodRefFromFid<CPlugSound>(fid);
        if (!sound) return;
        CTable().Read(*sound, element);
        if (!CSystemArchiveNod::SaveNodToFid(fid, *sound)) Log("[Audio] Failed to save " + ToUtf8(fid.FileName));
    });
}

void CAudioPort::SaveExternalSoundParam()
{
    SParamsFile file;
    if (!file.Root) return; // nothing is saved unless a designer has created the file by hand
    // Elements of sounds that are not collected now stay in the document, so saving keeps their
    // values.
    for (CPlugSound* sound : CollectPlugSounds()) CTable().Write(sound, *file.Root, -1);
    if (const SResult saved = XmlSaveFid(file.Document, *file.Fid); !saved)
        Log("[Audio] SoundParams.xml: " + ToUtf8(saved.Why));
}
