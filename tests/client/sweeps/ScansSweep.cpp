/*
 * Types four codes, each ended with Return, into the places of a window that Tab can reach, and
 * compares the change counters of the tables before and after each place. see() takes a first
 * reading from stored(), gets the places from placesIn(), and uses the reading after one place as
 * the one before the next, so that a fault names the place that caused it. A code that closes the
 * window ends the visit at once. In the dialog of a record a box mustn't keep the code either,
 * unless it has the property acceptsScans.
 */
#include "client/basedata/MasterList.h"
#include "client/basedata/RecordDialog.h"
#include "client/basedata/tables/QuickEntry.h"
#include "client/basedata/tables/TableEditor.h"
#include "platform/widgets/Field.h"
#include "platform/widgets/KeptKeys.h"
#include "tests/client/sweeps/Walk.h"

#include <QAbstractButton>
#include <QTableView>

// Whatever has the focus in a window, an article, a card or a telephone number that is scanned there is no text and no
// answer: nothing is stored by it, and the window can still be left. In the dialog of a record it stays in no box but
// those that keep codes.
class ScansSweep : public QObject, Walk
{
    Q_OBJECT

    const QString nobodys = u"6901234567892"_s; // a barcode that no article has

    struct Place
    {
        QPointer<QWidget> widget;
        int column = -1; // of a list
    };

    // Each table with its changes, but for what is still being worked on.
    QStringList stored()
    {
        // PostgreSQL sends a session's pending counts only now and then; this makes it send them
        // at the next chance, so that the reading has the writes of this connection, too.
        shop->database().run(u"select pg_stat_force_next_flush()"_s);
        QStringList tables;
        for (const Rows rows = shop->database().run(uR"(
                 select relname || ' ' || n_tup_ins + n_tup_upd + n_tup_del as changes from pg_stat_user_tables
                 where relname !~* '^(te?mp_|s_logs|errormessage|call_done)')"_s);
             const Rows::Row row : rows)
            tables += row.text(u"changes");
        return tables;
    }

    static QList<Place> placesIn(const QWidget &window)
    {
        QList<Place> places;
        for (QWidget *const each : window.findChildren<QWidget *>()) {
            if (!each->isVisible() || !each->isEnabled() || !(each->focusPolicy() & Qt::TabFocus))
                continue;
            const auto *const cells = qobject_cast<QTableView *>(each);
            const bool hasRows = cells && cells->model() && cells->model()->rowCount() > 0;
            // A list without rows can still have the focus, so it is one place, with column -1.
            if (!hasRows)
                places += { each };
            // The first row stands for the whole list. Its first column is taken even when it is
            // read-only, the others only when they can be edited: of four columns with the last
            // one editable, 0 and 3 become places.
            for (int column = 0; hasRows && column < cells->model()->columnCount(); ++column)
                if (column == 0 || cells->model()->index(0, column).flags().testFlag(Qt::ItemIsEditable))
                    places += { each, column };
        }
        return places;
    }

    static bool isRecord(const QWidget &window)
    {
        return dynamic_cast<const TPublicInfoGridAdd *>(&window) || dynamic_cast<const TInfo_BaseData_kslr *>(&window);
    }

    void see(QWidget &window) override
    {
        if (isLeaving || (window.isModal() && !isRecord(window)))
            return;
        QStringList before = stored();
        const QPointer<QWidget> still(&window);
        for (const Place &place : placesIn(window)) {
            for (const QString &code : { u"6999002000108"_s, u"7WWW00003"_s, u"12000001023"_s, nobodys }) {
                // An earlier code may have hidden or destroyed it, and then the codes left have
                // nowhere to go.
                if (!place.widget || !place.widget->isVisible())
                    break;
                wake(window);
                place.widget->setFocus();
                if (auto *const cells = qobject_cast<QTableView *>(place.widget); cells && place.column >= 0)
                    cells->setCurrentIndex(cells->model()->index(0, place.column));
                if (qEnvironmentVariableIsSet("WAYS"))
                    qInfo().noquote() << code << u"into"_s << place.widget->metaObject()->className()
                                      << place.widget->objectName() << place.widget->accessibleName() << place.column;
                type(code);
                press(u"Return"_s);
                (void)QTest::qWaitFor([] { return !KeptKeys::isTyping(); });
                QTest::qWait(1);
                if (!still)
                    return fault(u"a scan closes the window"_s);
                if (const Field *const field = place.widget ? Field::of(place.widget) : nullptr; field
                    && isRecord(window) && field->text().contains(code)
                    && !place.widget->property("acceptsScans").isValid())
                    fault(u"a scan stays in "_s + field->name());
            }
            // An entry is a table's name and its sum of changes. After one write “spkfk 12” has
            // become “spkfk 13”, a text that the earlier reading doesn't contain.
            const QStringList now = stored();
            for (const QString &table : now)
                if (!before.contains(table) && place.widget)
                    fault(u"a scan into %1 %2 changes %3"_s.arg(
                        QString::fromLatin1(place.widget->metaObject()->className()), place.widget->objectName(),
                        table.section(u' ', 0, 0)));
            before = now;
        }
    }

    bool goesOn(QWidget &window) override
    {
        return dynamic_cast<TPublicInfo *>(&window) || dynamic_cast<TInfo_BaseData_Frm *>(&window);
    }

private slots:
    void window_data() { addWindows(); }
    void window() { walk(); }
};

QTEST_MAIN(ScansSweep)
#include "ScansSweep.moc"
