/*
 * Keeps one reference for each sound that a boat can make; Find must be called before the updates
 * and collisions can be heard.
 */
#pragma once

#include "core/nod.h"
#include "plug/physics/surface_id.h"

class CHeadSailChange;
class CBoatMotion;

// The sounds of a boat, which are linked to it and found by their names.
class CBoatSounds {
public:
    void Find(const CSceneMobil& boat);

    void UpdateSailing(const CBoatMotion& motion, const CBoatSailState* mainSail, const CBoatSailState* headSail);
    void UpdateManoeuvre(const CHeadSailChange& headSailChange, const CBoatSailState* mainSail);
    void PlayCollision(bool isWithBoat, ESurfaceId surface);

private:
    // The values before Count are places in m_Sources, and Count is its size.
    enum ESound : u32 {
        Wind,
        HoistSpi,
        FillSpi,
        LowerSpi,
        HoistSail,
        LowerSail,
        Shiver,
        ShiverSpi,
        SheetIn,
        Winch,
        Deck,
        Mast,
        HitBoat,
        HitRock,
        HitSand,
        Wake,
        Count,
    };
    struct SSoundState {
        // An empty state thus plays a sound at full volume and unchanged pitch.
        bool IsOn = true;
        float Volume = 1, Pitch = 1, RpmOrSpeed = 0;
    };
    void SetSoundState(ESound sound, const SSoundState& state);

    std::array<CMwNodRef<CSceneSoundSource>, Count> m_Sources;
};
