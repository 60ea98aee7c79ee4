#include "input/sdl/library.h"

#include <dlfcn.h>

const SSdl* GetSdl(CFastString* error)
{
    static CFastString s_Error;
    static const SSdl s_Sdl = [] {
        SSdl sdl = {};
        void* const library = dlopen("libSDL2-2.0.so.0", RTLD_NOW);
        if (!library) s_Error = dlerror();
        const auto find = [&]<class F>(F*& function, const char* name) {
            function = library ? reinterpret_cast<F*>(dlsym(library, name)) : nullptr;
            if (!function && s_Error.empty()) s_Error = CFastString("SDL lacks ") + name;
        };
#define SDL_FIND(name) find(sdl.name, "SDL_" #name);
        SDL_FUNCTIONS(SDL_FIND)
#undef SDL_FIND
        return sdl;
    }();
    if (error) *error = s_Error;
    return s_Error.empty() ? &s_Sdl : nullptr;
}
