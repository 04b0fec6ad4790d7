#pragma once

class Modules;

// Quality records, what is warned of, trace codes that the window of a document doesn't take.
void registerGsp(Modules &modules);
