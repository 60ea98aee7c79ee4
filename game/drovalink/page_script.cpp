#include "control/container.h"
#include "control/entry.h"
#include "control/on_screen.h"
#include "control/text/url_links.h"
#include "core/commands/cmd_buffer_core.h"
#include "core/engine.h"
#include "core/log.h"
#include "core/text/xml_tree.h"
#include "game/drovalink/elements/control.h"
#include "game/drovalink/elements/frame.h"
#include "game/drovalink/links.h"
#include "game/drovalink/page.h"
#include "game/drovalink/script_handler.h"
#include "game/menus/menu.h"
#include "game/menus/menu_input.h"
#include "input/device.h"
#include "input/port.h"
#include "net/socket/address.h"
#include "scene/engine.h"
#include "scene/pocs/picker_manager.h"
#include "script/engine.h"
#include "system/engine.h"
#include "system/file_operations.h"
#include "system/packs/pack_manager.h"

void CGameDrovalinkPage::AppendScriptElement(const TiXmlElement& element)
{
    if (m_Params.ScriptHandler) AppendScriptText(XmlReadElementText(&element));
}

void CGameDrovalinkPage::AppendScriptText(std::string_view text)
{
    ScriptText += text;
    ScriptText += '\n';
    m_IsScriptChanged = true;
}

void CGameDrovalinkPage::ReadIncludableLibrary(const TiXmlElement& element)
{
    if (const char* const name = element.Attribute("name")) m_Libraries[FromUtf8(name)] = XmlReadElementText(&element);
}

// Finds a tag, but not in comments or CDATA sections.
static size_t FindTag(std::string_view page, std::string_view tag, size_t place)
{
    for (; (place = page.find('<', place)) != page.npos; ++place) {
        const std::string_view rest = page.substr(place);
        if (rest.starts_with(tag)) return place;
        const char* const end = rest.starts_with("<!--") ? "-->" : rest.starts_with("<![CDATA[") ? "]]>" : "<";
        if ((place = page.find(end, place)) == page.npos) return place;
    }
    return place;
}

static CFastString MakeLibraries(const CFastString& script)
{
    const SScriptCompilationParams settings = CGameDrovalinkScriptHandler().GetCompileSettings();
    CFastString libraries;
    std::set<CFastStringInt> known;
    for (const SScriptDependency& each : ListScriptDependencies(script, nullptr, settings)) {
        SScriptSource source;
        if (!each.File || !known.insert(each.FileName).second || !settings.FindText(each.FileName, &source)) continue;
        Replace(source.Text, "]]>", "]]]]><![CDATA[>", 0, u32(-1));
        libraries += "<library name=\"";
        XmlAppendEncoded(libraries, ToUtf8(each.FileName));
        libraries += "\"><![CDATA[" + source.Text + "]]></library>";
    }
    return libraries;
}

CFastString DrovalinkAddLibraries(const CFastString& page, size_t longest)
{
    constexpr std::string_view kEnd = "</script>";
    if (page.find("#Include") == page.npos && page.find("#Extends") == page.npos) return page;
    CFastString whole;
    size_t done = 0;
    for (size_t at; (at = FindTag(page, "<script", done)) != page.npos;) {
        const size_t end = FindTag(page, kEnd, at);
        if (end == page.npos) break;
        const CFastString script = page.substr(at, end + kEnd.size() - at);
        CXmlTree element;
        whole.append(page, done, at - done);
        if (element.LoadFromMemory(script)) whole += MakeLibraries(XmlReadElementText(element.RootElement()));
        whole += script;
        done = end + kEnd.size();
    }
    whole.append(page, done);
    if (whole.size() <= longest) return whole;
    if (page.size() <= longest)
        Log("A page is sent without the libraries that its script includes, because they are too long.");
    return page;
}

static bool IsOfUser(const SScriptSource& source)
{
    return source.File && CSystemEngine::s_Instance->IsOwnFileOfUser(*source.File);
}

