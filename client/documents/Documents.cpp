#include "client/documents/Documents.h"

#include "client/documents/DocumentForm.h"
#include "client/documents/Redisplay.h"
#include "client/documents/Review.h"
#include "client/shell/Modules.h"

#include <QCloseEvent>
#include <QDialog>
#include <QTimer>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

namespace {

// The same form over another window, as the till opens the prescription.
class Tdj_design_Normal : public QDialog
{
public:
    Tdj_design_Normal(Session &session, const QString &type)
    {
        auto *const form = new Tdj_design_frm(session, type);
        setObjectName(u"Tdj_design_Normal"_s);
        setWindowTitle(form->windowTitle());
        resize(1100, 640);
        auto *const all = new QVBoxLayout(this);
        all->setContentsMargins({});
        all->addWidget(form);
        form->installEventFilter(this);
        form->setFocus();
    }

protected:
    bool eventFilter(QObject *form, QEvent *event) override
    {
        if (event->type() == QEvent::Close) // it has gone, and this goes with it
            QTimer::singleShot(0, this, &QDialog::accept);
        return QDialog::eventFilter(form, event);
    }
};

template <class Window> Modules::Factory by()
{
    return [](Session &session, const ModuleCall &call) { return new Window(session, call.parameter); };
}

} // namespace

void registerDocuments(Modules &modules)
{
    modules.add(u"dj_design_frm"_s, by<Tdj_design_frm>());
    modules.add(u"Frmdjgsp"_s, by<Tdj_design_frm>());
    modules.add(u"dj_design_Normal"_s, by<Tdj_design_Normal>(), Opens::Modal);
    modules.add(u"CaXun_recur_Frm"_s, by<TCaXun_recur_Frm>());
    modules.add(u"caxun_recur_djgsp"_s, by<TCaXun_recur_Frm>());
    modules.add(u"skdjshenhe"_s, [](Session &session, const ModuleCall &call) {
        return new ReviewWindow(session, reviewKind(session, call.parameter));
    });
    modules.add(u"djshanchu"_s, [](Session &session, const ModuleCall &call) {
        return new ReviewWindow(session, deletionKind(session, call.parameter));
    });
}
