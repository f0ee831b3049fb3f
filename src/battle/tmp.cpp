// Keeps the library of the match from being empty.
