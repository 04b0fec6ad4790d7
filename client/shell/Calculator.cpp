#include "client/shell/Calculator.h"

#include "client/shell/Session.h"
#include "platform/data/IniFile.h"

#include <QCoreApplication>
#include <QDir>
#include <QFileInfo>
#include <QProcess>

using namespace Qt::StringLiterals;

void startCalculator(const Session &session)
{
    const QString own = session.ini().value(u"界面控制", u"计算器");
    for (const QString &program :
        { own, u"calc"_s, u"kcalc"_s, u"gnome-calculator"_s, u"galculator"_s, u"mate-calc"_s, u"xcalc"_s })
        if (!program.isEmpty() && QProcess::startDetached(program, {}))
            return;
    throw Refused(u"没有找到计算器程序。"_s);
}

static QString goodsTool() { return QCoreApplication::applicationDirPath() + u"/picture/查询调用"_s; }

QString missingGoodsTool()
{
    return QFileInfo::exists(goodsTool()) ? QString()
                                          : u"没有找到外部接口程序："_s + QDir::toNativeSeparators(goodsTool());
}

void startGoodsTool(const QString &code)
{
    if (!QProcess::startDetached(goodsTool(), { code }))
        throw Refused(missingGoodsTool());
}
