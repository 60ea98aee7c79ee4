#pragma once

#include "plug/geometry/visuals/visual_indexed_triangles.h"
#include "scene/vehicles/boats/sail.h"

// What the wind makes of a sail. In the sail's own space y is up, and the modelled sail stands around x = 0 with its
// luff at the greatest z.
struct SBoatSailCloth {
    SBoatSailCloth(const CBoatSail& sail, const CPlugVisual3D& base, const CPlugVisual3D* flat, CPlugVisual3D& shown,
                   float bulge, float shiver, float phase);

    void ShapeMainSail() const;
    void ShapeJib() const;
    void ShapeHauledJib(float done, bool goesUp) const;
    void ShapeSpinnaker(float awa) const; // needs the flat shape
    void ShapeAsymmetricSpinnaker(float aws, float awa, const GmMat3& turn) const;
    // Afterwards, of both kinds:
    void HaulSpinnakerUp(float done) const;
    void HaulSpinnakerDown(float done) const;

private:
    struct SPoint {
        GmVec3 Pos, Normal;
    };
    template <class F> void Shape(F shape) const; // of the modelled point, the shown one and the vertex
    void Bend(SPoint& point, float fromLuff) const;

    const CBoatSail& m_Sail;
    const CPlugVisual3D& m_Base;
    const CPlugVisual3D* const m_Flat;
    CPlugVisual3D& m_Shown;
    const float m_Bulge, m_Shiver, m_Phase;
    GmVec3 m_Min, m_Max, m_Size; // of the modelled sail
    float m_Depth;
};
