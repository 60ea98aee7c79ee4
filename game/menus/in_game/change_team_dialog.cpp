/*
 * Asks the player which of two teams to join, and returns the answer. DialogChangeTeam connects
 * the buttons to their actions, fills both halves of the frame from the two teams in `choice`, and
 * only then shows the dialog. The table turns a click into kInGameJoinTeam1, kInGameJoinTeam2 or
 * kCancel, and closes the dialog.
 */
#include "game/menus/in_game/change_team_dialog.h"

#include "core/text/format.h"
#include "game/menus/in_game/in_game_answers.h"
#include "game/menus/menu_controls.h"
#include "game/menus/menu_frame.h"

// clang-format off
MW_PART_TABLE(CChangeTeamDialog, MenusPart<CChangeTeamDialog>) = { 0x0C0, {
    NODE(DialogChangeTeam_Players1, CControlListItem),
    NODE(DialogChangeTeam_Players2, CControlListItem),
    ANSWER_AND_CLOSE(DialogChangeTeam_OnJoinTeam1, kInGameJoinTeam1),
    ANSWER_AND_CLOSE(DialogChangeTeam_OnJoinTeam2, kInGameJoinTeam2),
    ANSWER_AND_CLOSE(DialogChangeTeam_OnCancel, CDialogLayer::kCancel),
} };
// clang-format on

CGameCtnMenus::CAnswer CChangeTeamDialog::DialogChangeTeam(const STeamsToJoin& choice)
{
    CGameMenuFrame* const frame = Menus.FindDialog("FrameDialogChangeTeam");
    BindMenuControls(Menus, frame,
                     { { "ButtonJoinTeam1", "DialogChangeTeam_OnJoinTeam1" },
                       { "ButtonJoinTeam2", "DialogChangeTeam_OnJoinTeam2" },
                       { "ButtonCancel", "DialogChangeTeam_OnCancel" } });
    // One entry for each team, in the order of `choice.Teams`. `Players` refers to the member list
    // itself, not to a copy, so the items can outlive this call.
    const struct {
        const char *Name, *Join, *List;
        CControlListItems& Players;
    } sides[] = {
        { "LabelTeamName1", "ButtonJoinTeam1", "ListCardPlayers1", DialogChangeTeam_Players1 },
        { "LabelTeamName2", "ButtonJoinTeam2", "ListCardPlayers2", DialogChangeTeam_Players2 },
    };
    for (size_t i = 0; i < std::size(sides); ++i) {
        const STeamsToJoin::STeam& team = choice.Teams[i];
        // A team name is user text, which is shown without translation.
        SetControlUserText(FindControlByName(frame, sides[i].Name), team.Name);
        SetControlText(FindControlByName(frame, sides[i].Join), FormatArgs(u"Join %1", { team.DisplayName }));
        // The member still holds the players from the last time the dialog was filled.
        sides[i].Players.clear();
        for (const auto& player : team.Players) {
            const CMwNodRef<CControlListItem>& item = sides[i].Players.emplace_back(new CControlListItem);
            item->StrInt1 = player.Name;
            item->Nat1 = player.ItemNat1;
        }
        if (auto* const list = FindNamed<CControlListCard>(frame, sides[i].List))
            FillPlayerNameRows(*list, sides[i].Players);
    }
    return Menus.ShowDialog(frame);
}
