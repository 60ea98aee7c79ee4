#include "audio/openal/library.h"

#include <dlfcn.h>

const SOal* GetOal()
{
    static bool s_IsWhole = true;
    static const SOal s_Oal = [] {
        SOal oal = {};
        void* const library = dlopen("libopenal.so.1", RTLD_NOW);
        const auto find = [&]<class F>(F*& function, const char* name) {
            function = library ? reinterpret_cast<F*>(dlsym(library, name)) : nullptr;
            s_IsWhole &= function != nullptr;
        };
#define OAL_FIND(name) find(oal.name, #name);
        OAL_FUNCTIONS(OAL_FIND)
#undef OAL_FIND
        return oal;
    }();
    return s_IsWhole ? &s_Oal : nullptr;
}
