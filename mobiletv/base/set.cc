#include "mobiletv/base/set.h"

#include <string>

#include "mobiletv/base/char_flags.h"

namespace {

TreeNode*& child(TreeNode* node, bool left) { return left ? node->left : node->right; }

// Moves the child on the heavy side above the node and returns it.
TreeNode* rotate(TreeNode* node, bool left_heavy) {
  TreeNode* top = child(node, left_heavy);
  child(node, left_heavy) = child(top, !left_heavy);
  child(top, !left_heavy) = node;
  return top;
}

}  // namespace

TreeNode* SetBase::node_push(TreeNode* node, const void* key) {
  if (!node) {
    last_node_ = build_node_(key);
    grown_ = true;
    return last_node_;
  }
  const int order = compare_(node, key, offset_);
  if (order != 0) return push_below(node, key, order > 0);
  last_node_ = node;
  grown_ = false;
  return node;
}

TreeNode* SetBase::node_find(TreeNode* node, const void* key) const {
  while (node) {
    const int order = compare_(node, key, offset_);
    if (order == 0) break;
    node = child(node, order > 0);
  }
  return node;
}

TreeNode* SetBase::push_below(TreeNode* node, const void* key, bool left) {
  child(node, left) = node_push(child(node, left), key);
  if (!grown_) return node;
  const int lean = left ? 1 : -1;  // the balance of a node that is one taller on this side
  node->balance += lean;
  if (node->balance != 2 * lean) {
    grown_ = node->balance != 0;
    return node;
  }
  grown_ = false;
  TreeNode* heavy = child(node, left);
  if (heavy->balance == lean) {
    node->balance = heavy->balance = 0;
    return rotate(node, left);
  }
  TreeNode* top = child(heavy, !left);
  node->balance = top->balance == lean ? -lean : 0;
  heavy->balance = top->balance == -lean ? lean : 0;
  top->balance = 0;
  child(node, left) = rotate(heavy, !left);
  return rotate(node, left);
}

void SetBase::traverse_lnr(TreeNode* node, Visit visit, void* argument) {
  for (; node; node = node->right) {
    traverse_lnr(node->left, visit, argument);
    visit(node, argument);
  }
}

TreeNode* MapNode<String, String>::build_node(const void* key) {
  auto* units = static_cast<const char16_t*>(key);
  ObjectPtr<MapNode> node(pool_new<MapNode>(nullptr));
  node->key.append(units, std::char_traits<char16_t>::length(units));
  return node.release();
}

String& StringMap::operator[](Stringr key) {
  root_ = node_push(root_, key.units());
  return static_cast<Node*>(last_node())->value;
}

const String* StringMap::find(Stringr key) const {
  const TreeNode* node = node_find(root_, key.units());
  return node ? &static_cast<const Node*>(node)->value : nullptr;
}

void StringMap::delete_tree(TreeNode* node) {
  if (!node) return;
  delete_tree(node->left);
  delete_tree(node->right);
  pool_delete(static_cast<Node*>(node));
}

void metadata_trim_cb(TreeNode* node, void*) {
  String& value = static_cast<StringMap::Node*>(node)->value;
  int length = value.length();
  while (length > 0 && char_is(value[length - 1], CHAR_BLANK)) --length;
  if (length < value.length()) value.reserve(length);
}
