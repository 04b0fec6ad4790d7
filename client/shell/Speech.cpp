#include "client/shell/Speech.h"

#include "client/shell/Services.h"

#include <QProcess>

using namespace Qt::StringLiterals;

void speak(QObject *at, const QString &text, const std::function<void()> &failed)
{
    const TParcel request{ { u"Text"_s, text }, { u"Speed"_s, 5 }, { u"Pitch"_s, 5 }, { u"Volume"_s, 5 },
        { u"Person"_s, 0 } };
    callService(at, { .service = u"VZ_LMYUN"_s, .function = u"DllFun_LMYUN_BaiduTTS"_s, .request = request },
        [failed](const TParcel &reply) {
            const bool isThere = reply.text(u"result_message"_s) == u"成功";
            if (!isThere || !QProcess::startDetached(u"mpg123"_s, { u"-q"_s, reply.text(u"result_FilePathName"_s) }))
                failed();
        });
}
