#include "recognition/vcr/Thread.h"

void vcr_Thread::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA.block([&] {
    fieldsA("id = ", idE);
    fieldsA("pool size = ", poolSizeE);
  });
}

void vcr_ThreadPool::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA.block([] {});
}
