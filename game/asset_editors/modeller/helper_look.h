#pragma once

#include "core/gm/gm.h"

// One value for each state of an element: under the pointer or not, selected or not.
struct SHelperStateValues {
    float Get(bool isFocused, bool isSelected) const
    {
        return isSelected ? isFocused ? FocusedSelected : Selected : isFocused ? Focused : Plain;
    }
    float Plain, Focused, Selected, FocusedSelected;
};

// How the modeller shows the mesh that is edited.
struct SModellerLook {
    GmColor Plain{ 0, 1, 0 }, Focused{ 0, 1, 0 }, Selected{ 1, 1, 0 }, FocusedSelected{ 1, 1, 0 };
    GmColor Split{ 0, 0.5f, 0 }, Merge{ 0, 0, 1 }, Draw{ 1, 1, 1 }, Move{ 1, 0.5f, 0 }, Rotate{ 1, 0, 1 };
    GmColor Scale{ 0.5f, 0, 1 }, Error{ 1, 0, 0 };
    SHelperStateValues VertexAlpha{ 0.5f, 0.5f, 1, 1 }, EdgeAlpha{ 0.5f, 0.5f, 1, 1 },
        FaceAlpha{ 0.1f, 0.2f, 0.2f, 0.4f };
    SHelperStateValues VertexWidth{ 3, 6, 3, 6 }, EdgeWidth{ 3, 6, 3, 6 };
    float DifferentModeAlphaDivider = 1;
    // Vertices are larger for a moment after the user has switched to the mode kVertices, and edges after a switch to
    // kEdges.
    float ComponentModeChangeEffect_SizeCoef = 3, ComponentModeChangeEffect_Duration = 0.2f;
};
