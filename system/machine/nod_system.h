#pragma once

#include "core/nod.h"
#include "core/text/text.h"

// Base class of the window, the mouse and the keyboard, as tools see them. Update copies the state of the device from
// its `Source`, and notes what has changed since the last call. Without a `Source`, Update does nothing. So far, only
// tests set one.
class CNodSystem : public CMwNod {
    MW_CLASS(CNodSystem, CMwNod)
};

class CSystemWindow : public CNodSystem {
    MW_CLASS(CSystemWindow, CNodSystem)

    struct SSource {
        u32 Width = 0, Height = 0, PosX = 0, PosY = 0;
        bool HasSizeChanged = false, HasPosChanged = false; // stay true until Update has read them
        u32 State = 0;
    };
    void Update();

    SSource* Source = nullptr;
    u32 SizeX = 0, SizeY = 0, PosX = 0, PosY = 0;
    float Ratio = 0;
    bool HasSizeChanged = false, HasPosChanged = false;
    u32 SourceState = 0;
    CFastString StatusString;
};

class CSystemMouse : public CNodSystem {
    MW_CLASS(CSystemMouse, CNodSystem)

    enum EButton : u32 { kLeft = 1, kMiddle = 2, kRight = 4 };
    struct SSource {
        float CoordX = 0, CoordY = 0; // the position of the pointer, from 0 to 1 on each axis
        u32 Buttons = 0;
        float Wheel = 0; // how far the wheel was turned since the last Update, which sets this and Clicks to 0
        u32 Clicks = 0;
    };
    void Update();

    SSource* Source = nullptr;
    float CoordX = 0, CoordY = 0, DeltaX = 0, DeltaY = 0;
    float DeltaWheel = 0, TotalWheel = 0;
    u32 Buttons = 0, Clicks = 0;
    bool IsDownLeft = false, IsDownMiddle = false, IsDownRight = false;
    bool IsReleasedLeft = false, IsReleasedMiddle = false, IsReleasedRight = false;
    bool IsClickedLeft = false, IsClickedMiddle = false, IsClickedRight = false;
};

// clang-format off
#define SYSTEM_KEYS(KEY) \
    KEY(Enter) KEY(Space) KEY(Shift) KEY(Escape) KEY(Up) KEY(Right) KEY(Left) KEY(Down) KEY(Control) KEY(Alt) \
    KEY(PageUp) KEY(PageDown) KEY(Tab) \
    KEY(Numpad0) KEY(Numpad1) KEY(Numpad2) KEY(Numpad3) KEY(Numpad4) \
    KEY(Numpad5) KEY(Numpad6) KEY(Numpad7) KEY(Numpad8) KEY(Numpad9) \
    KEY(Add) KEY(Sub) KEY(Mul) KEY(Div) KEY(Decimal) \
    KEY(A) KEY(B) KEY(C) KEY(D) KEY(E) KEY(F) KEY(G) KEY(H) KEY(I) KEY(J) KEY(K) KEY(L) KEY(M) \
    KEY(N) KEY(O) KEY(P) KEY(Q) KEY(R) KEY(S) KEY(T) KEY(U) KEY(V) KEY(W) KEY(X) KEY(Y) KEY(Z) \
    KEY(F1) KEY(F2) KEY(F3) KEY(F4) KEY(F5) KEY(F6) KEY(F7) KEY(F8) KEY(F9) KEY(F10) KEY(F11) KEY(F12) \
    KEY(0) KEY(1) KEY(2) KEY(3) KEY(4) KEY(5) KEY(6) KEY(7) KEY(8) KEY(9) \
    KEY(Backspace) KEY(Delete) KEY(Home) KEY(End) KEY(Insert) KEY(Compare) KEY(LeftPar) KEY(Equal) KEY(Circ) \
    KEY(Dollar) KEY(Percent) KEY(MuMult) KEY(Comma) KEY(Semicolon) KEY(TwoPoint) KEY(Exclamation) KEY(Square)
// clang-format on

class CSystemKeyboard : public CNodSystem {
    MW_CLASS(CSystemKeyboard, CNodSystem)

#define KEY_CONSTANT(name) kKey##name,
    enum EKey { SYSTEM_KEYS(KEY_CONSTANT) kKeyCount };
#undef KEY_CONSTANT

    struct SSource {
        bool IsDown[kKeyCount] = {};
        bool IsOnNumlock = false, IsOnCapslock = false;
    };
    void Update();

    const SSource* Source = nullptr;
    struct SKey {
        bool IsDown = false;
        bool IsStroke = false; // the key went down between the last two calls of Update
    } Keys[kKeyCount];
    bool IsOnNumlock = false, IsOnCapslock = false;
};
