#pragma once

class Modules;

// Users, roles, rights, the operation log, backups.
void registerAdministration(Modules &modules);
