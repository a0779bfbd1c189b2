#!/usr/bin/env python3
"""Turns the language files of data/texts into the TextId enumeration and the message table."""

import argparse
import re
import sys
from dataclasses import dataclass
from pathlib import Path

# In the order of the Language enumeration.
LANGUAGES = ["english", "french", "german", "dutch", "finnish", "spanish", "italian", "portuguese", "swedish"]
CODE_PAGE = "cp1252"
UNUSED = "-"

# The same grammar as in src/texts/format_text.cpp.
CONVERSION = re.compile(r"%%|%[-+0]*(?:\d+|\*)?(?:\.(?:\d+|\*))?l?[cdfsuxX]")
ENGLISH_LINE = re.compile(r"(?P<number>\d+)\s+(?P<name>-|[A-Z][A-Za-z0-9]*)(?:\s+(?P<text>.*))?")
TRANSLATED_LINE = re.compile(r"(?P<number>\d+)(?:\s+(?P<text>.*))?")
ESCAPES = {"n": "\n", "\\": "\\"}

COMPASS_LETTERS = ["SouthLetter", "WestLetter", "EastLetter", "NorthLetter"]
MONTHS = ["Month" + month for month in "Jan Feb Mar Apr May Jun Jul Aug Sep Oct Nov Dec".split()]
WAYPOINT_PREFIXES = ["PrefixPosition", "PrefixManOverboard", "PrefixLandmark", "PrefixWaypoint"]


@dataclass
class Message:
    line: int
    name: str
    text: str


class LanguageFile:
    """The messages of one file by number, and the faults found in it."""

    def __init__(self, path, line_pattern):
        self.path = path
        self.messages = {}
        self.faults = []
        for line, raw in enumerate(path.read_bytes().splitlines(), 1):
            self._read_line(line, raw, line_pattern)

    def fault(self, line, what):
        self.faults.append(f"{self.path}:{line}: {what}")

    def _read_line(self, line, raw, line_pattern):
        try:
            content = raw.decode("utf-8-sig").strip(" \t")
        except UnicodeDecodeError:
            self.fault(line, "the line is not UTF-8")
            return
        if not content or content.startswith("#"):
            return
        match = line_pattern.fullmatch(content)
        if not match:
            self.fault(line, "the line is not a message")
        elif int(match["number"]) in self.messages:
            self.fault(line, f"message {match['number']} is given twice")
        else:
            text = self._read_text(line, match["text"] or "")
            self.messages[int(match["number"])] = Message(line, match.groupdict().get("name"), text)

    def _read_text(self, line, text):
        if len(text) >= 2 and text[0] == text[-1] == '"':
            text = text[1:-1]
        for character in dict.fromkeys(text):
            if character < " " or not character.encode(CODE_PAGE, "ignore"):
                self.fault(line, f"U+{ord(character):04X} is not a character of Windows-1252")

        def unescape(match):
            if match[1] not in ESCAPES:
                self.fault(line, f"unknown escape {match[0]}")
            return ESCAPES.get(match[1], "")

        return re.sub(r"\\(.?)", unescape, text)

    def line_before(self, number):
        return max((message.line for other, message in self.messages.items() if other < number), default=1)


def conversions(text):
    return [conversion for conversion in CONVERSION.findall(text) if conversion != "%%"]


def check_english(english):
    names = set()
    for expected, (number, message) in enumerate(english.messages.items()):
        if number != expected:
            english.fault(message.line, f"expected message {expected}")
            return
        if message.name in names and message.name != UNUSED:
            english.fault(message.line, f"the name {message.name} is given twice")
        names.add(message.name)


def check_against_english(language, english):
    for number, source in english.messages.items():
        message = language.messages.get(number)
        if source.text and not (message and message.text):
            line = message.line if message else language.line_before(number)
            language.fault(line, f"message {number} ({source.name}) is missing")
        elif message and conversions(message.text) != conversions(source.text):
            wanted = " ".join(conversions(source.text)) or "none"
            language.fault(message.line, f"the conversions of message {number} must be: {wanted}")
    for number in language.messages.keys() - english.messages.keys():
        language.fault(language.messages[number].line, f"there is no message {number}")


def check_entry_texts(language, english):
    """Texts that the program reads back from entry fields, or puts into waypoint names."""
    named = {english.messages[n].name: m for n, m in language.messages.items() if n in english.messages}
    for names, length in ((COMPASS_LETTERS, 1), (MONTHS, 3)):
        seen = set()
        for message in filter(None, map(named.get, names)):
            key = message.text[:length].upper()
            if key in seen:
                language.fault(message.line, f'"{key}" cannot be told from an earlier one of its kind')
            seen.add(key)
    for message in filter(None, map(named.get, WAYPOINT_PREFIXES)):
        if not re.fullmatch("[A-Z]{1,3}", message.text):
            language.fault(message.line, "a waypoint prefix is one to three ASCII capitals")


def read_languages(folder):
    """The file of each language, with English in the place of an absent one."""
    english = LanguageFile(folder / "english.txt", ENGLISH_LINE)
    check_english(english)
    files = {"english": english}
    for name in LANGUAGES[1:]:
        if (folder / f"{name}.txt").exists():
            files[name] = LanguageFile(folder / f"{name}.txt", TRANSLATED_LINE)
            check_against_english(files[name], english)
    for file in files.values():
        check_entry_texts(file, english)
    faults = [fault for file in files.values() for fault in file.faults]
    if faults:
        sys.exit("\n".join(faults))
    return [files.get(name, english) for name in LANGUAGES]


def literal(text):
    def escape(byte):
        return chr(byte) if 32 <= byte < 127 and chr(byte) not in '"\\?' else f"\\{byte:03o}"

    return '"' + "".join(map(escape, text.encode(CODE_PAGE))) + '"'


def header(english):
    names = "".join(f"  {m.name} = {number},\n" for number, m in english.messages.items() if m.name != UNUSED)
    return f"""// Generated from data/texts/english.txt.
#pragma once

#include <cstddef>
#include <cstdint>

namespace plotvista {{

enum class TextId : std::uint16_t {{
{names}}};

inline constexpr std::size_t kTextCount = {len(english.messages)};

}}  // namespace plotvista
"""


def table(languages):
    def row(number):
        texts = (file.messages[number].text if number in file.messages else "" for file in languages)
        return "    {" + ", ".join(map(literal, texts)) + "},\n"

    return f"""// Generated from data/texts.
#include "texts/message_table.h"

namespace plotvista {{

const char* const kMessageTextTable[kTextCount][{len(languages)}] = {{
{"".join(map(row, languages[0].messages))}}};

}}  // namespace plotvista
"""


def write_if_changed(path, content):
    """A change to a translation then recompiles only the table."""
    if not path.exists() or path.read_text() != content:
        path.write_text(content)


def main():
    parser = argparse.ArgumentParser(description=__doc__)
    parser.add_argument("source", type=Path, help="the folder of the language files")
    parser.add_argument("output", type=Path, help="the folder for text_id.h and message_table.cpp")
    arguments = parser.parse_args()
    try:
        languages = read_languages(arguments.source)
        arguments.output.mkdir(parents=True, exist_ok=True)
        write_if_changed(arguments.output / "text_id.h", header(languages[0]))
        write_if_changed(arguments.output / "message_table.cpp", table(languages))
    except OSError as error:
        sys.exit(f"{error.filename}: {error.strerror}")


if __name__ == "__main__":
    main()
