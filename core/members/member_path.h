#pragma once

#include "core/id.h"
#include "core/nod.h"

// The way from an object to one of its values: a member, then perhaps an element of its list, a component, or a member
// of the node it holds. "Portals[2].Zone", "Cmds[##Main]", "Pos.y". To call a method it also carries the arguments.
class SMwMemberPath {
public:
    static constexpr u32 kLength = 0xFFFFFFFF; // as the index of a component: the length of the vector

    struct SEntry {
        enum EKind { Member, Index, IdKey } Kind;
        const SMwMemberInfo* Info = nullptr;
        u32 Value = 0; // the index, or that of the id
        u32 Place = 0; // where the element with the id stood: it is looked for there first
    };

    void Push(const SMwMemberInfo& member) { Entries.push_back({ SEntry::Member, &member }); }
    void PushIndex(u32 index) { Entries.push_back({ SEntry::Index, nullptr, index }); }
    void PushIdKey(CMwId id) { PushIdKey(id, id.Value); } // the number of an element is often its place
    void PushIdKey(CMwId id, u32 place) { Entries.push_back({ SEntry::IdKey, nullptr, id.Value, place }); }

    // 0, or the position of the first name that leads nowhere, from 1; the path is empty then. With an object the
    // members may be those of the classes that it holds in fact. A last "count", "add" or "remove" of a list is left
    // to the caller.
    int SetFromText(CMwNod& nod, std::string_view text) { return Resolve(&nod.GetClassInfo(), &nod, text); }
    int SetFromText(const CMwClassInfo& info, std::string_view text) { return Resolve(&info, nullptr, text); }
    CFastString ToText() const;

    // The last member of the path, and the kind of what is reached there.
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

// What reading, writing and calling by a path answer.
enum EMwParamResult : int {
    kParamDone = 0,
    kParamOtherClass = 1,  // the object has no such member
    kParamNotPossible = 2, // beyond the end, nothing held there, not writable, wrong arguments
    kParamNoPath = 5,
    kParamNoText = 7, // the kind has no texts, or this is none of its
    kParamFailed = 8, // a method did not do its work; MwMethodErrorText may say why
};

inline CFastString MwMethodErrorText;

// Set by the setter of a member that does not take the value: the write then answers kParamNotPossible.
inline bool MwIsValueRefused = false;

// When a path writes a value into a node of a list, the list's owner gets this event from that node, with the id of the
// member.
inline constexpr u32 kEventElementWritten = ClassIdOf<CMwNod>;
