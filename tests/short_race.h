/*
 * Ends a test race by distance instead of a finish line. Each update compares the cars with their
 * first known places, closes the ghosts of those that are far enough, and asks to quit once none
 * is racing.
 */
#pragma once

#include "scene/vehicles/vehicle_car.h"
#include "tests/playground.h"

// A race over 30 metres. It ends when all cars have finished.
class CShortRace : public CTestPlayground {
public:
    void Update() override
    {
        CTestPlayground::Update();
        if (IsQuitRequested || Drivers.empty() || !App->GameScene) return;
        constexpr float kLength = 30;
        m_Starts.resize(Drivers.size());
        u32 racing = 0;
        for (size_t i = 0; i < Drivers.size(); ++i) {
            const GmVec3 place = Drivers[i]->Car->GetLocationPtr()->Transl;
            if (!m_Starts[i]) m_Starts[i] = place;
            CGameCtnGhost& run = *ReplayRecord->Ghosts[i];
            if (run.Result.RaceTime != SGameCtnGhostRaceResult::kUnknown) continue;
            const GmVec3 way = place - *m_Starts[i];
            // Height does not count, nor does the path driven: 18 along x and 24 along z make 30,
            // which finishes the run.
            if (Length(GmVec3{ way.x, 0, way.z }) < kLength) {
                ++racing;
                continue;
            }
            run.StopRecord();
            run.Result.RaceTime = ReplayRecord->GetDuration();
        }
        IsQuitRequested = racing == 0;
    }

private:
    std::vector<std::optional<GmVec3>> m_Starts;
};
