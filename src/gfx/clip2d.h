// Clipping in screen pixels: triangles, lines and polygons that must stay inside a window of the screen. The window is
// whatever SetClipRect was given last, by anyone; its edges belong to it.
// Drawing code, inside the frame's scene. Not re-entrant.
// The game itself calls only SetClipRect, SetClipBounds, ClipTriangle2D and FanToTriangleList.
#pragma once
#include "gfx/ghw/frame/draw2d.h"

struct GhwPointF {
    float x = 0, y = 0;
};

namespace Ghw {

void SetClipRect(const GhwRectF& rect);
void SetClipBounds(float left, float top, float right, float bottom);

// Clips one triangle, given by its indices into `vertices`, to a fan: the number of indices written to `out` (at most
// 7), or 0 when nothing is left. Corners that are new are appended to the vertices, 7 at most, unless an equal one is
// there already from `firstVertex` on.
int ClipTriangle2D(GhwVertex2D* vertices, int* vertexCount, const uint16_t triangle[3], uint16_t* out, int firstVertex);
int FanToTriangleList(const uint16_t* fan, uint16_t* out, int count);   // the number of triangles

int ClipLine2D(GhwPointF* a, GhwPointF* b);   // -1: nothing is left

// Polygons against a plane of depth, to a new polygon of at most count + 1 vertices; its vertex count.
int ClipPolygonZMin(int count, const GhwVertex2D* in, GhwVertex2D* out, float plane);   // keeps z >= plane
int ClipPolygonZMax(int count, const GhwVertex2D* in, GhwVertex2D* out, float plane);

// Maps a square of 65536 x 65536 onto a screen quad, corners from the top left clockwise.
void SetQuadMap(GhwPointF topLeft, GhwPointF topRight, GhwPointF bottomRight, GhwPointF bottomLeft);
void SetQuadMapBounds(int left, int top, int right, int bottom);   // what MapQuadLine clips to; all of it at first
GhwPointF MapQuadPoint(float s, float t);
GhwPoint MapQuadPointInt(int s, int t);
int ClipQuadLine(float* s0, float* t0, float* s1, float* t1);
int MapQuadLine(int s0, int t0, int s1, int t1, GhwPointF* a, GhwPointF* b);   // -1: nothing is left

}   // namespace Ghw
