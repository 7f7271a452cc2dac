/*
 * Checks a set of integers kept as a red-black tree, against std::set for its contents and against
 * the colour and balance rules for its shape. Values go in through the root pointer, which an
 * insertion may change.
 */
#include <gmock/gmock.h>
#include <random>
#include <set>

#include "korbimo.h"

namespace {
/// The number of black nodes on every way down; 0 where the tree breaks a rule.
int blackHeight(const IntNode* node) {
    // A missing child counts as a black leaf, so a lone black node has height 2 and 0 stays free
    // to mean a broken rule.
    if (!node) return 1;
    for (const IntNode* child : {node->left, node->right}) {
        if (!child) continue;
        const bool rightSide = (child->value < node->value) == (child == node->left);
        const bool twoReds = node->colour == 0 && child->colour == 0;
        if (!rightSide || child->parent != node || twoReds) return 0;
    }
    const int left = blackHeight(node->left), right = blackHeight(node->right);
    return left == right && left > 0 ? left + (node->colour != 0) : 0;
}
}  // namespace

TEST(IntegerSet, HoldsEachValueOnceAndStaysBalanced) {
    IntNode* root = nullptr;
    std::set<int> expected;
    std::mt19937 generator(1);
    // Odd i gives 3001 up to 4999 and even i gives -1000 down to -2998; sorted input like this
    // would degrade an unbalanced tree to a list.
    for (int i = 0; i < 3000; ++i) {
        // Random values, then a rising and a falling sequence.
        const int value = i < 1000 ? generator() % 2000 : i % 2 ? 2000 + i : -i;
        EXPECT_EQ(addValueToNode(&root, value), expected.insert(value).second) << value;
        ASSERT_GT(blackHeight(root), 0) << "after " << value;
    }
    for (int value = -3100; value < 5100; ++value)
        EXPECT_EQ(nodeHasValue(root, value), expected.count(value)) << value;
    destroyNode(root);
}

TEST(IntegerSet, PrintsItsNodes) {
    IntNode* root = nullptr;
    // Adding 9 below the red 8 finds 3 red as well, so both turn black and 9 stays red without a
    // rotation.
    for (const int value : {5, 3, 8, 9}) addValueToNode(&root, value);
    testing::internal::CaptureStdout();
    printNodes(root);
    printNodes(nullptr);
    EXPECT_EQ(testing::internal::GetCapturedStdout(),
              "node: 5 black left: 3 right: 8\n"
              "node: 3 black left: NULL right: NULL\n"
              "node: 8 black left: NULL right: 9\n"
              "node: 9 red left: NULL right: NULL\n"
              "node: NULL\n");
    destroyNode(root);
}
