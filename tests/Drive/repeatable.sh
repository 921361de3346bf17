#!/usr/bin/env bash
# Checks that a scripted run depends only on its script and seed. The argument is the VaelDrive program.
set -euo pipefail
script=$(dirname "$0")/museum-monkey.drive
drive=$1
work=$(mktemp -d)
trap 'rm -rf "$work"' EXIT

# run NAME SEED [LAUNCHER...]: writes the output and the remembered states to a file
run() {
  "${@:3}" "$drive" --user "$work/user" --seed "$2" "$script" > "$work/$1"
  find "$work/user" -name early -o -name late | sort | xargs -d '\n' cat >> "$work/$1"
  rm -r "$work/user"
}

firstCore=$(taskset -cp $$ | sed -E 's/.*: ([0-9]+).*/\1/')
run all-cores 7
run one-core 7 taskset -c "$firstCore"
run other-seed 8
diff "$work/all-cores" "$work/one-core"
if cmp -s "$work/all-cores" "$work/other-seed"; then
  echo "Another seed gave the same run." >&2
  exit 1
fi
