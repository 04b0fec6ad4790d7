#include "client/shell/Speech.h"

#include "client/shell/Services.h"

#include <QCoreApplication>
#include <QDateTime>
#include <QFileInfo>
#include <QProcess>
#include <QTimer>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

void speak(QObject *at, const QString &text, const std::function<void()> &failed)
{
    const TParcel request{ { u"Text"_s, text }, { u"Speed"_s, 5 }, { u"Pitch"_s, 5 }, { u"Volume"_s, 5 },
        { u"Person"_s, 0 } };
    const QDateTime since = QDateTime::currentDateTimeUtc().addSecs(-1); // files know the time less exactly
    callService(at, { .service = u"VZ_LMYUN"_s, .function = u"DllFun_LMYUN_BaiduTTS"_s, .request = request },
        [failed, since](const TParcel &reply) {
            const QString file = reply.text(u"result_FilePathName"_s);
            const QFileInfo sound(file);
            if (reply.text(u"result_message"_s) != u"成功" || sound.suffix().toLower() != u"mp3" || !sound.exists()
                || sound.lastModified() < since) // others stay where they are
                return failed();
            // It goes on when the window closes, and takes the sound away afterwards.
            auto *const player = new QProcess(qApp);
            const auto end = [player, file] {
                QFile::remove(file);
                player->deleteLater();
            };
            QObject::connect(player, &QProcess::finished, player, end);
            QObject::connect(player, &QProcess::errorOccurred, player, [end](QProcess::ProcessError error) {
                if (error == QProcess::FailedToStart)
                    end();
            });
            QTimer::singleShot(15s, player, &QProcess::kill); // without a sound card it would try for ever
            player->start(u"mpg123"_s, { u"-q"_s, file });
        });
}
