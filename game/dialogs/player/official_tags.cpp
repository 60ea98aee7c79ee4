/*
 * Shows one of a player's tags at a time and lets an editable page change TagSelection.Shown, the
 * list of tag indexes chosen for display. OfficialTags_Bind has to run first, because it sets the
 * frame, the player and the read-only flag that the other methods read. From then on, the pager
 * and the buttons call the methods by the names in the part table. A change goes into the player
 * object first, and KeepSelection then redraws the tag and the player card and copies the
 * selection to the account.
 */
#include "game/dialogs/player/official_tags.h"

#include "control/label.h"
#include "control/lists/pager.h"
#include "control/quad.h"
#include "game/dialogs/player/profile_page.h"
#include "game/menus/menu_controls.h"
#include "game/players/player_info.h"
#include "game/players/player_tags.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/identity.h"
#include "plug/file/bitmap.h"

#include <algorithm>

// clang-format off
MW_PART_TABLE(COfficialTags, MenusPart<COfficialTags>) = { 0x3A8, {
    VALUE(u32, MenuProfile_TagsAdmin_TagCount, .Access = kRead, GET(GetTagCount)),
    FIELD(MenuProfile_TagsAdmin_CurTag, SET(OfficialTags_ShowTag)),
    VALUE(bool, MenuProfile_TagsAdmin_CurTagIsAvailableForConsultation, GET(IsShownTagAvailable), SET(SetShownTagAvailable)),
    ACTION(OfficialTags_AddToDisplayList),
    ACTION(OfficialTags_ClearDisplayList),
} };
// clang-format on

u32 COfficialTags::GetTagCount() const { return m_Player ? u32(m_Player->GetTags().size()) : 0; }

void COfficialTags::OfficialTags_Bind(CControlBase* page, CGamePlayerInfo* player, bool isReadOnly)
{
    m_Frame = FindControlByName(page, "FrameOfficialTags");
    m_Player = player;
    m_IsReadOnly = isReadOnly;
    // A player without tags, or no player at all, gives a count of 0. The frame is then hidden and
    // its controls stay unbound.
    SetControlVisible(m_Frame.Get(), GetTagCount() != 0);
    if (GetTagCount() == 0) return;
    if (auto* const pager = FindNamed<CControlPager>(m_Frame.Get(), "PagerGridTags"))
        pager->SetStackPageCountText("MenuProfile_TagsAdmin_TagCount");
    BindMenuControls(Menus, m_Frame.Get(),
                     { { "ButtonAddToTagDisplayList", "OfficialTags_AddToDisplayList", { .IsHidden = isReadOnly } },
                       { "ButtonClearTagDisplayList", "OfficialTags_ClearDisplayList", { .IsHidden = isReadOnly } },
                       { "ButtonTagAvailableForConsultation",
                         "MenuProfile_TagsAdmin_CurTagIsAvailableForConsultation",
                         { .IsHidden = isReadOnly } },
                       { "PagerGridTags", "MenuProfile_TagsAdmin_CurTag" } });
    OfficialTags_ShowTag(0);
}

void COfficialTags::OfficialTags_ShowTag(const u32& index)
{
    constexpr const char* kTypes[] = { "TagTypeBronze", "TagTypeSilver", "TagTypeGold", "TagTypeTavok" };
    // With no player the count is 0, so this test also rejects a null m_Player before it is
    // dereferenced below.
    if (!m_Frame || index >= GetTagCount()) return;
    MenuProfile_TagsAdmin_CurTag = index;
    const CGamePlayerTagData& tag = *m_Player->GetTags()[index];
    const auto find = [this](const char* name) { return FindControlByName(m_Frame.Get(), name); };
    SetControlUserText(find("LabelTagComment"), tag.Comment);
    SetControlUserText(find("LabelTagDeliverer"), tag.Deliverer);
    for (const auto& [name, image] :
         { std::pair("LabelTag", tag.GetImage()), std::pair("LabelTagDelivererIcon", tag.DelivererImage.Get()) })
        if (auto* const label = FindNamed<CControlLabel>(m_Frame.Get(), name)) {
            label->Bitmap = image;
            label->Draw();
            SetControlVisible(label, image);
        }
    // A tag type beyond the four names leaves the icon as it was.
    if (tag.Type < std::size(kTypes)) SetQuadIconId(find("QuadTagType"), CMwId(kTypes[tag.Type]));
    const std::vector<u32>& shown = m_Player->TagSelection.Shown;
    const bool isShown = std::ranges::find(shown, index) != shown.end();
    // The button is locked when pressing it would do nothing: the page is read-only, the tag is
    // already listed, or three tags are listed.
    SetControlReadOnly(find("ButtonAddToTagDisplayList"),
                       m_IsReadOnly || isShown || shown.size() >= kMaxTagsBesideName);
    // The flag belongs to the current tag, so the control has to read it again after the index has
    // changed.
    RefreshControl(find("ButtonTagAvailableForConsultation"));
}

void COfficialTags::KeepSelection()
{
    // Showing the same tag again brings the add button up to date, for example from locked to free
    // after the list was cleared.
    OfficialTags_ShowTag(u32(MenuProfile_TagsAdmin_CurTag));
    Menus.Part<CProfilePage>().RefreshOwnPlayerCard();
    if (auto* const account = GetSignedInOrCurrentAccount()) account->TagSelection = m_Player->TagSelection;
}

void COfficialTags::OfficialTags_AddToDisplayList()
{
    // Binding a player without tags leaves the former index in place. The comparison with a count
    // of 0 then ends the action here.
    if (m_IsReadOnly || MenuProfile_TagsAdmin_CurTag >= GetTagCount()) return;
    std::vector<u32>& shown = m_Player->TagSelection.Shown;
    const bool isShown = std::ranges::find(shown, MenuProfile_TagsAdmin_CurTag) != shown.end();
    if (isShown || shown.size() >= kMaxTagsBesideName) return;
    shown.push_back(MenuProfile_TagsAdmin_CurTag);
    KeepSelection();
}

void COfficialTags::OfficialTags_ClearDisplayList()
{
    if (m_IsReadOnly || !m_Player) return;
    m_Player->TagSelection.Shown.clear();
    KeepSelection();
}

bool COfficialTags::IsShownTagAvailable() const
{
    // Entries can be shorter than the list of tags. A tag without an entry reads as false, and
    // SetShownTagAvailable ignores it.
    if (!m_Player || MenuProfile_TagsAdmin_CurTag >= m_Player->TagSelection.Entries.size()) return false;
    return m_Player->TagSelection.Entries[MenuProfile_TagsAdmin_CurTag].Flag;
}

void COfficialTags::SetShownTagAvailable(const bool& isAvailable)
{
    if (m_IsReadOnly || !m_Player || MenuProfile_TagsAdmin_CurTag >= m_Player->TagSelection.Entries.size()) return;
    m_Player->TagSelection.Entries[MenuProfile_TagsAdmin_CurTag].Flag = isAvailable;
    KeepSelection();
}
