/*
 * Reads RIFF/WAVE sounds with 8- or 16-bit PCM in one or two channels. ReadHeader walks the chunks
 * and sets the format, DataSize and m_DataStart, on which both kinds of stream rely. A sound from
 * a seekable file keeps just these values, and OpenStream opens the file anew. A sound from a
 * buffer keeps its bytes in m_MemoryCopy, and OpenStream plays from there whenever that copy is
 * not empty.
 */
#include "plug/sound/file_wav.h"

#include "system/fid.h"

#include <cstring>
#include <optional>

MW_CLASS_TABLE(CPlugFileWav) = {
    .ClassId = 0x09031000,
    .Factory = MwNew<CPlugFileWav>,
};

namespace {

// The sum arrives in 64 bits and is limited before the cast, so a huge chunk size leads to the end
// of the file instead of wrapping around to an earlier place.
void SkipTo(CClassicBuffer& file, u64 position) { file.SetPosition(u32(std::min<u64>(position, file.GetSize()))); }

// Goes to the content of the next chunk called `name` and returns its size. Each chunk begins at an even place.
std::optional<u32> FindChunk(CClassicBuffer& file, const char* name, u64 end)
{
    struct {
        char Name[4];
        u32 Size;
    } chunk;
    while (file.GetPosition() + sizeof chunk <= end && file.ReadAll(&chunk, sizeof chunk)) {
        if (!std::memcmp(chunk.Name, name, 4)) return chunk.Size;
        // An odd size is followed by one byte of padding: content of 5 bytes at 20 puts the next
        // chunk at 26.
        SkipTo(file, u64(file.GetPosition()) + chunk.Size + chunk.Size % 2);
    }
    return {};
}

class CFileStream : public CPlugSndStream {
public:
    CFileStream(std::unique_ptr<CClassicBuffer> file, u32 start, u32 size)
        : CPlugSndStream(size), m_File(std::move(file)), m_Start(start)
    {
    }

private:
    u32 ReadSome(u32 position, std::span<u8> samples) override
    {
        if (m_File->GetPosition() != m_Start + position) m_File->SetPosition(m_Start + position);
        u32 done = 0;
        // Read may return less than was asked for, so this goes on until the span is full or
        // nothing more comes.
        while (done < samples.size()) {
            const u32 read = m_File->Read(&samples[done], u32(samples.size()) - done);
            if (!read) break;
            done += read;
        }
        return done;
    }

    const std::unique_ptr<CClassicBuffer> m_File;
    const u32 m_Start;
};

} // namespace

bool CPlugFileWav::ReadHeader(CClassicBuffer& file)
{
    struct {
        char Riff[4];
        u32 Size;
        char Wave[4];
    } riff;
    if (!file.ReadAll(&riff, sizeof riff) || std::memcmp(riff.Riff, "RIFF", 4) || std::memcmp(riff.Wave, "WAVE", 4))
        return false;
    // The RIFF size leaves out the first 8 bytes, which are the tag and the size itself.
    const u64 end = std::min<u64>(u64(riff.Size) + 8, file.GetSize());

    struct {
        u16 FormatTag, Channels;
        u32 SamplesPerSec, AvgBytesPerSec;
        u16 BlockAlign, BitsPerSample;
    } format;
    const std::optional<u32> formatSize = FindChunk(file, "fmt ", end);
    // Worked out before `format` is read, because reading moves the position. With a size of 18,
    // the struct takes 16 bytes, and the last 2 are skipped later.
    const u64 formatEnd = u64(file.GetPosition()) + formatSize.value_or(0) + formatSize.value_or(0) % 2;
    if (!formatSize || *formatSize < sizeof format || !file.ReadAll(&format, sizeof format)) return false;
    if (format.FormatTag != 1 || format.Channels < 1 || format.Channels > 2) return false;
    if (format.BitsPerSample != 8 && format.BitsPerSample != 16) return false;

    SkipTo(file, formatEnd);
    const std::optional<u32> dataSize = FindChunk(file, "data", end);
    if (!dataSize) return false;
    m_DataStart = file.GetPosition();
    // The file's values of AvgBytesPerSec and BlockAlign are often wrong, and so is the size of the data when a
    // recording was cut off.
    SetPcmFormat(format.Channels, format.BitsPerSample, format.SamplesPerSec);
    // Rounds down to whole frames: 1003 bytes of 16-bit stereo, at 4 bytes a frame, become 1000.
    DataSize = std::min(*dataSize, file.GetSize() - m_DataStart) / BlockAlign * BlockAlign;
    return true;
}

bool CPlugFileWav::LoadFromFid(CSystemFid& fid)
{
    const std::unique_ptr<CClassicBuffer> file = fid.OpenForReading();
    if (!file) return false;
    if (!file->IsSeekable()) return ReadFromBuffer(*file);
    if (!ReadHeader(*file)) return false;
    // A copy from an earlier load would make OpenStream play the old bytes.
    m_MemoryCopy.clear();
    return true;
}

bool CPlugFileWav::ReadFromBuffer(CClassicBuffer& buffer)
{
    CClassicBufferMemory copy(buffer.ReadRest());
    if (!ReadHeader(copy)) return false;
    // m_DataStart was counted within this copy, so the two belong together.
    m_MemoryCopy = std::move(copy.Bytes);
    return true;
}

std::unique_ptr<CPlugSndStream> CPlugFileWav::OpenStream()
{
    if (!m_MemoryCopy.empty()) return OpenMemoryStream(std::span(m_MemoryCopy).subspan(m_DataStart, DataSize));
    std::unique_ptr<CClassicBuffer> file = Fid ? Fid->OpenForReading() : nullptr;
    if (!file || !ReadHeader(*file)) return nullptr; // the header is read again, because the file may have changed
    return std::make_unique<CFileStream>(std::move(file), m_DataStart, DataSize);
}
