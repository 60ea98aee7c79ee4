/*
 * Blends the rumble requests of a device into one output, and derives taps and inertial scrolling
 * from the pointer's position. BeginKineticDrag notes where and when a press starts;
 * UpdateKinetic, which the port calls at the end of its Update, compares the pointer with that
 * start and adjusts the speed. Both take their time from the port, so during a replay they follow
 * the replay's frames.
 */
#include "input/device.h"

#include "core/commands/clock.h"
#include "core/gm/gm_real.h"
#include "input/keys.h"
#include "input/port.h"

#include <cmath>

// clang-format off
MW_CLASS_TABLE(CInputDevice) = {
    .ClassId = 0x13007000,
    .Members = {
        FIELD(InstanceName),
        FIELD(InstanceId),
        FIELD(DeviceModelName),
        FIELD(DeviceModelId),
        FIELD(InputNotAvailable),
        FIELD(MustBePolled),
        FIELD(CanRumble),
        VALUE(u32, ObjectCount, .Access = kRead, GET(GetObjectCount)),
        ACTION(ReadHardwareCurState),
    },
};

MW_CLASS_TABLE(CInputDeviceMouse) = {
    .ClassId = 0x13008000,
    .Members = {
        FIELD(IsInsideWindow),
        FIELD(PosInViewport),
        FIELD(KineticScrollVel),
    },
};
// clang-format on

CInputDevice::SRumble CInputDevice::MixRumble(u32 now)
{
    std::erase_if(RumbleRequests,
                  [&](const SInputRumbleRequest& r) { return r.EndTime != 0 && IsTimeReached(now, r.EndTime); });
    float magnitude = 0, frequencies = 0, intensities = 0;
    for (const SInputRumbleRequest& request : RumbleRequests) {
        magnitude = std::max(magnitude, ClampReal(request.Intensity, 0, 1));
        frequencies += request.Frequency * request.Intensity;
        intensities += request.Intensity;
    }
    // The mean frequency is weighted by intensity. The extra 0.1 prevents a division by zero
    // without requests, and lowers the result for weak ones: 110 at intensity 1 gives 110 / 1.1 =
    // 100, at intensity 0.1 it gives 11 / 0.2 = 55.
    return { magnitude, ClampReal(frequencies / (intensities + 0.1f), 0, 10000) };
}

void CInputDeviceMouse::BeginKineticDrag()
{
    m_PressTime = Port.GetInputTime();
    m_PressPos = PosInViewport;
    IsTap = true;
    KineticScrollVel = {};
}

void CInputDeviceMouse::UpdateKinetic()
{
    constexpr u32 kTapMs = 300;
    constexpr float kTapDistance = 0.02f, kLeast = 0.002f;
    Delta = IsInsideWindow ? PosInViewport - PrevPos : GmVec2();
    PrevPos = PosInViewport;

    const float seconds = float(Port.GetInputFrameDuration()) * 0.001f;
    const bool isHeld = IsInsideWindow && Port.IsKeyDown(SInputKey("XXXMouseLeft"));
    if (!IsInsideWindow)
        IsTap = false;
    else if (isHeld && m_PressTime != kNoDrag) {
        const u32 now = Port.GetInputTime();
        // If the clock has gone back since the press, the unsigned difference below would wrap to
        // a huge number and end the tap.
        m_PressTime = std::min(m_PressTime, now);
        const GmVec2 way = PosInViewport - m_PressPos;
        if (now - m_PressTime > kTapMs || std::max(std::abs(way.x), std::abs(way.y)) > kTapDistance) IsTap = false;
    }
    const bool isDragging = isHeld && m_PressTime != kNoDrag;
    if (!isHeld) m_PressTime = kNoDrag;
    if (seconds == 0) return; // there has been no frame yet

    // During a drag, the scrolling speed follows that of the mouse: in 0.3 s, 98 percent of the difference is gone.
    // After the drag, the scrolling slows down.
    const GmVec2 target = isDragging ? Delta * (1 / seconds) : GmVec2();
    // A frame of 0.02 s keeps 77 percent of the difference during a drag, and 96 percent of the
    // speed after the release. A button held without a drag stops the scrolling at once.
    const float kept = isDragging ? std::pow(0.02f, seconds / 0.3f) : isHeld ? 0 : ClampReal(1 - 2 * seconds, 0, 1);
    KineticScrollVel = target + (KineticScrollVel - target) * kept;
    if (std::abs(KineticScrollVel.x) < kLeast) KineticScrollVel.x = 0;
    if (std::abs(KineticScrollVel.y) < kLeast) KineticScrollVel.y = 0;
}
