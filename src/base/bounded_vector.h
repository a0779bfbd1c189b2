#pragma once

#include <algorithm>
#include <array>
#include <cassert>
#include <cstddef>

namespace plotvista {

/// A sequence of at most `Capacity` plain values, held in place: it replaces an array with a count beside it.
template <typename T, std::size_t Capacity>
class BoundedVector {
 public:
  using value_type = T;
  using iterator = T*;
  using const_iterator = const T*;
  static constexpr std::size_t kCapacity = Capacity;

  /// False, with nothing added, when the vector is full.
  constexpr bool push_back(const T& value) {
    if (full()) return false;
    items_[size_++] = value;
    return true;
  }

  constexpr void pop_back() {
    assert(!empty());
    --size_;
  }

  constexpr T* erase(T* first, T* last) {
    size_ = std::move(last, end(), first) - begin();
    return first;
  }
  constexpr T* erase(T* item) { return erase(item, item + 1); }

  constexpr void resize(std::size_t size) {
    assert(size <= Capacity);
    for (std::size_t i = size_; i < size; ++i) items_[i] = T{};
    size_ = size;
  }

  constexpr void clear() { size_ = 0; }

  constexpr T& operator[](std::size_t index) {
    assert(index < size_);
    return items_[index];
  }
  constexpr const T& operator[](std::size_t index) const {
    assert(index < size_);
    return items_[index];
  }

  constexpr T& front() { return (*this)[0]; }
  constexpr const T& front() const { return (*this)[0]; }
  constexpr T& back() { return (*this)[size_ - 1]; }
  constexpr const T& back() const { return (*this)[size_ - 1]; }
  constexpr T* data() { return items_.data(); }
  constexpr const T* data() const { return items_.data(); }
  constexpr T* begin() { return data(); }
  constexpr const T* begin() const { return data(); }
  constexpr T* end() { return data() + size_; }
  constexpr const T* end() const { return data() + size_; }
  constexpr std::size_t size() const { return size_; }
  constexpr bool empty() const { return size_ == 0; }
  constexpr bool full() const { return size_ == Capacity; }

  constexpr bool operator==(const BoundedVector& other) const { return std::ranges::equal(*this, other); }

 private:
  std::array<T, Capacity> items_{};
  std::size_t size_ = 0;
};

}  // namespace plotvista
