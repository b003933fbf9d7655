// The ground of an island: discs of land joined and frayed, hills with ridges, then rain that carves valleys.
#include "island.h"

static constexpr float STEP = 2;   // metres between coarse samples

static float WorldX(int column) { return (column - COARSE / 2) * STEP; }
static float WorldY(int row) { return (COARSE / 2 - row) * STEP; }

static float Distance(const Feature& f, float x, float y) { return std::hypot(x - f.x, y - f.y); }

// 1 in the feature's middle, 0 beyond its radius.
static float Within(const Feature& f, float x, float y) { return 1 - Smooth(0.35f, 1, Distance(f, x, y) / f.radius); }

static float Within(const IslandPlan& plan, const char* kind, float x, float y) {
    float most = 0;
    if (auto found = plan.features.find(kind); found != plan.features.end())
        for (const Feature& f : found->second) most = std::max(most, Within(f, x, y));
    return most;
}

// What a picture shows there, 0 to 1; 0 without one.
static float Shown(const IslandPlan& plan, const char* what, float x, float y) {
    auto found = plan.pictures.find(what);
    if (found == plan.pictures.end()) return 0;
    float scale = static_cast<float>(found->second.side) / SIDE;
    return found->second.Between((x + SIDE / 2) * scale, (SIDE / 2 - y) * scale);
}

static const std::vector<Feature>& Features(const IslandPlan& plan, const char* kind) {
    static const std::vector<Feature> none;
    auto found = plan.features.find(kind);
    return found == plan.features.end() ? none : found->second;
}

// Metres to the coast, positive on land. Discs melt into each other; noise frays them.
static float Inland(const IslandPlan& plan, float x, float y) {
    constexpr float MELT = 28, OPEN_SEA = 130;
    float nearest = -SIDE;
    for (const Feature& f : Features(plan, "land")) nearest = std::max(nearest, f.radius - Distance(f, x, y));
    if (nearest < -OPEN_SEA) return nearest;
    float wx = x + 34 * Layers(x / 110, y / 110, 3, plan.seed + 10),
          wy = y + 34 * Layers(x / 110, y / 110, 3, plan.seed + 20);
    float sum = 0;
    for (const Feature& f : Features(plan, "land")) sum += std::exp((f.radius - Distance(f, wx, wy)) / MELT);
    float inland = sum > 0 ? MELT * std::log(sum) : -SIDE;
    for (const Feature& f : Features(plan, "bay")) {
        float open = Distance(f, wx, wy) - f.radius;
        float both = std::exp(-inland / 12) + std::exp(-open / 12);
        inland = -12 * std::log(std::max(both, 1e-30f));
    }
    return inland;
}

// 0 where the coast is sand, 1 where it is cliffs.
static float Rock(const IslandPlan& plan, float x, float y) {
    float rock = 0.5f + 0.9f * Layers(x / 130, y / 130, 2, plan.seed + 30);
    rock = Mix(rock, 1, Within(plan, "cliff", x, y));
    return std::clamp(Mix(rock, 0, Within(plan, "beach", x, y)), 0.0f, 1.0f);
}

static float RawHeight(const IslandPlan& plan, float x, float y, float rock) {
    float inland = Inland(plan, x, y);
    if (inland < 0) {
        float shelf = Mix(75, 22, rock);   // how far out the deep begins
        return -plan.seaDepth * (1 - std::exp(inland / shelf));
    }
    float beach = 0.05f * inland + 2.5f * Smooth(25, 70, inland);
    float cliff = 7 * Smooth(0, 16, inland) + 4 * Smooth(10, 60, inland);
    float height = Mix(beach, cliff, rock);

    float hills = 0;
    for (const Feature& f : Features(plan, "hill")) {
        float wx = x + 30 * Layers(x / 90, y / 90, 2, plan.seed + 40),
              wy = y + 30 * Layers(x / 90, y / 90, 2, plan.seed + 50);
        float t = Distance(f, wx, wy) / f.radius;
        if (t >= 1) continue;
        float body = (1 - t * t) * (1 - t * t) * (1 - t * t);
        float ridges = Ridges(x / 170, y / 170, 5, plan.seed + 60);
        hills += f.value * body * Mix(0.55f + 0.9f * ridges, 1, Smooth(0.35f, 0, t));
    }
    float rolling = 9 * Layers(x / 95, y / 95, 4, plan.seed + 70) * Smooth(15, 110, inland);
    height += hills * Smooth(0, 70, inland) + rolling + 1.5f * Smooth(40, 120, inland);
    for (const Feature& f : Features(plan, "pond")) {   // in a wide hollow
        float t = (Distance(f, x, y) + 20 * Layers(x / 70, y / 70, 2, plan.seed + 110)) / f.radius;
        height = Mix(std::min(height, 1.5f + 0.05f * f.radius * std::max(0.0f, t - 1)), height, Smooth(1.2f, 4, t));
    }
    return height;
}

