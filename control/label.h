#pragma once

#include "control/text.h"

// A text that users only read, a page of a long one, or a picture.
class CControlLabel : public CControlText {
    MW_CLASS(CControlLabel, CControlText)

    CControlLabel();
    void OnCreate() override;
    void Draw() override;
    void Clean() override;
    bool SetText(const CFastStringInt& text) override;
    void SetReadOnly(bool) override {} // a label is always read-only
    CFastStringInt GetText() const override { return Label; }
    u32 GetLineCount() override; // counts the lines of the present text, even if it was not drawn yet
    std::vector<CPlugTree*> GetTreesForEffects() const override { return { TextTree.Get(), m_Picture.Get() }; }

    void SetCurrentPage(u32 page); // pages have MaxLine lines and count from 0; a page beyond the last is ignored
    u32 GetPageCount() const;      // 0 if MaxLine is not above 0

    CFastStringInt Label;
    bool DontDrawText = false; // only has an effect if the label has a solid that a designer has drawn
    CMwNodRef<CPlugBitmap> Bitmap;
    CMwNodRef<CPlugShaderApply> ExternalShader; // if set, shown in place of bitmap and text
    u32 CurrentPage = 0;

private:
    void SetLabel(const CFastStringInt& text);
    void SetBitmap(CPlugBitmap* bitmap);
    void SetExternalShader(CPlugShaderApply* shader);
    void ReadOldStyle(CClassicArchive& archive);
    void DrawPicture(CMwNod& source, GmVec2 sizeIfNoBox);
    void DrawText();

    bool m_ShowsOnlyCurrentPage = false; // shows a page, not the whole text
    CMwNodRef<CPlugTree> m_Picture;
    CMwNodLink<CMwNod> m_PictureSource;
};
