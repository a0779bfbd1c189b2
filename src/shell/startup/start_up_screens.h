#pragma once

#include "shell/screens/popup_window.h"

// From the start to the first page: the splash picture, the maps' copyright notices, the language list until a language
// has been chosen, the disclaimer, and a warning while the unit has no position. Each screen opens the next.

namespace plotvista {

/// Opens the first of them; after a restart that asked for it, the last at most.
void ShowFirstScreen();

/// Only Enter, a tap or time leads on from such a screen: there is nothing to go back to.
class StartUpScreen : public TitledDialog {
 public:
  bool OnKey(Key key) override;
  void OnRefresh() override;

 protected:
  explicit StartUpScreen(int refreshes) : refreshesLeft_(refreshes) {}

  virtual void Proceed() = 0;
  virtual void TimeOut();

 private:
  int refreshesLeft_;
};

class SplashScreen : public StartUpScreen {
 public:
  SplashScreen();
  void Draw(Painter& painter) override;
  bool OnTap(Point) override { return OnKey(Key::Enter); }

 private:
  void Proceed() override;
};

class CopyrightScreen : public StartUpScreen {
 public:
  CopyrightScreen();
  bool OnKey(Key key) override;
  bool OnTap(Point) override { return OnKey(Key::Enter); }

 private:
  void Proceed() override;
};

/// Unless it is accepted in time, the program ends.
class DisclaimerScreen : public StartUpScreen {
 public:
  DisclaimerScreen();
  bool OnKey(Key key) override;

 private:
  void Proceed() override;
  void TimeOut() override;
};

/// Enter or a tap leads to the list of regions, any other key to the start page.
class NotInitializedScreen : public TitledDialog {
 public:
  NotInitializedScreen();
  bool OnKey(Key key) override;
  bool OnTap(Point point) override;
};

/// Lies below every other window. Whenever the last of them closes, it opens the start page.
class Backdrop : public KitWindow {
 public:
  void Draw(Painter& painter) override;
  bool OnKey(Key key) override;
  void OnFocusGained() override;
};

}  // namespace plotvista
