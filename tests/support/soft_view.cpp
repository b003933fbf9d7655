/*
 * Draws textured triangles into memory with a depth buffer, at twice the width and height of the
 * picture asked for. Draw and Ground bring corners into view axes and light them, Triangle cuts
 * them at the near plane, and Fill paints them pixel by pixel; Finish then averages the fine
 * pixels down. The camera must be set with LookFrom or LookAt before anything is drawn, since
 * corners are transformed and lit at once. Colours and depths are not cleared between calls, so
 * successive draws build up one scene.
 */
#include "support/soft_view.h"
#include "gfx/image/image.h"
#include <algorithm>
#include <cmath>
#include <numbers>

static constexpr int FINER = 2;   // pixels a side for one of the picture
static constexpr float NEAR = 0.03f;
static constexpr int SHIFTS[] = {16, 8, 0, 24};   // red, green, blue, alpha

// Each depth starts at 1e9, farther than anything drawn, so the first surface on a pixel passes.
// The sizes rely on the order of the members in the class: width_ and height_ before pixels_, and
// pixels_ before depths_.
SoftView::SoftView(int width, int height, uint32_t background)
    : width_(width * FINER), height_(height * FINER), pixels_(static_cast<size_t>(width_) * static_cast<size_t>(height_), background),
      depths_(pixels_.size(), 1e9f) {}

void SoftView::LookFrom(Vec3 eye, Vec3 forward, float fieldOfView) {
    view_ = math_MulFloatMatrix(math_FloatTranslation(-eye.x, -eye.y, -eye.z), math_FloatLookAt(forward));
    // Fine pixels per unit of x/z or y/z. The angle is the full vertical one in degrees, so
    // dividing by 360 gives half of it in radians: 400 fine rows at 90 degrees give 200 / tan(45°)
    // = 200.
    zoom_ = static_cast<float>(height_) / 2 / std::tan(fieldOfView * std::numbers::pi_v<float> / 360);
    // From above, over the left shoulder.
    sun_ = math_Normalize(math_RotateFloat(math_InvertFloatMatrix(view_), {-0.55f, 0.2f, -0.7f}) + Vec3{0, 0.9f, 0});
}

void SoftView::LookAt(Vec3 target, float distance, float yaw, float pitch, float fieldOfView) {
    float y = yaw * std::numbers::pi_v<float> / 180, p = pitch * std::numbers::pi_v<float> / 180;
    // Unit vector from the target to the eye. Yaw 0 and pitch 0 give (0, 0, 1), yaw 90 gives (-1,
    // 0, 0), and a positive pitch raises the eye.
    Vec3 away = {-std::sin(y) * std::cos(p), std::sin(p), std::cos(y) * std::cos(p)};
    LookFrom(target + away * distance, away * -1, fieldOfView);
}

const SoftView::Texture* SoftView::Load(const std::string& name) {
    // The entry is made before loading, so a texture that fails stays as an empty one and is not
    // tried again; callers get null each time. Map entries do not move, so pointers handed out
    // earlier survive later loads.
    auto [found, isNew] = textures_.try_emplace(name);
    if (!isNew) return found->second.levels.empty() ? nullptr : &found->second;
    GImageRecord image;
    if (ImportTGAFromPff32(&image, name) != 0) return nullptr;
    Picture level(image.width, image.height);
    std::copy_n(image.pixels.get(), level.pixels.size(), level.pixels.begin());
    auto& levels = found->second.levels;
    levels.push_back(level);
    // Halves until one side is 1: 256x64 ends at 4x1, the seventh level. `from` points into the
    // vector, so the new level is pushed only after its last use.
    while (levels.back().width > 1 && levels.back().height > 1) {
        const Picture& from = levels.back();
        Picture half(from.width / 2, from.height / 2);
        for (int y = 0; y < half.height; ++y)
            for (int x = 0; x < half.width; ++x) {
                uint32_t out = 0;
                for (int shift : {0, 8, 16, 24}) {
                    // Starting at 2 rounds to the nearest: 10, 11, 11 and 11 give 45 / 4 = 11,
                    // where plain division would give 10.
                    uint32_t sum = 2;
                    for (int k = 0; k < 4; ++k)
                        sum += from.pixels[static_cast<size_t>((y * 2 + k / 2) * from.width + x * 2 + k % 2)] >> shift & 255;
                    out |= sum / 4 << shift;
                }
                half.pixels[static_cast<size_t>(y * half.width + x)] = out;
            }
        levels.push_back(std::move(half));
    }
    return &found->second;
}

