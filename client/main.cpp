#include "client/ShopDatabase.h"
#include "platform/data/DataFolder.h"
#include "platform/data/Dataset.h"
#include "platform/data/IniFile.h"
#include "platform/widgets/CellDelegate.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Message.h"

#include <QApplication>
#include <QTableView>

using namespace Qt::StringLiterals;

namespace {

// Handlers catch their own exceptions. What slips through ends here and not the program.
class Application : public QApplication
{
public:
    using QApplication::QApplication;

    bool notify(QObject *receiver, QEvent *event) override
    {
        bool handled = false;
        guarded(activeWindow(), [&] { handled = QApplication::notify(receiver, event); });
        return handled;
    }
};

} // namespace

int main(int argc, char **argv)
{
    Application application(argc, argv);
    applyLook(application);
    setMessageTitle(u"药品经营管理系统"_s);

    std::optional<ShopDatabase> shop;
    const bool isOpen = guarded(nullptr, [&] { shop.emplace(IniFile(dataFolder() + u"/Software_Set.ini"_s)); });
    if (!isOpen)
        return application.exec(); // until the message has been read

    Dataset goods(shop->database());
    QTableView window;
    window.setItemDelegate(new CellDelegate(&window));
    window.setWindowTitle(u"商品资料"_s);
    window.resize(1100, 640);
    guarded(nullptr, [&] {
        goods.open(u"select spbh as 商品编号, spmch as 商品名称, shpgg as 规格, dw as 单位, shpchd as 生产厂商, lshj as 零售价 from spkfk order by spbh"_s);
        window.setModel(&goods);
    });
    window.show();
    return application.exec();
}
