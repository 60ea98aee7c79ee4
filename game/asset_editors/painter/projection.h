#pragma once

#include "core/gm/gm_frustum.h"
#include "core/gm/gm_mat4.h"

// How the painter lays images onto the model: matrices lead from its points to the image, whose middle is at 0.

// The image, as it lies on what it is projected from.
struct SPaintImage {
    // Two lines of a turn, then the offset. Seen from a place that is rolled against the image, the offset is, too.
    std::array<float, 6> GetTransform(float roll = 0) const;
    GmMat4 GetMatrix(float roll = 0) const;

    GmVec2 Place;    // of its middle
    float Scale = 1; // of its longer side
    float Angle = 0;
    bool IsMirrored = false;
    u32 Width = 1, Height = 1; // in pixels
};

GmMat4 GetBrushProjection(const GmFrustum& view, const GmIso4& modelToCamera); // as wide as the picture is high

// A sticker lies on the surface: x and y are the image's, and z leads into the model.
GmMat3 GetStickerAxes(const GmVec3& normal);
void MoveSticker(GmIso4* sticker, const GmVec3& position, const GmVec3& normal); // it does not roll on its way
// Turned by the angle, its top is near an axis of the model: now it is that axis.
void AlignSticker(GmIso4* sticker, float angle, const GmMat3& model);
GmMat4 GetStickerProjection(const GmIso4& sticker, const GmIso4& model);
float GetStickerRoll(const GmMat3& sticker, const GmMat3& camera); // looking the same way

GmMat4 GetMirrored(GmMat4 projection); // onto the other side of the model

// An image fades out behind the point that it is laid on: from 0 to 1, as deep as given on both sides of it.
struct SPaintFade {
    GmMat4 GetMatrix(bool isMirrored) const;

    GmVec3 Direction, Point; // in the space of the model
    float Depth = 1;
};
