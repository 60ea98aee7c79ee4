#pragma once

#include "system/crypto/digest.h"

// The digest of bytes that come piece by piece.
class CSha256 {
public:
    CSha256();
    CSha256(const CSha256&) = delete;
    ~CSha256();

    void Add(std::string_view piece);
    SSha256 Finish(); // returns the digest, and begins a new one

private:
    struct evp_md_ctx_st* const m_Context;
};
