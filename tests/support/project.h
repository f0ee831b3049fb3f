#pragma once
#include <string>
#include <string_view>

// Where a file of the project lies: ProjectPath("content/app").
std::string ProjectPath(std::string_view path);
