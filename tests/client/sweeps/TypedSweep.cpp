/*
 * Types marks, texts that can be found again, into windows and dialogs, has them saved and looks
 * for them in the database, the log and a second client. see() decides by the state of the sweep
 * what is done with a window, again() judges a text given to a dialog with a single box, and
 * conclude() leaves a window with its text unsaved. They share m_typist, whose marks and places
 * are those of the latest typing. prepare() must run first, since it makes m_typist and the SQL
 * functions that stored(), askLog() and changeTogether() call.
 */
#include "client/chooser/Chooser.h"
#include "client/documents/DocumentForm.h"
#include "client/documents/SavedDocuments.h"
#include "client/shell/BillRedisplay.h"
#include "platform/widgets/Field.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/Page.h"
#include "tests/client/sweeps/Bills.h"
#include "tests/client/sweeps/Walk.h"

#include <QAbstractButton>
#include <QAction>
#include <QApplication>
#include <QPushButton>
#include <QRegularExpression>
#include <QScopedValueRollback>
#include <QTabWidget>

// What is typed into a window or dialog is there after it has been saved, also the last text, which is still in its box
// then: none of it gets lost on the way into the database, and who opens the same on another client reads the same.
// When the save is refused, all of it is still on the screen. And when a colleague has changed a text meanwhile, hers
// stays: another one without a word, the same one until it is saved again.
class TypedSweep : public QObject, Walk
{
    Q_OBJECT

    struct Saved
    {
        // The typed texts that tell which row is meant. Of a window that isn't a dialog they are
        // those in its cells only, and there may be none.
        QStringList marks;
        Content content;
        bool isRecord; // found by a row of the window's list
        // The tab that lookElsewhere() turns to before it looks for anything.
        int page;
        // The number of a transaction, not a time: rows whose xmin is at least this have been
        // written since.
        qint64 since;
    };
    QStringList m_done; // windows that have been typed into
    QHash<QString, QString> m_refusals; // what they said last
    QStringList m_saved; // those that have stored something
    QStringList m_begunToLeave;
    QList<Typist::Place> m_kept; // where the window of the menu stores what is typed
    // Set only while lookElsewhere() is at work, to an object that lives no longer than that call.
    // As long as it is set, see() compares windows instead of typing into them.
    const Saved *m_wanted = nullptr; // on the other client
    // It outlasts the other client's window, because check() reads it afterwards: a text that is
    // back in its field counts as stored even if the search in the tables hasn't found it.
    Content m_back; // what has come back there
    std::unique_ptr<Typist> m_typist;

    void prepare() override
    {
        m_done.clear();
        m_refusals.clear();
        m_saved.clear();
        m_begunToLeave.clear();
        m_kept.clear();
        m_typist = std::make_unique<Typist>();
        // closeTyping() closes the client's main window and shows it again, and Qt must not end
        // the application in between.
        QApplication::setQuitOnLastWindowClosed(false);
        // The updates prepare data that the typing needs. The functions after them go through the
        // tables that have counted inserts or updates, so a table whose counts haven't been sent
        // yet is passed over; that is why stored() has them sent first.
        shop->database().runScript(R"(
            update Chain_Info_FenDian set fdID = 'FDIABC00001000' where fdID = 'FDIWWW00001000'; -- a mark of its own
            update mchk set businessscope = (select string_agg(distinct businessscope, '&') from spkfk), -- deals in all
                            cgyfkye = 9999999, xsyfkye = 9999999;
            update S_Info_ZhiYuan set LoginName = '', isno_czy = '否' -- somebody who may get a login
            where ZhyID = (select min(ZhyID) from S_Info_ZhiYuan where LoginName not in ('yxm', 'lza'));
            update Base_Info_Card set CardCode = '01010001' where CardID = (select min(CardID) from Base_Info_Card);
            update spkfk set dw = '克'; -- any part of it is sold
            create function stored(since bigint, marks text[], others text) returns setof text language plpgsql as $$
            declare
                part record;
            begin
                for part in select relname from pg_stat_user_tables where n_tup_ins + n_tup_upd > 0 and relname !~* others loop
                    return query execute format(
                        'select m from %I t, unnest($2) m where cast(cast(t.xmin as text) as bigint) >= $1 and cast(t as text) ~ (''(^|[^0-9A-Za-z+/])'' || m || ''($|[^0-9A-Za-z+/])'')',
                        part.relname) using since, marks;
                end loop;
            end $$;
            create function written(since bigint, others text) returns setof text language plpgsql as $$
            declare
                part record;
            begin
                for part in select relname from pg_stat_user_tables where n_tup_ins + n_tup_upd > 0 and relname !~* others loop
                    return query execute format(
                        'select %L::text from %1$I t where cast(cast(t.xmin as text) as bigint) >= $1 limit 1', part.relname)
                        using since;
                end loop;
            end $$;
            create function retype(since bigint, old text, new text, others text) returns void language plpgsql as $$
            declare
                part record;
            begin
                for part in select relname, attname, exists (
                                select from pg_attribute m where m.attrelid = relid and m.attname = 'lastmodifydatetime') as dated
                            from pg_stat_user_tables join pg_attribute on attrelid = relid
                            where n_tup_ins + n_tup_upd > 0 and relname !~* others and atttypid = 'text'::regtype loop
                    execute format('update %I t set %I = $3 %s where cast(cast(t.xmin as text) as bigint) >= $1 and %2$I = $2',
                        part.relname, part.attname, case when part.dated then ', LastModifyDateTime = now() + interval ''1 minute''' end)
                        using since, old, new;
                end loop;
            end $$;)");
    }

