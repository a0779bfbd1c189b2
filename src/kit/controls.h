#pragma once

// All that a screen is built from.

#include "kit/controls/button.h"
#include "kit/controls/edit_string.h"
#include "kit/controls/label.h"
#include "kit/controls/text_box.h"
#include "kit/controls/vertical_list.h"
#include "kit/desktop.h"
#include "kit/window.h"
