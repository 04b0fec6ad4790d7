// The window of goods, with 50,000 of them: opened, all listed, searched with each key that is typed.

#include "bench/BenchClient.h"
#include "bench/GoodsShop.h"
#include "client/basedata/BaseData.h"
#include "client/basedata/MasterList.h"
#include "client/shell/Modules.h"
#include "platform/widgets/Grid.h"

#include <QLineEdit>

int main(int argc, char **argv)
{
    const BenchApplication application(argc, argv);
    const GoodsShop shop;
    BenchClient client(shop.connection());
    Database &database = client.database;
    Modules modules;
    registerBaseData(modules);
    const auto bare = [&](const QString &sql) { return measured([&](int) { database.run(sql); }); };

    const ModuleCall call{ .function = {}, .caption = {}, .parameter = u"spkfk"_s };
    std::unique_ptr<TPublicInfo> list;
    const double opened = measured([&](int) {
        list.reset(static_cast<TPublicInfo *>(modules.find(u"FrmInfo_ShangPin"_s)->make(client.session, call)));
        list->resize(1170, 674);
        list->show();
        list->repaint();
    });
    report(u"open the window"_s, opened, bare(u"select * from spkfk where beactive = '是' order by spbh limit 25"_s));

    const double all = measured([&](int) {
        list->table().openAll(list->rows());
        list->grid().repaint();
    });
    report(u"list all goods"_s, all, bare(u"select * from spkfk where beactive = '是' order by spbh"_s));
    QTextStream(stdout) << u"memory with them open"_s.leftJustified(44)
                        << QString::number(megabytes()).rightJustified(8) << " MB\n";

    const QString id = list->rows().textAt(25000, u"spid");
    report(u"one of them edited"_s, measured([&](int) {
        list->rows().refreshRow({ { u"spid"_s, id } });
        list->grid().repaint();
    }),
        bare(u"select * from spkfk where spid = '%1'"_s.arg(id)));

    auto *const wanted = list->findChild<QLineEdit *>(u"cxtxtdt_Find"_s);
    for (const QString &text :
        { u"b"_s, u"bl"_s, u"blf"_s, u"blf1234"_s, u"布洛"_s, u"布洛芬12"_s, u"6900000012345"_s }) {
        const double found = measured([&](int) {
            wanted->setText(text);
            emit wanted->textEdited(text);
            list->grid().repaint();
        });
        report(u"find "_s + text, found,
            bare(u"select * from spkfk where beactive = '是' and (spbh ilike '%%1%' or spmch ilike '%%1%' or zjm ilike "
                 u"'%%1%' "
                 "or sptm = '%1') order by spbh limit 100"_s.arg(text)));
    }
    return 0;
}
