#pragma once

#include <functional>

namespace plotvista::test {

/// Runs `body` on a thread that the permissions of files and folders stop. They do not stop root, as whom CI tests.
void ObeyPermissionsIn(const std::function<void()>& body);

}  // namespace plotvista::test
