#pragma once

#include "core/id.h"
#include "core/nod.h"

// The way from an object to one of its values: a member, then perhaps an element of the member's list, a component, or
// a member of the node that is reached. Examples are "Portals[2].Zone", "Cmds[##Main]" and "Pos.y". A path that calls a
// method also carries the arguments.
class SMwMemberPath {
public:
    // Stands in the place of a component's index, and leads to the length of a vector: "Pos.length".
    static constexpr u32 kVectorLengthComponent = 0xFFFFFFFF;

    struct SEntry {
        enum EKind { Member, Index, IdKey } Kind;
        const SMwMemberInfo* Info = nullptr;
        u32 Value = 0; // for Index the index of an element or component, for IdKey the Value of the element's id
        u32 IndexToTryFirst = 0; // for IdKey the index where the element is looked for first
    };

    void Push(const SMwMemberInfo& member) { Entries.push_back({ SEntry::Member, &member }); }
    void PushIndex(u32 index) { Entries.push_back({ SEntry::Index, nullptr, index }); }
    // An id that is a number is often also the element's place in the list.
    void PushIdKey(CMwId id) { PushIdKey(id, id.Value); }
    void PushIdKey(CMwId id, u32 indexToTryFirst)
    {
        Entries.push_back({ SEntry::IdKey, nullptr, id.Value, indexToTryFirst });
    }

    // Returns 0 on success. Otherwise returns the number of the part of the text where the search has stopped, such as
    // 2 for "Pos.q", and leaves the path empty. With `nod`, the text may also name members of the actual classes of the
    // nodes on the way, not only of the declared ones. If "count", "add" or "remove" follows a list at the end of the
    // text, the path leads to the list itself.
    int SetFromText(CMwNod& nod, std::string_view text) { return Resolve(&nod.GetClassInfo(), &nod, text); }
    int SetFromText(const CMwClassInfo& info, std::string_view text) { return Resolve(&info, nullptr, text); }
    CFastString ToText() const;

    // The last member of the path, and the kind of the value that the path leads to.
    struct STargetInfo {
        const SMwMemberInfo* Member = nullptr;
        EMwParam Type = {};
    };
    STargetInfo GetTargetInfo() const;

    std::vector<SEntry> Entries;
    std::vector<SMwArgValue> MethodArgs; // a node is passed as the address of a pointer to it

private:
    int Resolve(const CMwClassInfo* info, CMwNod* nod, std::string_view text);
};

// The results of reading, writing and calling by a path.
enum EMwParamResult : int {
    kParamDone = 0,
    kParamNoMember = 1,
    kParamNotPossible = 2, // no such element or node, not readable or writable, value refused, or wrong arguments
    kParamNoPath = 5,
    kParamNoText = 7, // the kind cannot be written as text, or the text does not fit the kind
    kParamFailed = 8, // a method did not do its work; MwMethodErrorText may say why
};

inline CFastString MwMethodErrorText;

// A function that sets a member, adds to it or removes from it can set this to true to refuse the value. The change by
// a path then returns kParamNotPossible.
inline bool g_MwIsValueRefused = false;

// When a path writes a value into a node of a list, the list's owner gets this event from that node, with the id of the
// member.
inline constexpr u32 kEventListedNodMemberWritten = ClassIdOf<CMwNod>;
