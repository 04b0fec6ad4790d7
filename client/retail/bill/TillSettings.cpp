#include "client/retail/bill/TillSettings.h"

#include "client/retail/bill/BillHead.h"
#include "client/retail/bill/FirstTemplates.h"
#include "client/retail/bill/OpenBillNote.h"
#include "client/shell/Rights.h"
#include "client/shell/Session.h"
#include "client/shell/text/ReceiptTemplates.h"
#include "client/worksheet/Hold.h"
#include "platform/data/DataFolder.h"
#include "platform/data/FileLock.h"
#include "platform/data/Files.h"
#include "platform/data/Format.h"
#include "platform/data/IniFile.h"

#include <QDir>
#include <QFile>

using namespace Qt::StringLiterals;

// All windows of a client share it. The file knows at once that its owner has died; the server, which tells the other
// tills who is there, may take a while.
struct TakenTill
{
    static std::shared_ptr<TakenTill> by(Session &session, const QString &file) // nothing when another client has it
    {
        static QHash<QString, std::weak_ptr<TakenTill>> all; // of this process
        if (const std::shared_ptr<TakenTill> known = all.value(file).lock())
            return &known->owner == &session ? known : nullptr;
        const auto taken = std::make_shared<TakenTill>(session, file);
        if (!taken->lock.take())
            return {};
        all[file] = taken;
        return taken;
    }
    TakenTill(Session &session, const QString &file)
        : owner(session)
        , lock(file)
        , hold(session.database())
    {
    }

    Session &owner;
    FileLock lock;
    Hold hold;
    int notices = 0; // when no other computer was this till
};

namespace {

const QString reconnected = u"remembered"_s; // the channel counts that, too
constexpr QStringView till = u"系统控制", work = u"业务控制", shown = u"界面控制", owner = u"所属数据库";

// Of this computer's tills the first has 款台标识, the next one 款台标识2.
QString tillKey(int number) { return number == 1 ? u"款台标识"_s : u"款台标识%1"_s.arg(number); }

// LSA, or the next one that no other till of the shop has: the counter of its shifts is the first to come.
QString freeTill(Database &database)
{
    for (char16_t row = u'S'; row <= u'Z'; ++row)
        for (char16_t letter = u'A'; letter <= u'Z'; ++letter) {
            const QString name = QString(u'L') + QChar(row) + QChar(letter);
            const Rows taken = database.run(uR"(
                insert into maxbh (biaoshi) select 'X' || :till
                where not exists (select from tmp_pos_mast where sktid = :till)
                  and not exists (select from retmast where sktid = :till)
                on conflict do nothing returning biaoshi)"_s,
                { { u"till"_s, name } });
            if (!taken.isEmpty())
                return name;
        }
    throw Refused(u"没有空闲的款台标识，请在本机的 POSdevice.INI 里填写"_s);
}

// Whoever sets up a till reads it there.
const QString explained = uR"(; 收款台的设置。修改以后重新打开收款窗口生效。行首有分号的是说明。
[系统控制]
; 三位，每个收款台不同，例如 LSA、LSB。本机同时打开几个客户端时，其余的是 款台标识2、款台标识3，自动填写
款台标识=
; 显示在收款窗口和小票上的店名
客户名称=
缺省记帐ID=

[业务控制]
; 超过时不能录入，防止把条码扫到数量或单价里
最大数量保护=
最大单价保护=
收款后焦点去向=
; 以下填写 是 或 否
打印小票=
打印前提示=
; 是：用报表模板打印；否：用文本小票打印
使用万能打印=
自动提交=
取消回车自动收款=

[打印机]
; LPT1、COM1、/dev/usb/lp0，或系统里打印机的名称（用 lpstat -e 查看）
端口=

[钱箱]
; 留空表示没有钱箱。钱箱接在小票打印机上时，端口与打印机相同
设备类型=
端口=LPT1

[顾客显示牌]
; 留空表示没有
设备类型=
端口=COM1

[默认值]
; 部门管理里的名称，其他名称不起作用
部门=
; 保存的商品组合归在哪个货位：货位管理里的内码
货位ID=
)"_s;

