#pragma once

#include "core/text/text.h"

#include <map>

// Protects passwords from being guessed. After a wrong password, the address that it came from must wait before the
// next try, also with another password or a new connection. The log tells the server's owner about each wrong password.
class CNetPasswordThrottle {
public:
    enum EResult { Right, Wrong, TooEarly };
    static constexpr const char* kTooEarly = "Wait a moment and try again.";

    bool MustWait(const CFastString& origin); // `origin`: an address, with or without its port
    template <class F> EResult Try(const CFastString& origin, const CFastString& mistakeForLog, F isRight)
    {
        if (MustWait(origin)) return TooEarly;
        if (isRight()) return Right;
        NoteWrong(origin, mistakeForLog);
        return Wrong;
    }

private:
    void NoteWrong(const CFastString& origin, const CFastString& mistakeForLog);

    // For each address, when its last wrong password came, in ms.
    std::map<CFastString, u32, std::less<>> m_LastWrongTimes;
};
inline CNetPasswordThrottle g_PasswordThrottle;
