#include "tests/support/maps/map_members.h"

#include <gtest/gtest.h>

#include <charconv>
#include <filesystem>

#include "base/text.h"
#include "tests/support/temp_folder.h"

namespace plotvista::test {

mkmap::Member TextMember(std::string name, std::string_view text) {
  return {std::move(name), Bytes(text.begin(), text.end())};
}

Bytes FromHex(std::string_view digits) {
  Bytes bytes;
  for (digits = TrimLeft(digits); !digits.empty(); digits = TrimLeft(digits)) {
    const std::string_view pair = digits.substr(0, 2);
    const char* end = std::from_chars(pair.data(), pair.data() + pair.size(), bytes.emplace_back(), 16).ptr;
    EXPECT_EQ(end - pair.data(), 2) << "not a pair of digits: " << pair;
    digits.remove_prefix(pair.size());
  }
  return bytes;
}

std::vector<FeatureAddress> AddLayer(Members& members, const std::string& name, const mkmap::MapDbSpec& spec,
                                     const std::vector<mkmap::MapFeature>& features) {
  Result<mkmap::EncodedMapDb> layer = mkmap::EncodeMapDatabase(spec, features);
  if (!layer) {
    ADD_FAILURE() << name << ": " << layer.Error().message;
    return {};
  }
  members.push_back({name + ".lay", std::move(layer->data)});
  members.push_back({name + ".clt", std::move(layer->index)});
  return layer->addresses;
}

void WriteContainer(std::string_view fileName, const Members& members, Volume volume) {
  const Result<Bytes> container = mkmap::EncodeContainer(members);
  ASSERT_TRUE(container) << container.Error().message;
  WriteBytes(VolumeFolder(volume).Path() / fileName, *container);
}

void MountContainer(const Members& members, ContainerSlot slot) {
  // The file loses its name once it is open, so that no listing and no later mount meets it.
  constexpr std::string_view kName = "mounted.tmp";
  WriteContainer(kName, members);
  Result<File> file = OpenFileOnVolume(kName, Volume::Internal);
  ASSERT_TRUE(file) << file.Error().message;
  MapContainers::Instance().Set(slot, MapContainer::Open(std::move(*file)));
  std::filesystem::remove(VolumeFolder(Volume::Internal).Path() / kName);
}

}  // namespace plotvista::test
