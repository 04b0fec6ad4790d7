#pragma once

#include "platform/widgets/Dialog.h"

class FieldForm;
class Field;
class Session;
class TPublicInfo;

// Packs that are also sold by their units: a box of tablets and its strips. The units are goods of their own.

// Makes the units of the current goods, and tells how many a pack holds.
void addSplitPack(TPublicInfo &goods);

// In what units a pack is sold, and at which price.
class Tls_pos_chail : public Dialog
{
public:
    explicit Tls_pos_chail(QWidget *at);

    QString text(QStringView field) const; // chldw, chlgg, chlxs, chljg
    double number(QStringView field) const { return text(field).toDouble(); }

private:
    void check(Field &field, const QString &refusal) const;

    FieldForm *m_form;
};
