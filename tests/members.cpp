/*
 * Checks through the member tables of a class that what its objects hold survives saving and
 * loading. `ValueMembers` picks the members to test, `COwnValues` makes a fresh value for each of
 * them, and `Describe` turns a member into text for comparison. `GiveMembersOwnValues` fills one
 * object in this way, and `ExpectMembersSurviveFile` saves such an object, loads the bytes into a
 * second one and compares the two member by member. Because all this works from the tables, a new
 * member is tested as soon as it is listed there.
 */
#include "tests/members.h"

#include "core/class_registry.h"
#include "core/members/member_kind.h"
#include "core/members/member_path.h"
#include "curve/keys.h"
#include "plug/file/bitmap.h"
#include "plug/file/bitmap_atlas.h"
#include "tests/fixtures.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace {

// Returns the members of the class and its parents that hold a value which tools can read and change.
std::vector<const SMwMemberInfo*> ValueMembers(const CMwClassInfo& leaf)
{
    std::vector<const SMwMemberInfo*> members;
    // The walk stops before `CMwNod`, whose own members are left out, so the class must descend
    // from it.
    for (const CMwClassInfo* info = &leaf; info != &CMwNod::ClassInfo; info = info->Base)
        for (const SMwMemberInfo& member : info->Members) {
            // A value is either stored at an offset or reached by a getter along with a setter or
            // an adder. A member with none of these, such as a plain action, has nothing to
            // compare.
            const bool hasValue = member.Offset != 0 || (member.Get.Run && (member.Set.Run || member.Add.Run));
            if (hasValue && (member.Access & (kWrite | kAdd))) members.push_back(&member);
        }
    return members;
}

SMwMemberPath PathTo(const SMwMemberInfo& member)
{
    SMwMemberPath path;
    path.Push(member);
    return path;
}

// Returns what a member holds, as a text that can be compared and shown. The text of a node consists of the bytes of
// its chunks.
std::string Describe(CMwNod& nod, const SMwMemberPath& path)
{
    const auto [member, kind] = path.GetTargetInfo();
    SMwParamValue value;
    EXPECT_EQ(nod.ParamGetByPath(path, &value), kParamDone);
    // A null value gives "nothing", which differs from the empty text of an empty list.
    if (!value.Ptr) return "nothing";
    if (kind == EMwParam::Class) return ToHex(Save(*static_cast<CMwNod*>(const_cast<void*>(value.Ptr))));
    if (kind == EMwParam::Enum) return std::to_string(*static_cast<const u32*>(value.Ptr));
    if (!IsList(kind)) return ToStoredText(ValueToText(kind, value.Ptr, {}, ETextFor::Files));
    std::string text;
    for (u32 i = 0; i < member->Array->Count(value.Ptr); ++i) {
        SMwMemberPath element = path;
        element.PushIndex(i);
        // Each element is described through its own path, so lists of nodes work as well. Elements
        // a and b give "[a][b]", and the brackets keep the borders visible.
        text += '[' + Describe(nod, element) + ']';
    }
    return text;
}

// Gives the members of an object values that differ from the old ones and, as far as possible, from each other.
class COwnValues {
public:
    // With `mustTakeAll`, each value offered must be accepted and, except for nodes, change the
    // member's text. Without it, refusals are ignored.
    explicit COwnValues(bool mustTakeAll) : m_MustTakeAll(mustTakeAll) {}
    // Keeps the nodes alive that were given to members, whether or not a member holds a reference
    // itself.
    std::vector<CMwNodRef<CMwNod>> Nods;

    void Give(CMwNod& nod, const SMwMemberInfo& member)
    {
        const SMwMemberPath path = PathTo(member);
        const bool isList = IsList(member.Type);
        // For a list the value is a new element to add, so there is no old value from which it
        // must differ.
        const void* const value = Make(member, isList ? nullptr : MemberValue(nod, member.Name));
        // No node could be made for this member, so it keeps what it has.
        if (!value) return;
        const auto set = [&] { return isList ? nod.ParamAddByPath(path, value) : nod.ParamSetByPath(path, value); };
        if (!m_MustTakeAll) return void(set());
        const std::string before = Describe(nod, path);
        EXPECT_EQ(set(), kParamDone);
        if (member.Type == EMwParam::Class) return; // the new node may have the same chunks as the old one
        EXPECT_NE(Describe(nod, path), before) << "does not take a value";
    }

private:
    const void* Make(const SMwMemberInfo& member, const void* old)
    {
        const EMwParam kind = ElementKind(member.Type);
        switch (kind) {
        case EMwParam::Class:
            return MakeNod(member);
        case EMwParam::Bool:
            // The old value is reversed; without an old value the new one is true.
            m_Value.Store(!old || !*static_cast<const bool*>(old));
            break;
        case EMwParam::Enum: {
            const u32 next = old ? *static_cast<const u32*>(old) + 1 : 1;
            // With three names, an old value of 0 gives 1, and an old value of 2 gives 3, which
            // wraps to 0 to stay a valid name.
            m_Value.Store(next == member.ValueNames().size() ? 0 : next);
            break;
        }
        case EMwParam::Integer:
        case EMwParam::Natural:
            m_Value.Store(NextWhole(member, old));
            break;
        case EMwParam::Real:
            m_Value.Store(NextReal(member));
            break;
        case EMwParam::String:
        case EMwParam::StringInt:
        case EMwParam::MwId:
            // The member's own name serves as the text, so members with different names get
            // different texts.
            ValueFromText(kind, Widen(member.Name), {}, &m_Value);
            break;
        default:
            MakeComponents(member, GetValueKindInfo(kind));
        }
        return m_Value.Ptr;
    }

