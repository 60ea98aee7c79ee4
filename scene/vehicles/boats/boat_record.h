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

// A boat at one moment. Recordings hold such records, and each frame shows the boat between two of them.
struct SBoatRecord {
    enum EFormat : u32 { Old = 1, Version2 = 2, Version4 = 4, Version5 = 5 };

    SBoatRecord() { Sails[0] = { EBoatSailType::MainSail, EBoatSailState::Up }; }
    static SBoatRecord Interpolate(const SBoatRecord& a, const SBoatRecord& b, float t);
    // Returns false, and changes nothing, if the format is unknown or the data are damaged. Speed, wind and stream keep
    // their values if the format does not hold them.
    bool Read(CClassicBuffer& buffer, u32 format);

    std::array<SBoatSailRecord, 3> Sails; // the main sail, the head sail and, during a change, a second head sail
    GmIso4 Location;
    float Speed = 0;
    float WindSpeed = 0, WindDirection = 0; // the wind over the ground, not the wind that the moving boat feels
    float StreamSpeed = 0, StreamDirection = 0;
};

// What a message tells about a boat that another player steers.
struct SBoatControlMessage {
    bool Read(CClassicBuffer& buffer); // returns false, and changes nothing, if the data are damaged

    GmIso4 Location;
    EBoatSailType HeadSail = EBoatSailType::None;
    bool AutoTrim = false, SailToWind = false;
    float Speed = 0, Tiller = 0, Heel = 0, Sheet = 0;
};
