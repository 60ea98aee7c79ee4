#pragma once

#include "control/layout.h"
#include "core/nod_link.h"
#include "function/enum.h"
#include "plug/plug.h"

enum class ETextMode : u32 { Normal, Editable, GrayedOut, Default }; // Default: the control chooses another mode
template <> inline constexpr SMwEnum EnumOf<ETextMode> = { "", { "Normal", "Editable", "GrayedOut", "Default" } };
enum class EControlDisplayType : u32 { Text, Icon, TextAndIcon };
template <> inline constexpr SMwEnum EnumOf<EControlDisplayType> = { "", { "Text", "Icon", "Text&Icon" } };

// The states of a button's icon. If a state is missing, `PickIconState` takes the most similar one.
enum EIconState : u32 {
    kIconNormal,
    kIconSelected,
    kIconFocused,
    kIconFocusedSelected,
    kIconGrayed,
    kIconGrayedSelected,
    kIconStateCount
};
u32 GetIconState(const CControlBase& control, bool isGrayed);
u32 PickIconState(const CFuncEnum& icons, u32 state);

enum class EPaletteColor : u32 { Custom = 8 }; // 0 to 7 are colours of the style sheet's palette
template <>
inline constexpr SMwEnum EnumOf<EPaletteColor> = {
    "", { "Color 0", "Color 1", "Color 2", "Color 3", "Color 4", "Color 5", "Color 6", "Color 7", "Custom" }
};

struct SControlTextColors {
    EPaletteColor ColorFromPalette = EPaletteColor::Custom;
    GmColor Color{ 1, 1, 1 };
    float ColorAlpha = 1;
    CFastStringInt CharAttributes = {}; // formatting codes before every text
    bool ForceEmbossed = false;

    void Archive(CClassicArchive& archive);
};

// How a text looks. Palette colours, and the font of a style without one of its own, come from a style sheet.
struct SControlTextLook : SControlTextColors {
    CPlugFont* Font = nullptr;
    float Height = 0, RatioXY = 0;
};

// A text as a control wants it drawn: aligned within `Box` or, if `Box` is empty, at the origin of the text's tree.
struct SControlText {
    ETextMode Mode = ETextMode::Normal;
    CFastStringInt Text = {};
    EAlignVertical AlignVertical = EAlignVertical::None;
    EAlignHorizontal AlignHorizontal = EAlignHorizontal::None;
    GmBoxAligned Box = {};
    bool IsDynamic = false;
    float ClipLength = -1;
    u32 MaxLine = CPlugTreeGenText::kSingleLine;
    // The page of the text that is drawn begins at the line `FirstLine`, and ends before `EndLine`.
    u32 FirstLine = 0, EndLine = CPlugTreeGenText::kNoEndLine;
    bool IndentsWrappedLines = false; // when a line wraps, indents all its rows but the first
};

// An icon that a control shows, beside its text or without a text.
struct SControlTextIcon {
    EControlDisplayType DisplayType = EControlDisplayType::TextAndIcon;
    CFuncEnum* Icons = nullptr; // null: the icons of the control's style
    u32 State = kIconNormal;
    CMwId IconId = {};
    u32 IconCell = 0; // if the icon's texture holds several pictures in a row: which one is shown
    bool UsesButtonStyle = true;
    bool KeepPlacement = false; // true: the picture is not moved to the `Box` of the text
};

