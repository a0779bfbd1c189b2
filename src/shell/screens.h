#pragma once

// All that the shell and the kit give a screen to build on.
#include "kit/controls.h"
#include "shell/controls/combo_box.h"
#include "shell/controls/page_header.h"
#include "shell/controls/sip_text_field.h"
#include "shell/menu/context_menu.h"
#include "shell/screens/message_boxes.h"
#include "shell/screens/navigation_page.h"
#include "shell/screens/popup_window.h"
#include "shell/screens/text_entry_popup.h"
#include "shell/shell.h"
