#pragma once

#include "plug/crystal/vertex.h"

#include <optional>

class CCrystal;

// Binds vertices of a crystal to those of a partner link, one by one, so that two meshes which are edited apart meet
// without a gap. Files contain only LinkVertices and Id. Outside of tests, no link has a partner, so links have no
// effect.
class CCrystalLink {
public:
    explicit CCrystalLink(CCrystal& owner) : OwnerCrystal(&owner) {}
    CCrystalLink(const CCrystalLink&) = delete;
    ~CCrystalLink();

    bool IsActive() const { return IsEnabled && m_Partner; }
    void Disable();                                        // moves the vertices back to their saved positions
    CCrystalLink* GetPartner() const { return m_Partner; } // null after the partner was destroyed
    void SetPartner(CCrystalLink* partner);

    void SetVertices(CCrystalVertices vertices); // also clears the positions that the link has saved
    // Takes `vertex` off the list, and the vertex that it is bound to off the partner's list, so that the others stay
    // in pairs.
    void RemoveVertexPair(const CCrystalVertex* vertex);

    // RestorePositions exchanges the positions of the vertices with the saved ones. SwapBackPositions undoes that.
    void RestorePositions();
    void SwapBackPositions();

    void MakeVertexPairsMeet(); // moves each vertex, its partner, or both

    CCrystal* const OwnerCrystal;
    s32 Id = -1;
    bool IsEnabled = false;
    GmIso4 Transform;                  // maps positions from the partner's side to this link's side
    std::optional<GmIso4> MirrorFrame; // if set, this link and its partner meet in the plane z = 0 of this frame
    std::vector<CCrystalVertex*> LinkVertices;
    std::vector<GmVec3> SavedPositions; // where each vertex would be without the link; empty if nothing was saved
    bool PositionsSwapped = false;

private:
    size_t GetSavedPositionCount() const { return std::min(SavedPositions.size(), LinkVertices.size()); }
    GmVec3 GetUnlinkedPosition(size_t index) const;
    void RemoveAt(size_t index);

    CCrystalLink* m_Partner = nullptr;
    std::vector<CCrystalLink*> m_PartnerOf;
};
