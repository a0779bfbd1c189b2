#include <iterator>

#include "core/geodesy/datum.h"

namespace plotvista {
namespace {

constexpr Ellipsoid kAiry1830{6377563.396, 1 / 299.3249646};
constexpr Ellipsoid kAiryModified{6377340.189, 1 / 299.3249646};
constexpr Ellipsoid kAustralianNational{6378160, 1 / 298.25};
constexpr Ellipsoid kClarke1866{6378206.4, 1 / 294.9786982};
constexpr Ellipsoid kClarke1880{6378249.145, 1 / 293.465};
constexpr Ellipsoid kClarke1880Ign{6378249.2, 1 / 293.466021294};
constexpr Ellipsoid kEverest1830{6377276.34518, 1 / 300.8017};
constexpr Ellipsoid kEverestModified{6377304.063, 1 / 300.8017};
constexpr Ellipsoid kGhana{6377973.42, 1 / 300.5491378};
constexpr Ellipsoid kGrs80{6378137, 1 / 298.257222101};
constexpr Ellipsoid kHelmert1906{6378200, 1 / 298.3};
constexpr Ellipsoid kInternational1924{6378388, 1 / 297.0};
constexpr Ellipsoid kWgs72{6378135, 1 / 298.26};

// Name, ellipsoid, shifts, class, then rotations and scale. The settings hold indexes: never reorder the rows.
// GHANA, GUNSR, MONTJ, SIERR and VOIRO have no shifts: they only change the ellipsoid.
constexpr DatumRecord kDatums[] = {
    {"WGS84", kWgs84Ellipsoid, 0, 0, 0, 7},
    {"NAD27", kClarke1866, 8, -160, -176, 6},
    {"NAD83", kGrs80, 0, 0, 0, 7},
    {"ADIND", kClarke1880, 162, 12, -206, 6},
    {"ALASK", kClarke1866, 5, -135, -172, 6},
    {"ARC50", kClarke1880, 143, 90, 294, 6},
    {"ARC60", kClarke1880, 160, 8, 300, 6},
    {"ASTRO", kInternational1924, 104, 129, -239, 7},
    {"AUS66", kAustralianNational, 133, 48, -148, 7},
    {"AUS84", kAustralianNational, 117.763, 51.51, -139.061, 7, 0.292, 0.443, 0.277, 0.191},
    {"BOGOT", kInternational1924, -307, -304, 318, 7},
    {"BUKIT", kBessel1841Ellipsoid, 384, -664, 48, 4},
    {"CAMPO", kInternational1924, 148, -136, -90, 7},
    {"CANAD", kClarke1866, 10, -158, -187, 6},
    {"CAPE ", kClarke1880, 136, 108, 292, 6},
    {"CARTH", kClarke1880, 266.112, -7.984, -443.699, 6},
    {"CENAM", kClarke1866, 6, -127, -192, 6},
    {"CHATH", kInternational1924, -175, 38, -113, 7},
    {"CHUAA", kInternational1924, 134, -229, 29, 7},
    {"CORRE", kInternational1924, 206, -172, 6, 7},
    {"CYPRU", kInternational1924, 104, 101, 140, 7},
    {"DJAKA", kBessel1841Ellipsoid, 377, -681, 50, 4},
    {"EGYPT", kInternational1924, 130, 117, 151, 7},
    {"EUROP", kInternational1924, 87, 98, 121, 7},
    {"EUR50", kInternational1924, 87, 96, 120, 7},
    {"EUR79", kInternational1924, 86, 98, 119, 7},
    {"FRENC", kClarke1880Ign, 168, 60, -320, 6},
    {"GANDA", kInternational1924, 133, 321, -50, 7},
    {"GEO49", kInternational1924, -84, 22, -209, 7},
    {"GERMA", kBessel1841Ellipsoid, -582, -105, -414, 4, 1.04, 0.35, -3.08, -8.3},
    {"GHANA", kGhana, 0, 0, 0, 7},
    {"GRB36", kAiry1830, -375, 111, -431, 7},
    {"GUAM ", kClarke1866, 100, 248, -259, 7},
    {"GUNSG", kBessel1841Ellipsoid, 403, -684, -41, 4},
    {"GUNSR", kBessel1841Ellipsoid, 0, 0, 0, 4},
    {"HAWAI", kClarke1866, -89, 279, 183, 7},
    {"HERAT", kInternational1924, 333, 222, -114, 7},
    {"HJORS", kInternational1924, 73, -46, 86, 7},
    {"HUTZU", kInternational1924, 634, 549, 201, 7},
    {"INDIA", kEverest1830, -289, -734, -257, 7},
    {"IRAN ", kInternational1924, 117, 132, 164, 7},
    {"IRELA", kAiryModified, -506, 122, -611, 7},
    {"KAUAI", kClarke1866, -45, 290, 172, 7},
    {"KERTA", kEverestModified, 11, -851, -5, 7},
    {"KKJ  ", kInternational1924, 90.7, 106.1, 119.2, 7, 4.09, 0.218, -1.05, -1.37},
    {"LIBER", kClarke1880, 90, -40, -88, 6},
    {"LUZON", kClarke1866, 133, 77, 51, 7},
    {"MASSA", kBessel1841Ellipsoid, -639, -405, -60, 4},
    {"MAUI ", kClarke1866, -65, 290, 190, 7},
    {"MERCH", kClarke1880, -31, -146, -47, 6},
    {"MINNA", kClarke1880, 92, 93, -122, 6},
    {"MONTJ", kBessel1841Ellipsoid, 0, 0, 0, 4},
    {"NAHRW", kClarke1880, 247, 148, -369, 6},
    {"OAHU ", kClarke1866, -56, 284, 181, 7},
    {"OEGYP", kHelmert1906, 130, -110, 13, 7},
    {"OHAWA", kClarke1866, -61, 285, 181, 7},
    {"OMAN ", kClarke1880, 346, 1, -224, 6},
    {"PITCA", kInternational1924, -185, -165, -42, 7},
    {"QATAR", kInternational1924, 128, 283, -22, 7},
    {"QORNO", kInternational1924, -164, -138, 189, 7},
    {"RT90 ", kBessel1841Ellipsoid, -419.3836, -99.3335, -591.3451, 4, 0.850389, 1.817277, -7.862238, 0.99496},
    {"SAM56", kInternational1924, 288, -175, 375, 7},
    {"SAM69", kAustralianNational, 57, -1, 41, 7},
    {"SCHWA", kBessel1841Ellipsoid, -616, -97, 251, 7},
    {"SICIL", kInternational1924, 97, 88, 135, 7},
    {"SIERR", kClarke1880, 0, 0, 0, 6},
    {"SWISS", kBessel1841Ellipsoid, -660.077, -13.551, -369.344, 4, -0.804816, -0.577692, -0.952236, -5.66},
    {"TANAN", kInternational1924, 189, 242, 91, 7},
    {"THAI ", kEverest1830, -214, -836, -303, 7},
    {"TIMBA", kEverest1830, 689, -691, 46, 7},
    {"TOKYO", kBessel1841Ellipsoid, 148, -507, -685, 4},
    {"USER ", kWgs84Ellipsoid, 0, 0, 0, 7},
    {"VOIRO", kClarke1880, 0, 0, 0, 6},
    {"WGS72", kWgs72, 0, 0, -4, 7},
    {"YACAR", kInternational1924, 155, -171, -37, 7},
    {"ZANDE", kInternational1924, 265, -120, 358, 7},
};
static_assert(std::size(kDatums) == kDatumCount && kDatums[kUserDatumIndex].name == "USER ");

}  // namespace

std::span<const DatumRecord, kDatumCount> BuiltInDatums() { return kDatums; }

}  // namespace plotvista
