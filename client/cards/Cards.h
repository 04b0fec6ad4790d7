/*
 * Enters the card windows and lists under their module names.
 */
#pragma once

class Modules;

void registerCards(Modules &modules);