Vec3 SoftView::Light(Vec3 n) const {
    constexpr Vec3 GROUND{0.40f, 0.38f, 0.35f}, SKY{0.60f, 0.64f, 0.70f}, SUN{0.72f, 0.66f, 0.54f};
    // Maps a normal's y from -1..1 to 0..1, blending ground light into sky light. With the sun on
    // top the sum can pass 1, so Fill clamps the final colour.
    float up = n.y * 0.5f + 0.5f;
    return GROUND * (1 - up) + SKY * up + SUN * std::max(0.0f, math_Dot(n, sun_));
}

void SoftView::Draw(const GpmModel& model, size_t level, const Mat4* parts, const Mat4& place, int frame) {
    // A level beyond the last takes the last. The model must have at least one.
    const RModel& mesh = model.levels[std::min(level, model.levels.size() - 1)];
    // The first strips of all sub-objects come before any second ones. Second strips are blended
    // over what is already there, so solid parts must be in place by then.
    for (bool second : {false, true})
        for (size_t i = 0; i < mesh.subObjects.size(); ++i) {
            const RModelSubObj& part = mesh.subObjects[i];
            Mat4 matrix = parts ? math_MulFloatMatrix(parts[i], place) : place;
            // A matrix with 0 in its last element hides that sub-object.
            if (parts && parts[i].m[3][3] == 0) continue;
            int first = second ? part.firstStrip2 : part.firstStrip, count = second ? part.stripCount2 : part.stripCount;
            for (int s = first; s < first + count; ++s) {
                const RModelStrip& strip = mesh.strips[static_cast<size_t>(s)];
                const GpmMaterial& material = model.materials[static_cast<size_t>(strip.material)];
                // Frames wrap round: frame 6 of 4 shows layer 2. A material without frames uses
                // layer 0.
                size_t layer = material.frameCount ? static_cast<size_t>(frame % material.frameCount) : 0;
                Surface surface{Load(material.layers[layer].textureName), (material.flags & MATERIAL_ALPHA_TEST) != 0,
                                (material.flags & MATERIAL_TWO_SIDED) != 0, second, material.effectTag.find("_AD") != std::string::npos,
                                material.alphaReference};
                bool bright = material.effectTag.find("LUM") != std::string::npos;
                // Indices count from the strip's first vertex, and the stride is in bytes. The
                // reader moves along the vertex, so position, normal and texture coordinates must
                // be read in just this order.
                auto corner = [&](uint32_t index) {
                    ByteReader r(mesh.vertices);
                    r.Seek(static_cast<size_t>((strip.firstVertex + mesh.indices[index]) * mesh.stride));
                    auto vec = [&r] {
                        Vec3 v;
                        v.x = r.F32(), v.y = r.F32(), v.z = r.F32();
                        return v;
                    };
                    Corner c;
                    c.at = math_TransformFloat(view_, math_TransformFloat(matrix, vec()));
                    c.light = bright ? Vec3{1, 1, 1} : Light(math_Normalize(math_RotateFloat(matrix, vec())));
                    // The normal was not read for a bright material; its three floats must still
                    // be passed to reach u and v.
                    if (bright) r.Skip(12);
                    c.u = r.F32(), c.v = r.F32();
                    return c;
                };
                // Despite the name, the indices are separate triangles, three at a time; one or
                // two left over are ignored.
                for (uint32_t t = strip.firstIndex; t + 2 < strip.firstIndex + strip.indexCount; t += 3)
                    Triangle(corner(t), corner(t + 1), corner(t + 2), surface);
            }
        }
}

