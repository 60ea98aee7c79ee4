/*
 * Feeds pieces into one OpenSSL context, which the constructor starts and Finish starts again, so
 * that one object can make several digests in turn.
 */
#include "system/crypto/sha256.h"

#include <openssl/evp.h>

CSha256::CSha256() : m_Context(EVP_MD_CTX_new()) { EVP_DigestInit_ex(m_Context, EVP_sha256(), nullptr); }
CSha256::~CSha256() { EVP_MD_CTX_free(m_Context); }

void CSha256::Add(std::string_view piece) { EVP_DigestUpdate(m_Context, piece.data(), piece.size()); }

SSha256 CSha256::Finish()
{
    SSha256 digest;
    EVP_DigestFinal_ex(m_Context, digest.data(), nullptr);
    EVP_DigestInit_ex(m_Context, EVP_sha256(), nullptr);
    return digest;
}