    // Asking gives the transaction a number even if it writes nothing, and one that begins to
    // write later gets a higher one. So this must be called before the step that is watched. The
    // number includes an epoch and xmin doesn't: the two can be compared as long as the cluster is
    // in its first epoch, below 2^32 transactions.
    qint64 transaction()
    {
        return shop->database()
            .run(u"select cast(cast(pg_current_xact_id() as text) as bigint) as id"_s)
            .first()
            .text(u"id")
            .toLongLong();
    }

    enum class In { Books, Sheets, AlsoWork }; // also what a workstation prepares, or a document that is still written
    // Gives the pattern of the tables that don't count. For Books it is
    // “^(te?mp_|s_logs|errormessage|call_done)”, Sheets lets temp_ count but not tmp_, and
    // AlsoWork lets both count. The log is left out for all three, since it may quote a mark,
    // which would then pass for stored.
    static QString othersThan(In which)
    {
        const QString work = which == In::Books ? u"te?mp_|"_s : which == In::Sheets ? u"tmp_|"_s : QString();
        return u"^(%1s_logs|errormessage|call_done)"_s.arg(work);
    }

    // Returns the marks that stand in rows written since then, each once. Rows are read as they
    // are now, so a text that has been overwritten or deleted again isn't found. A mark must not
    // touch a letter, a digit, + or /: 7301 is found in “(7301,a)”, but not in 17301. The marks
    // travel as one text that is split at blanks, so none may contain a blank.
    QStringList stored(qint64 since, const QStringList &marks, In which = In::Books)
    {
        shop->database().run(
            u"select pg_stat_force_next_flush()"_s); // what has been written to is counted from then on
        QStringList found;
        for (const Rows rows
             = shop->database().run(u"select distinct stored(:since, string_to_array(:marks, ' '), :others) as mark"_s,
                 { { u"since"_s, since }, { u"marks"_s, marks.join(u' ') }, { u"others"_s, othersThan(which) } });
             const Rows::Row row : rows)
            found += row.text(u"mark");
        return found;
    }

