#!/usr/bin/env python3
"""Trains the network of network.txt and writes what the tests compare it with.

  train.py network.txt images.txt [number of images]

Needs Debian's python3-torch and python3-sklearn, whose 1,797 images of digits it learns; the build doesn't. The images
that are written first are those that the training has not seen.
"""
import sys

import numpy
import torch
from sklearn.datasets import load_digits
from torch import nn

TRAINED = 1400


class Digits(nn.Module):
    def __init__(self):
        super().__init__()
        self.conv1 = nn.Conv2d(1, 8, 3)
        self.conv2 = nn.Conv2d(8, 16, 3)
        self.full = nn.Linear(64, 10)

    def steps(self, x):
        """The sums of each layer with weights, without its bias, then the result."""
        for layer in self.conv1, self.conv2:
            sums = nn.functional.conv2d(x, layer.weight)
            yield sums
            x = torch.tanh(sums + layer.bias[:, None, None])
        x = nn.functional.max_pool2d(x, 2)
        # The channels of a position side by side, as the kernel's images have them.
        sums = nn.functional.linear(x.permute(0, 2, 3, 1).flatten(1), self.full.weight)
        yield sums
        yield torch.tanh(sums + self.full.bias)

    def forward(self, x):
        return list(self.steps(x))[-1]


def train(images, labels):
    torch.manual_seed(1)
    torch.set_num_threads(2)
    net = Digits()
    targets = torch.full((len(labels), 10), -0.8)
    targets[range(len(labels)), labels] = 0.8
    optimizer = torch.optim.Adam(net.parameters(), 0.003, weight_decay=1e-4)
    for _ in range(120):
        for batch in torch.randperm(len(labels)).split(50):
            optimizer.zero_grad()
            nn.functional.mse_loss(net(images[batch]), targets[batch]).backward()
            optimizer.step()
    return net


def size(width, height):
    return f"vin_ImageSize 1.00 {{ w = {width} h = {height} }}"


def image(rows):
    rows = numpy.atleast_2d(rows)
    lines = "".join(", ".join(f"{value:.8g}" for value in row) + "\n" for row in rows)
    return f"vin_Image 1.00\nwidth = {rows.shape[1]}\nheight = {rows.shape[0]}\n{lines}"


def images(weights):
    return "vin_ImageArr 1.00 {\n" + "".join(map(image, weights)) + "}"


def exponent(sums):
    """The smallest one with which 8 bits hold all sums."""
    return int(numpy.ceil(numpy.log2(sums.abs().max().item() / 127)))


def convolution(weight, columns, rows, sums):
    outputs, inputs, kernel_rows, kernel_columns = weight.shape
    r_columns, r_rows = columns - kernel_columns + 1, rows - kernel_rows + 1
    interleaved = weight.permute(0, 2, 3, 1).reshape(outputs, kernel_rows, -1)
    return f"""vin_BundledConvLayer 1.00 {{
f bundle = {inputs}
r bundle = {outputs}
kernel size = {size(kernel_columns, kernel_rows)}
f area = {size(columns * inputs, rows)}
r size = {size(r_columns, r_rows)}
r area = {size(r_columns * outputs, r_rows)}
weight image arr = {images(interleaved.numpy())}
r exp = {exponent(sums)}
}}
"""


def biased_tanh(bias, columns, rows):
    biases = image(numpy.tile(bias.numpy(), (rows, columns)))
    return f"vin_BiasedTanhLayer 1.00 {{\nr area = {size(columns * len(bias), rows)}\nbias = {biases}}}\n"


def network(net, sums):
    # The full layer sees 2 rows of 2 positions.
    weights = net.full.weight.reshape(10, 2, 32).numpy()
    return f"""# Made by train.py.
vin_NetStack 1.00 {{
{convolution(net.conv1.weight, 8, 8, sums[0])}{biased_tanh(net.conv1.bias, 6, 6)}\
{convolution(net.conv2.weight, 6, 6, sums[1])}{biased_tanh(net.conv2.bias, 4, 4)}\
vin_BundledMaxPoolLayer 1.00 {{
f bundle = 16
f area = {size(64, 4)}
pool area = {size(2, 2)}
step = ( 2, 2 )
r area = {size(32, 2)}
steps = {size(2, 2)}
}}
vin_FullLayer 1.00 {{
f area = {size(32, 2)}
r area = {size(10, 1)}
weight image arr = {images(weights)}
r exp = {exponent(sums[2])}
}}
{biased_tanh(net.full.bias, 1, 1)}}}
"""


def main():
    network_file, images_file = sys.argv[1:3]
    count = int(sys.argv[3]) if len(sys.argv) > 3 else 300
    digits = load_digits()
    pictures = torch.tensor(digits.images / 16, dtype=torch.float32)[:, None]
    net = train(pictures[:TRAINED], digits.target[:TRAINED])
    with torch.no_grad():
        *sums, results = net.steps(pictures)
        text = network(net, sums)
    right = results.argmax(1).numpy() == digits.target
    print(f"right: {right[:TRAINED].mean():.4f} of the trained images, {right[TRAINED:].mean():.4f} of the others")
    with open(network_file, "w") as file:
        file.write(text)
    order = list(range(TRAINED, len(pictures))) + list(range(TRAINED))
    with open(images_file, "w") as file:
        file.write("# The 8 x 8 pixels of a digit, from a for 0 to q for 16, and what torch answers for 0 to 9.\n")
        for i in order[:count]:
            pixels = "".join(chr(ord("a") + int(pixel)) for pixel in digits.images[i].flat)
            file.write(pixels + "".join(f" {value:.6f}" for value in results[i]) + "\n")


main()
