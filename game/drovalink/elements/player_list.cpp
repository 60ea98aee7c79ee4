#include "game/drovalink/elements/player_list.h"

#include "control/frame.h"
#include "control/lookup.h"
#include "game/drovalink/elements/label.h"
#include "game/drovalink/page.h"
#include "game/drovalink/script_handler.h"
#include "game/players/avatar.h"
#include "game/players/player_tags.h"
#include "net/master/account_rules.h"
#include "plug/file/bitmap.h"
#include "system/packs/pack_desc.h"

#include <algorithm>
#include <cmath>

MW_CLASS_TABLE(CGameDrovalinkPlayerList) = {
    .ClassId = 0x03178000,
    .MemberTags = kForScripts,
};

// A cell may be a card of the page's sheet. It is as large as its button.
static void TakeCard(CMwNod& card, SDrovalinkPlayerLayout* layout)
{
    layout->Cell = static_cast<CControlContainer*>(&card);
    const CControlBase* const button = FindControlByName(layout->Cell.Get(), "Button");
    const GmVec2 size = button ? button->GetSize() : layout->Cell->GetSize();
    if (size.x > 0 && size.y > 0) layout->CellSize = size;
}

CGameDrovalinkPlayerList::CGameDrovalinkPlayerList(CGameDrovalinkPage& page, const TiXmlElement& node,
                                                   CGameDrovalinkFrame* parent)
    : CGameDrovalinkControl(page, &node, parent)
{
    Control = CreateControl<CControlFrame>().Get();
    CGameDrovalinkScriptHandler* const handler = page.GetParams().ScriptHandler.Get();
    if (!handler) return;
    page.AddPlayerList(*this);
    ReadPlayers(node);
    const SPageStyleNames names = ReadPageStyleNames(node);
    const SPageAlignment alignment = ReadPageAlignment(node);
    SDrovalinkPlayerLayout layout =
        handler->GetPlayerListLayout(names.Style, names.Substyle, alignment.Horizontal, alignment.Vertical);
    CMwNod* const card = page.FindInStyleSheet(names.Style);
    if (layout.Cell && card && card->IsKindOf(ClassIdOf<CControlContainer>)) TakeCard(*card, &layout);
    if (layout.Cell) MakeCells(node, layout, alignment);
}

void CGameDrovalinkPlayerList::ReadPlayers(const TiXmlElement& node)
{
    for (auto* player = node.FirstChildElement("player"); player; player = player->NextSiblingElement("player"))
        m_Listed.push_back({ .Status = { .IsAlive = XmlReadAttributeBool(player, "isalive", true) },
                             .Name = FromUtf8(ReadPageText(*player, "nickname")),
                             .Login = NormalizeLogin(ReadPageText(*player, "login"), false) });
    m_IsStatic = !m_Listed.empty() || XmlReadAttributeBool(&node, "static", false);
    if (u32 team = 0; ReadPageNatural(node, "team", &team) && (team == 1 || team == 2)) m_Filter.Team = s32(team);
    constexpr const char* kStatus[] = { "Playing", "Spectating", "PlayingAndAlive" };
    const auto* const status = std::ranges::find(kStatus, ReadPageText(node, "status"));
    if (status != std::end(kStatus)) m_Filter.Status = SDrovalinkPlayerFilter::EStatus(status - kStatus + 1);
    m_Filter.Logins = ReadPageText(node, "logins");
}

// The cells.

static u32 CountCells(const TiXmlElement& node, const char* name, u32 largest, float screen, float cell)
{
    constexpr u32 kMost = 50;
    u32 count = kMost;
    ReadPageNatural(node, name, &count);
    if (std::fabs(cell) >= 0.00001f)
        largest = std::min(largest, u32(std::nearbyint(std::min(screen / std::fabs(cell) + 0.5f, float(kMost)))));
    return std::min({ count, largest, kMost });
}

