#pragma once

#include "core/gm/gm.h"
#include "core/nod_link.h"
#include "hms/view/picker.h"

#include <optional>

class CPaintCanvas;
class CPaintScene;
struct SPaintFade;
struct SPaintImage;
struct SPaintToolValues;

// Lays images onto the model where the pointer is: the camera projects a brush, and a sticker follows the surface.
// Without `commit`, the image is only shown.
class CPaintStrokes {
public:
    CPaintStrokes(CPaintScene& scene, CPaintCanvas& canvas, const SPaintToolValues& tool, CHmsViewport& viewport);

    struct SHit {
        GmVec3 Position, Normal;
        CPlugTree* Tree;
    };
    std::optional<SHit> FindHit() const; // where the pointer meets a part of the model that shows the edited texture
    std::optional<GmVec2> FindUv(const SHit& hit) const;
    bool IsPointerOnScene() const;
    GmVec2 GetPointerInView() const; // from -1 to 1

    // Returns the camera's distance from the model when the painter opened, divided by its present distance from `hit`.
    float GetMagnification(const SHit& hit) const;
    void PaintBrush(bool commit);
    void PaintSticker(const SHit& hit, bool commit);
    void AlignSticker(); // turns the sticker to the axes of the model

    // Picks up the sticker at `hit`. Until LetGoOfSticker, it no longer follows the surface: the pointer slides it
    // in the plane that touches the surface at `hit`.
    void PickUpSticker(const SHit& hit);
    void LetGoOfSticker() { m_PointerAtPickUp.reset(); }
    bool IsStickerPickedUp() const { return bool(m_PointerAtPickUp); }
    void PaintPickedUpSticker(bool commit);

private:
    const CHmsPicker::SPick& GetPick() const;
    SPaintImage GetImage() const;
    SPaintFade GetStickerFade() const;
    void MoveSticker(const SHit& hit);
    void Paint(SPaintImage image, float viewerRoll, const GmMat4& projection, const SPaintFade& fade, bool commit);

    CPaintScene& m_Scene;
    CPaintCanvas& m_Canvas;
    const SPaintToolValues& m_Tool;
    const CMwNodLink<CHmsViewport> m_Viewport;
    const float m_FirstDistance;
    std::optional<GmIso4> m_Sticker; // the place of the sticker, once it has touched the surface
    std::optional<GmVec2> m_PointerAtPickUp;
};
