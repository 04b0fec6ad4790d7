#pragma once

#include <QString>

class QWidget;

// Shows a saved document or retail bill as it was, by its number.
void OpenBillRedisplay(QWidget *at, const QString &number);
