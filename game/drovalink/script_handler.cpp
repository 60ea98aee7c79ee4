/*
 * Gives the script of a page its view of that page, the time, the mouse and keys, and the events
 * since its last run. BeginRun fills the members that the class table lists for scripts, and
 * EndRun takes the page and the events away again, so that the same handler can serve another page
 * next. The XML documents, the web requests and OpenLink are reached through Page, so they are
 * there for a script between BeginRun and EndRun.
 */
#include "game/drovalink/script_handler.h"

#include "control/entry.h"
#include "core/commands/clock.h"
#include "core/members/member_path.h"
#include "core/text/format.h"
#include "core/text/time_text.h"
#include "game/drovalink/elements/control.h"
#include "game/drovalink/links.h"
#include "game/drovalink/page.h"
#include "game/script_text.h"
#include "input/desc.h"
#include "input/device.h"
#include "input/port.h"
#include "net/http/script.h"
#include "system/packed_date_time.h"
#include "xml/script.h"

// clang-format off
MW_CLASS_TABLE(CGameDrovalinkScriptEvent) = {
    .ClassId = 0x0315F000,
    .Factory = []() -> CMwNod* { return new CGameDrovalinkScriptEvent(EDrovalinkEvent::KeyPress, nullptr, 0); },
    .MemberTags = kForScripts,
    .Members = {
        FIELD(Type, .Access = kRead),
        VALUE(CFastStringInt, CharPressed, .Access = kRead, GET(GetCharPressed)),
        VALUE(CFastString, ControlId, .Access = kRead, GET(GetControlId)),
    },
};

MW_CLASS_TABLE(CGameDrovalinkScriptHandler) = {
    .ClassId = 0x030F0000,
    .MemberTags = kForScripts,
    .Members = {
        NODE(Page, CGameDrovalinkPage, .Access = kRead),
        FIELD(PageIsVisible, .Access = kRead),
        VALUE(u32, Now, .Access = kRead, GET(GetNow)),
        VALUE(u32, CurrentTime, .Access = kRead, GET(GetNow)),
        VALUE(CFastString, CurrentTimeText, .Access = kRead, GET(GetCurrentTimeText)),
        VALUE(CFastString, CurrentLocalDateText, .Access = kRead, GET(GetCurrentLocalDateText)),
        NODE(PendingEvents, CGameDrovalinkScriptEvent, .Access = kRead),
        FIELD(MouseX, .Access = kRead),
        FIELD(MouseY, .Access = kRead),
        FIELD(MouseLeftButton, .Access = kRead),
        FIELD(MouseRightButton, .Access = kRead),
        FIELD(MouseMiddleButton, .Access = kRead),
        FIELD(KeyUp, .Access = kRead),
        FIELD(KeyDown, .Access = kRead),
        FIELD(KeyLeft, .Access = kRead),
        FIELD(KeyRight, .Access = kRead),
        FIELD(KeyReturn, .Access = kRead),
        FIELD(KeySpace, .Access = kRead),
        FIELD(KeyDelete, .Access = kRead),
        METHOD(OpenLink, "Url", "LinkType"),
        VALUE(CXmlScriptManager*, Xml, .Access = kRead, GET(GetXml)),
        VALUE(CNetScriptHttpManager*, Http, .Access = kRead, GET(GetHttp)),
    },
};

// Maps class names of the engine to the names that scripts write, so `CYvLabel` in a script means
// CGameDrovalinkLabel. Scripts of pages contain the right-hand names, so changing one breaks the
// scripts that use it.
constexpr SScriptClassAlias kScriptNames[] = {
    { "CMwNod", "CNod" },
    { "CGameScriptHandlerDrovaSphere", "CYvDrovaSphere" },
    { "CGameScriptHandlerBrowser", "CYvBrowser" },
    { "CGameDrovalinkScriptHandler", "CYvScript" },
    { "CGameDrovalinkScriptEvent", "CYvEvent" },
    { "CGameDrovalinkPage", "CYvPage" },
    { "CGameDrovalinkControl", "CYvControl" },
    { "CGameDrovalinkEntry", "CYvEntry" },
    { "CGameDrovalinkFileEntry", "CYvFileEntry" },
    { "CGameDrovalinkFrame", "CYvFrame" },
    { "CGameDrovalinkLabel", "CYvLabel" },
    { "CGameDrovalinkMediaPlayer", "CYvMediaPlayer" },
    { "CGameDrovalinkQuad", "CYvQuad" },
    { "CGameScriptHandlerPlaygroundInterface", "CYvScriptIngame" },
    { "CNetScriptHttpManager", "CHttpManager" },
    { "CNetScriptHttpRequest", "CHttpRequest" },
    { "CXmlScriptDocument", "CXmlDocument" },
    { "CXmlScriptManager", "CXmlManager" },
    { "CXmlScriptNode", "CXmlNode" },
    { "CGameDrovaTitle", "CTitle" },
    { "CGameScriptBuddiesManager", "CBuddiesManager" },
    { "CGameScriptBuddiesEvent", "CBuddiesEvent" },
    { "CGameScriptBuddy", "CBuddy" },
    { "CGamePlaygroundUIConfig", "CUIConfig" },
    { "CGamePlaygroundUILayer", "CUILayer" },
};
// clang-format on

CGameDrovalinkScriptEvent::CGameDrovalinkScriptEvent(EDrovalinkEvent type, CGameDrovalinkControl* element, u32 key)
    : Type(type), m_Element(element), m_Key(key)
{
}