// Rain: each drop runs downhill, takes soil where it is fast and leaves it where it slows down.
static void Erode(Grid* ground, Grid* flow, int drops, uint32_t seed) {
    constexpr float INERTIA = 0.25f, CAPACITY = 3.2f, LEAST_SLOPE = 0.008f, TAKE = 0.2f, LEAVE = 0.22f, DRY = 0.016f;
    int side = ground->side;
    for (int n = 0; n < drops; ++n) {
        float x = 1 + Random(n, 1, seed) * (side - 3), y = 1 + Random(n, 2, seed) * (side - 3);
        float dirX = 0, dirY = 0, speed = 1, water = 1, soil = 0;
        if (ground->Between(x, y) < 0) continue;
        for (int life = 0; life < 70; ++life) {
            int c = static_cast<int>(x), r = static_cast<int>(y);
            float fx = x - c, fy = y - r;
            float* p = &ground->At(c, r);
            float nw = p[0], ne = p[1], sw = p[side], se = p[side + 1];
            float before = (nw * (1 - fx) + ne * fx) * (1 - fy) + (sw * (1 - fx) + se * fx) * fy;
            float slopeX = (ne - nw) * (1 - fy) + (se - sw) * fy, slopeY = (sw - nw) * (1 - fx) + (se - ne) * fx;
            dirX = dirX * INERTIA - slopeX * (1 - INERTIA);
            dirY = dirY * INERTIA - slopeY * (1 - INERTIA);
            float length = std::hypot(dirX, dirY);
            if (length < 1e-5f) break;
            dirX /= length, dirY /= length;
            x += dirX, y += dirY;
            if (x < 1 || y < 1 || x >= side - 2 || y >= side - 2) break;
            float drop = before - ground->Between(x, y);
            flow->At(c, r) += water;

            auto spread = [&](float amount) {
                p[0] += amount * (1 - fx) * (1 - fy), p[1] += amount * fx * (1 - fy);
                p[side] += amount * (1 - fx) * fy, p[side + 1] += amount * fx * fy;
            };
            float capacity = std::max(drop, LEAST_SLOPE) * speed * water * CAPACITY;
            if (drop < 0 || soil > capacity) {
                float left = drop < 0 ? std::min(-drop, soil) : (soil - capacity) * LEAVE;
                soil -= left;
                spread(left);
            } else {
                float taken = std::min((capacity - soil) * TAKE, drop);
                soil += taken;
                // A drop is wider than a cell: its neighbours give, too, so that gullies do not become slits.
                for (int j = -1; j <= 2; ++j)
                    for (int i = -1; i <= 2; ++i) {
                        int cc = std::clamp(c + i, 0, side - 1), rr = std::clamp(r + j, 0, side - 1);
                        ground->At(cc, rr) -= taken / 16;
                    }
            }
            speed = std::sqrt(std::max(0.05f, speed * speed + drop * 2));
            water *= 1 - DRY;
            if (before < -1) break;   // in the sea
        }
    }
}

