#include "tracking/vde/BoxParam.h"

#include "foundation/ebs/Fields.h"

void vde_BoxParam::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(101, staticClassId());
  const bool braces = fieldsA.reading() && fieldsA.isText() && fieldsA.in().check("{");
  fieldsA("aspect ratio = ", aspectRatioE);
  fieldsA("scale =        ", scaleE);
  fieldsA("offset =       ", offsetE);
  fieldsA.optional("pose offset =  ", poseOffsetE, 101);
  if (braces) fieldsA.text("}");
}

ets_FloatRect vde_BoxParam::box(const egp_SpatialGraph& graphA) const {
  if (graphA.nodeCount() == 0) return {};
  const ets_Float3DVec center = graphA.center();
  float sum = 0;
  for (int32 i = 0; i < graphA.nodeCount(); ++i) sum += (graphA.node(i).posE - center).sqrNorm();
  const float size = std::sqrt(sum / graphA.nodeCount()) * scaleE;
  const ets_Float2DVec offset = offsetE + graphA.principalMatE.map(poseOffsetE).xy();
  return {center.xy() + offset * size, size * aspectRatioE, size / aspectRatioE};
}
