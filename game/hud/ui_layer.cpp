#include "game/hud/ui_layer.h"

#include "game/drovalink/page.h"
#include "game/hud/ui_values.h"
#include "net/form/cursor.h"

// clang-format off
MW_CLASS_TABLE(CGamePlaygroundUILayer) = {
    .ClassId = 0x030FF000,
    .MemberTags = kForScripts,
    .Members = {
        FIELD(IsVisible, SET(SetIsVisible)),
        FIELD(Type, SET(SetType)),
        VALUE(CFastStringInt, DrovalinkPage, GET(GetDrovalinkPage), SET(SetDrovalinkPage)),
        NODE(LocalPage, CGameDrovalinkPage, .Access = kRead),
    },
};
// clang-format on

CGamePlaygroundUILayer::~CGamePlaygroundUILayer() = default;

void CGamePlaygroundUILayer::SetIsVisible(const bool& isVisible)
{
    if (isVisible == IsVisible) return;
    IsVisible = isVisible;
    m_LastChange = ++UIChangeCount;
}

void CGamePlaygroundUILayer::SetType(const EUILayerType& type)
{
    if (type == Type) return;
    Type = type;
    m_LastChange = ++UIChangeCount;
}

void CGamePlaygroundUILayer::SetPage(CFastString utf8)
{
    if (utf8 == m_Page) return;
    m_Page = std::move(utf8);
    if (++m_PageCounter == 0) m_PageCounter = 1; // 0 is an answer that was taken back
    m_LastChange = ++UIChangeCount;
}

void CGamePlaygroundUILayer::NetArchive(SNetFormCursor& fields)
{
    constexpr u32 kMaxPage = 0x20000;
    fields.DoNat8(&m_PageCounter);
    u8 flags = u8(IsVisible | u32(Type) << 1);
    fields.DoNat8(&flags);
    IsVisible = flags & 1;
    Type = EUILayerType(flags >> 1 & 7);
    if (Type > EUILayerType::DrovaspherePlugin) fields.Refuse("an unknown kind of layer");
    if (!fields.IsWriting) return fields.DoText(&m_Page, 0, kMaxPage);
    CFastString page = m_Page;
    FitUIText(page, kMaxPage);
    fields.DoText(&page, 0, kMaxPage);
}