// Returns whether somebody else has made the page. A web site that installs a file leaves a locator beside it.
bool CGameDrovalinkPage::IsOfStranger() const
{
    const CSystemPackManager* const packs = CSystemPackManager::s_Instance;
    const CSystemFid* const file = packs ? packs->FileUrlToFid(m_Params.Url) : nullptr;
    if (file && FileExists(file->GetFullFileName() + u".loc")) return true;
    const CFastString host = GetWebHostName();
    return m_Params.IsFromRemoteServer || m_Params.IsRedirectedToOtherHost || (!host.empty() && !IsThisMachine(host));
}

// If the new script has errors, the former one goes on.
void CGameDrovalinkPage::CompileScript()
{
    CScriptEngine* const engine = CScriptEngine::Get();
    if (!engine) return;
    m_IsScriptChanged = false;
    CScript* script = nullptr;
    if (!ScriptText.empty()) {
        SScriptCompilationLog log;
        SScriptCompilationParams settings = m_Params.ScriptHandler->GetCompileSettings();
        settings.FindText = [isOfStranger = IsOfStranger(), texts = m_Libraries,
                             find = settings.FindText](const auto& name, SScriptSource* source) {
            const auto known = texts.find(name);
            if (known == texts.end()) return find(name, source) && !(isOfStranger && IsOfUser(*source));
            source->Text = known->second;
            return true;
        };
        script = engine->CompileScript(ScriptText, std::move(settings), &log);
        if (!script) return;
    }
    ReleaseScript();
    m_Script = script;
}

void CGameDrovalinkPage::ReleaseScript()
{
    CScriptEngine* const engine = CScriptEngine::Get();
    if (engine && m_Script) engine->DestroyScript(m_Script);
    m_Script = nullptr;
    m_ScriptContext = nullptr;
}

void CGameDrovalinkPage::ScriptStep(bool isVisible)
{
    if (m_IsScriptChanged) CompileScript();
    CScriptEngine* const engine = CScriptEngine::Get();
    if (!engine || !m_Script) return;
    const CMwNodRef<CGameDrovalinkScriptHandler> handler = m_Params.ScriptHandler;
    if (!m_ScriptContext) {
        m_ScriptContext = engine->CreateContext(*m_Script, handler.Get());
        const CFastString host = GetWebHostName();
        m_ScriptContext->Name = FromUtf8("Drovalink" + (host.empty() ? host : ':' + host));
    }
    handler->BeginRun(*this, isVisible, std::exchange(m_Events, {}));
    handler->BeforeScriptRun();
    m_ElementChecksLeft = kMaxElementChecks;
    m_HasUserAction &= isVisible;
    if (m_ScriptContext->GetState() != EScriptExecState::Ended)
        engine->ExecuteContext(*m_ScriptContext, handler->GetNow());
    handler->AfterScriptRun();
    handler->EndRun();
}

// Returns true for keys that the player presses for the game or the menus, and not for this page. Such a key does not
// count as an action of the player, although the script of the page gets it.
bool CGameDrovalinkPage::IsKeyForOthers(u32 key) const
{
    const u32 context = m_Params.HttpContext;
    if (m_Params.PlaygroundInterface || context == kPageOfNews || context == kPageOfBulletin) return true;
    if (context != kPageInGame) return false;
    // the plug-ins of an editor have the keys that the editor does not use
    const CInputPort* const port = m_Params.InputPort.Get();
    if (!port || !port->CurrentActionMap) return false;
    const auto [keyboard, index] = port->FindDeviceByKind(EInputDeviceKind::Keyboard, 0);
    const u32 object = keyboard ? keyboard->FindObject(EInputObjectKind::Key, key >> 16) : CInputDevice::kNone;
    return object != CInputDevice::kNone && port->CurrentActionMap->FindInput(index, object);
}

