#pragma once

#include <vector>

#include "foundation/ebs/String.h"
#include "mathematics/ets/Rects.h"

class egr_Graphics;

// Graphs of landmarks. A node is found by its index, which is its place in the graph, or by its id, which the model
// gives it: the number of the landmark. Ids need not be in order, nor follow each other. Indices are not checked.

// Selects the nodes that belong to any of the groups whose bits are set.
using egp_GroupMask = uint32;
constexpr egp_GroupMask egp_ALL_NODES = 0xFFFFFFFF;

class egp_RawNode : public ebs_Object {
  ebs_CLASS(egp_RawNode);

  void fields(ebs_Fields& fieldsA) override;
  bool isIn(egp_GroupMask maskA) const { return (groupsE & maskA) != 0; }

  int32 idE = 0;
  ebs_BitField groupsE = 0x80000000;  // every node belongs to the last group

 protected:
  bool equals(const ebs_Object& objectA) const override;
};

using egp_NodePtr = ert_TmplPtr<egp_RawNode>;

// Joins two nodes, which it names by their indices. connection 0, 1
struct egp_Edge {
  bool operator==(const egp_Edge&) const = default;
  void fields(ebs_Fields& fieldsA);
  ebs_VALUE_CLASS;

  int32 index1E = 0;
  int32 index2E = 0;
};

class egp_Graph : public ebs_Object {
  ebs_ABSTRACT_CLASS(egp_Graph);

  // The number of this kind of data among those that modules exchange.
  int32 dataKind() const { return 102; }
  virtual int32 nodeCount() const = 0;
  virtual int32 edgeCount() const = 0;

  // Draws the graph, moved by an offset or scaled into a rectangle. Throws for a graph without positions.
  virtual void paint(const egr_Graphics& graphicsA, const ets_Int2DVec& offsetA) const;
  virtual void paint(const egr_Graphics& graphicsA, const ets_IntRect& rectA) const;

  // Any object that belongs to the graph. Copies of the graph share it; streams leave it out.
  ebs_ObjectPtr attachmentE;
};

enum egp_NodeRefType : int32 { egp_NODE_INDEX = 1, egp_NODE_ID = 2, egp_NODE_GROUP_MASK = 3 };

// A graph of nodes without positions, and the base of those with more. Derived graphs have nodes of their own class:
// they derive from egp_GraphOf.
class egp_RawGraph : public egp_Graph {
  ebs_CLASS(egp_RawGraph);

  egp_RawGraph() = default;
  egp_RawGraph(const egp_RawGraph& graphA) : egp_Graph() { *this = graphA; }
  // The nodes take what they have in common with the source's. They stay the same objects when ids, groups and edges
  // are equal already.
  egp_RawGraph& operator=(const egp_RawGraph& graphA);

  void fields(ebs_Fields& fieldsA) override;
  void free() override;

  int32 nodeCount() const override { return static_cast<int32>(nodesE.size()); }
  int32 edgeCount() const override { return static_cast<int32>(edgesE.size()); }
  // Nodes keep their addresses while others are added.
  egp_RawNode& node(int32 indexA) { return *nodesE[indexA]; }
  const egp_RawNode& node(int32 indexA) const { return *nodesE[indexA]; }
  egp_Edge& edge(int32 indexA) { return edgesE[indexA]; }
  const egp_Edge& edge(int32 indexA) const { return edgesE[indexA]; }

  // The first node with the id; -1 when there is none.
  int32 nodeIndex(int32 idA) const;
  // For each id its node's index or -1.
  ebs_IntArr nodeIndexArr(const ebs_IntArr& idArrA) const;
  // Of the selected nodes, in node order.
  ebs_IntArr nodeIndexArr(egp_GroupMask maskA) const;
  ebs_IntArr nodeIdArr(egp_GroupMask maskA = egp_ALL_NODES) const;

  // Becomes a graph of new nodes without edges.
  void createNodes(int32 sizeA);
  // A new node in front of the one at indexA; the edges stay with their nodes.
  egp_RawNode& insertNode(int32 indexA);
  egp_RawNode& addNode() { return insertNode(nodeCount()); }
  // The edge between the nodes, in either direction, which is added when there is none. Returns its index.
  int32 addEdge(int32 index1A, int32 index2A);
  // Replaces all edges by new ones, which join node 0 with itself.
  void createEdges(int32 sizeA) { edgesE.assign(sizeA, egp_Edge()); }

  // Becomes the part of graphA, which may be this graph, that consists of the given nodes and the edges between them.
  // Returns the indices that the nodes had there, in ascending order. References to groups change nothing, with a
  // warning.
  ebs_IntArr subGraph(const egp_RawGraph& graphA, const ebs_IntArr& refArrA, egp_NodeRefType nodeRefA);

  // Whether there are as many nodes, joined by the same edges.
  bool equalTopology(const egp_RawGraph& graphA) const;

  ebs_String rawTagE;

 protected:
  bool equals(const ebs_Object& objectA) const override;
  // A new node of the class that this graph has.
  virtual egp_NodePtr newNode() const { return ert_make<egp_RawNode>(); }

  // The layout that several graphs share: tags that end with their line, then numbered nodes and edges.
  static void tagField(ebs_Fields& fieldsA, const char* labelA, ebs_String& tagA);
  void numberedFields(ebs_Fields& fieldsA, const char* nodeLabelA = "node index ");
  // Throws when an edge that was read names a node that is not there.
  void checkEdges(esm_InStream& inA) const;

 private:
  void numberField(ebs_Fields& fieldsA, const char* labelA, const char* elementA, int32 indexA);

  std::vector<egp_NodePtr> nodesE;
  std::vector<egp_Edge> edgesE;
};

// The base of a graph whose nodes are of the class Node. Base is the graph that it extends.
template <class Node, class Base>
class egp_GraphOf : public Base {
 public:
  egp_GraphOf() = default;
  egp_GraphOf(const egp_GraphOf& graphA) : Base() { *this = graphA; }
  egp_GraphOf& operator=(const egp_GraphOf&) = default;

  Node& node(int32 indexA) { return static_cast<Node&>(Base::node(indexA)); }
  const Node& node(int32 indexA) const { return static_cast<const Node&>(Base::node(indexA)); }
  Node& insertNode(int32 indexA) { return static_cast<Node&>(Base::insertNode(indexA)); }
  Node& addNode() { return insertNode(this->nodeCount()); }

 protected:
  egp_NodePtr newNode() const override { return ert_make<Node>(); }
};
