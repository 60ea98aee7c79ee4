#pragma once

#include "core/gm/gm.h"
#include "plug/geometry/visuals/visual_indexed_triangles.h"
#include "scene/vehicles/boats/sail.h"

// The winds at a boat: their speeds, and their angles from the bow.
struct SBoatWind {
    float Tws = 0, Twa = 0; // the true wind, relative to the water
    float Aws = 0, Awa = 0; // the apparent wind, which the moving boat feels
};

// One sail of one boat: how far it is hoisted, how it is trimmed, and how the wind shapes its cloth.
class CBoatSailState : public CMwNod {
    MW_CLASS(CBoatSailState, CMwNod)

    enum ESheetSound : u32 { Silent, SheetsIn, EasesOut };

    CBoatSailState() { Reset(); }
    explicit CBoatSailState(CBoatSail* sail) : Sail(sail) { Reset(); }
    void Reset();
    // Finds the sail's trees in the solid of a boat. Returns false if some are missing, or if their meshes do not fit.
    bool Bind(const CPlugSolid& solid);
    void Unbind();

    EBoatSailType GetType() const { return Sail ? Sail->SailType : EBoatSailType::None; }
    // Sets how far the sail may swing out: `sheet` is from 0 (tight) to 1 (loose). With `isOnPort`, the sail stands on
    // the port side, because the wind comes from starboard.
    void SetSheet(bool isOnPort, float sheet);
    float GetOptimalSailAngle(const SBoatWind& wind) const;
    float GetBoatSpeedCoef(const SBoatWind& wind) const;
    float GetHeelAngle(const SBoatWind& wind) const;

    void UpdateTrim(const SBoatWind& wind, float heel, float dt); // to be called in each step
    void HideTrees();
    void Update(const SBoatWind& wind, float dt, bool hasLowBoom); // to be called in each frame

    const CMwNodRef<CBoatSail> Sail;
    EBoatSailState SailState = EBoatSailState::Down;
    float SailStateCoef = 0;                      // how far SailState has got, from 0 to 1
    bool AutoTrim = false;                        // the crew trims the sail to the wind
    bool AutomaticSheetTargetSpeedEnable = false; // with AutoTrim: the crew takes some time to trim the sail
    bool SailToWind = false;                      // the sheet is loose, so that the sail turns with the wind
    CMwId OptimalCurveSetId;
    float LegacySailAngle = 0; // the best angle of the sail by the rules of the old physics

    // Angles from the middle line of the boat, in radians, and above 0 with the wind from port. SheetTarget: how far
    // the sheet lets the sail swing out. SailAngle and BoomAngle: where the simulation has the sail and its boom.
    // ShownSailAngle and ShownBoomAngle: where the frame shows them.
    float SheetTarget = 0, SailAngle = 0, BoomAngle = 0;
    float ShownSailAngle = 0, ShownBoomAngle = 0;
    ESheetSound SheetSound = Silent;
    float Shiver = 0; // 0 to 1

private:
    float GetLegacyLuffCoef(const SBoatWind& wind) const;
    float GetTargetAngle(const SBoatWind& wind) const;
    void UpdateShiver(const SBoatWind& wind, float dt);
    void PlaceTrees();
    void ShapeSail(const SBoatWind& wind);

    CMwNodLink<CPlugTree> SailTree, BoomTree, BoomLowTree;
    CMwNodRef<CPlugVisualIndexedTriangles> SailVisualBase, SailVisualFlat; // as modelled
    CMwNodRef<CPlugVisualIndexedTriangles> m_SailVisual;                   // the mesh of the sail as the wind shapes it
    // The orders in which the triangles of the sail are drawn: [1] while the wind comes from starboard (Awa above 0),
    // otherwise [0]. A sail of the type Spi always uses [0].
    std::array<std::vector<u16>, 2> m_DrawOrders;
    u32 m_ShownDrawOrder = 0;
    GmIso4 m_RestLocation;
    float m_Bulge = 0, m_ShiverPhase = 0;
};

// Sets the best angles of the sails for the old physics, which has no curves for them.
void SetLegacyOptimalSailAngles(std::span<const CMwNodRef<CBoatSailState>> sails, const CBoatSailState* headSail,
                                const SBoatWind& wind);
