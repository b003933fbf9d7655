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
    // Takes out what is brighter or darker over more than so many pixels. From afar only that is left of a picture, and
    // it shows how often it repeats.
    void Even(int radius);

    Grid height;   // in pixels

private:
    std::vector<Tint> tints_;
};

// Takes a place in units to the next layer of noise: finer, and turned so that no grid shows. In whole numbers, so that
// it repeats as before.
inline void detail_Finer(float* u, float* v) {
    float turned = 2 * *u + *v;
    *v = 2 * *v - *u;
    *u = turned;
}
// Noise that repeats with the picture, with so many bumps across it.
float detail_Noise(int x, int y, int bumps, int octaves, uint32_t seed);

// Irregular cells, so many across the picture: the one whose middle is nearest to a place, all in cells.
struct DetailCell {
    int number;
    float x, y;    // from its middle
    float joint;   // how much nearer it is than the next
};
DetailCell detail_FindCell(float x, float y, int cells, uint32_t seed);

// The slab of broken rock at a place, so many across the picture, or across the island.
struct DetailSlab {
    float leanX, leanY;   // -0.5 to 0.5: how it lies
    float x, y;           // from its middle, in pixels
    float joint;          // pixels to its edge
};
DetailSlab detail_FindSlab(float x, float y, int cells, uint32_t seed);

void detail_DrawSoil(DetailPicture* picture);     // paths and beaches: grains, grit and a few pebbles
void detail_DrawGrass(DetailPicture* picture);    // blades over blades
void detail_DrawRock(DetailPicture* picture);     // a cliff's face
void detail_DrawBlocks(DetailPicture* picture);   // a paved yard
