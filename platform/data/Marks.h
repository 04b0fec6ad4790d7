#pragma once

#include <QString>

// A title, caption or value without what only the program knows by: codes of schemes, names of tables and columns.
// "普通会员@huiytj" is 普通会员 to people.
QString withoutMarks(const QString &text);
