#pragma once

#include <QCheckBox>
#include <QComboBox>
#include <QLineEdit>
#include <QListWidget>
#include <QPlainTextEdit>
#include <functional>

class QCompleter;
class QStandardItemModel;

// The focus goes to what was typed there, marked, so that typing anew replaces it.
void focusToRetype(QWidget *typedInto);

// One value that people type or choose, always as the text in which it is stored. The kinds below are both the Qt
// widget and a Field. A FieldBinding ties fields to a dataset, a FieldForm lays them out.
class Field
{
public:
    virtual ~Field() = default;
    // The field that a widget is; null for any other.
    static Field *of(QWidget *widget) { return dynamic_cast<Field *>(widget); }

    QWidget *widget() const { return m_widget; }
    QString name() const { return m_widget->objectName(); } // of its column
    QString caption() const { return m_widget->accessibleName(); } // for messages and screen readers
    void setCaption(const QString &caption) { m_widget->setAccessibleName(caption); }

    virtual QString text() const = 0; // without blanks around it
    void setText(const QString &text); // from the program: then neither modified nor refused
    void restate(const QString &text); // the same, but what the user has changed stays changed
    // Gives what is typed the form in which it is stored; throws Refused when it has none.
    virtual void tidy() { }

    bool isModified() const { return m_isModified; } // by the user, since setText(), and not taken yet
    void setModified(bool modified) { m_isModified = modified; }

    // Whether it says something else than what the program has shown or stored, also after the user has left it.
    bool hasChanges() const { return text() != m_stored; }
    void setStored() { m_stored = text(); }
    void takeBack() { setText(QString(m_stored)); } // what the user has typed since
    // Before it is stored: a colleague may have left something else there, which is shown now. Throws RowChanged when
    // both have changed it; once more, and what is typed here overwrites it.
    void join(const QString &now);

    bool isRefused() const;
    void setRefused(bool refused); // ends by itself when the text changes

    // A read-only field shows its text as well as any other, and Tab passes it by.
    virtual void setReadOnly(bool readOnly) = 0;
    virtual bool isReadOnly() const = 0;

    std::function<void()> onEdited; // after each change that the user makes

protected:
    Field(QWidget *widget, const QString &name);
    virtual void show(const QString &text) = 0;
    void edited();

private:
    QWidget *m_widget;
    QString m_stored;
    bool m_isModified = false;
    bool m_isShowing = false;
};

class TextField : public QLineEdit, public Field
{
public:
    explicit TextField(const QString &name, QWidget *parent = nullptr);

    QString text() const override { return QLineEdit::text().trimmed(); }
    using Field::isModified;
    using Field::setModified;
    using Field::setText;
    void setReadOnly(bool readOnly) override;
    bool isReadOnly() const override { return QLineEdit::isReadOnly(); }

protected:
    void show(const QString &text) override;
};

// Takes digits, sign and point only, also those of an input method. Money is shown with two decimals, or all that it
// has when they are more.
class NumberField : public TextField
{
public:
    explicit NumberField(const QString &name, QWidget *parent = nullptr);
    void tidy() override;

protected:
    void show(const QString &text) override;
    void focusInEvent(QFocusEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;

private:
    bool m_isClickedInto = false;
};

void mustOffer(qsizetype count); // whoever opens an empty list hears why nothing opens

// The small arrow in a field opens a list, calendar or dialog; so do F4, Alt+Down and a double click.
class DropField : public TextField
{
public:
    explicit DropField(const QString &name, QWidget *parent = nullptr);
    void setReadOnly(bool readOnly) override;

protected:
    virtual void drop() = 0;
    bool event(QEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    void take(const QString &text); // what the user has chosen
    void setDrops(bool drops);

private:
    bool opensBy(const QKeyEvent &key) const;

    QWidget *m_arrow;
    bool m_drops = true;
};

class DateField : public DropField
{
public:
    enum Kind { Date, DateTime, Time };

