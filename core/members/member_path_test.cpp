/*
 * Exercises member paths from text to value: reading, writing, adding, subtracting and calling
 * through them, and turning a found path back into text. CTestMembers supplies a member of many
 * kinds, and its table makes them reachable by name. The tests resolve a text with SetFromText, or
 * let SetMemberText and GetMemberText do so, hand the path to the Param...ByPath calls, and then
 * look at the fields directly. Its setter and adder of lists count their calls, which shows the
 * route a change took. CTestScreen and CTestPage do the same for members that live in a separate
 * object, which may be absent.
 */
#include "core/members/member_path.h"

#include "core/buffer.h"
#include "core/gm/gm_2d.h"
#include "core/members/member_kind.h"

#include <gtest/gtest.h>

namespace {

enum class EMobility : u32 { Static, Dynamic };

// A node with members of every kind, and two lists.
class CTestMembers : public CMwNod {
    MW_CLASS(CTestMembers, CMwNod)

    CMwId* GetIdPtr() override { return &Name; }
    // Scaled has no field of its own: it reads as twice Pos and writes back half, so the default
    // Pos of 1 2 2 reads as 2 4 4, and writing that back leaves Pos as it was.
    GmVec3 GetScaled() const { return Pos * 2; }
    void SetScaled(const GmVec3& v) { Pos = v * 0.5f; }
    void AddPart(CTestMembers* part)
    {
        Parts.push_back(part);
        // Counts calls, so a test can tell that an added node came through this function and was
        // not put straight into Parts.
        ++AddedParts;
    }
    // Ignores the list it is given and only counts the call. A change seen in Parts after a write
    // by path was therefore made in the list itself, not by this setter.
    void SetParts(const CFastBuffer<CMwNodRef<CTestMembers>>&) { ++TakenLists; }
    void Reset() { Count = 0; }
    // The returned code becomes the result of the call by path. Name is read through each element
    // up to the match, so those elements must not be null. Without a match, index ends as the size
    // of the list and part stays untouched.
    EMwParamResult FindPart(const CFastString& name, u32& index, CTestMembers*& part)
    {
        for (index = 0; index < Parts.size(); ++index)
            if (Parts[index]->Name == CMwId(name)) {
                part = Parts[index].Get();
                return kParamDone;
            }
        return kParamFailed;
    }

    // Has both a return value and an out argument, besides an argument passed by value. Dynamic
    // needs a list that is not empty, because back() has no element to give otherwise; Static
    // returns null. The count is set in both cases.
    CTestMembers* GetPart(EMobility mobility, u32& count) const
    {
        count = u32(Parts.size());
        return mobility == EMobility::Dynamic ? Parts.back().Get() : nullptr;
    }

    CMwId Name;
    bool IsOpen = false;
    EMobility Mobility = EMobility::Static;
    s32 Offset = 0;
    // AddedParts and TakenLists have no row in the table, so paths do not reach them; the tests
    // read them directly.
    u32 Count = 0, AddedParts = 0, TakenLists = 0;
    float Weight = 0;
    CFastString Label;
    CFastStringInt Title;
    GmVec2 Uv;
    // Chosen for a whole length: 1 + 4 + 4 is 9, so "Pos.length" reads as 3.
    GmVec3 Pos{ 1, 2, 2 };
    GmVec4 Plane;
    GmColor Color;
    GmInt3 Cell;
    GmNat3 Size;
    GmQuat Turn;
    GmIso4 Place;
    GmIso3 UvPlace;
    CMwNodRef<CTestMembers> Main;
    // A plain pointer, which does not keep its node alive, unlike Main. Whoever sets it must hold
    // the node elsewhere, as the tests do with a local reference.
    CMwNod* Watched = nullptr;
    CFastBuffer<CMwNodRef<CTestMembers>> Parts;
    CFastArray<float> Weights;
};

} // namespace

template <> inline constexpr u32 ClassIdOf<CTestMembers> = 0x01FF4000;
// The names stand in the order of the enumerators, so that number 1 reads as "Dynamic".
template <> inline constexpr SMwEnum EnumOf<EMobility> = { "EMobility", { "Static", "Dynamic" } };

