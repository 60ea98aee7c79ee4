/*
 * Draws the miniature that shows how the screen is divided, with the device and the player of each
 * part. SplitScreen_Layout removes the old controls through Clean, has PlaceScreensInPreview work
 * out the places, and then adds a quad for each screen and what the current form needs on top of
 * it. The added controls are collected in `m_Preview`, which is how Clean finds them again. The
 * grids of the seats belong to the page, so they are only moved, filled and emptied.
 */
#include "control/button.h"
#include "control/frame.h"
#include "control/label.h"
#include "control/quad.h"
#include "core/text/format.h"
#include "game/application/translated.h"
#include "game/menu_pages/local/screen_devices.h"
#include "game/menu_pages/local/split_screen_pages.h"
#include "game/menu_pages/page_grids.h"
#include "game/menus/menu_controls.h"
#include "game/menus/menu_frame.h"

#include <algorithm>

// The middle of the picture is the origin. In a picture of 80 by 60, a rect with XMax 1, YMax 1
// and a size of 1 by 2 has its upper left corner at 40, 30 and measures 40 by 60. `layout` is a
// copy, so raising its count does not affect the caller.
SPreviewPlaces PlaceScreensInPreview(GmVec2 size, SPlayScreens layout)
{
    const GmVec2 half = size * 0.5f;
    layout.Count = std::max(layout.Count, 2u); // the preview shows two screens or more
    SPreviewPlaces places;
    for (const GmRect& rect : GetScreenRects(layout)) {
        places.Screens.push_back({ rect.XMax * half.x, rect.YMax * half.y });
        // Each pass overwrites the size, so the rects are taken to be equally large.
        places.ScreenSize = { rect.GetSize().x * half.x, rect.GetSize().y * half.y };
    }
    // The values 0, 1 and 2 give half.x, 0 and -half.x, which run from the left edge to the right,
    // because x grows to the left.
    places.Score = { (1 - float(layout.Score)) * half.x, half.y };
    return places;
}

void CSplitScreenPages::Clean()
{
    // The list is emptied first, while the references in the old one keep the controls alive until
    // their frames have let go of them.
    for (const CMwNodRef<CControlBase>& control : std::exchange(m_Preview, {}))
        if (CControlContainer* const frame = control->GetParent()) frame->RemoveControl(*control);
    for (CGameControlGridCard* const grid : FindSeatGrids()) EmptyPageGrid(grid);
}

// A control of the miniature that shows how the screen is divided. `Model` names the control of the page whose style it
// gets.
struct CSplitScreenPages::SLook {
    const char *Type, *Model;
    GmVec2 Place, Size;
    float Height = 0; // how far the control stands in front of the page
};
CControlBase* CSplitScreenPages::AddPreviewControl(CControlContainer& screens, const SLook& look)
{
    const CMwNodRef<CControlBase> control = screens.CreateControlByTypeName(look.Type);
    // Without a model on the page, the control is still added, just without a style.
    if (CControlBase* const model = FindControlByName(&screens, look.Model)) {
        control->SetStyle(&model->GetStyleOrDefault());
        if (const auto* const quad = NodAs<CControlQuad>(model)) SetQuadIconId(control.Get(), quad->IconId);
        const auto* const shown = NodAs<CControlButton>(model);
        if (auto* const button = NodAs<CControlButton>(control.Get()); button && shown)
            button->SetDisplayType(shown->DisplayType);
    }
    control->SetSize(look.Size);
    // Smaller z lies further in front, so the height is negated. The quads lie at 0, the labels at
    // 0.1 and the buttons at 0.2.
    screens.AddControl(*control, { look.Place.x, look.Place.y, -look.Height });
    return m_Preview.emplace_back(control).Get();
}