void SoftView::Ground(float height, float halfSize, float passed) {
    Picture& tile = textures_["ground"].levels.emplace_back(32, 32);
    // Two by two squares of 16 texels: i = 16 gives 0 + 1, the darker colour, and i = 528 gives 1
    // + 1, the lighter. Texture coordinates are world units, so one tile covers one unit. `passed`
    // shifts only the pattern, not the floor.
    for (size_t i = 0; i < tile.pixels.size(); ++i) tile.pixels[i] = (i / 512 + i % 32 / 16) % 2 ? 0xFF606553 : 0xFF757A66;
    const float s = halfSize;
    Vec3 at[] = {{-s, height, -s}, {-s, height, s}, {s, height, s}, {s, height, -s}};
    auto corner = [&](int i) {
        return Corner{math_TransformFloat(view_, at[i]), Light({0, 1, 0}), at[i].x, at[i].z + passed};
    };
    Surface surface{&textures_["ground"], false, true, false, false, 0};
    Triangle(corner(0), corner(1), corner(2), surface);
    Triangle(corner(0), corner(2), corner(3), surface);
}

// Cuts off what lies behind the camera.
void SoftView::Triangle(Corner a, Corner b, Corner c, const Surface& surface) {
    // Cutting a triangle by one plane leaves at most four corners, which is all that `in` holds:
    // one corner behind gives four, two give three, and three give none.
    Corner in[4], corners[] = {a, b, c};
    int count = 0;
    for (int i = 0; i < 3; ++i) {
        const Corner &p = corners[i], &q = corners[(i + 1) % 3];
        if (p.at.z >= NEAR) in[count++] = p;
        if ((p.at.z >= NEAR) == (q.at.z >= NEAR)) continue;
        // The share of the way from p to q where the edge meets the plane: depths 0.01 and 0.05
        // give 0.02 / 0.04 = 0.5. Light and texture coordinates are cut at the same share. Without
        // the cut, Fill would divide by depths at or below zero.
        float t = (NEAR - p.at.z) / (q.at.z - p.at.z);
        auto mix = [t](float x, float y) { return x + (y - x) * t; };
        in[count++] = {p.at + (q.at - p.at) * t, p.light + (q.light - p.light) * t, mix(p.u, q.u), mix(p.v, q.v)};
    }
    // A fan round the first corner: four corners make two triangles.
    for (int i = 2; i < count; ++i) Fill(in[0], in[i - 1], in[i], surface);
}

