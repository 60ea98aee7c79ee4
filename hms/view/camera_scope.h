#pragma once

#include "hms/view/camera.h"

// Keeps the place, the view and the sub-sample of a camera, and gives them back to it at the end of the scope. For code
// that changes the camera for a single picture, or for a part of one, such as a tile, an eye or a sample.
class CHmsCameraRestorer {
public:
    explicit CHmsCameraRestorer(CHmsCamera& camera) : m_Camera(camera) {}
    CHmsCameraRestorer(const CHmsCameraRestorer&) = delete;
    ~CHmsCameraRestorer()
    {
        m_Camera.SetLocationNow(Location);
        m_Camera.NextLocation = NextLocation;
        m_Camera.Projection = Projection;
        m_Camera.DrawRect = DrawRect;
        m_Camera.FovRect = FovRect;
        m_Camera.FovRectEnable = FovRectEnable;
        m_Camera.SubSampleEnable = SubSampleEnable;
        m_Camera.SubSampleIndex = SubSampleIndex;
        m_Camera.SubSampleGrid = SubSampleGrid;
    }

private:
    CHmsCamera& m_Camera;

public:
    // The camera as it was when this object was made.
    const GmIso4 Location = m_Camera.Location, NextLocation = m_Camera.NextLocation;
    const GmFrustum Projection = m_Camera.Projection;
    const GmRect DrawRect = m_Camera.DrawRect, FovRect = m_Camera.FovRect;
    const bool FovRectEnable = m_Camera.FovRectEnable, SubSampleEnable = m_Camera.SubSampleEnable;
    const SHmsNat2 SubSampleIndex = m_Camera.SubSampleIndex, SubSampleGrid = m_Camera.SubSampleGrid;
};