void CGameDrovalinkPlayerList::MakeCells(const TiXmlElement& node, const SDrovalinkPlayerLayout& layout,
                                         SPageAlignment alignment)
{
    const u32 rowCount = CountCells(node, "lines", layout.MaxRows, 1.8f, layout.CellSize.y);
    const u32 columnCount = CountCells(node, "columns", layout.MaxColumns, 3.2f, layout.CellSize.x);
    if (!Page().TakeControls(rowCount * columnCount * (1 + CountControlsBelow(*layout.Cell)))) return;
    GmVec2 start = layout.Origin, step{ -layout.CellSize.x, -layout.CellSize.y };
    if (alignment.Horizontal == EAlignHorizontal::HCenter) start.x += layout.CellSize.x * float(columnCount) * 0.5f;
    if (alignment.Horizontal == EAlignHorizontal::Right) start.x += layout.CellSize.x, step.x *= -1;
    const bool isCentred =
        alignment.Vertical == EAlignVertical::VCenter || alignment.Vertical == EAlignVertical::VCenter2;
    if (isCentred) start.y += layout.CellSize.y * float(rowCount) * 0.5f;
    if (alignment.Vertical == EAlignVertical::Bottom) step.y *= -1;
    auto& frame = static_cast<CControlFrame&>(*Control);
    for (u32 column = 0; column < columnCount; ++column)
        for (u32 row = 0; row < rowCount; ++row) {
            const CMwNodRef<CSceneMobil> copy = layout.Cell->Duplicate();
            if (!copy || !copy->IsKindOf(ClassIdOf<CControlContainer>)) return;
            m_Cells.push_back(MakeCell(static_cast<CControlContainer&>(*copy)));
            const GmVec3 position{ start.x + step.x * float(column), start.y + step.y * float(row), 0 };
            frame.SetChildPlace(frame.AddControl(*m_Cells.back().Frame, position), { {}, position });
            SetControlReadOnly(m_Cells.back().Frame.Get(), false, true);
        }
}

CGameDrovalinkPlayerList::SCell CGameDrovalinkPlayerList::MakeCell(CControlContainer& frame)
{
    const auto label = [&](const char* name) { return FindNamed<CControlLabel>(&frame, name); };
    const auto gauge = [&](const char* name) { return FindNamed<CControlUiRange>(&frame, name); };
    SCell cell = { .Frame = &frame,
                   .Background = FindNamed<CControlQuad>(&frame, "QuadBgImg"),
                   .Button = FindControlByName(&frame, "Button"),
                   .Avatar = label("IconPlayerAvatar"),
                   .Name = label("LabelPlayerName"),
                   .Zone = label("IconZone"),
                   .Country = label("LabelPlayerCountryName"),
                   .Gun = label("LabelGunIcon"),
                   .StaminaAction = label("LabelStaminaActionIcon"),
                   .Health = gauge("UIRangeHealthBar"),
                   .Energy = gauge("UIRangeEnergyBar"),
                   .Stamina = gauge("UIRangeStaminaBar"),
                   .Tags = {},
                   .HasTags = false };
    auto* const tags = FindNamed<CControlContainer>(&frame, "FrameAvatarControl");
    cell.HasTags = tags;
    if (tags) cell.Tags.Bind(tags);
    return cell;
}

// The players.

CGameDrovalinkPlayerList::SRow CGameDrovalinkPlayerList::MakeRow(const SDrovalinkPlayer& player)
{
    CGamePlayerInfo& info = *player.Player;
    SRow row = { .Status = player.Status,
                 .Name = info.Name,
                 .Login = info.GetLogin(),
                 .Avatar = info.Avatar ? info.Avatar->GetImage(CGameAvatar::Normal) : nullptr,
                 .Zone = info.ZoneBitmap,
                 .CountryName = player.CountryName,
                 .Player = player.Player,
                 .Color = player.Color };
    for (size_t i = 0; i < row.Tags.size(); ++i)
        if (const CGamePlayerTagData* const tag = info.GetShownTag(i)) row.Tags[i] = tag->GetImage();
    return row;
}

std::vector<CGameDrovalinkPlayerList::SRow> CGameDrovalinkPlayerList::CollectRows() const
{
    std::vector<SRow> rows;
    std::vector<SDrovalinkPlayer> players =
        Page().GetParams().ScriptHandler->QueryPlayers(m_IsStatic ? SDrovalinkPlayerFilter() : m_Filter);
    std::erase_if(players, [](const SDrovalinkPlayer& player) { return !player.Player; });
    if (!m_IsStatic)
        for (const SDrovalinkPlayer& player : players) rows.push_back(MakeRow(player));
    for (const SRow& listed : m_Listed) {
        if (rows.size() >= m_Cells.size()) break; // there is no room for more
        const auto player =
            std::ranges::find(players, listed.Login, [](const auto& each) { return each.Player->GetLogin(); });
        rows.push_back(player != players.end() ? MakeRow(*player) : listed);
        rows.back().Status = listed.Status;
    }
    return rows;
}

