// The mark-up reader.
#include "core/markup.h"
#include "support/support.h"
#include <gtest/gtest.h>

// Parses short texts with mnu_ParseMarkup and compares the resulting trees, or checks that a
// malformed text leaves no tree. BytesOf wraps a text without copying it, so the text must stay
// alive while it is read. Describe turns a tree back into one line, so that a case is just two
// strings.
static std::span<const uint8_t> BytesOf(std::string_view text) {
    return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}

// "name(value)[child, child]", so that a table of cases can say what a text becomes.
static std::string Describe(const MarkupNode* node) {
    std::string out;
    // Siblings are walked by the loop and children by recursion, so this suits shallow trees only.
    for (; node; node = node->next) {
        if (!out.empty()) out += ", ";
        out += std::string(node->name.begin(), node->name.end());
        // Keeps an empty value apart from none: a closed A without text gives "A()", an unclosed B
        // gives "B".
        if (node->hasValue) out += "(" + std::string(node->value.begin(), node->value.end()) + ")";
        for (const MarkupAttr& attribute : node->attributes) {
            out += " " + std::string(attribute.name.begin(), attribute.name.end());
            if (attribute.hasValue) out += "=" + std::string(attribute.value.begin(), attribute.value.end());
        }
        if (node->firstChild) out += "[" + Describe(node->firstChild) + "]";
    }
    return out;
}

TEST(Markup, TextsBecomeTrees) {
    struct Case {
        const char *text, *tree;
    };
    // A closing tag of the wrong name still closes the innermost element, and elements may stay
    // open at the end. Entities need their semicolon. Attributes come out last first, and "ONE =
    // two" with spaces makes three of them. A slash belongs to the name, so "<A/>" opens an
    // element that takes B as its child.
    const Case cases[] = {
        {"", ""},
        {"<A>x<B>y</B>z</A>", "A(xz)[B(y)]"},
        {"<A></A> <B>", "A(), B"},
        {"<A>1</A><B>2</B><C>3</C>", "A(1), B(2), C(3)"},
        {"<A><B>1</B><C>2</C><D>3</D></A>", "A()[B(1), C(2), D(3)]"},
        {"<A><B></wrong><C>2", "A[B(), C(2)]"},
        {"<A>&lt;b&GT;&#65;&#x41;&Eacute;&EACUTE;&amp</A>", "A(<b>A\xC9&EACUTE;&amp)"},
        {"<A><RAW_TEXT><b>&lt;</b></RAW_TEXT>!</A>", "A(<b>&lt;</b>!)"},
        {"<A><RAW_TEXT></RAW_TEXT></A>", "A()"},
        {"<!-- <A> --><B></B>", "B()"},
        {"<A ONE = two x='a\"b' y=z>", "A y=z x=a\" two = ONE"},
        {"<A/><B>", "A/[B]"},
    };
    for (const Case& c : cases) {
        MarkupTree tree;
        EXPECT_EQ(mnu_ParseMarkup(BytesOf(c.text), &tree), 0) << c.text;
        EXPECT_EQ(Describe(tree.root), c.tree) << c.text;
    }
}

TEST(Markup, MalformedTextsFail) {
    for (const char* text :
         {"x", "&amp;", "</A>", "<A", "<A b", "<A b='c", "<!-- ", "<A><RAW_TEXT>", "<RAW_TEXT></RAW_TEXT>"}) {
        MarkupTree tree;
        EXPECT_EQ(mnu_ParseMarkup(BytesOf(text), &tree), MARKUP_FAILED) << text;
        // A failure leaves no half-built tree behind.
        EXPECT_EQ(tree.root, nullptr);
    }
}

TEST(Markup, ReadsEveryEncoding) {
    struct Case {
        std::string_view text;
        int encoding;
    };
    using namespace std::string_view_literals;
    // The sv suffix keeps the length; a plain C string would end at the first zero byte of the
    // UTF-16 texts.
    const Case cases[] = {{"<A>\xE9"sv, MARKUP_ANSI},
                          {"\xEF\xBB\xBF<A>\xC3\xA9"sv, MARKUP_UTF8},
                          {"\xFF\xFE<\0A\0>\0\xE9\0"sv, MARKUP_UTF16},
                          {"\xFE\xFF\0<\0A\0>\0\xE9"sv, MARKUP_UTF16_BIG}};
    for (const Case& c : cases) {
        MarkupTree tree;
        int encoding = 0;
        // Asserted, since the root is dereferenced below.
        ASSERT_EQ(mnu_ParseMarkup(BytesOf(c.text), &tree, &encoding), 0) << c.encoding;
        EXPECT_EQ(encoding, c.encoding);
        EXPECT_EQ(tree.root->value, u"\u00E9");
    }
}

TEST(Markup, DeepNestingIsHarmless) {
    std::string text;
    for (int i = 0; i < 200000; ++i) text += "<A>";
    MarkupTree tree;
    EXPECT_EQ(mnu_ParseMarkup(BytesOf(text), &tree), 0);
    // Each A lies inside the one before. Counting the nodes avoids Describe, which would recurse
    // 200000 levels deep.
    EXPECT_EQ(tree.nodes.size(), 200000u);
}
