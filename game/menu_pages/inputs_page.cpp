/*
 * Lists the actions of a set of bindings with the inputs bound to them, and lets the player bind
 * another input or restore the defaults. m_Filter picks the set and the actions; InputsList_Update
 * builds the rows and m_Actions from it in one pass, so that the index of a row also finds its
 * action. Choosing a row sets m_Chosen and, without a callback, ends the menus with BindKey.
 * InputsList_WaitForKey then looks for a fitting input once per frame, asks before it takes one
 * from another action, and leaves the change to Bind, which updates the rows.
 */
#include "game/menu_pages/inputs_page.h"

#include "core/text/format.h"
#include "core/text/i18n.h"
#include "game/application/ctn_app.h"
#include "game/application/profiles/input_bindings.h"
#include "game/menus/dialog_answers.h"
#include "game/menus/menu_controls.h"
#include "game/menus/menu_frame.h"
#include "game/profile/profile.h"
#include "input/bindings_config.h"
#include "input/device.h"
#include "input/keys.h"
#include "input/port.h"
#include "plug/font/text_state.h"

#include <algorithm>
#include <cmath>

// clang-format off
MW_PART_TABLE(CInputsPage, MenusPart<CInputsPage>) = { 0x0D0, {
    NODE(InputsList_Actions, CControlListItem),
    ACTION(MenuConfigureInputs),
    ACTION(MenuConfigureInputs_OnBack),
    MENUS_ACTION(MenuConfigureInputs_SetDefaults, InputsList_ResetToDefaults),
    MENUS_ACTION(MenuConfigureInputs_OnPlayerInputs, ShowPlayInputs<true>),
    MENUS_ACTION(MenuConfigureInputs_OnStandardInputs, ShowPlayInputs<false>),
    MENUS_ACTION(MenuConfigureInputs_OnSplitScreenInputs, ShowSplitScreenInputs),
    MENUS_ACTION(DialogInputSettingsBindings_OnResetToDefaults, InputsList_ResetToDefaults),
    MENUS_ACTION(DialogInputSettingsBindings_OnPlayerInputs, ShowPlayInputs<true>),
    MENUS_ACTION(DialogInputSettingsBindings_OnStandardInputs, ShowPlayInputs<false>),
    ACTION(InputsList_ResetToDefaults_OnYes),
} };
// clang-format on

static constexpr const char* kSplitScreenSet = "QorMultiLocal_deprecated";

static CFastStringInt TranslateInput(std::u16string_view text)
{
    return CFastStringInt(CClassicI18n::s_Instance.Translate(text));
}

static CMwNodRef<CInputBindingsConfig> GetBindingsSet(const CFastString& name)
{
    CGamePlayerProfile* const profile = CurrentGame().Profile.Get();
    return profile ? profile->GetInputBindings(name, false) : CMwNodRef<CInputBindingsConfig>();
}
CFastString CInputsPage::GetPlaySet() const { return Menus.App ? Menus.App->GetPlayBindingSet() : ""; }
CMwNodRef<CInputBindingsConfig> CInputsPage::GetListedBindings() const
{
    return GetBindingsSet(m_Filter.BindingSet.empty() ? GetPlaySet() : m_Filter.BindingSet);
}

// The page.

static bool HasPerPlayerActions(const CInputBindingsConfig* set)
{
    for (; set; set = set->Parent.Get())
        for (u32 i = 0; const SInputDesc* action = set->GetAction(i); ++i)
            if (action->DeviceIndex > 0) return true;
    return false;
}

void CInputsPage::MenuConfigureInputs()
{
    CGameMenuFrame* const frame = Menus.FindPage("FrameConfigureInputs");
    Menus.SetupCardHeader(frame, {}, {}, {});
    SetControlText(FindControlByName(frame, "LabelTitle"), u"Configure controls");
    BindMenuControls(Menus, frame,
                     { { "CardBack", "MenuConfigureInputs_OnBack" },
                       { "CardSetDefaults", "MenuConfigureInputs_SetDefaults" },
                       { "CardPlayerInputs",
                         "MenuConfigureInputs_OnPlayerInputs",
                         { .IsHidden = !HasPerPlayerActions(GetBindingsSet(GetPlaySet()).Get()) } },
                       { "CardStandardInputs", "MenuConfigureInputs_OnStandardInputs" },
                       { "CardSplitScreenInputs",
                         "MenuConfigureInputs_OnSplitScreenInputs",
                         { .IsHidden = !GetBindingsSet(kSplitScreenSet) } } });
    auto* const list = FindNamed<CControlListCard>(frame, "ListCardInputs");
    const bool isOpened = Menus.CurrentPage != EMenuPage::Inputs; // false when the page returns after asking for a key
    // Taken only on opening. When the page returns after a key was asked for, CurrentPage is
    // already Inputs, and the way back to the local games would be lost.
    if (isOpened) m_ReturnsToLocalGames = Menus.CurrentPage == EMenuPage::LocalGames;
    // An opened page starts with the default filter, so a choice such as the split screen ends
    // when the player leaves. A return with the same list keeps the filter and m_Chosen.
    if (isOpened || m_List.Get() != list) InputsList_SetDevice(list, {});
    InputsList_Update();
    // m_LastListPage is written only when the player goes back, so it would be out of date on a
    // return after a key.
    if (list && isOpened) list->SetCurrentPage(m_LastListPage);
    Menus.CurrentPage = EMenuPage::Inputs;
    Menus.ShowPageFrame(frame);
}

