#pragma once

#include "core/commands/cmd_buffer_core.h"
#include "input/device.h"
#include "input/engine.h"

#include <functional>

// A user with a mouse and a keyboard, for tests of cameras and editors that ask the input port what is pressed.
struct SCameraUserStage {
    struct CMouse : CInputDeviceMouse {
        using CInputDeviceMouse::CInputDeviceMouse;
        u32 GetObjectCount() const override { return 0; }
        SInputObjectInfo GetObjectInfo(u32) const override { return { EInputObjectKind::Button }; }
        u32 FindObject(EInputObjectKind, u32) const override { return kNone; }
        void ReadHardwareCurState() override {}
        u32 GetObjectState(u32) const override { return 0; }
        bool Acquire() override { return true; }
        void Release() override {}
        bool PollHardware(u32, bool) override { return true; }
    };

    SCameraUserStage()
    {
        Engines.RegisterEngine(std::make_unique<CInputEngine>()).Port = Port.Get();
        Port->Mouse = Mouse.Get();
        Mouse->IsInsideWindow = true;
    }
    void Hold(SInputName key, bool isHeld = true)
    {
        Port->EventStore.AddEvent({ Input(key), isHeld }, ++m_EventTime);
        if (Listener) Listener({ Input(key), isHeld });
    }
    void Point(GmVec2 place)
    {
        Mouse->Delta = place - Mouse->PosInViewport;
        Mouse->PosInViewport = place;
    }
    void Wait(u32 ms) { Core->Timer.AdvanceBy(ms); }

    std::function<void(const SInputValue&)> Listener; // called for each key or button that is pressed or released
    const CMwNodRef<CMwCmdBufferCore> Core = CMwCmdBufferCore::CreateGlobal();
    CMwEngineMain Engines;
    const CMwNodRef<CInputPortNull> Port = new CInputPortNull;
    const CMwNodRef<CMouse> Mouse = new CMouse(*Port);

private:
    u32 m_EventTime = 0;
};
