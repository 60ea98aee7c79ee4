#pragma once

#include "core/buffer.h"
#include "core/gm/gm.h"
#include "core/id.h"
#include "core/nod.h"

// What paths and zones of traffic on the grid of a map have in common. Files and tools do not know this class.
class CPlugTrafficSquares : public CMwNod {
public:
    CMwId* GetIdPtr() override { return &Id; }

    CMwId Id;
    CFastBuffer<GmNat3> Squares;
    // Measures of the grid; the map sets them.
    GmVec3 SquareSize;
    float GroundY = 0;

protected:
    CFastString GetName() const { return Id.GetText(); }
    void ArchiveCommonFields(CClassicArchive& archive);
};

// Squares that traffic follows in their order.
class CPlugTrafficPathSquares : public CPlugTrafficSquares {
    MW_CLASS(CPlugTrafficPathSquares, CMwNod)
};

// Squares that traffic roams. Files hold the squares, but not how fast traffic moves there.
class CPlugTrafficZoneSquares : public CPlugTrafficSquares {
    MW_CLASS(CPlugTrafficZoneSquares, CMwNod)

    float MinSpeed = 30, MaxSpeed = 100;
    float MinSpeedDistance = 5, MaxSpeedDistance = 65;
    float Acceleration = 0.01f;
    float PitchSpeed = 20, YawSpeed = 20;

    // How the traffic moves at the moment. No code sets these values.
    float CurrentSpeedPerMs = 0;
    float CurrentYaw = 0, CurrentPitch = 0;
    s32 CurrentIndex = -1;

private:
    float GetCurrentSpeed() const { return CurrentSpeedPerMs * 1000; }
};
