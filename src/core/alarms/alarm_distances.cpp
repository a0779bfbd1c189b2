#include "core/alarms/alarm_distances.h"

namespace plotvista {
namespace {

constexpr AlarmDistance kStatute[] = {
    {TextId::ChoiceOff, 0},       {TextId::Range30Ft, 9.144F},         {TextId::Range100Ft, 30.48F},
    {TextId::Range300Ft, 91.44F}, {TextId::Range0Point2Mi, 321.8688F}, {TextId::Range0Point5Mi, 804.672F},
    {TextId::Range1Mi, 1609.344F}};
constexpr AlarmDistance kNautical[] = {{TextId::ChoiceOff, 0},           {TextId::Range30Ft, 9.144F},
                                       {TextId::Range100Ft, 30.48F},     {TextId::Range300Ft, 91.44F},
                                       {TextId::Range0Point2Nm, 370.4F}, {TextId::Range0Point5Nm, 926},
                                       {TextId::Range1Nm, 1852}};
constexpr AlarmDistance kMetric[] = {{TextId::ChoiceOff, 0},   {TextId::Range10M, 10},   {TextId::Range30M, 30},
                                     {TextId::Range100M, 100}, {TextId::Range250M, 250}, {TextId::Range500M, 500},
                                     {TextId::Range1Km, 1000}};
constexpr AlarmDistance kYards[] = {
    {TextId::ChoiceOff, 0},       {TextId::Range10Yd, 9.144F},         {TextId::Range30Yd, 27.432F},
    {TextId::Range100Yd, 91.44F}, {TextId::Range0Point2Mi, 321.8688F}, {TextId::Range0Point5Mi, 804.672F},
    {TextId::Range1Mi, 1609.344F}};

}  // namespace

std::span<const AlarmDistance, kAlarmPresetCount> AlarmDistanceTable(DistanceUnit unit) {
  switch (unit) {
    case DistanceUnit::NauticalMilesYards: return kNautical;
    case DistanceUnit::KilometresMetres: return kMetric;
    case DistanceUnit::MilesYards: return kYards;
    default: return kStatute;
  }
}

}  // namespace plotvista
