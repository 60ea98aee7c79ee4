#pragma once

#include "core/class_info.h"
#include "core/gm/gm.h"

class CGameCtnPainterSetting;

enum class EPaintMode : u32 { Fill, Brush, Sticker, Layer, Team, None };
template <> inline constexpr SMwEnum EnumOf<EPaintMode> = { "", { "Fill", "Brush", "Sticker", "Layer" } };

// The values with which the current tool paints. Tools keep some of them, such as the shininess, for the next time that
// they are used.
struct SPaintToolValues {
    void SetMode(EPaintMode mode);
    bool HasImage() const { return Mode == EPaintMode::Brush || Mode == EPaintMode::Sticker; }

    // the scale from 0 to 1: 0 is the smallest that `setting` allows for the tool, and 1 the largest
    float GetScaleNormalized(const CGameCtnPainterSetting& setting) const;
    void SetScaleNormalized(const CGameCtnPainterSetting& setting, float x);
    // Makes the scale larger by `relativeChange` times its value. For the fill tool, adds `relativeChange` itself. The
    // scale stays within the range that `setting` allows.
    void ChangeScale(const CGameCtnPainterSetting& setting, float relativeChange);
    void ResetScale();
    void RotateAngle(float angle);

    void SetIsImageText(bool isImageText); // whether the tool paints with a text; texts and images have separate sizes
    bool IsText() const { return m_IsText; }
    // Keeps the size of the brush on the model: the farther away the model is, the smaller the brush is on the screen.
    // `magnification` comes from CPaintStrokes::GetMagnification.
    void SetMagnification(float magnification);
    float GetBrushScaleOnModel() const { return m_IsText ? m_TextBrushScale : m_BrushScale; }

    EPaintMode Mode = EPaintMode::None;
    float Scale = 0.1f, Shininess = 0.65f, Opacity = 1, Angle = 0; // `Opacity`: 1 is opaque
    GmColor Color{ 0.6588f, 0.4784f, 0.22745f };
    bool IsImageMirrored = false;
    bool IsSymmetric = false; // both sides of the model are painted

private:
    struct SScale {
        float Value;
        GmVec2 Range;
    };
    SScale GetScale(const CGameCtnPainterSetting& setting) const;
    void SetScale(float scale);

    struct SMemory {
        float Scale = 0, Shininess = 0.65f, Opacity = 1, Angle = 0;
    };
    SMemory m_Memory[u32(EPaintMode::None) + 1] = { { 0.1f }, {}, { 0.25f } };
    float m_BrushScale = 0.05f, m_TextBrushScale = 0.2f, m_Magnification = 1;
    bool m_IsText = false;
};
