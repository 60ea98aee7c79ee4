#pragma once

#include <string>

#include <dlfcn.h>

// A library that may be missing on this machine. Once loaded it stays loaded, so that the functions found in it stay
// valid.
class CHostLibrary {
public:
    explicit CHostLibrary(const char* fileName) : m_Handle(dlopen(fileName, RTLD_NOW)) { Check(m_Handle); }

    template <class F> void Find(F*& function, const char* name)
    {
        if (m_Handle) Check(function = reinterpret_cast<F*>(dlsym(m_Handle, name)));
    }
    bool IsWhole() const { return m_Error.empty(); }
    const std::string& GetError() const { return m_Error; } // tells why IsWhole returns false

private:
    void Check(bool isFound)
    {
        if (!isFound && m_Error.empty()) m_Error = dlerror();
    }

    void* const m_Handle;
    std::string m_Error;
};
