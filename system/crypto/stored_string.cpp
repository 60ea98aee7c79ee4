#include "system/crypto/stored_string.h"

#include "platform/files.h"
#include "system/crypto/blowfish_key.h"
#include "system/crypto/digest.h"
#include "system/engine.h"

#include <optional>

// Bytes that are encrypted behind each text. If a decrypted text does not end with them, it was encrypted with another
// key.
constexpr std::string_view kCheck("\0\0\0\0\0\0\0\0", 8);

static std::optional<CBlowfishKey> UserKey()
{
    CSystemEngine* const engine = CSystemEngine::s_Instance;
    CSystemFid* const fid = engine && engine->GetUserFolder() ? engine->CreateConfigFile(u"StoredTexts.key") : nullptr;
    if (!fid) return {};
    SMd5 key;
    const auto file = fid->OpenForReading();
    if (file && file->GetSize() == key.size()) {
        if (!file->ReadAll(key.data(), u32(key.size()))) return {};
        return std::optional<CBlowfishKey>(std::in_place, key);
    }
    RandomBytes(key);
    // Makes the file private before the key is written, so that other users can never read the key. On disks without
    // access rights, this fails, but the key is needed there, too.
    if (!fid->CanWrite()) return {};
    MakePrivate(fid->GetFullFileName());
    // A network folder may fail for a moment. A new key would make all stored texts unreadable.
    if (!file && fid->GetSize() != 0) return {};
    if (!fid->WriteContent(key)) return {};
    return std::optional<CBlowfishKey>(std::in_place, key);
}

CFastString EncipherStoredString(std::string_view plain)
{
    const std::optional<CBlowfishKey> key = plain.empty() ? std::nullopt : UserKey();
    if (!key) return {};
    CFastString text;
    // The memory is reserved at once, because a copy made while the text grows would stay in freed memory.
    text.reserve(plain.size() + kCheck.size());
    text.append(plain).append(kCheck);
    CFastString cipher = key->EncryptString(text);
    WipeText(text);
    return cipher;
}

bool DecipherStoredString(std::string_view text, CFastString* plain)
{
    plain->clear();
    if (text.starts_with("0x")) text.remove_prefix(2);
    if (text.empty() || text.size() % 16 != 0 || text.size() < 32 ||
        text.find_first_not_of("0123456789ABCDEF") != text.npos)
        return false;
    const std::optional<CBlowfishKey> key = UserKey();
    if (!key || !key->DecryptKeepingPadding(text, plain) || !plain->ends_with(kCheck)) plain->clear();
    RemoveControlChars(*plain);
    return true;
}
