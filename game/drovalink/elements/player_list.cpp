/*
 * Shows players in a grid of cells that are copies of one card. The constructor reads the named
 * players and the filter, takes a layout from the script handler, and makes a fixed number of
 * cells. `Update` then collects the rows anew and gives row i to cell i, so surplus rows are not
 * shown and surplus cells are told that they have no player. Without a script handler, the list
 * stays an empty frame and is never added to the page's player lists.
 */
#include "game/drovalink/elements/player_list.h"

#include "control/frame.h"
#include "control/lookup.h"
#include "core/known_id.h"
#include "game/drovalink/elements/label.h"
#include "game/drovalink/page.h"
#include "game/drovalink/script_handler.h"
#include "net/master/account_rules.h"

#include <algorithm>
#include <cmath>

MW_CLASS_TABLE(CGameDrovalinkPlayerList) = {
    .ClassId = 0x03178000,
    .MemberTags = kForScripts,
};

// Takes the cell that is copied for each player from `card`, which belongs to the page's style sheet. The cell is the
// container named `substyle` in the card or, if there is none, the whole card. The cell's button, if there is one,
// tells how large a cell is.
static void TakeCard(CControlContainer& card, const CFastString& substyle, SDrovalinkPlayerLayout* layout)
{
    const CMwId id = FindKnownId(substyle);
    CControlBase* const part = id.IsAssigned() ? card.FindControlById(id) : nullptr;
    // A part that is not a container cannot serve as a cell, so the whole card is taken then, too.
    layout->Cell = part && part->IsContainer() ? static_cast<CControlContainer*>(part) : &card;
    const CControlBase* const button = FindControlByName(layout->Cell.Get(), "Button");
    const GmVec2 size = button ? button->GetSize() : layout->Cell->GetSize();
    // If either side is not above 0, the size from the handler's layout stays.
    if (size.x > 0 && size.y > 0) layout->CellSize = size;
}

CGameDrovalinkPlayerList::CGameDrovalinkPlayerList(CGameDrovalinkPage& page, const TiXmlElement& node,
                                                   CGameDrovalinkFrame* parent)
    : CGameDrovalinkControl(page, &node, parent)
{
    // Made even if the list stays empty, because the frame around it adds the control of every
    // child without checking for null.
    Control = CreateControl<CControlFrame>().Get();
    CGameDrovalinkScriptHandler* const handler = page.GetParams().ScriptHandler.Get();
    if (!handler) return;
    page.AddPlayerList(*this);
    ReadPlayersAndFilter(node);
    const SPageStyleNames names = ReadPageStyleNames(node);
    const SPageAlignment alignment = ReadPageAlignment(node);
    SDrovalinkPlayerLayout layout =
        handler->GetPlayerListLayout(names.Style, names.Substyle, alignment.Horizontal, alignment.Vertical);
    auto* const card = NodAs<CControlContainer>(page.FindInStyleSheet(names.Style));
    // The card of the page replaces only the cell and perhaps its size. If the handler offers no
    // cell, the list shows nothing, even if the page has such a card.
    if (layout.Cell && card) TakeCard(*card, names.Substyle, &layout);
    if (layout.Cell) MakeCells(node, layout, alignment);
}

void CGameDrovalinkPlayerList::ReadPlayersAndFilter(const TiXmlElement& node)
{
    for (auto* player = node.FirstChildElement("player"); player; player = player->NextSiblingElement("player"))
        m_NamedPlayers.emplace_back(SDrovalinkPlayerStatus{ .IsAlive = XmlReadAttributeBool(player, "isalive", true) },
                                    FromUtf8(ReadPageText(*player, "nickname")),
                                    NormalizeLogin(ReadPageText(*player, "login"), false));
    // With "static" set and no players named, the list stays empty instead of showing those on the
    // server.
    m_ShowsOnlyNamedPlayers = !m_NamedPlayers.empty() || XmlReadAttributeBool(&node, "static", false);
    // Any other number leaves the team filter as it was.
    if (u32 team = 0; ReadPageNatural(node, "team", &team) && (team == 1 || team == 2)) m_Filter.Team = s32(team);
    constexpr const char* kStatus[] = { "Playing", "Spectating", "PlayingAndAlive" };
    const auto* const status = std::ranges::find(kStatus, ReadPageText(node, "status"));
    // The values follow the order of `kStatus` and begin at 1: "Spectating" has index 1 and
    // becomes 2. Unknown words leave the filter unchanged.
    if (status != std::end(kStatus)) m_Filter.Status = SDrovalinkPlayerFilter::EStatus(status - kStatus + 1);
    m_Filter.Logins = ReadPageText(node, "logins");
}

// The cells.

static u32 CountCells(const TiXmlElement& node, const char* name, u32 largest, float screen, float cell)
{
    constexpr u32 kMax = 50;
    u32 count = kMax;
    ReadPageNatural(node, name, &count);
    // A cell that fits only in part may still count: a screen of 1.8 and cells of 0.25 give 7.2 +
    // 0.5 = 7.7, rounded to 8. The limit is applied before the conversion, so that tiny cells
    // cannot overflow it, and sizes near 0 are not divided by.
    if (std::fabs(cell) >= 0.00001f)
        largest = std::min(largest, u32(std::nearbyint(std::min(screen / std::fabs(cell) + 0.5f, float(kMax)))));
    return std::min({ count, largest, kMax });
}

