#pragma once

#include "game/map_editor/decals/bitmap_sets.h"

// Shows a bitmap as a floor in a scene, for a brush to paint on.
class CBitmapFloor {
public:
    // Returns null if the bitmap has no picture, or if the material that shows it is missing.
    static std::unique_ptr<CBitmapFloor> Create(CScene& scene, CPlugBitmap& bitmap, const GmVec3& camera);
    ~CBitmapFloor();
    CBitmapFloor(const CBitmapFloor&) = delete;

    // The material of the floor, and the picture in it that the bitmap replaces.
    static constexpr const char16_t *kMaterial =
                                        u":data:\\GameData\\Media\\MaterialInstance\\BitmapDecals.Material.Kvz",
                                    *kReplacedPicture =
                                        u":data:\\GameData\\Media\\Texture\\Image\\BitmapDecals.Texture.Kvz";

    const SDecalPlane Plane;
    const CMwNodRef<CHmsCollZone> Zone;

private:
    explicit CBitmapFloor(const SDecalPlane& plane);

    CMwNodRef<CSceneMobil> m_Mobil;
};
