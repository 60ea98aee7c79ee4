#pragma once

#include "core/stream.h"
#include "platform/files.h"

// A file on disk as a byte stream, with room for the many small reads of an archive.
class CSystemFile : public CClassicBuffer {
public:
    using EMode = CHostFile::EMode;
    using enum CHostFile::EMode;

    CSystemFile() = default;
    CSystemFile(std::u16string_view path, EMode mode) { Open(path, mode); }
    ~CSystemFile() override { Close(); } // and cancels what is pending

    bool Open(std::u16string_view path, EMode mode); // below 4 GiB
    bool IsOpen() const { return m_File.IsOpen(); }

    u32 Read(void* data, u32 size) override;
    u32 Write(const void* data, u32 size) override;
    void GiveUp() { m_File.GiveUp(); } // what was written is not worth keeping: Close leaves the old file
    bool Close() override;             // false when anything written may be missing
    bool Flush() { return m_File.Flush(); }
    u32 GetPosition() const override { return m_Position; }
    u32 GetSize() const override { return u32(m_File.GetSize()); }
    bool IsSeekable() const override { return true; }
    void SetPosition(u32 position) override; // beyond the end: the end
    const CFastStringInt* GetFileName() const override { return &m_FileName; }

    // Reads and writes beside the engine, see system/async_io.h. None when the file is not open.
    class AsyncIOData;
    std::unique_ptr<AsyncIOData> StartAsyncRead(void* data, u32 size, u32 offset);
    std::unique_ptr<AsyncIOData> StartAsyncWrite(const void* data, u32 size, u32 offset);
    void CancelPendingIO();

    // Told of the bytes read so far, whenever more than that many have come since.
    class CReadCallback {
    public:
        virtual void OnFileRead(u64 total) = 0;

    protected:
        ~CReadCallback() = default;
    };
    static void SetReadCallback(CReadCallback* callback, u32 step);
    static void RemoveReadCallback(const CReadCallback& callback); // leaves the one of somebody else

    // Whether any file was read or written since the engine last looked.
    static inline bool s_HasRead = false, s_HasWritten = false;

private:
    CHostFile m_File;
    CFastStringInt m_FileName;
    u32 m_Position = 0;
    u32 m_AheadStart = 0, m_AheadSize = 0; // bytes read but not yet asked for
    u8 m_Ahead[4096];
};
