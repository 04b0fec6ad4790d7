#pragma once

class Modules;

void registerRetail(Modules &modules);