// Returns whether keys may be meant for an entry. An entry of the menus can have the focus before it is edited, and the
// player may type all the same. This does not count on pages in the browser, because they cover the menus, nor for the
// entries of this page.
bool CGameDrovalinkPage::IsPlayerTyping() const
{
    const bool isInMenus = m_Params.HttpContext != kPageInBrowser && m_Params.Host;
    const CGameMenu* const menu = isInMenus ? m_Params.Host->GetMenus().Top : nullptr;
    CControlBase* const focused = menu ? menu->GetCurrentFocusedControl() : nullptr;
    return CControlEntry::s_EditedCount != 0 || MainFrame->GetFrame().GetRoot().HasCapturedFocus() ||
           (NodAs<CControlEntry>(focused) && focused != MainFrame->GetFrame().GetDeepestFocused());
}

// Returns whether the player types into an entry of this page, and nowhere else.
bool CGameDrovalinkPage::IsPlayerTypingHere() const
{
    const auto* const entry = MainFrame ? NodAs<CControlEntry>(MainFrame->GetFrame().GetDeepestFocused()) : nullptr;
    return entry && entry->GetEdition() && CControlEntry::s_EditedCount == 1;
}

// Returns whether the keys have gone to nothing new since the player last used the page: neither to an entry elsewhere,
// nor to a page of the menus, a dialog, a race or an editor.
bool CGameDrovalinkPage::IsUserActionLatest() const
{
    return m_ScreensAtUserAction == SGameMenuInputWatcher::s_ScreensShownSoFar &&
           (m_EditionsAtUserAction == CControlEntry::s_EditionsSoFar || IsPlayerTypingHere());
}

void CGameDrovalinkPage::AddEvent(EDrovalinkEvent type, CGameDrovalinkControl* element, u32 key)
{
    constexpr size_t kMax = 10'000;
    if (!m_Params.ScriptHandler) return;
    const bool isPointer = type == EDrovalinkEvent::MouseOver || type == EDrovalinkEvent::MouseOut;
    const bool isForOthers = type == EDrovalinkEvent::KeyPress && IsKeyForOthers(key);
    if (!isPointer && !isForOthers) {
        m_HasUserAction = true;
        m_ScreensAtUserAction = SGameMenuInputWatcher::s_ScreensShownSoFar;
        m_EditionsAtUserAction = CControlEntry::s_EditionsSoFar;
    }
    if (m_Events.size() >= kMax) return LogLimitExceeded("script events");
    m_Events.emplace_back(new CGameDrovalinkScriptEvent(type, element, key));
}

// Returns the innermost element with `WantsPointerEvents` to which the control `reached` belongs, or null.
CGameDrovalinkControl* CGameDrovalinkPage::FindListener(const CSceneMobil* reached) const
{
    const auto* control = NodAs<CControlBase>(reached);
    if (!MainFrame || !control) return nullptr;
    const CControlBase* const frame = &MainFrame->GetFrame();
    const CControlBase* above = control;
    while (above && above != frame) above = above->GetParent();
    if (!above) return nullptr; // `reached` is not on this page
    for (; control != frame; control = control->GetParent()) {
        const auto found = std::ranges::find_if(Elements, [control](const CGameDrovalinkControl* element) {
            return element && element->WantsPointerEvents && element->Control.Get() == control;
        });
        if (found != Elements.end()) return *found;
    }
    return nullptr;
}

