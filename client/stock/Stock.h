#pragma once

class Modules;

void registerStock(Modules &modules);
