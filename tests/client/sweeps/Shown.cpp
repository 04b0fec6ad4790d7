/*
 * Collects what can be read in a window as texts instead of pixels. paintedIn() renders the window
 * onto Paper, whose engine, Recorder, drops shapes and pictures and keeps texts with their boxes,
 * fonts and colours. shownIn() adds what painting misses, such as cells out of view, tool tips and
 * the pages of a preview, and gives one list without duplicates.
 */
#include "tests/client/sweeps/Shown.h"

#include "platform/reports/PagesView.h"

#include <QAbstractItemView>
#include <QHeaderView>
#include <QLineEdit>
#include <QPaintEngine>
#include <QPainter>
#include <QTableView>
#include <QWidget>

namespace {

// Writes down texts instead of painting.
class Recorder : public QPaintEngine
{
public:
    // QPainter emulates features that an engine lacks, and text may then arrive as pictures or
    // paths. With all of them claimed it arrives as text.
    Recorder()
        : QPaintEngine(AllFeatures)
    {
    }

    bool begin(QPaintDevice *) override { return true; }
    bool end() override { return true; }
    Type type() const override { return User; }
    void updateState(const QPaintEngineState &) override { }
    void drawPixmap(const QRectF &, const QPixmap &, const QRectF &) override { }
    void drawImage(const QRectF &, const QImage &, const QRectF &, Qt::ImageConversionFlags) override { }
    void drawPath(const QPainterPath &) override { }
    void drawPolygon(const QPointF *, int, PolygonDrawMode) override { }

    void drawTextItem(const QPointF &at, const QTextItem &item) override
    {
        const QTransform &where = painter()->deviceTransform();
        // The point given lies on the baseline, so the box begins an ascent above it: with y 20,
        // ascent 12 and descent 3 it goes from 8 to 23 before it is mapped to the device.
        const QRectF box
            = where.mapRect(QRectF(at.x(), at.y() - item.ascent(), item.width(), item.ascent() + item.descent()));
        const QRegion clip = systemClip();
        // The painter's own clip is in its logical coordinates and must be mapped; the system clip
        // is in those of the device already, and an empty one means that there is none. Both count
        // by their bounding rectangles.
        QRectF seen = painter()->hasClipping() ? box & where.mapRect(painter()->clipBoundingRect()) : box;
        if (!clip.isEmpty())
            seen &= QRectF(clip.boundingRect());
        // A title above several columns is painted by each of them, as far as it is above it.
        for (PaintedText &other : texts)
            if (other.text == item.text() && other.box == box) {
                other.seen |= seen;
                return;
            }
        // Letters of another font are painted on their own.
        if (!texts.isEmpty() && texts.last().box.top() < box.bottom() && texts.last().box.bottom() > box.top()
            && std::abs(texts.last().box.right() - box.left()) < 1 && texts.last().colour == painter()->pen().color()) {
            // The joined text keeps the font of its first part. A box that ends at 40 takes in a
            // part that begins at 40.5, but not one that begins at 41.
            texts.last().text += item.text();
            texts.last().box |= box;
            texts.last().seen |= seen;
        } else {
            texts += { item.text(), box, seen, item.font(), painter()->pen().color() };
        }
    }

    QList<PaintedText> texts;
};

class Paper : public QPaintDevice
{
public:
    explicit Paper(const QWidget &window)
        : m_window(window)
    {
    }

    QPaintEngine *paintEngine() const override { return &recorder; }
    // Mutable, because paintEngine() is const and painting has to change the recorder. It keeps
    // the texts after the rendering, until Paper goes.
    mutable Recorder recorder;

protected:
    int metric(PaintDeviceMetric metric) const override
    {
        // Size and resolution are the window's own, so that fonts measure there as they do in it;
        // a ratio of 1 keeps the boxes in logical pixels.
        switch (metric) {
        case PdmWidth:
            return m_window.width();
        case PdmHeight:
            return m_window.height();
        case PdmDevicePixelRatio:
            return 1;
        case PdmDevicePixelRatioScaled:
            return int(devicePixelRatioFScale());
        case PdmDpiX:
        case PdmPhysicalDpiX:
            return m_window.logicalDpiX();
        case PdmDpiY:
        case PdmPhysicalDpiY:
            return m_window.logicalDpiY();
        case PdmDepth:
            return 32;
        default:
            return 0;
        }
    }

private:
    const QWidget &m_window;
};

void addCells(const QAbstractItemView &list, QStringList &texts)
{
    const auto *const table = qobject_cast<const QTableView *>(&list);
    const QAbstractItemModel *const model = list.model();
    for (int column = 0; model && column < model->columnCount(); ++column) {
        // Only a table can tell here that a column is hidden; its title and cells are left out
        // then.
        if (table && table->isColumnHidden(column))
            continue;
        texts += model->headerData(column, Qt::Horizontal).toString();
        for (int row = 0; row < model->rowCount(); ++row)
            texts += model->index(row, column).data().toString();
    }
}

} // namespace

QList<PaintedText> paintedIn(QWidget &window)
{
    Paper paper(window);
    window.render(&paper);
    return paper.recorder.texts;
}

QStringList shownIn(QWidget &window)
{
    QStringList texts{ window.windowTitle(), window.accessibleDescription() };
    if (window.accessibleDescription().isEmpty()) // else it is a message, and its lines are parts of that text
        for (const PaintedText &each : paintedIn(window))
            texts += each.text;
    for (const QWidget *const each : window.findChildren<QWidget *>()) {
        if (!each->isVisible())
            continue;
        texts += each->toolTip();
        if (const auto *const list = qobject_cast<const QAbstractItemView *>(each);
            list && !qobject_cast<const QHeaderView *>(each)) // it has the cells of its list, too
            addCells(*list, texts);
        if (const auto *const pages = dynamic_cast<const PagesView *>(each))
            for (const PrintedPage &page : pages->report().pages)
                for (const PrintedItem &item : page.items)
                    texts += item.text;
    }
    // A null string equals an empty one, so this removes both.
    texts.removeAll(QString());
    texts.removeDuplicates();
    return texts;
}