// MemberTags applies to the rows that give no .Tags; Watched and Reset give their own. Parts names
// functions for setting and adding but none for removing, and Weights can be read, added to and
// removed from, but its access has no right to write. The first name after GetPart stands for its
// result, the others for its arguments.
MW_CLASS_TABLE(CTestMembers) = {
    .ClassId = 0x01FF4000,
    .Factory = MwNew<CTestMembers>,
    .MemberTags = kForScripts,
    .Members = {
        FIELD(Name),
        FIELD(IsOpen),
        FIELD(Mobility),
        FIELD(Offset),
        FIELD(Count),
        FIELD(Weight),
        FIELD(Label),
        FIELD(Title),
        FIELD(Uv),
        FIELD(Pos),
        FIELD(Plane),
        FIELD(Color),
        FIELD(Cell),
        FIELD(Size),
        FIELD(Turn),
        FIELD(Place),
        FIELD(UvPlace),
        NODE(Main, CTestMembers),
        NODE(Watched, CMwNod, .Tags = kForTools),
        NODE(Parts, CTestMembers, SET(SetParts), ADD(AddPart)),
        FIELD(Weights, .Access = kRead | kAdd | kRemove),
        VALUE(GmVec3, Scaled, GET(GetScaled), SET(SetScaled)),
        ACTION(Reset, .Tags = kForTools),
        METHOD(FindPart, "Name", "Index", "Part"),
        METHOD(GetPart, "Part", "Mobility", "Count"),
    },
};

TEST(MemberPaths, LeadToValues)
{
    CTestMembers nod;
    const CMwNodRef<CTestMembers> main(new CTestMembers), first(new CTestMembers), second(new CTestMembers);
    second->Name.SetName("Door");
    nod.Main = main;
    main->Parts = { first, second };
    main->Weights = { 1, 2 };

    EXPECT_EQ(nod.SetMemberText("Main.Parts[1].Count", u"5"), kParamDone);
    EXPECT_EQ(second->Count, 5u);
    std::u16string text;
    const struct {
        const char* Path;
        // Holds either an EMwParamResult or the number of the part where the text stopped. The 3
        // of "Main.Parts[#Door].Count" is such a part number, while the 7 of "Main.Weights" is
        // kParamNoText.
        int Result;
        const char16_t* Text;
    } cases[] = {
        { "Pos.length", 0, u"3" },
        { "Pos.y", 0, u"2" },
        { "Pos[2]", 0, u"2" },
        { "Pos.9", 2, u"" },
        { "Pos.x.y", 1, u"" },
        { "Scaled", 0, u"2 4 4" },
        { "Main.Parts[##Door].Count", 0, u"5" },
        { "Main.Parts[##Wall].Count", 2, u"" },
        { "Main.Parts[#Door].Count", 3, u"" },
        { "Main.Parts[2].Count", 2, u"" },
        { "Main.Weights[1]", 0, u"2" },
        { "Main.Weights.count", 7, u"" }, // the path leads to the list itself, which has no text
        { "Main.Weights", 7, u"" },
        { "Main.Main.Count", 2, u"" }, // the inner Main is null
        { "Main.Maim", 2, u"" },       // the second name leads nowhere
        { "IdName", 0, u"Unassigned" },
        { "", 5, u"" },
    };
    for (const auto& [path, result, expected] : cases) {
        // Without this, a failed read would be compared with the text that the case before it left
        // behind.
        text.clear();
        EXPECT_EQ(nod.GetMemberText(path, &text), result) << path;
        EXPECT_EQ(text, expected) << path;
    }

    SMwMemberPath path;
    EXPECT_EQ(path.SetFromText(nod, "Main.Parts[##Door].Pos.y"), 0);
    // The key of the element survives as a key, but a component comes back as its index, so "y"
    // turns into [1].
    EXPECT_EQ(path.ToText(), "Main.Parts[##Door].Pos[1]");
    CMwNod other;
    SMwParamValue value;
    // The path begins with a member of CTestMembers, and a plain CMwNod has no such member, so the
    // path is refused for reading and writing alike.
    EXPECT_EQ(other.ParamGetByPath(path, &value), kParamNoMember);
    EXPECT_EQ(other.ParamSetByPath(path, &value), kParamNoMember);
}

