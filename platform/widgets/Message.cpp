/*
 * Shows frameless modal message boxes, either at once or from a queue. The direct calls build a
 * box, add its buttons and pass it to answerOf, which runs it in a nested event loop and returns
 * the result code; the caller then deletes the box. The delayed call appends to a list that
 * showWaiting works through one box at a time, by way of the same direct call. The list and its
 * flag are shared without a lock, so all of this belongs on the GUI thread.
 */
#include "platform/widgets/Message.h"

#include "platform/data/Soon.h"
#include "platform/widgets/Field.h"
#include "platform/widgets/KeptKeys.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Scans.h"

#include <QApplication>
#include <QDialog>
#include <QHBoxLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QPainter>
#include <QPlainTextEdit>
#include <QPointer>
#include <QPushButton>
#include <QTextDocument>
#include <QWindow>

using namespace Qt::StringLiterals;

namespace {

constexpr int titleHeight = 28;
constexpr int signSize = 40;
constexpr int edge = 22;
constexpr int textLeft = edge + signSize + 14;
constexpr int narrowWidth = 380;
constexpr int wideWidth = 600;
constexpr int tallestText = 360;
constexpr int longestText = 10000; // more of it nobody reads, and it would take seconds to lay out

QString &defaultTitle()
{
    // Built on first use, so it does not depend on the order in which globals are initialised. The
    // reference lets setMessageTitle replace it.
    static QString title = u"提示"_s;
    return title;
}

class SignMark : public QWidget
{
public:
    explicit SignMark(Sign sign)
        : m_sign(sign)
    {
        setFixedSize(signSize, signSize);
    }

protected:
    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(Qt::NoPen);
        if (m_sign == Sign::Warning)
            paintTriangle(painter);
        else
            paintDisc(painter);
    }

private:
    void paintTriangle(QPainter &painter)
    {
        painter.setBrush(look::warning);
        painter.setPen(QPen(look::warning, 4, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
        // The corners stay inside the 40 pixel square even with the pen: it adds 2 pixels on each
        // side, so the base reaches from 1 to 39.
        painter.drawPolygon(QPolygonF({ { 20, 5 }, { 37, 35 }, { 3, 35 } }));
        painter.setPen(QPen(Qt::white, 3.6, Qt::SolidLine, Qt::RoundCap));
        painter.drawLine(QPointF(20, 14), QPointF(20, 24));
        // With a round cap a single point comes out as a dot as wide as the pen.
        painter.drawPoint(QPointF(20, 31));
    }

    void paintDisc(QPainter &painter)
    {
        painter.setBrush(m_sign == Sign::Error ? look::wrong : look::accent);
        painter.drawEllipse(QRectF(2, 2, 36, 36));
        painter.setPen(QPen(Qt::white, 4, Qt::SolidLine, Qt::RoundCap));
        if (m_sign == Sign::Error) {
            painter.drawLine(QPointF(14, 14), QPointF(26, 26));
            painter.drawLine(QPointF(26, 14), QPointF(14, 26));
        } else {
            painter.drawPoint(QPointF(20, 12));
            painter.drawLine(QPointF(20, 19), QPointF(20, 28));
        }
    }

    Sign m_sign;
};

// Wraps anywhere, lets the user select and copy, and scrolls when it is too long to be shown whole.
class MessageText : public QPlainTextEdit
{
public:
    explicit MessageText(const QString &text)
    {
        look::setText(this, look::Text::Message);
        setFrameShape(NoFrame);
        setReadOnly(true);
        // Tab passes the text by, so the keyboard stays with the buttons until the user clicks
        // into the text.
        setFocusPolicy(Qt::ClickFocus);
        setWordWrapMode(QTextOption::WrapAtWordBoundaryOrAnywhere);
        setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
        document()->setDocumentMargin(0);
        setPlainText(text.size() > longestText ? text.left(longestText) + u"..."_s : text);
        // Has to come last, since measuring reads the font, the wrap mode and the text set above.
        takeRoom();
    }

private:
    void takeRoom()
    {
        // The room left beside the sign and the margins: 380 - 76 - 22 = 282 and 600 - 76 - 22 =
        // 502. Text of up to six lines at the narrow width stays narrow.
        const int narrow = narrowWidth - textLeft - edge, wide = wideWidth - textLeft - edge;
        const int width = heightAt(narrow) <= 6 * fontMetrics().lineSpacing() ? narrow : wide;
        const int height = heightAt(width);
        setVerticalScrollBarPolicy(height > tallestText ? Qt::ScrollBarAsNeeded : Qt::ScrollBarAlwaysOff);
        setFixedSize(width, std::min(height, tallestText));
    }

    // Measures in a document of its own, because the layout of a plain text edit counts its height
    // in lines and not in pixels. Reading just the first 3000 characters bounds the work for long
    // texts.
    int heightAt(int width) const
    {
        QTextDocument measure;
        measure.setDocumentMargin(0);
        measure.setDefaultFont(font());
        measure.setDefaultTextOption(document()->defaultTextOption());
        measure.setPlainText(toPlainText().left(3000));
        measure.setTextWidth(width);
        return qCeil(measure.size().height()) + 2;
    }
};

// Lets a bare letter press a button, without Alt. It gets the keys that reach the dialog itself,
// such as those a focused button leaves unhandled.
class Letters : public QObject
{
public:
    using QObject::QObject;

protected:
    bool eventFilter(QObject *box, QEvent *event) override
    {
        if (event->type() != QEvent::KeyPress)
            return false;
        const QString key = static_cast<QKeyEvent *>(event)->text().toUpper();
        // Typing o gives "O", which finds the caption containing "(&O)". Keys without text, such
        // as the arrows, match nothing and go on to the dialog.
        for (QPushButton *const button : box->findChildren<QPushButton *>())
            if (!key.isEmpty() && button->text().contains(u"(&"_s + key + u')')) {
                button->click();
                return true;
            }
        return false;
    }
};

class MessageBox : public QDialog
{
public:
    // Without a widget to belong to, the box takes the active window as parent; wakeBelow later
    // uses that parent to find the window to return to.
    MessageBox(QWidget *at, const QString &text, Sign sign, const QString &title)
        : QDialog(at ? at->window() : QApplication::activeWindow(), Qt::Dialog | Qt::FramelessWindowHint)
    {
        const QString shownTitle = title.isEmpty() ? defaultTitle() : title;
        setObjectName("message");
        setWindowTitle(shownTitle);
        setAccessibleDescription(text);

        auto *rows = new QVBoxLayout(this);
        // Leaves one pixel on each side for the frame drawn in paintEvent, which the children
        // would otherwise cover.
        rows->setContentsMargins(1, 1, 1, 1);
        rows->setSpacing(0);
        rows->setSizeConstraint(QLayout::SetFixedSize);
        rows->addWidget(titleBand(shownTitle));
        rows->addWidget(content(text, sign));
        rows->addLayout(m_buttons = new QHBoxLayout);
        m_buttons->setContentsMargins(edge, 8, edge, 8);
        m_buttons->setSpacing(8);
        // One stretch goes before the buttons and one after, which centres them.
        m_buttons->addStretch();
        m_buttons->addStretch();
        takeLetters(this);
    }

    void addButton(const QString &caption, int result, bool isDefault)
    {
        auto *button = new QPushButton(caption);
        button->setDefault(isDefault);
        connect(button, &QPushButton::clicked, this, [this, result] { done(result); });
        // Inserts before the last stretch: the first button lands at index 1, the second at index
        // 2, so they stand in the order they were added.
        m_buttons->insertWidget(m_buttons->count() - 1, button);
        if (isDefault)
            button->setFocus();
    }

protected:
    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        painter.setPen(look::frame);
        // An outline one pixel wide reaches one pixel past the width and height of its rectangle,
        // hence the -1.
        painter.drawRect(rect().adjusted(0, 0, -1, -1));
    }

    void mousePressEvent(QMouseEvent *event) override
    {
        if (event->position().y() <= titleHeight)
            m_grip = event->position().toPoint();
    }

    // By itself: some window managers take it twice as far.
    void mouseMoveEvent(QMouseEvent *event) override
    {
        // Keeps the held point under the mouse: gripped at (50, 10) with the mouse at (450, 210)
        // on the screen, the box goes to (400, 200).
        if (m_grip)
            move(event->globalPosition().toPoint() - *m_grip);
    }

    void mouseReleaseEvent(QMouseEvent *) override { m_grip.reset(); }

private:
    static QWidget *titleBand(const QString &title)
    {
        auto *band = new QLabel(u" |  "_s + title);
        band->setProperty("band", true);
        look::setText(band, look::Text::Label);
        band->setForegroundRole(QPalette::WindowText);
        band->setContentsMargins(8, 0, 8, 0);
        band->setFixedHeight(titleHeight);
        // Markup in a title is shown as typed and not interpreted.
        band->setTextFormat(Qt::PlainText);
        return band;
    }

    static QWidget *content(const QString &text, Sign sign)
    {
        auto *area = new QWidget;
        area->setBackgroundRole(QPalette::Base);
        area->setAutoFillBackground(true);
        // Together with the two frame pixels this makes narrowWidth; inside, 21 + 40 + 14 + 282 +
        // 21 is the same 378.
        area->setMinimumSize(narrowWidth - 2, 82);
        auto *columns = new QHBoxLayout(area);
        columns->setContentsMargins(edge - 1, 20, edge - 1, 20);
        columns->setSpacing(textLeft - edge - signSize);
        columns->addWidget(new SignMark(sign));
        columns->addWidget(new MessageText(text));
        return area;
    }

    QHBoxLayout *m_buttons;
    std::optional<QPoint> m_grip; // where the title is held
};

struct Waiting
{
    // Both widgets may be destroyed while the message waits or is shown; the pointers then turn
    // null.
    QPointer<QWidget> at;
    QPointer<QWidget> back;
    QString text;
    Sign sign;
    QString title;
};

// The first one is on the screen when `showing`.
QList<Waiting> waiting;
bool showing = false;

void showWaiting()
{
    showing = true;
    while (!waiting.isEmpty()) {
        // A copy, because the event loop inside tell can append to the list and move its elements.
        const Waiting shown = waiting.first();
        tell(shown.at, shown.text, shown.sign, shown.title);
        // Removed after the box has closed, so that the same text arriving meanwhile still counts
        // as a duplicate.
        waiting.removeFirst();
        QWidget *const window = shown.at ? shown.at->window() : nullptr;
        if (shown.back)
            focusToRetype(shown.back);
        else if (qobject_cast<QDialog *>(window) && window->focusWidget())
            focusToRetype(window->focusWidget());
    }
    showing = false;
}

} // namespace

