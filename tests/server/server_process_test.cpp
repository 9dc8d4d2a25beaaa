/*
 * Starts the built server as a child process and judges it from outside, by its exit code, its
 * signals and what it writes. Program sends the child's output to files, which the tests search
 * while it runs or read once it has ended. A test that needs complete output calls ExitCode first,
 * because that waits for the end. The database settings reach the child through the environment,
 * so a change made with setenv counts for programs started after it.
 */
#include <arpa/inet.h>
#include <fcntl.h>
#include <sys/socket.h>
#include <sys/wait.h>

#include <csignal>
#include <filesystem>
#include <fstream>
#include <regex>
#include <thread>

#include "persistence/test_database.h"

namespace {
// The program itself, as an operator starts it.
class Program {
 public:
  explicit Program(std::vector<std::string> arguments) {
    const auto folder = std::filesystem::read_symlink("/proc/self/exe").parent_path();
    arguments.insert(arguments.begin(), folder / "tidewake");
    // The list points into the strings of arguments, so arguments must not change between here and
    // execv. The null pointer marks the end of the list, as execv requires.
    std::vector<char*> list;
    for (auto& argument : arguments) list.push_back(argument.data());
    list.push_back(nullptr);
    const int nothing = open("/dev/null", O_RDWR);
    const int out = open(OutputFile("out").c_str(), O_CREAT | O_TRUNC | O_WRONLY, 0600);
    const int errors = open(OutputFile("err").c_str(), O_CREAT | O_TRUNC | O_WRONLY, 0600);
    pid = fork();
    if (pid == 0) {
      dup2(nothing, 0), dup2(out, 1), dup2(errors, 2);
      execv(list[0], list.data());
      // Reached only when execv fails. _exit ends the child without running the exit handlers or
      // flushing the buffers that fork copied from the test, and ExitCode then returns 127.
      _exit(127);
    }
    for (int file : {nothing, out, errors}) close(file);
  }
  ~Program() {
    // A test that stops early leaves its server running. It is killed and waited for here, so that
    // neither a process nor a zombie is left behind.
    if (!ended) Signal(SIGKILL), ExitCode();
    for (auto name : {"out", "err"}) std::filesystem::remove(OutputFile(name));
  }

  void Signal(int number) { kill(pid, number); }
  // Blocks until the child ends and returns -1 if a signal killed it, so 0 means that it left by
  // itself. Call it once: afterwards the child is gone and the pid may belong to another process,
  // which is why ended keeps the destructor from using it again.
  int ExitCode() {
    int status = 0;
    waitpid(pid, &status, 0);
    ended = true;
    return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
  }
  // Looks ten times a second, for about 30 s at most, since the server needs time to start. The
  // whole file is read anew each time, so text that was written earlier is found too.
  bool Says(const std::string& text) {
    for (int i = 0; i < 300; ++i) {
      if (Output().find(text) != std::string::npos) return true;
      std::this_thread::sleep_for(std::chrono::milliseconds(100));
    }
    return false;
  }
  std::string Output() const { return Read("out"); }
  std::string Errors() const { return Read("err"); }

 private:
  // The pid keeps test processes that run side by side apart, and the number keeps apart the
  // programs of one process.
  std::string OutputFile(const std::string& name) const {
    return testing::TempDir() + "program_" + std::to_string(getpid()) + "_" +
           std::to_string(number) + "." + name;
  }
  std::string Read(const std::string& name) const {
    std::ifstream file(OutputFile(name));
    return {std::istreambuf_iterator<char>(file), {}};
  }

