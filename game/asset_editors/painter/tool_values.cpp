/*
 * Keeps the values of the current tool and swaps them when the tool changes. Most sizes live in
 * `Scale` itself, but the brush has its size on the model in separate fields, from which
 * SetMagnification derives `Scale`. Whatever changes the brush's size must therefore call
 * SetMagnification afterwards.
 */
#include "game/asset_editors/painter/tool_values.h"

#include "core/gm/gm_real.h"
#include "game/menus/painter_setting.h"

void SPaintToolValues::SetMode(EPaintMode mode)
{
    const bool isTextLeft = m_IsText;
    // The first pass stores the values of the mode that is left, then switches `Mode`; the second
    // loads those of the new mode. The scale of a text sticker is not stored, because the memory
    // still holds the scale for images, put there by SetIsImageText.
    for (const bool stores : { true, false }) {
        SMemory& memory = m_Memory[u32(Mode)];
        const auto exchange = [stores](float& kept, float& used) { stores ? kept = used : used = kept; };
        if (Mode <= EPaintMode::Layer) exchange(memory.Shininess, Shininess);
        if (HasImage()) exchange(memory.Opacity, Opacity), exchange(memory.Angle, Angle);
        if (Mode == EPaintMode::Fill || (Mode == EPaintMode::Sticker && !(stores && isTextLeft)))
            exchange(memory.Scale, Scale);
        if (stores) Mode = mode, m_IsText = false;
    }
    if (Mode == EPaintMode::Brush) SetMagnification(m_Magnification);
}

void SPaintToolValues::SetIsImageText(bool isImageText)
{
    if (std::exchange(m_IsText, isImageText) == isImageText) return;
    float& ofImages = m_Memory[u32(EPaintMode::Sticker)].Scale;
    // Saves the scale for images until the sticker shows an image again. A text starts at 0.49.
    if (Mode == EPaintMode::Sticker && isImageText) ofImages = std::exchange(Scale, 0.49f);
    if (Mode == EPaintMode::Sticker && !isImageText) Scale = ofImages;
    if (Mode == EPaintMode::Brush && isImageText) m_BrushScale = 0.14f;
    if (Mode == EPaintMode::Brush) SetMagnification(m_Magnification);
}

void SPaintToolValues::SetMagnification(float magnification)
{
    m_Magnification = magnification;
    // A brush of 0.05 on the model at a magnification of 2 gets a scale of 0.1.
    Scale = magnification * GetBrushScaleOnModel();
}

SPaintToolValues::SScale SPaintToolValues::GetScale(const CGameCtnPainterSetting& setting) const
{
    if (Mode == EPaintMode::Fill) return { Scale, setting.MinMaxScaleFill };
    if (Mode == EPaintMode::Brush)
        return { GetBrushScaleOnModel(), m_IsText ? setting.MinMaxScaleBrushText : setting.MinMaxScaleBrush };
    if (Mode == EPaintMode::Sticker)
        return { Scale, m_IsText ? setting.MinMaxScaleStickerText : setting.MinMaxScaleSticker };
    return { ClampReal(Scale, 0, 1), { 0, 1 } };
}

void SPaintToolValues::SetScale(float scale)
{
    if (Mode != EPaintMode::Brush)
        Scale = scale;
    else {
        (m_IsText ? m_TextBrushScale : m_BrushScale) = scale;
        SetMagnification(m_Magnification);
    }
}

float SPaintToolValues::GetScaleNormalized(const CGameCtnPainterSetting& setting) const
{
    const auto [value, range] = GetScale(setting);
    // An empty range would divide by zero. In a range from 0.1 to 0.5, a value of 0.2 gives 0.25,
    // and SetScaleNormalized turns 0.25 back into 0.2.
    return range.x == range.y ? value : (value - range.x) / (range.y - range.x);
}

void SPaintToolValues::SetScaleNormalized(const CGameCtnPainterSetting& setting, float x)
{
    const auto [value, range] = GetScale(setting);
    x = ClampReal(x, 0, 1);
    SetScale((1 - x) * range.x + x * range.y);
}

void SPaintToolValues::ChangeScale(const CGameCtnPainterSetting& setting, float relativeChange)
{
    const auto [value, range] = GetScale(setting);
    // With a value of 0.2 and a change of 0.5, the result is 0.7 for the fill tool and 0.3 for the
    // others, before the limits apply.
    SetScale(ClampReal(value + (Mode == EPaintMode::Fill ? relativeChange : relativeChange * value), range.x, range.y));
}

void SPaintToolValues::ResetScale()
{
    if (Mode == EPaintMode::Sticker)
        Scale = 0.25f;
    else
        m_BrushScale = 0.05f;
    if (Mode == EPaintMode::Brush) SetMagnification(m_Magnification);
}

void SPaintToolValues::RotateAngle(float angle)
{
    Angle += angle;
    // One turn is enough if the angle was in range and changes by at most a full turn: 3 + 0.5 =
    // 3.5 becomes about -2.78.
    if (Angle > kPi) Angle -= 2 * kPi;
    if (Angle < -kPi) Angle += 2 * kPi;
}