void CInputsPage::MenuConfigureInputs_OnBack()
{
    if (m_List) m_LastListPage = m_List->GetCurrentPage();
    if (Menus.App) Menus.App->SaveCurrentProfile();
    Menus.ShowPage(m_ReturnsToLocalGames ? EMenuPage::LocalGames : EMenuPage::Profile);
}

template <bool AreOfOnePlayer> void CInputsPage::ShowPlayInputs()
{
    m_Filter = { .ListsPerPlayerActions = AreOfOnePlayer };
    InputsList_Update();
}
void CInputsPage::ShowSplitScreenInputs()
{
    // The action can run although its card is hidden. With a missing set, InputsList_Update would
    // return early and leave the old rows under a filter that does not match them.
    if (!GetBindingsSet(kSplitScreenSet)) return;
    m_Filter = { .BindingSet = kSplitScreenSet, .ListsPerPlayerActions = true };
    InputsList_Update();
}

// The list.

void CInputsPage::InputsList_SetDevice(CControlListCard* list, const SActionFilter& actions, const CRowCall& onChosen)
{
    m_List = list;
    m_Filter = actions;
    if (!actions.Device.IsAssigned()) m_Filter.DevicePart = 0;
    m_OnChosen = onChosen;
    // The former choice may belong to another set. Clearing it also ends a running
    // InputsList_WaitForKey, which checks m_Chosen in each frame.
    m_Chosen = nullptr;
    m_DeviceWatch.Start(FollowDevices());
}

static CInputPort* GetPort(const CGameCtnMenus& menus) { return menus.App ? menus.App->InputPort.Get() : nullptr; }

// Updates the list when a new device comes, because a pad may be plugged in while the player looks at the keys.
CMwRoutine CInputsPage::FollowDevices()
{
    const CMwNodRef<CInputPort> port = GetPort(Menus);
    // std::exchange stores the new count and returns the old one. If a third device joins two, it
    // returns 2, which differs from 3, and the list is updated once; in the next frame both are 3.
    for (size_t known = port ? port->ConnectedDevices.size() : 0; port && m_List; co_await NextFrame())
        if (const size_t count = port->ConnectedDevices.size(); std::exchange(known, count) != count)
            InputsList_Update();
}

static CInputDevice* FindDevice(const CGameCtnMenus& menus, CMwId id)
{
    const CInputPort* const port = GetPort(menus);
    return port ? port->FindDeviceByInstanceId(id).Device : nullptr;
}

CFastStringInt CInputsPage::GetKeysText(const CInputBindingsConfig& config, const SInputDesc* action) const
{
    auto bindings = config.GetBindings(action, m_Filter.Device, m_Filter.DevicePart);
    // Groups the inputs by the kind of their device. The sort must be stable, because Bind puts
    // the newest key first and the row has to show it there, as in "B, A". Bindings whose device
    // is not found get 3 and are skipped below.
    std::ranges::stable_sort(bindings, {}, [this](const SInputBindingsEntry& binding) {
        const CInputDevice* const device = FindDevice(Menus, binding.DeviceId);
        return device ? u32(device->GetKind()) : 3;
    });
    CFastStringInt text;
    for (const SInputBindingsEntry& binding : bindings) {
        const CInputDevice* const device = FindDevice(Menus, binding.DeviceId);
        if (!device) continue;
        if (!text.empty()) text += u", ";
        text += EscapeStyleCodes(device->GetObjectInfo(binding.ObjectIndex).Name);
        // Adds the number of the pad to the name of its button or axis. `Param` tells the number: 0 is "Pad 0", 1 and 2
        // are both "Pad 1", 3 is "Pad 2".
        if (device->GetKind() == EInputDeviceKind::Pad)
            text += Widen(Format(" (Pad %u)", binding.Param >= 2 ? binding.Param - 1 : binding.Param));
    }
    return text.empty() ? TranslateInput(u"<None>") : text;
}

