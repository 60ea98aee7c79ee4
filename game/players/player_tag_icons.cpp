/*
 * Shows a player's avatar and up to three chosen tags in named controls of a frame. Bind must come
 * first: it finds the controls and hides the pictures. Show then remembers the player and the
 * expression it was given, and on later calls updates the controls only if one of them differs or
 * the caller forces it.
 */
#include "game/players/player_tag_icons.h"

#include "control/lookup.h"
#include "game/players/avatar.h"
#include "game/players/player_info.h"
#include "game/players/player_tags.h"
#include "plug/file/bitmap.h"
#include "system/packs/pack_desc.h"

static CMwId IconOf(u8 type)
{
    static const CMwId s_Icons[] = { CMwId("TagTypeBronze"), CMwId("TagTypeSilver"), CMwId("TagTypeGold"),
                                     CMwId("TagTypeTavok") };
    // A type beyond the four known ones, such as 255, gets the bronze icon instead of reading past
    // the array.
    return s_Icons[type < std::size(s_Icons) ? type : u8(CGamePlayerTagData::Bronze)];
}

static void ShowPicture(CControlLabel* label, bool isVisible, CPlugBitmap* picture)
{
    if (!label) return;
    label->SetIsVisible(isVisible);
    // A hidden label keeps its former picture, which is replaced before it is next shown.
    if (!isVisible) return;
    label->Bitmap = picture;
    label->Draw();
}

void SPlayerTagIcons::Bind(CControlContainer* frame)
{
    *this = {};
    m_Frame = frame;
    m_Avatar = FindNamed<CControlLabel>(frame, "IconPlayerAvatar");
    SetControlVisible(m_Avatar.Get(), false);
    for (char number = '1'; STag & tag : m_Tags) {
        tag.Picture = FindNamed<CControlLabel>(frame, CFastString("IconPlayerTag") + number);
        // Adds to `number` only after both names of a tag are built, so the first tag gets 1 in
        // both.
        tag.Type = FindNamed<CControlQuad>(frame, CFastString("IconPlayerTagType") + number++);
        SetControlVisible(tag.Picture.Get(), false);
        SetControlVisible(tag.Type.Get(), false);
    }
}

void SPlayerTagIcons::Show(CGamePlayerInfo* player, u32 avatarIndex, bool force)
{
    // New tags or a new avatar of the same player are not noticed here; the caller must then pass
    // `force`.
    if (!force && player == m_Player.Get() && avatarIndex == m_Expression) return;
    m_Player = player;
    m_Expression = avatarIndex;
    CGameAvatar* const avatar = player ? player->Avatar.Get() : nullptr;
    ShowPicture(m_Avatar.Get(), avatar != nullptr, avatar ? avatar->GetImage(avatarIndex) : nullptr);
    for (size_t i = 0; i < m_Tags.size(); ++i) {
        const CGamePlayerTagData* const tag = player ? player->GetShownTag(i) : nullptr;
        if (tag) SetQuadIconId(m_Tags[i].Type.Get(), IconOf(tag->Type));
        ShowPicture(m_Tags[i].Picture.Get(), tag != nullptr, tag ? tag->GetImage() : nullptr);
        SetControlVisible(m_Tags[i].Type.Get(), tag != nullptr);
    }
    SetControlVisible(m_Frame.Get(), avatar != nullptr);
}
