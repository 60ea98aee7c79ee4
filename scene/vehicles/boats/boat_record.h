#pragma once

#include "core/gm/gm.h"
#include "scene/vehicles/boats/sail.h"

class CClassicBuffer;

// What is seen of one sail.
struct SBoatSailRecord {
    EBoatSailType Type = EBoatSailType::None;
    EBoatSailState State = EBoatSailState::Down;
    u32 SheetSound = 0;
    float StateCoef = 0;
    float Angle = 0, BoomAngle = 0;
};

// A boat at one moment. Recordings hold such records, and frames show it between two of them.
struct SBoatRecord {
    enum EFormat : u32 { Old = 1, Version2 = 2, Version4 = 4, Version5 = 5 };

    SBoatRecord() { Sails[0] = { EBoatSailType::MainSail, EBoatSailState::Up }; }
    static SBoatRecord Interpolate(const SBoatRecord& a, const SBoatRecord& b, float t);
    // False, and nothing changed, for other formats and damaged data. What a format lacks stays.
    bool Read(CClassicBuffer& buffer, u32 format);

    std::array<SBoatSailRecord, 3> Sails; // the main sail, the head sail, and the other one while they are changed
    GmIso4 Location;
    float Speed = 0;
    float WindSpeed = 0, WindDirection = 0; // the true ones
    float StreamSpeed = 0, StreamDirection = 0;
};

// How another player steers his boat.
struct SBoatControl {
    bool Read(CClassicBuffer& buffer); // false, and nothing changed, for damaged data

    GmIso4 Location;
    EBoatSailType HeadSail = EBoatSailType::None;
    bool AutoTrim = false, SailToWind = false;
    float Speed = 0, Tiller = 0, Heel = 0, Sheet = 0;
};
