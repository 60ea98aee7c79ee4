#pragma once

#include "control/editors/color_chooser.h"
#include "core/nod_link.h"

// Listens to the colour chooser of a screen, for as long as this lives.
class CColorChoice {
public:
    using CListener = CControlColorChooser::CListener;

    CColorChoice() = default;
    CColorChoice(const CColorChoice&) = delete;
    ~CColorChoice() { Release(); }

    // Does nothing if `chooser` is null. If it already has a listener, it only gets the colour.
    void Bind(CControlColorChooser* chooser, const GmColor& color, CListener listener)
    {
        Release();
        if (!chooser) return;
        chooser->SetColor(color);
        if (chooser->HueListener.Object || chooser->SquareListener.Object) return;
        // The style of the chooser decides which of them is called.
        chooser->HueListener = chooser->SquareListener = listener;
        m_Chooser = chooser;
    }

private:
    void Release()
    {
        if (m_Chooser) m_Chooser->HueListener = m_Chooser->SquareListener = {};
        m_Chooser = nullptr;
    }

    CMwNodLink<CControlColorChooser> m_Chooser;
};
