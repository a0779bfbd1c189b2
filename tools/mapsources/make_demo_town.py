#!/usr/bin/env python3
"""Turns the plan of the demo town into GeoJSON and an ESRI ASCII height grid for plotvista-mkmap."""

import argparse
import math
import sys
from pathlib import Path

from geojson_file import feature, write_features

METRES_PER_DEGREE = 111_195  # On a sphere of 6371 km.
CURVE_STEPS = 8
GRID_STEP_DEGREES = 1 / 3600
GRID_REACH_METRES = 2400


def parse_tags(text):
    return dict(tag.split("=") for tag in text.split())


def parse_places(text):
    return [tuple(map(float, place.split(","))) for place in text.split()]


def rounded(places):
    """The Catmull-Rom spline through the places."""
    padded = [places[0], *places, places[-1]]
    curve = []
    for span in zip(padded, padded[1:], padded[2:], padded[3:]):
        for t in (step / CURVE_STEPS for step in range(CURVE_STEPS)):
            curve.append(
                tuple(
                    b + t * (c - a + t * (2 * a - 5 * b + 4 * c - d + t * (3 * (b - c) + d - a))) / 2
                    for a, b, c, d in zip(*span)
                )
            )
    return curve + [places[-1]]


class Town:
    def __init__(self):
        self.latitude = self.longitude = self.plain = 0
        self.hills = []
        self.features = []

    def read_line(self, line):
        kind, tags, *rest = (field.strip() for field in line.split("|"))
        tags = parse_tags(tags)
        if kind == "origin":
            self.latitude, self.longitude = float(tags["latitude"]), float(tags["longitude"])
        elif kind == "plain":
            self.plain = float(tags["height"])
        elif kind == "hill":
            self.hills.append((*parse_places(rest[0])[0], float(tags["height"]), float(tags["radius"])))
        else:
            name, places = rest
            self._add_feature(kind, {**tags, "name": name} if name else tags, parse_places(places))

    def _add_feature(self, kind, tags, places):
        points = [self.to_degrees(*place) for place in (rounded(places) if kind == "curve" else places)]
        geometry = {
            "point": ("Point", points[0]),
            "line": ("LineString", points),
            "curve": ("LineString", points),
            "area": ("Polygon", [points + points[:1]]),
        }[kind]
        self.features.append(feature(*geometry, **tags))

    def metres_per_degree_east(self):
        return METRES_PER_DEGREE * math.cos(math.radians(self.latitude))

    def to_degrees(self, east, north):
        return [
            round(self.longitude + east / self.metres_per_degree_east(), 6),
            round(self.latitude + north / METRES_PER_DEGREE, 6),
        ]

    def height(self, east, north):
        return self.plain + sum(
            height * math.exp(-((east - x) ** 2 + (north - y) ** 2) / (2 * radius**2))
            for x, y, height, radius in self.hills
        )

    def height_grid(self):
        east_step = GRID_STEP_DEGREES * self.metres_per_degree_east()
        north_step = GRID_STEP_DEGREES * METRES_PER_DEGREE
        columns, rows = (math.ceil(GRID_REACH_METRES / step) for step in (east_step, north_step))
        lines = [
            f"ncols {2 * columns + 1}",
            f"nrows {2 * rows + 1}",
            f"xllcenter {self.longitude - columns * GRID_STEP_DEGREES:.10f}",
            f"yllcenter {self.latitude - rows * GRID_STEP_DEGREES:.10f}",
            f"cellsize {GRID_STEP_DEGREES:.14f}",
        ]
        for row in range(rows, -rows - 1, -1):
            heights = (self.height(column * east_step, row * north_step) for column in range(-columns, columns + 1))
            lines.append(" ".join(f"{height:.1f}" for height in heights))
        return "\n".join(lines) + "\n"


def read_town(path):
    town = Town()
    for number, line in enumerate(path.read_text(encoding="utf-8").splitlines(), 1):
        if line.strip() and not line.startswith("#"):
            try:
                town.read_line(line)
            except (ValueError, LookupError):
                sys.exit(f"{path}:{number}: cannot read this line")
    return town


def main():
    parser = argparse.ArgumentParser(description=__doc__)
    parser.add_argument("plan", type=Path, help="data/maps/demo_town.txt")
    parser.add_argument("geojson", type=Path)
    parser.add_argument("heights", type=Path)
    arguments = parser.parse_args()
    try:
        town = read_town(arguments.plan)
        write_features(arguments.geojson, town.features)
        arguments.heights.write_text(town.height_grid())
    except OSError as error:
        sys.exit(f"{error.filename}: {error.strerror}")


if __name__ == "__main__":
    main()
