#pragma once

#include "platform/widgets/FieldGroup.h"

#include <QWidget>

class QTabWidget;

// One field of a form, as a definition row describes it.
struct FieldSpec
{
    enum Kind { Text, Number, Choice, Date, DateTime, Time, Memo, Check, List, Lookup, Picked, Asked };

    QString name;
    QString caption = {}; // a key in it, "查找(&S)", leads to the field
    Kind kind = Text;
    int width = 1; // columns of the form; 0: it is there, but not to be seen. Filters only ask whether it is 0
    bool required = false;
    bool readOnly = false;
    QStringList values = {}; // of a Choice
    bool listedOnly = false; // no others, while there are any
    QString page = {};
    int order = 0; // fields with the same one stay as given
};

// A record dialog's pages, a document's head or the till's boxes, laid out from a list of descriptions: fields flow
// into rows, labels stand right-aligned before them. Fields of several pages get tabs; only the page scrolls. Texts of
// several lines share the height that is left; in a dialog they have the whole width.
class FieldForm : public QWidget
{
public:
    enum Place {
        Dialog, // 2 columns
        Head, // 12 columns
        Filters, // side by side, each as wide as its kind
        Till, // 12 columns, the first row as large as what is read from a metre
    };

    FieldForm(const QList<FieldSpec> &specs, Place place, QWidget *parent = nullptr);

    FieldGroup &fields() { return *m_fields; }
    Field *field(QStringView name) const { return m_fields->field(name); }
    QList<Field *> required() const;
    QList<Field *> missing() const; // those of them without a text

private:
    void reveal(Field &field);

    FieldGroup *m_fields;
    QTabWidget *m_tabs = nullptr;
};
