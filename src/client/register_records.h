#pragma once

// Makes the records of all subsystems known; before the first one is written or read.
void RegisterAllRecords();
