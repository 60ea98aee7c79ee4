#pragma once

#include "core/stream.h"

// A stream over another one: enciphers what is written into the other stream, and deciphers what is read from it.
//
// OpenWrite and OpenRead are for the modes Chained and Counted. The other stream then begins with a number of 8 bytes,
// which is random unless the caller gives one. Blocks of 256 bytes follow. Zeros fill up the last block, and are read
// as data unless OpenRead is given the size. Chained data can only be read from its beginning. The functions for
// containers are for the mode Scrambled, in which data keeps its length. These functions can put a header that begins
// with "TavokFile" before the data.
class CClassicBufferCrypted : public CClassicBuffer {
public:
    enum EMode { Scrambled, Chained, Counted };

    explicit CClassicBufferCrypted(EMode mode);
    ~CClassicBufferCrypted() override;

    bool OpenWrite(CClassicBuffer& underlying, std::span<const u8> key, u64 nonce = 0); // 0 stands for a random nonce
    bool OpenRead(CClassicBuffer& underlying, std::span<const u8> key, u32 dataSize = 0xFFFFFFFF);
    bool OpenContainerWrite(CClassicBuffer& underlying, bool isEncrypted, std::string_view passPhrase);
    bool OpenContainerRead(CClassicBuffer& underlying, std::string_view passPhrase);

    u32 Read(void* data, u32 size) override;
    u32 Write(const void* data, u32 size) override;
    SResult Close() override; // writes the last block; fails if any block could not be written
    u32 GetPosition() const override { return m_Position; }
    u32 GetSize() const override { return m_IsWriting ? m_Position : m_DataSize; }
    bool IsSeekable() const override;
    void SetPosition(u32 position) override;
    const CFastStringInt* GetFileName() const override { return m_Underlying ? m_Underlying->GetFileName() : nullptr; }

private:
    static constexpr u32 kBlockSize = 256, kNonceSize = 8;
    struct SKeys;

    void Open(CClassicBuffer& underlying, bool isWriting, u32 dataSize);
    void SetPassPhrase(std::span<const u8> salt, std::string_view passPhrase);
    // Scrambles `data` as the bytes at m_Position. A second call at the same position gives the original data back.
    void CodeScrambledBytes(u8* data, u32 size) const;
    void CodeBlock();
    bool ReadBlock();
    bool WriteBlock();

    const EMode m_Mode;
    std::unique_ptr<SKeys> m_Keys; // null: bytes pass unchanged
    CClassicBuffer* m_Underlying = nullptr;
    bool m_IsWriting = false, m_HasBlock = false, m_HasFailed = false;
    u32 m_Start = 0; // where the data begins in the underlying stream
    u32 m_DataSize = 0, m_Position = 0;
    u64 m_Nonce = 0, m_Chain = 0;
    u64 m_Block[kBlockSize / 8] = {};
};
