// The terrain description, what a mission's terrain is made of: the "polytrn_" lines of its terrain and environment
// files.
// polytrn_LoadDescription reads them at mission start, together with the environment; polytrn_Start (terrain.h)
// builds the terrain from them, and the drawing takes its pictures from here.
#pragma once
#include "core/text/ascii.h"
#include "world/terrain/ground.h"
#include <string>
#include <string_view>

inline constexpr int FOLIAGE_LAYERS = 4;

enum FoliageFlag { FOLIAGE_FORCE_ON = 1, FOLIAGE_SHADOW = 2 };   // nothing draws the second

// One kind of small plants.
struct FoliageLayer {
    std::string graphic;   // 3DI model; empty: there is no such layer
    int colorLower = 0, colorUpper = 0;
    uint8_t match[4] = {};   // it grows where the foliage map has one of these
    // A mark on the ground below them, which nothing draws.
    std::string stampdownFile;
    int stampdownColor = 0;
    Fixed stampdownRadius = 0;
    int flags = 0;
};

struct PolyTrnDesc {
    // Pictures and data files; empty: not given.
    std::string colorMap;
    std::string detailMap, detailMapC[3], detailMap2, detailMapDist, detailMapDist2;
    std::string detailMapPaved;   // of this game only: shows where the blend map is transparent
    std::string detailBlendMap;
    std::string charMap;   // surface types
    std::string foliageMap;
    std::string depthMap;   // read by nothing
    std::string polyData;
    std::string tileStrip;
    std::string surfaceDefinitions;
    std::string tileInfo;

    int wrapX = 0, wrapY = 0;
    int sectors[GROUND_SECTORS][GROUND_SECTORS] = {};
    int originColumn = 0, originRow = 0;
    int scale = 128;
    BlockLock locks[4] = {};   // of blocks 1 to 4
    int detailDensity = 128, detailDensity2 = 8;
    bool largeDetail = false;
    int PictureSide() const { return largeDetail ? 256 : 128; }   // pixels, of each tile's own picture
    int sectorColumns = 0, sectorRows = 0;                        // as given
    FoliageLayer foliage[FOLIAGE_LAYERS];
};
extern PolyTrnDesc polytrn_Desc;

// Resets the environment and reads "NAME.trn", "overcast.def" and "NAME.env". A mission's own tile set replaces the
// terrain's tile strip. False when there is no usable terrain; the log says why.
bool polytrn_LoadDescription(std::string_view terrainFile, std::string_view environmentFile,
                             std::string_view missionTileSet = {}, bool largeDetail = false);

// Which layers grow for a value of the foliage map: bit k for layer k.
int foliage_LayerMask(int mapValue);