TEST(MemberPaths, WritingCallsSettersAndActions)
{
    CTestMembers nod;
    // One component of a computed value is written by reading the whole, replacing the component
    // and calling the setter: 2 4 4 becomes 10 4 4, and SetScaled halves it to 5 2 2.
    EXPECT_EQ(nod.SetMemberText("Scaled.x", u"10"), kParamDone);
    EXPECT_EQ(nod.Pos, (GmVec3{ 5, 2, 2 }));
    // IdName is declared in the table of CMwNod, yet the write lands in Name, the id that GetIdPtr
    // hands out.
    EXPECT_EQ(nod.SetMemberText("IdName", u"Gate"), kParamDone);
    EXPECT_EQ(nod.Name, CMwId("Gate"));
    nod.Count = 3;
    // An action takes no value, so writing an empty text is enough to run it.
    EXPECT_EQ(nod.SetMemberText("Reset", u""), kParamDone);
    EXPECT_EQ(nod.Count, 0u);
}

TEST(MemberPaths, NodeMembersRefuseOtherClasses)
{
    CTestMembers nod;
    const CMwNodRef<CTestMembers> part(new CTestMembers);
    const CMwNodRef<CMwNod> other(new CMwNod);
    SMwMemberPath main, parts, watched, weights;
    main.SetFromText(nod, "Main");
    parts.SetFromText(nod, "Parts");
    watched.SetFromText(nod, "Watched");
    weights.SetFromText(nod, "Weights");
    {
        const CMwNodRef<CTestMembers> brief(new CTestMembers);
        // For a node member the value is the node's own pointer, not the address of a pointer as
        // in MethodArgs.
        EXPECT_EQ(nod.ParamSetByPath(main, brief.Get()), kParamDone);
    }
    EXPECT_EQ(nod.Main->Count, 0u); // `brief` is gone, but Main keeps its node alive
    EXPECT_EQ(nod.ParamSetByPath(main, other.Get()), kParamNotPossible);
    // The same node that Main refuses is accepted here, since Watched is declared with the base
    // class CMwNod.
    EXPECT_EQ(nod.ParamSetByPath(watched, other.Get()), kParamDone);
    EXPECT_EQ(nod.Watched, other.Get());
    EXPECT_EQ(nod.SetMemberText("Main", u"1A2B"), kParamNoText); // no text names a node: only an empty one is accepted
    EXPECT_EQ(nod.SetMemberText("Main", u""), kParamDone);
    EXPECT_FALSE(nod.Main);

    EXPECT_EQ(nod.ParamAddByPath(parts, part.Get()), kParamDone);
    EXPECT_EQ(nod.ParamAddByPath(parts, other.Get()), kParamNotPossible);
    EXPECT_EQ(nod.AddedParts, 1u);
    SMwMemberPath element;
    element.SetFromText(nod, "Parts[0]");
    // Null empties the element but does not remove it, so Parts still has one element for the
    // removals below.
    EXPECT_EQ(nod.ParamSetByPath(element, nullptr), kParamDone);
    EXPECT_FALSE(nod.Parts[0]);
    EXPECT_EQ(nod.TakenLists, 1u); // the setter of the list was called
    const u32 first = 0, beyond = 7;
    const float weight = 2.5f;
    // To remove from a list, the value is the address of an index. Index 7 lies beyond the single
    // element and is refused; index 0 then removes it.
    EXPECT_EQ(nod.ParamSubByPath(parts, &beyond), kParamNotPossible);
    EXPECT_EQ(nod.ParamSubByPath(parts, &first), kParamDone);
    EXPECT_TRUE(nod.Parts.empty());
    // The missing right to write does not matter here: adding to a list needs kAdd.
    EXPECT_EQ(nod.ParamAddByPath(weights, &weight), kParamDone);
    EXPECT_EQ(nod.Weights, (CFastArray<float>{ 2.5f }));
}

