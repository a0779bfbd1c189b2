#!/usr/bin/env python3
"""Samples the geoid and the magnetic declination every 10 degrees, for the tables in data/earth_models/."""

import argparse
import math
import struct
import sys
from pathlib import Path

DATA = Path(__file__).resolve().parents[2] / "data" / "earth_models"
LATITUDES = range(90, -91, -10)
LONGITUDES = range(0, 360, 10)
LAYOUT = "Rows from 90 N to 90 S, columns from 0 to 350 E, every 10 degrees. Written by tools/earth_models/generate.py."

WGS84_AXIS_KM = 6378.137
WGS84_E2 = 0.00669437999014
IGRF_RADIUS_KM = 6371.2
YEARS_BETWEEN_EPOCHS = 5


def read_geoid(path):
    """The height at a node of a grid in NOAA's GTX format, as a function of latitude and longitude."""
    data = path.read_bytes()
    header = struct.Struct(">4d2i")
    south, west, latitude_step, longitude_step, _, columns = header.unpack_from(data)

    def height(latitude, longitude):
        row = round((latitude - south) / latitude_step)
        column = round((longitude - west) % 360 / longitude_step)
        return struct.unpack_from(">f", data, header.size + 4 * (row * columns + column))[0]

    return height


def read_igrf(path):
    """The models of both epochs, each a list of (degree, order, g, h)."""
    rows = [line.split(",") for line in path.read_text().splitlines() if not line.startswith("#")]
    return [[(int(row[0]), int(row[1]), float(row[g]), float(row[g + 1])) for row in rows] for g in (2, 4)]


def legendre(degree, order, latitude):
    """The Schmidt semi-normalised associated Legendre function of sin(latitude)."""
    below, value = 0.0, math.prod(range(1, 2 * order, 2)) * math.cos(latitude) ** order
    for n in range(order + 1, degree + 1):
        below, value = value, ((2 * n - 1) * math.sin(latitude) * value - (n + order - 1) * below) / (n - order)
    return value * math.sqrt((2 if order else 1) * math.factorial(degree - order) / math.factorial(degree + order))


def potential(model, latitude, longitude):
    """The field's scalar potential at a point of the WGS84 ellipsoid, given in radians."""
    normal = WGS84_AXIS_KM / math.sqrt(1 - WGS84_E2 * math.sin(latitude) ** 2)
    from_axis, along_axis = normal * math.cos(latitude), normal * (1 - WGS84_E2) * math.sin(latitude)
    geocentric, ratio = math.atan2(along_axis, from_axis), IGRF_RADIUS_KM / math.hypot(from_axis, along_axis)
    return sum(
        ratio ** (n + 1) * (g * math.cos(m * longitude) + h * math.sin(m * longitude)) * legendre(n, m, geocentric)
        for n, m, g, h in model
    )


def declination(model, latitude, longitude):
    """Radians, east positive: the direction in which the potential falls along the ellipsoid."""
    step = 1e-6
    # North has no meaning at a pole itself: each column holds the value just short of it, on its own meridian.
    latitude, longitude = math.radians(max(-89.999, min(89.999, latitude))), math.radians(longitude)
    north = potential(model, latitude - step, longitude) - potential(model, latitude + step, longitude)
    east = potential(model, latitude, longitude - step) - potential(model, latitude, longitude + step)
    meridian_to_normal_radius = (1 - WGS84_E2) / (1 - WGS84_E2 * math.sin(latitude) ** 2)
    return math.atan2(east / math.cos(latitude), north / meridian_to_normal_radius)


def write_table(path, description, value):
    rows = (",".join(f"{round(value(lat, lon)):6}" for lon in LONGITUDES) for lat in LATITUDES)
    path.write_text("\n".join([f"# {description}", f"# {LAYOUT}", *rows]) + "\n")


def main():
    parser = argparse.ArgumentParser(description=__doc__)
    parser.add_argument("--geoid", type=Path, default="/usr/share/proj/egm96_15.gtx", help="EGM96, from proj-data")
    parser.add_argument("--output", type=Path, default=DATA, help="the folder for the three tables")
    arguments = parser.parse_args()

    geoid = read_geoid(arguments.geoid)
    first, second = read_igrf(DATA / "igrf_coefficients.csv")

    def yearly_change(*node):
        return math.remainder(declination(second, *node) - declination(first, *node), math.tau) / YEARS_BETWEEN_EPOCHS

    write_table(
        arguments.output / "geoid.csv",
        "The geoid's height above WGS84 in metres. Source: EGM96 (NGA and NASA), public domain.",
        geoid,
    )
    write_table(
        arguments.output / "declination.csv",
        "Magnetic declination at 2000.0 in 0.001 radian, east positive. Source: IGRF (IAGA), public domain.",
        lambda *node: 1e3 * declination(first, *node),
    )
    write_table(
        arguments.output / "declination_change.csv",
        "The change of declination from 2000 to 2005 in 0.00001 radian a year. Source: IGRF (IAGA), public domain.",
        lambda *node: 1e5 * yearly_change(*node),
    )


if __name__ == "__main__":
    try:
        main()
    except OSError as error:
        sys.exit(f"{error.filename}: {error.strerror}")
