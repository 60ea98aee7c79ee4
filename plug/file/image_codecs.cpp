/*
 * Encoding and decoding go through one shared table of functions, so a hook set through Of takes
 * effect from the next call.
 */
#include "plug/file/image_codecs.h"

#include "plug/file/file_jpg.h"
#include "plug/file/file_png.h"

template <class T> static CMwNodRef<CPlugFileImg> Read(std::span<const u8> bytes)
{
    const CMwNodRef<T> image = new T;
    CClassicBufferMemory buffer({ bytes.begin(), bytes.end() });
    return image->ReadFromBuffer(buffer) ? image.Get() : nullptr;
}

SImageCodecHooks& SImageCodecHooks::Of(EImageCodec codec)
{
    // The entries follow the order of EImageCodec, from Jpeg at 0 to Png at 3. A new codec needs
    // an entry at its own number.
    static SImageCodecHooks s_Hooks[] = { { .Decode = Read<CPlugFileJpg> }, {}, {}, { .Decode = Read<CPlugFilePng> } };
    return s_Hooks[u32(codec)];
}

std::vector<u8> EncodeImage(EImageCodec codec, const CPlugFileImg& image, u32 quality)
{
    const auto encode = SImageCodecHooks::Of(codec).Encode;
    return encode ? encode(image, quality) : std::vector<u8>();
}

CMwNodRef<CPlugFileImg> DecodeImage(EImageCodec codec, std::span<const u8> bytes)
{
    const auto decode = SImageCodecHooks::Of(codec).Decode;
    return decode && !bytes.empty() ? decode(bytes) : nullptr;
}
