#pragma once

#include "core/nod_link.h"
#include "plug/geometry/visuals/visual.h"

// The shape of a visual at rest, for code that moves its vertices from frame to frame. A visual must not have more than
// one CPlugRestShape. Files contain the positions of this shape, and the visual gets them back when this object is
// destroyed.
class CPlugRestShape {
public:
    explicit CPlugRestShape(CPlugVisual& visual);
    CPlugRestShape(const CPlugRestShape&) = delete;
    ~CPlugRestShape();

    void Take(); // makes the visual's present shape the shape at rest
    bool IsOf(const CPlugVisual& visual) const { return m_Visual.Get() == &visual; }

    // Gives a copy of `visual` the shape at rest, because the copy has taken over the moved vertices.
    static void Restore(const CPlugVisual& visual, CPlugVisual& copy);

    std::vector<GmVec3> Positions, Normals;

    // While this object lives, a visual that is being saved has its shape at rest.
    class CSaveAtRest {
    public:
        CSaveAtRest(const CPlugVisual& visual, const CClassicArchive& archive);
        CSaveAtRest(const CSaveAtRest&) = delete;
        ~CSaveAtRest();

    private:
        CPlugRestShape* const m_Shape;
    };

private:
    void Swap();

    const CMwNodLink<CPlugVisual> m_Visual;
    const CPlugVisual* const m_Key; // the visual's address: the key in AllShapes(), even after the visual is destroyed
};
