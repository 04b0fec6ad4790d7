/*
 * Plants purchase prices of 7737700.37 in the shop and then looks for numbers of that size
 * wherever the user could meet them. prepareShop() gives the role its rights and plants the
 * prices, see() checks the texts and choices of each window it is given, and wrote() does the same
 * for files. All texts go through check(), which knows a planted price by its size alone. Ordinary
 * test data must therefore stay below a million, or it would be reported as well.
 */
#include "client/documents/DocumentForm.h"
#include "platform/data/Files.h"
#include "platform/widgets/Grid.h"
#include "tests/client/sweeps/Shown.h"
#include "tests/client/sweeps/Typist.h"
#include "tests/client/sweeps/Walk.h"

#include <QComboBox>
#include <QFileInfo>
#include <QProcess>
#include <QRegularExpression>

// Who may do everything but see purchase prices finds them in no window, sum, message, paper or export. All that hangs
// on them is in the millions here, and nothing else is.
class HiddenPricesSweep : public QObject, Walk
{
    Q_OBJECT

    QString loginName() const override { return u"lza"_s; }

    void prepareShop(TestShop &original) override
    {
        // The order matters. The temporary table own holds one role of the user, and the rights
        // that follow are built on it. With session_replication_role set to replica, ordinary
        // triggers and foreign key checks don't run, so the planted values stay as written until
        // it is reset. sign() keeps the direction and the zeros: -12.5 becomes -7737700.37, 0
        // stays 0, and null stays null. The loop makes one update for each table with all its cost
        // columns; a new cost column has to join that list of names. Documents between shops get
        // the same number as their price and amount.
        original.database().runScript(R"(
            create temp table own as select r.qxID from S_Info_ZhiYuan join S_JueSe_UserList using (ZhyID)
                                     join S_JueSe_QuanXianList r using (jsID) where LoginName = 'lza' limit 1;
            insert into S_PermissionMenu (qxID, ID) select qxID, ID from own, S_MainMenu on conflict do nothing;
            delete from S_PermissionList_gnbh_CaoZuo where qxID in (select qxID from own);
            insert into S_PermissionList_gnbh_CaoZuo (qxID, gnbh, CaoZuoID)
            select qxID, gnbh, CaoZuoID from own, S_FunctionModuleList, S_Info_CaoZuo;

            update spkfk set yp_zhucang = '冷藏(2-8℃)'; -- there is a paper for them
            set session_replication_role = replica;
            do $$
            declare
                costs record;
            begin
                for costs in select table_name,
                                    string_agg(format('%1$I = sign(%1$I) * 7737700.37', column_name), ', ') as planted
                             from information_schema.columns join information_schema.tables using (table_schema, table_name)
                             where table_schema = 'public' and table_type = 'BASE TABLE' and data_type = 'numeric'
                               and column_name in ('jj', 'hshjj', 'zhjj', 'zdjj', 'zgjj', 'gebjj', 'chbdj', 'chbje', 'rkdj',
                                                   'rkje', 'chkje', 'hwje', 'hwjcer', 'psje', 'ml')
                             group by table_name loop
                    execute format('update %I set %s', costs.table_name, costs.planted);
                end loop;
            end $$;
            create temp table between_shops as select djbs from S_BillPosting where partner = 'store'; -- at cost, too
            update caogaomx set dj = sign(dj) * 7737700.37, je = sign(je) * 7737700.37
            where plh in (select plh from caogaohz where left(djbh, 3) in (select djbs from between_shops));
            update jxdjmx set dj = sign(dj) * 7737700.37, je = sign(je) * 7737700.37
            where left(djbh, 3) in (select djbs from between_shops);
            update ywmxk set dj = sign(dj) * 7737700.37, je = sign(je) * 7737700.37
            where left(djbh, 3) in (select djbs from between_shops);
            reset session_replication_role;)");
    }

    void check(const QString &text, const QString &where = {})
    {
        // Finds 7737700.37 and 7,737,700.37, but not 773770.03, which has only six digits before
        // the point, nor a long code without decimals. The look behind keeps a match from starting
        // in the middle of a number. Amounts in words are found by their 万: 柒佰柒拾叁万 has 拾叁万 in it.
        static const QRegularExpression millions(
            u"(?<![\\d.,])([1-9]\\d{6,}|[1-9]\\d{0,2}(,\\d{3}){2,})\\.\\d|[佰仟]万|[佰仟拾]\\S万"_s);
        if (text.contains(millions))
            fault(where + text.left(200).simplified());
    }

    // Below its cost.
    void sellFor(QWidget &window, const QString &price)
    {
        for (Grid *const grid : gridsOf(window)) {
            // Leaves out grids without lines, and those whose current line has no hshj to type
            // over.
            if (!grid->dataset() || grid->dataset()->isEmpty() || grid->dataset()->text(u"hshj").isEmpty())
                continue;
            grid->setFocus();
            grid->setCurrentField(u"hshj"_s);
            type(price);
            press(u"Return"_s);
        }
    }

    void see(QWidget &window) override
    {
        for (const QString &text : shownIn(window)) {
            check(text);
            if (text.contains(u"不认识的内容")) // what is withheld prints empty, without a word
                fault(text);
        }
        // Goes through all the choices of a box, not just the one it shows.
        for (const QComboBox *const box : window.findChildren<QComboBox *>()) // an order would tell it, too
            for (int choice = 0; choice < box->count(); ++choice)
                if (box->itemText(choice).contains(u"毛利") || box->itemText(choice).contains(u"进价"))
                    fault(u"offers "_s + box->itemText(choice));
        // Comes after the checks, since typing changes what the window shows.
        if (!isLeaving && dynamic_cast<const Tdj_design_frm *>(&window))
            sellFor(window, u"1"_s);
    }

    void wrote(const QString &file) override
    {
        QByteArray content = readFile(file).value();
        // A workbook isn't text, so Python prints it with one line for each row. xlrd gives
        // numbers as floats: even a whole 7737700 comes out as 7737700.0 and has the decimal that
        // check() looks for.
        if (file.endsWith(u".xls")) {
            QProcess reader;
            reader.start(u"/usr/bin/python3"_s,
                { u"-c"_s,
                    u"import sys, xlrd\n"
                    "for sheet in xlrd.open_workbook(sys.argv[1]).sheets():\n"
                    "    for row in sheet.get_rows(): print(*[cell.value for cell in row])"_s,
                    file });
            // If the reader fails, QVERIFY leaves the function here, and the test fails instead of
            // passing on an empty output.
            QVERIFY(reader.waitForFinished() && reader.exitCode() == 0);
            content = reader.readAllStandardOutput();
        }
        // Line by line, so that each line with a price is a fault of its own, marked with the kind
        // of file.
        for (const QByteArray &line : content.split('\n'))
            check(QString::fromUtf8(line), QFileInfo(file).suffix() + u": "_s);
    }

    bool seesFilled() const override { return true; }

private slots:
    void window_data() { addWindows(); }
    void window() { walk(); }
};

QTEST_MAIN(HiddenPricesSweep)
#include "HiddenPricesSweep.moc"
