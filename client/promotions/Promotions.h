#pragma once

class Modules;

void registerPromotions(Modules &modules);
