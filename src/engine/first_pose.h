#pragma once

// Lets the animators that have begun since the last call show how their states begin. World calls it once a frame, when
// nobody shows nodes any more. Those that were shown behind EachFrame would otherwise be drawn once as their templates
// have them: in full size, for example, before they grow from nothing.
void ShowFirstPoses();
