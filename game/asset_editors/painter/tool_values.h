#pragma once

#include "core/class_info.h"
#include "core/gm/gm.h"

class CGameCtnPainterSetting;

enum class EPaintMode : u32 { Fill, Brush, Sticker, Layer, Team, None };
template <> inline constexpr SMwEnum EnumOf<EPaintMode> = { "", { "Fill", "Brush", "Sticker", "Layer" } };

// How the tool in use paints. Each keeps its values for when it is used again.
struct SPaintToolValues {
    void SetMode(EPaintMode mode);
    bool HasImage() const { return Mode == EPaintMode::Brush || Mode == EPaintMode::Sticker; }

    float GetScaleNormalized(const CGameCtnPainterSetting& setting) const; // within what the setting allows
    void SetScaleNormalized(const CGameCtnPainterSetting& setting, float x);
    void ChangeScale(const CGameCtnPainterSetting& setting, float k); // by that part of it
    void ResetScale();
    void RotateAngle(float angle);

    void SetIsText(bool isText); // it paints with a text, whose size is another one than that of images
    bool IsText() const { return m_IsText; }
    // Brushes keep their size on the screen: the farther the model, the larger they are on it.
    void FollowDistance(float factor);
    float GetBrushScale() const { return m_IsText ? m_TextBrushScale : m_BrushScale; }

    EPaintMode Mode = EPaintMode::None;
    float Scale = 0.1f, Shininess = 0.65f, Transparency = 1, Angle = 0; // 1 is opaque
    GmColor Color{ 0.6588f, 0.4784f, 0.22745f };
    bool IsMirrored = false;
    bool IsSymmetric = false; // both sides of the model are painted

private:
    struct SScale {
        float Value;
        GmVec2 Range;
    };
    SScale GetScale(const CGameCtnPainterSetting& setting) const;
    void SetScale(float scale);

    struct SMemory {
        float Scale = 0, Shininess = 0.65f, Transparency = 1, Angle = 0;
    };
    SMemory m_Memory[u32(EPaintMode::None) + 1] = { { 0.1f }, {}, { 0.25f } };
    float m_BrushScale = 0.05f, m_TextBrushScale = 0.2f, m_DistanceFactor = 1;
    bool m_IsText = false;
};
