#include "mobile/editing/face_detection/face_box.h"

#include <array>
#include <cmath>

namespace lumora_editing_mobile {
namespace {

using Vector = std::array<float, 3>;

float Dot(const Vector& a, const Vector& b) { return a[0] * b[0] + a[1] * b[1] + a[2] * b[2]; }

Vector Cross(const Vector& a, const Vector& b) {
  return {a[1] * b[2] - a[2] * b[1], a[2] * b[0] - a[0] * b[2], a[0] * b[1] - a[1] * b[0]};
}

Vector operator-(const Vector& a, const Vector& b) { return {a[0] - b[0], a[1] - b[1], a[2] - b[2]}; }

void AddScaled(float factor, const Vector& summand, Vector* sum) {
  for (int i = 0; i < 3; ++i) (*sum)[i] += factor * summand[i];
}

// The mean face from the front: y grows downward, z away from the viewer, and the eyes are 2 apart.
struct ModelPoint {
  int landmark;
  Vector position;
};
constexpr ModelPoint kMeanFaceModel[] = {
    {0, {-1, -0.9704f, -0.1984f}},       {1, {1, -0.9704f, -0.1984f}},        {2, {-1.6557f, -1.4325f, -0.0306f}},
    {3, {-0.5152f, -1.4235f, -0.6225f}}, {4, {0.5152f, -1.4235f, -0.6225f}},  {5, {1.6557f, -1.4325f, -0.0306f}},
    {6, {0, -1.0404f, -0.6474f}},        {9, {0, 0.1801f, -1.2607f}},         {10, {0, 0.973f, -0.756f}},
    {11, {0, 1.5332f, -0.6056f}},        {12, {-0.775f, 1.2143f, -0.2015f}},  {13, {0.775f, 1.2143f, -0.2015f}},
    {45, {0, 1.2112f, -0.5823f}},        {240, {-2.2349f, 0.0892f, 2.2298f}}, {241, {2.2336f, 0.0892f, 2.2298f}},
    {304, {-1, -0.9704f, -0.1984f}},     {305, {1, -0.9704f, -0.1984f}},
};
constexpr float kModelScale = 2;
constexpr Vector kModelCenter = {0, 0, 1.6f};

// Of the determinant of the model points' scatter against the cube of its trace; all usual landmarks give 0.01. Below
// this, a landmark that is off by a pixel can move the box by thirty.
constexpr float kMinDepth = 1e-4f;

}  // namespace

bool FitFaceBoxToLandmarks(const std::map<int, Point2f>& landmarks, float up, float down, float left, float right,
                           lumora_editing_core::CompactFaceParams::BoundingBox* box) {
  struct Pair {
    Vector model;
    Vector image;
  };
  std::vector<Pair> pairs;
  Vector model_mean = {}, image_mean = {};
  for (const ModelPoint& point : kMeanFaceModel) {
    const auto landmark = landmarks.find(point.landmark);
    if (landmark != landmarks.end()) {
      pairs.push_back({point.position, {landmark->second.x, landmark->second.y, 0}});
    }
  }
  if (pairs.size() < 3) return false;
  for (const Pair& pair : pairs) {
    AddScaled(1.f / pairs.size(), pair.model, &model_mean);
    AddScaled(1.f / pairs.size(), pair.image, &image_mean);
  }

  // The least squares fit of image x and y by the model offset: the rows of image_scatter * inverse(scatter).
  Vector scatter[3] = {}, image_scatter[2] = {};
  for (const Pair& pair : pairs) {
    const Vector model = pair.model - model_mean, image = pair.image - image_mean;
    for (int i = 0; i < 3; ++i) AddScaled(model[i], model, &scatter[i]);
    for (int i = 0; i < 2; ++i) AddScaled(image[i], model, &image_scatter[i]);
  }
  const Vector cofactors[3] = {Cross(scatter[1], scatter[2]), Cross(scatter[2], scatter[0]),
                               Cross(scatter[0], scatter[1])};
  const float determinant = Dot(scatter[0], cofactors[0]);
  const float trace = scatter[0][0] + scatter[1][1] + scatter[2][2];
  if (determinant < kMinDepth * trace * trace * trace) return false;

  float center[2], scale = 0;
  for (int i = 0; i < 2; ++i) {
    Vector row;
    for (int j = 0; j < 3; ++j) row[j] = Dot(image_scatter[i], cofactors[j]) / determinant;
    center[i] = Dot(row, kModelCenter - model_mean) + image_mean[i];
    scale += kModelScale * 0.5f * std::sqrt(Dot(row, row));
  }
  box->mutable_first_point()->set_x(Round(center[0] - left * scale));
  box->mutable_first_point()->set_y(Round(center[1] - up * scale));
  box->mutable_second_point()->set_x(Round(center[0] + right * scale));
  box->mutable_second_point()->set_y(Round(center[1] + down * scale));
  return true;
}

}  // namespace lumora_editing_mobile
