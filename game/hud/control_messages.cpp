/*
 * Shows timed messages on copies of a model card, one copy for each line. Draw makes the copies,
 * and until then AddMessage drops what it is given. A message goes straight into the shown queue
 * or, if there is a MinDuration, into the waiting one, from which Update moves at most one per
 * call. Update then refreshes each line from the shown queue, where index 0 is the newest.
 * AddMessage and Update must be given times of the same clock.
 */
#include "game/hud/control_messages.h"

#include "control/lookup.h"
#include "core/chunk_rows.h"
#include "game/players/avatar.h"
#include "game/players/player_info.h"
#include "game/players/player_services.h"
#include "plug/file/bitmap.h"
#include "system/packs/pack_desc.h"

// clang-format off
MW_CLASS_TABLE(CGamePlaygroundControlMessages) = {
    .ClassId = 0x03137000,
    .Factory = MwNew<CGamePlaygroundControlMessages>,
    .Members = {
        NODE(MessageModel, CControlBase),
        FIELD(LineCount),
        FIELD(LineHeight),
        FIELD(DisplayDuration),
        FIELD(MinDuration),
        FIELD(LastMessageBaseScale),
        FIELD(ShowEffectDuration),
        FIELD(ShowEffectScale),
        FIELD(HideEffectDuration),
        FIELD(HideEffectScale),
    },
    .Chunks = {
        {0x000, kSaved, STORES(it.MessageModel, it.LineCount, it.LineHeight, it.MinDuration, it.DisplayDuration)},
        {0x001, kSaved, STORES(it.LastMessageBaseScale, it.ShowEffectDuration, it.ShowEffectScale,
                               it.HideEffectDuration, it.HideEffectScale)},
    },
};
// clang-format on

CGamePlaygroundControlMessages::~CGamePlaygroundControlMessages() { RemoveLines(); }

void CGamePlaygroundControlMessages::Draw()
{
    // The lines are made once, so a changed LineCount or MessageModel takes effect only after a
    // Clean. Without a model there are still no lines, and the next Draw tries again.
    if (m_Lines.empty()) MakeLines();
    CControlFrame::Draw();
}

void CGamePlaygroundControlMessages::Clean()
{
    // The messages must go with the lines: each remembers the line that holds its text, and would
    // take a newly made, blank card for already filled.
    Clear();
    RemoveLines();
    CControlFrame::Clean();
}

void CGamePlaygroundControlMessages::MakeLines()
{
    constexpr u32 kMaxLines = 0x10000;
    if (!MessageModel) return;
    const bool isFromTop = AlignVertical == EAlignVertical::Top;
    const float first = isFromTop ? 0 : LineHeight, step = isFromTop ? -LineHeight : LineHeight;
    for (u32 i = 0; i < std::min(LineCount, kMaxLines); ++i) {
        const CMwNodRef<CControlBase> card = static_cast<CControlBase*>(MessageModel->Duplicate().Get());
        card->IsNotArchived = true;
        SLine& line = m_Lines.emplace_back(SLine{ card,
                                                  FindNamed<CControlLabel>(card.Get(), "IconAvatar"),
                                                  FindNamed<CControlLabel>(card.Get(), "LabelMessage"),
                                                  {} });
        if (line.Text) line.Text->IsDynamic = true;
        line.Tags.Bind(FindNamed<CControlContainer>(card.Get(), "FrameAvatarControl"));
        AddControl(*card, { 0, first + step * float(i), 0 });
        card->SetIsVisible(false);
    }
    // The queue is as long as there are lines, so a new message on a full list pushes out the
    // oldest.
    if (!m_Lines.empty()) m_Shown.SetMaxCount(u32(m_Lines.size()));
}

void CGamePlaygroundControlMessages::RemoveLines()
{
    for (const SLine& line : std::exchange(m_Lines, {})) RemoveControl(*line.Card);
}

void CGamePlaygroundControlMessages::Clear()
{
    m_Shown.clear();
    m_Waiting.clear();
    m_LastShownTime.reset();
}

void CGamePlaygroundControlMessages::AddMessage(u32 nowMs, const CFastStringInt& text, CGamePlayerInfo* player,
                                                u32 avatarVariant)
{
    if (m_Lines.empty()) return;
    (MinDuration != 0 ? m_Waiting : m_Shown).PushFront({ text, player, avatarVariant, nowMs });
}

void CGamePlaygroundControlMessages::Update(u32 nowMs)
{
    if (!m_Waiting.empty() && (!m_LastShownTime || nowMs - *m_LastShownTime > MinDuration)) {
        SMessage next = std::move(m_Waiting.back());
        m_Waiting.pop_back();
        // The display time counts from here, not from AddMessage, so waiting does not shorten it.
        next.ShownTime = nowMs;
        m_Shown.PushFront(std::move(next));
        m_LastShownTime = nowMs;
    }
    for (u32 i = 0; i < m_Lines.size(); ++i) ShowLine(i, nowMs);
}

// Expects an age below DisplayDuration, as ShowLine ensures, or `left` would wrap around. An
// effect with a duration of 0 is skipped by the comparisons, so there is no division by zero. If
// the two effects overlap, the first one wins.
float CGamePlaygroundControlMessages::GetScale(u32 age) const
{
    if (age < ShowEffectDuration)
        return ShowEffectScale + (1 - ShowEffectScale) * float(age) / float(ShowEffectDuration);
    const u32 left = DisplayDuration - age;
    if (left >= HideEffectDuration) return 1;
    return 1 + (HideEffectScale - 1) * float(HideEffectDuration - left) / float(HideEffectDuration);
}

void CGamePlaygroundControlMessages::ShowLine(u32 index, u32 nowMs)
{
    SLine& line = m_Lines[index];
    SMessage* const message = index < m_Shown.size() ? &m_Shown[index] : nullptr;
    const u32 age = message ? nowMs - message->ShownTime : 0;
    const bool isShown = message && age < DisplayDuration;
    if (line.Card->GetIsVisible() != isShown) SetControlVisibleAndDraw(line.Card.Get(), isShown);
    if (!isShown) return;

    if (const u32 child = FindIndex(line.Card.Get()); child != kNoPlace) {
        const float scale = GetScale(age);
        GmIso4 place;
        place.SetDiagTrans({ scale, scale, 1 }, GetChildPlace(child).Transl);
        if (place != GetChildPlace(child)) SetChildPlace(child, place);
    }
    // The card is filled only when a message comes to this line, be it new or moved on by a newer
    // one. So a change of ShowsAvatars does not reach a message that stays where it is.
    if (std::exchange(message->Line, index) == index) return;
    SetControlText(line.Text.Get(), message->Text);
    CGamePlayerInfo* const player = g_PlayerServices.ShowsAvatars() ? message->Player.Get() : nullptr;
    CGameAvatar* const avatar = player ? player->Avatar.Get() : nullptr;
    SetControlVisible(line.Avatar.Get(), avatar);
    if (avatar && line.Avatar) {
        line.Avatar->Bitmap = avatar->GetImage(message->AvatarVariant);
        line.Avatar->Draw();
    }
    line.Tags.Show(player, message->AvatarVariant, true);
}
