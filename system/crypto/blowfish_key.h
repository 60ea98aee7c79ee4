#pragma once

#include "core/text/text.h"

#include <memory>

struct bf_key_st;

void WipeText(CFastString& text); // which is empty then: others may get its memory

// Enciphers texts that files keep: a random vector and the blocks after it, as upper-case hexadecimal digits.
class CBlowfishKey {
public:
    explicit CBlowfishKey(std::span<const u8, 16> key);
    ~CBlowfishKey();

    CFastString EncryptString(std::string_view plain) const;
    // Take digits or the bytes themselves. False for what no key can have made; another key gives another text.
    bool DecryptString(std::string_view cipher, CFastString* plain) const;
    bool DecryptBytes(std::string_view cipher, CFastString* plain) const; // with the zeros that fill the last block

private:
    std::unique_ptr<bf_key_st> m_Key;
};
