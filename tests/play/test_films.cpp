// What players watch: the openings of the campaign, and the way from the menus to a mission and back. No frame flashes.
#include "cine/player.h"
#include "combat/wounds/death.h"
#include "core/input/keyboard.h"
#include "shell/loop/gameloop.h"
#include "support/film.h"
#include "support/game.h"
#include "support/program.h"
#include "world/models/animstates.h"
#include <algorithm>
#include <cstdlib>
#include <gtest/gtest.h>

namespace {

TEST(Film, TellsAFlashFromACut) {
    struct {
        const char* frames;   // each of one brightness
        bool odd;
    } const CASES[] = {
        {"aaafaaa", true}, {"aaafzzz", true}, {"aaazzzz", false}, {"aaffzzz", false}, {"azazazaz", false}};
    for (const auto& c : CASES) {
        Film film;
        for (const char* at = c.frames; *at; ++at) {
            Picture picture(Film::WIDTH / 2, Film::HEIGHT / 2);
            std::ranges::fill(picture.pixels, 0x010101u * static_cast<uint32_t>(*at));
            film.frames.push_back({picture, "here"});
        }
        EXPECT_EQ(!film.FindOdd().empty(), c.odd) << c.frames;
    }
}

// There cameras change, pictures fade and texts come. The long calm between is played, but not drawn.
bool SomethingBeginsOrEnds() {
    constexpr int NEAR = 12;   // ticks
    for (const CineEvent* e = cine_Player.head; e; e = e->next)
        for (int tick : {e->start, e->start + e->duration})
            if (std::abs(cine_Player.tick - tick) <= NEAR) return true;
    return false;
}

class Films : public testing::TestWithParam<const char*> {};

TEST_P(Films, OpeningsHaveNoOddFrame) {
    Film film;
    PlayedGame game(GetParam(), Film::WIDTH, Film::HEIGHT, /*firstStart=*/false, {}, PlayedGame::WITH_OPENING);
    ASSERT_TRUE(game.ok && cine_IsPlaying());
    int after = 0;
    while (after < 30) {
        game.Play(1);
        // The second view is as coarse as 64 x 32 pixels: these films cut, and show nothing of it.
        EXPECT_TRUE(!cine_Player.pip_active || cine_Player.pip_fraction == 0) << cine_Player.tick;
        if (SomethingBeginsOrEnds() || after) Sniper_Draw();
        after += !cine_IsPlaying();
    }
    EXPECT_GT(film.frames.size(), 300u);
    EXPECT_EQ(film.FindOdd(), "");
}
INSTANTIATE_TEST_SUITE_P(Missions, Films,
                         testing::Values("tarn1.bms", "tarn2.bms", "tarn3.bms", "tarn4.bms", "tarn5.bms", "tarn6.bms"));

// As the films of others may.
TEST(Films, ACrossFadeHasNoOddFrame) {
    constexpr int TICKS = 62;
    Film film;
    PlayedGame game("tarn1.bms", Film::WIDTH, Film::HEIGHT, /*firstStart=*/false, {}, PlayedGame::WITH_OPENING);
    ASSERT_TRUE(game.ok && cine_IsPlaying());
    CineEvent* fade = cine_Player.head;
    while (fade && fade->GetTypeId() != CINE_EDIT_FADE) fade = fade->next;
    ASSERT_TRUE(fade);
    fade->start -= TICKS / 2;
    fade->duration = TICKS;
    game.Play(fade->start - 10);
    Sniper_Draw();
    film.frames.clear();   // nobody has seen what lies before
    float most = 0;
    for (int i = 0; i < TICKS + 20; ++i) {
        game.Play(1);
        Sniper_Draw();
        if (cine_Player.pip_active) most = std::max(most, cine_Player.pip_fraction);
    }
    EXPECT_GT(most, 0.4f);
    EXPECT_EQ(film.FindOdd(), "");
}

// How much neighbours differ near the left end of the picture, where the filter of the dead is strong.
float SharpnessAtTheRim(const Picture& picture) {
    float sum = 0;
    for (int y = picture.height / 4; y < picture.height * 3 / 4; ++y)
        for (int x = 1; x < picture.width / 6; ++x) {
            auto green = [&](int at) { return static_cast<int>(picture.pixels[y * picture.width + at] >> 8 & 255); };
            sum += static_cast<float>(std::abs(green(x) - green(x - 1)));
        }
    return sum;
}

TEST(Films, ThePictureOfTheDeadRunsOutUntilTheMissionIsLost) {
    Film film;
    PlayedGame game("tarn1.bms", Film::WIDTH, Film::HEIGHT);
    ASSERT_TRUE(game.ok);
    auto play = [&](int ticks) {
        for (int i = 0; i < ticks; ++i) game.Play(1), Sniper_Draw();
        return SharpnessAtTheRim(film.frames.back().picture);
    };
    play(5);
    film.frames.clear();   // those of the start
    person_Hurt(game.player, 10000, ANIM_DEATH_BULLET);
    const float early = play(30), late = play(200);
    EXPECT_LT(late, early * 0.8f);
    play(170);   // over the white flash
    EXPECT_EQ(film.FindOdd(), "");
}

TEST(Films, TheWayToAMissionAndBackHasNoOddFrame) {
    Film film;
    MenuProgram program(Film::WIDTH, Film::HEIGHT);
    program.draws_every_tick = true;
    program.Tick(10);
    program.Click("PLAY_ALONE");
    program.ClickItem("IA_LIST", "1. First");
    program.Click("ACCEPT");
    ASSERT_EQ(program.State(), "Game Loop");
    program.Tick(20);
    program.Key(KEY_SPACE);   // no film
    program.Tick(30);
    ASSERT_FALSE(cine_IsPlaying());
    program.Key(KEY_ESCAPE);
    program.Tick(5);
    program.Click("OPEN_OPTIONS");
    program.Tick(5);
    program.Click("OPT_ACCEPT");
    ASSERT_EQ(program.Screen(), "");
    program.Tick(10);
    program.Key(KEY_ESCAPE);
    program.Tick(5);
    program.Click("ABORT");
    program.Tick(5);
    program.Click("CONFIRM_YES");
    program.Tick(10);
    ASSERT_EQ(program.State(), "MainMenu");
    EXPECT_EQ(film.FindOdd(), "");
}

}   // namespace
