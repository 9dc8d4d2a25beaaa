#pragma once
#include <cstdint>
#include <string>

class FieldVisitor;

// What a load-test client is told: by its template, then by the command line.
struct LoadBotSettings {
  static bool AreAskedFor();  // the command line wants a load-test client

  void Fields(FieldVisitor& field);
  void ReadArguments();  // what makes no sense there leaves a setting as it is

  std::string serverAddress = "127.0.0.1";
  int port = 7777;
  std::string transportMode = "auto";

  std::string userPrefix = "lb_";
  int botIndex = 1;
  std::string username;  // empty in the template: prefix and index make one
  std::string password;
  bool registersFirst = true;

  int framesPerSecond = 30;
  float moveInterval = 0.22f, moveRadius = 12;
  float speedBoostInterval = 8;
  bool attacks = true;
  float attackInterval = 1.2f, attackRange = 14, targetSearchInterval = 3;
};
