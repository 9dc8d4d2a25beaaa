#include "persistence/database_lock.h"

#include <thread>

#include "persistence/database_line.h"
#include "persistence/test_database.h"

using namespace std::chrono_literals;
using DatabaseLockTest = DatabaseTest;

TEST_F(DatabaseLockTest, IsTakenAgainAfterAnOutage) {
  DatabaseLine line(connectionString);
  std::optional<DatabaseLock> first(line.connectionString);
  EXPECT_THROW(DatabaseLock{connectionString}, std::runtime_error);
  line.isCut = true;
  std::this_thread::sleep_for(1500ms);
  line.isCut = false;
  std::this_thread::sleep_for(500ms);
  EXPECT_THROW(DatabaseLock{connectionString}, std::runtime_error);
  EXPECT_FALSE(first->IsLost());

  line.isCut = true;
  const DatabaseLock second(connectionString);
  EXPECT_FALSE(first->IsLost());
  line.isCut = false;
  for (int i = 0; i < 100 && !first->IsLost(); ++i) std::this_thread::sleep_for(100ms);
  EXPECT_TRUE(first->IsLost());
}
