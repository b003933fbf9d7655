#include "mesh.h"
#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <numbers>

Vec3 mesh_Normal(const MeshFace& face) {
    Vec3 sum, origin = face.corners[0].at;
    for (size_t i = 1; i + 1 < face.corners.size(); ++i)
        sum = sum + math_Cross(face.corners[i].at - origin, face.corners[i + 1].at - origin);
    return sum;
}

std::vector<int> mesh_Triangulate(const std::vector<MeshCorner>& corners) {
    Vec3 normal = mesh_Normal({corners, 0, 0});
    std::vector<int> ring(corners.size()), triangles;
    for (size_t i = 0; i < ring.size(); ++i) ring[i] = static_cast<int>(i);
    auto at = [&](int i) { return corners[static_cast<size_t>(i)].at; };
    auto left = [&](int a, int b, int c) { return math_Dot(math_Cross(at(b) - at(a), at(c) - at(a)), normal); };
    while (ring.size() > 3) {
        // Cut the best ear: the corner whose triangle is free of others and closest to equal sides.
        size_t best = 0;
        float bestShape = -1;
        for (size_t i = 0; i < ring.size(); ++i) {
            int a = ring[(i + ring.size() - 1) % ring.size()], b = ring[i], c = ring[(i + 1) % ring.size()];
            float area = left(a, b, c);
            if (area <= 0) continue;
            bool isFree = std::none_of(ring.begin(), ring.end(), [&](int p) {
                return p != a && p != b && p != c && left(a, b, p) >= 0 && left(b, c, p) >= 0 && left(c, a, p) >= 0;
            });
            float longest =
                std::max({math_Length(at(b) - at(a)), math_Length(at(c) - at(b)), math_Length(at(a) - at(c))});
            float shape = area / (longest * longest);
            if (isFree && shape > bestShape) best = i, bestShape = shape;
        }
        triangles.insert(triangles.end(),
                         {ring[(best + ring.size() - 1) % ring.size()], ring[best], ring[(best + 1) % ring.size()]});
        ring.erase(ring.begin() + static_cast<int>(best));
    }
    triangles.insert(triangles.end(), ring.begin(), ring.end());
    return triangles;
}

static std::array<int, 3> PlaceKey(Vec3 p) {   // tenths of a millimetre
    auto round = [](float v) { return static_cast<int>(std::lround(v * 10000)); };
    return {round(p.x), round(p.y), round(p.z)};
}

std::vector<MeshStrip> mesh_Build(const Mesh& mesh) {
    std::map<std::array<int, 3>, std::vector<const MeshFace*>> around;
    for (const MeshFace& face : mesh)
        for (const MeshCorner& corner : face.corners) around[PlaceKey(corner.at)].push_back(&face);

    std::map<int, MeshStrip> strips;
    std::map<int, std::map<std::array<int, 8>, uint16_t>> known;
    for (const MeshFace& face : mesh) {
        MeshStrip& strip = strips[face.material];
        strip.material = face.material;
        Vec3 own = math_Normalize(mesh_Normal(face));
        float limit = std::cos(face.crease * std::numbers::pi_v<float> / 180);
        std::vector<uint16_t> numbers;
        for (const MeshCorner& corner : face.corners) {
            Vec3 normal;
            for (const MeshFace* other : around[PlaceKey(corner.at)]) {
                Vec3 n = mesh_Normal(*other);
                if (other == &face || math_Dot(math_Normalize(n), own) > limit) normal = normal + n;
            }
            normal = math_Normalize(face.isBall ? corner.at - face.middle : normal);
            auto place = PlaceKey(corner.at), way = PlaceKey(normal * 0.1f);
            int u = static_cast<int>(std::lround(corner.u * 4096)), v = static_cast<int>(std::lround(corner.v * 4096));
            std::array<int, 8> key = {place[0], place[1], place[2], way[0], way[1], way[2], u, v};
            auto [found, isNew] = known[face.material].try_emplace(key, static_cast<uint16_t>(strip.vertices.size()));
            if (isNew) strip.vertices.push_back({corner.at, normal, corner.u, corner.v});
            numbers.push_back(found->second);
        }
        for (int i : mesh_Triangulate(face.corners)) strip.indices.push_back(numbers[static_cast<size_t>(i)]);
    }
    std::vector<MeshStrip> out;
    for (auto& [material, strip] : strips) out.push_back(std::move(strip));
    return out;
}

std::vector<MeshTangents> mesh_Tangents(const MeshStrip& strip) {
    std::vector<MeshTangents> sums(strip.vertices.size());
    for (size_t i = 0; i < strip.indices.size(); i += 3) {
        const MeshVertex &a = strip.vertices[strip.indices[i]], &b = strip.vertices[strip.indices[i + 1]],
                         &c = strip.vertices[strip.indices[i + 2]];
        float du1 = b.u - a.u, dv1 = b.v - a.v, du2 = c.u - a.u, dv2 = c.v - a.v;
        float sign = du1 * dv2 < du2 * dv1 ? -1.0f : 1.0f;
        for (size_t corner = i; corner < i + 3; ++corner) {
            MeshTangents& sum = sums[strip.indices[corner]];
            sum.alongU = sum.alongU + ((b.at - a.at) * dv2 - (c.at - a.at) * dv1) * sign;
            sum.alongV = sum.alongV + ((c.at - a.at) * du1 - (b.at - a.at) * du2) * sign;
        }
    }
    for (size_t i = 0; i < sums.size(); ++i) {
        Vec3 normal = strip.vertices[i].normal;
        for (Vec3* way : {&sums[i].alongU, &sums[i].alongV}) {
            *way = math_Normalize(*way - normal * math_Dot(normal, *way));
            if (*way == Vec3{}) *way = {1, 0, 0};   // the texture does not change there
        }
    }
    return sums;
}
