# Shared by ./run and ./test, which source it from the project's root.

# Installs those of scripts/packages.txt that are missing.
install_packages() {
  if ! command -v dpkg-query >/dev/null; then
    echo "Not a Debian system: assuming that the equivalents of scripts/packages.txt are installed." >&2
    return
  fi
  local package missing=() as_root=()
  for package in $(sed 's/#.*//' scripts/packages.txt); do
    dpkg-query -W -f='${Status}\n' "$package" 2>/dev/null | grep -q 'ok installed' || missing+=("$package")
  done
  ((${#missing[@]})) || return 0
  echo "Installing ${missing[*]}"
  ((EUID == 0)) || as_root=(sudo)
  "${as_root[@]}" apt-get update -qq
  "${as_root[@]}" env DEBIAN_FRONTEND=noninteractive apt-get install -y -qq --no-install-recommends "${missing[@]}"
}

# Builds the given targets, or everything, in build/. Warnings are errors when CI is set.
build() {
  local werror=OFF
  [[ -z ${CI:-} ]] || werror=ON
  # CMake refuses the build folder of a checkout that was copied or moved.
  [[ $(sed -n 's/^CMAKE_HOME_DIRECTORY:INTERNAL=//p' build/CMakeCache.txt 2>/dev/null) -ef . ]] || rm -rf build
  cmake --preset default -DPLOTVISTA_WERROR=$werror --log-level=WARNING >/dev/null
  cmake --build --preset default ${1:+--target "$@"}
}
