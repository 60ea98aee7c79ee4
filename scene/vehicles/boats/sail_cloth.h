#pragma once

#include "plug/geometry/visuals/visual_indexed_triangles.h"
#include "scene/vehicles/boats/sail.h"

// Shapes the mesh of a sail as the wind does. In the sail's own space y is up. Main sails and jibs are modelled around
// x = 0, with the luff at the greatest z.
struct SBoatSailCloth {
    SBoatSailCloth(const CBoatSail& sail, const CPlugVisual3D& base, const CPlugVisual3D* flat, CPlugVisual3D& shown,
                   float bulge, float shiver, float phase);

    void ShapeMainSail() const;
    void ShapeJib() const;
    void ShapeHauledJib(float done, bool goesUp) const;
    void ShapeSpinnaker(float awa) const; // does nothing if the sail has no flat shape
    void ShapeAsymmetricSpinnaker(float aws, float awa, const GmMat3& sailRotation) const;
    // Shape a spinnaker on its way up or down. One of the two functions above must be called first.
    void HaulSpinnakerUp(float done) const;
    void HaulSpinnakerDown(float done) const;

private:
    struct SPoint {
        GmVec3 Pos, Normal;
    };
    // Replaces each point of the shown sail by what `shape` returns. The arguments of `shape` are the point as it was
    // modelled, the point as it is shown so far, and the index of both.
    template <class F> void Shape(F shape) const;
    void Bend(SPoint& point, float fromLuff) const;

    const CBoatSail& m_Sail;
    const CPlugVisual3D& m_Base;
    const CPlugVisual3D* const m_Flat;
    CPlugVisual3D& m_Shown;
    const float m_Bulge, m_Shiver, m_Phase;
    GmVec3 m_Min, m_Max, m_Size; // the box around the sail as it was modelled
    float m_Depth;
};
