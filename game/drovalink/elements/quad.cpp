/*
 * Builds the look of a picture or colour area from an XML element and rebuilds it when a script
 * changes a field. Both constructors end in ReadImages, which fills the fields and then calls
 * UpdateVisual. Pictures that cannot be shown yet are collected in `m_Awaited`, and the quad
 * registers with its page, which calls LookForPictures in a later frame. That function repeats
 * whichever update ran last: the full one, or the one that exchanges only the picture.
 */
#include "game/drovalink/elements/quad.h"

#include "control/quad.h"
#include "control/style/style.h"
#include "game/drovalink/host.h"
#include "game/drovalink/page.h"
#include "plug/shading/material.h"
#include "system/packs/data.h"

MW_CLASS_TABLE(CGameDrovalinkQuad) = {
    .ClassId = 0x03109000,
    .MemberTags = kForScripts,
    .Members = {
        METHOD(ChangeImageUrl, "fieldName"),
        FIELD(ImageUrl, .Access = kReadWrite, SET(SetText<&CGameDrovalinkQuad::ImageUrl>)),
        FIELD(Style, .Access = kReadWrite, SET(SetText<&CGameDrovalinkQuad::Style>)),
        FIELD(Substyle, .Access = kReadWrite, SET(SetText<&CGameDrovalinkQuad::Substyle>)),
        VALUE(bool, DownloadInProgress, .Access = kRead, GET(IsDownloading)),
    },
};

CGameDrovalinkQuad::CGameDrovalinkQuad(CGameDrovalinkPage& page, const TiXmlElement& node,
                                       const SDrovalinkFormat& format, CGameDrovalinkFrame* parent)
    : CGameDrovalinkControl(page, &node, parent), m_FrameFormat(format), m_Format(format)
{
    const CMwNodRef<CControlQuad> quad = CreateControl<CControlQuad>();
    Control = quad.Get();
    quad->IconId = {}; // no icon of its own, because the style names the icon
    BindActivation(node);
    const SPageAlignment alignment = ReadPageAlignment(node);
    quad->AlignHorizontal = alignment.Horizontal;
    quad->AlignVertical = alignment.Vertical;
    quad->SetSize(ReadSize(node, { 1, 1 }));
    quad->UseTableLayout = false;
    ReadImages(node);
}

// `m_IsOldTable` has to be set before ReadImages runs, because it changes how formats, styles and
// the focus picture are read. Both formats start as the frame's format, but ReadImages changes
// only `m_Format`.
CGameDrovalinkQuad::CGameDrovalinkQuad(CGameDrovalinkPage& page, const TiXmlElement& node,
                                       const SDrovalinkFormat& format, CControlBase& control)
    : CGameDrovalinkControl(page, &node, nullptr), m_FrameFormat(format), m_Format(format), m_IsOldTable(true)
{
    Control = &control;
    if (node.ValueStr() == "icon") BindActivation(node, kOldIcon);
    ReadImages(node);
}

void CGameDrovalinkQuad::ReadImages(const TiXmlElement& node)
{
    const CFastString content(Trim(XmlReadElementText(&node)));
    // The address itself goes first, then the text that the page knows under the key, then
    // `otherwise`. With no "image" and an "imageid" that the page does not know, the text inside
    // the element is the address.
    const auto readUrl = [&](const char* name, const char* keyAttribute, const CFastString& otherwise) {
        const CFastString url = ReadPageText(node, name);
        if (!url.empty()) return url;
        const CFastString* const known = Page().FindText(ReadPageText(node, keyAttribute));
        return known ? *known : otherwise;
    };
    const SPageStyleNames names = ReadPageStyleNames(node);
    Style = names.Style;
    Substyle = names.Substyle;
    ImageUrl = readUrl("image", "imageid", content);
    m_FocusUrl = readUrl("imagefocus", "imagefocusid", m_IsOldTable ? "" : content);
    m_ImageExtension = ReadPageText(node, "type");
    // Has to precede UpdateVisual, which takes the background colours from `m_Format`.
    ReadPageFormat(node, Page(), &m_Format, m_IsOldTable);
    UpdateVisual();
}

// How the quad looks.

// Returns a material that shows nothing if `picture` is null, because areas without a material are black.
static CMwNodRef<CPlugMaterial> OrNothing(const CMwNodRef<CPlugMaterial>& picture)
{
    return picture ? picture : MakePlainMaterial({});
}

