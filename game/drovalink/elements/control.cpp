/*
 * Gives every element of a page its common behaviour: it reads size, text and classes from the
 * document, binds clicks and focus changes to actions, links or script events, and lets scripts
 * move, align and hide its control. The page and the parent are plain pointers that
 * `DetachFromPage` clears, so an element can outlive its page, and methods that scripts can call
 * then have to cope with null. Clicks take one of three ways: `OnEvent` queues an event in the
 * page, `OnActionClick` calls the callback of the page, and `OnLinkClick` calls a global hook.
 */
#include "game/drovalink/elements/control.h"

#include "control/lookup.h"
#include "control/style/style.h"
#include "control/text.h"
#include "control/text/relative_url.h"
#include "core/members/member_tags.h"
#include "game/cards/card.h"
#include "game/drovalink/elements/frame.h"
#include "game/drovalink/links.h"
#include "game/drovalink/page.h"
#include "script/member_tags.h"

#include <algorithm>
#include <cmath>

constexpr SMwEnum kHorizontalNames{ "AlignHorizontal", EnumOf<EAlignHorizontal>.Values };
constexpr SMwEnum kVerticalNames{ "AlignVertical", EnumOf<EAlignVertical>.Values };

// clang-format off
MW_CLASS_TABLE(CGameDrovalinkControl) = {
    .ClassId = 0x03106000,
    .ScriptDeclareFlags = 0x01, // scripts can declare plain variables for an element, but no persistent ones
    .MemberTags = kForScripts,
    .Members = {
        NODE(Control, CControlBase, .Access = kRead, .Tags = kForTools),
        FIELD(ControlId, .Access = kRead),
        FIELD(ControlClasses, .Access = kRead),
        METHOD(HasClass, "Result", "Class"),
        VALUE(float, PosnX, .Access = kReadWrite, GET(GetPosnX), SET(SetPosnX)),
        VALUE(float, PosnY, .Access = kReadWrite, GET(GetPosnY), SET(SetPosnY)),
        VALUE(float, PosnZ, .Access = kReadWrite, GET(GetPosnZ), SET(SetPosnZ)),
        VALUE(float, Scale, .Access = kReadWrite, GET(GetRelativeScale), SET(SetRelativeScale)),
        VALUE(bool, Visible, .Access = kReadWrite, GET(IsVisible), SET(SetVisible)),
        VALUE(GmVec3, RelativePosition, .Access = kReadWrite, GET(GetRelativePosition), SET(SetRelativePosition)),
        VALUE(float, RelativeScale, .Access = kReadWrite, GET(GetRelativeScale), SET(SetRelativeScale)),
        VALUE(GmVec3, AbsolutePosition, .Access = kRead, GET(GetAbsolutePosition)),
        VALUE(float, AbsoluteScale, .Access = kRead, GET(GetAbsoluteScale)),
        ENUM_VALUE(HorizontalAlign, kHorizontalNames, .Access = kReadWrite | kNamedValuesOnly, GET(GetHorizontalAlign), SET(SetHorizontalAlign)),
        ENUM_VALUE(VerticalAlign, kVerticalNames, .Access = kReadWrite | kNamedValuesOnly, GET(GetVerticalAlign), SET(SetVerticalAlign)),
        ACTION(Show),
        ACTION(Hide),
        ACTION(Unload, .Tags = kForScripts | kIgnoredWhenGone),
    },
};
// clang-format on

// The unit of positions for scripts. It is the same for all versions of pages.
constexpr GmVec3 kUnit{ -0.01f, 0.01f, -0.01f };

// An empty name passes this check, so the caller has to exclude it.
static bool IsClassName(std::string_view name)
{
    return std::ranges::all_of(name, [](char c) {
        return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '_' || c == '-';
    });
}

