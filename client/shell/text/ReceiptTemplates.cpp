/*
 * Writes the text templates for receipts into a till's folder and keeps them current without
 * overwriting what somebody has edited. provideTemplates() compares each file with the text it
 * should have, and isUntouched() recognises earlier texts by a hash that leaves the shop's name
 * out. renameShop() puts a new name into files that are there already. It has to look for the old
 * name exactly as it was written, so centred() and inReport() shape both the old name and the new
 * one.
 */
#include "client/shell/text/ReceiptTemplates.h"

#include "platform/data/CodePage.h"
#include "platform/data/Errors.h"
#include "platform/data/Files.h"

#include <QCryptographicHash>
#include <QDir>
#include <QDirIterator>
#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace {

// In bytes of the code page, where a Chinese character takes two.
constexpr int paperWidth = 32;

// The foot has to stay last: provideReceiptTemplates() swaps the text of the last entry for a
// slip. The sources named in the settings are also the names of the template files.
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
    { u"小票头.txt"_s, uR"(formatS('%s',[shop])
'单号：'+formatS('%s',[djbh])
'小票号：'+formatS('%s',[xiaoph])
'时间：'+formatS('%s',[rq])+' '+formatS('%s',[ontime])
'收银员：'+formatS('%s',[shky])
formatS('%s',[member])
'--------------------------------'
)"_s },
    { u"商品明细.txt"_s, uR"(formatS('%s',[spmch])
formatS('%-14s',[shpgg])+' 批号'+formatS('%s',[pihao])
formatS('%s',[shengccj])
formatS('%8s',[dj])+' x '+formatN('%4g',[shl])+formatS('%-4.4s',[dw])+formatN('%13.2f',[sshje])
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

const QString slipFoot = uR"('--------------------------------'
'应收金额'+formatN('%24.2f',[ysje])
'应付金额'+formatN('%24.2f',[sshje])
'请凭小票号到收款台付款'


)"_s;

// All templates that any program so far has written, without the shop's name. Whoever changes one adds the new one.
const QSet<QByteArray> written{ "12a0cba3", "16db9317", "174c7b31", "1835b726", "35e2707d", "3cccc99e", "3dd3cf67",
    "428f97c7", "4b7e696b", "4c290c64", "4d67901c", "519f0dd1", "5d0847d2", "62be5d61", "73fd483d", "74d72172",
    "76f9c18a", "80b5813e", "8bd4dbb1", "a3c91f20", "a63fc1c7", "a7cfb227", "b5de56b5", "d0e9a1c1", "d4fc3e76",
    "d5b52992", "da356dfb", "dc14213e", "ed5257bc", "f4542a77", "f6dfb25b", "ff9a11ff", "b1cabdf0", "5212858f",
    "55016a51", "055b7698", "87012405", "72a41c95", "dd385014" };

// Signs that mean something in a template can't stand in its texts.
QString centred(QString name)
{
    name.remove(u'+').remove(u'\'');
    // 10 bytes of name get (32 - 10) / 2 = 11 spaces; a name wider than the paper gets none.
    return QString(std::max<qsizetype>(0, paperWidth - toCodePage(name).size()) / 2, u' ') + name;
}

QString inReport(QString name) { return name.remove(u'"').replace(u'[', u"[["_s); }

// Only where a text of the report says nothing else: a short name can also stand within other words.
QString renamed(QString report, const QString &before, const QString &now)
{
    // Quotes are optional in the search and always there afterwards: text=AB becomes text="CD".
    const QRegularExpression text(u"(?<=text=)\"?%1\"?(?=\\s|$)"_s.arg(QRegularExpression::escape(inReport(before))));
    return report.replace(text, u'"' + inReport(now) + u'"');
}

} // namespace

bool isUntouched(const QByteArray &file, const QString &shopName)
{
    // Encoding, line ends and the shop's name are evened out before hashing, so that they don't
    // make a file count as changed. A file that names the shop otherwise than shopName does count
    // as changed.
    QString text = QByteArrayView(file).isValidUtf8() ? QString::fromUtf8(file) : fromCodePage(file);
    text.remove(u'\r');
    text.replace(u'\'' + centred(shopName) + u'\'', u"'{shop}'"_s);
    text.replace(u'"' + inReport(shopName) + u'"', u"\"{shop}\""_s);
    return written.contains(QCryptographicHash::hash(text.toUtf8(), QCryptographicHash::Md5).toHex().first(8));
}

void provideTemplates(const QString &folder, const QList<TextFile> &files, const QString &shopName)
{
    QDir().mkpath(folder);
    for (const TextFile &file : files) {
        const QString path = folder + u'/' + file.name, text = QString(file.text).replace(u"\n"_s, u"\r\n"_s);
        // Settings are written in UTF-8, all else in the code page.
        const QByteArray bytes = path.endsWith(u".INI") ? text.toUtf8() : toCodePage(text);
        const std::optional<QByteArray> old = readFile(path);
        if (!old || (*old != bytes && isUntouched(*old, shopName)))
            saveFile(path, bytes);
    }
}

void provideReceiptTemplates(const QString &folder, bool isSlip, const QString &shopName)
{
    QList<TextFile> all = files;
    if (isSlip)
        all.last().text = slipFoot;
    provideTemplates(folder, all, shopName);
}

void renameShop(const QString &folder, const QString &before, const QString &now)
{
    if (before.isEmpty() || before == now)
        return;
    for (QDirIterator files(folder, { u"*.txt"_s, u"*.frf"_s }, QDir::Files, QDirIterator::Subdirectories);
         files.hasNext();) {
        const QString path = files.next();
        // An unreadable file counts as empty, stays so and isn't written.
        const QByteArray was = readFile(path).value_or(QByteArray());
        QByteArray text = was;
        // The spaces are replaced along with the name: going from 10 bytes to 12 leaves 10 of them
        // instead of 11.
        if (path.endsWith(u".txt"))
            text.replace(toCodePage(centred(before)), toCodePage(centred(now)));
        else
            text = renamed(QString::fromUtf8(text), before, now).toUtf8();
        if (text != was)
            saveFile(path, text);
    }
}