    // Builds a value of several numbers in the inline buffer, four bytes apart: three components
    // lie at bytes 0, 4 and 8. The pointer is set by hand, because `Store` is not used here.
    void MakeComponents(const SMwMemberInfo& member, const SMwValueKindInfo& info)
    {
        for (u32 i = 0; i < info.Components.size(); ++i) {
            std::byte* const component = m_Value.Inline + i * sizeof(u32);
            if (info.Component == EMwParam::Real)
                new (component) float(NextReal(member));
            else
                new (component) u32(NextWhole(member, nullptr));
        }
        m_Value.Ptr = m_Value.Inline;
    }

    CMwNod* MakeNod(const SMwMemberInfo& member)
    {
        // Takes the first class that can be created and fits the member. Every class would fit a
        // member that accepts any `CMwNod`, so such a member gets a curve, which can hold a number
        // of its own.
        const auto found = std::ranges::find_if(AllClasses(), [&](const CMwClassInfo* info) {
            return info->Factory && (member.TargetClass() == ClassIdOf<CMwNod> ? info == &CFuncKeysReal::ClassInfo
                                                                               : info->IsKindOf(member.TargetClass()));
        });
        if (found == AllClasses().end() || member.Slot.Target == ClassIdOf<CSystemFid>) return nullptr;
        CMwNod* const nod = Nods.emplace_back((*found)->Factory()).Get();
        // A new key or name makes the node's chunks differ from those of a default node, so a lost
        // node shows in the comparison.
        if (auto* const keys = NodAs<CFuncKeysReal>(nod))
            keys->InsertKey({ 1, NextReal(member) });
        else if (nod->GetIdPtr())
            nod->SetIdName(member.Name);
        if (auto* const bitmap = NodAs<CPlugBitmap>(nod)) // some members refuse a bitmap without sprites
            (bitmap->Atlas = new CPlugBitmapAtlas)->Sprites.resize(1);
        return nod;
    }

    // Returns a new number, with such odd digits that no member has it by default.
    float NextReal(const SMwMemberInfo& member)
    {
        const float number = float(++m_Count) + 0.171875f;
        // With bounds, the number becomes a fraction that grows towards 1. For bounds 0 and 1 the
        // first call gives 1.171875 / 2.171875, about 0.54, and later calls come closer to the
        // upper bound.
        return member.Min < member.Max ? float(member.Min + (member.Max - member.Min) * number / (number + 1)) : number;
    }

    u32 NextWhole(const SMwMemberInfo& member, const void* old)
    {
        const bool isBounded = member.Min < member.Max;
        for (;;) {
            ++m_Count;
            // With bounds 0 and 3, a count of 5 gives 5 % 4 = 1. If the old value is 1 too, the
            // next round gives 2. Bounds hold at least two whole numbers, so the loop ends. A
            // negative result keeps its bits in the u32.
            const u32 number = isBounded ? u32(s64(member.Min) + m_Count % s64(member.Max - member.Min + 1)) : m_Count;
            if (!old || number != *static_cast<const u32*>(old)) return number;
        }
    }

    const bool m_MustTakeAll;
    // One count serves all members, so numbers without bounds do not repeat from one member to the
    // next.
    u32 m_Count = 0;
    SMwParamValue m_Value;
};

} // namespace

std::vector<CMwNodRef<CMwNod>> GiveMembersOwnValues(CMwNod& nod, bool mustTakeAll)
{
    COwnValues values(mustTakeAll);
    for (const SMwMemberInfo* member : ValueMembers(nod.GetClassInfo())) {
        SCOPED_TRACE(member->Name);
        values.Give(nod, *member);
    }
    // The move must be written out, because a member of a local object is not moved by itself on
    // return.
    return std::move(values.Nods);
}

void ExpectMembersSurviveFile(const CMwClassInfo& info, const std::vector<std::string_view>& notStored)
{
    SCOPED_TRACE(info.Name);
    // A wrong name in `notStored` would otherwise go unnoticed, since it would match no member.
    for (std::string_view name : notStored) EXPECT_TRUE(info.FindMember(name)) << "no member " << name;
    const CMwNodRef<CMwNod> untouched(info.Factory()), saved(info.Factory()), loaded(info.Factory());
    // The made nodes must live until the last comparison, so the result is kept although nothing
    // reads it.
    const auto held = GiveMembersOwnValues(*saved);
    const std::vector<u8> file = Save(*saved);
    ASSERT_TRUE(Load(*loaded, file));
    for (const SMwMemberInfo* member : ValueMembers(info)) {
        const SMwMemberPath path = PathTo(*member);
        // A member that is not stored must look as in an untouched object: loading may neither
        // bring its value over nor disturb its default.
        const bool isStored = std::ranges::find(notStored, member->Name) == notStored.end();
        EXPECT_EQ(Describe(*loaded, path), Describe(isStored ? *saved : *untouched, path)) << member->Name;
    }
    // Saving the loaded object again must give the same bytes, which also covers data in the
    // chunks that no listed member shows.
    EXPECT_EQ(ToHex(Save(*loaded)), ToHex(file));
}
