#pragma once

#include "core/buffer.h"
#include "hms/item.h"
#include "scene/environment/view_numbers.h"
#include "scene/objects/mobil.h"

enum class ESceneSnowKind : u32 { Snow, Rain, Suspension, Kanji, Pollen, Stars, None };
template <>
inline constexpr SMwEnum EnumOf<ESceneSnowKind> = { "", { "Snow", "Rain", "Suspension", "Kanji", "Pollen", "Stars" } };

// Snow, rain and whatever else fills the air in front of a camera, as sprites. When the camera moves or turns away from
// the sprites, all but the stars begin anew where the camera looks.
class CSceneMobilSnow : public CSceneMobil, private CHmsItem::CCallback {
    MW_CLASS(CSceneMobilSnow, CSceneMobil)

    CSceneMobilSnow();
    ~CSceneMobilSnow() override { Item->SetCallback(0, nullptr); }
    void OnArchiveRead() override;

    void Init(ESceneSnowKind kind, CPlugBitmap* bitmap, u32 count);
    // Slants the streaks of rain. Has no effect on other kinds.
    void SetRainSlant(const GmVec3& slant) { m_RainSlant = slant; }
    void UpdateParticles(SPlugTreeView& view);

private:
    struct SParticle {
        u32 End = 0; // when the life of the particle ends, in game time
        GmVec3 Start;
    };
    struct SKindSettings;
    static SKindSettings s_KindSettings[];
    static inline float s_RainSpeed = 120;

    u32 GetIndex() const override { return 0; }
    void Release() override {}
    void RenderBefore(SPlugTreeView& view) override { UpdateParticles(view); }

    void EditInit();
    void SetKind(ESceneSnowKind kind);
    CPlugVisualSprite* GetSprites() const;
    GmVec3 GetRainAxis(const GmVec3& eye, u32 now) const;
    void Respawn(SParticle& particle, const SPlugTreeView& view, u32 now) const;

    // Returns the settings of `Kind`, which all objects of this kind share. Returns null if `Kind` is None.
    SKindSettings* GetSettings() const;
    float GetFarZ() const;
    void SetFarZ(float z);
    u32 GetLifeSpan() const;
    void SetLifeSpan(u32 ms);
    float GetDiam() const;
    void SetDiam(float size);
    float GetXYRatio() const;
    void SetXYRatio(float ratio);
    bool GetWindRotate() const;
    void SetWindRotate(bool isOn);
    float GetRainSpeed() const { return s_RainSpeed; }
    void SetRainSpeed(float speed) { s_RainSpeed = speed; }

    ESceneSnowKind Kind = ESceneSnowKind::None, EditKind = ESceneSnowKind::Stars;
    float Intensity = 1; // the share of the particles that is shown
    CMwNodRef<CPlugBitmap> EditBitmap;
    u32 EditParticleCount = 100;
    CMwNodRef<CPlugBitmap> m_Bitmap;
    GmVec3 m_RainSlant;
    std::vector<SParticle> m_Particles[CViewNumbers::kCount]; // for each view, one for each sprite
    CViewNumbers m_Views;
};
