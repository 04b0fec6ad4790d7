#include "client/shell/text/ReceiptTemplates.h"

#include "platform/data/CodePage.h"
#include "platform/data/Errors.h"
#include "platform/data/Files.h"

#include <QDir>
#include <QDirIterator>
#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace {

constexpr int paperWidth = 32;

struct TextFile
{
    QString name;
    QString text;
};

const QList<TextFile> files{ { u"POSdevice.INI"_s, uR"([打印小票]
打印段数=4
打印段0=小票头
打印段1=商品明细
打印段2=付款方式分类汇总
打印段3=小票尾
[小票头]
数据源=小票头
[商品明细]
数据源=商品明细
[付款方式分类汇总]
数据源=付款方式分类汇总
[小票尾]
数据源=小票尾
)"_s },
    { u"小票头.txt"_s, uR"('{shop}'
'单号：'+formatS('%s',[djbh])
'小票号：'+formatS('%s',[xiaoph])
'时间：'+formatS('%s',[rq])+' '+formatS('%s',[ontime])
'收银员：'+formatS('%s',[shky])
'--------------------------------'
)"_s },
    { u"商品明细.txt"_s, uR"(formatS('%.32s',[spmch])
formatS('%-14.14s',[shpgg])+' 批号'+formatS('%.13s',[pihao])
formatS('%.32s',[shengccj])
formatN('%8g',[dj])+' x '+formatN('%4g',[shl])+formatS('%-4.4s',[dw])+formatN('%13.2f',[sshje])
)"_s },
    { u"付款方式分类汇总.txt"_s, uR"(formatS('%-16.16s',[jsfsmch])+formatN('%16.2f',[sshje])
)"_s },
    { u"小票尾.txt"_s, uR"('--------------------------------'
'原价合计'+formatN('%24.2f',[ysje])
'实收金额'+formatN('%24.2f',[sshje])
'顾客付款'+formatN('%24.2f',[shkje])
'找零'+formatN('%28.2f',[zhaol])
'谢谢惠顾，祝您健康！'


)"_s } };

// Signs that mean something in a template can't stand in its texts.
QString centred(QString name)
{
    name.remove(u'+').remove(u'\'');
    return QString(std::max<qsizetype>(0, paperWidth - toCodePage(name).size()) / 2, u' ') + name;
}

// Only where a text of the report says nothing else: a short name can also stand within other words.
QString renamed(QString report, const QString &before, const QString &now)
{
    const auto written = [](QString name) { return name.remove(u'"').replace(u'[', u"[["_s); };
    const QRegularExpression text(u"(?<=text=)\"?%1\"?(?=\\s|$)"_s.arg(QRegularExpression::escape(written(before))));
    return report.replace(text, u'"' + written(now) + u'"');
}

} // namespace

void provideReceiptTemplates(const QString &folder, const QString &shopName)
{
    QDir().mkpath(folder);
    for (const TextFile &file : files) {
        const QString path = folder + u'/' + file.name;
        if (QFile::exists(path))
            continue;
        QString text = file.text;
        text.replace(u"{shop}"_s, centred(shopName)).replace(u"\n"_s, u"\r\n"_s);
        saveFile(path, path.endsWith(u".INI") ? text.toUtf8() : toCodePage(text));
    }
}

void renameShop(const QString &folder, const QString &before, const QString &now)
{
    if (before.isEmpty() || before == now)
        return;
    for (QDirIterator files(folder, { u"*.txt"_s, u"*.frf"_s }, QDir::Files, QDirIterator::Subdirectories);
         files.hasNext();) {
        const QString path = files.next();
        const QByteArray was = readFile(path).value_or(QByteArray());
        QByteArray text = was;
        if (path.endsWith(u".txt"))
            text.replace(toCodePage(centred(before)), toCodePage(centred(now)));
        else
            text = renamed(QString::fromUtf8(text), before, now).toUtf8();
        if (text != was)
            saveFile(path, text);
    }
}