CGameDrovalinkControl::CGameDrovalinkControl(CGameDrovalinkPage& page, const TiXmlElement* node,
                                             CGameDrovalinkFrame* parent)
    : m_Page(&page), m_Parent(parent)
{
    static u32 s_NextId = 0;
    // Ids run up to 0x0FFFFFFF and then start at 0 again, so they are unique only among the last
    // 268,435,456 elements.
    m_GeneratedId = CMwId::FromNumber(s_NextId);
    s_NextId = (s_NextId + 1) & 0x0FFFFFFF;
    if (node) {
        ControlId = ReadPageText(*node, "id");
        constexpr size_t kMaxClasses = 1000;
        // Names with other characters are dropped one by one: "a b$ c" gives a and c. Names beyond
        // the first 1000 are ignored.
        for (CFastString& name : Split(ReadPageText(*node, "class"), CFastString(kBlanks), true))
            if (!name.empty() && IsClassName(name) && ControlClasses.size() < kMaxClasses)
                ControlClasses.push_back(std::move(name));
    }
    // Comes last, so that the page gets an element whose id and classes are already set. A derived
    // class is not constructed yet at this point.
    m_ElementIndex = page.AddElement(*this);
}

// In a destructor only the version of this class can run, because derived parts are already gone.
// The qualified name makes that plain.
CGameDrovalinkControl::~CGameDrovalinkControl() { CGameDrovalinkControl::DetachFromPage(); }

void CGameDrovalinkControl::DetachFromPage()
{
    // `m_Page` is cleared before the page is told, so a second call, such as the one from the
    // destructor, does not remove the element twice.
    if (CGameDrovalinkPage* const page = std::exchange(m_Page, nullptr)) page->RemoveElement(*this);
    m_Parent = nullptr;
    m_Action = {};
    m_Link = {};
    m_Traits = nullptr;
}

SScriptTraitsSet* CGameDrovalinkControl::GetScriptTraits()
{
    // Created at the first request, and only while the element belongs to a page. After detaching,
    // the result is null.
    if (!m_Traits && m_Page) m_Traits = std::make_unique<SScriptTraitsSet>();
    return m_Traits.get();
}

bool CGameDrovalinkControl::HasClass(const CFastString& name) const { return std::ranges::count(ControlClasses, name); }
void CGameDrovalinkControl::Show() { SetControlVisible(Control.Get(), true); }
void CGameDrovalinkControl::Hide() { SetControlVisible(Control.Get(), false); }

void CGameDrovalinkControl::Unload()
{
    // An element without a parent, such as one that is already detached, ignores this.
    if (m_Parent) m_Parent->UnloadChild(*this);
}

// Reading an element from the document.

GmVec2 CGameDrovalinkControl::ReadSize(const TiXmlElement& node, GmVec2 size, bool isOldTable) const
{
    // The first of `size`, `sizen` and the pair `width` and `height` that is present decides. With
    // only one number in `size`, the height keeps its default.
    float sides[] = { size.x, size.y };
    if (ReadPageReals(node, "size", sides))
        size = { sides[0], sides[1] };
    else if (sides[0] = sides[1] = 0; ReadPageReals(node, "sizen", sides))
        size = GmVec2{ sides[0], sides[1] } * Page().GetUnitOfPosnAndSizen();
    else {
        ReadPageReal(node, "width", &size.x);
        ReadPageReal(node, "height", &size.y);
    }
    // In version 0 the result is stretched, including a default that came from the caller: 0.5 by
    // 0.5 becomes 0.8 by 0.6.
    return Page().GetVersion() == 0 && !isOldTable ? GmVec2{ size.x * 1.6f, size.y * 1.2f } : size;
}

void CGameDrovalinkControl::LayOutText(CControlText& text, const TiXmlElement& node)
{
    const GmVec2 size = ReadSize(node, {});
    const SPageAlignment alignment = ReadPageAlignment(node);
    // -1 stands for a single line and 0 for no limit. A limit that is already set is kept.
    if (text.MaxLine == -1 && XmlReadAttributeBool(&node, "autonewline", false)) text.MaxLine = 0;
    text.AlignHorizontal = alignment.Horizontal;
    text.AlignVertical = alignment.Vertical;
    text.SetSize(size);
    text.UseTableLayout = false;
}

