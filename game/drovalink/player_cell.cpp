/*
 * Shows a player's data on the controls of a card and avoids work when nothing has changed. An
 * `SRow` holds a copy of what is shown, and `Show` compares it with the last one and passes it to
 * `ShowRow` if they differ. The fixed parts of the card are looked up once, in the constructor.
 */
#include "game/drovalink/player_cell.h"

#include "control/lookup.h"
#include "game/players/avatar.h"
#include "game/players/player_services.h"
#include "game/players/player_tags.h"
#include "game/scores/high_score.h"
#include "plug/file/bitmap.h"
#include "system/packs/pack_desc.h"

CPlayerCell::SRow::SRow(const SDrovalinkPlayerStatus& status, const CFastStringInt& name, const CFastString& login)
    : Status(status), Name(name), Login(login)
{
}

// `player.Player` must not be null, because it is already read for the delegated constructor.
CPlayerCell::SRow::SRow(const SDrovalinkPlayer& player)
    : SRow(player.Status, player.Player->Name, player.Player->GetLogin())
{
    const CGamePlayerInfo& info = *player.Player;
    ShowsAvatar = g_PlayerServices.ShowsAvatars();
    if (info.Avatar && ShowsAvatar) Avatar = info.Avatar->GetImage(CGameAvatar::Normal);
    Zone = info.ZoneBitmap;
    CountryName = player.CountryName;
    if (info.Ladder.LadderRank != SPlayerLadderInfo::kUnknown)
        Rank = FormatLadderRank(info.Ladder.LadderRank, 0xFFFFFFFF, true);
    Player = player.Player;
    Color = player.Color;
    IsInTeam = player.IsInTeam;
    // `ShowRow` does not read these pictures. They are part of the comparison of rows, so the card
    // is filled anew when one of them arrives or changes.
    for (size_t i = 0; i < Tags.size(); ++i)
        if (const CGamePlayerTagData* const tag = info.GetShownTag(i)) Tags[i] = tag->GetImage();
}

CPlayerCell::CPlayerCell(CControlContainer& card)
    : Card(&card), Button(FindControlByName(&card, "Button")), Name(FindNamed<CControlLabel>(&card, "LabelPlayerName")),
      m_Background(FindNamed<CControlQuad>(&card, "QuadBgImg")), m_Team(FindNamed<CControlQuad>(&card, "QuadTeam"))
{
    // The pairs hold references to the members, so the loop below assigns the links themselves.
    const std::pair<const char*, CMwNodLink<CControlLabel>&> labels[] = {
        { "IconPlayerAvatar", m_Avatar }, { "IconZone", m_Zone },    { "LabelPlayerCountryName", m_Country },
        { "LabelRank", m_Rank },          { "LabelGunIcon", m_Gun }, { "LabelStaminaActionIcon", m_StaminaAction },
    };
    for (const auto& [name, label] : labels) label = FindNamed<CControlLabel>(&card, name);
    m_Health = FindNamed<CControlUiRange>(&card, "UIRangeHealthBar");
    m_Energy = FindNamed<CControlUiRange>(&card, "UIRangeEnergyBar");
    m_Stamina = FindNamed<CControlUiRange>(&card, "UIRangeStaminaBar");
    auto* const tags = FindNamed<CControlContainer>(&card, "FrameAvatarControl");
    m_HasTagsFrame = tags;
    if (tags) m_Tags.Bind(tags);
}

// Hiding the card does not forget its row. Showing A, then null, then A again returns true, false
// and false, and the last call merely makes the card visible.
bool CPlayerCell::Show(const SRow* row)
{
    const bool isChanged = row && m_Shown != *row;
    if (isChanged) ShowRow(*row);
    SetControlVisible(Card.Get(), row);
    return isChanged;
}

// Without a picture the label is hidden but keeps its old bitmap. If the same one comes back, it
// is shown without being drawn again.
static void ShowPicture(CControlLabel* label, const CMwNodRef<CPlugBitmap>& picture)
{
    if (!label) return;
    if (picture && label->Bitmap != picture) {
        label->Bitmap = picture;
        label->Draw();
    }
    SetControlVisible(label, bool(picture));
}

// A ratio of 0 hides the gauge entirely instead of showing it empty.
static void ShowGauge(CControlUiRange* gauge, const GmColor& color, float ratio, float blockSize = -1,
                      bool isGhostlike = false)
{
    if (!gauge) return;
    gauge->Color = color;
    gauge->ColorAlpha = 1;
    gauge->LastGradingIsGhostlike = isGhostlike;
    gauge->SetGradingRatio(blockSize);
    gauge->SetRatio(ratio);
    SetControlVisible(gauge, ratio > 0);
}

void CPlayerCell::ShowRow(const SRow& row)
{
    const SDrovalinkPlayerStatus& status = row.Status;
    m_Shown = row;
    for (CControlQuad* const quad : { m_Background.Get(), m_Team.Get() }) {
        if (!quad) continue;
        // The selected state of the quads is used to tell living players from dead ones.
        quad->IsSelected = status.IsAlive;
        quad->IconVertexColors = { row.Color.r, row.Color.g, row.Color.b, 1 };
        quad->IsDynamic = true;
        quad->Draw();
    }
    SetControlVisible(m_Team.Get(), row.IsInTeam);
    if (CControlLabel* const name = Name.Get()) {
        name->TextMode = status.IsAlive ? ETextMode::Default : ETextMode::GrayedOut;
        // Set before the text, so that a name which happens to be in the dictionary is not
        // translated.
        name->NoTextTranslation = true;
        name->SetText(row.Name);
        name->Draw();
    }
    ShowGauge(m_Health.Get(), row.Color, status.HealthRatio, status.HealthGaugeBlockSize,
              status.IsLastHealthBlockGhostlike);
    ShowGauge(m_Energy.Get(), row.Color, status.EnergyRatio, status.EnergyGaugeBlockSize);
    ShowGauge(m_Stamina.Get(), row.Color, status.StaminaRatio);
    ShowPicture(m_Gun.Get(), status.GunImage);
    ShowPicture(m_StaminaAction.Get(), status.StaminaActionImage);
    ShowPicture(m_Zone.Get(), row.Zone);
    // The frame with the awards takes over the avatar as well, but it needs the player and not
    // just a picture. Rows without one, such as those made from a name and a login, use the plain
    // label. If avatars are switched off, the frame is given null.
    if (m_HasTagsFrame && row.Player)
        m_Tags.Show(row.ShowsAvatar ? row.Player.Get() : nullptr, CGameAvatar::Normal, true);
    else
        ShowPicture(m_Avatar.Get(), row.Avatar);
    SetControlText(m_Country.Get(), row.CountryName);
    SetControlText(m_Rank.Get(), row.Rank);
    // The row itself names these controls, so they are looked up here and not in the constructor.
    for (const auto& [name, isShown, text] : row.Columns) {
        CControlBase* const label = FindControlByName(Card.Get(), name);
        if (!text.empty()) SetControlText(label, text);
        SetControlVisible(label, isShown);
    }
}
