#pragma once

#include "scene/helpers/debug_text.h"
#include "scene/vehicles/debug/car_recording_view.h"

// Shows over the picture how a car drives: graphs of the latest frames, and the present values.
class CCarPhysicsPage {
public:
    // While `isPaused`, the graphs stand still.
    void Draw(CSceneVehicleCarPhy& car, const SCarViewSettings& settings, const SSceneHelperDrawSet& set,
              bool isPaused);
    static void PrintRecording(const SCarDebugData& data, u32 stepNumber, GmVec2 position,
                               const SSceneHelperDrawSet& set);

private:
    void DrawWheelGraphs(const CSceneVehicleCarPhy& car, const SSceneHelperDrawSet& set, bool isPaused);
    void DrawGraphs(const CSceneVehicleCarPhy& car, const SSceneHelperDrawSet& set, bool isPaused);

    std::array<std::array<SSceneDebugGraphSamples, 4>, 6> m_WheelGraphs;
    std::array<SSceneDebugGraphSamples, 18> m_Graphs;
};
