#pragma once

#include "cues/evc/Cue.h"

// The templates of one person, each under a key of its own: a text of visible ASCII characters without quotes and
// backslashes.
class vcv_Model : public evc_Cue {
  ebs_ABSTRACT_CLASS(vcv_Model);

  vcv_Model() = default;
  vcv_Model(const vcv_Model&) = default;

  virtual int32 numberOfEntries() const = 0;
  virtual const ebs_String& key(int32 indexA) const = 0;
  // Both throw when there is none.
  virtual const evc_Cue& cue(int32 indexA) const = 0;
  virtual const evc_Cue& cue(const ebs_String& keyA) const = 0;
  // Whether there is a template under the key.
  virtual bool contains(const ebs_String& keyA) const = 0;
  // -1 when the key is not there.
  virtual int32 index(const ebs_String& keyA) const = 0;
  // Both do nothing when there is none.
  virtual void remove(const ebs_String& keyA) = 0;
  virtual void remove(int32 indexA) = 0;
  // Stores a copy of the template.
  virtual void set(const ebs_String& keyA, const evc_Cue& cueA) = 0;

  // A key that the model does not contain; always the same for the same keys.
  ebs_String newKey() const;
  // Throws for a text that is no key.
  static void validateKey(const ebs_String& keyA);
};

// Decides which templates a model takes, and how alike a template or another model is. A derived class supplies what
// it can; the rest throws. All functions work on models of its class.
class vcv_ModelManager : public ebs_Object {
  ebs_ABSTRACT_CLASS(vcv_ModelManager);

  vcv_ModelManager() = default;
  vcv_ModelManager(const vcv_ModelManager&) = default;

  virtual const ebs_ClassId& modelClass() const = 0;
  // What compares templates; the manager keeps a copy.
  virtual void setRelator(const evc_Relator& relatorA);
  virtual void setMaxModelSize(int32 sizeA);
  virtual int32 getMaxModelSize() const;

  virtual float compare(const evc_Cue& cueA, const vcv_Model& modelA) const;
  virtual float compare(const vcv_Model& model1A, const vcv_Model& model2A) const;

  // Offers a template of the person. Whether the model took it.
  virtual bool accept(const ebs_String& keyA, const evc_Cue& cueA, vcv_Model& modelA) const;
  // The same under a new key, which is returned; empty when the model did not take it.
  ebs_String accept(const evc_Cue& cueA, vcv_Model& modelA) const;
  // Offers all templates of another model. Whether the model took any.
  bool acceptAll(const vcv_Model& sourceA, vcv_Model& modelA) const;

  // Makes the model less like a template of somebody else. Whether it changed.
  virtual bool reject(const evc_Cue& cueA, vcv_Model& modelA) const;
  bool rejectAll(const vcv_Model& sourceA, vcv_Model& modelA) const;

  // Drops templates until so many are left. Whether it had to.
  virtual bool shrink(int32 sizeA, vcv_Model& modelA) const;

 protected:
  bool equals(const ebs_Object& objectA) const override { return objectA.isKindOf(staticClassId()); }

 private:
  [[noreturn]] void refuse(const char* signatureA) const;
};