TEST(MemberPaths, CallMethods)
{
    CTestMembers nod;
    const CMwNodRef<CTestMembers> door(new CTestMembers);
    door->Name.SetName("Door");
    nod.Parts = { nullptr, door };
    // FindPart reads the name of each element before "Door", so the null in front has to be
    // replaced before the call.
    nod.Parts[0] = new CTestMembers;
    SMwMemberPath path;
    ASSERT_EQ(path.SetFromText(nod, "FindPart"), 0);
    CFastString name = "Door";
    // Starts with a number that a search of two elements cannot yield, so the 1 checked below must
    // have been written by the call.
    u32 index = 9;
    CMwNod* found = nullptr;
    // The order and kinds follow the parameters of FindPart. Results are written through these
    // addresses, so the variables must outlive the call. The node goes through a CMwNod pointer,
    // although FindPart itself fills a CTestMembers pointer.
    path.MethodArgs = { { EMwParam::String, &name }, { EMwParam::Natural, &index }, { EMwParam::Class, &found } };
    EXPECT_EQ(nod.ParamSetByPath(path, nullptr), 0);
    EXPECT_EQ(index, 1u);
    EXPECT_EQ(found, door.Get());
    name = "Wall";
    // FindPart returns 8, which is kParamFailed, because no part is called "Wall"
    EXPECT_EQ(nod.ParamSetByPath(path, nullptr), 8);
    // A number now stands where FindPart expects a text, so the arguments no longer match its
    // types.
    std::swap(path.MethodArgs[0], path.MethodArgs[1]);
    EXPECT_EQ(nod.ParamSetByPath(path, nullptr), kParamNotPossible);
    path.MethodArgs.pop_back();
    EXPECT_EQ(nod.ParamSetByPath(path, nullptr), kParamNotPossible);
}

// In MethodArgs, the result of a function comes before its arguments.
TEST(MemberPaths, CallMethodsThatReturnAValue)
{
    CTestMembers nod;
    nod.Parts = { new CTestMembers };
    SMwMemberPath path;
    ASSERT_EQ(path.SetFromText(nod, "GetPart"), 0);
    CMwNod* part = nullptr;
    EMobility mobility = EMobility::Dynamic;
    u32 count = 0;
    path.MethodArgs = { { EMwParam::Class, &part }, { EMwParam::Enum, &mobility }, { EMwParam::Natural, &count } };
    EXPECT_EQ(nod.ParamSetByPath(path, nullptr), kParamDone);
    EXPECT_EQ(part, nod.Parts[0].Get());
    EXPECT_EQ(count, 1u);
    const std::span<const SMwArgType> types = path.GetTargetInfo().Member->Call.Types;
    // The return value and the argument taken by reference that is not const count as outputs; the
    // mobility, passed by value, does not.
    EXPECT_TRUE(types[0].IsOut && !types[1].IsOut && types[2].IsOut);
    // These compare pointers: the method's argument, the member and the class must all refer to
    // the same SMwEnum object, not to equal copies.
    EXPECT_EQ(types[1].Enum, CTestMembers::ClassInfo.FindMember("Mobility")->Enum);
    EXPECT_EQ(types[1].Enum, CTestMembers::ClassInfo.FindEnum("EMobility"));
}

TEST(MemberPaths, LeadToTheChildrenThatScriptsSee)
{
    CTestMembers nod;
    const CMwNodRef<CMwNod> watched(new CMwNod);
    nod.Main = new CTestMembers;
    nod.Watched = watched.Get();
    // The names cover the cases of a key: a repeated name, an id written as a number, and an empty
    // name.
    for (const char* name : { "Door", "Wall", "Door", "#7", "" })
        nod.Parts.emplace_back(new CTestMembers)->Name.SetText(name);
    // Gives the text of the way to a node, or "none". It also resolves that text anew and checks
    // that it leads to the very same node, so a way that finds a different element would fail.
    const auto wayTo = [&nod](const CMwNod* target) {
        SMwMemberPath path, again;
        if (!nod.FindChildPath(*target, &path)) return CFastString("none");
        SMwParamValue found;
        EXPECT_EQ(again.SetFromText(nod, path.ToText()), 0);
        EXPECT_EQ(nod.ParamGetByPath(again, &found), kParamDone);
        EXPECT_EQ(found.Ptr, target);
        return path.ToText();
    };
    EXPECT_EQ(wayTo(nod.Main.Get()), "Main");
    EXPECT_EQ(wayTo(watched.Get()), "none"); // scripts do not see the member Watched
    // A key finds the first element with that id, so the second "Door" needs its index 2, and the
    // element without a name needs its index 4. In "###7" the id "#7" follows the "##" of the key.
    const char* const ways[] = { "Parts[##Door]", "Parts[##Wall]", "Parts[2]", "Parts[###7]", "Parts[4]" };
    for (size_t i = 0; i < std::size(ways); ++i) EXPECT_EQ(wayTo(nod.Parts[i].Get()), ways[i]);
}

