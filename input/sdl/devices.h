#pragma once

#include "input/device.h"
#include "input/sdl/library.h"

class CInputPortDx8;
class CInputWindow;

// All keyboards of the machine as one.
class CInputDeviceDx8Keyboard : public CInputDevice {
    MW_CLASS(CInputDeviceDx8Keyboard, CInputDevice)

    CInputDeviceDx8Keyboard(CInputPort& port, const SSdl& sdl, CInputWindow& window);

    EInputDeviceKind GetKind() const override { return EInputDeviceKind::Keyboard; }
    u32 GetObjectCount() const override;
    SInputObjectInfo GetObjectInfo(u32 index) const override;
    u32 FindObject(EInputObjectKind kind, u32 instance) const override;
    bool HasAxes() const override { return false; }
    void ReadHardwareCurState() override {}
    u32 GetObjectState(u32 index) const override;
    bool Acquire() override;
    void Release() override;
    bool PollHardware(u32, bool) override { return !InputNotAvailable; }

private:
    const SSdl& m_Sdl;
    CInputWindow& m_Window;
};

class CInputDeviceDx8Mouse : public CInputDeviceMouse {
    MW_CLASS(CInputDeviceDx8Mouse, CInputDeviceMouse)

    static constexpr u32 kWheel = 2, kFirstButton = 3, kObjectCount = 11;
    static u32 ObjectOfButton(u32 sdlButton); // returns kNone for the ninth mouse button and for those after it

    CInputDeviceDx8Mouse(CInputPort& port, CInputWindow& window);

    u32 GetObjectCount() const override { return kObjectCount; }
    SInputObjectInfo GetObjectInfo(u32 index) const override;
    u32 FindObject(EInputObjectKind kind, u32 instance) const override;
    void ReadHardwareCurState() override {}
    u32 GetObjectState(u32 index) const override;
    bool Acquire() override;
    void Release() override;
    bool PollHardware(u32, bool) override { return !InputNotAvailable; }

private:
    CInputWindow& m_Window;
};

// A game controller. Its objects are the axes, then the buttons, then the hats.
class CInputDeviceDx8Pad : public CInputDevice {
    MW_CLASS(CInputDeviceDx8Pad, CInputDevice)

    CInputDeviceDx8Pad(CInputPort& port, const SSdl& sdl) : CInputDevice(port), m_Sdl(sdl) {}
    ~CInputDeviceDx8Pad() override { Attach(nullptr, false); }

    // Gives the pad the joystick that was plugged in, or null if the pad's joystick was unplugged.
    void Attach(SDL_Joystick* joystick, bool enableRumble);
    void EnableRumble(bool isEnabled);
    bool IsPluggedIn() const override { return m_Joystick && m_Sdl.JoystickGetAttached(m_Joystick); }
    bool IsWheel() const override { return m_Sdl.JoystickGetType(m_Joystick) == SDL_JOYSTICK_TYPE_WHEEL; }
    SDL_JoystickID GetJoystickId() const { return m_Joystick ? m_Sdl.JoystickInstanceID(m_Joystick) : -1; }

    EInputDeviceKind GetKind() const override { return EInputDeviceKind::Pad; }
    u32 GetObjectCount() const override { return u32(m_Objects.size()); }
    SInputObjectInfo GetObjectInfo(u32 index) const override { return m_Objects[index].Info; }
    u32 FindObject(EInputObjectKind kind, u32 instance) const override;
    bool HasAxes() const override;
    void ReadHardwareCurState() override;
    u32 GetObjectState(u32 index) const override;
    bool Acquire() override;
    void Release() override { InputNotAvailable = true; }
    bool PollHardware(u32 now, bool evenIfJustPolled) override;

    // FindObjectOfEvent returns the object that an event is about, or kNone. GetValueOfEvent returns the new value of
    // that object.
    u32 FindObjectOfEvent(const SDL_Event& event) const;
    u32 GetValueOfEvent(const SDL_Event& event, u32 object) const;
    // Takes the new value of an axis. Returns false if the change is too small to count, because axes report every
    // tremor. With `freezeUnused`, an axis that was still for 15 s only counts again when it moves beyond 0.2, or comes
    // to rest.
    bool UpdateAxisValue(u32 object, float value, u32 time, bool freezeUnused);

private:
    struct SObject {
        SInputObjectInfo Info;
        int Number;          // SDL's number of this axis, button or hat
        float LastValue = 0; // only for axes
        u32 LastTime = 0;
    };
    struct SAxis {
        int Rest = 0;                // 0 for sticks, an end of the range for triggers and pedals
        bool MustBeReleased = true;  // the axis reads 0, because it may have been held since the pad was plugged in
    };
    void ListObjects();
    // Finds out where the axes stand if nobody moves them. Does nothing before the first event of the device, because
    // until then, SDL gives the lower end for each axis.
    void FindRests();
    bool IsHeld(int axis) const; // a trigger or pedal: by more than half; a stick: at the lower end
    void UpdateRumble(u32 now);
    float ConvertAxisValue(int axis, s16 value) const;

    const SSdl& m_Sdl;
    SDL_Joystick* m_Joystick = nullptr; // null while it is unplugged
    std::vector<SObject> m_Objects;
    std::vector<SAxis> m_Axes; // by SDL's number; empty before FindRests; also kept while the pad is unplugged
    u32 m_LastRumbleTime = 0;
    bool m_IsRumbling = false;
};
