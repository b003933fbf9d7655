/*
 * Divides the map into lettered and numbered squares and turns a world position into the reference
 * that players read. Lines, labels and references all count from one shared corner, which
 * hud_FindMapOrigin sets for the mission; until then it stands where an origin at zero would put
 * it. Drawing finds the squares around the centre, adds their lines to the map's batch and then
 * writes the labels over them, so the map must have been begun before.
 */
#include "hud/map/grid.h"
#include "core/text/format.h"
#include "hud/map/batch.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/mission/tables.h"
#include "worldrender/terrain/draw/map.h"
#include <algorithm>
#include <cmath>

static constexpr Fixed SQUARE = 300 * FIXED_ONE;
static constexpr uint32_t MAP_SOUTH_UP = 0x20;
static constexpr uint32_t GRID_COLOUR = 0xFFFF7F;

// The corner of square "A,0" lies half a square east of the origin.
static FixedVec corner = {SQUARE / 2, 0, 0};

// The first matching marker counts, and without one the origin is zero. Division drops the part
// below a whole square, toward zero: an origin at x 700 m, y 700 m gives a corner at 750 m, 600 m.
void hud_FindMapOrigin() {
    auto isOrigin = [](const MarkerDcb& marker) { return marker.item && marker.item->id == hud_GridOriginItemId; };
    auto markers = dcb_Markers();
    auto found = std::ranges::find_if(markers, isOrigin);
    FixedVec origin = found != markers.end() ? found->pose.position : FixedVec{};
    corner = {origin.x / SQUARE * SQUARE + SQUARE / 2, origin.y / SQUARE * SQUARE, 0};
}

// A full turn fills the 32 bits of an angle, so the lowest value is exactly half a turn.
Angle hud_MapRotationOffset() { return mission_Header.map_flags & MAP_SOUTH_UP ? INT32_MIN : 0; }

// Columns run A to Z, then AA, AB: n = 27 gives 27 / 26 - 1 = 0 and 27 % 26 = 1, "AB". West of the
// corner they count back from ZZ. The sign is taken from the coordinate and not from n, since -150
// m also divides to 0; it becomes 675, which is "ZZ", and -450 m becomes "ZY".
std::string hud_FormatGridColumn(Fixed coordinate) {
    constexpr int LETTERS = 26, LAST = LETTERS * LETTERS - 1;
    auto letter = [](int n) { return static_cast<char>('A' + n); };
    int n = coordinate / SQUARE;
    if (coordinate < 0) return {letter((n + LAST) / LETTERS), letter((n + LAST) % LETTERS)};
    if (n < LETTERS) return {letter(n)};
    return {letter(n / LETTERS - 1), letter(n % LETTERS)};
}

// The conversion drops the fraction toward zero, hence the two cases. Seen from the corner, 450 m
// gives 0.5 and row 1, 150 m gives -0.5 and row 0, -150 m gives -1.5 and row -1. A place exactly
// on an edge belongs to the row south of it.
static int RowOf(Fixed y) {
    double below = static_cast<double>(y - corner.y) / SQUARE - 1;
    return static_cast<int>(below > 0 ? below + 1 : below);
}

std::string hud_FormatGridReference(FixedVec position) {
    // The column wants a distance from the corner, while RowOf takes the world coordinate and
    // subtracts the corner itself.
    return text_Format("(%s,%d)", hud_FormatGridColumn(position.x - corner.x).c_str(), RowOf(position.y));
}

// Calls `draw` with the lower edge of each square that lies within so many pixels of the centre.
template <typename Draw> static void ForSquares(Fixed centre, Fixed start, float pixels, Draw draw) {
    constexpr float MOST = 100;   // to each side
    // The limit applies before the conversion to int, so a map zoomed far out cannot ask for
    // endless lines. With 250 pixels and squares of 100, the reach is 2 + 1 = 3.
    int reach = static_cast<int>(std::min(pixels / polytrn_MapDistance(SQUARE), MOST)) + 1;
    // Rounds down, not toward zero: a centre 100 m before the start belongs to the square that
    // begins 300 m before it.
    Fixed own = start + static_cast<Fixed>(std::floor(static_cast<double>(centre - start) / SQUARE)) * SQUARE;
    for (int n = -reach; n <= reach; ++n) draw(own + n * SQUARE);
}

void hud_DrawMapGrid(FixedVec centre, FixedVec named, int lineAlpha, int labelAlpha) {
    float margin = hud_SignPixels(3), rowMargin = hud_SignPixels(12);
    const GhwRectF& box = hud_Map.box;
    float across = (box.right - box.left) / 2, down = (box.bottom - box.top) / 2;
    uint32_t line = hud_WithAlpha(GRID_COLOUR, lineAlpha), label = hud_WithAlpha(GRID_COLOUR, labelAlpha);
    // One coordinate is enough for a line because the map is upright or upside down; at any other
    // rotation the grid lines would not run along the box.
    auto column = [centre](Fixed x) { return hud_MapPoint({x, centre.y, 0}).x; };
    auto row = [centre](Fixed y) { return hud_MapPoint({centre.x, y, 0}).y; };
    float halfText = static_cast<float>(font_CharHeight('0', text_Fonts.bold)) / 2;

    ForSquares(centre.x, corner.x, across, [&](Fixed x) {
        hud_AddMapLine({column(x), box.top}, {column(x), box.bottom}, line);
    });
    ForSquares(centre.y, corner.y, down, [&](Fixed y) {
        hud_AddMapLine({box.left, row(y)}, {box.right, row(y)}, line);
    });
    // Labels come after all lines, so that they lie over them. Each takes its name from the middle
    // of its square, where rounding at an edge cannot pick the neighbour.
    ForSquares(centre.x, corner.x, across, [&](Fixed x) {
        Fixed middle = x + SQUARE / 2;
        hud_DrawMapText({column(middle), box.top + margin}, hud_FormatGridColumn(middle - corner.x), label,
                        text_Fonts.bold);
    });
    ForSquares(centre.y, corner.y, down, [&](Fixed y) {
        Fixed middle = y + SQUARE / 2;
        hud_DrawMapText({box.left + rowMargin, row(middle) - halfText}, std::to_string(RowOf(middle)), label,
                        text_Fonts.bold);
    });
    // The reference in the corner ignores both alphas and stays readable when the grid is faded
    // out.
    hud_DrawMapText({box.right - hud_SignPixels(50), box.bottom - hud_SignPixels(25)}, hud_FormatGridReference(named),
                    hud_Opaque(GRID_COLOUR), text_Fonts.bold);
}