// Loose soil slips: what rain left rough becomes soft, most of all near the water, while crests stay sharp.
static void Settle(Grid* ground, const Grid& rock) {
    Grid near = Blur(*ground, 1), wide = Blur(*ground, 3);
    for (size_t i = 0; i < ground->cells.size(); ++i) {
        float& h = ground->cells[i];
        float crest = Smooth(0.5f, 3, std::abs(near.cells[i] - wide.cells[i]));
        h = Mix(near.cells[i], h, 0.45f * crest);
        h = Mix(h, wide.cells[i], (1 - rock.cells[i]) * (1 - Smooth(0.5f, 3.5f, std::abs(h))));
    }
}

// Control points joined by a soft curve.
static Path Curve(const Path& path) {
    Path curve{path.width, {}};
    const auto& p = path.points;
    int last = static_cast<int>(p.size()) - 1;
    for (int i = 0; i < last; ++i) {
        auto a = p[std::max(i - 1, 0)], b = p[i], c = p[i + 1], d = p[std::min(i + 2, last)];
        for (int k = 0; k < 8; ++k) {
            float t = k / 8.0f;
            auto spline = [t](float v0, float v1, float v2, float v3) {
                return v1 + 0.5f * t * (v2 - v0 + t * (2 * v0 - 5 * v1 + 4 * v2 - v3 + t * (3 * (v1 - v2) + v3 - v0)));
            };
            curve.points.emplace_back(spline(a.first, b.first, c.first, d.first),
                                      spline(a.second, b.second, c.second, d.second));
        }
    }
    curve.points.push_back(p[last]);
    return curve;
}

// Metres from a place to the middle of a path.
static float Aside(const Path& path, float x, float y) {
    float nearest = SIDE;
    for (size_t i = 0; i + 1 < path.points.size(); ++i) {
        auto [ax, ay] = path.points[i];
        auto [bx, by] = path.points[i + 1];
        float dx = bx - ax, dy = by - ay, length = std::max(dx * dx + dy * dy, 0.01f);
        float t = std::clamp(((x - ax) * dx + (y - ay) * dy) / length, 0.0f, 1.0f);
        nearest = std::min(nearest, std::hypot(x - ax - t * dx, y - ay - t * dy));
    }
    return nearest;
}

// 1 on the path, 0 beside it.
static void Tread(Grid* cover, const Path& path) {
    for (size_t i = 0; i + 1 < path.points.size(); ++i) {
        auto [ax, ay] = path.points[i];
        auto [bx, by] = path.points[i + 1];
        float dx = bx - ax, dy = by - ay, length = std::max(dx * dx + dy * dy, 0.01f);
        auto column = [](float x) { return std::clamp(static_cast<int>(x) + SIDE / 2, 0, SIDE - 1); };
        auto row = [](float y) { return std::clamp(SIDE / 2 - static_cast<int>(y), 0, SIDE - 1); };
        for (int r = row(std::max(ay, by) + path.width); r <= row(std::min(ay, by) - path.width); ++r)
            for (int c = column(std::min(ax, bx) - path.width); c <= column(std::max(ax, bx) + path.width); ++c) {
                float x = c - SIDE / 2 - ax, y = SIDE / 2 - r - ay;
                float t = std::clamp((x * dx + y * dy) / length, 0.0f, 1.0f);
                float aside = std::hypot(x - t * dx, y - t * dy);
                cover->At(c, r) = std::max(cover->At(c, r), 1 - Smooth(path.width * 0.35f, path.width * 0.75f, aside));
            }
    }
}

// A channel that the sea has cut: a bed, flat banks, and a valley that grows steeper until it meets the ground.
static void Cut(const Path& channel, uint32_t seed, Grid* ground) {
    constexpr float DEPTH = 3.6f, STEEPEST = 0.46f, REACH = 90, MELT = 2.5f;
    for (int row = 0; row < COARSE; ++row)
        for (int column = 0; column < COARSE; ++column) {
            float x = WorldX(column), y = WorldY(row), aside = Aside(channel, x, y);
            if (aside > REACH) continue;
            float bed = channel.width / 2, bank = aside - bed + 5 * Layers(x / 40, y / 40, 3, seed);
            float valley =
                bank < 0 ? -DEPTH * (1 - (1 + bank / bed) * (1 + bank / bed)) : STEEPEST * bank * bank / (bank + 12);
            float& h = ground->At(column, row);
            float melted = std::max(0.0f, MELT - std::abs(h - valley));   // so that no edge stays where they meet
            h = std::min(h, valley) - melted * melted / (4 * MELT);
        }
}

