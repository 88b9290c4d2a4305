#pragma once

#include "memapi/memproxy.h"

#include <QObject>

// Binds a name of the console to a line edit. A name lies in consecutive parameters of four characters each.
class TNameObserver : public QObject, public TMemProxy {
    Q_OBJECT

public:
    // Makes an observer that belongs to the line edit and is bound with its window. A long name has the given
    // number of parameters, or 4 when that is below 1; a short one has 1.
    static TNameObserver* CreateAndConnect(QObject* lineEdit, const QString& namedAddress, bool longName,
                                           int parameters, bool fill);
    TNameObserver(QObject* parent, const QString& namedAddress, int characters);

    void connectMemAPI() override;
    void disconnectMemAPI() override;

public slots:
    void process(const Q_UINT8* data, int operation, Q_UINT32 extra) override;
    void setShortNameFromParent() { setNameFromParent(true); }
    void setLongNameFromParent() { setNameFromParent(false); }
    // A short name is only taken by an observer of one parameter.
    void setName(bool shortName, const QString& text);
    // Reports the name as the memory holds it, for example when an edit was given up.
    void reloadValues();
    // Whether the rest of a shorter name is filled with blanks, or with zeros.
    void fillSpace(bool on) { fill = on; }

    // -- an interface for others: nothing in this program calls these --
    void setLongName(const QString& text) { setName(false, text); }
    void setShortName(const QString& text) { setName(true, text); }
    QString getName();

signals:
    void interrupted(); // another channel has come there: what is being typed isn't meant for it
    void nameChange(bool shortName, const QString& name);
    void nameChange(const QString& name);

private:
    void setNameFromParent(bool shortName);
    void read();
    bool write();
    bool sameName(const QString& a, const QString& b) const;
    void emitChanges(bool shortName);

    const int parameters;
    QString name;
    bool fill = true;
};