TEST(MemberPaths, MemberTagsComeFromTheirRowOrTheirClass)
{
    EXPECT_EQ(CTestMembers::ClassInfo.FindMember("GetPart")->GetTags(), kForScripts);
    EXPECT_EQ(CTestMembers::ClassInfo.FindMember("Reset")->GetTags(), kForTools);
    // IdName comes from the table of CMwNod, and has the tags of that table
    EXPECT_EQ(CTestMembers::ClassInfo.FindMember("IdName")->GetTags(), kForTools);
}

TEST(MemberKinds, ReadBackTheirTexts)
{
    const struct {
        const char* Member;
        const char16_t *Written, *Shown;
    } cases[] = {
        { "IsOpen", u"ok", u"True" },
        { "IsOpen", u"yes", u"False" },
        { "Mobility", u"dynamic", u"Dynamic" },
        { "Offset", u"-1 234", u"-1 234" },
        { "Offset", u"12abc", u"12" },
        { "Count", u"1234567", u"1 234 567" },
        { "Weight", u"0.5", u"0.5" },
        { "Label", u"Caf\u00E9", u"Caf\u00E9" },
        { "Label", u"\u0416", u"\u0416" },
        { "Title", u"\u0416", u"\u0416" },
        { "Name", u"#12", u"#12" },
        { "Uv", u"1 2.5", u"1 2.5" },
        { "Pos", u"4 5 6 7", u"4 5 6" },
        { "Plane", u"1 2 3 4", u"1 2 3 4" },
        { "Color", u"0 0.25 1", u"0 0.25 1" },
        { "Cell", u"-3 4 5", u"-3 4 5" },
        { "Size", u"3 4 5", u"3 4 5" },
        { "Turn", u"0 0 0 1", u"0 0 0 1" },
        { "UvPlace", u"1 2 3 4 5 6", u"1 2 3 4 5 6" },
        { "Place", u"1 0 0 5 1 0 0 0 1 1 2 3", u"1 0 0\r\n5 1 0\r\n0 0 1\r\n1 2 3" },
    };
    CTestMembers nod;
    // Each text is written and read, then the shown text is written and read again. This requires
    // that what users see can be read back to the same value, even with grouped digits such as "1
    // 234 567" or with line breaks.
    for (const auto& [member, written, shown] : cases) {
        SCOPED_TRACE(member);
        std::u16string text, again;
        EXPECT_EQ(nod.SetMemberText(member, written), kParamDone);
        EXPECT_EQ(nod.GetMemberText(member, &text), kParamDone);
        EXPECT_EQ(text, shown);
        EXPECT_EQ(nod.SetMemberText(member, text), kParamDone);
        EXPECT_EQ(nod.GetMemberText(member, &again), kParamDone);
        EXPECT_EQ(again, shown);
    }
    // The fourth number of the text goes to the second line, first column, which pins down the
    // order of the numbers and not just that they read back the same.
    EXPECT_EQ(nod.Place.RotL2C1, 5);
    // Too few numbers are refused, whereas the surplus 7 in "4 5 6 7" above is ignored. An unknown
    // name, an empty text and a text without a number are refused as well.
    for (const auto& [member, text] :
         { std::pair("Mobility", u"Moving"), { "Pos", u"1 2" }, { "Count", u"" }, { "Weight", u"x" } })
        EXPECT_EQ(nod.SetMemberText(member, text), kParamNoText) << member;
    // Only 0 and 1 have names. Reading a number without a name still succeeds and gives a fixed
    // text in its place.
    nod.Mobility = EMobility(5);
    std::u16string text;
    EXPECT_EQ(nod.GetMemberText("Mobility", &text), kParamDone);
    EXPECT_EQ(text, u"Index hors limite!!");
    // Files hold the exact number, which users see rounded.
    const float third = 1 / 3.f;
    SMwParamValue back;
    EXPECT_EQ(ValueToText(EMwParam::Real, &third, {}), u"0.333");
    // The text for files must restore the same float bit for bit, which "0.333" could not do.
    EXPECT_TRUE(ValueFromText(EMwParam::Real, ValueToText(EMwParam::Real, &third, {}, ETextFor::Files), {}, &back));
    EXPECT_EQ(*static_cast<const float*>(back.Ptr), third);
}

