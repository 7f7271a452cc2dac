/*
 * Keeps sets of ints as red-black trees whose nodes point to their children and their parent.
 * addValueToNode makes a node for addNodeAndBallance, which hangs it in with addNode and then
 * repairs colours upwards until no red node has a red parent. Rotations go through sinkBelow and
 * take the root's address, because the top node may change.
 */
#include <cstdio>

#include "korbimo.h"

namespace {
enum Colour { red = 0, black = 1 };

/// The pointer that leads to the node: its parent's or the root.
IntNode*& linkTo(IntNode** root, const IntNode* node) {
    // The root hangs on the caller's own pointer. Returning a reference lets sinkBelow overwrite
    // either kind of link alike.
    if (!node->parent) return *root;
    return node->parent->left == node ? node->parent->left : node->parent->right;
}

/// Moves the node below its child, which takes its place; inner is the child's subtree between the
/// two, outer the node's link to the child.
void sinkBelow(IntNode** root, IntNode* node, IntNode*& outer, IntNode*& inner) {
    // outer and inner are the links themselves, so the order matters: the child is saved before
    // outer is overwritten, linkTo runs while node still has its old parent, and inner gives up
    // its subtree before it receives the node.
    IntNode* child = outer;
    linkTo(root, node) = child;
    child->parent = node->parent;
    outer = inner;
    if (inner) inner->parent = node;
    inner = node;
    node->parent = child;
}

/// Two red nodes in a row, the upper one with a black sibling or none, become one level.
void rotateRedPair(IntNode** root, IntNode* node) {
    IntNode* parent = node->parent;
    IntNode* grandparent = parent->parent;
    // Noted before the rotations, which change these links. With 10 above 5 above 7, the 7 is
    // first rotated over the 5, then over the 10, and ends on top of both.
    const bool leftParent = parent == grandparent->left, leftNode = node == parent->left;
    if (leftParent && !leftNode) leftRotateNode(root, parent);
    if (!leftParent && leftNode) rightRotateNode(root, parent);
    (leftParent ? rightRotateNode : leftRotateNode)(root, grandparent);
    // After the rotation the grandparent's parent is the new top, whether that was the parent or
    // the node.
    grandparent->parent->colour = black;
    grandparent->colour = red;
}

// A missing node counts as black.
bool isRed(const IntNode* node) { return node && node->colour == red; }
}  // namespace

IntNode* createNode() { return new IntNode(); }

// The parent's link to the node isn't cleared, so the caller must drop it.
void destroyNode(IntNode* node) {
    if (!node) return;
    destroyNode(node->left);
    destroyNode(node->right);
    delete node;
}

int nodeHasValue(const IntNode* root, int value) {
    while (root && root->value != value) root = value < root->value ? root->left : root->right;
    return root != nullptr;
}

int addNode(IntNode** root, IntNode* node) {
    IntNode* parent = nullptr;
    // Follows the links rather than the nodes, so that an empty tree needs no special case.
    IntNode** link = root;
    while (*link) {
        parent = *link;
        if (node->value == parent->value) return 0;
        link = node->value < parent->value ? &parent->left : &parent->right;
    }
    *link = node;
    node->parent = parent;
    return 1;
}

void leftRotateNode(IntNode** root, IntNode* node) {
    sinkBelow(root, node, node->right, node->right->left);
}

void rightRotateNode(IntNode** root, IntNode* node) {
    sinkBelow(root, node, node->left, node->left->right);
}

int addNodeAndBallance(IntNode** root, IntNode* node) {
    // A red node adds no black one to its path, so the one rule left to repair is that of two reds
    // in a row.
    node->colour = red;
    if (!addNode(root, node)) return 0;
    // addNode leaves a red root.
    while (isRed(node->parent) && node->parent->parent) {
        IntNode* parent = node->parent;
        IntNode* grandparent = parent->parent;
        IntNode* uncle = parent == grandparent->left ? grandparent->right : grandparent->left;
        if (!isRed(uncle)) {
            rotateRedPair(root, node);
            break;
        }
        // Adding 1 below a black 10 with red 5 and 20 blackens 5 and 20 and reddens 10. The new
        // red may clash with its own parent, so the loop goes on from there.
        parent->colour = uncle->colour = black;
        grandparent->colour = red;
        node = grandparent;
    }
    (*root)->colour = black;
    return 1;
}

int addValueToNode(IntNode** root, int value) {
    IntNode* node = createNode();
    node->value = value;
    if (addNodeAndBallance(root, node)) return 1;
    destroyNode(node);
    return 0;
}

void printNode(const IntNode* node) {
    if (!node) {
        std::printf("node: NULL\n");
        return;
    }
    std::printf("node: %d %s ", node->value, node->colour == red ? "red" : "black");
    if (node->left)
        std::printf("left: %d ", node->left->value);
    else
        std::printf("left: NULL ");
    if (node->right)
        std::printf("right: %d\n", node->right->value);
    else
        std::printf("right: NULL\n");
}

void printNodes(const IntNode* root) {
    printNode(root);
    if (root && root->left) printNodes(root->left);
    if (root && root->right) printNodes(root->right);
}
