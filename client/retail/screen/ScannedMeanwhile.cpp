#include "client/retail/screen/ScannedMeanwhile.h"

#include "platform/widgets/Grid.h"
#include "platform/widgets/RowPicker.h"

#include <QApplication>
#include <QKeyEvent>
#include <QLineEdit>
#include <QTimer>

using namespace Qt::StringLiterals;

namespace {

constexpr int shortestCode = 6;

// People type into a list to find something there; nobody types into a message.
bool isForBill(const QWidget *box)
{
    auto *const list = dynamic_cast<const RowPicker *>(box);
    return list ? const_cast<RowPicker *>(list)->grid().dataset()->isEmpty() : box->objectName() == u"message";
}

} // namespace

ScannedMeanwhile::ScannedMeanwhile(QWidget *window, const std::function<void(const QString &code)> &arrive)
    : QObject(window)
    , m_window(window)
    , m_arrive(arrive)
{
    qApp->installEventFilter(this);
}

bool ScannedMeanwhile::eventFilter(QObject *object, QEvent *event)
{
    if (event->type() == QEvent::Hide && !m_codes.isEmpty() && object->isWidgetType())
        QTimer::singleShot(0, this, [this] { sendNext(); });
    if (event->type() != QEvent::KeyPress || !object->isWindowType() || !m_window->isVisible())
        return false;
    QWidget *const box = QApplication::activeModalWidget();
    return box && takeKey(box, *static_cast<QKeyEvent *>(event));
}

bool ScannedMeanwhile::takeKey(const QWidget *box, const QKeyEvent &key)
{
    const QString text = key.text();
    if (!text.isEmpty() && text.at(0).isLetterOrNumber() && !(key.modifiers() & Qt::AltModifier)) {
        m_typed += text;
        return false;
    }
    const QString code = std::exchange(m_typed, {});
    const bool isEnter = key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter;
    const bool hasDigits = std::any_of(code.cbegin(), code.cend(), [](QChar each) { return each.isDigit(); });
    if (!isEnter || code.size() < shortestCode || !hasDigits || !isForBill(box))
        return false;
    m_codes += code;
    if (auto *const finder = qobject_cast<QLineEdit *>(QApplication::focusWidget()))
        finder->clear();
    return true;
}

// One after the other: a code may open the next box.
void ScannedMeanwhile::sendNext()
{
    if (m_codes.isEmpty() || QApplication::activeModalWidget())
        return;
    m_arrive(m_codes.takeFirst());
    QTimer::singleShot(0, this, [this] { QTimer::singleShot(0, this, [this] { sendNext(); }); });
}
