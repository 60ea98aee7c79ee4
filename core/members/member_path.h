#pragma once

#include "core/id.h"
#include "core/nod.h"

// The way from an object to one of its values: a member, then perhaps an element of its list, a component, or a member
// of the node it holds. "Portals[2].Zone", "Cmds[##Main]", "Pos.y". To call a method it also carries the arguments.
class SMwMemberPath {
public:
    // Stands in the place of a component's index, and means the length of the vector.
    static constexpr u32 kLength = 0xFFFFFFFF;

    struct SEntry {
        enum EKind { Member, Index, IdKey } Kind;
        const SMwMemberInfo* Info = nullptr;
        u32 Value = 0; // for Index the element's index, for IdKey the Value of its id
        u32 Place = 0; // where the element with the id stood: it is looked for there first
    };

    void Push(const SMwMemberInfo& member) { Entries.push_back({ SEntry::Member, &member }); }
    void PushIndex(u32 index) { Entries.push_back({ SEntry::Index, nullptr, index }); }
    // a number as id is often also the element's place in the list
    void PushIdKey(CMwId id) { PushIdKey(id, id.Value); }
    void PushIdKey(CMwId id, u32 place) { Entries.push_back({ SEntry::IdKey, nullptr, id.Value, place }); }

    // Returns 0, or the number of the part of the text where the search has failed, such as 2 for "Pos.q". The path is
    // empty then. With `nod`, the text may also name members of the actual classes of the nodes on the way, not only of
    // the declared ones. If the text ends with "count", "add" or "remove" of a list, the path ends at the list, and the
    // caller handles that word.
    int SetFromText(CMwNod& nod, std::string_view text) { return Resolve(&nod.GetClassInfo(), &nod, text); }
    int SetFromText(const CMwClassInfo& info, std::string_view text) { return Resolve(&info, nullptr, text); }
    CFastString ToText() const;

    // The last member of the path, and the kind of the value that the path leads to.
    struct STarget {
        const SMwMemberInfo* Member = nullptr;
        EMwParam Type = {};
    };
    STarget GetTarget() const;

    std::vector<SEntry> Entries;
    std::vector<SMwArgValue> Args; // a node is passed as the address of a pointer to it

private:
    int Resolve(const CMwClassInfo* info, CMwNod* nod, std::string_view text);
};

// The results of reading, writing and calling by a path.
enum EMwParamResult : int {
    kParamDone = 0,
    kParamOtherClass = 1,  // the object has no such member
    kParamNotPossible = 2, // index beyond the end, no node there, not writable, or wrong arguments
    kParamNoPath = 5,
    kParamNoText = 7, // the kind cannot be written as text, or the text does not fit the kind
    kParamFailed = 8, // a method did not do its work; MwMethodErrorText may say why
};

inline CFastString MwMethodErrorText;

// Set by the functions that set a member, add to it or remove from it, if they refuse. A change by a path then returns
// kParamNotPossible.
inline bool g_MwIsValueRefused = false;

// When a path writes a value into a node of a list, the list's owner gets this event from that node, with the id of the
// member.
inline constexpr u32 kEventElementWritten = ClassIdOf<CMwNod>;
