/*
 * Puts the project's directory, fixed at build time, before a path.
 */
#include "support/project.h"

std::string ProjectPath(std::string_view path) { return PROJECT_DIR "/" + std::string(path); }