// Estimates how many lines `text` takes beyond the first. There may be fewer, because letters are mostly narrow.
static u32 CountMoreLines(CControlBase& control, const CFastStringInt& text)
{
    float letters = 20; // how many letters fit into one line; 20 if `control` is no text, but a card
    u32 most = u32(text.size());
    if (const auto* const shown = NodAs<CControlText>(&control)) {
        if (shown->MaxLine == -1) return 0;
        if (shown->MaxLine > 0) most = u32(shown->MaxLine);
        const SControlTextLook look = control.GetStyleOrDefault().GetTextLook(ETextMode::Normal);
        // With a width of 0.5, a height of 0.05 and a ratio of 0.5, 20 letters fit into a line.
        letters = shown->ClipLength > 0 ? shown->ClipLength / (look.Height * look.RatioXY) : 1000;
    }
    // The lower bound of 1 prevents a division by zero when a letter is wider than the line. 50
    // letters with one line break at 20 per line give 2 + 1 = 3 more lines.
    const size_t wrapped = text.size() / size_t(std::clamp(letters, 1.f, 1000.f));
    return std::min(u32(wrapped + size_t(std::ranges::count(text, u'\n'))), most);
}

// Each line of a text after the first counts as one more control of the page, because it takes as long to draw, and as
// much memory. The number of controls is limited.
bool CGameDrovalinkControl::ReserveLines(const CFastStringInt& text)
{
    const u32 count = CountMoreLines(*Control, text);
    // The lines reserved earlier are passed along, so that a new text replaces their share. If the
    // page refuses, the former reservation stays noted, and the caller must not show the text.
    if (!Page().ReserveControls(count, m_ReservedLineCount)) return false;
    m_ReservedLineCount = count;
    return true;
}

CFastString CGameDrovalinkControl::ReadAttributeOrText(const TiXmlElement& node, const char* name,
                                                       const char* keyAttribute) const
{
    // The attribute comes first, even if it is empty. Then comes the text in the dictionary under
    // the key, and last the content of the element itself, also when the key is unknown.
    if (const char* const text = node.Attribute(name)) return text;
    const char* const id = node.Attribute(keyAttribute);
    const CFastString* const text = id ? Page().FindText(id) : nullptr;
    return text ? *text : XmlReadElementText(&node);
}

// What a control does when the user clicks it, or when it gets or loses the focus.

namespace {

// Wraps a bound method, so that a control can run it like any other command.
class CPageCommand : public CMwCmd {
public:
    explicit CPageCommand(const CMwNodCall<>& call) : m_Call(call) {}
    void Run() override { m_Call(); }

private:
    const CMwNodCall<> m_Call;
};

struct SLinkAttribute {
    const char* Name;
    u32 Kind;
    bool IsKey = false; // the attribute does not hold the address, but the key under which the page's dictionary has it
};
// The order is the priority, because `BindLink` takes the first entry that yields an address. An
// element with both `drovalink` and `url` opens the browser.
constexpr SLinkAttribute kLinks[] = {
    { "external", kLinkOutside },
    { "drovalink", kLinkInBrowser },
    { "goto", kLinkInPlaceOfPage },
    { "externalid", kLinkOutside, true },
    { "drovalinkid", kLinkInBrowser, true },
    { "gotoid", kLinkInPlaceOfPage, true },
    { "url", kLinkOutside },
    { "drovazone", kLinkInPlaceOfPage },
    { "urlid", kLinkOutside, true },
};
// Here `url` comes first, so the same two attributes on an old element lead outside. `external`
// and `goto` are unknown to these elements.
constexpr SLinkAttribute kOldLinks[] = {
    { "url", kLinkOutside },         { "drovalink", kLinkInBrowser },         { "drovazone", kLinkInPlaceOfPage },
    { "urlid", kLinkOutside, true }, { "drovalinkid", kLinkInBrowser, true },
};
std::span<const SLinkAttribute> GetLinks(bool isOld)
{
    return isOld ? std::span<const SLinkAttribute>(kOldLinks) : kLinks;
}

} // namespace

