#include "audio/game/profiles.h"

// PENDING: the table of profiles and its file
// Weak, so that a test can put a spy in its place until this is built.
[[gnu::weak]] SoundProfile* snd_FindProfile(std::string_view) { return nullptr; }