void CGameDrovalinkQuad::UpdateVisual()
{
    // Scripts and the page's list of waiting quads may still hold the quad when it has left its
    // page, and Page() needs one.
    if (!GetPage()) return;
    m_UpdatesOnlyPicture = false;
    m_Awaited.clear();
    CMwNodRef<CControlStyle> style;
    if (!Style.empty()) style = ResolvePageStyle({ Style, Substyle }, Page(), nullptr, m_IsOldTable);
    // Has to be set before the fallbacks below fill `style`: only a style from ResolvePageStyle
    // turns the background off.
    Control->DrawBackground = !style;
    // A picture that is still loading also takes this branch, so the area stays empty instead of
    // showing the colour. The colour is for addresses that GetMedia refuses.
    if (!style && Page().GetMedia(ImageUrl, SGameDrovalinkHost::EMedia::Image, m_ImageExtension))
        style = MakeAreaStyle(m_FrameFormat, OrNothing(GetPicture(ImageUrl)).Get(), GetPicture(m_FocusUrl).Get());
    if (!style) {
        // A negative `w` means that there is no colour for the focus.
        const bool hasFocusColor = m_Format.BgColorFocus.w >= 0;
        style = MakeAreaStyle(m_Format, MakePlainMaterial(m_Format.BgColor).Get(),
                              hasFocusColor ? MakePlainMaterial(m_Format.BgColorFocus).Get() : nullptr);
    }
    Control->SetStyle(style.Get());
    Control->Draw();
    LookAgainNextFrame();
}

// Returns null while the picture has to wait, and if it would exceed the memory that pages have for pictures.
CMwNodRef<CPlugMaterial> CGameDrovalinkQuad::GetPicture(const CFastString& url)
{
    CSystemData* const data = Page().GetMedia(url, SGameDrovalinkHost::EMedia::Image, m_ImageExtension);
    // A picture that exceeds the memory budget gives null without entering `m_Awaited`, so the
    // quad does not keep asking for it.
    if (!data || Page().CanShowPicture(*data))
        return data && Page().TryToKeepPicture(*data) ? MakeImageMaterial(data, m_IsOldTable) : nullptr;
    m_Awaited.emplace_back(data);
    return nullptr;
}

void CGameDrovalinkQuad::LookAgainNextFrame()
{
    // The flag keeps the quad from being in the page's list twice, for example when a script sets
    // `Style` and `Substyle` in the same frame.
    if (!m_Awaited.empty() && !std::exchange(m_IsWaiting, true)) Page().AddWaitingQuad(*this);
}

void CGameDrovalinkQuad::LookForPictures(bool asks)
{
    // Reset first, or else LookAgainNextFrame would not register the quad again.
    m_IsWaiting = false;
    if (!GetPage()) return;
    for (const CMwNodRef<CSystemData>& data : m_Awaited) {
        // One picture that is ready is enough, because the update collects the others anew. The
        // loop must end here, since the update clears `m_Awaited`, through which it is going.
        if (Page().CanShowPicture(*data)) return m_UpdatesOnlyPicture ? ShowChangedImage() : UpdateVisual();
        if (asks) data->GetFid(nullptr, nullptr, ClassIdOf<CPlugFileImg>);
    }
    LookAgainNextFrame();
}

// Functions for scripts.

template <CFastString CGameDrovalinkQuad::*Field> void CGameDrovalinkQuad::SetText(const CFastString& text)
{
    // TakeText comes last because it changes the page's budget: going from 10 to 25 characters
    // takes 15, and a shorter text gives some back. If it refuses, the old text stays.
    if (text == this->*Field || !GetPage() || !GetPage()->TakeText((this->*Field).size(), text.size())) return;
    this->*Field = text;
    UpdateVisual();
}

bool CGameDrovalinkQuad::IsDownloading() const
{
    // FindMedia only looks the address up, so asking for the state never starts a download.
    const CSystemData* const data = GetPage() ? GetPage()->FindMedia(ImageUrl) : nullptr;
    return data && data->IsDownloading();
}

void CGameDrovalinkQuad::ChangeImageUrl(const CFastString& newUrl)
{
    if (!GetPage() || !GetPage()->TakeText(ImageUrl.size(), newUrl.size())) return;
    ImageUrl = newUrl;
    // Lets LookForPictures come back to ShowChangedImage if the picture arrives later.
    m_UpdatesOnlyPicture = true;
    ShowChangedImage();
}

void CGameDrovalinkQuad::ShowChangedImage()
{
    m_Awaited.clear();
    // Until the new picture is there, a material that shows nothing takes the place of the former
    // one.
    const CMwNodRef<CPlugMaterial> picture = OrNothing(GetPicture(ImageUrl));
    Control->GetControlStyleForEdit().FocusAreaMaterial = picture;
    Control->Draw();
    LookAgainNextFrame();
}
