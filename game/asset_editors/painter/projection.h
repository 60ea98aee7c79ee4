#pragma once

#include "core/gm/gm_frustum.h"
#include "core/gm/gm_mat4.h"

// How the painter lays images onto the model. A projection turns points of the model into points of a plane, and
// SPaintImage::GetPlaneToImageMatrix turns these into points of the image, whose middle is at 0.

// An image, and where it lies on the plane from which it is projected.
struct SPaintImage {
    // Returns the matrix that turns points of the plane into points of the image: the two rows of the matrix, then the
    // offset. `CenterOnPlane` is measured along the axes of the viewer. `viewerRoll` is the angle between the viewer's
    // upward axis and that of the plane.
    std::array<float, 6> GetPlaneToImageTransform(float viewerRoll = 0) const;
    GmMat4 GetPlaneToImageMatrix(float viewerRoll = 0) const;

    GmVec2 CenterOnPlane;
    float Scale = 1; // the size of the image on the plane of projection, along its longer side
    float Angle = 0;
    bool IsMirrored = false;
    u32 Width = 1, Height = 1; // in pixels
};

// Returns the camera's projection for brushes: y goes from -1 to 1 over the height of the view, and x has the same
// scale.
GmMat4 GetBrushProjection(const GmFrustum& view, const GmIso4& modelToCamera);

// Returns the axes of a sticker on the surface: y points to the top of the sticker, and z into the model.
GmMat3 GetStickerAxes(const GmVec3& normal);
// Moves the sticker along the surface without spinning it about the normal.
void MoveSticker(GmIso4* sticker, const GmVec3& position, const GmVec3& normal);
// Turns the sticker on the surface, so that its top points along an axis of the model, as nearly as the surface allows.
// Of these axes, takes the one to which the top of the image is nearest now. `imageAngle` is the angle of the image on
// the sticker.
void AlignSticker(GmIso4* sticker, float imageAngle, const GmMat3& model);
GmMat4 GetStickerProjection(const GmIso4& sticker, const GmIso4& model);
// Returns the angle between the upward axes of the sticker and of the camera, as if the sticker lay in the plane of the
// screen.
float GetStickerRoll(const GmMat3& sticker, const GmMat3& camera);

GmMat4 GetMirrored(GmMat4 projection); // mirrors the projection onto the other side of the model

// Lets an image fade out behind `Point`, so that it does not go right through the model. The picture of
// CPaintCanvas::SetDepthFade tells how strong the image is at each depth: its rows stand for the places along
// `Direction`, from `Depth` before `Point` to `Depth` behind it.
struct SPaintFade {
    GmMat4 GetModelToPictureMatrix(bool isOtherSide) const;

    GmVec3 Direction, Point; // in the space of the model
    float Depth = 1;
};
