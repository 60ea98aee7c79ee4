/*
 * Keeps the unmoved positions of visuals whose vertices are animated, and finds them through one
 * global map by the visual's address. The constructor registers the shape and copies the vertices.
 * Saving swaps the rest positions into the visual and out again afterwards, and destruction swaps
 * them in for good. Only positions go back to a visual; the normals stay with this object.
 */
#include "plug/geometry/visuals/rest_shape.h"

#include "core/archive.h"

#include <unordered_map>

using CShapes = std::unordered_map<const CPlugVisual*, CPlugRestShape*>;
static CShapes& AllShapes()
{
    static CShapes& s_All = *new CShapes; // never destroyed, because shapes may last until the program ends
    return s_All;
}

CPlugRestShape::CPlugRestShape(CPlugVisual& visual) : m_Visual(&visual), m_Key(&visual)
{
    AllShapes()[m_Key] = this;
    Take();
}

CPlugRestShape::~CPlugRestShape()
{
    const auto own = AllShapes().find(m_Key);
    // The entry may belong to another shape: after the visual of this one was destroyed, a new visual can have got its
    // address.
    if (own != AllShapes().end() && own->second == this) AllShapes().erase(own);
    if (!m_Visual) return;
    Swap();
    m_Visual->MarkChanged();
}

void CPlugRestShape::Take()
{
    const auto take = [this](EPlugVertexUsage usage, std::vector<GmVec3>& values) {
        values.clear();
        if (const auto data = m_Visual->FindVertexData<GmVec3>(usage))
            for (const GmVec3& value : data) values.push_back(value);
    };
    take(EPlugVertexUsage::Position, Positions);
    take(EPlugVertexUsage::Normal, Normals);
    // Keeps one normal for each position even if the visual has none, so that the same index suits
    // both lists.
    Normals.resize(Positions.size());
}

void CPlugRestShape::Swap()
{
    const auto positions = m_Visual->FindVertexData<GmVec3>(EPlugVertexUsage::Position);
    // After a change of the vertex count nothing is moved. Otherwise a second call undoes the
    // first, which CSaveAtRest relies on.
    if (!positions || positions.Count != Positions.size()) return;
    for (u32 i = 0; i < positions.Count; ++i) std::swap(positions[i], Positions[i]);
}

static CPlugRestShape* FindShape(const CPlugVisual& visual)
{
    const auto found = AllShapes().find(&visual);
    // IsOf is needed because an entry can outlast its visual and then match a new one at the same
    // address.
    return found != AllShapes().end() && found->second->IsOf(visual) ? found->second : nullptr;
}

void CPlugRestShape::Restore(const CPlugVisual& visual, CPlugVisual& copy)
{
    const CPlugRestShape* const shape = FindShape(visual);
    const auto positions =
        shape ? copy.FindVertexData<GmVec3>(EPlugVertexUsage::Position) : SPlugVertexValues<GmVec3>();
    if (!positions || positions.Count != shape->Positions.size()) return;
    for (u32 i = 0; i < positions.Count; ++i) positions[i] = shape->Positions[i];
}

CPlugRestShape::CSaveAtRest::CSaveAtRest(const CPlugVisual& visual, const CClassicArchive& archive)
    : m_Shape(archive.IsWriting ? FindShape(visual) : nullptr)
{
    if (m_Shape) m_Shape->Swap();
}

CPlugRestShape::CSaveAtRest::~CSaveAtRest()
{
    if (m_Shape) m_Shape->Swap();
}
