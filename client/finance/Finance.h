#pragma once

class Modules;

// Settlements with customers and suppliers, invoices, the accounts of the shop, pay.
void registerFinance(Modules &modules);
