#pragma once

class Modules;

// The lists of master data: goods, partners, staff, locations, and every other table of the registry.
void registerBaseData(Modules &modules);
