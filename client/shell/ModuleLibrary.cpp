#include "client/shell/ModuleLibrary.h"

#include "client/shell/Modules.h"
#include "platform/data/Errors.h"

#include <QCoreApplication>
#include <QFileInfo>
#include <QLibrary>

using namespace Qt::StringLiterals;

QWidget *LoadDllModule(const QString &library, Session &session, const ModuleCall &call)
{
    // Only from the program's own folder, whatever the database says.
    QLibrary file(QCoreApplication::applicationDirPath() + u'/' + QFileInfo(library).completeBaseName());
    if (!file.load())
        throw Refused(u"装载窗体失败,请重试！"_s + library);
    using CreateForm = QWidget *(*)(Session &, const ModuleCall &);
    const auto create = reinterpret_cast<CreateForm>(file.resolve("CreateForm"));
    if (!create)
        throw Refused(u"获取接口地址错误!!!"_s);
    QWidget *const window = create(session, call);
    if (!window)
        throw Refused(u"在%1中获取操作失败!!!"_s.arg(library));
    return window;
}
