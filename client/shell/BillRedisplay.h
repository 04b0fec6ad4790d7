#pragma once

#include <QString>

class QWidget;

// Shows a saved document as it was, by its number. Retail bills have windows of their own: for them nothing happens.
void OpenBillRedisplay(QWidget *at, const QString &djbh);
