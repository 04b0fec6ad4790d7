#include "platform/widgets/Field.h"
#include "tests/client/sweeps/Typist.h"
#include "tests/client/sweeps/Walk.h"

#include <QLineEdit>
#include <QPushButton>

// Who loses every right while a window is open changes nothing any more, by whatever command: the shop is as before.
class ForbiddenSweep : public QObject, Walk
{
    Q_OBJECT

    QString m_before;
    Typist m_typist;

    QString loginName() const override { return u"lza"_s; }

    void prepare() override
    {
        m_before.clear();
        shop->database().runScript(R"(
            insert into S_JueSe_UserList (jsID, ZhyID) select 'admin', ZhyID from S_Info_ZhiYuan where LoginName = 'lza';
            create function state() returns text language plpgsql as $$
            declare
                part record;
                hash bigint;
                answer text := '';
            begin
                for part in select relname from pg_class
                            where relkind = 'r' and relnamespace = 'public'::regnamespace
                              and relname !~* '^(te?mp_|s_logs|errormessage|call_done)' order by relname loop
                    execute format('select coalesce(sum(hashtextextended(cast(t as text), 0) %% 1000000007), 0) from %I t', part.relname) into hash;
                    answer := answer || part.relname || ' ' || hash || E'\n';
                end loop;
                return answer;
            end $$;)");
    }

    QString state() { return shop->database().run(u"select state() as state"_s).first().text(u"state"); }

    void see(QWidget &window) override
    {
        if (m_typist.isAtWork())
            return answer(window);
        if (isMessage(window)) // she means it
            return window.findChild<QPushButton *>()->click();
        if (isLeaving)
            return;
        if (!m_before.isEmpty())
            return window.isModal() ? confirm(window) : void();
        for (QWidget *const each : window.findChildren<QWidget *>())
            if (Field *const field = Field::of(each); field && each->isVisible() && !field->isReadOnly()) {
                each->setFocus();
                type(u"1"_s);
            }
        shop->database().run(
            u"delete from S_JueSe_UserList where ZhyID = :user"_s, { { u"user"_s, session->user().id } });
        m_before = state();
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
        if (m_before.isEmpty()) // it didn't open
            return;
        const QStringList before = m_before.split(u'\n'), after = state().split(u'\n');
        for (qsizetype i = 0; i < before.size(); ++i)
            if (before[i] != after.value(i))
                fault(u"changed "_s + before[i].section(u' ', 0, 0));
    }

private slots:
    void window_data() { addWindows(); }
    void window() { walk(); }
};

QTEST_MAIN(ForbiddenSweep)
#include "ForbiddenSweep.moc"
