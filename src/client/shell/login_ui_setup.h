#pragma once

class Object;

// Gives a login panel of any scene a plain, centred layout. Children it lacks are skipped.
struct LoginUISetup {
  static void Setup(Object* panel);
};
