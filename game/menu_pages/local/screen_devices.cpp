/*
 * Decides which keyboard or pad each split screen uses, and runs the dialogs that change the
 * device and its keys. Refresh lists the devices and stores an index into that list for each
 * screen. GetDevice reads these indexes, so Refresh has to run first, and again when devices may
 * have come or gone. What a screen keeps is stored as an entry and not as an index, so it outlasts
 * a rebuilt list. The dialog for the keys leaves the menus while a new key is asked for, and its
 * OK leads back to the choice of devices.
 */
#include "game/menu_pages/local/screen_devices.h"

#include "game/application/ctn_app.h"
#include "game/cards/kinds/row_types.h"
#include "game/menu_pages/fixed_actions.h"
#include "game/menu_pages/inputs_page.h"
#include "game/menu_pages/local/split_screen_pages.h"
#include "game/menu_pages/page_grids.h"
#include "game/menus/menu_controls.h"
#include "game/menus/menu_frame.h"
#include "input/device.h"
#include "input/port.h"

#include <algorithm>

// clang-format off
MW_PART_TABLE(CSplitScreenInputDevices, MenusPart<CSplitScreenInputDevices>) = { 0x15B, {
    ACTION(DialogChooseInputDevice_OnCancel),
    ACTION(DialogChooseInputDevice_OnCardSelected),
    ACTION(DialogChooseInputDevice_OnSet),
    ACTION(DialogSetInputDevice_OnOk),
    AtNumber(0x4F0, ACTION(DialogSetInputDevice)),
} };
// clang-format on

bool CSplitScreenInputDevices::SDevice::IsKeyboard() const
{
    // Pads and empty entries both give false, so code that means a pad has to test `Device` too,
    // as GetKeptPad does.
    return Device && Device->GetKind() == EInputDeviceKind::Keyboard;
}

bool CSplitScreenInputDevices::SDevice::operator==(const SDevice& other) const
{
    // `Part` has to count, because both halves of a keyboard have the same `Device`.
    return Device.Get() == other.Device.Get() && Part == other.Part;
}

const CSplitScreenInputDevices::SDevice& CSplitScreenInputDevices::GetDevice(u32 screen) const
{
    static const SDevice s_None;
    // With fewer entries than screens, Refresh leaves an index past the end, and the screen gets
    // the empty entry. `screen` itself is not checked and must be below 4.
    return m_DeviceOfScreen[screen] < PluggedInDevices.size() ? PluggedInDevices[m_DeviceOfScreen[screen]] : s_None;
}

u32 CSplitScreenInputDevices::CountKeyboards(u32 screenCount) const
{
    u32 count = 0;
    for (u32 screen = 0; screen < screenCount; ++screen) count += GetDevice(screen).IsKeyboard();
    return count;
}

static std::vector<CSplitScreenInputDevices::SDevice> ListDevices(const CInputPort& port)
{
    std::vector<CSplitScreenInputDevices::SDevice> devices;
    const auto add = [&](EInputDeviceKind kind, u32 part) {
        // Ends at the first index without a device. `i` also counts unplugged devices, so numbers
        // do not shift: while pad 0 is unplugged, pad 1 still shows 1 + 0 + 1 = 2.
        for (u32 i = 0; CInputDevice* const device = port.FindDeviceByKind(kind, i).Device; ++i)
            if (device->IsPluggedIn())
                devices.push_back({ device, part, device->InstanceName, Widen(std::to_string(i + part + 1)) });
    };
    // Refresh hands out the lowest free index, so this order decides who gets what. The second
    // halves of keyboards come last, so that players share a keyboard only when the pads run out.
    add(EInputDeviceKind::Keyboard, 0);
    add(EInputDeviceKind::Pad, 0);
    add(EInputDeviceKind::Keyboard, 1);
    return devices;
}

