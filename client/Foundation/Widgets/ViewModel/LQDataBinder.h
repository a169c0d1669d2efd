#pragma once

#include <QHash>
#include <QStringList>
#include <QVariant>
#include <QWidget>
#include <functional>
#include <vector>

// Fills views from data by identifier. Steps that several identifiers share
// are bound once for all of them:
//
//     binder.bind<LQTableViewCell>({"song", "album"}, [](LQTableViewCell& cell, const QVariant& data) {...});
//     binder.bind<LQTableViewCell>({"album"}, ...);
//     binder.apply(item->identifier, *cell, item->data);
class LQDataBinder {
public:
    // Steps run in the order in which they were bound. A view of another
    // class than the step asks for is passed over.
    template <class View, class Step>
    void bind(const QStringList& identifiers, Step step) {
        const Block block = [step = std::move(step)](QWidget& view, const QVariant& data) {
            if (auto* typed = qobject_cast<View*>(&view))
                step(*typed, data);
        };
        for (const QString& identifier : identifiers)
            blocks_[identifier].push_back(block);
    }

    void apply(const QString& identifier, QWidget& view, const QVariant& data) const {
        const auto found = blocks_.constFind(identifier);
        if (found == blocks_.cend())
            return;
        for (const Block& block : *found)
            block(view, data);
    }

private:
    using Block = std::function<void(QWidget&, const QVariant&)>;
    QHash<QString, std::vector<Block>> blocks_;
};
