#pragma once

#include "core/text/text.h"

// The lengths that the fields of an account may have. The master server tells its own limits when the game connects.
struct SAccountFieldLimits {
    u32 LoginMinLength = 3, LoginMaxLength = 25;
    u32 PasswordMinLength = 5, PasswordMaxLength = 10;
    u32 EMailMinLength = 1, EMailMaxLength = 45;
};
inline SAccountFieldLimits AccountFieldLimits;

// Returns a login as the master server knows it: in lower case, and cut to the greatest length. `hasPassword` is for a
// login that goes with a password: '_' then replaces the characters that such a login cannot have.
CFastString NormalizeLogin(std::string_view login, bool hasPassword);
u32 GetLongestLogin(bool hasPassword);
// Replaces control characters, and those that have a meaning in web pages or in styled texts, by '_'.
void SanitizeLogin(CFastString& login);
bool IsLoginLengthValid(std::string_view login);
bool IsLoginCharsValid(const CFastString& login);

bool IsPasswordLengthValid(std::string_view password);
// replaces characters outside ASCII by '_', and adds '_' up to the shortest allowed length
void PadPassword(CFastString& password);
bool IsAsciiText(std::string_view text);

bool IsValidEmailAddress(std::string_view address);