Query departmentNamed(const QString &name)
{
    return { u"select bm from bmdoc where bm = :name and beactive = '是' limit 1"_s, { { u"name"_s, name } } };
}

// One that 部门管理 knows; reports would miss what another one has sold.
QString departmentOf(const Session &session, const QString &name)
{
    const QList<Rows> known = session.database().recallTogether({ departmentNamed(name) });
    return known.first().isEmpty() ? u"零售部"_s : name;
}

QString shopName(const Session &session)
{
    return session.branch().company.isEmpty() ? session.branch().name : session.branch().company;
}

// Tells the databases apart in which a computer has sold, and is the same in one that was read back from a backup.
const QString begun = u"select CreateDateTime from S_Info_ZhiYuan where ZhyID = 'admin'"_s;
QString shopKey(Database &database) { return database.recall(begun).first().text(u"CreateDateTime"); }

// A till that was tried in the example shop, say, is a new one in the shop's own database.
void moveToShop(Session &session, const QString &folder, const QString &file)
{
    IniFile devices(file);
    const QString before = devices.value(till, owner), now = shopKey(session.database());
    if (before == now)
        return;
    if (!before.isEmpty()) {
        renameShop(folder, devices.value(till, u"客户名称"), shopName(session));
        devices.set(till.toString(), u"客户名称"_s, shopName(session));
        devices.set(till.toString(), u"款台标识"_s, freeTill(session.database()));
        for (const QString &note : QDir(folder).entryList({ u'*' + OpenBillNote::file }))
            QFile::remove(folder + u'/' + note); // here another bill may have that number
        for (int number = 2; !devices.value(till, tillKey(number)).isEmpty(); ++number)
            devices.set(till.toString(), tillKey(number), {});
    }
    devices.set(till.toString(), owner.toString(), now);
    devices.save();
}

// So that a new till sells and prints at once.
void setUp(Session &session, const RetailProfile &profile, const QString &folder)
{
    const QString shop = shopName(session);
    provideReceiptTemplates(folder, profile.endsAsSlip, shop);
    const QString file = folder + u"/POSdevice.INI"_s;
    const QByteArray receipts = readFile(file).value_or(QByteArray()).replace("\r\n", "\n"); // what they are made of
    saveFile(file, explained.toUtf8() + receipts);
    IniFile ini(file);
    const auto set = [&](QStringView section, const QString &key, const QString &value) {
        ini.set(section.toString(), key, value);
    };
    set(till, u"款台标识"_s, freeTill(session.database()));
    set(till, u"客户名称"_s, shop);
    set(till, owner.toString(), shopKey(session.database()));
    set(till, u"缺省记帐ID"_s, u"FDID"_s);
    set(work, u"最大数量保护"_s, u"5000"_s);
    set(work, u"最大单价保护"_s, u"5000"_s);
    set(work, u"收款后焦点去向"_s, u"mx.spbh"_s);
    set(work, u"打印小票"_s, u"是"_s);
    set(work, u"打印前提示"_s, u"是"_s);
    set(work, u"使用万能打印"_s, u"否"_s);
    set(work, u"自动提交"_s, u"是"_s);
    set(work, u"取消回车自动收款"_s, u"否"_s);
    set(u"打印机", u"端口"_s, u"LPT1"_s);
    set(u"默认值", u"部门"_s, u"零售部"_s);
    ini.save();
}

// One that a full disk or a power cut has spoilt would make this till another one. Its receipts come first, its own
// settings right after them.
bool isSetUp(const QString &file)
{
    const QByteArray text = readFile(file).value_or(QByteArray());
    if (text.trimmed().isEmpty()) {
        QFile::remove(file);
        return false;
    }
    const IniFile devices(file);
    const auto has = [&](QStringView section) { return !devices.section(section).isEmpty(); };
    if (has(till) || has(work) || has(u"打印机"))
        return true;
    if (has(u"打印小票"))
        return false;
    const QString spoilt = file + u".bad"_s;
    QFile::remove(spoilt);
    QFile::rename(file, spoilt);
    throw Refused(u"收款台的设置文件已损坏，改名为 %1。\n再次打开收款窗口会重新建立它，"
                  "之后请检查款台标识、打印机、钱箱和顾客显示牌的设置。"_s.arg(QDir::toNativeSeparators(spoilt)));
}

