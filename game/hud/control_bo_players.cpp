/*
 * Shows players on a grid of cards, which are copies of one model. The first Draw that finds no
 * cards makes them, hidden, and SetPlayers then fills and shows as many as it has entries for.
 * Card i belongs to entry i, and entries beyond the last card are not shown. Clean removes the
 * cards and forgets the entries, so a later Draw starts afresh.
 */
#include "game/hud/control_bo_players.h"

#include "control/lookup.h"
#include "core/chunk_rows.h"
#include "game/players/avatar.h"
#include "game/players/player_info.h"
#include "game/players/player_services.h"
#include "plug/file/bitmap.h"
#include "system/packs/pack_desc.h"

// clang-format off
MW_CLASS_TABLE(CGamePlaygroundControlBoPlayers) = {
    .ClassId = 0x03136000,
    .Factory = MwNew<CGamePlaygroundControlBoPlayers>,
    .Members = {
        FIELD(ListLineCount),
        FIELD(ListColumnCount),
        NODE(CardModelPlayer, CControlBase),
        ACTION(EdClean),
    },
    .Chunks = {
        {0x000, kSaved, STORES(it.CardModelPlayer, it.ListLineCount, it.ListColumnCount)},
        {0x001, kSaved, STORES(CMwId())},
    },
};
// clang-format on

void CGamePlaygroundControlBoPlayers::Draw()
{
    if (m_Slots.empty()) MakeSlots();
    CControlFrame::Draw();
}

void CGamePlaygroundControlBoPlayers::Clean()
{
    RemoveSlots();
    CControlFrame::Clean();
}

void CGamePlaygroundControlBoPlayers::MakeSlots()
{
    constexpr u64 kMaxCards = 0x10000;
    if (!CardModelPlayer) return;
    // Without a background in the model, the cell size stays as it was.
    if (CControlBase* const background = FindControlByName(CardModelPlayer.Get(), "QuadBg"))
        m_CellSize = background->GetSize();
    const bool isFromLeft = AlignHorizontal == EAlignHorizontal::Left, isFromTop = AlignVertical == EAlignVertical::Top;
    // With cells 10 wide, the columns stand at 0, -10, -20 when aligned left, and at 10, 20, 30
    // otherwise. Rows follow the same pattern with the height.
    const GmVec2 first = { isFromLeft ? 0 : m_CellSize.x, isFromTop ? 0 : m_CellSize.y };
    const GmVec2 step = { isFromLeft ? -m_CellSize.x : m_CellSize.x, isFromTop ? -m_CellSize.y : m_CellSize.y };
    // Multiplied in 64 bits, so that two large counts cannot wrap before the limit applies. If
    // either count is zero the loop does not run, which also keeps the division by ListLineCount
    // from meeting a zero.
    const u32 count = u32(std::min(u64(ListLineCount) * ListColumnCount, kMaxCards));
    for (u32 i = 0; i < count; ++i) {
        const CMwNodRef<CControlBase> card = static_cast<CControlBase*>(CardModelPlayer->Duplicate().Get());
        card->IsNotArchived = true;
        // Fills one column after the other: with 4 lines, card 6 goes to column 1, row 2.
        const u32 column = i / ListLineCount, row = i % ListLineCount;
        m_Slots.push_back({ card,
                            FindNamed<CControlLabel>(card.Get(), "IconPlayerAvatar"),
                            FindNamed<CControlLabel>(card.Get(), "LabelPlayerName"),
                            FindNamed<CControlQuad>(card.Get(), "QuadBg"),
                            { first.x + step.x * float(column), first.y + step.y * float(row), 0 } });
        AddControl(*card, m_Slots.back().Position);
        card->SetIsVisible(false);
    }
}

void CGamePlaygroundControlBoPlayers::RemoveSlots()
{
    m_Entries.clear();
    // The member is emptied first, while the list taken out of it keeps the cards referenced until
    // the loop is done.
    for (const SSlot& slot : std::exchange(m_Slots, {})) RemoveControl(*slot.Card);
}

void CGamePlaygroundControlBoPlayers::SetPlayers(std::vector<SEntry> entries)
{
    const std::vector<SEntry> former = std::exchange(m_Entries, std::move(entries));
    for (size_t i = 0; i < m_Slots.size(); ++i) {
        SetControlVisible(m_Slots[i].Card.Get(), i < m_Entries.size());
        // Unchanged entries are passed on too, but their background is not drawn again.
        if (i < m_Entries.size()) ShowSlot(m_Slots[i], m_Entries[i], i >= former.size() || former[i] != m_Entries[i]);
    }
    if (former == m_Entries) return;
    for (size_t i = 0; i < std::min(m_Slots.size(), m_Entries.size()); ++i) {
        // Cards that are not selected move by 15% of the width against the direction of the
        // columns, so the selected ones stand out. With cells 10 wide and aligned left, column 1
        // goes from -10 to -8.5.
        const float back = m_Entries[i].IsSelected ? 0 : 0.15f * m_CellSize.x;
        GmIso4 place;
        place.Transl = m_Slots[i].Position;
        place.Transl.x += AlignHorizontal == EAlignHorizontal::Left ? back : -back;
        if (const u32 child = FindIndex(m_Slots[i].Card.Get()); child != kNoPlace) SetChildPlace(child, place);
    }
    MarkLayoutDirty();
}

// The name and the picture may also change later, while the entry stays the same.
void CGamePlaygroundControlBoPlayers::ShowSlot(const SSlot& slot, const SEntry& entry, bool isNew) const
{
    if (slot.Background && isNew) {
        slot.Background->SetSelected(entry.IsSelected);
        slot.Background->IconVertexColors = entry.Color;
        slot.Background->Draw();
    }
    const CFastStringInt name = entry.Player ? entry.Player->Name : CFastStringInt();
    if (slot.Name && (isNew || slot.Name->Label != name)) {
        slot.Name->TextMode = entry.IsSelected ? ETextMode::Default : ETextMode::GrayedOut;
        slot.Name->NoTextTranslation = true;
        slot.Name->Label = name;
        slot.Name->Draw();
    }
    CGameAvatar* const avatar = entry.Player && g_PlayerServices.ShowsAvatars() ? entry.Player->Avatar.Get() : nullptr;
    CPlugBitmap* const image = avatar ? avatar->GetImage(CGameAvatar::Normal) : nullptr;
    // Hides the picture while there is none to show. As each SetPlayers comes through here, it
    // appears once the avatar has an image.
    SetControlVisible(slot.Avatar.Get(), image);
    if (!image || !slot.Avatar || slot.Avatar->Bitmap == image) return;
    slot.Avatar->Bitmap = image;
    slot.Avatar->Draw();
}
