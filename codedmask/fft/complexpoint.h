/// Complex numbers as the transforms' arrays hold them: real part, imaginary part. std::complex
/// would test each product for infinities.
#pragma once

namespace fft {

template <typename T>
struct Point {
    T re, im;
};

template <typename T>
Point<T> operator+(Point<T> a, Point<T> b) {
    return {a.re + b.re, a.im + b.im};
}
template <typename T>
Point<T> operator-(Point<T> a, Point<T> b) {
    return {a.re - b.re, a.im - b.im};
}
template <typename T>
Point<T> operator*(Point<T> a, Point<T> b) {
    return {a.re * b.re - a.im * b.im, a.re * b.im + a.im * b.re};
}
template <typename T>
Point<T> operator*(T factor, Point<T> a) {
    return {factor * a.re, factor * a.im};
}
template <typename T>
Point<T> conjugate(Point<T> a) {
    return {a.re, -a.im};
}
template <typename T>
Point<T> timesI(Point<T> a) {
    return {-a.im, a.re};
}
/// The twiddle that changes nothing.
struct One {};
template <typename T>
Point<T> operator*(One, Point<T> a) {
    return a;
}
/// Turned by an eighth of a circle; cosine is that of 45 degrees.
template <typename T>
Point<T> eighthTurn(T cosine, Point<T> a) {
    return {cosine * (a.re - a.im), cosine * (a.re + a.im)};
}

template <typename T>
Point<T> load(const T* a, int p) {
    return {a[2 * p], a[2 * p + 1]};
}
template <typename T>
void store(T* a, int p, Point<T> value) {
    a[2 * p] = value.re;
    a[2 * p + 1] = value.im;
}

}  // namespace fft
