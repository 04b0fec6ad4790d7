/*
 * Shows a window to six looks in turn, which are made once and all get the sweep itself. While
 * they look, goesOn() says no, so windows that a look opens aren't walked on from.
 */
#include "tests/client/sweeps/looks/Look.h"

#include <QScopedValueRollback>

// Each of the looks at every window.
class LooksSweep : public QObject, Walk
{
    Q_OBJECT

    const std::unique_ptr<Look> looks[6]{ comesAlong(*this), farServer(*this), plainWords(*this), keyboard(*this),
        nothingCut(*this), staysMarked(*this) };

    bool m_isLooking = false;

    void see(QWidget &window) override
    {
        const QScopedValueRollback looking(m_isLooking, true);
        // A look may close the window; the ones after it are skipped then.
        const QPointer<QWidget> still(&window);
        for (const std::unique_ptr<Look> &look : looks)
            if (still)
                look->see(window);
    }

    bool goesOn(QWidget &) override { return !m_isLooking; }
    bool seesFilled() const override { return true; }

private slots:
    void window_data() { addWindows(); }
    void window() { walk(); }
};

QTEST_MAIN(LooksSweep)
#include "LooksSweep.moc"
