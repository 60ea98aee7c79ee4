#include "plug/crystal/link.h"

#include "plug/crystal/crystal.h"

#include <algorithm>

namespace {

// Returns whether a vertex moves to the place of its partner in the other mesh. A vertex with faces does so if one of
// the faces is curved, and a vertex without faces unless an edge with a marker joins it to a vertex of three or more
// edges. If both vertices do so, or neither does, they meet halfway.
bool FollowsPartner(const CCrystalVertex& vertex)
{
    if (!vertex.Faces.empty()) return std::ranges::any_of(vertex.Faces, &SCrystalFace::IsCurved);
    return std::ranges::none_of(vertex.Edges, [&](const CCrystalEdge* edge) {
        return edge->Marker != 0 && edge->GetOtherEnd(&vertex)->Edges.size() > 2;
    });
}

// Returns the point where the line through two points crosses the plane z = 0 of `frame`. Returns nothing if the line
// is parallel to that plane.
std::optional<GmVec3> CrossMirror(GmVec3 from, GmVec3 to, const GmIso4& frame)
{
    from.InverseTransform(frame);
    to.InverseTransform(frame);
    if (!(std::fabs(to.z - from.z) > 1e-5f)) return {};
    return (from + (to - from) * (from.z / (from.z - to.z))).MultIso4(frame);
}

} // namespace

CCrystalLink::~CCrystalLink()
{
    Disable();
    SetPartner(nullptr);
    for (CCrystalLink* link : m_PartnerOf) link->m_Partner = nullptr;
}

void CCrystalLink::Disable()
{
    if (!IsEnabled) return;
    for (size_t i = 0; i < GetSavedPositionCount(); ++i) LinkVertices[i]->Position = SavedPositions[i];
    SavedPositions.clear();
    IsEnabled = false;
    OwnerCrystal->MarkDirty();
}

void CCrystalLink::SetPartner(CCrystalLink* partner)
{
    if (m_Partner) std::erase(m_Partner->m_PartnerOf, this);
    m_Partner = partner;
    if (partner) partner->m_PartnerOf.push_back(this);
}

void CCrystalLink::SetVertices(CCrystalVertices vertices)
{
    LinkVertices = std::vector(vertices.begin(), vertices.end());
    SavedPositions.clear();
}

void CCrystalLink::RemoveVertexPair(const CCrystalVertex* vertex)
{
    for (size_t i = LinkVertices.size(); i--;) {
        if (LinkVertices[i] != vertex) continue;
        RemoveAt(i);
        if (m_Partner && m_Partner != this) m_Partner->RemoveAt(i);
    }
}

void CCrystalLink::RemoveAt(size_t index)
{
    if (index < LinkVertices.size()) LinkVertices.erase(LinkVertices.begin() + index);
    if (index < SavedPositions.size()) SavedPositions.erase(SavedPositions.begin() + index);
}

void CCrystalLink::RestorePositions()
{
    for (size_t i = 0; i < GetSavedPositionCount(); ++i) std::swap(LinkVertices[i]->Position, SavedPositions[i]);
    PositionsSwapped = !SavedPositions.empty();
}

// Undoes RestorePositions in reverse order, because a vertex may be listed twice after vertices were merged.
void CCrystalLink::SwapBackPositions()
{
    for (size_t i = GetSavedPositionCount(); i--;) std::swap(LinkVertices[i]->Position, SavedPositions[i]);
    PositionsSwapped = false;
}

GmVec3 CCrystalLink::GetUnlinkedPosition(size_t index) const
{
    return index < SavedPositions.size() ? SavedPositions[index] : LinkVertices[index]->Position;
}

void CCrystalLink::MakeVertexPairsMeet()
{
    if (!IsActive()) return;
    for (size_t i = 0; i < std::min(LinkVertices.size(), m_Partner->LinkVertices.size()); ++i) {
        CCrystalVertex &own = *LinkVertices[i], &other = *m_Partner->LinkVertices[i];
        own.Position = GetUnlinkedPosition(i);
        other.Position = m_Partner->GetUnlinkedPosition(i);
        const GmVec3 otherHere = GmVec3(other.Position).MultIso4(Transform);
        const GmVec3 ownThere = GmVec3(own.Position).MultIso4(m_Partner->Transform);
        if (MirrorFrame) {
            if (const auto crossing = CrossMirror(otherHere, own.Position, *MirrorFrame)) {
                own.Position = *crossing;
                other.Position = GmVec3(*crossing).InverseTransform(Transform);
            }
        } else if (FollowsPartner(own) == FollowsPartner(other)) {
            own.Position += (otherHere - own.Position) * 0.5f;
            other.Position += (ownThere - other.Position) * 0.5f;
        } else if (FollowsPartner(own))
            own.Position = otherHere;
        else
            other.Position = ownThere;
    }
}
