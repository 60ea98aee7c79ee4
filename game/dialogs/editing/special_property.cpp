/*
 * Lets the player give a block a special property of its own, or return the block to that of its
 * model. DialogEditBlockSpecialProperty_Show stores the block and a default property, and the
 * class of that default decides which of two frames is shown and which member of the block is read
 * and written. Edit switches between the default values, read-only, and the block's own values,
 * and each switch binds the controls to a fresh copy. The block stays unchanged until
 * StoreIfOkAndClose runs with kOk and hands over the copy or clears the member.
 */
#include "game/dialogs/editing/special_property.h"

#include "game/application/ctn_app.h"
#include "game/map/blocks/block.h"
#include "game/map/blocks/waypoint_special_property.h"
#include "game/menus/menu_controls.h"
#include "game/menus/menu_frame.h"
#include "plug/character/char_phy_special_property.h"

// clang-format off
MW_PART_TABLE(CSpecialPropertyDialog, MenusPart<CSpecialPropertyDialog>) = { 0x250, {
    MENUS_ACTION(DialogEditBlockSpecialProperty_OnCustom, Edit<true>),
    MENUS_ACTION(DialogEditBlockSpecialProperty_OnDefault, Edit<false>),
    MENUS_ACTION(DialogEditBlockSpecialProperty_OnOk, StoreIfOkAndClose<CDialogLayer::kOk>),
    MENUS_ACTION(DialogEditBlockSpecialProperty_OnCancel, StoreIfOkAndClose<CDialogLayer::kCancel>),
} };
// clang-format on

using CPhysics = CPlugCharPhySpecialProperty;
using CWaypoint = CGameWaypointSpecialProperty;

// Chooses between the two classes handled here. A property that is no waypoint is treated as
// CPhysics and cast without another check.
static bool IsWaypoint(const CMwNod& property) { return property.IsKindOf(ClassIdOf<CWaypoint>); }

// Both overloads return a tuple of references, so assigning one tuple to another copies the
// members themselves. A member left out here would keep its initial value in the copy and would be
// lost for the block after "OK".
static auto GetValues(CWaypoint& property) { return std::tie(property.Tag, property.Order); }
static auto GetValues(CPhysics& property)
{
    return std::tie(property.SpecialType, property.Power, property.JumpPadDestinationOffset, property.TrajectoryCurve,
                    property.JumpPadFixedVel, property.SpeedUpDuration, property.SpeedUpCoef, property.TurboDuration,
                    property.TurboVal, property.FreeWheelingDuration);
}
template <class T> static CMwNodRef<CMwNod> CopyAs(CMwNod& property)
{
    // The cast below is unchecked, so the caller must pick T by the class of the property.
    const CMwNodRef<T> copy = new T;
    GetValues(*copy) = GetValues(static_cast<T&>(property));
    return copy.Get();
}

CGameMenuFrame* CSpecialPropertyDialog::FindFrame() const
{
    // Without a default there is nothing to edit, and the null frame stands for that.
    if (!m_Default) return nullptr;
    return Menus.FindDialog(IsWaypoint(*m_Default) ? "FrameDialogEditWaypointSpecialProperty"
                                                   : "FrameDialogEditCharPhySpecialProperty");
}

// Returns the block's own property, which takes the place of the property of the block's model. Returns null if the
// block has no property of its own.
CMwNodRef<CMwNod> CSpecialPropertyDialog::GetOwnPropertyOfBlock() const
{
    // This check does not cover m_Default, which is dereferenced below. Callers make sure first
    // that it is set.
    if (!m_Block) return {};
    return IsWaypoint(*m_Default) ? m_Block->WaypointSpecialProperty.Get()
                                  : static_cast<CMwNod*>(m_Block->CharPhySpecialProperty.Get());
}

CGameCtnMenus::CAnswer CSpecialPropertyDialog::DialogEditBlockSpecialProperty_Show(CGameCtnBlock& block)
{
    m_Block = &block;
    // The order of the next steps is the priority: the waypoint property of the model, then an
    // empty waypoint if only the block has one, then the character property of the model. The old
    // default must go first, because the later steps run only while it is null.
    m_Default = {};
    if (block.BlockInfo) m_Default = block.BlockInfo->WaypointSpecialProperty.Get();
    if (!m_Default && block.WaypointSpecialProperty) m_Default = new CWaypoint;
    if (!m_Default && block.BlockInfo) m_Default = block.BlockInfo->CharPhySpecialProperty.Get();
    CGameMenuFrame* const frame = FindFrame();
    BindMenuControls(Menus, frame,
                     { { "ButtonOk", "DialogEditBlockSpecialProperty_OnOk" },
                       { "ButtonCancel", "DialogEditBlockSpecialProperty_OnCancel" } });
    // Opens in custom mode if the block already has its own property, otherwise with the default
    // values.
    if (m_Default) GetOwnPropertyOfBlock() ? Edit<true>() : Edit<false>();
    return Menus.ShowDialog(frame);
}

