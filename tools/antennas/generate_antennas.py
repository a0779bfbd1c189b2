#!/usr/bin/env python3
"""Turns data/antennas.csv into the engine's antenna calibration table."""

import argparse
import csv
import math
import re
import sys
from pathlib import Path

NAME = re.compile(r"[ -~]{1,31}")
AXES = ["north", "east", "up"]
ZENITH_ANGLES = [f"z{degrees}" for degrees in range(0, 91, 5)]

SOURCE = """// Generated from data/antennas.csv.
#include "engine/streams/intake/antenna_calibration.h"

namespace plotvista::engine {{

std::span<const AntennaRow> AntennaCalibrationTable() {{
  static constexpr AntennaRow kRows[] = {{
{rows}
  }};
  return kRows;
}}

}}  // namespace plotvista::engine
"""


def braces(items):
    return "{" + ", ".join(items) + "}"


def numbers(row, band, columns):
    values = [float(row[f"{band}_{column}"]) for column in columns]
    if not all(map(math.isfinite, values)):
        raise ValueError("a value is not a number")
    return braces(map(repr, values))


def initialiser(row):
    if not NAME.fullmatch(row["name"]):
        raise ValueError("a name has 1 to 31 printable ASCII characters")
    bands = [braces([numbers(row, band, AXES), numbers(row, band, ZENITH_ANGLES)]) for band in ("l1", "l2")]
    name = row["name"].replace("\\", "\\\\").replace('"', '\\"')
    return f'      {{"{name}", {braces(bands)}}},'


def main():
    parser = argparse.ArgumentParser(description=__doc__)
    parser.add_argument("table", type=Path)
    parser.add_argument("output", type=Path)
    arguments = parser.parse_args()

    with arguments.table.open(encoding="utf-8-sig", newline="") as file:
        reader = csv.DictReader(file, restval="")
        try:
            rows = [initialiser(row) for row in reader]
        except (KeyError, ValueError) as error:
            sys.exit(f"{arguments.table}:{reader.line_num}: {error}")
    arguments.output.parent.mkdir(parents=True, exist_ok=True)
    arguments.output.write_text(SOURCE.format(rows="\n".join(rows)))


if __name__ == "__main__":
    main()