void CInputsPage::InputsList_Update()
{
    const CMwNodRef<CInputBindingsConfig> config = GetListedBindings();
    if (!config) return;
    InputsList_Actions.clear();
    m_Actions.clear();
    const CInputDevice* const device = m_Filter.Device.IsAssigned() ? FindDevice(Menus, m_Filter.Device) : nullptr;
    const auto isListed = [&](const SInputDesc& action) {
        // With a found device, shared and per-player actions are listed together. If the device of
        // the filter cannot be found, `device` is null and ListsPerPlayerActions decides again.
        const bool isOfKind = device || (action.DeviceIndex > 0) == m_Filter.ListsPerPlayerActions;
        // A leading underscore marks a reserved action, which the player cannot choose here. Axis
        // actions drop out only for a device without axes: "Steer" is listed for a pad with axes
        // and also without a device.
        return isOfKind && !action.Name.starts_with('_') && action.Kind != EInputValueKind::RelativeAxis &&
               (action.Kind != EInputValueKind::Axis || !device || device->HasAxes());
    };
    for (const CInputBindingsConfig* each = config.Get(); each; each = each->Parent.Get())
        for (u32 i = 0; const SInputDesc* action = each->GetAction(i); ++i) {
            if (!isListed(*action)) continue;
            const CMwNodRef<CControlListItem>& row = InputsList_Actions.emplace_back(new CControlListItem);
            row->StrInt1 = TranslateInput(Widen(action->Name));
            // The action may come from a parent, but its keys are looked up through the listed
            // set, which is the one that Bind changes.
            row->StrInt2 = GetKeysText(*config, action);
            m_Actions.push_back(action);
        }
    if (m_List) FillInputRows(*m_List, InputsList_Actions, { *this, &CInputsPage::OnActionChosen });
}

void CInputsPage::OnActionChosen(u32 index)
{
    if (index >= m_Actions.size()) return;
    m_Chosen = m_Actions[index];
    if (m_OnChosen)
        m_OnChosen(index);
    else
        Menus.MenuResult = EMenuResult::BindKey;
}

// Choosing a new key.

namespace {

// Makes the port report everything that is pressed, as long as the object lives.
class CInputsCapture {
public:
    explicit CInputsCapture(CInputPort& port) : m_Port(&port) { port.SetInputsMode(EInputsMode::Config); }
    CInputsCapture(const CInputsCapture&) = delete;
    ~CInputsCapture()
    {
        if (m_Port) m_Port->SetInputsMode(EInputsMode::NotTimed);
    }

private:
    const CMwNodLink<CInputPort> m_Port;
};

} // namespace

// Returns the key, button or axis that the player has just used for the action m_Chosen, or nothing. Skips inputs that
// do not fit the action, because the mouse may move all the time. Sets `isCancelled` if the player has pressed Escape.
std::optional<CInputsPage::SDeviceInput> CInputsPage::FindUsedInput(bool* isCancelled) const
{
    // Keeps a stick that rests slightly off its centre from being taken. Both directions count:
    // -0.8 is enough, 0.74 is not.
    constexpr float kLeastMove = 0.75f;
    const CInputPort* const port = GetPort(Menus);
    if (!port || !m_Chosen) return {};
    auto events = port->GetFrameEvents();
    for (SInputEvent event; events.Next(&event);) {
        if (event.Input->Kind != EInputValueKind::Internal || event.Input->DeviceIndex < 0 ||
            u32(event.Input->DeviceIndex) >= port->ConnectedDevices.size())
            continue;
        const SDeviceInput object{ port->ConnectedDevices[event.Input->DeviceIndex].Get(),
                                   u32(event.Input->ObjectIndex) };
        // Comes before the tests of kind and device, so that Escape also cancels for an axis
        // action or a chosen pad. Events are read in order, so a fitting input earlier in the same
        // frame still wins.
        if (object.Device->GetKind() == EInputDeviceKind::Keyboard && object.Index == SInputKey("ESCAPE")) {
            *isCancelled = true;
            return {};
        }
        const EInputValueKind kind = object.Device->GetObjectInfo(object.Index).ValueKind;
        // The release of a button has the value 0 and does not count; otherwise letting go of the
        // key that chose the row could bind it.
        const bool isUsed = kind == EInputValueKind::Button ? event.Value != 0
                            : kind == EInputValueKind::Axis ? std::abs(event.BitsAsReal()) >= kLeastMove
                                                            : true;
        const bool isOfDevice = !m_Filter.Device.IsAssigned() || m_Filter.Device == object.Device->InstanceId;
        if (kind == m_Chosen->Kind && isUsed && isOfDevice) return object;
    }
    return {};
}

