#pragma once

#include <QVariantMap>

#include <vector>

// How well something works, as rows of numbers with what they belong to; each
// row is a usage event of the kind "monitor". From any thread.
class MonitorTable {
public:
    struct Measure {
        QString name;
        double min = 0, max = 0, defaultValue = 0;
    };

    MonitorTable(QString scheme, QString table, std::vector<Measure> measures)
        : scheme_(std::move(scheme)), table_(std::move(table)), measures_(std::move(measures)) {}

    // A measure that is missing has its default value; one beyond its bounds, the bound.
    void update(const QVariantMap& dimensions, const QVariantMap& measures) const;

private:
    const QString scheme_;
    const QString table_;
    const std::vector<Measure> measures_;
};
