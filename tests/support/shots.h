// The pictures of ./check shots. A shots_*.cpp file draws with SHOT(name) { ... } and hands its pixels over:
//
//     SHOT(lines) {
//         Picture picture(320, 200);
//         ...
//         return picture;
//     }
//
// Each becomes build/shots/NAME.png. `./check shots NAME` draws those whose name contains NAME.
#pragma once
#include <cstdint>
#include <string_view>
#include <vector>

struct Picture {
    Picture(int w, int h) : width(w), height(h), pixels(static_cast<size_t>(w) * static_cast<size_t>(h)) {}
    int width, height;
    std::vector<uint32_t> pixels;   // 0xAARRGGBB, top row first
};

void sheet_Put(Picture* sheet, const Picture& cell, int left, int top);

// Pictures side by side, row after row: what happens, frame by frame. Of a larger picture it takes the middle.
class Strip {
public:
    Strip(int columns, int rows, int width, int height);   // of one picture
    void Add(const Picture& one);
    Picture picture;

private:
    int columns_, width_, height_, next_ = 0;
};

// The mean difference of their colours' values; 255 for pictures of two sizes.
double MeanDifference(const Picture& a, const Picture& b);

struct Shot {
    Shot(const char* shotName, Picture (*drawShot)());
    const char* name;
    Picture (*draw)();
};

#define SHOT(name)                                                                                                     \
    static Picture shot_##name();                                                                                      \
    static Shot register_##name(#name, shot_##name);                                                                   \
    static Picture shot_##name()
