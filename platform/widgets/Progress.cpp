#include "platform/widgets/Progress.h"

#include "platform/data/Database.h"
#include "platform/data/Soon.h"
#include "platform/widgets/KeptKeys.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Message.h"

#include <QApplication>
#include <QDialog>
#include <QLabel>
#include <QPainter>
#include <QProgressBar>
#include <QPushButton>
#include <QTimer>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

namespace {

constexpr int patience = 1000; // milliseconds before the box appears
constexpr int longWait = 5000; // more than people expect of a statement
constexpr int betweenLooks = 50; // at the user's keys

Progress *innermost = nullptr;

// The one that was shown or turned to last. Right after that, and after another box has closed, none is active yet.
class WindowInFront : public QObject
{
public:
    WindowInFront() { qApp->installEventFilter(this); }

    static QWidget *find()
    {
        static auto *const watcher = new WindowInFront;
        if (QWidget *const active = watcher->m_last ? nullptr : QApplication::activeWindow())
            watcher->m_last = active;
        return watcher->m_last && watcher->m_last->isVisible() ? watcher->m_last.data() : nullptr;
    }

protected:
    bool eventFilter(QObject *object, QEvent *event) override
    {
        if (event->type() == QEvent::Show || event->type() == QEvent::WindowActivate)
            if (auto *const window = qobject_cast<QWidget *>(object); window && window->isWindow()
                && window->windowType() != Qt::Popup && window->windowType() != Qt::ToolTip
                && window->objectName() != u"progress")
                m_last = window;
        return false;
    }

private:
    QPointer<QWidget> m_last;
};

// What was typed before somebody cancels is void with it.
void forgetKeys(QWidget *at)
{
    constexpr qsizetype shortestCode = 6;
    QStringList codes = KeptKeys::forgetAll().split(u'\r');
    codes.removeIf([](const QString &each) { return each.size() < shortestCode; });
    if (!codes.isEmpty())
        tellSoon(at, u"操作已取消。等待时扫描的没有处理，请重新扫描：\n"_s + codes.join(u'\n'));
}

} // namespace

class ProgressBox : public QDialog
{
public:
    ProgressBox(QWidget *at, bool canCancel)
        : QDialog(at ? at->window() : WindowInFront::find(), Qt::Dialog | Qt::FramelessWindowHint)
    {
        setObjectName("progress");
        setModal(true);
        auto *rows = new QVBoxLayout(this);
        rows->setSizeConstraint(QLayout::SetFixedSize);
        rows->setSpacing(look::labelGap);
        m_text = new QLabel;
        m_text->setTextFormat(Qt::PlainText);
        m_text->setMinimumWidth(400); // another text leaves the box where it is
        look::setText(m_text, look::Text::Message);
        m_bar = new QProgressBar;
        m_bar->setFixedHeight(12);
        m_bar->setTextVisible(false);
        m_cancel = new QPushButton(u"取消(&X)"_s);
        m_cancel->setAutoDefault(false); // the Enter of a scanner must not cancel
        m_cancel->setFocusPolicy(Qt::NoFocus);
        connect(m_cancel, &QPushButton::clicked, this, [this] { reject(); });
        rows->addWidget(m_text);
        rows->addWidget(m_bar);
        rows->addWidget(m_cancel, 0, Qt::AlignHCenter);
        m_cancel->setVisible(canCancel);
    }

    void show(const QString &what, int done, int total)
    {
        m_text->setText(what);
        m_bar->setRange(0, total);
        m_bar->setValue(done);
        QDialog::show();
    }

    // Esc and 取消. A box that can't be cancelled stays.
    void reject() override
    {
        if (m_cancel->isHidden())
            return;
        isCancelled = true;
        m_cancel->setEnabled(false);
        m_text->setText(u"正在取消..."_s);
    }

    bool isCancelled = false;

protected:
    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        painter.setPen(look::frame);
        painter.drawRect(rect().adjusted(0, 0, -1, -1));
    }

private:
    QLabel *m_text;
    QProgressBar *m_bar;
    QPushButton *m_cancel;
};

Progress::Progress(QWidget *at, const QString &what, Cancel cancel)
    : m_at(at)
    , m_what(what)
    , m_cancel(cancel)
    , m_outer(innermost)
{
    m_time.start();
    innermost = this;
}

Progress::~Progress()
{
    innermost = m_outer;
    close();
}

void Progress::close()
{
    if (m_box) {
        m_box->hide();
        wakeBelow(m_box);
        delete m_box;
    }
    if (m_isCancelled)
        forgetKeys(m_at);
    KeptKeys::drop(std::exchange(m_keys, nullptr));
}

void Progress::giveUpAll()
{
    for (; innermost; innermost = std::exchange(innermost->m_outer, nullptr))
        innermost->close();
}

void Progress::say(const QString &what) { m_what = what; }

void Progress::step(int done, int total)
{
    if (m_time.elapsed() >= patience && m_time.elapsed() - m_lastShown >= betweenLooks)
        show(done, total);
    if (m_isCancelled)
        throw Refused();
}

void Progress::waitFor(const std::function<bool()> &isThere)
{
    const Kept all(qApp);
    keepKeys();
    QTimer look;
    look.start(betweenLooks);
    while (!isThere()) {
        QApplication::processEvents(QEventLoop::WaitForMoreEvents);
        if (!isThere())
            step(0, 0);
    }
}

// Of several that are under way the outermost keeps them.
void Progress::keepKeys()
{
    for (const Progress *each = this; each; each = each->m_outer)
        if (each->m_keys)
            return;
    m_keys = new KeptKeys;
}

void Progress::show(int done, int total)
{
    m_lastShown = m_time.elapsed();
    keepKeys();
    const auto look = [] {
        const Standstill standstill;
        QApplication::processEvents();
    };
    if (!m_box) {
        look(); // what was typed until now would be lost below a modal box
        m_box = new ProgressBox(m_at, m_cancel == CanCancel);
    }
    if (!m_box->isCancelled)
        m_box->show(m_what, done, total);
    look();
    m_isCancelled = m_box && m_box->isCancelled;
}

void Progress::watch(Database &database)
{
    WindowInFront::find(); // from now on
    KeptKeys::watchClicks();
    const auto ours = std::make_shared<std::unique_ptr<Progress>>();
    database.whileWaiting = [ours](int milliseconds) {
        if (milliseconds < patience)
            return true;
        if (!innermost) {
            ours->reset(); // one that was given up
            *ours = std::make_unique<Progress>(nullptr, u"正在读取数据，请稍候..."_s, CanCancel);
        }
        if (*ours && milliseconds > longWait)
            (*ours)->say(u"正在读取数据，数据库很忙或正在升级，请稍候..."_s);
        innermost->show(milliseconds / 200, 0);
        return !innermost->m_isCancelled;
    };
    database.afterWaiting = [ours] { ours->reset(); };
}
