# Installs missing packages, then builds a preset. The scripts play, check and drive source this file.
#   prepare PRESET [TARGET ...]

packages=(
  g++ clang cmake ninja-build ccache mold pkg-config
  libsdl2-dev libepoxy-dev libgl1-mesa-dri libfreetype-dev fonts-dejavu-core
  fonts-lato fonts-vollkorn
  libtinyxml-dev zlib1g-dev libpng-dev
  libbullet-dev librecast-dev
  libopenal-dev libsndfile1-dev libogg-dev
  libavformat-dev libavcodec-dev libavutil-dev libswresample-dev libswscale-dev
  libmeshoptimizer-dev
  glslang-tools
  libgtest-dev libgmock-dev libbenchmark-dev
)

install_packages() {
  if ! command -v dpkg-query > /dev/null; then
    for tool in g++ cmake ninja pkg-config; do
      command -v $tool > /dev/null || missing+=" $tool"
    done
    for library in sdl2 epoxy freetype2 tinyxml zlib libpng bullet openal sndfile ogg libavformat libswresample libswscale gtest gmock benchmark; do
      pkg-config --exists $library 2> /dev/null || missing+=" $library"
    done
    [ -z "${missing:-}" ] && return
    echo "This is not a Debian system; please install:$missing" >&2
    exit 1
  fi

  local missing=()
  local installed
  installed=$(dpkg-query -W -f '${Package} ${db:Status-Status}\n' "${packages[@]}" 2> /dev/null || true)
  for package in "${packages[@]}"; do
    grep -qx "$package installed" <<< "$installed" || missing+=("$package")
  done
  [ ${#missing[@]} -eq 0 ] && return

  local as_root=()
  [ "$(id -u)" -eq 0 ] || as_root=(sudo)
  if [ ${#as_root[@]} -gt 0 ] && ! command -v sudo > /dev/null; then
    echo "Please install as root: apt-get install ${missing[*]}" >&2
    exit 1
  fi
  echo "Installing ${missing[*]}"
  "${as_root[@]}" apt-get update -qq
  "${as_root[@]}" env DEBIAN_FRONTEND=noninteractive apt-get install -y -qq --no-install-recommends "${missing[@]}" > /dev/null
}

prepare() {
  local preset=$1
  shift
  install_packages
  mkdir -p build
  (
    flock 9  # two builds at once would delete each other's files
    [ "$preset" = release ] || build release MadeData MadeFilms  # the slower builds copy its data
    build "$preset" "$@"
  ) 9> build/lock
}

build() {
  local preset=$1
  shift
  if [ ! -f "build/$preset/build.ninja" ]; then
    echo "Building for the first time ($preset). This takes a few minutes." >&2
    cmake --preset "$preset" > /dev/null
  fi
  local output
  if [ -t 1 ] || [ -n "${SHOW_PROGRESS:-}" ]; then
    cmake --build "build/$preset" --target "${@:-all}"
  elif ! output=$(cmake --build "build/$preset" --target "${@:-all}" 2>&1); then
    echo "$output" >&2
    exit 1
  fi
}
