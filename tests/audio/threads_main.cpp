// ./check threads builds the sound engine without the game. These are the two things that it asks of the game.
#include "audio/banks/sample.h"
#include "audio/mission.h"
#include "menu/errors.h"
#include <gtest/gtest.h>

AudioSample* snd_LoadSample(std::string_view fileName) { return aud_LoadSample(fileName); }

void main_FatalError(std::string_view text) {
    ADD_FAILURE() << text;
    std::abort();
}

int main(int argc, char** argv) {
    testing::InitGoogleTest(&argc, argv);
    return RUN_ALL_TESTS();
}