// Makes `control` run `call` at the event `index`: an action such as a click, or a change of the focus. In a card, the
// button runs `call` at an action. When the focus changes, the button tells the card, which changes its look and also
// runs `call`.
void SetPageCommand(CControlBase* control, u32 index, const CMwNodCall<>& call)
{
    if (auto* const card = NodAs<CGameControlCard>(control); card && index != kCommandAction)
        return index == kCommandFocusGained ? card->SetFocusGainedCommand(call) : card->SetFocusLostCommand(call);
    if (control) control = control->GetCommandTarget();
    if (!control) return;
    // An event has one command at a time, so the call made last for an event is the one that
    // counts.
    control->ClearCommand(index);
    control->SetCommand(index, new CPageCommand(call));
}

void CGameDrovalinkControl::SetCommand(u32 index, const CMwNodCall<>& call)
{
    Control->SetReadOnly(false);
    Control->IsReadOnly = false; // quads ignore SetReadOnly, so the member is set as well
    SetPageCommand(Control.Get(), index, call);
}

// Judges from the attributes alone, before anything is bound. An action counts only if the page
// has a callback for it, while a link attribute counts by its mere presence.
bool CGameDrovalinkControl::IsActive(const TiXmlElement& node, EElementKind kind) const
{
    const bool hasAction = Page().GetParams().ActionCallback && !ReadPageText(node, "action").empty();
    return hasAction || (kind == kElement && HasScriptEvents(node)) ||
           std::ranges::any_of(GetLinks(kind != kElement), [&](const auto& link) { return node.Attribute(link.Name); });
}

// Without a script handler there is nobody to receive the events, so the attribute alone is not
// enough.
bool CGameDrovalinkControl::TakesEvents(const TiXmlElement& node) const
{
    return HasScriptEvents(node) && Page().GetParams().ScriptHandler;
}

void CGameDrovalinkControl::BindActivation(const TiXmlElement& node, EElementKind kind)
{
    if (kind == kElement && TakesEvents(node)) {
        WantsPointerEvents = true;
        SetCommand(kCommandAction, { *this, &Self::OnEvent<EDrovalinkEvent::MouseClick> });
    }
    // At most one of the two is bound, as the second is tried only if the first finds nothing. Old
    // icons prefer the link, all others the action.
    kind == kOldIcon ? BindLink(node, kind) || BindAction(node) : BindAction(node) || BindLink(node, kind);
}

bool CGameDrovalinkControl::BindAction(const TiXmlElement& node)
{
    const CFastString action = ReadPageText(node, "action");
    if (action.empty() || !Page().GetParams().ActionCallback) return false;
    m_Action = { .Action = action, .Page = m_Page };
    // If the attribute is absent or no number, the key keeps its default.
    node.QueryIntAttribute("actionkey", &m_Action->ActionKey);
    SetCommand(kCommandAction, { *this, &CGameDrovalinkControl::OnActionClick });
    return true;
}

bool CGameDrovalinkControl::BindLink(const TiXmlElement& node, EElementKind kind)
{
    for (const auto& [name, linkKind, isKey] : GetLinks(kind != kElement)) {
        const CFastString value = ReadPageText(node, name);
        const CFastString* const text = isKey ? Page().FindText(value) : &value;
        // A key that the dictionary lacks, or an empty address, does not end the search: the next
        // attribute gets its turn.
        if (!text || text->empty()) continue;
        m_Link = { .Url = FromUtf8(*text),
                   .Kind = linkKind,
                   .Owner = Control.Get(),
                   .PageContext = Page().GetParams().HttpContext };
        // Relative addresses count from the folder of the page, so they are resolved now, while
        // the page is at hand.
        ResolveRelativeUrlWide(Page().GetFolder(), &m_Link->Url);
        SetCommand(kCommandAction, { *this, &CGameDrovalinkControl::OnLinkClick });
        // For an element with script events, the focus commands are left alone, so the hover hook
        // is not called for its link.
        if (kind != kElement || !TakesEvents(node)) {
            SetCommand(kCommandFocusGained, { *this, &CGameDrovalinkControl::OnLinkEnter });
            SetCommand(kCommandFocusLost, { *this, &CGameDrovalinkControl::OnLinkLeave });
        }
        return true;
    }
    return false;
}

