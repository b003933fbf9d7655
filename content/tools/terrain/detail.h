// One of the pictures that repeat over the ground every few metres, drawn twice as fine as the game gets it.
#pragma once
#include "grid.h"

struct Tint {
    float r, g, b;
};
inline Tint operator*(Tint t, float light) { return {t.r * light, t.g * light, t.b * light}; }
inline Tint operator+(Tint a, Tint b) { return {a.r + b.r, a.g + b.g, a.b + b.b}; }
inline Tint Mix(Tint a, Tint b, float t) { return a * (1 - t) + b * t; }

class DetailPicture {
public:
    static constexpr int SIDE = 1024;

    DetailPicture() : height(SIDE), tints_(SIDE * SIDE) {}
    static int Wrap(int v) { return v & (SIDE - 1); }
    Tint& At(int x, int y) { return tints_[static_cast<size_t>(Wrap(y) * SIDE + Wrap(x))]; }
    float& HeightAt(int x, int y) { return height.At(Wrap(x), Wrap(y)); }
    // Light from the upper left: slopes towards it are brighter, and hollows lie in the shade.
    void Light(float slope, float hollow);

    Grid height;   // in pixels

private:
    std::vector<Tint> tints_;
};

// Noise that repeats with the picture, with so many bumps across it.
float detail_Noise(int x, int y, int bumps, int octaves, uint32_t seed);

// Irregular cells, so many across the picture: the one whose middle is nearest to a place, all in cells.
struct DetailCell {
    int number;
    float x, y;    // from its middle
    float joint;   // how much nearer it is than the next
};
DetailCell detail_FindCell(float x, float y, int cells, uint32_t seed);

void detail_DrawSoil(DetailPicture* picture);     // paths and beaches: grains, grit and a few pebbles
void detail_DrawGrass(DetailPicture* picture);    // blades over blades
void detail_DrawRock(DetailPicture* picture);     // a cliff's face
void detail_DrawBlocks(DetailPicture* picture);   // a paved yard
