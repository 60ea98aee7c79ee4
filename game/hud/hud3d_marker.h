#pragma once

#include "core/gm/gm_mat4.h"
#include "core/nod_link.h"
#include "core/text/text.h"
#include "scene/objects/mobil.h"

#include <optional>

class CHmsCollZone;
class CPlugBitmap;
struct SHud3dSettings;

// The camera and the time for which SHud3dMarker::Place places a label.
struct SHud3dView {
    GmIso4 Camera;
    GmMat4 Projection; // the camera's
    u32 NowMs = 0;
    const CHmsCollZone* Zone = nullptr; // the objects of this zone can hide others; null: nothing is hidden

    GmVec4 Project(const GmVec3& point) const;
};

// Pinned: while the object is off the screen, its label stays at the edge.
enum class EHud3dVisibility : u32 { Hidden, Pinned, OnScreen, InSight, AimedAt };

// A label over an object of the scene, or over a place.
struct SHud3dMarker {
    static constexpr float kNoGauge = -1;

    void Reset(const GmBoxAligned& box);

    struct SPlace {
        // The icon's opacity is `Opacity` times `IconOpacityFactor`. With DimOccludedIcons, `IconOpacityFactor` is
        // OccludedIconAlpha while something hides the object, unless the marker's Visibility is OnScreen.
        float Opacity = 1, IconOpacityFactor = 1;
        float IconScale = 1;
        // The point on the screen above which the label stands. The edges of the screen are at -1 and 1, and x grows to
        // the left.
        GmVec2 Anchor;
    };
    // Returns where and how to draw the label in this frame, or nothing if it is not to be drawn.
    std::optional<SPlace> Place(const SHud3dView& view, const SHud3dSettings& settings);

    bool VanishesIfMobilIsDestroyed = false;
    CMwNodLink<CSceneMobil> Mobil;
    // `Position` is relative to `Mobil`, and turns with it. Without a `Mobil`, it is a place in the world.
    GmVec3 Position, HalfSize;
    EHud3dVisibility Visibility = EHud3dVisibility::OnScreen;
    CFastStringInt Text;
    GmColor Color{ 1, 1, 1 };
    float Gauge1 = kNoGauge, Gauge2 = kNoGauge, Gauge3Right = kNoGauge, Gauge3Left = kNoGauge;
    float Gauge2Step = 1; // `Gauge2` is shown in segments of this length; 1 is the whole gauge
    CMwNodRef<CPlugBitmap> Avatar, Icon;
    bool HasWhiteSquare = false;

private:
    bool IsInSight(const GmVec3& position, const SHud3dView& view, const SHud3dSettings& settings);
    float GetSightOpacity(u32 nowMs, const SHud3dSettings& settings) const;

    std::optional<u32> m_LastTest, m_LastSeen; // ms
    bool m_IsInSight = false;
};

// Returns the opacity of a label or picture at this distance from the camera. The opacity is full up to four fifths of
// `greatest`, and 0 beyond `greatest`.
float Hud3dDistanceFade(float distance, float greatest);
