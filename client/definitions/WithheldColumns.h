#pragma once

#include <QStringList>

class Definition;
class Session;

// Columns of a document that tell what goods have cost, and the boxes of its head that add them up, for those from whom
// that is kept. Whoever types a price knows it, but between shops it came with the goods.
QStringList withheldColumns(const Session &session, const Definition &definition);