  static inline int count = 0;
  const int number = count++;
  pid_t pid;
  bool ended = false;
};

// Binding to port 0 lets the system choose a free UDP port, and getsockname tells which one it
// took. The probe is closed again so that the server can bind the port itself.
std::string FreePort() {
  const int probe = socket(AF_INET, SOCK_DGRAM, 0);
  sockaddr_in address{.sin_family = AF_INET};
  socklen_t size = sizeof address;
  bind(probe, reinterpret_cast<sockaddr*>(&address), size);
  getsockname(probe, reinterpret_cast<sockaddr*>(&address), &size);
  close(probe);
  return std::to_string(ntohs(address.sin_port));
}

struct ServerProcess : DatabaseTest {};

// As somebody who isn't root runs it, on data that knows only the one who made it.
TEST(DatabaseScript, HandsItsInputToTheCommand) {
  // The first run makes the data and drops the database user it connects as; the second must start
  // on that same data and pass "help" through to cat. The blank in the folder's name shows whether
  // the script quotes its paths. The steps are joined by &&, so a failed one also shows in the
  // result of pclose.
  FILE* output = popen(
      "script=$PWD/tools/with_database PATH=/usr/bin:/bin; cd $(mktemp -d) &&"
      "$script 'old data' sh -c 'mariadb -S $TMPDIR/socket -e \"DROP USER CURRENT_USER\"' &&"
      "echo help | $script 'old data' cat",
      "r");
  char line[100] = "";
  fgets(line, sizeof line, output);
  EXPECT_EQ(pclose(output), 0);
  EXPECT_STREQ(line, "help\n");
}

TEST_F(ServerProcess, MakesItsSchemaAndStopsWhenAsked) {
  // The later rounds start on the tables that the first one made, so this also covers a start with
  // the schema in place.
  for (int signal : {SIGTERM, SIGINT, SIGHUP}) {
    Program server({"-headless", "-port", FreePort()});
    ASSERT_TRUE(server.Says("SERVER STARTED (targetFPS=60, frameTime=16ms)")) << server.Errors();
    ASSERT_TRUE(server.Says("DEDICATED SERVER CONSOLE ACTIVE"));
    server.Signal(signal);
    EXPECT_EQ(server.ExitCode(), 0);
    EXPECT_EQ(server.Errors(), "");
    const std::regex end("\n\\d{4}-\\d\\d-\\d\\d [\\d:]{8} [^\n]*all players are saved\\.\n");
    EXPECT_TRUE(std::regex_search(server.Output(), end)) << server.Output();
  }
  EXPECT_EQ(DatabaseConnection(connectionString)
                .SelectValue<int>("SELECT COUNT(*) FROM information_schema.TABLES WHERE "
                                  "TABLE_SCHEMA=DATABASE() AND TABLE_NAME='player_data'"),
            1);
}

TEST_F(ServerProcess, SaysInOneLineWhyItCannotRun) {
  const std::string port = FreePort();
  Program first({"-headless", "-port", port});
  ASSERT_TRUE(first.Says("SERVER STARTED"));
  // Waits for the end before it reads, then wants exit code 1 and exactly one line break, so the
  // reason may not be buried among other messages.
  const auto expectFailure = [](std::vector<std::string> arguments, const std::string& reason) {
    Program program(std::move(arguments));
    EXPECT_EQ(program.ExitCode(), 1);
    const std::string errors = program.Errors();
    EXPECT_NE(errors.find(reason), std::string::npos) << errors;
    EXPECT_EQ(std::count(errors.begin(), errors.end(), '\n'), 1) << errors;
  };
  // The first server holds both the port and the database. With its port the complaint is about
  // the port; with a free one the start gets as far as the database.
  expectFailure({"-headless", "-port", port}, "another program uses it");
  expectFailure({"-headless", "-port", FreePort()}, "Another server uses this database already.");
  first.Signal(SIGKILL);
  // A killed server cannot tidy up, yet the next one must get the same port and database. This
  // program is a temporary, so it is killed at the end of the statement and is out of the way of
  // the cases below.
  ASSERT_TRUE(Program({"-headless", "-port", port}).Says("SERVER STARTED"));
  expectFailure({"-headles"}, "Unknown flag \"-headles\"");
  expectFailure({"-headless", "-port", "sea"}, "\"sea\" is no port");
  expectFailure({"-headless", "-port"}, "-port needs a value");
  setenv("GAME_DB_CONNECTION", "Port=1;Database=x;User ID=x;Password=secret;", true);
  expectFailure({"-headless", "-port", FreePort()}, "(port 1)");
  setenv("GAME_DB_CONNECTION", "nonsense", true);
  expectFailure({"-headless", "-port", FreePort()}, "Server=...;");
  unsetenv("GAME_DB_CONNECTION");
  expectFailure({"-headless", "-port", FreePort()}, "set GAME_DB_CONNECTION");
}
}  // namespace
