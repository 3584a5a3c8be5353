#pragma once

enum PictureType { PICTURE_I = 1, PICTURE_P, PICTURE_B, PICTURE_S, PICTURE_SI, PICTURE_SP };
