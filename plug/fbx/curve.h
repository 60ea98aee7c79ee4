#pragma once

#include "plug/fbx/document.h"

#include <array>

// One number of an FBX scene over time. Times are in seconds, slopes in units a second.
class CFbxCurve {
public:
    CFbxCurve() = default;
    // Reads an "AnimationCurve", or the "Channel" of a take before version 7.
    CFbxCurve(const CFbxDocument& document, const CFbxRecord& record, double ticksPerSecond);

    double Eval(double time, double withoutKeys) const;

private:
    struct SKey {
        double Time = 0, Value = 0;
        u32 Flags = 0; // how the curve goes on to the next key
        // The slopes and weights of the span to the next key: where the curve leaves this key, and where it arrives at
        // the next.
        double SpanSlopes[2] = {};
        double SpanWeights[2] = { 1. / 3, 1. / 3 };
        // Tension, continuity and bias, if the flags say that the slopes follow from them.
        std::array<double, 3> Tcb = {};
    };
    // How the curve goes on before its first key, or after its last one.
    struct SExtension {
        char Type = 'C';
        s64 Repetitions = -1; // negative: endless
    };

    void ReadKeys(const CFbxDocument& document, const CFbxRecord& record);
    void ReadOldKeys(const CFbxDocument& document, const CFbxRecord& keys);
    double GetSecant(size_t from, size_t to) const;
    double GetAutomaticSlope(size_t key) const;
    std::pair<double, double> GetTcbSlopes(size_t key) const;
    double EvalWithin(double time) const;
    double EvalOutside(double time, bool isAfter) const;

    std::vector<SKey> m_Keys;
    SExtension m_Before, m_After;
};
