# Functions for ./run, ./test and other scripts. They source this file in the repository's root folder.

trap 'exit 130' INT  # otherwise a Ctrl-C during a $(command) may end only that command

trap '[[ $? == 0 ]] || explain_failure >&2' EXIT

# Prints causes of a failure that the failed program's own messages often don't mention.
explain_failure() {
  if [[ $(df --output=avail . | tail -n 1) -le 10000 ]]; then
    echo "The disk is full. Free some space and try again."
  fi
  local file user
  user=$(id -un)
  file=$(find build ! -user "$user" ! -writable -print -quit 2>/dev/null) || true
  # On a read-only mount, the owner isn't the reason, and nobody could change it.
  if [[ -n $file && $(findmnt --noheadings --output OPTIONS --target "$file") != ro* ]]; then
    echo "$file belongs to another user. To make all files in the folder build yours again:"
    printf 'sudo chown -R %s %q\n' "$user" "$PWD/build"
  fi
}

# Prints the comment at the top of the script, and exits.
usage() {
  cd "$OLDPWD"  # to which the script's name may be relative
  sed '1d; /^#/!Q; s/^# \?//' "$0"
  exit 2
}

# take_device FOLDER: creates a device folder, if it doesn't exist yet, and sets RYX_DEVICE to it. Exits if
# another program is running on that device. The lock lasts until the script and everything that it has started,
# except for the build, have ended.
take_device() {
  export RYX_DEVICE=$PWD/$1
  mkdir -p "$RYX_DEVICE"
  exec 8<>"$RYX_DEVICE/console"
  flock --nonblock 8 || { echo "Another program is already running on $1." >&2; exit 1; }
  : >"$RYX_DEVICE/console"
}

# install_packages COMMAND: installs the missing packages among those that lab/packages lists for COMMAND or for
# "run". If this machine can't run lab/network, installs nothing and exits.
install_packages() {
  lab/network --check
  local command package missing=()
  while read -r command package; do
    [[ $command == run || $command == "$1" ]] || continue
    dpkg-query -W -f '${db:Status-Status}\n' "$package" 2>/dev/null | grep -qx installed ||
      missing+=("$package")
  done <lab/packages
  [[ ${#missing[@]} -gt 0 ]] || return 0

  echo "Installing ${missing[*]}"
  quietly as_root apt-get update && quietly as_root env DEBIAN_FRONTEND=noninteractive \
    apt-get install --yes --no-install-recommends "${missing[@]}" || {
    echo "Install the packages as root: apt-get install --no-install-recommends ${missing[*]}" >&2
    exit 1
  }
}

# Unpacks the packages of the "unpack" lines in lab/packages into build/servers, if they are missing.
unpack_servers() {
  local command package
  while read -r command package; do
    [[ $command == unpack && ! -e build/servers/$package.unpacked ]] || continue
    echo "Unpacking $package"
    mkdir -p build/servers
    (
      cd build/servers
      # This fails if the package lists are out of date.
      apt-get download "$package" &>/dev/null ||
        { quietly as_root apt-get update && quietly apt-get download "$package"; }
      dpkg-deb --extract "$package"_*.deb .
      rm "$package"_*.deb
      touch "$package.unpacked"
    ) </dev/null
  done <lab/packages
}

as_root() {
  if [[ $(id -u) == 0 ]]; then "$@"; else sudo "$@"; fi
}

# build PRESET [TARGET...]: builds in build/PRESET. If another command is building there, waits until it has
# finished, because Ninja doesn't. The lock, 9, belongs to this subshell, which lasts as long as the build, even if
# the script is killed. CMake and Ninja inherit neither this lock nor the device's, 8, because they may start a
# program that outlives the build, such as the server of a compiler cache.
build() (
  preset=$1
  shift
  echo "Building ${preset}"
  mkdir -p "build/$preset"
  exec 8<&- 9<"build/$preset"
  flock --nonblock 9 || { echo "Waiting for another command that is building ${preset}"; flock 9; }
  # If the repository was copied or renamed, its build files contain the old path, so CMake starts afresh. The
  # path is compared without links, because reaching the same folder through a link changes nothing.
  cd -P .
  folder=$(sed 's/[$: ]/$&/g' <<<"$PWD/build/$preset/")  # as Ninja's files spell it
  grep -qsxF "cmake_ninja_workdir = $folder" "build/$preset/build.ninja" ||
    quietly cmake --fresh --preset "$preset" 9<&-
  [[ -t 1 ]] || set -- --quiet "$@"  # warnings and errors still appear
  ninja -C "build/$preset" "$@" 9<&-
)

# Shows a command's output only if it fails.
quietly() {
  local output
  output=$("$@" 2>&1) || {
    echo "$output"
    echo "Failed: $*"
    return 1
  } >&2
}
