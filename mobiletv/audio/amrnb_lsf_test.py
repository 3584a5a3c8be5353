#!/usr/bin/python3
"""Finds out what AMR speech predicts its line spectral frequencies from, and compares it with the decoder's numbers.

    amrnb_lsf_test.py LIBRARY.a DECODER.cc

For all modes but 12.2 kbit/s the installed codec library has these two tables under no name, but its sound depends on
them. It gets the same frame of 7.95 kbit/s again and again, with a pitch gain of 0 and the same pulses in each
subframe. Then the filter stays as it is, with the frequencies

    mean + (1 + prediction) * residual        the residual is known: it is what the frame chooses from the codebooks

and the sound repeats after 40 samples. Its 20 harmonics show the filter, hence the frequencies, and those of many
residuals show means and predictions.
"""

import re
import subprocess
import sys
from pathlib import Path

import numpy as np

sys.path.append(str(Path(__file__).parents[1] / "codec_tables"))
import take_tables  # noqa: E402

MODE, FRAME_SIZE, SUBFRAME = 5, 21, 40
TIMES = 30  # until a frame's sound no longer depends on the one before
WHOLE_TURN = 32768  # frequencies are fractions of the sample rate in Q15, as in the codebooks
PULSES, SIGNS = 7616, 14  # four pulses whose spectrum has no gap
QUIET = 5  # a gain of pulses so low that the decoder leaves them as they are

TYPES = {"lsf_3_1_MODE_7k95": "<3i2", "lsf_3_2": "<3i2", "lsf_3_3": "<4i2", "lsp_avg_init": "<i2",
         "order_MODE_7k95": "u1", "gray_decode": "u1", "highpass_poles": "<f4", "highpass_zeros": "<f4"}


def library_tables(path):
    for name, elf in take_tables.objects(Path(path).read_bytes()):
        if name == "amrnbdec.o":
            return {name: np.frombuffer(data, TYPES[name]) for name, data in take_tables.ObjectFile(elf).tables(TYPES)}
    sys.exit("the library has no AMR decoder")


