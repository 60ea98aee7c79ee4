#pragma once

#include "control/editors/color_chooser.h"
#include "core/nod_link.h"

// Listens to the colour chooser of a screen, as long as the object lives.
class CColorChooserListener {
public:
    using CListener = CControlColorChooser::CListener;

    CColorChooserListener() = default;
    CColorChooserListener(const CColorChooserListener&) = delete;
    ~CColorChooserListener() { Release(); }

    // Stops listening to the chooser of the last call. Gives `color` and `listener` to `chooser`, or only `color` if
    // `chooser` already has a listener. `chooser` may be null.
    void Bind(CControlColorChooser* chooser, const GmColor& color, CListener listener)
    {
        Release();
        if (!chooser) return;
        chooser->SetColor(color);
        if (chooser->HueListener.Object || chooser->SquareListener.Object) return;
        // The style of the chooser decides which of its two listeners is called, so both are set.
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
