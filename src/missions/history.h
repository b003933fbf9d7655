// Match histories: with the switch "/PROFILE run" every mission leaves "run.sph", "run1.sph" and so on, in which every
// eighth tick says where the players were (in a game for one player: everybody). For outside analysis; the program
// never reads one. The format's tables stand in history.cpp.
//
// A function that adds something does nothing while no file is open, nor without a person.
// The game itself does not call sph_WriteSpecial.
#pragma once
#include <array>
#include <cstdint>
#include <string_view>

struct DCB;
struct PersonDcb;

inline constexpr int SPH_FAILED = static_cast<int>(0x80004005);

int sph_Open(std::string_view baseName);   // for game_Start's mission; 0, or SPH_FAILED
void sph_DefinePeople();                   // once the mission's people are set up
void sph_Tick(int tick);                   // of the mission; writes a frame when it is time for one
void sph_Close();

// --- Players come and go

void sph_DefinePlayer(const PersonDcb* person);   // their id, team and name, once
void sph_Respawn(const PersonDcb* person);
void sph_RemovePlayer(const PersonDcb* person);

// --- What a frame is made of

void sph_BeginFrame(int frame);
void sph_WritePosition(const PersonDcb* person);
struct SphSpecialState {
    std::array<uint8_t, 152> block = {};   // whatever an analysis wants to know of them
    uint16_t value = 0;
};
void sph_WriteSpecial(const PersonDcb* person, const SphSpecialState& state);
void sph_EndFrame();   // writes nothing: a frame has no end mark
