#pragma once

#include "control/label.h"
#include "control/quad.h"
#include "control/values/ui_range.h"
#include "game/drovalink/players.h"
#include "game/players/player_tag_icons.h"

#include <optional>

// Shows one player of a list on a card. The parts of the card are found by their names, and may be missing.
class CPlayerCell {
public:
    struct SRow {
        SRow(const SDrovalinkPlayerStatus& status, const CFastStringInt& name, const CFastString& login);
        explicit SRow(const SDrovalinkPlayer& player);
        bool operator==(const SRow&) const = default;

        SDrovalinkPlayerStatus Status;
        CFastStringInt Name;
        CFastString Login;
        CMwNodRef<CPlugBitmap> Avatar = {}, Zone = {};
        // The pictures of the awards that the player shows. Null if there is no award, or while its picture is missing.
        std::array<CMwNodRef<CPlugBitmap>, 3> Tags = {};
        CFastStringInt CountryName = {};
        CFastStringInt Rank = {}; // lists on pages show the rank in the ladder, the table of scores that in the race
        CMwNodRef<CGamePlayerInfo> Player = {}; // null: the player is not in this game
        GmColor Color{ 1, 1, 1 };
        bool IsInTeam = false, ShowsAvatar = true;
        struct SColumn {
            const char* Label; // the name of the control
            bool IsShown;
            CFastStringInt Text = {}; // empty: the control keeps the text that the card's designer has given it
            bool operator==(const SColumn&) const = default;
        };
        std::vector<SColumn> Columns = {}; // further columns, which only the table of scores has
    };

    explicit CPlayerCell(CControlContainer& card);
    bool Show(const SRow* row); // hides the card if `row` is null; returns true if the shown row has changed

    const CMwNodRef<CControlContainer> Card;
    const CMwNodLink<CControlBase> Button;
    const CMwNodLink<CControlLabel> Name;

private:
    void ShowRow(const SRow& row);

    CMwNodLink<CControlQuad> m_Background, m_Team;
    CMwNodLink<CControlLabel> m_Avatar, m_Zone, m_Country, m_Rank, m_Gun, m_StaminaAction;
    CMwNodLink<CControlUiRange> m_Health, m_Energy, m_Stamina;
    SPlayerTagIcons m_Tags;
    bool m_HasTagsFrame = false;
    std::optional<SRow> m_Shown;
};
