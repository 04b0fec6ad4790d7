#pragma once

#include <QString>

// The first letters of Chinese characters, in small letters: what people type to find a name. 阿莫西林胶囊0.25g gives
// amxljn0.25g. Characters that pharmacies read in a way of their own are read so: 丹参 gives ds, 阿胶 ej.
QString GetPinyinInitials(const QString &text);
