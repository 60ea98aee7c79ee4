/*
 * Enciphers or deciphers data on its way to or from another stream. An open function closes what
 * was open before, handles the bytes that precede the data, and lets Open reset the state.
 * Scrambled data is coded byte by byte with AES, while the other modes gather blocks in m_Block
 * and code them with Blowfish. m_Position selects the block and the place in the key stream, so
 * the order of coding and advancing matters. The other stream must live until Close, which may
 * still write a block.
 */
#include "core/crypted_stream.h"

#include <algorithm>
#include <cstring>

#define OPENSSL_SUPPRESS_DEPRECATED // file formats need functions that the library calls outdated
#include <openssl/aes.h>
#include <openssl/blowfish.h>
#include <openssl/md5.h>
#include <openssl/rand.h>

constexpr char kContainer[] = "TavokFile\1"; // how containers begin: a name, then the version
// The name has 10 bytes without its terminating zero, so a header with salt has 14.
constexpr u32 kContainerSize = sizeof kContainer - 1, kSaltSize = 4;

struct CClassicBufferCrypted::SKeys {
    BF_KEY Blocks;
    AES_KEY Scrambler;

    u64 Encipher(u64 word, bool backwards = false) const
    {
        u8 bytes[8];
        std::memcpy(bytes, &word, sizeof bytes);
        BF_ecb_encrypt(bytes, bytes, &Blocks, backwards ? BF_DECRYPT : BF_ENCRYPT);
        std::memcpy(&word, bytes, sizeof bytes);
        return word;
    }
};

CClassicBufferCrypted::CClassicBufferCrypted(EMode mode) : m_Mode(mode) {}
// The result of Close is lost here. A writer that must know of a failure calls Close itself.
CClassicBufferCrypted::~CClassicBufferCrypted() { CClassicBufferCrypted::Close(); }

void CClassicBufferCrypted::Open(CClassicBuffer& underlying, bool isWriting, u32 dataSize)
{
    m_Underlying = &underlying;
    m_IsWriting = isWriting;
    m_HasBlock = m_HasFailed = false;
    // The nonce or the header has been passed by now, so positions count from the first byte of
    // data. A container of 1014 bytes has its start at 14 and a size of 1000, even if 0xFFFFFFFF
    // was asked for.
    m_Start = underlying.GetPosition();
    m_DataSize = std::min(dataSize, isWriting ? 0 : underlying.GetSize() - m_Start);
    m_Position = 0;
    // The first word is chained to the nonce, so m_Nonce must be set before Open.
    m_Chain = m_Nonce;
}

bool CClassicBufferCrypted::OpenWrite(CClassicBuffer& underlying, std::span<const u8> key, u64 nonce)
{
    Close();
    // Draws again if chance gives 0.
    while (nonce == 0)
        if (RAND_bytes(reinterpret_cast<u8*>(&nonce), sizeof nonce) != 1) return false;
    if (!underlying.WriteAll(&nonce, sizeof nonce)) return false;
    m_Keys = std::make_unique<SKeys>();
    BF_set_key(&m_Keys->Blocks, int(key.size()), key.data());
    m_Nonce = nonce;
    Open(underlying, true, 0);
    return true;
}

bool CClassicBufferCrypted::OpenRead(CClassicBuffer& underlying, std::span<const u8> key, u32 dataSize)
{
    Close();
    if (!underlying.ReadAll(&m_Nonce, sizeof m_Nonce)) return false;
    m_Keys = std::make_unique<SKeys>();
    BF_set_key(&m_Keys->Blocks, int(key.size()), key.data());
    Open(underlying, false, dataSize);
    return true;
}

void CClassicBufferCrypted::SetPassPhrase(std::span<const u8> salt, std::string_view passPhrase)
{
    CFastString text(salt.begin(), salt.end());
    text += passPhrase;
    u8 key[MD5_DIGEST_LENGTH];
    MD5(reinterpret_cast<const u8*>(text.data()), text.size(), key);
    m_Keys = std::make_unique<SKeys>();
    // Reading needs the enciphering key too, because CodeScrambledBytes enciphers counters and not
    // the data.
    AES_set_encrypt_key(key, 8 * sizeof key, &m_Keys->Scrambler);
}

bool CClassicBufferCrypted::OpenContainerWrite(CClassicBuffer& underlying, bool isEncrypted,
                                               std::string_view passPhrase)
{
    Close();
    // Without encryption there is no header, and m_Keys stays null after Close.
    if (isEncrypted) {
        u8 salt[kSaltSize];
        if (RAND_bytes(salt, sizeof salt) != 1 || !underlying.WriteAll(kContainer, kContainerSize) ||
            !underlying.WriteAll(salt, sizeof salt))
            return false;
        SetPassPhrase(salt, passPhrase);
    }
    Open(underlying, true, 0);
    return true;
}

bool CClassicBufferCrypted::OpenContainerRead(CClassicBuffer& underlying, std::string_view passPhrase)
{
    Close();
    u8 header[kContainerSize + kSaltSize];
    // If the name does not match, the underlying stream has already moved by 14 bytes. A wrong
    // pass phrase is not noticed here and gives garbled data.
    if (!underlying.ReadAll(header, sizeof header) || std::memcmp(header, kContainer, kContainerSize) != 0)
        return false;
    SetPassPhrase(std::span(header).subspan(kContainerSize), passPhrase);
    Open(underlying, false, 0xFFFFFFFF);
    return true;
}

