/*
 * Evaluates a Catmull-Rom segment and its derivative with cubic Hermite weights.
 */
#include "core/gm/gm_curve.h"

// The slope at each inner point is half the step between its neighbours, hence the 0.5.
static GmVec3 Mix(const GmCurveSegment& p, float h00, float h01, float h10, float h11)
{
    return p[1] * h00 + p[2] * h01 + (p[2] - p[0]) * (h10 * 0.5f) + (p[3] - p[1]) * (h11 * 0.5f);
}

GmVec3 CatmullRomPoint(float t, const GmCurveSegment& points)
{
    const float t2 = t * t, t3 = t2 * t;
    return Mix(points, 2 * t3 - 3 * t2 + 1, 3 * t2 - 2 * t3, t3 - 2 * t2 + t, t3 - t2);
}

GmVec3 CatmullRomTangent(float t, const GmCurveSegment& points)
{
    const float t2 = t * t;
    return Mix(points, 6 * t2 - 6 * t, 6 * t - 6 * t2, 3 * t2 - 4 * t + 1, 3 * t2 - 2 * t);
}
