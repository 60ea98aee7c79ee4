/*
 * Tests the connection between a control and a member of CRanges, a class made for this purpose
 * with differing ranges and access. The tests write ratios and read them back, end and renew a
 * binding, count value reads and memory use per frame, and look at a bound list. Controls are
 * added to the ControlScene fixture, where Frame() makes them read their values.
 */
#include "control/lookup.h"
#include "control/member_control.h"
#include "tests/allocations.h"
#include "tests/controls.h"

namespace {

// Has a member of every kind whose value can be shown as a ratio.
struct CRanges : CMwNod {
    MW_CLASS(CRanges, CMwNod)

    s32 Whole = 0;
    // Their ranges differ in the table below: one starts above 0, one covers all 32 bits, and
    // `Free` has none, so it depends on the fallback of the caller.
    u32 Natural = 0, Full = 0, Free = 0;
    float Real = 1, Plain = 0, Flat = 3;
    bool Switch = false;
    float Fixed = 0;
    CFastBuffer<CFastString> Names;
    void Run() {}
};

using ControlBindings = ControlScene;

} // namespace

// clang-format off
MW_CLASS_TABLE(CRanges) = {
    .ClassId = 0x07FF2000,
    .Members = {
        FIELD(Whole, .Min = 0, .Max = 10),
        FIELD(Natural, .Min = 5, .Max = 9),
        FIELD(Full, .Min = 0, .Max = 4294967295.),
        FIELD(Free),
        FIELD(Real, .Min = 1, .Max = 100),
        FIELD(Plain),
        FIELD(Switch),
        FIELD(Fixed, .Access = kRead),
        FIELD(Names),
        ACTION(Run),
    },
};
// clang-format on

TEST_F(ControlBindings, ValuesCanBeReadAndWrittenAsRatios)
{
    const CMwNodRef<CRanges> owner = new CRanges;
    const auto control = Add("Slider");
    // `Written` is the value expected in the member: a ratio of 0.5 gives 15 for a fallback of 10
    // to 20, and 10 on the logarithmic scale from 1 to 100. Ratios below 0 and NaN end at the
    // start of the range.
    const struct {
        const char* Member;
        float Ratio;
        SControlValueRange Range;
        double Written;
    } cases[] = {
        { "Whole", 0.5f, {}, 5 },
        { "Whole", -3, {}, 0 },
        { "Whole", NAN, {}, 0 },
        { "Natural", 1, {}, 9 },
        { "Full", 1, {}, 4294967295. },
        { "Free", 0.5f, { 10, 20 }, 15 },
        { "Real", 0.5f, { 0, 0, true }, 10 },
        { "Plain", 0.25f, {}, 0.25 },
    };
    for (const auto& [member, ratio, range, written] : cases) {
        SCOPED_TRACE(member);
        ASSERT_TRUE(control->BindMember(owner.Get(), member));
        EXPECT_TRUE(control->SetBoundValueRatio(ratio, range));
        SMwParamValue value;
        ASSERT_TRUE(control->ReadBoundValue(&value));
        const bool isReal = control->GetMemberPath().GetTargetInfo().Type == EMwParam::Real;
        // Reading a signed member as u32 works here because the values written to it are not
        // negative.
        EXPECT_NEAR(isReal ? double(*static_cast<const float*>(value.Ptr)) : *static_cast<const u32*>(value.Ptr),
                    written, 1e-5);
        float read = -1;
        EXPECT_TRUE(control->GetBoundValueRatio(&read, range));
        EXPECT_NEAR(read, ratio > 0 ? ratio : 0, 1e-6);
    }
    // Starts at 5 to show that a failed call still sets the ratio to 0.
    float ratio = 5;
    ASSERT_TRUE(control->BindMember(owner.Get(), "Free"));
    EXPECT_FALSE(control->GetBoundValueRatio(&ratio, { 3, 3 })) << "a range without extent";
    EXPECT_EQ(ratio, 0);
    ASSERT_TRUE(control->BindMember(owner.Get(), "Switch"));
    control->SetBoundValueRatio(0.5f);
    EXPECT_FALSE(owner->Switch);
    control->SetBoundValueRatio(0.51f);
    EXPECT_TRUE(owner->Switch);
    EXPECT_FALSE(control->IsReadOnly);
    ASSERT_TRUE(control->BindMember(owner.Get(), "Fixed"));
    EXPECT_TRUE(control->IsReadOnly) << "nobody can write it";
}

TEST_F(ControlBindings, EndWithTheOwner)
{
    CMwNodRef<CRanges> owner = new CRanges;
    const auto control = Add("Entry");
    ASSERT_TRUE(control->BindMember(owner.Get(), "Whole"));
    Frame(), Frame();
    // Counting starts after two frames, so reads made while the control was new are left out.
    control->ValueReadCount = 0;
    Frame();
    EXPECT_EQ(control->ValueReadCount, 1u);
    // Releases the owner. The control must stop reading but keep the text, which the new owner
    // below needs for the binding.
    owner = nullptr;
    Frame();
    EXPECT_EQ(control->ValueReadCount, 1u);
    EXPECT_EQ(control->GetStackText(), "Whole");
    owner = new CRanges;
    UpdateBindingsForOwner(Root.Get(), *owner, true);
    Frame();
    // One read from before the owner ended, and one from the frame after the renewed binding.
    EXPECT_EQ(control->ValueReadCount, 2u);
    EXPECT_FALSE(CreateControlForMemberName(owner.Get(), "Unknown", nullptr));
    EXPECT_FALSE(Root->BindMember(owner.Get(), "Whole")) << "containers show no member";
}

TEST_F(ControlBindings, UnchangedValuesAllocateNoMemory)
{
    const CMwNodRef<CRanges> owner = new CRanges;
    for (int i = 0; i < 1000; ++i) Add("")->BindMember(owner.Get(), i % 2 ? "Whole" : "Real");
    // Lets the first frames allocate what they need, so that the count below covers only a frame
    // in which no value changes.
    for (int i = 0; i < 4; ++i) Frame();
    const CAllocations allocations;
    Frame();
    EXPECT_EQ(allocations.GetRequestedBytes(), 0u);
}

TEST_F(ControlBindings, BoundStringListFollowsTheMember)
{
    const CMwNodRef<CRanges> owner = new CRanges;
    const auto control = Add("List");
    ASSERT_TRUE(control->BindMember(owner.Get(), "Names"));
    EXPECT_EQ(control->GetBoundStringList().GetCount(), 0u);
    // Changes the member after binding. The list is fetched anew with each call, so no new binding
    // is needed.
    owner->Names = { "a", "b" };
    EXPECT_EQ(control->GetBoundStringList().FindString(u"b"), 1u);
    EXPECT_EQ(control->GetBoundStringList().GetString(5), u"");
    EXPECT_EQ(control->GetBoundNodeList().GetCount(), 0u);
    ASSERT_TRUE(control->BindMember(owner.Get(), "Whole"));
    EXPECT_EQ(control->GetBoundStringList().GetCount(), 0u);
}