void CSplitScreenPages::DrawDevice(CControlContainer& screens, u32 screen, GmVec2 place, GmVec2 size)
{
    const bool isFree = screen >= m_ScreenLayout.Count;
    // Covers the lower half of the screen and leaves the upper half to the card of the player. A
    // screen of 40 by 30 at 40, 30 has its button at 40, 15 with a size of 40 by 15.
    CControlBase* const button = AddPreviewControl(
        screens, { "Button", "ButtonStyle", place + GmVec2{ 0, -size.y / 2 }, { size.x, size.y / 2 }, 0.2f });
    BindControlMemberAndState(button, &Menus, Format("MenuSplitScreenControls_OnScreen%u", screen + 1),
                              { .IsDisabled = isFree });
    const auto heightOf = [&](const char* model) {
        const CControlBase* const label = FindControlByName(&screens, model);
        return label ? label->GetHeight() : 0;
    };
    const float big = heightOf("LabelBigStyle"), small = heightOf("LabelSmallStyle");
    const GmVec2 center = place - size * 0.5f;
    const auto& device = Menus.Part<CSplitScreenInputDevices>().GetDevice(screen);
    // `Below` is the distance from the centre of the screen. With label heights of 6 and 4, the
    // lines stand at 0, 6 and 6 + 1.5 * 4 = 12.
    const struct {
        const char* Model;
        float Below;
        CFastStringInt Text;
    } lines[] = {
        { "LabelBigStyle", 0, device.Name },
        { "LabelSmallStyle", big, device.NumberText },
        { "LabelSmallTipStyle", big + 1.5f * small, Translated(u"Click here to change the control device") },
    };
    for (const auto& [model, below, text] : lines) {
        CControlBase* const label =
            AddPreviewControl(screens, { "Label", model, center - GmVec2{ 0, below }, { 0.9f * size.x, big }, 0.1f });
        label->AlignHorizontal = EAlignHorizontal::HCenter;
        label->AlignVertical = EAlignVertical::VCenter2;
        SetControlText(label, isFree ? u"" : text);
    }
}

void CSplitScreenPages::DrawSeat(u32 seat, GmVec2 place, GmVec2 size)
{
    const auto grids = FindSeatGrids();
    if (seat >= grids.size() || seat >= m_Seats.size()) return;
    CGameControlGridCard& grid = *grids[seat];
    auto& frame = static_cast<CControlFrame&>(*grid.GetParent());
    // The middle of the upper half: for a screen of 40 by 30 at 40, 30, this is 20, 22.5. The grid
    // keeps its z.
    const GmVec2 at = place - GmVec2{ size.x / 2, size.y / 4 };
    frame.SetChildPlace(frame.FindIndex(&grid),
                        { {}, { at.x, at.y, frame.GetChildPlace(frame.FindIndex(&grid)).Transl.z } });
    FillPageGrid(&grid, std::array{ m_Seats[seat] });
    SetControlVisible(&grid, true);
}

void CSplitScreenPages::SplitScreen_Layout()
{
    CGameMenuFrame* const frame = GetFrame();
    Clean();
    const bool hasDevices = m_Form != EForm::Players, hasSeats = m_Form != EForm::Controls;
    SetControlVisible(FindControlByName(frame, "FrameSettingsButtons"), hasDevices);
    SetControlVisible(FindControlByName(frame, "FrameGridProfiles"), hasSeats);
    SetControlVisible(FindControlByName(frame, "FrameOrientation"), m_ScreenLayout.Count == 2);
    // If two screens lie one above the other, the score cannot stand in the middle, because both screens reach across
    // it. The score then moves to the left.
    const bool isMiddleTaken = m_ScreenLayout.Count == 2 && m_ScreenLayout.AreStacked;
    // Changes the layout itself and not just the drawing, so that the buttons and the game get the
    // same position.
    if (isMiddleTaken && m_ScreenLayout.Score == EScorePosition::Middle) m_ScreenLayout.Score = EScorePosition::Left;
    // DrawSeat shows the grids in use again, so that those of seats that have gone stay hidden.
    for (CGameControlGridCard* const grid : FindSeatGrids()) SetControlVisible(grid, false);
    SetControlVisible(FindControlByName(frame, "LabelKeyboardWarning"),
                      Menus.Part<CSplitScreenInputDevices>().CountKeyboards(m_ScreenLayout.Count) >= 2);

    CControlContainer* const screens = FindNamed<CControlContainer>(frame, "FrameScreens");
    const CControlBase* const area = FindControlByName(screens, "QuadBgScreens");
    if (!area) return;
    const SPreviewPlaces places = PlaceScreensInPreview(area->GetSize(), m_ScreenLayout);
    const GmVec2 size = places.ScreenSize;
    for (u32 i = 0; i < places.Screens.size(); ++i) {
        const GmVec2 place = places.Screens[i];
        // Goes by seats and not by the count, so that in party mode both halves look active. With
        // three players, the fourth screen looks inactive.
        AddPreviewControl(*screens,
                          { "Quad", i < m_Seats.size() ? "QuadActiveStyle" : "QuadInactiveStyle", place, size });
        if (hasDevices) DrawDevice(*screens, i, place, size);
        if (hasSeats) DrawSeat(i, place, size);
    }
    CControlBase* const score =
        AddPreviewControl(*screens, { "Quad", "QuadActiveStyle", places.Score, size * 0.1f, 0.1f });
    // The score is aligned to the side on which it hangs, which keeps it inside the picture. The
    // cast needs both enums to have the same order.
    score->AlignHorizontal = EAlignHorizontal(m_ScreenLayout.Score);
    RefreshControl(screens);
}