def make_frame(order, codebook_rows):
    """A frame of the file format. `order` has rows of: count, twice the number of a parameter, places of its bits."""
    subframe = [0, 0, QUIET, PULSES, SIGNS] + 8 * [0]
    parameters = [*codebook_rows, 0, 0] + 4 * subframe
    frame, row = bytearray([MODE << 3 | 4] + (FRAME_SIZE - 1) * [0]), 0
    while order[row]:
        count, value = order[row], parameters[order[row + 1] // 2]
        for i, place in enumerate(order[row + 2:row + 2 + count]):
            frame[1 + place // 8] |= (value >> (count - 1 - i) & 1) << place % 8
        row += 2 + count
    return bytes(frame)


def decode(frames):
    command = "ffmpeg -v error -f amr -c:a amrnb -i - -f f32le -".split()
    sound = subprocess.run(command, input=b"#!AMR\n" + b"".join(frames), stdout=subprocess.PIPE, check=True).stdout
    return np.frombuffer(sound, "<f4").astype(float)


class Decoder:
    """The harmonics of the sound that a filter makes of the pulses, but for its loudness."""

    def __init__(self, tables):
        self.delay = np.exp(-2j * np.pi * np.arange(1, SUBFRAME // 2 + 1) / SUBFRAME)
        track, pulses = tables["gray_decode"], np.zeros(SUBFRAME)
        for i in range(4):
            place = track[PULSES >> 3 * i & 7] + i if i < 3 else track[PULSES >> 10 & 7] + 3 + (PULSES >> 9 & 1)
            pulses[place] = 1 if SIGNS >> i & 1 else -1
        high_pass = [self.response([1, *tables[name]]) for name in ("highpass_zeros", "highpass_poles")]
        self.constant = np.fft.rfft(pulses)[1:] * high_pass[0] / high_pass[1]

    def response(self, coefficients):
        return np.polyval(coefficients[::-1], self.delay)

    def harmonics(self, frequencies):
        halves = [np.array([1.0, 1.0]), np.array([1.0, -1.0])]
        for i, cosine in enumerate(np.cos(2 * np.pi * frequencies / WHOLE_TURN)):
            halves[i % 2] = np.convolve(halves[i % 2], [1, -2 * cosine, 1])
        lpc = (halves[0] + halves[1])[:11] / 2
        # The postfilter, and what takes its tilt away
        zeros, poles = lpc * 0.55 ** np.arange(11), lpc * 0.7 ** np.arange(11)
        impulse = np.zeros(10 + 22)
        for n in range(22):
            impulse[10 + n] = (zeros[n] if n < 11 else 0) - poles[:0:-1] @ impulse[n:10 + n]
        tilt = max(0, 0.8 * (impulse[1:] @ impulse[:-1]) / (impulse @ impulse))
        return (self.constant * self.response(zeros) / self.response(poles) / self.response(lpc)
                * self.response([1, -tilt]))


def fit_frequencies(decoder, harmonics, frequencies):
    """Improves a guess step by step (Gauss and Newton). None when that leads nowhere."""
    def error(guess):
        ratio = np.log(harmonics / decoder.harmonics(guess))
        return (ratio - ratio.mean()).view(float)

    for _ in range(20):
        now = error(frequencies)
        slopes = np.array([error(frequencies + one) - now for one in np.eye(10)]).T
        step = np.linalg.lstsq(slopes, -now, rcond=None)[0]
        frequencies = frequencies + np.clip(step, -100, 100)
        if np.abs(step).max() < 1e-3:
            return frequencies if np.abs(error(frequencies)).max() < 1e-3 else None
    return None


def measure(tables):
    """The means and, in Q15, the predictions, not yet rounded."""
    codebooks = [tables[name] for name in ("lsf_3_1_MODE_7k95", "lsf_3_2", "lsf_3_3")]
    rows = np.random.default_rng(1).integers(0, 512, (10000, 3))
    residuals = np.hstack([codebook[rows[:, i]] for i, codebook in enumerate(codebooks)]).astype(float)
    # The means of 12.2 kbit/s are near enough for a first guess. Frequencies far from each other are measured best.
    guesses = tables["lsp_avg_init"] + 1.35 * residuals
    chosen = np.diff(guesses, prepend=0, append=WHOLE_TURN / 2).min(axis=1) > 600
    rows, residuals, guesses = rows[chosen], residuals[chosen], guesses[chosen]

    sound = decode(TIMES * make_frame(tables["order_MODE_7k95"], row) for row in rows.tolist())
    periods = sound.reshape(len(rows), -1, SUBFRAME)[:, -1]
    decoder = Decoder(tables)
    fits = [fit_frequencies(decoder, np.fft.rfft(period)[1:], guess) for period, guess in zip(periods, guesses)]
    good = [i for i, fit in enumerate(fits) if fit is not None]
    if len(good) < 0.9 * len(fits):
        sys.exit(f"only {len(good)} of {len(fits)} filters could be measured")
    frequencies = np.array([fits[i] for i in good])
    lines = [np.polyfit(residuals[good, i], frequencies[:, i], 1) for i in range(10)]
    return np.array([mean for _, mean in lines]), np.array([(slope - 1) * 32768 for slope, _ in lines])


def main(library, source):
    code = Path(source).read_text(encoding="utf-8")
    for name, measured in zip(("kLsfMean3", "kLsfPrediction3"), measure(library_tables(library))):
        print(name, "measured:", *np.round(measured, 2))
        numbers = re.search(name + r"\[10\] = {([\d, ]+)}", code)[1]
        if np.abs(np.array(numbers.split(","), float) - measured).max() > 0.4:
            sys.exit(f"but the decoder has {numbers}")


if __name__ == "__main__":
    main(*sys.argv[1:])
