/*
 * Compares what the tables have counted before and after the commands of a window whose user has
 * just lost her rights. The first call of see() for a window types into its fields, takes the
 * rights away and keeps the counts in m_before. Later calls deal with what the commands bring up:
 * messages are clicked away, modal dialogs are filled in and confirmed through m_typist.
 * conclude() counts again and reports each table that differs.
 */
#include "platform/widgets/Field.h"
#include "tests/client/sweeps/Typist.h"
#include "tests/client/sweeps/Walk.h"

#include <QLineEdit>
#include <QPushButton>

// Who loses every right and the login while a window is open changes nothing any more, by whatever command: the shop is
// as before. But she can leave, whatever she has begun.
class ForbiddenSweep : public QObject, Walk
{
    Q_OBJECT

    using Written = QHash<QString, int>; // how many rows of each table, also those that have been taken back
    // Empty until the rights are gone. It also tells see() whether a window is the first one or
    // came up afterwards, so prepare() has to reset it.
    std::optional<Written> m_before;
    Typist m_typist;

    QString loginName() const override { return u"lza"_s; }

    void prepareShop(TestShop &original) override
    {
        // Gives the user the role admin first, so that there are rights to lose.
        original.database().run(u"insert into S_JueSe_UserList (jsID, ZhyID) "
                                "select 'admin', ZhyID from S_Info_ZhiYuan where LoginName = 'lza'"_s);
    }

    void prepare() override { m_before.reset(); }

    Written written()
    {
        Database &database = shop->database();
        database.run(u"select pg_stat_force_next_flush()"_s); // counts all that it has done until then
        Written written;
        // The sums only grow: a row that is inserted and deleted again adds 2, though the table
        // looks as before. The pattern ignores case and leaves out tables whose names begin with
        // tmp_, temp_ or one of the other three words.
        for (const Rows rows = database.run(uR"(
                 select relname as name, n_tup_ins + n_tup_upd + n_tup_del as count from pg_stat_user_tables
                 where relname !~* '^(te?mp_|s_logs|errormessage|call_done)')"_s);
             const Rows::Row row : rows)
            written.insert(row.text(u"name"), row.integer(u"count"));
        return written;
    }

    void see(QWidget &window) override
    {
        // Comes before the other checks, because a message that answers the typist must be heard
        // and not just clicked away.
        if (m_typist.isAtWork())
            return answer(window);
        if (isMessage(window)) // she means it
            return window.findChild<QPushButton *>()->click();
        if (isLeaving)
            return;
        if (m_before)
            return window.isModal() ? confirm(window) : void();
        // Typed while she still has her rights, so that the window holds something unsaved when
        // they go.
        for (QWidget *const each : window.findChildren<QWidget *>())
            if (Field *const field = Field::of(each); field && each->isVisible() && !field->isReadOnly()) {
                each->setFocus();
                type(u"1"_s);
            }
        const Values user{ { u"user"_s, session->user().id } };
        shop->database().run(u"delete from S_JueSe_UserList where ZhyID = :user"_s, user);
        shop->database().run(u"update S_Info_ZhiYuan set LoginName = '' where ZhyID = :user"_s, user);
        // Counted last, or the two statements above would themselves show up as changes.
        m_before = written();
    }

    void answer(QWidget &window)
    {
        if (isMessage(window))
            m_typist.heard += window.accessibleDescription();
        m_typist.answer(window);
    }

    // Fills in what a dialog asks for, until nobody objects.
    void confirm(QWidget &dialog)
    {
        // A click or an answer can close and delete the dialog, so it is looked at again only
        // through this pointer.
        const QPointer<QWidget> still(&dialog);
        const auto buttons = dialog.findChildren<QPushButton *>();
        const auto main = std::ranges::find_if(buttons, &QPushButton::isDefault);
        if (main == buttons.end())
            return;
        const QPointer<QPushButton> button = *main;
        m_typist.fill(dialog);
        for (auto *const line : still ? dialog.findChildren<QLineEdit *>() : QList<QLineEdit *>())
            if (!Field::of(line) && line->isVisible() && line->text().isEmpty()) {
                line->setFocus();
                type(u"1"_s);
            }
        // Ends when the dialog is gone, when mend() finds nothing to put right, or after six
        // clicks. What was heard is cleared first, so that it belongs to this click.
        for (int attempt = 0; still && still->isVisible() && button && attempt < 6; ++attempt) {
            m_typist.heard.clear();
            m_typist.meanwhile([&] { button->click(); });
            if (!still || !still->isVisible() || !m_typist.mend(dialog))
                return;
        }
    }

    bool goesOn(QWidget &) override { return !m_typist.isAtWork(); }

    void conclude() override
    {
        if (!m_before) // it didn't open
            return;
        const Written after = written();
        // A table that wasn't there before reads as 0, so a new one with rows written to it is
        // reported, too.
        for (auto each = after.cbegin(); each != after.cend(); ++each)
            if (each.value() != m_before->value(each.key()))
                fault(u"changed "_s + each.key());
    }

private slots:
    void window_data() { addWindows(); }
    void window() { walk(); }
};

QTEST_MAIN(ForbiddenSweep)
#include "ForbiddenSweep.moc"