void SoftView::Fill(const Corner& a, const Corner& b, const Corner& c, const Surface& surface) {
    const Corner* corners[] = {&a, &b, &c};
    float x[3], y[3], w[3];
    for (int i = 0; i < 3; ++i) {
        w[i] = 1 / corners[i]->at.z;
        x[i] = static_cast<float>(width_) / 2 + corners[i]->at.x * w[i] * zoom_;
        y[i] = static_cast<float>(height_) / 2 - corners[i]->at.y * w[i] * zoom_;
    }
    float area = (x[1] - x[0]) * (y[2] - y[0]) - (x[2] - x[0]) * (y[1] - y[0]);
    if (area == 0 || (area < 0 && !surface.twoSided)) return;   // fronts are clockwise; y runs down here

    const Picture* level = nullptr;
    if (surface.texture) {
        // Twice the triangle's area in texels of the largest level, matching `area`, which is
        // twice that in fine pixels. Half the logarithm of their ratio is the level: 16 texels a
        // pixel give 2 + 0.3, so level 2, a quarter as wide. The lower bound of 1 keeps enlarged
        // textures at level 0.
        float texels = std::abs((b.u - a.u) * (c.v - a.v) - (c.u - a.u) * (b.v - a.v)) *
                       static_cast<float>(surface.texture->levels[0].width * surface.texture->levels[0].height);
        float step = 0.5f * std::log2(std::max(texels / std::abs(area), 1.0f)) + 0.3f;
        level = &surface.texture->levels[std::min(static_cast<size_t>(step), surface.texture->levels.size() - 1)];
    }
    auto [left, right] = std::minmax({x[0], x[1], x[2]});
    auto [top, bottom] = std::minmax({y[0], y[1], y[2]});
    for (int py = std::max(0, static_cast<int>(top)); py <= std::min(height_ - 1, static_cast<int>(bottom)); ++py)
        for (int px = std::max(0, static_cast<int>(left)); px <= std::min(width_ - 1, static_cast<int>(right)); ++px) {
            float fx = static_cast<float>(px) + 0.5f, fy = static_cast<float>(py) + 0.5f, k[3];
            for (int i = 0; i < 3; ++i) {
                int p = (i + 1) % 3, q = (i + 2) % 3;
                // Each corner's weight at the pixel's centre. Dividing by the signed area makes
                // weights positive inside for either winding, so two-sided surfaces need no case
                // of their own.
                k[i] = ((x[p] - fx) * (y[q] - fy) - (x[q] - fx) * (y[p] - fy)) / area;
            }
            if (k[0] < 0 || k[1] < 0 || k[2] < 0) continue;
            // One over depth, not depth itself, runs linearly across the screen.
            float over = k[0] * w[0] + k[1] * w[1] + k[2] * w[2];
            float& depth = depths_[static_cast<size_t>(py * width_ + px)];
            // At equal depth, what was drawn first stays.
            if (1 / over >= depth) continue;
            // Corrects the weights for perspective; they still add up to 1. Halfway on screen
            // between depths 1 and 2, `over` is 0.75 and the weights become 2/3 and 1/3.
            for (int i = 0; i < 3; ++i) k[i] *= w[i] / over;
            Vec3 light = a.light * k[0] + b.light * k[1] + c.light * k[2];
            float colour[4] = {0.5f, 0.5f, 0.5f, 1};
            if (level) {
                float u = (a.u * k[0] + b.u * k[1] + c.u * k[2]) * static_cast<float>(level->width) - 0.5f;
                float v = (a.v * k[0] + b.v * k[1] + c.v * k[2]) * static_cast<float>(level->height) - 0.5f;
                float iu = std::floor(u), iv = std::floor(v);
                std::fill(colour, colour + 4, 0.0f);
                for (int i = 0; i < 4; ++i) {
                    int column = static_cast<int>(iu) + i % 2, row = static_cast<int>(iv) + i / 2;
                    // The remainder of a negative number is negative in C++, hence the second one:
                    // column -1 of 32 becomes 31. Textures repeat in both directions.
                    column = (column % level->width + level->width) % level->width;
                    row = (row % level->height + level->height) % level->height;
                    // The four nearest texels share by closeness, and their shares add up to 1.
                    float share = (i % 2 ? u - iu : 1 - u + iu) * (i / 2 ? v - iv : 1 - v + iv);
                    uint32_t p = level->pixels[static_cast<size_t>(row * level->width + column)];
                    for (int ch = 0; ch < 4; ++ch) colour[ch] += static_cast<float>(p >> SHIFTS[ch] & 255) / 255 * share;
                }
            }
            // Leaves before colour and depth are written, so whatever lies behind shows through
            // the hole, even if drawn later.
            if (surface.cutout && colour[3] * 255 < static_cast<float>(surface.reference)) continue;
            uint32_t& pixel = pixels_[static_cast<size_t>(py * width_ + px)];
            float lit[3] = {colour[0] * light.x, colour[1] * light.y, colour[2] * light.z};
            uint32_t out = 0xFF000000;
            for (int ch = 0; ch < 3; ++ch) {
                float before = static_cast<float>(pixel >> (16 - ch * 8) & 255) / 255, value = lit[ch];
                // Over 0.5, a value of 0.8 with alpha 0.25 gives 0.2 + 0.375 = 0.575 when mixed,
                // and 0.2 + 0.5 = 0.7 when added.
                if (surface.blended) value = value * colour[3] + (surface.added ? before : before * (1 - colour[3]));
                out |= static_cast<uint32_t>(std::clamp(value, 0.0f, 1.0f) * 255) << (16 - ch * 8);
            }
            pixel = out;
            // Blended surfaces are hidden by solid ones but leave the depth alone, so they do not
            // hide one another.
            if (!surface.blended) depth = 1 / over;
        }
}

// Averages each block of fine pixels and makes it opaque. Nothing is changed, so drawing may go on
// afterwards.
Picture SoftView::Finish() const {
    Picture out(width_ / FINER, height_ / FINER);
    for (int y = 0; y < out.height; ++y)
        for (int x = 0; x < out.width; ++x) {
            uint32_t pixel = 0xFF000000;
            for (int shift : {0, 8, 16}) {
                uint32_t sum = 0;
                for (int k = 0; k < FINER * FINER; ++k)
                    sum += pixels_[static_cast<size_t>((y * FINER + k / FINER) * width_ + x * FINER + k % FINER)] >> shift & 255;
                pixel |= sum / (FINER * FINER) << shift;
            }
            out.pixels[static_cast<size_t>(y * out.width + x)] = pixel;
        }
    return out;
}
