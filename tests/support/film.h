// Every frame that the program presents, and which of them are odd: most of the picture jumps before such a frame and
// again right after it. Whatever is wrong with it, players see a flash: a page that was not meant for them, a camera
// halfway between two places, a light that was forgotten.
//
//     Film film;   // before the program opens its graphics
//     PlayedGame game("tarn1.bms", Film::WIDTH, Film::HEIGHT);
//     for (int i = 0; i < 100; ++i) game.Play(1), Sniper_Draw();
//     EXPECT_EQ(film.FindOdd(), "");
//
// Small things may come and go: muzzle flashes, pressed buttons, lines of text. Nor does a cut count, or what is as
// restless before and after, as rain is. While a film lives the program's clocks go by its frames, however slow the
// machine is, and what is drawn by hand lies halfway between two ticks: there one sees what should leap and glides.
#pragma once
#include "support/shots.h"
#include <string>

class Film {
public:
    static constexpr int WIDTH = 320, HEIGHT = 180;   // that the program may have; larger ones cost time

    Film();
    ~Film();
    Film(const Film&) = delete;

    std::string FindOdd() const;   // a line for each, with a strip in the current folder; "": none

    struct Frame {
        Picture picture;     // half as large
        std::string where;   // in the game
    };
    std::vector<Frame> frames;
};
