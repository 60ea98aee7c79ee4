/*
 * Checks that CParamRows shows the one control that fits each member, binds only that one to the
 * owner, and places the rows below each other.
 */
#include "game/asset_editors/animation/param_rows.h"

#include "control/lookup.h"
#include "game/asset_editors/animation/editor_anim_clip.h"
#include "tests/controls.h"

using ParamRows = ControlScene;

TEST_F(ParamRows, EachMemberHasAFittingControl)
{
    const auto model = CreateControl<CControlFrame>();
    for (const char* name : { "LabelParamName", "EntryParamValue", "EnumParamValue", "SliderParamValue" })
        Add(*model, name);
    const CMwNodRef<CGameEditorAnimClip> owner = new CGameEditorAnimClip;
    // A null Control means that none of the three may be shown. The misspelled member still gets a
    // row, so the member after it moves down as usual.
    const struct {
        const char *Member, *Control;
    } rows[] = { { "DrawGrid", "EnumParamValue" },
                 { "CollisionMargin", "EntryParamValue" },
                 { "LowerJaw", "SliderParamValue" },
                 { "Misspelled", nullptr },
                 { "ClipName", "EntryParamValue" } };
    CParamRows panel(model.Get(), Root.Get(), *owner);
    for (const auto& [member, control] : rows) panel.Add(member, member);
    ASSERT_EQ(Root->GetChilds().size(), std::size(rows));
    Frame(), Frame(); // lays out the rows
    for (u32 i = 0; i < std::size(rows); ++i) {
        CControlBase* const row = Root->GetChilds()[i].Get();
        // Rows are 0.03 apart, so the row with index 4 is expected at -0.12.
        EXPECT_FLOAT_EQ(row->GetLocation().Transl.y, -0.03f * float(i));
        for (const char* name : { "EntryParamValue", "EnumParamValue", "SliderParamValue" }) {
            CControlBase* const value = FindNamed(row, name);
            const bool isShown = rows[i].Control && std::string_view(rows[i].Control) == name;
            ASSERT_TRUE(value);
            EXPECT_EQ(value->GetIsVisible(), isShown) << rows[i].Member << ' ' << name;
            EXPECT_EQ(value->GetMemberOwner(), isShown ? owner.Get() : nullptr);
        }
    }
    // Without a model there is nothing to copy, so Add must leave the panel with the rows it had.
    CParamRows(nullptr, Root.Get(), *owner).Add("Grid", "DrawGrid");
    EXPECT_EQ(Root->GetChilds().size(), std::size(rows));
}
