#pragma once

#include <QString>
#include <functional>

class FieldGroup;
class QWidget;
class Session;

// What codes stand for in all windows below this one.
void nameCodes(QWidget *window, Session &session);
bool isCard(Session &session, const QString &code); // or a member's telephone
bool isArticle(Session &session, const QString &code); // and nobody's card

// Boxes that keep what stands on a pack get it by scanning, too; any other one refuses it.
void acceptBarcodes(const FieldGroup &fields);

// In this window a scanned article belongs to the lines, whatever has the focus: a remark, a quantity, a button. So
// does what else it `knows`.
void takeGoodsScans(QWidget *window, Session &session, const std::function<void(const QString &barcode)> &add,
    const std::function<bool()> &mayAdd, const std::function<bool(const QString &code)> &knows = {});
