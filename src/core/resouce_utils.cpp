/*
 * Turns a text asset into a list of lines; one without text gives Empty, not an absent list.
 */
#include "core/resouce_utils.h"

#include "core/string_util.h"

List<Text> ResouceUtils::LoadLines(std::string_view path) {
  Text text = LoadText(path);
  if (text.IsAbsent()) throw AccessError(std::string(path) + " is missing");
  List<Text> lines{Empty};
  ForEachLine(text, [&](std::string_view line) {
    if (!line.empty()) lines.emplace_back(line);
  });
  return lines;
}