    explicit DateField(const QString &name, Kind kind = Date, QWidget *parent = nullptr);
    void tidy() override;

protected:
    void drop() override;

private:
    Kind m_kind;
};

// A drop-down. Other texts than those of the list can be typed, unless it takes only these.
class ChoiceField : public QComboBox, public Field
{
public:
    explicit ChoiceField(const QString &name, QWidget *parent = nullptr);

    QString text() const override { return currentText().trimmed(); }
    void tidy() override;
    void setReadOnly(bool readOnly) override;
    bool isReadOnly() const override { return m_isReadOnly; }

    void setValues(const QStringList &values);
    void setListedOnly(bool listedOnly) { m_listedOnly = listedOnly; } // while the list has any
    std::function<QStringList()> valuesWanted; // asked each time the list drops down
    std::function<QString(const QString &value)> mnemonicOf; // is taken for its value when no other has it

    void showPopup() override;

protected:
    void show(const QString &text) override;
    void wheelEvent(QWheelEvent *event) override;

private:
    int listed(const QString &typed) const;

    bool m_isReadOnly = false;
    bool m_listedOnly = false;
};

// Finds a row by the beginning of any of its columns while it is typed, and shows the columns side by side. The first
// column is the value. Rows may go on behind the titles, with a key for instance: that isn't shown.
class LookupField : public DropField
{
public:
    explicit LookupField(const QString &name, QWidget *parent = nullptr);

    void setRows(const QStringList &titles, const QList<QStringList> &rows);
    // The one that the user has chosen, else the one whose first column is the text; empty when there is none.
    QStringList row() const;
    std::function<QList<QStringList>()> rowsWanted; // asked before the list opens

protected:
    void drop() override;
    bool eventFilter(QObject *list, QEvent *event) override;

private:
    void offer(const QString &beginning);

    QList<QStringList> m_rows;
    QStringList m_chosen;
    qsizetype m_titles = 0;
    QStandardItemModel *m_offered;
    QCompleter *m_list;
};

// A text to type, or to take from a list that the window opens.
class PickField : public DropField
{
public:
    using DropField::DropField;
    std::function<void()> onOpen;

protected:
    void drop() override;
};

// Takes its text from a dialog only: a signature, several values of a list. Typing opens it, too.
class DialogField : public PickField
{
public:
    explicit DialogField(const QString &name, QWidget *parent = nullptr);

protected:
    void keyPressEvent(QKeyEvent *event) override;
};

class MemoField : public QPlainTextEdit, public Field
{
public:
    explicit MemoField(const QString &name, QWidget *parent = nullptr);

    QString text() const override { return toPlainText().trimmed(); }
    void setReadOnly(bool readOnly) override;
    bool isReadOnly() const override { return QPlainTextEdit::isReadOnly(); }

protected:
    void show(const QString &text) override { setPlainText(text); }
};

// 是 or 否.
class CheckField : public QCheckBox, public Field
{
public:
    explicit CheckField(const QString &name, const QString &caption = {}, QWidget *parent = nullptr);

    using Field::setText;
    QString text() const override;
    void setReadOnly(bool readOnly) override;
    bool isReadOnly() const override { return m_isReadOnly; }

protected:
    void show(const QString &text) override;
    void nextCheckState() override;

private:
    bool m_isReadOnly = false;
};

// Several values, stored as one text with "&" between them. Ins and Del, or its popup menu, add and remove.
class ListField : public QListWidget, public Field
{
public:
    explicit ListField(const QString &name, QWidget *parent = nullptr);

    QString text() const override;
    void setReadOnly(bool readOnly) override;
    bool isReadOnly() const override { return m_isReadOnly; }

    QStringList values() const;
    // Lets the user choose what it holds from now on; nothing when she leaves. Without it there is no 添加.
    std::function<std::optional<QStringList>()> valuesWanted;

protected:
    void show(const QString &text) override;
    void contextMenuEvent(QContextMenuEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void paintEvent(QPaintEvent *event) override;

private:
    bool mayAdd() const { return valuesWanted && !m_isReadOnly; }
    void choose();
    void removeSelected();
    bool m_isReadOnly = false;
};