void CInputsPage::Bind(const SDeviceInput& object)
{
    const CMwNodRef<CInputBindingsConfig> config = GetListedBindings();
    if (!config || !m_Chosen) return;
    const CMwId device = object.Device->InstanceId;
    const auto former = config->GetBindings(m_Chosen, device, m_Filter.DevicePart);
    config->Unbind(m_Chosen, device, m_Filter.DevicePart);
    config->Bind(m_Chosen, *object.Device, m_Filter.DevicePart, object.Index);
    const bool hadIt = std::ranges::any_of(former, [&](const auto& each) { return each.ObjectIndex == object.Index; });
    // Keeps the newest former input as a second one, so a change leaves at most two for this part
    // of the device: "A, -" and a press of B give "B, A", and "-" is dropped. If the action
    // already had the input, that input alone remains: "B, A" and a press of A give "A".
    if (!former.empty() && !hadIt) config->Bind(m_Chosen, *object.Device, m_Filter.DevicePart, former[0].ObjectIndex);
    InputsList_Update();
}

CMwRoutine CInputsPage::InputsList_WaitForKey(CMwNodRef<CGameCtnMenus> menus)
{
    auto& page = menus->Part<CInputsPage>();
    std::optional<SDeviceInput> object;
    // At the end of this block the capture goes first, then the message. The port is thus out of
    // Config mode before a question below needs an answer.
    if (CInputPort* const port = GetPort(*menus); port && page.m_Chosen) {
        const CShownDialog message(*menus->BasicDialogs, menus->BasicDialogs->DoMessage(
                                                             u"Press new key\n(or 'Escape' to cancel)", {}, {}, false));
        const CInputsCapture capture(*port); // must follow the message, because showing it may change the port's mode
        // Waits for a frame before the first look, so the events of the frame that started the
        // wait are not taken for the new key.
        for (bool isCancelled = false; !object && !isCancelled && page.m_Chosen;
             object = page.FindUsedInput(&isCancelled))
            co_await NextFrame();
    }
    const CMwNodRef<CInputBindingsConfig> config = page.GetListedBindings();
    if (!object || !config) co_return;

    // Keeps the device alive until the player has answered the question below.
    const CMwNodRef<CInputDevice> device = object->Device;
    const CFastStringInt name = EscapeStyleCodes(device->GetObjectInfo(object->Index).Name);
    u32 devicePart = 0;
    const SInputDesc* const other = config->FindActionForObject(device->InstanceId, object->Index, &devicePart);
    // The inputs of reserved actions are not given away, and the player is not even asked. Pads
    // are exempt: their inputs go on to the question below.
    if (other && device->GetKind() != EInputDeviceKind::Pad && other->Name.starts_with('_')) {
        co_await ShowMessage(menus->BasicDialogs,
                             FormatArgs(TranslateInput(u"The input <%1> is reserved.\n You cannot use it."), { name }));
        co_return;
    }
    if (other && (other != page.m_Chosen || devicePart != page.m_Filter.DevicePart)) {
        // m_Chosen cannot be null here: FindUsedInput returns an object only if it is set, and
        // nothing has been awaited on this path since.
        const CFastStringInt question = FormatArgs(
            TranslateInput(
                u"The input <%1>\nis already assigned to <%2>.\n Do you really want\n to assign it to <%3>?"),
            { name, TranslateInput(Widen(other->Name)), TranslateInput(Widen(page.m_Chosen->Name)) });
        if (!co_await AskYesNo(menus->BasicDialogs, { question })) co_return;
    }
    // Bind looks up the set and m_Chosen again, since both may be gone once the question is
    // answered. Its call of config->Bind also takes the input from the action that had it.
    page.Bind(*object);
}

// Restoring the default controls.

void CInputsPage::InputsList_ResetToDefaults()
{
    if (Menus.BasicDialogs)
        DoAskConsent(*Menus.BasicDialogs, { .Message = u"Restore default controls\nand discard your current settings?",
                                            .OnYes = { *this, &CInputsPage::InputsList_ResetToDefaults_OnYes } });
}

void CInputsPage::InputsList_ResetToDefaults_OnYes()
{
    if (!GetPort(Menus)) return; // no devices, so no defaults
    // Resets the set that is used in play, even if the list shows another one. Menus.App is there,
    // because GetPort finds no port without it.
    ResetInputBindings(*Menus.App, GetPlaySet(), true);
    InputsList_Update();
}
