/*
 * Resizes by averaging blocks of old pixels, one colour part at a time, into a new buffer that
 * then replaces the old picture.
 */
#include "plug/file/image_scaling.h"

void ScaleImage(CPlugFileImg& image, u32 width, u32 height)
{
    const SPlugImgLayout& from = image.Layout();
    // Old rows are found by their pitch; the new ones are packed without gaps.
    const u32 parts = from.NbComp, pitch = image.Mips()[0].Pitch;
    std::vector<u8> pixels(size_t(width) * height * parts);
    for (u32 y = 0; y < height; ++y)
        for (u32 x = 0; x < width; ++x) {
            const u32 left = u32(u64(x) * from.Width / width), top = u32(u64(y) * from.Height / height);
            // From 5 columns to 2, the blocks are 0-1 and 2-4. When enlarging, a block could be
            // empty, so it gets at least one pixel, which also keeps the divisor above 0.
            const u32 right = std::max(u32(u64(x + 1) * from.Width / width), left + 1),
                      bottom = std::max(u32(u64(y + 1) * from.Height / height), top + 1);
            for (u32 part = 0; part < parts; ++part) {
                u64 sum = 0;
                for (u32 row = top; row < bottom; ++row)
                    for (u32 column = left; column < right; ++column)
                        sum += image.Pixels()[size_t(row) * pitch + size_t(column) * parts + part];
                pixels[(size_t(y) * width + x) * parts + part] = u8(sum / (u64(right - left) * (bottom - top)));
            }
        }
    image.SetPixels({ .Format = EPlugImgFormat::Bgra, .NbComp = parts, .Width = width, .Height = height },
                    std::move(pixels));
}
