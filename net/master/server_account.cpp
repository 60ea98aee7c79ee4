#include "core/commands/cmd_buffer_core.h"
#include "core/text/encode.h"
#include "net/master/account_rules.h"
#include "net/master/server.h"
#include "system/crypto/blowfish_key.h"
#include "system/crypto/stored_string.h"

#include <algorithm>

void CNetMasterServer::SetCredentials(const CFastString& login, const CFastString& password, CFastString validationCode,
                                      std::string_view privateAccountKey)
{
    Login = m_AccountLogin = NormalizeLogin(login, !password.empty());
    Pass = password;
    FoldToAscii(Pass, '_');
    Session = "1";
    RequestCipher = nullptr; // belongs to the former session, maybe at another server
    m_EnvelopeCounter = 1;

    ReplaceNonAscii(validationCode, 0);
    for (char& c : validationCode)
        if (c >= 'a' && c <= 'z') c = char(c - 32);
    AccountTextCiphered = EncipherStoredString(validationCode);
    WipeText(validationCode);

    LoginSignature.clear();
    AccountKey = {};
    if (AccountKey.Import(privateAccountKey, CRsaKey::PrivateKey))
        AccountKey.EncryptString(m_AccountLogin, CRsaKey::Private, &LoginSignature);
}

void CNetMasterServer::SetPassword(CFastString password)
{
    PadPassword(password);
    Pass = std::move(password);
}

void CNetMasterServer::AddKey(CRsaKey key, u32 expiry, u8 id)
{
    m_VerificationKeys.push_back({ std::move(key), expiry, id });
}

const CRsaKey* CNetMasterServer::FindKey(u8 id) const
{
    const u32 now = CMwCmdBufferCore::s_Instance->Timer.NowMs;
    const auto found = std::ranges::find_if(
        m_VerificationKeys, [&](const SVerificationKey& each) { return each.Expiry >= now && each.Id == id; });
    return found == m_VerificationKeys.end() ? nullptr : &found->Key;
}

bool CNetMasterServer::DecryptToken(const CFastString& token, u8 keyId, SSha256* value) const
{
    value->fill(0);
    const CRsaKey* const key = IsTokenUsed(token) ? nullptr : FindKey(keyId);
    CFastString cipher, digits, bytes;
    if (!key || !Base64Decode(token, &cipher)) return false;
    if (!key->DecryptString(cipher, key->HasPrivateHalf() ? CRsaKey::Private : CRsaKey::Public, &digits)) return false;
    if (!ParseHexBytes(digits, &bytes) || bytes.size() != value->size()) return false;
    std::ranges::copy(bytes, value->begin());
    return true;
}

// Returns the bytes of a token, or its text if that is not Base64. Tokens are compared by their bytes, because several
// Base64 texts can stand for the same bytes: some bits of the last digit may mean nothing.
static CFastString BytesOfToken(const CFastString& token)
{
    CFastString bytes;
    return Base64Decode(token, &bytes) ? bytes : token;
}

bool CNetMasterServer::IsTokenUsed(const CFastString& token) const
{
    return m_UsedTokens.contains(BytesOfToken(token));
}

bool CNetMasterServer::AddUsedToken(const CFastString& bannedToken)
{
    return m_UsedTokens.insert(BytesOfToken(bannedToken)).second;
}
