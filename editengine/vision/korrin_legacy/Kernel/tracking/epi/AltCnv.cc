#include "tracking/epi/AltCnv.h"

#include "mathematics/egp/Alignment.h"

namespace {

// Where an object lies: its box, and its points if it has some.
struct Place {
  // Takes the points of a graph or cluster; false for other objects.
  bool takePoints(const ebs_Object& objectA, egp_GroupMask maskA) {
    if (const auto* const source = dynamic_cast<const egp_SpatialGraph*>(&objectA)) {
      isGraph = true;
      graph.subGraph(*source, source->nodeIndexArr(maskA), egp_NODE_INDEX);
      points = graph.cluster2D();
    } else if (const auto* const cluster = dynamic_cast<const ege_Cluster2D*>(&objectA)) {
      points = *cluster;
    } else {
      return false;
    }
    hasPoints = true;
    box = points.boundingBox();
    return true;
  }

  ets_FloatRect box;
  bool hasPoints = false, isGraph = false;
  ege_Cluster2D points;
  egp_SpatialGraph graph;
};

}  // namespace

void epi_AltCnv::fields(ebs_Fields& fieldsA) {
  epi_Module::fields(fieldsA);
  fieldsA.namedVersion(100, staticClassId());
  fieldsA("src ref obj id =  ", srcRefObjIdE);
  fieldsA("dst ref obj ref = ", dstRefObjRefE);
  fieldsA("group bf =        ", groupBfE);
  fieldsA("alt type =        ", altTypeE);
  fieldsA("pre alt ref =     ", preAltRefE);
  fieldsA("post alt ref =    ", postAltRefE);
  fieldsA("eff alt id =      ", effAltIdE);
  fieldsA.text("transform following objects:\n");
  pairFields(fieldsA);
  fieldsA("width =           ", widthE);
  fieldsA("height =          ", heightE);
  endComment(fieldsA, staticClassId());
  epi_checkImageSize(fieldsA, widthE, heightE, pairsE.size());
}

void epi_AltCnv::pairFields(ebs_Fields& fieldsA) {
  if (!fieldsA.isText()) {
    ebs_IntArr sources, destinations;
    for (const Pair& pair : pairsE) {
      sources.append(pair.source);
      destinations.append(pair.destination);
    }
    fieldsA.value(sources).value(destinations);
    if (sources.size() != destinations.size()) {
      fieldsA.error("%i objects to transform, but %i places for them", sources.size(), destinations.size());
    }
    pairsE.clear();
    for (int32 i = 0; i < sources.size(); ++i) pairsE.append({epi_DCRID(sources[i]), epi_DCRID(destinations[i])});
  } else if (fieldsA.writing()) {
    for (Pair& pair : pairsE) fieldsA.value(pair.source).text(" to ").value(pair.destination).text("\n");
    fieldsA.text("end_of_list\n");
  } else {
    pairsE.clear();
    while (!fieldsA.in().check("end_of_list")) {
      Pair& pair = pairsE.append();
      fieldsA.value(pair.source).text("to").value(pair.destination);
    }
  }
}

void epi_AltCnv::init() const {
  dstRefObjRefE.init();
  if (preAltRefE) preAltRefE->init();
  if (postAltRefE) postAltRefE->init();
}

void epi_AltCnv::free() {
  dstRefObjRefE = ebs_ObjectFRef();
  preAltRefE.release();
  postAltRefE.release();
  pairsE.clear();
}

ets_Float3DAlt epi_AltCnv::referenceAlt() const {
  if (!dcr().contains(srcRefObjIdE)) return {};
  const ebs_ObjectPtr reference = dstRefObjRefE.ptr();
  if (!reference) return {};
  const ebs_Object& source = dcr().object(srcRefObjIdE);

  Place src, dst;
  if (const auto* const rect = dynamic_cast<const ets_FloatRect*>(reference.ptr())) {
    dst.box = *rect;
  } else if (!dst.takePoints(*reference, groupBfE)) {
    throw ert_Error("inProcess(): dstRefObjRefE references unhandled object '%s'", reference->classId().name());
  }
  if (const auto* const info = dynamic_cast<const eim_ImageInfo*>(&source)) {
    src.box = info->boundingBoxE;
  } else if (const auto* const image = dynamic_cast<const eim_Image*>(&source)) {
    src.box = image->rect();
  } else if (!src.takePoints(source, groupBfE)) {
    throw ert_Error(
        "inProcess(): srcRefObjIdE '%s' refers to object '%s' which is not comparable to object of dstRefObjRefE '%s'",
        epi_name(srcRefObjIdE), source.classId().name(), reference->classId().name());
  }
  if (src.isGraph && dst.isGraph) return ets_Float3DAlt(egp_alt(src.graph, dst.graph, altTypeE));
  if (src.hasPoints && dst.hasPoints) return ets_Float3DAlt(src.points.alt(dst.points, altTypeE));
  return ets_Float3DAlt(src.box.alt(dst.box, altTypeE));
}

ebs_ObjectPtr epi_AltCnv::transformed(const ebs_Object& sourceA, epi_DCRID idA, const ets_Float3DAlt& altA) const {
  const ets_Float2DAlt altXY = altA.float2DAlt();
  if (const auto* const image = dynamic_cast<const eim_Image*>(&sourceA)) {
    const ebs_ObjectPtr result = ebs_ObjectPtr().create(sourceA.classId());
    dynamic_cast<eim_Image&>(*result).warp(*image, altXY, widthE, heightE);
    return result;
  }
  const ebs_ObjectPtr result = sourceA.clone();
  if (auto* const graph = dynamic_cast<egp_SpatialGraph*>(result.ptr())) {
    graph->transform(altA);
  } else if (auto* const cluster = dynamic_cast<ege_Cluster2D*>(result.ptr())) {
    cluster->transform(altXY);
  } else if (auto* const info = dynamic_cast<eim_ImageInfo*>(result.ptr())) {
    info->boundingBoxE.map(altXY);
    info->boundingPolygonE.map(altXY);
  } else {
    throw ert_Error("inProcess(): object of id '%s' is '%s' and cannot be converted", epi_name(idA),
                    sourceA.classId().name());
  }
  return result;
}

void epi_AltCnv::inProcess() const {
  epi_CommonDCR& carrier = dcr();
  ets_Float3DAlt alt = referenceAlt();
  const auto given = [](const ebs_ObjectRef& refA) {
    ets_Float3DAlt transform;
    if (refA) transform = *refA;
    return transform;
  };
  alt = given(postAltRefE) * alt * given(preAltRefE);
  if (effAltIdE != epi_UNUSED) carrier.set(effAltIdE).share(ert_make<ets_Float3DAlt>(alt));

  epi_DCRID infoId = epi_UNUSED, graphId = epi_UNUSED;
  for (const auto& [source, destination] : pairsE) {
    if (!carrier.contains(source)) continue;
    const ebs_ObjectPtr result = transformed(carrier.object(source), source, alt);
    carrier.set(destination).share(result);
    if (dynamic_cast<const eim_ImageInfo*>(result.ptr())) infoId = destination;
    if (dynamic_cast<const egp_SpatialGraph*>(result.ptr())) graphId = destination;
  }
  if (infoId == epi_UNUSED || graphId == epi_UNUSED) return;
  carrier.set(infoId).share(epi_framedInfo(carrier.imageInfo(infoId), carrier.spatialGraph(graphId)));
}
