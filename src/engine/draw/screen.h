#pragma once
#include <memory>
#include <string>

#include "engine/draw/shapes.h"

struct SDL_Renderer;
struct SDL_Surface;
struct SDL_Window;
class Texture;

// What the player looks at: a window, or a picture in memory that tests draw on without a display.
// All positions are pixels, counted from the lower left corner.
class Screen {
 public:
  enum class Mode { Framed, FullScreen };  // full screen is a borderless window

  // Throws std::runtime_error when the platform has no display.
  static std::unique_ptr<Screen> OpenWindow(const std::string& title, int width, int height,
                                            Mode mode = Mode::Framed);
  // Draws like a window wherever the platform can; with SDL_VIDEODRIVER=dummy more coarsely.
  static std::unique_ptr<Screen> InMemory(int width, int height);
  ~Screen();

  Vec2 Size() const { return size; }
  float PixelsPerPoint() const;  // the window's mouse positions count in points
  void SetMode(Mode mode);

  void Clear(const Color& color);  // the whole screen, also outside every viewport
  void Present();                  // shows the finished picture

  Pixel PixelAt(int x, int y) const;  // slow, for tests
  bool SavePicture(const std::string& pngFile) const;

  // The hot spot is counted from the picture's upper left corner. None = the platform's cursor.
  void SetCursor(const std::shared_ptr<Texture>& picture, int hotX = 0, int hotY = 0);

  SDL_Window* Window() const { return window; }
  SDL_Renderer* Renderer() const { return renderer.get(); }
  // Textures hold their copy on the graphics card only as long as this lives.
  std::weak_ptr<SDL_Renderer> RendererLife() const { return renderer; }

 private:
  Screen() = default;
  void MeasureSize();

  SDL_Window* window = nullptr;
  SDL_Surface* surface = nullptr;
  std::shared_ptr<SDL_Renderer> renderer;
  std::shared_ptr<void> cursor;
  Mode mode = Mode::Framed;
  bool inMemory = false;
  Vec2 size;
};
