/*
 * Loads the OpenAL library once and fills the table of its functions. The first result is final,
 * even if loading failed.
 */
#include "audio/openal/library.h"

#include "platform/library.h"

const SOal* GetOal()
{
    static SOal s_Oal = {};
    static const bool s_IsWhole = [] {
        CHostLibrary library("libopenal.so.1");
#define OAL_FIND(name) library.Find(s_Oal.name, #name);
        OAL_FUNCTIONS(OAL_FIND)
#undef OAL_FIND
        return library.IsWhole();
    }();
    return s_IsWhole ? &s_Oal : nullptr;
}
