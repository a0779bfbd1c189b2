#include "tools/mkmap/encode/container_encoder.h"

#include <algorithm>
#include <utility>

#include "base/text.h"
#include "mapstore/container/container_directory.h"
#include "platform/files/names.h"

namespace plotvista::mkmap {
namespace {

Result<void> CheckName(const std::string& name, std::span<const Member> earlier) {
  const MemberName parts(name);
  if (parts.baseName.empty() || parts.baseName.size() >= ContainerDirEntry::kBaseNameField ||
      parts.extension.size() >= ContainerDirEntry::kExtensionField) {
    return Failure{"member \"" + name + "\": a name has 1 to 8 characters and an extension of at most 6"};
  }
  if (std::ranges::any_of(earlier, [&](const Member& other) { return CompareFolded(other.name, name) == 0; })) {
    return Failure{"member \"" + name + "\": the name is used twice"};
  }
  return {};
}

}  // namespace

Result<Bytes> EncodeContainer(std::span<const Member> members) {
  if (members.empty() || members.size() > ContainerDirectory::kMaxMembers) {
    return Failure{
        Format("a container holds 1 to %zu members, not %zu", ContainerDirectory::kMaxMembers, members.size())};
  }
  Bytes container;
  ByteWriter out(container, ByteOrder::Little);
  out.U32(members.size());
  out.U32(ContainerDirectory::kMaxTableSize);

  std::size_t offset = ContainerDirectory::kMaxStoredSize;
  for (std::size_t i = 0; i < members.size(); ++i) {
    const Member& member = members[i];
    if (const Result<void> checked = CheckName(member.name, members.first(i)); !checked) return checked.Error();
    const MemberName parts(member.name);
    out.Text(parts.baseName, ContainerDirEntry::kBaseNameField);
    out.Text(parts.extension, ContainerDirEntry::kExtensionField);
    out.U32(offset);
    out.U32(member.content.size());
    offset += member.content.size();
  }
  if (!std::in_range<std::int32_t>(offset)) return Failure{"a container holds at most 2 GB"};

  out.Fill(ContainerDirectory::kMaxStoredSize - out.Size());
  for (const Member& member : members) out.Append(member.content);
  return container;
}

}  // namespace plotvista::mkmap
