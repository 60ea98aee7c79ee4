#pragma once

#include "core/stream.h"
#include "platform/files.h"

// A file on disk as a byte stream, with a buffer for the many small reads of an archive.
class CSystemFile : public CClassicBuffer {
public:
    using EMode = CHostFile::EMode;
    using enum CHostFile::EMode;

    CSystemFile() = default;
    CSystemFile(std::u16string_view path, EMode mode) { Open(path, mode); }
    ~CSystemFile() override { Close(); } // also cancels pending reads and writes

    bool Open(std::u16string_view path, EMode mode); // false for files of 4 GiB and more
    bool IsOpen() const { return m_File.IsOpen(); }

    u32 Read(void* data, u32 size) override;
    u32 Write(const void* data, u32 size) override;
    // makes Close fail; after Open with `Replaces`, the old file then stays, unless Open has emptied it
    void DiscardWrites() { m_File.DiscardWrites(); }
    SResult Close() override; // see CHostFile::Close
    bool Flush() { return m_File.Flush(); }
    u32 GetPosition() const override { return m_Position; }
    u32 GetSize() const override { return u32(m_File.GetSize()); }
    bool IsSeekable() const override { return true; }
    void SetPosition(u32 position) override; // a position beyond the end becomes the end
    const CFastStringInt* GetFileName() const override { return &m_FileName; }

    // StartAsyncRead and StartAsyncWrite work in the background, see system/async_io.h. They return null if the file is
    // not open.
    class AsyncIOData;
    std::unique_ptr<AsyncIOData> StartAsyncRead(void* data, u32 size, u32 offset);
    std::unique_ptr<AsyncIOData> StartAsyncWrite(const void* data, u32 size, u32 offset);
    void CancelPendingIO();

    // OnFileRead is called each time that more than `step` further bytes were read, or counted by AddLoadProgress.
    // `total` is the number of all such bytes since SetReadCallback.
    class CReadCallback {
    public:
        virtual void OnFileRead(u64 total) = 0;

    protected:
        ~CReadCallback() = default;
    };
    static void SetReadCallback(CReadCallback* callback, u32 step);
    static void RemoveReadCallback(const CReadCallback& callback); // does nothing if another callback is set

    // Whether any file was read or written since the last call of CSystemEngine::SynchUpdate.
    static inline bool s_HasRead = false, s_HasWritten = false;

private:
    CHostFile m_File;
    CFastStringInt m_FileName;
    u32 m_Position = 0;
    u32 m_AheadOffset = 0, m_AheadSize = 0; // the bytes in m_Ahead, which were read but not yet asked for
    u8 m_Ahead[4096];
};
