// Terrain light maps, how the sun falls on one tile of the ground when buildings and trees stand there: drawn from
// above, as the sun casts their shadows, then copied into the tile's picture.
#pragma once

struct GTexRT;

void lightmap_Create(int edge);   // pixels; with the tiles' pictures
void lightmap_Release();

// A square of the world in renderer axes. `paintGround` fills the target, of so many pixels a side, with the
// sunlight on open ground. Null when nothing throws a shadow there.
GTexRT* polytrn_RenderTileLightMap(int u, int v, int size, void (*paintGround)(float edge, const void* tile),
                                   const void* tile);
