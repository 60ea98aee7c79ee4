/*
 * Looks up SDL's functions by name once, and keeps both the filled table and the error text for
 * all later calls.
 */
#include "input/sdl/library.h"

#include "platform/library.h"

const SSdl* GetSdl(CFastString* error)
{
    static SSdl s_Sdl = {};
    static const CFastString s_Error = [] {
        CHostLibrary library("libSDL2-2.0.so.0");
#define SDL_FIND(name) library.Find(s_Sdl.name, "SDL_" #name);
        SDL_FUNCTIONS(SDL_FIND)
#undef SDL_FIND
        return library.GetError();
    }();
    if (error) *error = s_Error;
    return s_Error.empty() ? &s_Sdl : nullptr;
}
