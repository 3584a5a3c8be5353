#!/usr/bin/env python3
"""Decodes photographs into a folder, as NAME.ppm: photos.py FOLDER PHOTO..."""

import pathlib
import sys

from PIL import Image

folder, *photos = map(pathlib.Path, sys.argv[1:])
folder.mkdir(parents=True, exist_ok=True)
for photo in photos:
    Image.open(photo).convert("RGB").save(folder / f"{photo.stem}.ppm")
