#pragma once

class QString;
class QWidget;

enum class PrintAnswer { None, Receipt, Batch };

// Asks after a sale whether to print. `usual` is the caption of what Enter does: 打印小票, 打印一批 or 不打印. The
// second one is offered for several doses only.
PrintAnswer askToPrint(QWidget *at, const QString &usual, bool hasDoses);
