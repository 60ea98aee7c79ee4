/*
 * Appends pictures to the camera maps, taking the shape of each frustum from the size of its
 * bitmap.
 */
#include "hms/view/camera_map_array.h"

#include "plug/file/bitmap.h"

SHmsCameraMap& CHmsCameraMapArray::AddMap(const GmIso4& location, float fovY, float zNear, float zFar,
                                          CPlugBitmap& bitmap, const void* owner)
{
    const SPlugImgLayout layout = bitmap.Image ? bitmap.Image->Layout() : SPlugImgLayout();
    const float aspect = layout.Height != 0 ? float(layout.Width) / float(layout.Height) : 1;
    Maps.push_back({ location, GmFrustum().SetPerspectiveFovY(fovY, aspect, zNear, zFar), &bitmap, owner, {} });
    // The reference holds only until Maps reallocates, which a later AddMap() can cause.
    return Maps.back();
}
