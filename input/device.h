#pragma once

#include "core/gm/gm.h"
#include "core/id.h"
#include "core/nod.h"
#include "input/desc.h"

enum class EInputDeviceKind : u32 { Keyboard, Mouse, Pad };
enum class EInputObjectKind : u32 { XAxis, YAxis, ZAxis, XRotation, YRotation, ZRotation, Slider, Hat, Button, Key };

struct SInputObjectInfo {
    EInputObjectKind Kind;
    u32 Instance = 0; // the number of the object among those of its kind, from 0
    EInputValueKind ValueKind = EInputValueKind::Button;
    CFastStringInt Name = {};
};

struct SInputRumbleRequest {
    u32 EndTime = 0; // when the rumble ends, by GetClockTimeMs(); 0: when the game removes the request
    float Intensity = 0, Frequency = 0;
};

// A keyboard, a mouse or a game controller: its keys, buttons and axes are objects with a number.
class CInputDevice : public CMwNod {
    MW_CLASS(CInputDevice, CMwNod)

    static constexpr u32 kNone = 0xFFFFFFFF;

    explicit CInputDevice(CInputPort& port) : Port(port) {}

    virtual EInputDeviceKind GetKind() const = 0;
    virtual u32 GetObjectCount() const = 0;
    virtual SInputObjectInfo GetObjectInfo(u32 index) const = 0;
    virtual u32 FindObject(EInputObjectKind kind, u32 instance) const = 0;
    virtual bool HasAxes() const { return true; }
    // The port keeps devices that are unplugged, so that they have the same place in its list when they come back.
    virtual bool IsPluggedIn() const { return true; }
    virtual bool IsWheel() const { return false; }

    virtual void ReadHardwareCurState() = 0;
    virtual u32 GetObjectState(u32 index) const = 0; // in the form of SInputValue::Value

    virtual bool Acquire() = 0;
    virtual void Release() = 0;
    virtual bool PollHardware(u32 now, bool evenIfJustPolled) = 0; // returns false if the device is not available

    struct SRumble {
        float Magnitude, Frequency;
    };
    SRumble MixRumble(u32 now);

    bool InputNotAvailable = true;
    bool MustBePolled = true;
    bool Disabled = true; // the window has no focus, or an input method takes the keys
    CFastStringInt DeviceModelName, InstanceName;
    CMwId DeviceModelId, InstanceId;
    bool CanRumble = false;
    std::vector<SInputRumbleRequest> RumbleRequests;

protected:
    CInputPort& Port;
};

// A mouse. It also knows where the pointer is, and how fast something goes on scrolling after a drag.
class CInputDeviceMouse : public CInputDevice {
    MW_CLASS(CInputDeviceMouse, CInputDevice)

    using CInputDevice::CInputDevice;
    EInputDeviceKind GetKind() const override { return EInputDeviceKind::Mouse; }

    void BeginKineticDrag();
    void UpdateKinetic();

    bool IsInsideWindow = false;
    GmVec2 PosInViewport; // from (1, 1) in the top left corner to (-1, -1) in the bottom right one
    GmVec2 Delta, PrevPos;
    bool IsTap = false; // true while the drag may still count as a click
    GmVec2 KineticScrollVel;

private:
    static constexpr u32 kNoDrag = 0xFFFFFFFF;
    u32 m_PressTime = kNoDrag;
    GmVec2 m_PressPos;
};
