#pragma once

#include "core/nod_link.h"
#include "plug/geometry/visuals/visual.h"

// A visual as it is at rest, for whoever moves its vertices from frame to frame: one for each visual. Files hold this
// shape, and in the end the visual has it again.
class CPlugRestShape {
public:
    explicit CPlugRestShape(CPlugVisual& visual);
    CPlugRestShape(const CPlugRestShape&) = delete;
    ~CPlugRestShape();

    void Take(); // what the visual is now
    bool IsOf(const CPlugVisual& visual) const { return m_Visual.Get() == &visual; }

    static void Restore(const CPlugVisual& visual, CPlugVisual& copy); // which took what moves as its own

    std::vector<GmVec3> Positions, Normals;

    // While a visual is written, it rests.
    class CPause {
    public:
        CPause(const CPlugVisual& visual, const CClassicArchive& archive);
        CPause(const CPause&) = delete;
        ~CPause();

    private:
        CPlugRestShape* const m_Shape;
    };

private:
    void Swap();

    const CMwNodLink<CPlugVisual> m_Visual;
    const CPlugVisual* const m_Key; // that of the visual, even when it is gone
};
