#pragma once

#include "scene/vehicles/vehicle_car.h"
#include "tests/playground.h"

// A road of 30 metres, with the finish at its end.
class CShortRace : public CTestPlayground {
public:
    void Update() override
    {
        CTestPlayground::Update();
        constexpr float kLength = 30;
        if (IsQuitRequested || !Car || !App->GameScene) return;
        const GmVec3 place = Car->GetLocationPtr()->Transl;
        if (!m_Start) m_Start = place;
        if (Length(GmVec3{ place.x - m_Start->x, 0, place.z - m_Start->z }) < kLength) return;
        ReplayRecord->StopRecord();
        ReplayRecord->Ghosts[0]->Result.RaceTime = ReplayRecord->GetDuration();
        IsQuitRequested = true;
    }

private:
    std::optional<GmVec3> m_Start;
};
