#pragma once
#include "core/containers.h"
#include "engine/component.h"

class FreeSizeBase;

// A short list that keeps its children: Clear, then one Instantiate a row.
class ChildListUI : public Component {
 public:
  Node* Instantiate();  // shows and gives the next row; makes one when all are in use
  void Clear();
  COMPONENT(ChildListUI, Component, myObjList, Optional, myFreeSize)

 private:
  List<Weak<Node>> myObjList;
  Weak<FreeSizeBase> myFreeSize;  // to be laid out with every row that is added
  int32_t myIndex = 0;
};