// Tells the script when the pointer or the focus has reached another element. An element can also move below the
// pointer, or away from it. This does not count if the player has gone on to another element by the keys.
void CGameDrovalinkPage::AddMouseOverEvents()
{
    const CScenePickerManager* const picker = CSceneEngine::FindPickerManager();
    CGameDrovalinkControl* const pointed = FindListener(picker ? picker->GetHoveredMobil() : nullptr);
    CGameDrovalinkControl* const focused =
        MainFrame ? FindListener(MainFrame->GetFrame().GetDeepestFocused()) : nullptr;
    const CGameDrovalinkControl *const lastPointed = m_LastPointed.Get(), *const lastFocused = m_LastFocused.Get();
    CGameDrovalinkControl* const former = m_PointedOrFocused.Get();
    CGameDrovalinkControl* pointedOrFocused = former;
    if (pointed != lastPointed && (!pointedOrFocused || pointedOrFocused == lastPointed)) pointedOrFocused = pointed;
    if (focused != lastFocused && (focused || pointedOrFocused == lastFocused))
        pointedOrFocused = focused ? focused : pointed;
    m_LastPointed = pointed;
    m_LastFocused = focused;
    if (pointedOrFocused == former) return;
    if (former && former->GetPage()) AddEvent(EDrovalinkEvent::MouseOut, former);
    m_PointedOrFocused = pointedOrFocused;
    if (pointedOrFocused) AddEvent(EDrovalinkEvent::MouseOver, pointedOrFocused);
}

// Takes the focus from a control that lies off the screen, so that nobody presses it. An entry that is typed into keeps
// the focus there, because a script may use it to read what is typed.
void CGameDrovalinkPage::UnfocusIfOffScreen()
{
    CControlBase* const focused = MainFrame ? MainFrame->GetFrame().GetDeepestFocused() : nullptr;
    if (focused && !focused->HasCapturedFocus() && !CanBeOnScreen(*focused)) UnfocusGone(*focused);
}

// An action of the player counts until the keys go to something new. Otherwise, a page could keep a click until a
// dialog asks for a password, and then cover the dialog with the browser.
bool CGameDrovalinkPage::TakeUserAction()
{
    const bool isTrusted = m_Params.ScriptHandler && m_Params.ScriptHandler->IsTrusted();
    return isTrusted || (std::exchange(m_HasUserAction, false) && IsUserActionLatest());
}

// Returns whether a script may give the focus to an entry of its page. This needs TakeUserAction. Pages in the browser,
// and those of the player, need no click unless the player types into an entry of their layer, such as the address
// line.
bool CGameDrovalinkPage::TakeRightToFocusEntry()
{
    if (m_Params.HttpContext == kPageInBrowser || m_Params.HttpContext == kPageOfPlayer)
        return IsUserActionLatest() || (MainFrame && !MainFrame->GetFrame().GetRoot().HasCapturedFocus());
    // After a click on a page beside a dialog, the player may go on typing a password into the dialog.
    return TakeUserAction() && MainFrame && (IsPlayerTypingHere() || !IsPlayerTyping());
}

// A link to another page in the place of this one needs no action of the player. All other links need TakeUserAction.
bool CGameDrovalinkPage::OpenScriptLink(SUrlLinkInfo link)
{
    const auto [isAllowed, needsUserAction] = GetPageLinkRights(ToUtf8(link.Url), link.Kind);
    const bool staysInPlace = link.Kind == kLinkInPlaceOfPage || m_Params.HttpContext == kPageInBrowser;
    if (!isAllowed) return false;
    if (!TakeUserAction()) link.OpenerWebHost = GetWebHostName();
    if (link.OpenerWebHost && (needsUserAction || !staysInPlace)) return false;
    if (CControlUrlLinks::s_UrlLinkOpenHook) CControlUrlLinks::s_UrlLinkOpenHook(link);
    return true;
}

bool CGameDrovalinkPage::SendCustomEvent(SCustomEvent event)
{
    constexpr size_t kMax = 1000, kMaxText = 10'000'000;
    size_t size = m_CustomTextSize + event.Type.size();
    for (const CFastStringInt& text : event.Data) size += text.size();
    if (m_CustomEvents.size() >= kMax || size > kMaxText) return LogLimitExceeded("custom events"), false;
    m_CustomTextSize = size;
    m_CustomEvents.push_back(std::move(event));
    return true;
}

std::vector<CGameDrovalinkPage::SCustomEvent> CGameDrovalinkPage::TakeCustomEvents()
{
    m_CustomTextSize = 0;
    return std::exchange(m_CustomEvents, {});
}