// The address of another computer that sells as this till. An old connection of this one may still be there, too.
QString otherComputer(Database &database, const QString &hold)
{
    return database
        .run(uR"(
            select coalesce(host(client_addr), '数据库服务器') as place from pg_locks join pg_stat_activity using (pid)
            where locktype = 'advisory' and datname = current_database()
              and (cast(classid as bigint) << 32 | cast(objid as bigint)) = hashtextextended(:hold, 0)
              and client_addr is distinct from inet_client_addr())"_s,
            { { u"hold"_s, hold } })
        .first()
        .text(u"place");
}

QString holdOf(const TillSettings &settings) { return u"till "_s + settings.tillId; }
QString fileOf(const TillSettings &settings) { return QDir::toNativeSeparators(settings.folder + u"/POSdevice.INI"_s); }

QString secondTill(Session &session, const TillSettings &settings)
{
    const QString other = otherComputer(session.database(), holdOf(settings));
    return other.isEmpty() ? QString()
                           : u"另一台电脑（%1）正在用款台标识 %2 收款，两台电脑不能是同一个款台。\n"
                             "请在本机的 %3 里填写另一个款台标识；如果网络刚才断过，请一分钟后再试。"_s.arg(
                                 other, settings.tillId, fileOf(settings));
}

// The first till of this computer that no other client has.
void takeTill(Session &session, IniFile &devices, TillSettings &settings)
{
    for (settings.number = 1;; ++settings.number) {
        const QString key = tillKey(settings.number);
        settings.tillId = devices.value(till, key, settings.number == 1 ? u"LSA"_s : QString()).trimmed().toUpper();
        settings.taken = TakenTill::by(session, settings.folder + u'/' + settings.ownFile(u"client.lock"_s));
        if (!settings.taken)
            continue;
        if (settings.tillId.isEmpty() && settings.number > 1) {
            settings.tillId = freeTill(session.database());
            devices.set(till.toString(), key, settings.tillId);
            devices.save();
        }
        if (settings.tillId.size() != 3)
            throw Refused(
                u"款台标识位数必须为三位，例如：LSA,也不能为空\n请在本机的 %1 里更正"_s.arg(fileOf(settings)));
        if (!settings.taken->hold.take(holdOf(settings))) {
            if (const QString refusal = secondTill(session, settings); !refusal.isEmpty())
                throw Refused(refusal);
        } else if (settings.taken.use_count() == 1) {
            session.database().runAside({ u"select clear_till(:till)"_s, { { u"till"_s, settings.tillId } } });
        }
        settings.taken->notices = session.database().notices(reconnected);
        break;
    }
    settings.tills = { settings.tillId };
    for (int number = 1; !devices.value(till, tillKey(number)).isEmpty(); ++number)
        settings.tills += devices.value(till, tillKey(number)).trimmed().toUpper();
}

} // namespace

void atDevice(const TillSettings &settings, const std::function<void()> &work)
try {
    work();
} catch (Refused &refused) { // a slip station has a file of its own
    refused.text.replace(u"POSdevice.INI"_s, fileOf(settings));
    throw;
}

QString takenMeanwhile(Session &session, const TillSettings &settings)
{
    const int notices = session.database().notices(reconnected);
    if (notices == settings.taken->notices)
        return {};
    const QString warning = secondTill(session, settings);
    if (warning.isEmpty())
        settings.taken->notices = notices;
    return warning;
}

QString TillSettings::ownFile(const QString &name) const
{
    return number == 1 ? name : QString::number(number) + u' ' + name;
}