// The guarded pointer matters because the box can be destroyed with its parent while exec runs; it
// is therefore tested again before wakeBelow.
int answerOf(const QPointer<QDialog> &box)
{
    KeptKeys *const before = KeptKeys::typedSoFar();
    before->forgetFirstEnters();
    const int answer = box ? box->exec() : QDialog::Rejected;
    if (box)
        wakeBelow(box);
    KeptKeys::drop(before);
    return answer;
}

void takeLetters(QDialog *box)
{
    keepScansFrom(box);
    // The dialog owns the filter, which is deleted along with it.
    box->installEventFilter(new Letters(box));
}

// Gives the keyboard back to the modal dialog still open, or else to the parent's window. If
// another window of the application is already active, it is left so.
void wakeBelow(const QWidget *closed)
{
    QWidget *const dialog = QApplication::activeModalWidget(); // no other window takes keys
    QWidget *const parent = closed->parentWidget();
    QWidget *const below = dialog ? dialog : parent ? parent->window() : nullptr;
    const QWidget *const active = QApplication::activeWindow(); // may not have heard yet
    if (below && below->isVisible() && (!active || active == closed))
        below->activateWindow();
}

void setMessageTitle(const QString &title) { defaultTitle() = title; }

void tell(QWidget *at, const QString &text, Sign sign, const QString &title)
{
    const QPointer<MessageBox> box = new MessageBox(at, text, sign, title);
    box->addButton(u"确定(&O)"_s, QDialog::Accepted, true);
    answerOf(box.data());
    delete box;
}

