/*
 * Copies the state of the window, the mouse and the keyboard into members that tools read by name,
 * and derives what has changed since the previous copy. Changes are found by comparing with the
 * values that the last Update left in the object, or by taking marks from the source. Calling
 * Update twice in a row therefore loses them: the second call finds nothing new. The window and
 * the mouse reset marks and counters in their source, while the keyboard only reads its own.
 */
#include "system/machine/nod_system.h"

MW_CLASS_TABLE(CNodSystem) = {
    .ClassId = 0x0B007000,
    .Factory = MwNew<CNodSystem>,
};

MW_CLASS_TABLE(CSystemWindow) = {
    .ClassId = 0x0B003000,
    .Factory = MwNew<CSystemWindow>,
    .Members = {
        FIELD(SizeX, .Access = kRead, .Min = 0, .Max = 64000),
        FIELD(SizeY, .Access = kRead, .Min = 0, .Max = 64000),
        FIELD(PosX, .Access = kRead, .Min = 0, .Max = 64000),
        FIELD(PosY, .Access = kRead, .Min = 0, .Max = 64000),
        FIELD(Ratio, .Access = kRead),
        FIELD(HasSizeChanged, .Access = kRead),
        FIELD(HasPosChanged, .Access = kRead),
        FIELD(StatusString),
    },
};

MW_CLASS_TABLE(CSystemMouse) = {
    .ClassId = 0x0B001000,
    .Factory = MwNew<CSystemMouse>,
    .Members = {
        FIELD(CoordX, .Access = kRead, .Min = 0, .Max = 1),
        FIELD(CoordY, .Access = kRead, .Min = 0, .Max = 1),
        FIELD(IsDownLeft),
        FIELD(IsDownMiddle),
        FIELD(IsDownRight),
        FIELD(DeltaWheel),
        FIELD(TotalWheel),
    },
};

// Makes two rows for each key: Enter gives IsDownEnter and IsStrokeEnter, both bound to
// Keys[kKeyEnter]. The enum is built from the same list, so names and indices stay in step.
#define KEY_ROWS(name)                                                                                                 \
    FIELD_AS(IsDown##name, Keys[kKey##name].IsDown), FIELD_AS(IsStroke##name, Keys[kKey##name].IsStroke),

MW_CLASS_TABLE(CSystemKeyboard) = {
    .ClassId = 0x0B002000,
    .Factory = MwNew<CSystemKeyboard>,
    .Members = {
        SYSTEM_KEYS(KEY_ROWS)
        FIELD(IsOnNumlock),
        FIELD(IsOnCapslock),
    },
};

void CSystemWindow::Update()
{
    if (!Source) return;
    HasSizeChanged = std::exchange(Source->HasSizeChanged, false);
    HasPosChanged = std::exchange(Source->HasPosChanged, false);
    // Copied before the early return, because the state has no mark of its own. Size and position
    // are copied only if one of the marks was set.
    SourceState = Source->State;
    if (!HasSizeChanged && !HasPosChanged) return;
    SizeX = Source->Width;
    SizeY = Source->Height;
    PosX = Source->PosX;
    PosY = Source->PosY;
    constexpr float kRatioWithoutHeight = 0.12345679f;
    Ratio = SizeY == 0 ? kRatioWithoutHeight : float(SizeX) / float(SizeY);
}

void CSystemMouse::Update()
{
    if (!Source) return;
    // The exchange stores the new position and yields the old one: from 0.25 to 0.75 the delta is
    // 0.5. The first delta is counted from 0.
    DeltaX = Source->CoordX - std::exchange(CoordX, Source->CoordX);
    DeltaY = Source->CoordY - std::exchange(CoordY, Source->CoordY);
    DeltaWheel = std::exchange(Source->Wheel, 0.f);
    TotalWheel += DeltaWheel;
    // Keeps the buttons that were down before and are not now: 5 (left and right) followed by 1
    // (left) gives 5 & ~1 = 4, so the right one was released.
    const u32 released = std::exchange(Buttons, Source->Buttons) & ~Source->Buttons;
    Clicks = std::exchange(Source->Clicks, 0u);
    const auto spread = [](u32 buttons, bool& left, bool& middle, bool& right) {
        left = buttons & kLeft;
        middle = buttons & kMiddle;
        right = buttons & kRight;
    };
    spread(Buttons, IsDownLeft, IsDownMiddle, IsDownRight);
    spread(released, IsReleasedLeft, IsReleasedMiddle, IsReleasedRight);
    spread(Clicks, IsClickedLeft, IsClickedMiddle, IsClickedRight);
}

void CSystemKeyboard::Update()
{
    if (!Source) return;
    // The right side is evaluated before the assignment, so it still sees the previous IsDown. A
    // key that is held has a stroke in one Update only, and one pressed and released between two
    // calls has none.
    for (int key = 0; key < kKeyCount; ++key)
        Keys[key] = { Source->IsDown[key], Source->IsDown[key] && !Keys[key].IsDown };
    IsOnNumlock = Source->IsOnNumlock;
    IsOnCapslock = Source->IsOnCapslock;
}
