#pragma once

#include <QElapsedTimer>
#include <QPointer>
#include <QString>
#include <functional>

class Database;
class QWidget;

// Work that may take long. After a second a box says what is being done and how far it is; before that nothing shows.
//
//     Progress progress(this, u"正在重算库存..."_s, Progress::CanCancel);
//     for (int i = 0; i < rows; ++i) {
//         progress.step(i, rows); // ends the work here, silently, after 取消
//         ...
//     }
//
// What is typed or scanned meanwhile arrives afterwards.
class Progress
{
public:
    enum Cancel { MustFinish, CanCancel };

    Progress(QWidget *at, const QString &what, Cancel cancel = MustFinish);
    ~Progress();
    Progress(const Progress &) = delete;
    Progress &operator=(const Progress &) = delete;

    void say(const QString &what);
    void showNow() { show(0, 0); } // where everybody waits longer
    void step(int done, int total); // total 0: nobody knows
    void waitFor(const std::function<bool()> &isThere); // an answer, say; events go on
    bool isCancelled() const { return m_isCancelled; }

    // From now on a statement that keeps the user waiting shows a box too, with 取消 unless a MustFinish is under way.
    static void watch(Database &database);
    static void giveUpAll(); // the work that they show will never end

private:
    void show(int done, int total);
    void keepKeys();
    void close();

    QPointer<QWidget> m_at;
    QString m_what;
    Cancel m_cancel;
    bool m_isCancelled = false;
    QElapsedTimer m_time;
    qint64 m_lastShown = 0;
    QPointer<class ProgressBox> m_box;
    class KeptKeys *m_keys = nullptr;
    Progress *m_outer;
};
