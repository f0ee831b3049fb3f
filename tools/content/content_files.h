#pragma once
// A table or list that several features fill is a folder of its name, with one file for each of them:
// Config/text.csv/shop.csv, Config/Entity/entity_list.txt/weapons.txt.

#include <filesystem>
#include <string>

bool IsFolderToJoin(const std::filesystem::path& path);
// The bytes of a file, or of such a folder's files as one. Throws when the tables' heads differ, and for a key (the
// first cell of a row, or a list's line) that stands twice.
std::string ReadContent(const std::filesystem::path& path);
