#!/usr/bin/env python3
"""Turns data/artwork/pictures.txt into the table that src/mapview/art/design.h declares."""

import argparse
import re
import sys
from dataclasses import dataclass, field
from pathlib import Path

PICTURE = re.compile(r"(?:(?P<number>\d+)\s+)?(?P<name>[\w-]+):(?P<commands>.*)")
# For each command: how many points it takes (None: one or more), and whether a number follows them.
COMMANDS = {"line": (None, False), "fill": (None, False), "box": (2, False), "plate": (2, False), "disc": (1, True),
            "ring": (1, True), "glyph": (0, True), "sign": (0, True), "outline": (0, False)}


@dataclass
class Stroke:
    tool: str
    colour: tuple
    points: list
    value: int


@dataclass
class Picture:
    number: int
    size: tuple
    strokes: list = field(default_factory=list)


class Artwork:
    def __init__(self):
        self.colours = {}
        self.pictures = {}
        self.size = None
        self.current = None

    def read_line(self, line):
        words = line.split()
        if not words or words[0].startswith("#"):
            return
        if line[0].isspace() and self.current:
            self.read_commands(line)
        elif words[0] == "colour":
            _, name, digits = words
            red, green, blue = bytes.fromhex(digits)
            self.colours[name] = (red, green, blue)
        elif words[0] == "size":
            _, width, height = words
            self.size = (int(width), int(height))
        elif (match := PICTURE.fullmatch(line)) and self.size:
            self.start_picture(match["name"], int(match["number"] or -1))
            self.read_commands(match["commands"])
        else:
            raise ValueError("expected a colour, a size or, after a size, a picture")

    def start_picture(self, name, number):
        if name in self.pictures or (number >= 0 and any(p.number == number for p in self.pictures.values())):
            raise ValueError("the name or the number is taken")
        self.current = self.pictures[name] = Picture(number, self.size)

    def read_commands(self, text):
        for command in filter(str.strip, text.split(";")):
            tool, name, *arguments = command.split()
            if tool == "use":
                self.current.strokes += self.pictures[name].strokes
                continue
            for shape in " ".join(arguments).split("/"):
                self.current.strokes.append(self.read_stroke(tool, self.colours[name], shape.split()))

    def read_stroke(self, tool, colour, words):
        count, has_value = COMMANDS[tool]
        value = int(words.pop()) if has_value and words else None
        points = [(int(x), int(y)) for x, y in (word.split(",") for word in words)]
        if (not points if count is None else len(points) != count) or (has_value and value is None):
            raise ValueError(f"wrong arguments for {tool}")
        if not all(0 <= x < self.size[0] and 0 <= y < self.size[1] for x, y in points):
            raise ValueError("a point lies outside the picture")
        return Stroke(tool, colour, points, value or 0)


def read_artwork(path):
    artwork = Artwork()
    for number, line in enumerate(path.read_text().splitlines(), 1):
        try:
            artwork.read_line(line)
        except KeyError as error:
            sys.exit(f"{path}:{number}: {error} is unknown")
        except ValueError as error:
            sys.exit(f"{path}:{number}: {error}")
    return artwork


def generate(artwork):
    points, strokes, designs = [], [], []
    for name, picture in artwork.pictures.items():
        width, height = picture.size
        designs.append(f'{{"{name}", {picture.number}, {width}, {height}, '
                       f"{{kStrokes + {len(strokes)}, {len(picture.strokes)}}}}}")
        for stroke in picture.strokes:
            strokes.append(f"{{Tool::{stroke.tool.capitalize()}, Colour::Rgb{stroke.colour}, "
                           f"{{kPoints + {len(points)}, {len(stroke.points)}}}, {stroke.value}}}")
            points += [f"{{{x}, {y}}}" for x, y in stroke.points]

    def table(declaration, rows):
        return f"constexpr {declaration}[] = {{\n" + "".join(f"    {row},\n" for row in rows) + "};\n"

    return ('// Generated from data/artwork/pictures.txt.\n#include "mapview/art/design.h"\n\n'
            "namespace plotvista::artwork {\n" + table("Point kPoints", points) + table("Stroke kStrokes", strokes) +
            table("Design kDesigns", designs) + "std::span<const Design> Designs() { return kDesigns; }\n}\n")


def main():
    parser = argparse.ArgumentParser(description=__doc__)
    parser.add_argument("pictures", type=Path)
    parser.add_argument("output", type=Path)
    arguments = parser.parse_args()
    code = generate(read_artwork(arguments.pictures))
    arguments.output.parent.mkdir(parents=True, exist_ok=True)
    arguments.output.write_text(code)


if __name__ == "__main__":
    main()
