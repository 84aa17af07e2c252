# What ./run and ./test share. Sourced with the repository's root as working folder.

# install_packages run|test: installs what is missing of lab/packages.
install_packages() {
  local command package missing=()
  while read -r command package; do
    [[ $command == run || $command == "$1" ]] || continue
    dpkg-query -W -f '${db:Status-Status}\n' "$package" 2>/dev/null | grep -qx installed ||
      missing+=("$package")
  done <lab/packages
  [[ ${#missing[@]} -gt 0 ]] || return 0

  echo "Installing ${missing[*]}"
  local as_root=()
  [[ $(id -u) == 0 ]] || as_root=(sudo)
  quietly "${as_root[@]}" apt-get update
  quietly "${as_root[@]}" env DEBIAN_FRONTEND=noninteractive \
    apt-get install --yes --no-install-recommends "${missing[@]}"
}

# build PRESET [TARGET...]: into build/PRESET.
build() {
  local preset=$1
  shift
  echo "Building ${preset}"
  quietly cmake --preset "$preset"
  quietly cmake --build "build/$preset" ${1:+--target "$@"}
}

# Shows a command's output only if it fails.
quietly() {
  local output
  output=$("$@" 2>&1) || {
    echo "$output"
    echo "Failed: $*"
    return 1
  } >&2
}
