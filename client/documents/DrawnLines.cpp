#include "client/documents/DrawnLines.h"

#include "client/definitions/Definition.h"
#include "client/shell/Session.h"
#include "platform/widgets/Look.h"

#include <QEvent>
#include <QPainter>

using namespace Qt::StringLiterals;

namespace {

class DrawnLines : public QWidget
{
public:
    DrawnLines(const Rows &lines, QWidget *head)
        : QWidget(head)
        , m_lines(lines)
    {
        setAttribute(Qt::WA_TransparentForMouseEvents);
        lower();
        head->installEventFilter(this);
    }

protected:
    bool eventFilter(QObject *head, QEvent *event) override
    {
        if (event->type() == QEvent::Resize)
            setGeometry(parentWidget()->rect());
        return QWidget::eventFilter(head, event);
    }

    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        for (const Rows::Row line : m_lines) {
            const bool lies = line.text(u"lx") == u"H";
            painter.setPen(QPen(look::ink, line.integer(u"linewidth")));
            painter.drawRect(line.integer(u"sposx"), line.integer(u"sposy") + 2, line.integer(u"lrbwidth") - lies,
                line.integer(u"lrbheight") - !lies);
        }
    }

private:
    const Rows m_lines;
};

} // namespace

void drawLines(Session &session, const Definition &definition, QWidget *head)
{
    if (definition.hasLines())
        return;
    const Rows lines = session.database().recall(
        u"select * from linetab where djlx = :type and isactive = 'Y' and lx in ('H', 'V', 'R')"_s,
        { { u"type"_s, definition.type() } });
    if (!lines.isEmpty())
        new DrawnLines(lines, head);
}