TEST(MemberKinds, AddAndSubtract)
{
    CTestMembers nod;
    // Adds the value, which must succeed, then subtracts it again and returns the result of the
    // subtraction. Where both succeed, the member should end where it began.
    const auto change = [&](const char* member, auto value) {
        SMwMemberPath path;
        EXPECT_EQ(path.SetFromText(nod, member), 0);
        EXPECT_EQ(nod.ParamAddByPath(path, &value), kParamDone) << member;
        return nod.ParamSubByPath(path, &value);
    };
    GmQuat halfTurn{ 0, 0, 0, 1 };
    GmIso4 moved;
    moved.Transl = { 1, 2, 3 };
    EXPECT_EQ(change("Turn", halfTurn), kParamDone);
    // Compared with a tolerance, because combining rotations can leave rounding errors.
    EXPECT_TRUE(nod.Turn.IsNearlyEqual({}));
    EXPECT_EQ(change("Place", moved), kParamDone);
    EXPECT_EQ(nod.Place, GmIso4());
    EXPECT_EQ(change("Pos.x", 5.0f), kParamDone);
    EXPECT_EQ(change("Cell", GmInt3{ 1, -2, 3 }), kParamDone);
    EXPECT_EQ(nod.Cell, GmInt3());
    // Goes through getter and setter both times: 2 4 4 plus 2 4 6 is 4 8 10, stored in Pos as 2 4
    // 5, and the subtraction leads back to 1 2 2.
    EXPECT_EQ(change("Scaled", GmVec3{ 2, 4, 6 }), kParamDone);
    EXPECT_EQ(nod.Pos, (GmVec3{ 1, 2, 2 }));
    EXPECT_EQ(change("Label", CFastString("Hall")), kParamNotPossible); // nothing can be subtracted from a text
    // The addition had already happened when the subtraction was refused, so the text stays.
    EXPECT_EQ(nod.Label, "Hall");
}

// CTestScreen gets its members from its page, CTestPage, as the menus get hundreds of members from theirs.
class CTestPage;
// Page starts as null. Its type is only declared at this point, which a shared_ptr allows; the
// full type is needed where the page is created.
class CTestScreen : public CMwNod {
    MW_CLASS(CTestScreen, CMwNod)

    std::shared_ptr<CTestPage> Page;
};
template <> inline constexpr u32 ClassIdOf<CTestScreen> = 0x01FF8000;
MW_CLASS_TABLE(CTestScreen) = { .ClassId = 0x01FF8000 };

class CTestPage : public CMwNod {
    MW_PART(CTestPage, CTestScreen)

    void OnYes() { Answer = 1; }

    u32 Answer = 0;
    CFastBuffer<u32> Votes;
};
// The function leads from a screen to the object that holds these members and returns null while
// there is no page. The 0x40 is where the numbers of the rows start within the ids of CTestScreen.
MW_PART_TABLE(CTestPage, [](CTestScreen& screen) {
    return screen.Page.get();
}) = { 0x40, { FIELD(Answer), FIELD(Votes), ACTION(OnYes) } };

TEST(MemberPath, LeadsIntoPartsOfTheObject)
{
    CTestScreen screen;
    SMwMemberPath path;
    ASSERT_EQ(path.SetFromText(screen, "OnYes"), 0);
    // The class id 0x01FF8000, plus the start 0x40, plus 2 for the third row.
    EXPECT_EQ(path.GetTargetInfo().Member->Id(), 0x01FF8042u);
    // the member is part of a page that does not exist yet
    EXPECT_EQ(screen.ParamSetByPath(path, nullptr), kParamNotPossible);
    screen.Page = std::make_shared<CTestPage>();
    // The path was resolved before the page existed and works unchanged now, because the page is
    // looked up at each use and not kept in the path.
    EXPECT_EQ(screen.ParamSetByPath(path, nullptr), kParamDone);
    EXPECT_EQ(screen.Page->Answer, 1u);
    ASSERT_EQ(path.SetFromText(screen, "Votes"), 0);
    const u32 vote = 5;
    // Votes has no function for adding, so the number goes straight into the list of the page.
    EXPECT_EQ(screen.ParamAddByPath(path, &vote), kParamDone);
    EXPECT_EQ(screen.Page->Votes.size(), 1u);
}