u32 CClassicBufferCrypted::Read(void* data, u32 size)
{
    if (!m_Underlying || m_IsWriting) return 0;
    // Does not wrap, because SetPosition and this function keep m_Position within m_DataSize.
    size = std::min(size, m_DataSize - m_Position);
    u8* const out = static_cast<u8*>(data);
    if (m_Mode == Scrambled) {
        const u32 done = size ? m_Underlying->Read(out, size) : 0;
        // Must come before m_Position advances, since the key stream depends on it.
        CodeScrambledBytes(out, done);
        m_Position += done;
        return done;
    }
    u32 done = 0;
    while (done < size) {
        const u32 at = m_Position % kBlockSize, step = std::min(size - done, kBlockSize - at);
        // A jump into the middle of a block leaves no block loaded, so it is read here although
        // `at` is not 0.
        if ((at == 0 || !m_HasBlock) && !ReadBlock()) break;
        std::memcpy(out + done, reinterpret_cast<const u8*>(m_Block) + at, step);
        done += step;
        m_Position += step;
    }
    return done;
}

u32 CClassicBufferCrypted::Write(const void* data, u32 size)
{
    if (!m_Underlying || !m_IsWriting || m_HasFailed) return 0;
    const u8* const in = static_cast<const u8*>(data);
    u32 done = 0;
    while (done < size) {
        // Block modes fill up the current block first: at position 250, 20 bytes are split into 6
        // and 14. Scrambled data uses m_Block only as a place to code a copy, as the caller's
        // bytes are const.
        const u32 at = m_Mode == Scrambled ? 0 : m_Position % kBlockSize, step = std::min(size - done, kBlockSize - at);
        u8* const block = reinterpret_cast<u8*>(m_Block);
        std::memcpy(block + at, in + done, step);
        if (m_Mode == Scrambled) {
            CodeScrambledBytes(block, step);
            m_HasFailed = !m_Underlying->WriteAll(block, step);
        }
        m_Position += step;
        if (m_Mode != Scrambled && m_Position % kBlockSize == 0) m_HasFailed = !WriteBlock();
        // The bytes of the failed step are not counted, and later calls write nothing.
        if (m_HasFailed) break;
        done += step;
    }
    return done;
}

SResult CClassicBufferCrypted::Close()
{
    const bool isWhole = !m_Underlying || !m_IsWriting || m_Mode == Scrambled || m_Position % kBlockSize == 0;
    // WriteBlock needs the stream and the keys, so both are let go only afterwards.
    const bool isWritten = !m_HasFailed && (isWhole || WriteBlock());
    m_Underlying = nullptr;
    m_Keys.reset();
    return { isWritten ? u"" : u"The enciphered data is incomplete" };
}

bool CClassicBufferCrypted::IsSeekable() const
{
    // Deciphering a chained word takes the enciphered word before it, which a jump would miss.
    return m_Mode != Chained && !m_IsWriting && m_Underlying && m_Underlying->IsSeekable();
}

void CClassicBufferCrypted::SetPosition(u32 position)
{
    if (!IsSeekable()) return;
    m_Position = std::min(position, m_DataSize);
    m_HasBlock = false;
    // Block modes go back to the beginning of the block. With m_Start 8, position 300 leads to
    // 264, and Read then skips 44 bytes.
    m_Underlying->SetPosition(m_Start + m_Position - (m_Mode == Scrambled ? 0 : m_Position % kBlockSize));
}

void CClassicBufferCrypted::CodeScrambledBytes(u8* data, u32 size) const
{
    if (!m_Keys) return;
    u8 stream[AES_BLOCK_SIZE];
    for (u32 i = 0; i < size; ++i) {
        const u32 position = m_Position + i;
        // The first byte can lie within a stretch of 16: position 20 uses counter 1 and byte 4 of
        // its stream.
        if (i == 0 || position % sizeof stream == 0) {
            const u64 counter[] = { position / sizeof stream, 0 };
            AES_encrypt(reinterpret_cast<const u8*>(counter), stream, &m_Keys->Scrambler);
        }
        data[i] ^= stream[position % sizeof stream];
    }
}

void CClassicBufferCrypted::CodeBlock()
{
    // Counters are the nonce plus 8 to 39 in block 0 and plus 264 to 295 in block 1, so blocks
    // share none.
    const u32 first = m_Position / kBlockSize * kBlockSize + kNonceSize;
    for (u32 i = 0; i < std::size(m_Block); ++i) {
        u64& word = m_Block[i];
        if (m_Mode == Counted)
            word ^= m_Keys->Encipher(m_Nonce + first + i);
        else if (m_IsWriting)
            word = m_Chain = m_Keys->Encipher(word ^ m_Chain);
        else {
            const u64 plain = m_Keys->Encipher(word, true) ^ m_Chain;
            // Keeps the enciphered word for the next one, while the plain word takes its place.
            m_Chain = std::exchange(word, plain);
        }
    }
}

bool CClassicBufferCrypted::ReadBlock()
{
    m_HasBlock = m_Underlying->ReadAll(m_Block, sizeof m_Block);
    if (m_HasBlock) CodeBlock();
    return m_HasBlock;
}

// Writes the block and empties it. m_Position must stand behind the last byte that was put into the block.
bool CClassicBufferCrypted::WriteBlock()
{
    // CodeBlock finds the block from m_Position. After a full first block this is 256, which would
    // count as block 1, while 255 still gives block 0.
    const u32 end = std::exchange(m_Position, m_Position - 1);
    CodeBlock();
    m_Position = end;
    const bool isWritten = m_Underlying->WriteAll(m_Block, sizeof m_Block);
    std::ranges::fill(m_Block, 0);
    return isWritten;
}
