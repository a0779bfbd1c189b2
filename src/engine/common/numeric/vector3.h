#pragma once

#include <array>
#include <cmath>

namespace plotvista::engine {

/// A position, velocity or direction; ECEF unless its name says otherwise.
struct Vector3 {
  double x = 0;
  double y = 0;
  double z = 0;

  constexpr double& operator[](int axis) { return axis == 0 ? x : axis == 1 ? y : z; }
  constexpr double operator[](int axis) const { return axis == 0 ? x : axis == 1 ? y : z; }

  constexpr Vector3 operator+(const Vector3& v) const { return {x + v.x, y + v.y, z + v.z}; }
  constexpr Vector3 operator-(const Vector3& v) const { return {x - v.x, y - v.y, z - v.z}; }
  constexpr Vector3 operator-() const { return {-x, -y, -z}; }
  constexpr Vector3 operator*(double s) const { return {x * s, y * s, z * s}; }
  constexpr Vector3 operator/(double s) const { return {x / s, y / s, z / s}; }
  constexpr Vector3& operator+=(const Vector3& v) { return *this = *this + v; }
  constexpr Vector3& operator-=(const Vector3& v) { return *this = *this - v; }
  constexpr Vector3& operator*=(double s) { return *this = *this * s; }
  constexpr Vector3& operator/=(double s) { return *this = *this / s; }
  constexpr bool operator==(const Vector3&) const = default;

  constexpr bool IsZero() const { return *this == Vector3{}; }
};

constexpr Vector3 operator*(double s, const Vector3& v) { return v * s; }
constexpr double Vec3Dot(const Vector3& a, const Vector3& b) { return a.x * b.x + a.y * b.y + a.z * b.z; }
constexpr Vector3 Cross(const Vector3& a, const Vector3& b) {
  return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}
constexpr double SquaredNorm(const Vector3& v) { return Vec3Dot(v, v); }
inline double Norm(const Vector3& v) { return std::sqrt(SquaredNorm(v)); }
inline double Distance(const Vector3& a, const Vector3& b) { return Norm(a - b); }

/// A rotation or a position covariance.
struct Matrix3 {
  std::array<Vector3, 3> rows{};

  static constexpr Matrix3 FromRows(const Vector3& a, const Vector3& b, const Vector3& c) { return {{a, b, c}}; }
  static constexpr Matrix3 FromColumns(const Vector3& a, const Vector3& b, const Vector3& c) {
    return FromRows(a, b, c).Transposed();
  }
  static constexpr Matrix3 FromDiagonal(const Vector3& d) { return FromRows({d.x, 0, 0}, {0, d.y, 0}, {0, 0, d.z}); }
  static constexpr Matrix3 Identity() { return FromDiagonal({1, 1, 1}); }

  constexpr double& operator()(int row, int column) { return rows[row][column]; }
  constexpr double operator()(int row, int column) const { return rows[row][column]; }
  constexpr Vector3 Column(int column) const { return {rows[0][column], rows[1][column], rows[2][column]}; }
  constexpr Vector3 Diagonal() const { return {rows[0].x, rows[1].y, rows[2].z}; }
  constexpr double Trace() const { return rows[0].x + rows[1].y + rows[2].z; }
  constexpr Matrix3 Transposed() const { return FromRows(Column(0), Column(1), Column(2)); }

  constexpr Vector3 operator*(const Vector3& v) const {
    return {Vec3Dot(rows[0], v), Vec3Dot(rows[1], v), Vec3Dot(rows[2], v)};
  }
  constexpr Matrix3 operator*(const Matrix3& m) const {
    return FromColumns(*this * m.Column(0), *this * m.Column(1), *this * m.Column(2));
  }
  constexpr Matrix3 operator*(double s) const { return FromRows(rows[0] * s, rows[1] * s, rows[2] * s); }
  constexpr Matrix3 operator+(const Matrix3& m) const {
    return FromRows(rows[0] + m.rows[0], rows[1] + m.rows[1], rows[2] + m.rows[2]);
  }
  constexpr Matrix3 operator-(const Matrix3& m) const { return *this + m * -1.0; }
  constexpr Matrix3& operator+=(const Matrix3& m) { return *this = *this + m; }
  constexpr bool operator==(const Matrix3&) const = default;
};

/// The covariance of `transform * v`, given the covariance of `v`.
constexpr Matrix3 TransformCovariance(const Matrix3& transform, const Matrix3& covariance) {
  return transform * covariance * transform.Transposed();
}

}  // namespace plotvista::engine