void CGameDrovalinkPlayerList::MakeCells(const TiXmlElement& node, const SDrovalinkPlayerLayout& layout,
                                         SPageAlignment alignment)
{
    const u32 rowCount = CountCells(node, "lines", layout.MaxRows, 1.8f, layout.CellSize.y);
    const u32 columnCount = CountCells(node, "columns", layout.MaxColumns, 3.2f, layout.CellSize.x);
    // Reserves all cells at once, so a list that is too large gets none. For 10 rows and 2 columns
    // of a card with 4 controls inside, that is 20 * 5 = 100.
    if (!Page().ReserveControls(rowCount * columnCount * (1 + CountControlsBelow(*layout.Cell)))) return;
    GmVec2 start = layout.Origin, step{ -layout.CellSize.x, -layout.CellSize.y };
    // Moves the start by half the width of all columns: with 2 columns of 0.4, they begin at 0.4
    // and 0 from the origin.
    if (alignment.Horizontal == EAlignHorizontal::HCenter) start.x += layout.CellSize.x * float(columnCount) * 0.5f;
    if (alignment.Horizontal == EAlignHorizontal::Right) start.x += layout.CellSize.x, step.x *= -1;
    const bool isCentred =
        alignment.Vertical == EAlignVertical::VCenter || alignment.Vertical == EAlignVertical::VCenter2;
    if (isCentred) start.y += layout.CellSize.y * float(rowCount) * 0.5f;
    if (alignment.Vertical == EAlignVertical::Bottom) step.y *= -1;
    auto& frame = static_cast<CControlFrame&>(*Control);
    // Columns are the outer loop, so the players fill the first column from its start before the
    // second one begins.
    for (u32 column = 0; column < columnCount; ++column)
        for (u32 row = 0; row < rowCount; ++row) {
            const CMwNodRef<CSceneMobil> copy = layout.Cell->Duplicate();
            auto* const card = NodAs<CControlContainer>(copy.Get());
            if (!card) return;
            m_Cells.emplace_back(*card);
            const GmVec3 position{ start.x + step.x * float(column), start.y + step.y * float(row), 0 };
            frame.SetChildPlace(frame.AddControl(*m_Cells.back().Card, position), { {}, position });
            SetControlReadOnly(m_Cells.back().Card.Get(), false, EControlReach::WithChildren);
        }
}

// The players.

std::vector<CPlayerCell::SRow> CGameDrovalinkPlayerList::CollectRows() const
{
    std::vector<CPlayerCell::SRow> rows;
    // Named players are looked up among all players, so the filter does not apply to them.
    std::vector<SDrovalinkPlayer> players =
        Page().GetParams().ScriptHandler->QueryPlayers(m_ShowsOnlyNamedPlayers ? SDrovalinkPlayerFilter() : m_Filter);
    // The search below asks each player for a login, so entries without a player must go first.
    std::erase_if(players, [](const SDrovalinkPlayer& player) { return !player.Player; });
    if (!m_ShowsOnlyNamedPlayers)
        for (const SDrovalinkPlayer& player : players) rows.emplace_back(player);
    // Does nothing in a filtered list, because naming any player makes the list show only named
    // ones.
    for (const CPlayerCell::SRow& named : m_NamedPlayers) {
        if (rows.size() >= m_Cells.size()) break; // no cell is left for another player
        const auto player =
            std::ranges::find(players, named.Login, [](const auto& each) { return each.Player->GetLogin(); });
        // A player who is found brings the current data, and otherwise the page's own nickname and
        // login are shown. The status comes from the page in both cases.
        rows.push_back(player != players.end() ? CPlayerCell::SRow(*player) : named);
        rows.back().Status = named.Status;
    }
    return rows;
}

void CGameDrovalinkPlayerList::Update()
{
    // Cells exist only if the constructor found a script handler, which `CollectRows` relies on.
    if (m_Cells.empty() || !GetPage()) return;
    const std::vector<CPlayerCell::SRow> rows = CollectRows();
    for (size_t i = 0; i < m_Cells.size(); ++i)
        if (m_Cells[i].Show(i < rows.size() ? &rows[i] : nullptr)) BindButton(m_Cells[i], rows[i].Player.Get());
}

namespace {

// Calls one method of the click interface for one player, so the same class serves both mouse
// buttons.
class CPlayerCommand : public CMwCmd {
public:
    using FMethod = void (SGameDrovalinkPlayerClicks::*)(CGamePlayerInfo&);
    CPlayerCommand(SGameDrovalinkPlayerClicks& clicks, FMethod method, CGamePlayerInfo& player)
        : m_Clicks(clicks), m_Method(method), m_Player(&player)
    {
    }
    // The extra reference keeps the player alive during the call, even if the call replaces this
    // command.
    void Run() override { (m_Clicks.*m_Method)(*CMwNodRef<CGamePlayerInfo>(m_Player)); }

private:
    // Not owned, so the interface must outlive the command.
    SGameDrovalinkPlayerClicks& m_Clicks;
    const FMethod m_Method;
    const CMwNodRef<CGamePlayerInfo> m_Player;
};

} // namespace

void CGameDrovalinkPlayerList::BindButton(const CPlayerCell& cell, CGamePlayerInfo* player)
{
    CControlBase* const button = cell.Button.Get();
    if (!button) return;
    // A cell may show another player than before, so the commands for the former one are removed
    // first.
    button->ClearCommand(kCommandAction);
    button->ClearCommand(kCommandRightButton);
    SGameDrovalinkPlayerClicks* const clicks = Page().GetParams().PlaygroundInterface;
    if (player && clicks) {
        button->SetCommand(kCommandAction,
                           new CPlayerCommand(*clicks, &SGameDrovalinkPlayerClicks::OnPlayerSelected, *player));
        button->SetCommand(kCommandRightButton,
                           new CPlayerCommand(*clicks, &SGameDrovalinkPlayerClicks::OnPlayerRightClick, *player));
    }
    // A named player who was not found has no player object, so the row is shown without its
    // button.
    SetControlVisible(button, player);
}
