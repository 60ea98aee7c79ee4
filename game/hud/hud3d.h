#pragma once

#include "game/hud/hud3d_marker.h"
#include "game/hud/hud3d_shapes.h"

class CPlugFont;
class CPlugVisualIndexedTriangles;
class CSceneHelperDrawer;
struct SSceneHelperDrawSet;

struct SHud3dLayout;

struct SHud3dSettings {
    bool Players = true, Markers = true, DisplayAvatar = true, DisplayName = true, DisplayBg = true;
    bool DoDistanceFade = true;
    float DistMax = 500, DisplaySize = 2;
    GmColor PlayerBaseTint, MarkerBaseTint; // dark, because the names are white
    float PlayerBaseAlpha = 1, MarkerBaseAlpha = 1;
    // `WorldCartoucheAltitude` raises a label above its object in the scene, in metres. `ScreenCartoucheAltitude`
    // raises the label further on the screen, where 1 is half of the screen's height.
    float WorldCartoucheAltitude = 0.5f, ScreenCartoucheAltitude = 0.1f;
    bool ForceNameShadow = false;
    float NameClipLengthSizeRatio = 20; // how many times wider than an avatar a name can be; the rest is cut off
    float NameRatioXY = 1;
    float LineWidthRatio = 0.001f, GaugeYPos = -1.2f, GaugeHeight = 0.005f, GaugeWidth = 0.05f;
    u32 VisibilityFadeDuration = 1000, VisibilityTestPeriod = 500; // ms

    float AimMargin = 0,
          IconSizeRatio = 0.015f; // `IconSizeRatio` times DisplaySize is the width of icons before `IconScaling`
    bool DimOccludedIcons = false;
    float OccludedIconAlpha = 0.3f;
    struct SIconScaling {
        float NearScale = 1, NearDistance = 0, FarScale = 1, FarDistance = 0;
    };
    // how icons shrink or grow with the distance; without `IconScaling`, all icons have the same size
    std::optional<SIconScaling> IconScaling;
};

// Labels over the players and ghosts of a scene, and over what editors mark. A label can have a name, pictures and up
// to three gauges. The derived class calls Update in each frame, and shows the overlay.
class CGameHud3d : public CMwNod {
    MW_CLASS(CGameHud3d, CMwNod)

    explicit CGameHud3d(CScene3d& scene);
    ~CGameHud3d() override;

    SHud3dMarker& AddObjectMarker(CSceneMobil& object); // for a player or a ghost
    SHud3dMarker& AddBoxMarker(const GmIso4& location, const GmBoxAligned& box);
    void RemoveObjectMarker(const SHud3dMarker& marker); // also removes box markers with the same `Mobil`
    void RemoveMarker(const SHud3dMarker& marker);
    void Update(const CSceneCamera& camera);

    void SetFont(CPlugFont* font); // the font of the names; null: names are not shown
    CScene2d& GetOverlay() const;
    size_t GetShownCount() const { return m_ShownCount; }

    SHud3dSettings Settings;
    CHud3dShapes Shapes;

private:
    struct SPicture;
    struct SLabel {
        SHud3dMarker Marker;
        std::unique_ptr<SPicture> Avatar, Icon;
    };
    using FLabels = std::vector<std::unique_ptr<SLabel>>;
    CScene2d* GetOverlayNod() const { return &GetOverlay(); }
    void Draw(const SSceneHelperDrawSet& set, SLabel& label, const SHud3dMarker::SPlace& place, bool isPlayer);
    void DrawBackground(CPlugVisualIndexedTriangles& quads, const SHud3dLayout& layout, GmVec2 lineEnd,
                        const GmVec4& color) const;
    void DrawGauges(CPlugVisualIndexedTriangles& quads, const SHud3dMarker& marker, const SHud3dLayout& layout,
                    float alpha) const;
    static void Hide(const SLabel& label);

    const CMwNodRef<CScene2d> Overlay;
    const CMwNodLink<CScene3d> m_Scene;
    CMwNodRef<CPlugFont> m_Font;
    std::unique_ptr<CSceneHelperDrawer> m_Drawer;
    FLabels m_Players, m_Markers;
    size_t m_ShownCount = 0;
};

// The places of a label's parts on the screen. x runs from -`halfWidth` at the right edge to `halfWidth` at the left
// one, y from -1 at the bottom to 1 at the top. The heights of pictures are multiplied by kAspect, so that squares look
// square.
struct SHud3dLayout {
    static constexpr float kAspect = 16 / 9.f; // `halfWidth` is 1 in a view of this shape

    struct SParts {
        bool HasName = false, HasAvatar = false, HasWhiteSquare = false, HasIcon = false;
        float NameWidth = 0, IconSize = 0;
        u32 GaugeCount = 0;
        u32 CountWithoutGauges() const { return u32(HasName) + HasAvatar + HasWhiteSquare + HasIcon; }
    };
    SHud3dLayout(const SHud3dSettings& settings, const SParts& parts, GmVec2 anchor, float halfWidth);

    float PictureWidth;                                       // the width of the avatar and of the white square
    GmVec2 Center, Size;                                      // the label's box, which is kept on the screen
    GmVec2 IconCenter, SquareCenter, AvatarCenter, NameStart; // the middles of the pictures, and where the name begins
    float FirstGaugeY; // the height of the middle of the first gauge; the other gauges follow below it
};

struct SHud3dBar {
    float Begin, End; // as fractions of the gauge's length
    bool IsFull;
};
std::vector<SHud3dBar> SplitHud3dGauge(float value, float step);