void CSplitScreenInputDevices::Refresh()
{
    const CInputPort* const port = Menus.App ? Menus.App->InputPort.Get() : nullptr;
    PluggedInDevices = port ? ListDevices(*port) : std::vector<SDevice>();
    // A player who has left keeps no device, because another one may need it. Two players can share a single screen.
    const u32 playerCount = std::max(Menus.Part<CSplitScreenPages>().GetScreenCount(), 2u);
    for (u32 i = playerCount; i < m_KeptDevices.size(); ++i) m_KeptDevices[i] = {};
    for (u32 screen = 0; screen < m_KeptDevices.size(); ++screen) {
        const auto kept = std::ranges::find(PluggedInDevices, m_KeptDevices[screen]);
        m_DeviceOfScreen[screen] = kept == PluggedInDevices.end() ? kNoPlace : u32(kept - PluggedInDevices.begin());
    }
    // Screens without a place take the lowest index that no screen uses. With three entries and a
    // kept pad at index 1, screen 0 gets 0, screen 2 gets 2, and screen 3 gets 3, which is past
    // the end and means no device.
    for (u32& device : m_DeviceOfScreen)
        for (u32 next = 0; device == kNoPlace; ++next)
            if (std::ranges::count(m_DeviceOfScreen, next) == 0) device = next;
    // Keyboards are not kept here, so that a pad can replace them. With one keyboard, screen 1 has
    // its second half at index 1. Once a pad is plugged in, the pad stands at index 1 and goes to
    // screen 1.
    for (u32 i = 0; i < playerCount; ++i)
        if (!m_KeptDevices[i].Device && !GetDevice(i).IsKeyboard()) m_KeptDevices[i] = GetDevice(i);
}

CMwId CSplitScreenInputDevices::GetKeptPad(u32 screen) const
{
    const SDevice& kept = m_KeptDevices[screen];
    return kept.Device && !kept.IsKeyboard() ? kept.Device->InstanceId : CMwId();
}

// Choosing another device.

CGameControlGridCard* CSplitScreenInputDevices::FindGrid() const
{
    return FindNamed<CGameControlGridCard>(Menus.FindDialog("FrameDialogChooseInputDevice"), "GridCollection");
}
void CSplitScreenInputDevices::Clean() { EmptyPageGrid(FindGrid()); }

static CFastString NameDeviceCard(CMwNod* row) { return row ? "InputDevice" : ""; }

void CSplitScreenInputDevices::DialogChooseInputDevice(u32 screen)
{
    m_Screen = screen;
    // Has to come before the rows are made, because the index of a card later serves as an index
    // into `PluggedInDevices`.
    Refresh();
    CGameMenuFrame* const frame = Menus.FindDialog("FrameDialogChooseInputDevice");
    BindMenuControls(Menus, frame, { { "ButtonCancel", "DialogChooseInputDevice_OnCancel" } });
    std::vector<CMwNodRef<CControlListItem>> rows;
    for (const SDevice& device : PluggedInDevices) {
        CControlListItem& row = *rows.emplace_back(new CControlListItem);
        row.StrInt1 = device.Name;
        row.StrInt2 = device.NumberText;
        row.Nat1 = !device.IsKeyboard();
    }
    if (CGameControlGridCard* const grid = FindGrid()) {
        SetUpPageGrid(grid, NameDeviceCard,
                      { *this, &CSplitScreenInputDevices::DialogChooseInputDevice_OnCardSelected });
        grid->GetCardManager()->UseFirstAsDefault = true;
        // The callback handles later changes of the page, and the direct call below handles the
        // cards that were just filled in.
        grid->SetPageChangedCallback({ *this, &CSplitScreenInputDevices::SetUpDeviceCards });
        FillPageGrid(grid, rows);
        SetUpDeviceCards();
    }
    Menus.ShowDialog(frame);
}

