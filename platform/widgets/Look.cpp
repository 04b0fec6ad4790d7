#include "platform/widgets/Look.h"

#include "platform/widgets/Commands.h"
#include "platform/widgets/EnterKey.h"
#include "platform/widgets/LookStyle.h"
#include "platform/widgets/WayToCommands.h"

#include <QApplication>
#include <QDialog>
#include <QFrame>
#include <QLabel>
#include <QLibraryInfo>
#include <QScreen>
#include <QToolTip>
#include <QTranslator>
#include <QWidget>
#include <cmath>

using namespace Qt::StringLiterals;

namespace {

QColor mixed(const QColor &a, const QColor &b, double shareOfA)
{
    const auto mix = [&](int x, int y) { return qRound(x * shareOfA + y * (1 - shareOfA)); };
    return { mix(a.red(), b.red()), mix(a.green(), b.green()), mix(a.blue(), b.blue()) };
}

double luminance(const QColor &colour)
{
    const auto linear
        = [](double part) { return part <= 0.03928 ? part / 12.92 : std::pow((part + 0.055) / 1.055, 2.4); };
    return 0.2126 * linear(colour.redF()) + 0.7152 * linear(colour.greenF()) + 0.0722 * linear(colour.blueF());
}

double contrast(const QColor &a, const QColor &b)
{
    const double x = luminance(a), y = luminance(b);
    return (std::max(x, y) + 0.05) / (std::min(x, y) + 0.05);
}

struct TextStyle
{
    int size;
    QPalette::ColorRole role;
};

TextStyle styleOf(look::Text text)
{
    using enum look::Text;
    switch (text) {
    case Value:
        return { look::textSize, QPalette::WindowText };
    case Label:
        return { look::labelSize, look::softRole };
    case Note:
        return { look::labelSize, look::noteRole };
    case Small:
        return { look::smallSize, look::softRole };
    case Message:
        return { look::messageSize, QPalette::WindowText };
    case Heading:
        return { 18, QPalette::WindowText };
    case Total:
        return { 24, QPalette::WindowText };
    case Wrong:
        return { look::textSize, look::wrongRole };
    case TillLabel:
        return { 16, look::softRole };
    case TillValue:
        return { 22, QPalette::WindowText };
    case TillLine:
        return { 20, QPalette::WindowText };
    case Amount:
        return { 30, QPalette::WindowText };
    case AmountToCollect:
        return { 60, QPalette::WindowText };
    }
    Q_UNREACHABLE();
}

// A dialog that is larger than the screen would hide its buttons.
class ScreenFit : public QObject
{
public:
    using QObject::QObject;

protected:
    bool eventFilter(QObject *object, QEvent *event) override
    {
        auto *const dialog = event->type() == QEvent::Show ? qobject_cast<QDialog *>(object) : nullptr;
        constexpr QSize frame(8, 36);
        if (dialog && dialog->screen())
            dialog->resize(dialog->size().boundedTo(dialog->screen()->availableSize() - frame));
        return false;
    }
};

} // namespace

QColor look::columnTint(const QColor &colour) { return mixed(colour, Qt::white, 0.16); }

// A dark colour would darken its row as much as the current one.
QColor look::rowTint(const QColor &colour) { return mixed(colour, Qt::white, luminance(colour) < 0.2 ? 0.12 : 0.26); }

QColor look::textInk(const QColor &colour, const QColor &background)
{
    QColor result = mixed(colour, ink, 0.68);
    while (contrast(result, background) < 4.5 && result != Qt::black)
        result = mixed(result, Qt::black, 0.95);
    return result;
}

QColor look::colourOf(qint64 number)
{
    if (number < 0 || number > 0xFFFFFF)
        return {};
    return { int(number & 0xFF), int(number >> 8 & 0xFF), int(number >> 16 & 0xFF) };
}

void look::setText(QWidget *widget, Text text)
{
    const TextStyle style = styleOf(text);
    QFont font = widget->font();
    font.setPixelSize(style.size);
    widget->setFont(font);
    widget->setForegroundRole(style.role);
}

QLabel *look::makeLabel(const QString &words, Text text)
{
    auto *label = new QLabel(words);
    label->setTextFormat(Qt::PlainText);
    setText(label, text);
    return label;
}

QWidget *look::makeLine(Qt::Orientation orientation)
{
    auto *line = new QFrame;
    const bool isFlat = orientation == Qt::Horizontal;
    line->setFrameShape(isFlat ? QFrame::HLine : QFrame::VLine);
    isFlat ? line->setFixedHeight(1) : line->setFixedWidth(1);
    return line;
}

QPalette look::palette()
{
    QPalette palette(panel);
    for (const auto role : { QPalette::WindowText, QPalette::Text, QPalette::ButtonText, QPalette::HighlightedText,
             QPalette::ToolTipText })
        palette.setColor(role, ink);
    for (const auto role : { QPalette::Base, QPalette::AlternateBase, QPalette::Button, QPalette::ToolTipBase })
        palette.setColor(role, surface);
    palette.setColor(QPalette::Window, panel);
    palette.setColor(QPalette::PlaceholderText, inkSoft);
    palette.setColor(QPalette::Mid, line);
    palette.setColor(QPalette::Dark, frame);
    palette.setColor(QPalette::Link, accent);
    palette.setColor(softRole, inkSoft);
    palette.setColor(noteRole, note);
    palette.setColor(wrongRole, wrong);
    palette.setColor(QPalette::Highlight, current);
    palette.setColor(QPalette::HighlightedText, ink);
    palette.setColor(QPalette::Disabled, QPalette::Base, panel);
    palette.setColor(QPalette::Disabled, QPalette::Text, inkSoft);
    palette.setColor(QPalette::Disabled, QPalette::ButtonText, inkOff);
    palette.setColor(QPalette::Disabled, QPalette::WindowText, inkOff);
    return palette;
}

void applyLook(QApplication &application)
{
    application.setStyle(new LookStyle);
    application.setPalette(look::palette());
    // Whatever has other colours in a window behind another one is painted anew each time that a message opens.
    QPalette selecting = look::palette();
    selecting.setColor(QPalette::Inactive, QPalette::Highlight, look::currentAway);
    for (const char *const kind : { "QAbstractItemView", "QLineEdit", "QPlainTextEdit", "QTextEdit" })
        application.setPalette(selecting, kind);
    QToolTip::setPalette(look::palette());
    QFont font;
    font.setFamilies({ u"Microsoft YaHei UI"_s, u"Noto Sans CJK SC"_s, u"WenQuanYi Micro Hei"_s });
    font.setPixelSize(look::textSize);
    application.setFont(font);

    ignoreUnknownCommands(application);
    ruleEnter(application);
    leadToCommands(application); // has the keys of its buttons first
    application.installEventFilter(new ScreenFit(&application));

    auto *const words = new QTranslator(&application); // of Qt's own dialogs
    if (words->load(u"qtbase_zh_CN"_s, QLibraryInfo::path(QLibraryInfo::TranslationsPath)))
        QApplication::installTranslator(words);
}