// For an entry, the action is the submission of its text and not a click.
void CGameDrovalinkControl::BindSubmitEvent(const TiXmlElement& node)
{
    if (HasScriptEvents(node))
        SetPageCommand(Control.Get(), kCommandAction, { *this, &Self::OnEvent<EDrovalinkEvent::EntrySubmit> });
}

template <EDrovalinkEvent Type> void CGameDrovalinkControl::OnEvent()
{
    // The control can still run its command after the element was detached.
    if (!m_Page) return;
    m_Page->AddMouseOverEvents(); // the script gets the MouseOver of an element before its MouseClick
    m_Page->AddEvent(Type, this);
}

void CGameDrovalinkControl::OnActionClick()
{
    if (!m_Action) return;
    // The callback may close the browser, as the action quit does. That releases the page and
    // clears `m_Action`, so the action is copied and the page is held until the callback returns.
    // `m_Page` is set here, because detaching clears both together.
    const SDrovalinkAction action = *m_Action;
    const CMwNodRef<CGameDrovalinkPage> held = m_Page;
    held->GetParams().ActionCallback(action);
}

void CGameDrovalinkControl::OnLinkClick()
{
    // The hook gets a copy, because opening the link may replace the page and clear `m_Link`
    // during the call.
    if (m_Link && CControlUrlLinks::s_UrlLinkOpenHook) CControlUrlLinks::s_UrlLinkOpenHook(SUrlLinkInfo(*m_Link));
}

void CGameDrovalinkControl::OnLinkEnter()
{
    if (m_Link && CControlUrlLinks::s_UrlLinkHoverHook) CControlUrlLinks::s_UrlLinkHoverHook(SUrlLinkInfo(*m_Link));
}

void CGameDrovalinkControl::OnLinkLeave()
{
    // An empty link tells the hook that none is hovered. `m_Link` is not checked, so the hint also
    // goes away if the element was detached in the meantime.
    if (CControlUrlLinks::s_UrlLinkHoverHook) CControlUrlLinks::s_UrlLinkHoverHook({});
}

// Placement, visibility and alignment.

CControlFrame* CGameDrovalinkControl::GetParentControl(u32* index) const
{
    CControlFrame* const frame = m_Parent ? &m_Parent->GetFrame() : nullptr;
    if (!frame || !Control) return nullptr;
    const auto& childs = frame->GetChilds();
    // The index is only a cached guess, since siblings can come and go. It is checked against the
    // control at each use, and the search runs only if it no longer fits.
    if (m_IndexInFrame >= childs.size() || childs[m_IndexInFrame].Get() != Control.Get())
        m_IndexInFrame = frame->FindIndex(Control.Get());
    *index = m_IndexInFrame;
    // The control may lie elsewhere than directly in the frame of the parent, and then it has no
    // place that could be read or set.
    return m_IndexInFrame < childs.size() ? frame : nullptr;
}

// Converts `place` to the unit of scripts. Removes rounding errors, because scripts compare a position with the exact
// number that they have set.
static float ToScript(float place, float unit)
{
    // For a stored 12.300001, the nearest thousandth is 12.3. It is taken because it lies within
    // two steps between neighbouring floats, about 0.000002 here. A real 12.3004 is too far from
    // 12.3 and stays.
    const float value = place / unit, rounded = float(std::round(double(value) * 1000) / 1000);
    const float size = std::fabs(value), step = std::nextafter(size, INFINITY) - size;
    return std::fabs(value - rounded) <= 2 * step ? rounded + 0.f : value; // `+ 0.f` turns -0 into 0
}