void CSplitScreenInputDevices::SetUpDeviceCards()
{
    // Needs the grid to exist. The cast below relies on the rows being the CControlListItem
    // objects made in DialogChooseInputDevice.
    const CGameControlGridCard& grid = *FindGrid();
    for (u32 cell = 0; cell < grid.GetItemsPerPage(); ++cell) {
        CGameControlCard* const card = grid.GetCard(cell);
        const CMwNod* const row = card ? card->GetDisplayedNod() : nullptr;
        if (!row) continue;
        const bool isKeyboard = static_cast<const CControlListItem*>(row)->Nat1 == 0;
        SetControlVisible(FindControlByName(card, "QuadIconKeyboard"), isKeyboard);
        SetControlVisible(FindControlByName(card, "QuadIconJoypad"), !isKeyboard);
        BindMenuControls(Menus, card, { { "ButtonSet", "DialogChooseInputDevice_OnSet" } });
    }
}

// Gives the chosen device to the screen. If another screen has this device, the two screens swap their devices.
void CSplitScreenInputDevices::DialogChooseInputDevice_OnCardSelected()
{
    const u32 device = FindGrid() ? FindGrid()->GetFocusedItemIndex() : kNoPlace;
    if (device >= PluggedInDevices.size()) return;
    const auto user = std::ranges::find(m_DeviceOfScreen, device);
    // With the indexes 0, 1, 2, 3, choosing device 2 for screen 0 gives 2, 1, 0, 3. No two screens
    // end up with the same index.
    if (user != m_DeviceOfScreen.end()) *user = m_DeviceOfScreen[m_Screen];
    m_DeviceOfScreen[m_Screen] = device;
    auto& pages = Menus.Part<CSplitScreenPages>();
    // Unlike Refresh, this keeps keyboards as well.
    for (u32 screen = 0; screen < pages.GetScreenCount(); ++screen) m_KeptDevices[screen] = GetDevice(screen);
    Menus.AnswerAndClose(CDialogLayer::kOk);
    Clean();
    pages.SplitScreen_Layout();
}

void CSplitScreenInputDevices::DialogChooseInputDevice_OnCancel()
{
    Menus.AnswerAndClose(CDialogLayer::kCancel);
    Clean();
}

// The keys of a device.

void CSplitScreenInputDevices::DialogChooseInputDevice_OnSet()
{
    const u32 device = FindGrid() ? FindGrid()->GetFocusedItemIndex() : kNoPlace;
    if (device >= PluggedInDevices.size() || !PluggedInDevices[device].Device) return;
    // A copy, because showing the form again calls Refresh, which rebuilds the list.
    m_EditedDevice = PluggedInDevices[device];
    Menus.QuitMenus();
    Clean();
    DialogSetInputDevice();
}

// Shows the keys of m_EditedDevice. Also runs after the player was asked for a new key, because the menus end for that
// question and then begin anew. The device may have been unplugged meanwhile.
void CSplitScreenInputDevices::DialogSetInputDevice()
{
    if (Menus.CurrentPage == EMenuPage::DeviceKeys) Menus.Part<CSplitScreenPages>().ShowLastForm();
    const SDevice& device = m_EditedDevice;
    if (!device.Device || !device.Device->IsPluggedIn()) return Menus.QuitMenus(); // closes the dialog
    CGameMenuFrame* const frame = Menus.FindDialog("FrameDialogSetInputDevice");
    BindMenuControls(Menus, frame, { { "ButtonOk", "DialogSetInputDevice_OnOk" } });
    auto& inputs = Menus.Part<CInputsPage>();
    inputs.InputsList_SetDevice(FindNamed<CControlListCard>(frame, "ListCardInputs"),
                                { .Device = device.Device->InstanceId, .DevicePart = device.Part },
                                { *this, &CSplitScreenInputDevices::OnKeyWanted });
    inputs.InputsList_Update();
    Menus.ShowDialog(frame);
}

void CSplitScreenInputDevices::OnKeyWanted(u32)
{
    // DialogSetInputDevice tests this page when it runs again, and then shows the form behind the
    // dialog first.
    Menus.CurrentPage = EMenuPage::DeviceKeys;
    Menus.MenuResult = EMenuResult::BindKey;
}

void CSplitScreenInputDevices::DialogSetInputDevice_OnOk()
{
    m_KeptDevices = {};
    Menus.QuitMenus();
    DialogChooseInputDevice(m_Screen);
}
