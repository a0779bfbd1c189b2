#!/usr/bin/env python3
"""Draws data/artwork/plotvista.svg as PNG files, and as the pixels that src/platform/display/window_icon.h declares.

Each shape is given by the distance of a point from its edge, negative inside. So a picture of any size has smooth edges.
"""

import argparse
import struct
import xml.etree.ElementTree as ElementTree
import zlib
from math import hypot
from pathlib import Path

SVG = "{http://www.w3.org/2000/svg}"


def rectangle(x, y, width, height, rx):
    def distance(px, py):
        across = abs(px - x - width / 2) - width / 2 + rx
        down = abs(py - y - height / 2) - height / 2 + rx
        return hypot(max(across, 0), max(down, 0)) + min(max(across, down), 0) - rx
    return distance


def circle(cx, cy, r):
    return lambda px, py: hypot(px - cx, py - cy) - r


def polygon(points):
    corners = [tuple(map(float, point.split(","))) for point in points.split()]
    edges = list(zip(corners, corners[1:] + corners[:1]))

    def distance(px, py):
        nearest, inside = float("inf"), False
        for (ax, ay), (bx, by) in edges:
            along = ((px - ax) * (bx - ax) + (py - ay) * (by - ay)) / ((bx - ax) ** 2 + (by - ay) ** 2)
            along = min(max(along, 0), 1)
            nearest = min(nearest, hypot(px - ax - along * (bx - ax), py - ay - along * (by - ay)))
            if (ay > py) != (by > py) and px < ax + (py - ay) * (bx - ax) / (by - ay):
                inside = not inside
        return -nearest if inside else nearest
    return distance


def read_shapes(file):
    """The width of the drawing, and each shape's distance function with the colour and the line width of its paints."""
    root = ElementTree.parse(file).getroot()
    shapes = []
    for element in root:
        kind = element.tag.removeprefix(SVG)
        given = dict(element.attrib)
        fill, stroke = given.pop("fill"), given.pop("stroke", None)
        width = float(given.pop("stroke-width", 0))
        given.pop("stroke-linejoin", None)  # Corners are always round.
        if kind == "polygon":
            distance = polygon(**given)
        else:
            distance = {"rect": rectangle, "circle": circle}[kind](**{name: float(v) for name, v in given.items()})
        shapes.append((distance, bytes.fromhex(fill[1:]), None))
        if stroke:
            shapes.append((distance, bytes.fromhex(stroke[1:]), width))
    return float(root.get("viewBox").split()[2]), shapes


def draw(drawing, size):
    """The pixels in rows, each as red, green, blue and opacity."""
    width, shapes = drawing
    unit = width / size
    pixels = []
    for place in range(size * size):
        x, y = (place % size + 0.5) * unit, (place // size + 0.5) * unit
        colour, opacity = (0, 0, 0), 0
        for distance, paint, line in shapes:
            beyond = distance(x, y) if line is None else abs(distance(x, y)) - line / 2
            cover = min(max(0.5 - beyond / unit, 0), 1)
            colour = [old * (1 - cover) + new * cover for old, new in zip(colour, paint)]
            opacity = opacity * (1 - cover) + cover
        pixels.append(bytes([*(round(part / opacity) if opacity else 0 for part in colour), round(255 * opacity)]))
    return pixels


def png(pixels, size):
    def chunk(kind, data):
        return struct.pack(">I", len(data)) + kind + data + struct.pack(">I", zlib.crc32(kind + data))

    rows = b"".join(b"\0" + b"".join(pixels[start:start + size]) for start in range(0, size * size, size))
    header = struct.pack(">IIBBBBB", size, size, 8, 6, 0, 0, 0)
    return b"\x89PNG\r\n\x1a\n" + chunk(b"IHDR", header) + chunk(b"IDAT", zlib.compress(rows, 9)) + chunk(b"IEND", b"")


def cpp(pixels):
    lines = ['#include "platform/display/window_icon.h"', "", "namespace plotvista {", "",
             "const std::uint32_t kWindowIcon[kWindowIconSize * kWindowIconSize] = {"]
    for red, green, blue, opacity in pixels:
        lines.append(f"    0x{opacity:02x}{red:02x}{green:02x}{blue:02x},")
    return "\n".join([*lines, "};", "", "}  // namespace plotvista", ""])


if __name__ == "__main__":
    parser = argparse.ArgumentParser(description=__doc__, formatter_class=argparse.RawDescriptionHelpFormatter)
    parser.add_argument("svg", type=Path)
    parser.add_argument("folder", type=Path, help="where the PNG files go, as SIZE.png")
    parser.add_argument("cpp", type=Path, help="the C++ file, which gets the first size")
    parser.add_argument("sizes", type=int, nargs="+")
    options = parser.parse_args()

    icon = read_shapes(options.svg)
    for folder in options.folder, options.cpp.parent:
        folder.mkdir(parents=True, exist_ok=True)
    for edge in options.sizes:
        picture = draw(icon, edge)
        (options.folder / f"{edge}.png").write_bytes(png(picture, edge))
        if edge == options.sizes[0]:
            options.cpp.write_text(cpp(picture))