CFastStringInt CGameDrovalinkScriptEvent::GetCharPressed() const
{
    // The whole key value is written as a signed decimal number: 65536 gives "65536", and
    // 0xFFFFFFFF gives "-1". Events of the other types give an empty text.
    return Type == EDrovalinkEvent::KeyPress ? WidenLatin1(std::to_string(s32(m_Key))) : CFastStringInt();
}

// An event without an element gives an empty text, so scripts need no check before they read the
// id.
CFastString CGameDrovalinkScriptEvent::GetControlId() const { return m_Element ? m_Element->ControlId : CFastString(); }

SScriptCompilationParams CGameDrovalinkScriptHandler::GetCompileSettings() const
{
    // The class comes from the object itself, so the scripts of a derived handler also see the
    // members that its own class adds, such as CurMap.
    return { .ContextClassId = GetClassId(),
             .ClassAliases = kScriptNames,
             .DebuggerVisible = true,
             .OpensDebuggerOnRunError = false,
             .KeepSource = true,
             .EngineLibraries = { "MathLib", "TextLib" },
             .FindText = FindScriptText };
}

// Must come before the script runs, and EndRun after it. The new events replace those of an
// earlier run; they are not added to them.
void CGameDrovalinkScriptHandler::BeginRun(CGameDrovalinkPage& page, bool isVisible, FEvents events)
{
    Page = &page;
    PageIsVisible = isVisible;
    PendingEvents = std::move(events);
    page.GetHttp().Update();
    ReadInput(page.GetParams().InputPort.Get());
}

void CGameDrovalinkScriptHandler::EndRun()
{
    // The mouse position and the key states stay as they are, because ReadInput deals with them at
    // the next BeginRun. Clearing the events drops the handler's references to them, and so to
    // their elements.
    Page = nullptr;
    PageIsVisible = false;
    PendingEvents.clear();
}

void CGameDrovalinkScriptHandler::ReadInput(const CInputPort* port)
{
    const std::pair<bool CGameDrovalinkScriptHandler::*, const SInputDesc*> keys[] = {
        { &CGameDrovalinkScriptHandler::MouseLeftButton, Input("_MouseButLeft") },
        { &CGameDrovalinkScriptHandler::MouseRightButton, Input("_MouseButRight") },
        { &CGameDrovalinkScriptHandler::MouseMiddleButton, Input("_MouseButMiddle") },
        { &CGameDrovalinkScriptHandler::KeyUp, Input("_Up") },
        { &CGameDrovalinkScriptHandler::KeyDown, Input("_Down") },
        { &CGameDrovalinkScriptHandler::KeyLeft, Input("_Left") },
        { &CGameDrovalinkScriptHandler::KeyRight, Input("_Right") },
        { &CGameDrovalinkScriptHandler::KeyReturn, Input("_Return") },
        { &CGameDrovalinkScriptHandler::KeySpace, Input("_Space") },
        { &CGameDrovalinkScriptHandler::KeyDelete, Input("_Delete") },
    };
    // Writes each state on each run, so a key that was let go, or a port that is gone, gives false
    // and not the state of the run before.
    for (const auto& [key, input] : keys) this->*key = port && port->GetInputState(input).Value != 0;
    if (CControlEntry::s_EditedCount != 0) KeySpace = KeyDelete = false; // they belong to the text, maybe a password
    const CInputDeviceMouse* const mouse = port ? port->Mouse : nullptr;
    // Without a mouse, or with the pointer outside the window, the last position stays.
    if (!mouse || !mouse->IsInsideWindow) return;
    // Scales the position to the units of scripts and turns the x axis round: (0.5, 0.5) becomes
    // (-80, 45).
    MouseX = mouse->PosInViewport.x * -160;
    MouseY = mouse->PosInViewport.y * 90;
}

// What the scripts of pages read and call.

CGameDrovalinkPage* CGameDrovalinkScriptHandler::GetPage() const { return Page.Get(); }

u32 CGameDrovalinkScriptHandler::GetNow() const { return MwGetTime(EMwClock::Computer); }
CFastString CGameDrovalinkScriptHandler::GetCurrentTimeText() const { return FormatTimeWithHundredths(s32(GetNow())); }

CFastString CGameDrovalinkScriptHandler::GetCurrentLocalDateText() const
{
    SPackedDateTime now;
    SetPackedTimeLocalNow(now);
    // Zeros fill up each part, so the text has 19 characters and such texts sort in the order of
    // time. Hour 7 is written as 07.
    return Format("%04d/%02d/%02d %02d:%02d:%02d", now.Year, now.Month, now.Day, now.Hour, now.Minute, now.Second);
}

CXmlScriptManager* CGameDrovalinkScriptHandler::GetXml() const { return Page ? &Page->GetXml() : nullptr; }
CNetScriptHttpManager* CGameDrovalinkScriptHandler::GetHttp() const { return Page ? &Page->GetHttp() : nullptr; }

EMwParamResult CGameDrovalinkScriptHandler::OpenLink(const CFastString& url, ELink linkType)
{
    // The first three link types take `url` as an address, the next three as a key of the page's dictionary.
    constexpr u32 kKinds = 3;
    if (u32(linkType) >= 2 * kKinds) {
        MwMethodErrorText = "Invalid link type";
        return kParamFailed;
    }
    if (!Page) return kParamDone;
    // GotoFromId is 5: it is not below 3, so `url` is looked up, and 5 % 3 = 2 is the kind of
    // Goto. A key that the dictionary lacks gives an empty address, which still goes to the page.
    const CFastString* const text = u32(linkType) < kKinds ? &url : Page->FindText(url);
    Page->OpenScriptLink({ .Url = text ? FromUtf8(*text) : CFastStringInt(),
                           .Kind = u32(linkType) % kKinds,
                           .PageContext = Page->GetParams().HttpContext });
    return kParamDone;
}
