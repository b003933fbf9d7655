// Texture pages: all particle pictures packed into a few large textures, one family for each blend mode, so that
// thousands of quads need few changes of material. They exist from a mission's start to its end, with a device.
#pragma once
#include "worldrender/particles/defs/params.h"
#include <optional>
#include <vector>

class ParticleLibrary;
struct GImageRecord;
struct GMaterial;
struct GTex2D;

struct ParticleTexturePage {
    ParticleBlend blend = PTL_BLEND;
    int size = 0;               // pixels along each side
    std::vector<int> skyline;   // for each column, the rows that are taken
    GTex2D* texture = nullptr;
    GMaterial *material = nullptr, *thermal_material = nullptr;
};

struct PagePlace {
    int x, y;
};

ParticleTexturePage ptl_MakeEmptyPage(ParticleBlend blend);
// Takes the lowest place that the picture fits in, the leftmost of equals.
std::optional<PagePlace> ptl_PackOnPage(ParticleTexturePage* page, ParticleBlend blend, int width, int height);
// Slopes from the blue channel, taken as heights.
void ptl_MakeNormalMap(std::vector<uint32_t>* pixels, int size, float strength, bool fullBlue);

// From the folder "tga", else from the archives. Of a header only the size is filled in.
bool ptl_ReadImage(GImageRecord* image, const std::string& name, bool headerOnly);

void ptl_BuildPages(ParticleLibrary* library);   // those that are still good stay
void ptl_FreePages(ParticleLibrary* library);
