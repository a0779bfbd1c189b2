#!/usr/bin/env python3
"""Reads a MEMORY.DAT without any of the program's code: checks its layout and every check word, and prints a digest."""

import struct
import sys
from functools import reduce
from operator import xor

# (id, offset, size) in the order of the directory.
DIRECTORY = [(29, 135058, 4), (1, 228, 1792), (2, 2020, 32), (3, 2052, 48392), (4, 50444, 9840), (5, 60284, 1272),
             (6, 61556, 128), (15, 61684, 128), (7, 61812, 152), (8, 61964, 648), (9, 62612, 474), (10, 63086, 1040),
             (11, 64126, 26), (12, 64152, 64024), (14, 128176, 6434), (16, 134610, 184), (18, 134794, 264), (255, 0, 0)]

data = open(sys.argv[1], "rb").read()
assert len(data) == 135062
assert struct.unpack_from("<3I", data) == (0x7FF37FF3, 0x7FF37FF3, 228)
assert list(struct.iter_unpack("<3I", data[12:228])) == DIRECTORY
region = {number: data[offset:offset + size] for number, offset, size in DIRECTORY}


def checked(record, words):
    *covered, check = struct.unpack_from(f"<{words + 1}H", record)
    assert check == (reduce(xor, covered) + 1) & 0xFFFF
    assert not any(record[2 * words + 2:])
    return record


def show(label, layout, record, offset=0):
    def text(value):
        return value.rstrip(b"\0").decode() + "|" if isinstance(value, bytes) else f"{value:.7g}"

    print(label, *map(text, struct.unpack_from("<" + layout, record, offset)))


settings = checked(region[5], 634)
show("receiver mode", "h", settings, 0x4A2)
show("antenna", "22sh2xd", settings, 0x466)
show("fix", "3d3d4f3h2B16xIx2B2xB6x2d", checked(region[6], 60))
track = checked(region[12], 32008)
show("track", "h6xh", track, 64000)
show("track point", "d3f2ih", track, 32 * 4)
waypoints = checked(region[3], 24192)
print("waypoints", sum(waypoints[48 * slot + 40] != 0 for slot in range(1008)))
show("waypoint", "8sB7x2dIfB", waypoints, 48 * 999)
names = checked(region[14], 3216)
show("long name slots", "2h", names, 2 * 199)
show("long name", "30s", names, 402 + 30 * 199)
routes = [checked(region[4][492 * n:492 * (n + 1)], 245) for n in range(20)]
print("routes", sum(route[489] for route in routes))
show("route", "HhHh116xf", routes[19])
show("route state", "2h2B", routes[19], 484)
show("datum", "8s9di", checked(region[16], 89), 88)
show("grid", "32s2H4x11d", checked(region[18], 128), 128)
show("saves", "I", region[29])