std::optional<bool> askOrLeave(QWidget *at, const QString &text, const Question &question)
{
    // A value apart from Accepted (1) and Rejected (0), so that pressing No differs from leaving
    // the box with Escape: 1 gives true, 2 false and 0 no value.
    enum { No = QDialog::Accepted + 1 };
    const bool yesNo = question.buttons == Question::YesNo;
    const QPointer<MessageBox> box = new MessageBox(at, text, question.sign, question.title);
    box->addButton(yesNo ? u"是(&Y)"_s : u"确定(&O)"_s, QDialog::Accepted, question.yesIsDefault);
    box->addButton(yesNo ? u"否(&N)"_s : u"取消(&X)"_s, No, !question.yesIsDefault);
    const int answer = answerOf(box.data());
    delete box;
    return answer == QDialog::Rejected ? std::nullopt : std::optional(answer == QDialog::Accepted);
}

// Leaving the box counts as no, since an empty optional does not equal true.
bool ask(QWidget *at, const QString &text, const Question &question) { return askOrLeave(at, text, question) == true; }

void tellSoon(QWidget *at, const QString &text, QWidget *back, Sign sign, const QString &title)
{
    const auto sameText = [&](const Waiting &other) { return other.text == text; };
    // Until the first box is up, further messages are dropped, whatever their text. With A queued,
    // B is lost; once A is on the screen, B is appended and a second A is dropped.
    const bool followsFromTheFirst = !showing && !waiting.isEmpty();
    if (followsFromTheFirst || std::any_of(waiting.cbegin(), waiting.cend(), sameText))
        return;
    waiting.append({ at, back, text, sign, title });
    // While showing is set, the running loop picks up the new entry by itself; starting another
    // would show the first message twice.
    if (!showing)
        soon(qApp, showWaiting);
}