    // Whatever was written, the log says where, or what.
    void askLog(qint64 since)
    {
        QTest::qWait(1); // for what is told soon
        session->database().run(u"select"_s); // and goes aside
        const Rows lines = shop->database().run(uR"(
            select RunModuleName as window, UserOperation as said from S_Logs
            where cast(cast(xmin as text) as bigint) >= :since and UserOperation <> '开始进入')"_s,
            { { u"since"_s, since } });
        QStringList said;
        bool isTold = false;
        for (const Rows::Row line : lines) {
            said += line.text(u"window") + u": "_s + line.text(u"said");
            // One entry is enough, if its window is part of the way that led here or if it quotes
            // a mark.
            if (way().contains(line.text(u"window")) || std::ranges::any_of(m_typist->marks, [&](const QString &mark) {
                    return line.text(u"said").contains(mark);
                }))
                isTold = true;
        }
        // With WAYS in the environment the sweep tells what it does and finds, also where nothing
        // is at fault.
        if (qEnvironmentVariableIsSet("WAYS"))
            qInfo().noquote() << way() << u"logged"_s << said.join(u'|');
        if (isTold)
            return;
        // No entry fits, which matters only if something was written: written() names the tables
        // that have at least one row since then, without the work tables.
        QStringList written;
        for (const Rows::Row each : shop->database().run(u"select written(:since, :others) as name"_s,
                 { { u"since"_s, since }, { u"others"_s, othersThan(In::Books) } }))
            written += each.text(u"name");
        if (!written.isEmpty())
            fault(u"the log doesn't tell who wrote "_s + written.join(u' '));
    }

    // The commands that store what is typed: of a dialog its main one, in a window there may be several.
    static QList<QAbstractButton *> saving(const QWidget &window)
    {
        static const QRegularExpression leaves(u"^(退 ?出|取 ?消|关 ?闭)"_s);
        // “保存” and “单据保存” match, “保存草稿” doesn't: the look-ahead refuses a label that goes on with
        // 宽度 or 草稿.
        static const QRegularExpression saves(u"^(单据|添加)?(保存|记账|确定|确认)(?!.*(宽度|草稿))"_s);
        QList<QAbstractButton *> found;
        for (auto *const button : window.findChildren<QAbstractButton *>()) {
            const auto *const main = qobject_cast<QPushButton *>(button);
            if (!button->isVisible() || !button->isEnabled())
                continue;
            // The default button of a dialog is the whole answer, even if others were found before
            // it. If its label is one for leaving, it has to match as any other button does.
            if (main && main->isDefault() && window.isModal() && !main->text().contains(leaves))
                return { button };
            // Labels may be spaced out, so “保 存” has to be read as “保存”.
            if (button->text().remove(u' ').contains(saves))
                found += button;
        }
        return found;
    }

    // Clicks what saving() finds, and turns the tabs for it if the window is a front of its own
    // and no dialog. Without tabs the loop runs once. A click may close the window: the guarded
    // buttons turn null then, and so does pages, whose bound falls to 1, so that the loop ends
    // before the window is touched again.
    void save(QWidget &window)
    {
        const QPointer<QTabWidget> pages
            = !window.isModal() && &frontOf(window) == &window ? window.findChild<QTabWidget *>() : nullptr;
        for (int page = 0; page < (pages ? qMax(1, pages->count()) : 1); ++page) {
            if (pages)
                pages->setCurrentIndex(page); // each may have a save of its own
            for (const QPointer<QAbstractButton> button : saving(window))
                if (button)
                    m_typist->meanwhile([&] { button->click(); });
        }
    }

    // Windows that come up during the typist's work or on the other client belong to that step,
    // and the walk doesn't go on from them.
    bool goesOn(QWidget &) override { return !m_typist->isAtWork() && !m_wanted; }

    // The order of the cases matters. A window that comes up while the typist works must be
    // answered, and one on the other client compared, before a later case could type into it. Then
    // come the cashier's window, a dialog with a single box, one to escape from, typing and
    // saving, and last a window that has nothing to save with. m_done allows a window to be typed
    // into once and a dialog twice.
    void see(QWidget &window) override
    {
        static const QRegularExpression paper(u"^(打印预览|报表设计)"_s); // no page is that long
        const QString kind = way().section(u" > "_s, -1);
        // The kind is the last step of the way, “B” of “A > B”. A dialog whose title is no longer
        // its kind has gone on to a later page and isn't begun anew.
        const bool isLaterPage = window.isModal() && !window.windowTitle().isEmpty() && kind != window.windowTitle();
        if (isMessage(window))
            m_typist->heard += window.accessibleDescription();
        if (m_typist->isAtWork())
            m_typist->answer(window);
        else if (m_wanted)
            compare(window);
        else if (const std::optional<Cashier> cashier = cashierAt(window, shop->database());
                 cashier && !m_done.contains(kind))
            m_done += kind, sell(window, *cashier);
        else if (QLineEdit *const box = isLeaving ? nullptr : onlyBoxOf(window))
            answerTyping(*box, kind);
        else if (!isLeaving && window.isModal() && !isMessage(window) && m_toLeave.contains(kind))
            escape(window, kind);
        else if (!isLeaving && !isLaterPage && !isMessage(window) && !dynamic_cast<Chooser *>(&window)
            && !window.windowTitle().contains(paper) && m_done.count(kind) < (window.isModal() ? 2 : 1)
            && !saving(window).isEmpty()) { // a new record, an old one
            // After a no the window is gone and must not be used any more. Its kind isn't in
            // m_done yet, so the one opened again can still have its turn, and m_begunToLeave
            // keeps it from being left this way twice.
            if (!window.isModal() && !m_begunToLeave.contains(kind) && !staysOpen(window, kind))
                return;
            m_done += kind, typeAndSave(window, kind);
        } else if (!isLeaving && !window.isModal() && !isMessage(window) && !m_done.contains(kind) && m_kept.isEmpty()
            && !window.windowTitle().contains(paper)) { // only left
            // Filling it only finds out the places here. conclude() opens the window again and
            // types into them anew.
            m_done += kind;
            m_typist->marks.clear();
            m_typist->fill(window);
            m_kept = m_typist->places;
        }
    }

    // What still stands in a box of the bill counts when it is paid or put aside.
    void sell(QWidget &window, const Cashier &cashier)
    {
        // Pairs each place with each end of a bill and types a new number every time, so that one
        // found in the tables belongs to this pair alone.
        int number = 10;
        for (const Typist::Place &place : cashier.places)
            for (const Cashier::End &end : cashier.ends) {
                // The numbers go 11, 12 and so on to 19, then 21. In dj the first is typed as
                // 97.11, elsewhere as 0.11.
                number += number % 10 == 9 ? 2 : 1; // 0.2 is shown without its 0
                const QString where = place.field + place.column,
                              typed = (where == u"dj" ? u"97.%1"_s : u"0.%1"_s).arg(number);
                wake(*client);
                cashier.takeGoods();
                // Taken after the goods, so that what is written for them doesn't count as stored
                // by the end.
                const qint64 before = transaction();
                if (!m_typist->type(window, place, typed))
                    fault(u"nothing can be typed into "_s + where);
                m_typist->heard.clear();
                m_typist->meanwhile([&] { end.work(); });
                const bool isStored = !stored(before, { typed }, In::AlsoWork).isEmpty();
                if (qEnvironmentVariableIsSet("WAYS"))
                    qInfo().noquote() << end.name << where << typed << (isStored ? u"stored"_s : u"gone"_s)
                                      << m_typist->heard.join(u'|');
                // An end that counts must have stored the number, and one that doesn't must not
                // have: either mismatch is a fault.
                if (isStored != end.counts)
                    fault(end.name + (end.counts ? u" ignores "_s : u" leaves "_s) + where);
                if (!cashier.isDone())
                    fault(end.name + u" leaves the goods"_s);
            }
    }

    // A text that a command asks for is the command's when Enter confirms it, and nobody's when she leaves.
    struct Asked
    {
        QString mark;
        qint64 since = 0;
        bool counts = false;
    };
    // answerTyping() sets it and again() takes it away. Until then no second dialog is answered,
    // since its text would replace the one still to be judged.
    std::optional<Asked> m_asked;
    bool m_isAgain = false;
    QStringList m_confirmed, m_left; // kinds of dialogs
    // typeAndSave() fills it with dialogs that have taken much, and escape() takes them out when
    // they come up again.
    QHash<QString, QList<Typist::Place>> m_toLeave; // with what can be typed into

    // Gives the box only if the dialog has exactly one that is visible, belongs to no Field and
    // can be written to, with its text readable, and if there is no grid. Otherwise it gives null,
    // and see() goes on to its other cases.
    static QLineEdit *onlyBoxOf(const QWidget &window)
    {
        QLineEdit *only = nullptr;
        // The exchange returns the box found before: null for the first visible one, which is
        // kept, and not null for the second, which ends the search.
        for (QLineEdit *const each : window.findChildren<QLineEdit *>())
            if (each->isVisible() && std::exchange(only, each))
                return nullptr;
        const bool isAsked = window.isModal() && only && !Field::of(only) && gridsOf(window).isEmpty();
        return isAsked && only->echoMode() == QLineEdit::Normal && !only->isReadOnly() ? only : nullptr;
    }

    // The first dialog of a kind is confirmed with Return, the next one left with Escape, and
    // later ones are passed over. Whether the text has been stored is judged by again().
    void answerTyping(QLineEdit &box, const QString &kind)
    {
        if (m_left.contains(kind) || m_asked)
            return;
        const bool counts = !m_confirmed.contains(kind);
        (counts ? m_confirmed : m_left) += kind;
        const QPointer<QLineEdit> still(&box);
        m_typist->heard.clear();
        // Values in braces are evaluated from left to right: the text is typed first and the
        // number taken then, so only what the key causes to be stored counts.
        m_asked = { m_typist->answerWith(box), transaction(), counts };
        m_typist->meanwhile([&] { press(counts ? u"Return"_s : u"Escape"_s); });
        // The box still stands, so this was no answer. Nothing is judged, and the kind isn't tried
        // with Escape either.
        if (still && still->isVisible()) // it wants something else
            m_asked.reset(), m_left += kind;
    }

    // Says whether another round is needed. After a text was confirmed it is, so that the same
    // dialog can be left with Escape.
    bool again() override
    {
        if (m_typist->isAtWork())
            return false;
        if (const std::optional<Asked> asked = std::exchange(m_asked, {})) {
            const bool isStored = !stored(asked->since, { asked->mark }, In::AlsoWork).isEmpty();
            if (qEnvironmentVariableIsSet("WAYS"))
                qInfo().noquote() << way() << u"asked"_s << (asked->counts ? u"confirmed"_s : u"left"_s)
                                  << (isStored ? u"stored"_s : u"gone"_s);
            if (isStored && !asked->counts)
                fault(u"Esc leaves the text"_s);
            // A message is excuse enough: the command may refuse a text, but not lose it silently.
            if (!isStored && asked->counts && m_typist->heard.isEmpty())
                fault(u"Enter loses the text"_s);
            return asked->counts;
        }
        // Dialogs to escape from get one more round. The first call says yes and sets m_isAgain,
        // the next one drops those that haven't come up and says no, so they can't keep the walk
        // going for ever.
        if (m_isAgain)
            m_toLeave.clear(); // it has opened no such dialog
        return m_isAgain = !m_toLeave.isEmpty();
    }

    static bool isMuch(const QList<Typist::Place> &typed) // more than an answer
    {
        // Three places are much, and so is a single one without a field name, which only has a
        // column. Two fields are not.
        return typed.size() > 2 || std::ranges::any_of(typed, [](const auto &place) { return place.field.isEmpty(); });
    }

    // A dialog that takes much asks before Esc loses it.
    void escape(QWidget &dialog, const QString &kind)
    {
        // Types into the places that were remembered when such a dialog was saved, and tries to
        // leave. It has to ask; after staying, all texts must be as before, and after it is closed
        // for good the mark must be nowhere.
        const QPointer<QWidget> still(&dialog);
        m_typist->places = m_toLeave.take(kind);
        m_left += kind;
        const qint64 before = transaction();
        const QString mark = m_typist->typeOn(dialog);
        if (mark.isEmpty())
            return;
        const Content content = contentOf(dialog);
        m_typist->heard.clear();
        m_typist->stays = true;
        const bool isInCell = std::ranges::any_of(
            gridsOf(dialog), [](Grid *grid) { return grid->isAncestorOf(QApplication::focusWidget()); });
        m_typist->meanwhile([&] { isInCell ? void(dialog.close()) : press(u"Escape"_s); }); // there it only undoes
        m_typist->stays = false;
        const bool isAsked = !m_typist->heard.isEmpty();
        if (qEnvironmentVariableIsSet("WAYS"))
            qInfo().noquote() << way() << u"escaped with"_s << content.key(mark)
                              << (isAsked ? u"asked"_s : u"not asked"_s);
        // The mark may have been stored, or handed to the window that the dialog was opened from.
        const auto isThere = [&] {
            return !stored(before, { mark }, In::AlsoWork).isEmpty()
                || contentOf(*client, Of::All).values().contains(mark);
        };
        if (!still || !still->isVisible())
            return fault((isThere() ? u"Esc keeps "_s : u"Esc loses "_s) + content.key(mark) + u" unasked"_s);
        compare(u"staying changes"_s, content, contentOf(dialog));
        m_typist->meanwhile([&] { dialog.close(); }); // now she means it
        if ((!still || !still->isVisible()) && isThere())
            fault(u"Esc keeps "_s + content.key(mark));
    }

    // Who begins to leave with her first text still in its box, and stays, saves what she would have saved without it.
    // One that lets her go at once is opened again.
    bool staysOpen(QWidget &window, const QString &kind)
    {
        // Noted before anything is tried, so that a window that goes is left like this only once.
        // Returns whether it is still there; if not, a new one has been opened.
        m_begunToLeave += kind;
        const QPointer<QWidget> still(&window);
        m_typist->places.clear();
        // Only text fields that can be written to are offered to the typist. If nothing gets
        // typed, there is nothing to lose, and the window counts as staying.
        eachField(frontOf(window), [&](Field &field) {
            if (dynamic_cast<TextField *>(&field) && !field.isReadOnly())
                m_typist->places += { field.name(), {} };
        });
        if (m_typist->typeOn(window).isEmpty())
            return true;
        auto *const tabs = client->findChild<QTabWidget *>(u"rzpgcntrl_Main"_s);
        m_typist->heard.clear();
        m_typist->stays = true;
        // The window may leave the key alone or go at once. If it is still there, the cross of its
        // tab is tried as well.
        m_typist->meanwhile([] { press(u"Alt+Q"_s); });
        if (still)
            m_typist->meanwhile([&] { emit tabs->tabCloseRequested(tabs->currentIndex()); });
        m_typist->stays = false;
        if (qEnvironmentVariableIsSet("WAYS"))
            qInfo().noquote() << way() << (still ? u"stays"_s : u"goes"_s) << m_typist->heard.join(u'|');
        if (!still)
            openAgain();
        return still;
    }

    // Fills the window and saves it until that succeeds, the window is gone or mend() finds
    // nothing more to change, at most 20 times. After fill() one more text is typed with typeOn(),
    // the last mark, which is saved from its box. The outcome goes to m_saved or m_refusals for
    // conclude(), to m_toLeave for escape(), and after a success to check().
    void typeAndSave(QWidget &window, const QString &kind)
    {
        static const QRegularExpression isDone(u"成功|完毕|完成"_s);
        const QPointer<QWidget> still(&window);
        const bool isDialog = window.isModal();
        // From before any typing, while “before” is taken anew ahead of each save. The first finds
        // all that this visit has stored, the second what a single save has.
        const qint64 start = transaction();
        m_typist->marks.clear();
        m_typist->fill(window);
        if (still)
            m_typist->typeOn(window);
        if (!isDialog) {
            m_kept = m_typist->places;
            m_refusals.insert(kind, {}); // its text is typed in dialogs, if anywhere
        }
        for (int attempt = 0; still && attempt < 20 && !m_typist->marks.isEmpty(); ++attempt) {
            Content content = contentOf(window);
            // The cells are kept apart, because only they can tell later which row of a window was
            // typed into.
            const Content cells = contentOf(window, Of::Cells);
            // What follows another field may change without being typed into, so it isn't expected
            // to stay.
            for (const QString &key : m_typist->following)
                content.remove(key);
            const qint64 before = transaction();
            // A refusal by the database leaves a row in ErrorMessage. One more than before the
            // save outweighs any sign of success.
            const auto refusals = [this] { return shop->database().run(u"select from ErrorMessage"_s).count(); };
            const int refusalsBefore = refusals();
            m_typist->heard.clear();
            save(window);
            const QStringList found = stored(start, m_typist->marks); // some are stored as soon as they are left
            const QString said = m_typist->heard.join(u' ');
            // Three signs will do: the last mark is stored, any mark is in a row newer than this
            // save, or a message tells of success. An early mark alone won't, since it may have
            // been stored when its box was left.
            const bool isSaved = refusals() == refusalsBefore // by the database
                && (found.contains(m_typist->marks.last()) || !stored(before, m_typist->marks).isEmpty()
                    || said.contains(isDone));
            if (qEnvironmentVariableIsSet("WAYS"))
                qInfo().noquote() << way() << u"typed"_s << m_typist->marks.size() << u"stored"_s << found.size()
                                  << content.values().filter(QRegularExpression(u"^7[345]..$"_s)).join(u' ') << u":"_s
                                  << found.join(u' ') << (isSaved ? u""_s : u"refused"_s) << m_typist->heard.join(u'|');
            const bool isGone = isDialog && (!still || !still->isVisible()); // for the window that it was opened from
            // Here the dialog is known to open and to take much, so a further round can try to
            // escape from it, unless its kind has been left already.
            if ((isGone || (isDialog && isSaved)) && isMuch(m_typist->places) && !m_left.contains(kind))
                m_toLeave.insert(kind, m_typist->places);
            if (isSaved) {
                m_saved += kind;
                askLog(before);
                // Sheets lets documents that are still being written count as stored, but not the
                // tmp_ tables.
                return check(still, before, content, cells, stored(start, m_typist->marks, In::Sheets));
            }
            // A window that keeps silent and shows no mark offers nothing to search for, so it is
            // taken as saved, as is a dialog that has gone.
            const bool hasNoMark = !isDialog && said.isEmpty() && marksIn(content).isEmpty(); // to be found by
            if (isGone || hasNoMark) {
                m_saved += kind;
                return;
            }
            // The refusal is kept for conclude(), which reports it only if no later attempt saves
            // this kind.
            m_refusals.insert(kind, u"refused "_s + m_typist->heard.join(u' '));
            if (still)
                compare(u"a refusal changes"_s, content, contentOf(window));
            if (!still || !m_typist->mend(window))
                return;
        }
    }

    // Looks for what was typed wherever it should be after a save. The content is a copy, because
    // fields that are still unsaved are taken out of it. A mark is missing only if it is neither
    // in found nor back under its own key on the other client: a text that is stored in another
    // form is still shown as it was typed.
    void check(
        const QPointer<QWidget> &window, qint64 since, Content content, const Content &cells, const QStringList &found)
    {
        if (const auto *const page = dynamic_cast<const Page *>(window.data()); page && page->hasChanges())
            eachField(*window, [&](const Field &field) { // what another command stores is still asked about
                if (field.hasChanges())
                    content.remove(keyOf(field));
            });
        const auto *const pages = window ? window->findChild<QTabWidget *>() : nullptr;
        const bool isRecord = !window || window->isModal();
        if (!isRecord)
            m_kept = m_typist->places;
        if (auto *const form = dynamic_cast<Tdj_design_frm *>(window.data()))
            readDocument(form->document().definition(), since, content, cells);
        m_back.clear();
        if (window && isRecord) // before the other client opens anything, since that would stand over it
            m_typist->meanwhile([&] { window->close(); });
        // With a dialog still in front the other client isn't opened; m_back is then what
        // readDocument() left in it, or empty.
        if (!QApplication::activeModalWidget())
            lookElsewhere(
                { marksIn(isRecord ? content : cells), content, isRecord, pages ? pages->currentIndex() : 0, since });
        // Nothing but marks is in found, so a date that the window filled in itself doesn't count
        // here.
        for (auto each = content.cbegin(); each != content.cend(); ++each)
            if (each.key().endsWith(u"rq") && found.contains(each.value()))
                fault(u"%1 takes what is no date"_s.arg(each.key()));
        for (auto each = content.cbegin(); each != content.cend(); ++each)
            if (m_typist->marks.contains(each.value()) && !found.contains(each.value())
                && m_back.value(each.key()) != each.value())
                fault(u"%1 isn't stored"_s.arg(each.key()));
    }

    QStringList marksIn(const Content &content)
    {
        QStringList marks = content.values();
        marks.removeIf([this](const QString &text) { return !m_typist->marks.contains(text); });
        return marks;
    }

    // Keys that are no longer there are passed over, since another window may show fewer of them.
    // Who needs them to be there has to check that as well, as readDocument() does.
    void compare(const QString &what, const Content &content, const Content &now)
    {
        for (auto each = content.cbegin(); each != content.cend(); ++each)
            if (now.contains(each.key()) && !isSame(each.value(), now.value(each.key())))
                fault(u"%1 %2: “%3” becomes “%4”"_s.arg(what, each.key(), each.value(), now.value(each.key())));
    }

    void compare(QWidget &window)
    {
        m_back = contentOf(window, Of::All);
        if (m_wanted->marks.isEmpty()) // nothing says which row was typed into
            for (const QString &key : contentOf(window, Of::Cells).keys())
                m_back.remove(key);
        compare(u"on another client"_s, m_wanted->content, m_back);
        changeTogether(window);
    }

    // Types a text into the other client's window, changes a stored one behind its back and then
    // saves. If both are in the same place, the save must say so; if not, it must go through
    // without a word. Either way the colleague's text must still be stored afterwards.
    void changeTogether(QWidget &window)
    {
        const Saved saved = *m_wanted;
        const auto *const pages = window.findChild<QTabWidget *>();
        if (saved.isRecord && pages && pages->currentIndex() + 1 < pages->count())
            return; // they are all compared first
        // Without a button that saves nothing is typed, and the attempt ends below.
        const QString own = saving(window).isEmpty() ? QString() : m_typist->typeOn(window), hers = u"7299"_s;
        const QString place = contentOf(window).key(own);
        if (own.isEmpty() || place.isEmpty())
            return;
        const QString before = saved.content.value(place);
        // Chooses one of the two cases for this way. An even hash gives the case of different
        // places with SEED 0 or unset, and that of the same place with SEED 1. Only a field that
        // held a mark can be met at all.
        const bool meets
            = m_typist->marks.contains(before) && (qHash(way()) + qEnvironmentVariableIntValue("SEED")) % 2 == 1;
        // When they should meet, only the mark that stood in this place may be changed, otherwise
        // only the others. The loop changes nothing more once hers is stored, so one mark is
        // enough.
        for (const QString &mark : marksIn(saved.content))
            if (stored(saved.since, { hers }).isEmpty() && (mark == before) == meets)
                try {
                    // retype() replaces the mark where it is the whole value of a text column, in
                    // rows written since the save. If the table has a lastmodifydatetime, it is
                    // set a minute ahead of now.
                    shop->database().run(u"select retype(:since, :old, :new, :others)"_s,
                        { { u"since"_s, saved.since }, { u"old"_s, mark }, { u"new"_s, hers },
                            { u"others"_s, othersThan(In::Books) } });
                } catch (const Refused &) {
                    continue; // she can't change that either
                }
        // Nothing could be changed for her, so this save would prove nothing.
        if (stored(saved.since, { hers }).isEmpty())
            return;
        m_typist->heard.clear();
        save(window);
        const QStringList now = stored(saved.since, { own, hers });
        if (qEnvironmentVariableIsSet("WAYS"))
            qInfo().noquote() << way() << u"together"_s << place << now.join(u' ') << m_typist->heard.join(u'|');
        if (!now.contains(hers))
            fault(u"takes back what a colleague has changed"_s);
        if (m_typist->heard.join(u' ').contains(u"刚被别人") != meets)
            fault((meets ? u"overwrites without a word "_s : u"quarrels about "_s) + place);
    }

    // The document that has been saved last, on another client.
    void readDocument(const Definition &definition, qint64 since, const Content &content, const Content &cells)
    {
        // Reads the document in two ways on another client: first its line in the list of saved
        // documents, then all of it in the window that shows it again.
        OtherClient other(*this);
        // Takes documents whose row is at least as new as the save and whose djbh begins with the
        // prefix of this definition.
        const Rows saved
            = SavedDocuments(other.session, definition.type())
                  .list(u"cast(cast(h.xmin as text) as bigint) >= %1 and starts_with(h.djbh, '%2')"_s.arg(since).arg(
                            definition.prefix()),
                      {});
        if (saved.isEmpty())
            return fault(u"the document isn't found"_s);
        // The list can be compared only where it has a column by the last word of the key, “b” for
        // “a b”. Cells are left out, since they aren't part of a line for the whole document.
        Content listed;
        for (const QString &key : content.keys())
            if (const QString name = key.section(u' ', -1); saved.has(name) && !cells.contains(key))
                listed.insert(key, plain(saved.first().text(name)));
        compare(u"in the list of documents"_s, content, listed);
        other.window->openModule(u"CaXun_recur_Frm"_s, u"单据再现"_s, saved.first().text(u"djbh"));
        QTest::qWait(1);
        auto *const pages = other.window->findChild<QTabWidget *>(u"rzpgcntrl_Main"_s);
        QWidget &view = *pages->currentWidget();
        goTo(view, marksIn(content));
        m_back = contentOf(view, Of::All);
        compare(u"in the saved document"_s, content, m_back);
        // compare() is silent about keys that are missing, so a mark is looked for here once more.
        // It may stand under another key, but not be absent.
        for (auto each = content.cbegin(); each != content.cend(); ++each)
            if (m_typist->marks.contains(each.value()) && !m_back.contains(each.key())
                && !m_back.values().contains(each.value()))
                fault(u"the saved document has no "_s + each.key());
    }

    // Settings are there again, records where they are listed; a window that begins anew is empty.
    void lookElsewhere(const Saved &saved)
    {
        openElsewhere([&](QWidget &window) {
            // It has to be set before a record is opened: its dialog comes to see(), which
            // compares it only because of this.
            const QScopedValueRollback wanted(m_wanted, &saved);
            if (auto *const pages = window.findChild<QTabWidget *>())
                pages->setCurrentIndex(saved.page);
            Grid *const list = goTo(window, saved.marks);
            if (saved.isRecord && list)
                openRecord(window, *list);
            else if (isBack(saved.content, contentOf(window, Of::All)))
                compare(window);
        });
    }

    // One mark under its old key is enough to show that the window has loaded what was saved.
    bool isBack(const Content &content, const Content &now) const
    {
        return std::ranges::any_of(m_typist->marks, [&](const QString &mark) {
            const QString key = content.key(mark);
            return !key.isEmpty() && now.value(key) == mark;
        });
    }

    // Makes the row current that has most of them.
    static Grid *goTo(QWidget &window, const QStringList &marks)
    {
        // Rows without a mark can't win, and of equal ones the first does: with 1, 3 and 3 marks
        // it is the second row. If there is no mark anywhere, the result is null and no row is
        // moved to.
        qsizetype most = 0;
        Grid *best = nullptr;
        for (Grid *const grid : gridsOf(frontOf(window))) {
            Dataset *const rows = grid->dataset();
            for (int row = 0; rows && row < rows->count(); ++row) {
                qsizetype found = 0;
                for (int column = 0; column < rows->columns().size(); ++column)
                    found += marks.contains(plain(rows->textAt(row, column))) ? 1 : 0;
                if (found <= most)
                    continue;
                most = found;
                best = grid;
                rows->moveTo(row);
            }
        }
        return best;
    }

    static void openRecord(QWidget &window, Grid &list)
    {
        // Return goes to what has the focus. It is needed where the window has no action for
        // editing.
        list.setFocus();
        for (QAction *const action : window.findChildren<QAction *>())
            if (action->text().contains(u"编辑") || action->text().contains(u"修改"))
                return action->trigger();
        press(u"Return"_s);
    }

    // The same with the box still open when the window is left: then it is stored, or she is asked and may stay.
    void conclude() override
    {
        // A refusal with a message is a fault unless its kind was saved in the end. An empty one
        // stands for a window whose texts may belong to its dialogs, so it is a fault only if
        // nothing was saved at all.
        for (auto each = m_refusals.cbegin(); each != m_refusals.cend(); ++each)
            if (!m_saved.contains(each.key()) && (!each.value().isEmpty() || m_saved.isEmpty()))
                fault(u"nothing can be saved in %1: %2"_s.arg(each.key(), each.value()));
        if (m_kept.isEmpty())
            return;
        m_typist->places = m_kept;
        // Both ways of leaving get a window opened anew, since the one before may be closed or
        // changed by then. They type into the places in m_kept again.
        for (const auto &leaves : { &TypedSweep::closeTyping, &TypedSweep::discardTyping })
            if (const QPointer<QWidget> window = openAgain())
                (this->*leaves)(window);
    }

    void lookAtAnotherTab()
    {
        auto *const tabs = client->findChild<QTabWidget *>(u"rzpgcntrl_Main"_s);
        const int own = tabs->currentIndex();
        // Goes to the first tab and back. The short waits let the events of one change be worked
        // off before the next.
        for (const int tab : { 0, own }) {
            tabs->setCurrentIndex(tab);
            QTest::qWait(1);
        }
    }

    // Leaves with a text still in its box: to another tab and back, by closing the client but
    // staying, and at last by closing the tab. In the end the text must have been stored unasked,
    // or asked about and not stored.
    void closeTyping(const QPointer<QWidget> &window)
    {
        const qint64 before = transaction();
        const QString mark = m_typist->typeOn(*window);
        if (mark.isEmpty())
            return;
        const Content content = contentOf(*window);
        if (content.key(mark).isEmpty())
            return fault(u"what is typed vanishes at once, the focus is on “%1” in “%2”"_s.arg(
                QApplication::focusWidget() ? QApplication::focusWidget()->objectName() : QString(),
                QApplication::activeWindow() ? QApplication::activeWindow()->windowTitle() : QString()));
        m_typist->meanwhile([&] { lookAtAnotherTab(); });
        if (!window)
            return fault(u"another tab closes it"_s);
        compare(u"another tab changes"_s, content, contentOf(*window));
        m_typist->heard.clear();
        m_typist->stays = true;
        m_typist->meanwhile([&] { client->close(); }); // with Alt+F4, which asks whether she means it
        // The client's own question comes in any case, so only a second message can be about the
        // text.
        const bool isAsked = m_typist->heard.size() > 1;
        if (isAsked && window)
            compare(u"staying changes"_s, content, contentOf(*window));
        m_typist->stays = false;
        // The client may have closed, and its tabs are needed once more. Tab 0 is left open.
        client->show();
        if (auto *const tabs = client->findChild<QTabWidget *>(u"rzpgcntrl_Main"_s); tabs->currentIndex() > 0)
            m_typist->meanwhile([&] { emit tabs->tabCloseRequested(tabs->currentIndex()); }); // by its cross
        const bool isStored = !stored(before, { mark }, In::AlsoWork).isEmpty();
        if (qEnvironmentVariableIsSet("WAYS"))
            qInfo().noquote() << u"closed with"_s << content.key(mark) << (isAsked ? u"asked"_s : u"not asked"_s)
                              << (isStored ? u"kept"_s : u"gone"_s);
        if (!isAsked && !isStored)
            fault(u"closing loses %1"_s.arg(content.key(mark)));
        if (isAsked && isStored)
            fault(u"%1 is stored in spite of her"_s.arg(content.key(mark)));
    }

    // Uses the first visible button for deleting the document while a text is still in its box.
    // The text must then be neither stored nor shown. A window without such a button is only
    // closed.
    void discardTyping(const QPointer<QWidget> &window)
    {
        static const QRegularExpression discards(u"^删除单据"_s);
        for (auto *const button : window->findChildren<QAbstractButton *>()) {
            if (!button->text().contains(discards) || !button->isVisible())
                continue;
            const qint64 before = transaction();
            const QString mark = m_typist->typeOn(*window);
            m_typist->meanwhile([&] { button->click(); });
            // With nothing typed or the window gone there is nothing to look for in it.
            if (mark.isEmpty() || !window)
                break;
            if (!stored(before, { mark }, In::AlsoWork).isEmpty() || contentOf(*window).values().contains(mark))
                fault(u"%1 leaves what was typed"_s.arg(button->text()));
            break;
        }
        if (window)
            m_typist->meanwhile([&] { window->close(); });
    }

private slots:
    void window_data() { addWindows(); }
    void window() { walk(); }
};

QTEST_MAIN(TypedSweep)
#include "TypedSweep.moc"
