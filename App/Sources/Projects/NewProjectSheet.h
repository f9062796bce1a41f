#pragma once

#include "Design/Sheet.h"
#include "Projects/NewProjectForm.h"

class QComboBox;
class QLineEdit;

// Asks for the name of a new project, and where its settings come from.
class NewProjectSheet : public Sheet {
    Q_OBJECT
public:
    struct Choices {
        QString dit;              // the user's name
        QList<Project> projects;  // whose settings can be taken over
        QList<ProjectTemplate> templates;
    };
    NewProjectSheet(const Choices& choices, QWidget* window);

signals:
    void created(const NewProjectForm& form);

private:
    QWidget* addField(const QString& label, QWidget* field);
    NewProjectForm form() const;
    void refresh();

    const Choices choices;
    QLineEdit* name;
    QLineEdit* production;
    QLineEdit* dit;
    QComboBox* projectTemplate;
    QComboBox* basedOn;
    QWidget* basedOnField;
    Button* create;
};