void takeSettingsOfComputer(const Session &session, const RetailProfile &profile, TillSettings &settings)
{
    const auto text
        = [&](QStringView key, const QString &usual) { return session.ini().value(shown, key, usual).trimmed(); };
    const auto isYes = [&](QStringView key, const QString &usual) { return text(key, usual) == u"是"_s; };
    const QString yes = u"是"_s, no = u"否"_s;
    settings.blocksBelowCost = isYes(u"零售收款零售价低于成本价拦截", no);
    settings.warnsBelowCost = isYes(u"零售收款零售价低于成本价提示", yes);
    settings.showsCost = isYes(u"零售收款零售价低于成本价显示成本价", no) && maySeeCost(session);
    settings.needsTeam = !profile.prescribes;
    settings.keepsToCase = !profile.prescribes && isYes(u"零售拦截处方药", yes);
    settings.blocksPrescription = settings.keepsToCase && !profile.endsAsSlip; // else the cashier asks for it
    settings.printPromptDefault = text(u"打印前提示默认按钮", u"不打印"_s);
    settings.printsHerbsInBatch = isYes(u"零售中药购买多副是否控制打印", no);
    settings.defaultSeller = text(u"销售员", u"系统管理员"_s);
    settings.keepsChosenSeller = isYes(u"零售收款增加商品后是否更新销售员", no);
    settings.asksSupervisorForEachReturn = isYes(u"零售退货每单提示高级口令", yes);
    settings.showsAllSellers = isYes(u"零售按F2选择销售员全部显示", no);
}

TillSettings readTillSettings(Session &session, const RetailProfile &profile)
{
    const QString folder = dataFolder() + u'/' + profile.settingsFolder, file = folder + u"/POSdevice.INI"_s;
    QDir().mkpath(folder);
    FileLock alone(folder + u"/POSdevice.lock"_s); // the other clients of this computer wait for a file that is whole
    alone.await();
    session.database().recallTogether( // what follows will ask for
        { { begun }, departmentNamed(IniFile(file).value(u"默认值", u"部门").trimmed()), BillHead::cashier(session) });
    if (isSetUp(file)) {
        const QString shop = IniFile(file).value(till, u"客户名称");
        provideReceiptTemplates(folder, profile.endsAsSlip, shop);
        dropUntouchedReports(folder, shop);
        moveToShop(session, folder, file);
    } else {
        setUp(session, profile, folder);
    }
    IniFile devices(file);
    const auto text = [&](QStringView section, QStringView key, const QString &usual = {}) {
        return devices.value(section, key, usual).trimmed();
    };
    const auto isYes = [&](QStringView section, QStringView key, const QString &usual) {
        return text(section, key, usual) == u"是"_s;
    };
    const auto number = [&](QStringView section, QStringView key, double usual) {
        const QString value = typedNumber(text(section, key));
        return value.isNull() ? usual : value.toDouble();
    };
    const QString yes = u"是"_s, no = u"否"_s;

    TillSettings settings{ .folder = folder,
        .shopName = text(till, u"客户名称", u"药店零售POS系统"_s),
        .maxQuantity = number(work, u"最大数量保护", 5000),
        .maxPrice = number(work, u"最大单价保护", 5000),
        .focusAfterCheckout = text(work, u"收款后焦点去向", u"mx.spbh"_s),
        .printerPort = text(u"打印机", u"端口", u"LPT1"_s),
        .printsReceipt = isYes(work, u"打印小票", no),
        .asksBeforePrinting = isYes(work, u"打印前提示", yes),
        .printsByTemplate = isYes(work, u"使用万能打印", no),
        .cashBoxType = text(u"钱箱", u"设备类型"),
        .cashBoxPort = text(u"钱箱", u"端口", u"LPT1"_s),
        .displayType = text(u"顾客显示牌", u"设备类型"),
        .displayPort = text(u"顾客显示牌", u"端口", u"COM1"_s),
        .submitsAtOnce = isYes(work, u"自动提交", yes),
        .enterPays = !isYes(work, u"取消回车自动收款", no),
        .account = text(till, u"缺省记帐ID", u"FDID"_s),
        .locationId = text(u"默认值", u"货位ID"),
        .location = text(u"默认值", u"货位"),
        .department = departmentOf(session, text(u"默认值", u"部门")) };
    takeSettingsOfComputer(session, profile, settings);
    takeTill(session, devices, settings);
    return settings;
}
