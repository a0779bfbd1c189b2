#include "base/bytes.h"

#include <algorithm>

namespace plotvista {

std::string_view ByteReader::Text(std::size_t size) {
  const std::string_view field = AsText(Take(size));
  return field.substr(0, field.find('\0'));
}

std::string_view ByteReader::TerminatedText() {
  const std::string_view rest = AsText(bytes_.subspan(position_));
  return Text(std::min(rest.find('\0'), rest.size()) + 1);
}

void ByteReader::Seek(std::size_t position) {
  if (position > bytes_.size()) {
    ok_ = false;
  } else {
    position_ = position;
  }
}

void ByteWriter::Unsigned(std::uint64_t value, std::size_t size) {
  const MutableByteSpan field = Extend(size);
  for (std::size_t i = 0; i < field.size(); ++i, value >>= 8) {
    field[order_ == ByteOrder::Little ? i : size - 1 - i] = static_cast<std::uint8_t>(value);
  }
}

void ByteWriter::Append(ByteSpan bytes) {
  const MutableByteSpan field = Extend(bytes.size());
  std::copy_n(bytes.begin(), field.size(), field.begin());
}

void ByteWriter::Fill(std::size_t count, std::uint8_t value) { std::ranges::fill(Extend(count), value); }

void ByteWriter::Text(std::string_view text, std::size_t size, char padding) {
  text = text.substr(0, size);
  Append(AsBytes(text));
  Fill(size - text.size(), static_cast<std::uint8_t>(padding));
}

void ByteWriter::TerminatedText(std::string_view text) { Text(text, text.size() + 1); }

MutableByteSpan ByteWriter::Extend(std::size_t size) {
  if (growing_) {
    const std::size_t start = growing_->size();
    size_ = start + size;
    growing_->resize(size_);
    return MutableByteSpan(*growing_).subspan(start);
  }
  if (!ok_ || size > fixed_.size() - size_) {
    ok_ = false;
    return {};
  }
  size_ += size;
  return fixed_.subspan(size_ - size, size);
}

}  // namespace plotvista