static GmVec3 ToScript(const GmVec3& place)
{
    return { ToScript(place.x, kUnit.x), ToScript(place.y, kUnit.y), ToScript(place.z, kUnit.z) };
}

GmVec3 CGameDrovalinkControl::GetRelativePosition() const
{
    u32 index;
    const CControlFrame* const frame = GetParentControl(&index);
    // Scripts get -1 in each part if there is no place. That can also be a real position, so it is
    // no reliable sign of an error.
    if (!frame) return { -1, -1, -1 };
    return ToScript(frame->GetChildPlace(index).Transl);
}

float CGameDrovalinkControl::GetRelativeScale() const
{
    u32 index;
    const CControlFrame* const frame = GetParentControl(&index);
    // Scales are set equally for all axes, so one cell of the matrix is enough.
    return frame ? frame->GetChildPlace(index).RotL1C1 : -1;
}

// Changes only the parts that are given. A value out of range, or NaN, is ignored by itself and
// does not stop the others: X = 50 with an unusable Y moves the control to x = -0.5 and keeps its
// y.
void CGameDrovalinkControl::SetPlacement(const SPlacement& placement)
{
    u32 index;
    CControlFrame* const frame = GetParentControl(&index);
    if (!frame) return;
    const GmIso4 former = frame->GetChildPlace(index);
    GmIso4 place = former;
    const auto take = [](const std::optional<float>& value, float unit, float* to) {
        if (value && IsInPageRange(*value)) *to = unit * *value;
    };
    take(placement.X, kUnit.x, &place.Transl.x);
    take(placement.Y, kUnit.y, &place.Transl.y);
    take(placement.Z, kUnit.z, &place.Transl.z);
    // `SetDiagTrans` rewrites the whole matrix, so it gets a copy of the position that may just
    // have changed above.
    if (placement.Scale && IsInPageRange(*placement.Scale) && *placement.Scale != place.RotL1C1)
        place.SetDiagTrans({ *placement.Scale, *placement.Scale, *placement.Scale }, GmVec3(place.Transl));
    // A script may set the same place in each frame, and the frame is then left untouched.
    if (place != former) frame->SetChildPlace(index, place);
}

// Measures from the main frame of the page, across all frames in between. Fails if the element is
// detached or has no control.
bool CGameDrovalinkControl::GetPageLocation(GmIso4* location) const
{
    const CGameDrovalinkFrame* const root = m_Page ? m_Page->GetMainFrame() : nullptr;
    return root && Control && root->GetFrame().GetDescendantRelativeLocation(location, *Control);
}

GmVec3 CGameDrovalinkControl::GetAbsolutePosition() const
{
    GmIso4 location;
    if (!GetPageLocation(&location)) return { -1, -1, -1 };
    return ToScript(location.Transl);
}

float CGameDrovalinkControl::GetAbsoluteScale() const
{
    GmIso4 location;
    return GetPageLocation(&location) ? location.RotL1C1 : -1;
}

bool CGameDrovalinkControl::IsVisible() const { return Control && Control->GetIsVisible(); }
void CGameDrovalinkControl::SetVisible(const bool& isVisible) { SetControlVisible(Control.Get(), isVisible); }
EAlignHorizontal CGameDrovalinkControl::GetHorizontalAlign() const
{
    return Control ? Control->AlignHorizontal : EAlignHorizontal::Left;
}
EAlignVertical CGameDrovalinkControl::GetVerticalAlign() const
{
    return Control ? Control->AlignVertical : EAlignVertical::Top;
}

void CGameDrovalinkControl::SetHorizontalAlign(const EAlignHorizontal& align)
{
    // `std::exchange` stores the new value and returns the old one, so the layout is redone only
    // after a real change.
    if (Control && std::exchange(Control->AlignHorizontal, align) != align) Control->Relayout();
}

void CGameDrovalinkControl::SetVerticalAlign(const EAlignVertical& align)
{
    if (Control && std::exchange(Control->AlignVertical, align) != align) Control->Relayout();
}
