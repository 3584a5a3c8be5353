#include "tracking/epi/GraphCnvs.h"

#include "images/eim/ByteImage.h"

namespace {

const egp_SpatialGraph& graphOf(const ebs_ObjectFRef& refA, const char* nameA) {
  const ebs_ObjectPtr object = refA.isAccessible() ? refA.ptr() : ebs_ObjectPtr();
  if (!object) throw ert_Error("void epi_SpcGrpCnv::inProcess() const: cannot access %s", nameA);
  if (!(object->classId() == egp_SpatialGraph::staticClassId())) {
    throw ert_Error("void epi_SpcGrpCnv::inProcess() const: %s ( type '%s' ) has to be a spatial graph", nameA,
                    object->classId().name());
  }
  return refA.object<egp_SpatialGraph>();
}

}  // namespace

void epi_SpcGrpCnv::fields(ebs_Fields& fieldsA) {
  epi_Module::fields(fieldsA);
  fieldsA.namedVersion(201, staticClassId());
  fieldsA("in spatial graph id =   ", inSpatialGraphIdE);
  fieldsA("out spatial graph id =  ", outSpatialGraphIdE);
  fieldsA("out image info id =     ", outImageInfoIdE);
  if (fieldsA.reading() && fieldsA.version() < 201) {
    fieldsA.text("input reference graph");
    ebs_readFileRefOld(fieldsA.in(), inputReferenceGraphE);
    fieldsA.text("output graph");
    ebs_readFileRefOld(fieldsA.in(), outputGraphE);
  } else {
    fieldsA("input reference graph = ", inputReferenceGraphE);
    fieldsA("output graph =          ", outputGraphE);
  }
  endComment(fieldsA, staticClassId());
}

void epi_SpcGrpCnv::init() const {
  inputReferenceGraphE.init();
  outputGraphE.init();
}

void epi_SpcGrpCnv::inProcess() const {
  epi_CommonDCR& carrier = dcr();
  epi_require(carrier, inSpatialGraphIdE, "void epi_SpcGrpCnv::inProcess() const: input graph");
  const egp_SpatialGraph& layout = graphOf(outputGraphE, "output graph");
  const egp_SpatialGraph& reference = graphOf(inputReferenceGraphE, "input reference graph");
  const egp_SpatialGraph& found = carrier.spatialGraph(inSpatialGraphIdE);

  const auto graph = ert_make<egp_SpatialGraph>();
  graph->warpSimilarXY(layout, reference, found);
  graph->principalMatE = found.principalMatE;
  carrier.set(outSpatialGraphIdE).share(graph);
  if (carrier.contains(outImageInfoIdE)) {
    carrier.set(outImageInfoIdE).share(epi_framedInfo(carrier.imageInfo(outImageInfoIdE), *graph));
  }
}

void epi_PosCorCnv::fields(ebs_Fields& fieldsA) {
  epi_Module::fields(fieldsA);
  fieldsA.namedVersion(200, staticClassId());
  fieldsA("in image id =          ", inImageIdE);
  fieldsA("in image info id =     ", inImageInfoIdE);
  fieldsA("in spatial graph id =  ", inSpatialGraphIdE);
  fieldsA("out image id =         ", outImageIdE);
  fieldsA("out image info id =    ", outImageInfoIdE);
  fieldsA("out spatial graph id = ", outSpatialGraphIdE);
  endComment(fieldsA, staticClassId());
}

void epi_PosCorCnv::inProcess() const {
  epi_CommonDCR& carrier = dcr();
  epi_require(carrier, inImageIdE, "void epi_PosCorCnv::inProcess() const: input image");
  epi_require(carrier, inImageInfoIdE, "void epi_PosCorCnv::inProcess() const: input image info");
  epi_require(carrier, inSpatialGraphIdE, "void epi_PosCorCnv::inProcess() const: input graph");
  const eim_Image& source = carrier.image(inImageIdE);
  const auto image = ert_make<eim_ByteImage>();
  const auto graph = ert_make<egp_SpatialGraph>(carrier.spatialGraph(inSpatialGraphIdE));

  ets_Float3DVec center = graph->center();
  const ets_Int2DVec pixel = ets_Int2DVec().import(center.xy(), ebs_ROUND);
  const float angle = graph->principalAngle();
  if (std::abs(angle) >= 1e-20f && source.rect().inside(pixel.x, pixel.y)) {
    center = {static_cast<float>(pixel.x), static_cast<float>(pixel.y), center.z};
    image->rotate(source, angle, pixel);
    graph->rotateXY(-angle, center);
  } else {
    image->copy(source);
  }
  const eim_ImageInfoPtr info = epi_framedInfo(carrier.imageInfo(inImageInfoIdE), *graph);
  info->principalMatE = graph->principalMatE;
  carrier.set(outImageIdE).share(image);
  carrier.set(outImageInfoIdE).share(info);
  carrier.set(outSpatialGraphIdE).share(graph);
}
