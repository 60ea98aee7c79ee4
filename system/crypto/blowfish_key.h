#pragma once

#include "core/text/text.h"

#include <memory>

struct bf_key_st;

void WipeText(CFastString& text); // overwrites and empties the text, because its memory may be reused

// Encrypts and decrypts texts, such as those that are stored in files. Encrypting gives a random vector and the
// encrypted blocks, as upper-case hexadecimal digits.
class CBlowfishKey {
public:
    explicit CBlowfishKey(std::span<const u8, 16> key);
    ~CBlowfishKey();

    CFastString EncryptString(std::string_view plain) const;
    // DecryptString and DecryptKeepingPadding take the encrypted text as hexadecimal digits or as bytes. They return
    // false if no block follows the random vector, or if the last block is incomplete. With another key they return
    // true, and a wrong text. DecryptKeepingPadding keeps the zeros that fill the last block.
    bool DecryptString(std::string_view cipher, CFastString* plain) const;
    bool DecryptKeepingPadding(std::string_view cipher, CFastString* plain) const;

private:
    std::unique_ptr<bf_key_st> m_Key;
};