template <bool IsCustom> void CSpecialPropertyDialog::Edit()
{
    if (!m_Default) return;
    m_IsCustomChosen = IsCustom;
    // The button of the current mode is disabled, so the player can only switch to the other one.
    BindMenuControls(Menus, FindFrame(),
                     { { "ButtonCustom", "DialogEditBlockSpecialProperty_OnCustom", { .IsDisabled = IsCustom } },
                       { "ButtonDefault", "DialogEditBlockSpecialProperty_OnDefault", { .IsDisabled = !IsCustom } } });
    // A block without its own property starts its custom values from the default. Going to the
    // default and back reads the block again, so edits that were not stored are dropped.
    const CMwNodRef<CMwNod> own = IsCustom ? GetOwnPropertyOfBlock() : nullptr;
    DialogEditBlockSpecialProperty_Bind(own ? *own : *m_Default, !IsCustom);
}

void CSpecialPropertyDialog::DialogEditBlockSpecialProperty_Bind(CMwNod& property, bool isReadOnly)
{
    static constexpr struct {
        const char *Control, *Member;
        u32 Type; // the type of property for which the control is shown
    } kPhysics[] = {
        { "JumpPadDestinationOffset", "JumpPadDestinationOffset", CPhysics::JumpPad },
        { "JumpPadCurve", "TrajectoryCurve", CPhysics::JumpPad },
        { "JumpPadFixedVel", "JumpPadFixedVel", CPhysics::JumpPad },
        { "SpeedUpDuration", "SpeedUpDuration", CPhysics::SpeedUp },
        { "SpeedUpCoef", "SpeedUpCoef", CPhysics::SpeedUp },
        { "TurboDuration", "TurboDuration", CPhysics::Turbo },
        { "TurboVal", "TurboVal", CPhysics::Turbo },
        { "FreeWheelingDuration", "FreeWheelingDuration", CPhysics::FreeWheeling },
    };
    CGameMenuFrame* const frame = FindFrame();
    const bool isWaypoint = IsWaypoint(property);
    // The controls write to this copy, never to the property of the block or the model, which is
    // why "Cancel" has nothing to undo.
    const CMwNodRef<CMwNod> copy = isWaypoint ? CopyAs<CWaypoint>(property) : CopyAs<CPhysics>(property);
    const auto bind = [&](const CFastString& control, const char* member, SControlAvailability state) {
        BindControlMemberAndState(FindControlByName(frame, control), copy.Get(), member, state);
    };
    if (isWaypoint) {
        bind("EntryTag", "Tag", { .IsDisabled = isReadOnly });
        bind("EntryOrder", "Order", { .IsDisabled = isReadOnly });
    } else {
        bind("EnumSpecialType", "SpecialType", { .IsDisabled = true });
        for (const auto& [name, member, type] : kPhysics) {
            // Shows just the rows of the current type. For a Turbo property, the label, entry,
            // slider and button of TurboDuration and TurboVal appear, and those of the jump pad
            // are hidden.
            const bool isHidden = type != static_cast<CPhysics&>(*copy).SpecialType;
            SetControlVisible(FindControlByName(frame, CFastString("Label") + name), !isHidden);
            for (const char* kind : { "Entry", "Slider", "Button" })
                bind(CFastString(kind) + name, member, { isHidden, isReadOnly });
        }
    }
    // This assignment destroys the copy that the controls have shown until now. So all controls are bound to the new
    // copy first.
    DialogEditBlockSpecialProperty_Property = copy;
}

template <u32 Code> void CSpecialPropertyDialog::StoreIfOkAndClose()
{
    if (m_Block && m_Default && Code == CDialogLayer::kOk) {
        // Null if the default was chosen. Storing null removes the block's own property, so that
        // the model's counts again.
        CMwNod* const own = m_IsCustomChosen ? DialogEditBlockSpecialProperty_Property.Get() : nullptr;
        IsWaypoint(*m_Default) ? m_Block->WaypointSpecialProperty.SetNod(own)
                               : m_Block->CharPhySpecialProperty.SetNod(own);
    }
    // Clean must come last, because it drops the block, the default and the copy that the lines
    // above need.
    Menus.AnswerAndClose(Code);
    Clean();
}
