#pragma once

// A server admits only clients of its own version.
inline constexpr char gameVersion[] = "1.0";
