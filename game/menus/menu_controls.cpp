/*
 * Connects the controls of a screen with members that are given by name. The member's path is
 * resolved before anything is bound, because its result and type decide how a control is bound and
 * whether it can be used.
 */
#include "game/menus/menu_controls.h"

#include "core/members/member_path.h"
#include "game/cards/card.h"
#include "game/menus/ctn_menus.h"

void BindMenuControls(CGameCtnMenus& menus, CControlBase* screen, std::initializer_list<SMenuControl> controls)
{
    for (const SMenuControl& each : controls) {
        CControlBase* const control = FindControlByName(screen, each.Control);
        if (!control) continue;
        SMwMemberPath path;
        const bool isThere = path.SetFromText(menus, each.Member) == 0;
        CMwNod* const owner = isThere ? &menus : nullptr;
        const bool isAction = isThere && path.GetTargetInfo().Type == EMwParam::Action;
        // A missing member has no type to look at, so a card then takes it as its action. A card
        // whose member holds a value is bound like other controls.
        if (auto* const card = NodAs<CGameControlCard>(control); card && (isAction || !isThere))
            card->SetSelectionMember(owner, each.Member);
        else
            BindControlMember(control, owner, each.Member);
        SetControlVisible(control, !each.State.IsHidden);
        SetControlReadOnly(control, !isThere || each.State.IsHidden || each.State.IsDisabled);
    }
}

bool RunMemberAction(CMwNod& owner, std::string_view name)
{
    SMwMemberPath path;
    return path.SetFromText(owner, name) == 0 && owner.ParamSetByPath(path, nullptr) == kParamDone;
}
