#pragma once

#include "core/text/text.h"

// What players may type into the fields of an account. The master server tells its own bounds when it is connected.
struct SAccountFieldLimits {
    u32 LoginMinLength = 3, LoginMaxLength = 25;
    u32 PasswordMinLength = 5, PasswordMaxLength = 10;
    u32 EMailMinLength = 1, EMailMaxLength = 45;
};
inline SAccountFieldLimits AccountFieldLimits;

// As the master server knows it: lower case, and cut to the longest one. Strict where it goes with a password: other
// characters than a login's become '_'.
CFastString NormalizeLogin(std::string_view login, bool isStrict);
u32 GetLongestLogin(bool isStrict);
void MakeLoginHarmless(CFastString& login); // of a player: what means something in pages and texts becomes '_'
bool IsLoginLengthValid(std::string_view login);
bool IsLoginCharsValid(const CFastString& login);

bool IsPasswordLengthValid(std::string_view password);
void PadPassword(CFastString& password); // with '_', to the shortest length
bool IsAsciiText(std::string_view text);

bool IsValidEmailAddress(std::string_view address);