void CGameDrovalinkPlayerList::Update()
{
    if (m_Cells.empty() || !GetPage()) return;
    const std::vector<SRow> rows = CollectRows();
    for (size_t i = 0; i < m_Cells.size(); ++i) {
        SCell& cell = m_Cells[i];
        if (i < rows.size() && cell.Shown != rows[i]) Show(cell, rows[i]);
        SetControlVisible(cell.Frame.Get(), i < rows.size());
    }
}

static void ShowPicture(CControlLabel* label, const CMwNodRef<CPlugBitmap>& picture)
{
    if (!label) return;
    if (picture && label->Bitmap != picture) {
        label->Bitmap = picture;
        label->Draw();
    }
    SetControlVisible(label, bool(picture));
}

static void ShowGauge(CControlUiRange* gauge, const GmColor& color, float ratio, float gradingRatio = -1,
                      bool isGhostlike = false)
{
    if (!gauge) return;
    gauge->Color = color;
    gauge->ColorAlpha = 1;
    gauge->LastGradingIsGhostlike = isGhostlike;
    gauge->SetGradingRatio(gradingRatio);
    gauge->SetRatio(ratio);
    SetControlVisible(gauge, ratio > 0);
}

void CGameDrovalinkPlayerList::Show(SCell& cell, const SRow& row)
{
    const SDrovalinkPlayerStatus& status = row.Status;
    cell.Shown = row;
    if (CControlQuad* background = cell.Background.Get()) {
        background->IsSelected = status.IsAlive;
        background->IconVertexColors = { row.Color.r, row.Color.g, row.Color.b, 1 };
        background->IsDynamic = true;
        background->Draw();
    }
    if (CControlLabel* name = cell.Name.Get()) {
        name->TextMode = status.IsAlive ? ETextMode::Default : ETextMode::GrayedOut;
        name->NoTextTranslation = true;
        name->SetText(row.Name);
        name->Draw();
    }
    ShowGauge(cell.Health.Get(), row.Color, status.HealthRatio, status.HealthGradingRatio,
              status.HealthLastGradingIsGhostlike);
    ShowGauge(cell.Energy.Get(), row.Color, status.EnergyRatio, status.EnergyGradingRatio);
    ShowGauge(cell.Stamina.Get(), row.Color, status.StaminaRatio);
    ShowPicture(cell.Gun.Get(), status.GunImage);
    ShowPicture(cell.StaminaAction.Get(), status.StaminaActionImage);
    ShowPicture(cell.Zone.Get(), row.Zone);
    if (cell.HasTags && row.Player)
        cell.Tags.Show(row.Player.Get(), CGameAvatar::Normal, true);
    else
        ShowPicture(cell.Avatar.Get(), row.Avatar);
    SetControlText(cell.Country.Get(), row.CountryName);
    ShowButton(cell, row.Player.Get());
}

namespace {

class CPlayerCommand : public CMwCmd {
public:
    using FMethod = void (SGameDrovalinkPlayground::*)(CGamePlayerInfo&);
    CPlayerCommand(SGameDrovalinkPlayground& playground, FMethod method, CGamePlayerInfo& player)
        : m_Playground(playground), m_Method(method), m_Player(&player)
    {
    }
    void Run() override { (m_Playground.*m_Method)(*CMwNodRef<CGamePlayerInfo>(m_Player)); }

private:
    SGameDrovalinkPlayground& m_Playground;
    const FMethod m_Method;
    const CMwNodRef<CGamePlayerInfo> m_Player;
};

} // namespace

void CGameDrovalinkPlayerList::ShowButton(SCell& cell, CGamePlayerInfo* player)
{
    CControlBase* const button = cell.Button.Get();
    if (!button) return;
    button->ClearCommand(kCommandAction);
    button->ClearCommand(kCommandRightButton);
    SGameDrovalinkPlayground* const playground = Page().GetParams().PlaygroundInterface;
    if (player && playground) {
        button->SetCommand(kCommandAction,
                           new CPlayerCommand(*playground, &SGameDrovalinkPlayground::OnPlayerSelected, *player));
        button->SetCommand(kCommandRightButton,
                           new CPlayerCommand(*playground, &SGameDrovalinkPlayground::OnPlayerCommand, *player));
    }
    SetControlVisible(button, player);
}
