/*
 * Ties the loading of a sound to a shared pointer, whose deleter releases the samples but does not
 * delete the sound.
 */
#include "audio/engine.h"

std::shared_ptr<CPlugSound> CAudioEngine::KeepLoaded(CPlugSound* sound)
{
    CAudioPort* const port = sound ? GetPort() : nullptr;
    if (!port) return nullptr;
    port->SetPlugSoundLoaded(true, sound);
    return { sound, [](CPlugSound* loaded) {
                // Asks for the port again, because it may be gone by now.
                if (CAudioPort* port = GetPort()) port->SetPlugSoundLoaded(false, loaded);
            } };
}