// Shoals, levelled ground and ponds come after the rain.
static void Dig(const IslandPlan& plan, Grid* ground) {
    auto around = [&](const Feature& f, float reach, auto change) {
        for (int row = 0; row < COARSE; ++row)
            for (int column = 0; column < COARSE; ++column)
                if (float d = Distance(f, WorldX(column), WorldY(row)); d < reach)
                    change(ground->At(column, row), WorldX(column), WorldY(row), d);
    };
    for (const char* kind : {"shoal", "flat"})
        for (const Feature& f : Features(plan, kind))
            around(f, 2 * f.radius, [&](float& h, float x, float y, float distance) {
                float t = distance / f.radius + 0.17f * Layers(x / 50, y / 50, 2, plan.seed + 80);
                h = Mix(h, f.value + 0.25f * Noise(x / 25, y / 25, plan.seed), 1 - Smooth(0.62f, 1.25f, t));
            });
    for (const Feature& f : Features(plan, "pond"))
        around(f, 3 * f.radius, [&](float& h, float x, float y, float distance) {
            float t = (distance + 16 * Layers(x / 45, y / 45, 3, plan.seed + 90)) / f.radius;
            float bowl = t < 1 ? -f.value * (1 - t * t) : 0.12f * (t - 1) * f.radius;   // with a shore all round
            h = Mix(bowl, h, Smooth(0.95f, 1.8f, t));
        });
}

Island island_Shape(const IslandPlan& plan) {
    Grid ground(COARSE), flow(COARSE), rock(COARSE);
    bool drawn = plan.pictures.count("heights");
    for (int row = 0; row < COARSE; ++row)
        for (int column = 0; column < COARSE; ++column) {
            float x = WorldX(column), y = WorldY(row);
            rock.At(column, row) = std::max(Rock(plan, x, y), Shown(plan, "cliff", x, y));
            ground.At(column, row) = drawn ? Mix(plan.lowest, plan.highest, Shown(plan, "heights", x, y))
                                           : RawHeight(plan, x, y, rock.At(column, row));
        }
    if (!drawn) {
        Erode(&ground, &flow, 60000, plan.seed);
        Settle(&ground, rock);
    }
    Dig(plan, &ground);
    for (const Path& channel : plan.channels) Cut(Curve(channel), plan.seed + 120, &ground);

    Island island;
    for (const Path& path : plan.paths) Tread(&island.path, Curve(path));
    Grid trodden = Blur(ground, 3), trail = Blur(island.path, 3), gathered = Blur(flow, 1);
    for (int row = 0; row < SIDE; ++row)
        for (int column = 0; column < SIDE; ++column) {
            float x = column - SIDE / 2, y = SIDE / 2 - row, c = column / STEP, r = row / STEP;
            float h = Mix(ground.Between(c, r), trodden.Between(c, r), std::min(1.0f, 2 * trail.At(column, row)));
            float edge = std::min({column, row, SIDE - 1 - column, SIDE - 1 - row});
            island.height.At(column, row) = std::max(Mix(-plan.seaDepth, h, Smooth(2, 50, edge)), -plan.seaDepth);
            if (h < -2) continue;
            island.rock.At(column, row) = rock.Between(c, r);
            auto shown = [&](const char* what, float v) { return std::max(v, Shown(plan, what, x, y)); };
            island.path.At(column, row) = shown("path", island.path.At(column, row));
            island.wet.At(column, row) = shown("wet", Smooth(1, 5, std::log1p(gathered.Between(c, r))));
            island.village.At(column, row) = shown("flat", Within(plan, "flat", x, y));
            island.wood.At(column, row) =
                shown("wood", Within(plan, "wood", x + 25 * Layers(x / 60, y / 60, 3, plan.seed + 100), y));
        }
    return island;
}
