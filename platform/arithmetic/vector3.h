/// Vectors in space.
#pragma once

#include <cmath>

namespace vector3 {

struct Vector {
    double x = 0, y = 0, z = 0;

    // An axis other than 0 and 1 means z; there is no range check.
    constexpr double operator[](int axis) const { return axis == 0 ? x : axis == 1 ? y : z; }
    constexpr double& operator[](int axis) { return axis == 0 ? x : axis == 1 ? y : z; }
    // Compares exactly, without a tolerance, so a vector with a NaN doesn't equal itself.
    constexpr bool operator==(const Vector&) const = default;
};

constexpr Vector operator-(const Vector& a) { return {-a.x, -a.y, -a.z}; }
constexpr Vector operator+(const Vector& a, const Vector& b) {
    return {a.x + b.x, a.y + b.y, a.z + b.z};
}
constexpr Vector operator-(const Vector& a, const Vector& b) {
    return {a.x - b.x, a.y - b.y, a.z - b.z};
}
constexpr Vector operator*(double factor, const Vector& a) {
    return {factor * a.x, factor * a.y, factor * a.z};
}
// A divisor of 0 gives infinities or NaN, which is why unit needs a vector that isn't zero.
constexpr Vector operator/(const Vector& a, double divisor) {
    return {a.x / divisor, a.y / divisor, a.z / divisor};
}

constexpr double dot(const Vector& a, const Vector& b) { return a.x * b.x + a.y * b.y + a.z * b.z; }
// Follows the right hand, x cross y being z; swapping the arguments reverses the result.
constexpr Vector cross(const Vector& a, const Vector& b) {
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}
// Not constexpr, as std::sqrt needn't be. Squaring overflows for coordinates beyond about 1e154.
inline double length(const Vector& a) { return std::sqrt(dot(a, a)); }
/// The direction of a vector that isn't zero.
inline Vector unit(const Vector& a) { return a / length(a); }

// For interfaces that pass a vector as three numbers.

constexpr Vector fromArray(const double* numbers) { return {numbers[0], numbers[1], numbers[2]}; }
// The caller provides room for three numbers.
constexpr void toArray(const Vector& a, double* numbers) {
    numbers[0] = a.x;
    numbers[1] = a.y;
    numbers[2] = a.z;
}

}  // namespace vector3