struct SControlStyleValues {
    CMwNodRef<CMwCmdBlock> FocusGainedScript, FocusLostScript; // only saved and loaded, never run
    CMwNodRef<CPlugSound> FocusSound;
    bool FocusAreaEnable = false;
    CMwNodRef<CPlugMaterial> FocusAreaMaterial, FocusAreaMaterialReadOnly, FocusAreaMaterialSelected,
        FocusAreaMaterialFocused;
    float FocusAreaMinWidth = 0.1f, FocusAreaMinHeight = 0.1f;
    float FocusAreaXMargin = 0, FocusAreaYMargin = 0, FocusAreaZOffset = 0.001f;
    // A model that is drawn behind a control in place of the flat area if `SFocusArea::UseSolid` is set. The model is
    // designed 1 wide and 1 high, and gets stretched to the size of the area.
    CMwNodRef<CPlugSolid> FocusAreaSolid;
    CMwNodRef<CPlugFont> Font;
    float FontHeight = 0.1f, FontRatioXY = 0.9f;
    SControlTextColors Label, Editable{ .Color = { 1, 1, 0 } }, Grayed{ .Color = { 0.5f, 0.5f, 0.5f } };
    bool FitTextSize = true;
    float Skew = 0;
    CMwNodRef<CPlugShader> DefaultShader;
    CMwNodRef<CPlugSound> ActionSound, ActionBackSound;
    CMwNodRef<CFuncEnum> ButtonDefaultIcons;
    CMwId ButtonDefaultIconId;
    float ButtonIconWidth = 0.1f, ButtonIconHeight = 0.1f;
    CMwNodRef<CPlugSound> EnumSound;
    CMwNodRef<CPlugShader> EnumListShader;
    u32 EnumMaxElemCount = 0;
    float EnumIconWidth = 0.1f, EnumIconHeight = 0.1f;
    EControlDisplayType EnumForceDisplayType = EControlDisplayType::Text;
    CMwNodRef<CFuncEnum> EnumForceIcons;
    float SliderBarWidth = 0.5f, SliderBarHeight = 0.2f, SliderCursorWidth = 0.2f, SliderCursorHeight = 0.2f;
    CMwNodRef<CFuncEnum> SliderBarIcons, SliderCursorIcons;
    CMwNodRef<CPlugSound> SliderSound;
    bool QuadIsLines = false, QuadIsFill = true;
    float QuadZ = 0.25f, QuadZLines = -0.25f;
    GmColor QuadGradientColor0{ 1, 1, 1 }, QuadGradientColor1{ 1, 1, 1 };
    float QuadGradientColor0Alpha = 1, QuadGradientColor1Alpha = 1;
    GmColor LineGradientColor0{ 0, 0, 0 }, LineGradientColor1{ 0, 0, 0 };
    float LineGradientColor0Alpha = 1, LineGradientColor1Alpha = 1;
    GmColor QuadLinesColor{ 0, 0, 0 };
    float QuadLinesColorAlpha = 1;
    GmVec2 Quad_UvTopLeft{ 0, 1 }, Quad_UvBottomRight{ 1, 0 };
    CMwNodRef<CControlEffectMaster> EffectMaster;
};

// The look that controls share: texts, icons, highlights, sounds and effects.
class CControlStyle : public CPlug, public SControlStyleValues {
    MW_CLASS(CControlStyle, CPlug)

    CControlStyle();
    ~CControlStyle() override;
    CMwId* GetIdPtr() override { return &Id; }
    void OnCreate() override;

    CMwNodRef<CControlStyle> Clone() const; // the copy has no id, and keeps its present colours under any style sheet
    void BakeStyleSheet(const CControlStyleSheet* sheet = nullptr);
    // Takes palette colours, and the font if the style has none of its own, from `sheet`. The function without this
    // parameter takes them from `PaletteSheet`.
    SControlTextLook GetTextLook(ETextMode mode) const;
    SControlTextLook GetTextLook(ETextMode mode, const CControlStyleSheet* sheet) const;
    void CopyLabelTextAttributes();
    float GetQuadSkew() const { return -2 * Skew; } // returns Skew in the form that quads take

    // The Build functions make what controls draw: control/style/build_text.cpp and focus_area.cpp. `*tree` may be
    // null.
    void BuildText(CMwNodRef<CPlugTree>* tree, CControlBase& control, const SControlText& text) const;
    void BuildTextWithIcon(CMwNodRef<CPlugTree>* tree, CControlBase& control, const SControlText& text,
                           const SControlTextIcon& icon) const;
    struct SFocusArea {
        bool IsReadOnly = false, IsSelected = false, IsFocused = false;
        bool UseSolid = false, IsDynamic = false;
        bool UseStoredBox = false; // the area covers the control's `Box`, not the box that ComputeBox returns
    };
    void BuildFocusArea(CMwNodRef<CPlugTree>* tree, CControlBase& control, const SFocusArea& area) const;

    CMwId Id;
    // The sheet that found the style last. It gives the style palette colours, and a font if the style has none of its
    // own.
    CMwNodLink<CControlStyleSheet> PaletteSheet;

private:
    const SControlTextColors& GetColors(ETextMode mode) const;
    void BuildTextTree(CMwNodRef<CPlugTree>* tree, const SControlText& text) const;
    void PlaceInBox(CPlugTree& tree, const SControlText& text) const;
    void SetColorFromPalette(SControlTextColors& colors, EPaletteColor color);
    void SetLabelPalette(EPaletteColor color) { SetColorFromPalette(Label, color); }
    void SetEditablePalette(EPaletteColor color) { SetColorFromPalette(Editable, color); }
    void SetGrayedPalette(EPaletteColor color) { SetColorFromPalette(Grayed, color); }
    void SetButtonDefaultIcons(CFuncEnum* icons);
    void ReadOldIcons(CClassicArchive& archive);
    void ReadOldColors(CClassicArchive& archive, u32 chunk);
    void ReadOldFocusArea(CClassicArchive& archive, u32 shaderCount);
    void ReadOldSlider(CClassicArchive& archive);
};

// Returns the look of controls that have no other. Never null.
CMwNodRef<CControlStyle> LoadDefaultControlStyle();
