#pragma once

// The seconds by which connections measure quiet times and time-outs. The time that the device sleeps
// counts, changes of its date don't. Any thread.
struct NetClock {
  static double Now();
  // For tests: halts the clock, and sets it or moves it on by hand. Resume sets it going again.
  static void HaltAt(double at);
  static void Advance(double seconds);
  static void Resume();
};
