// Where this working copy and its build lie.
#pragma once
#include <string>
#include <string_view>

std::string test_SourcePath(std::string_view path);        // "content/text/gametext.txt"
std::string test_BuildPath(std::string_view path);         // "content/tarnwatch.pff"
std::string test_BuiltCommand(std::string_view program);   // the same for a shell, wherever this copy lies

// Makes the current folder one that the program can start in: links what was built of the content into it.
void test_LinkContent();
