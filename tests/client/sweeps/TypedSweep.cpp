#include "platform/widgets/Field.h"
#include "tests/client/sweeps/Walk.h"

#include <QAbstractButton>
#include <QAction>
#include <QPushButton>
#include <QRegularExpression>

// What is typed into a window or dialog is there after it has been saved, also the last text, which is still in its box
// then: none of it gets lost on the way into the database, and who opens the window on another client reads the same.
class TypedSweep : public QObject, Walk
{
    Q_OBJECT

    struct Typed
    {
        QString name, caption, text;
        bool isMark; // found nowhere else
    };
    QHash<QString, QList<Typed>> m_saved; // by the way that leads there
    int m_number = 0;
    QList<Typed> m_inWindow; // what the window of the menu itself has saved

    void prepare() override
    {
        m_saved.clear();
        m_inWindow.clear();
        m_number = 0;
        shop->database().runScript(R"(
            update Chain_Info_FenDian set fdID = 'FDIABC00001000' where fdID = 'FDIWWW00001000'; -- a mark of its own
            create function stored(since bigint, marks text[]) returns setof text language plpgsql as $$
            declare
                part record;
            begin
                for part in select relname from pg_class
                            where relkind = 'r' and relnamespace = 'public'::regnamespace
                              and relname !~* '^(te?mp_|s_logs|errormessage|call_done)' loop
                    return query execute format(
                        'select m from %I t, unnest($2) m where cast(cast(t.xmin as text) as bigint) >= $1 and cast(t as text) ~ (''(^|[^0-9A-Za-z+/])'' || m || ''($|[^0-9A-Za-z+/])'')',
                        part.relname) using since, marks;
                end loop;
            end $$;)");
    }

    qint64 transaction()
    {
        return shop->database()
            .run(u"select cast(cast(pg_current_xact_id() as text) as bigint) as id"_s)
            .first()
            .text(u"id")
            .toLongLong();
    }

    // A text that occurs nowhere else, as the field takes it.
    QString textFor(Field &field)
    {
        if (auto *const choice = dynamic_cast<ChoiceField *>(&field)) {
            if (choice->valuesWanted)
                choice->setValues(choice->valuesWanted()); // as when it drops down
            QStringList values;
            for (int i = 0; i < choice->count(); ++i)
                values += choice->itemText(i);
            values.removeAll(field.text());
            values.removeAll(QString());
            if (!values.isEmpty())
                return values.first();
        }
        ++m_number;
        if (dynamic_cast<const DateField *>(&field))
            return u"20%1-03-%2"_s.arg(31 + m_number / 28).arg(1 + m_number % 28, 2, 10, QChar(u'0'));
        return QString::number(7300 + m_number);
    }

    static QList<Field *> fieldsOf(QWidget &window)
    {
        QList<Field *> fields;
        for (QWidget *const each : window.findChildren<QWidget *>())
            if (Field *const field = Field::of(each); field && each->isVisible() && each->isEnabled()
                && !field->isReadOnly() && !qobject_cast<QCheckBox *>(each) && !dynamic_cast<DialogField *>(each))
                fields += field;
        return fields;
    }

    void typeInto(Field &field, QList<Typed> &typed)
    {
        field.widget()->setFocus();
        const int number = m_number;
        const QString text = textFor(field);
        press(u"Ctrl+A"_s);
        type(text);
        if (field.text() == text)
            typed += { field.name(), field.caption(), text, number != m_number };
    }

    static QAction *saving(const QWidget &window)
    {
        for (QAction *const action : window.findChildren<QAction *>())
            if (action->text().remove(u' ').startsWith(u"保存") && !action->text().contains(u"宽度")
                && action->isEnabled() && action->isVisible())
                return action;
        return nullptr;
    }

    static void save(const QWidget &window)
    {
        for (QPushButton *const button : window.findChildren<QPushButton *>())
            if (button->isDefault() && button->isVisible())
                return button->click();
        if (QAction *const action = saving(window))
            return action->trigger();
        for (QAbstractButton *const button : window.findChildren<QAbstractButton *>())
            if (button->text().contains(QRegularExpression(u"^(保 *存|确 *定|确 *认)"_s)) && button->isVisible())
                return button->click();
    }

    void see(QWidget &window) override
    {
        if (isMessage(window) || isLeaving || m_saved.contains(way()))
            return;
        const qint64 before = transaction();
        const QPointer<QWidget> still(&window);
        QList<Typed> typed;
        const QPointer<QTabWidget> pages = window.findChild<QTabWidget *>();
        for (int page = 0; still && page < (pages ? pages->count() : 1); ++page) {
            if (pages)
                pages->setCurrentIndex(page);
            for (Field *const field : fieldsOf(window))
                if (still)
                    typeInto(*field, typed);
        }
        if (typed.isEmpty() || !still)
            return;
        save(window);
        QTest::qWait(1);
        QStringList marks;
        for (const Typed &each : typed)
            if (each.isMark)
                marks += each.text;
        QStringList found;
        for (const Rows stored
             = shop->database().run(u"select distinct stored(:before, string_to_array(:marks, ' ')) as mark"_s,
                 { { u"before"_s, before }, { u"marks"_s, marks.join(u' ') } });
             const Rows::Row row : stored)
            found += row.text(u"mark");
        if (qEnvironmentVariableIsSet("WAYS"))
            qInfo().noquote() << way() << u"typed"_s << marks.size() << u"stored"_s << found.size();
        if (found.isEmpty())
            return;
        m_saved.insert(way(), typed);
        if (still && !still->isModal())
            m_inWindow = typed;
        for (const Typed &each : typed)
            if (each.isMark && !found.contains(each.text))
                fault(u"%1 %2 isn't stored"_s.arg(each.name, each.caption));
    }

    // Settings are there again; a window that begins anew is empty.
    void conclude() override
    {
        if (m_inWindow.isEmpty())
            return;
        openElsewhere([this](QWidget &window) {
            QHash<QString, QString> shown;
            for (QWidget *const each : window.findChildren<QWidget *>())
                if (const Field *const field = Field::of(each))
                    shown.insert(field->name(), field->text());
            const auto isBack = [&](const Typed &typed) { return shown.value(typed.name) == typed.text; };
            if (std::ranges::none_of(m_inWindow, isBack))
                return;
            for (const Typed &typed : std::as_const(m_inWindow))
                if (!isBack(typed))
                    fault(u"%1 %2 comes back as “%3”"_s.arg(typed.name, typed.caption, shown.value(typed.name)));
        });
    }

private slots:
    void window_data() { addWindows(); }
    void window() { walk(); }
};

QTEST_MAIN(TypedSweep)
#include "TypedSweep.moc"
