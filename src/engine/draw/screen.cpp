/*
 * Owns the SDL renderer and what it draws on: a window, a hidden window, or a plain surface in
 * memory. OpenWindow() and InMemory() build it and throw if they cannot. A frame starts with
 * Clear(), which also measures the size anew, and finishes with Present(). PixelAt() and
 * SavePicture() read back what the renderer holds; in memory that is still there after Present().
 */
#include "engine/draw/screen.h"

#include <SDL.h>
#include <SDL_image.h>

#include <algorithm>
#include <stdexcept>
#include <utility>

#include "engine/draw/texture.h"

namespace {

// To be called right after the failure, since a later SDL call may replace the error text.
std::runtime_error Failure(const char* what) {
  return std::runtime_error(std::string(what) + ": " + SDL_GetError());
}

std::shared_ptr<SDL_Renderer> Keep(SDL_Renderer* renderer) {
  if (!renderer) throw Failure("no renderer");
  return {renderer, SDL_DestroyRenderer};
}

}  // namespace

std::unique_ptr<Screen> Screen::OpenWindow(const std::string& title, int width, int height,
                                           Mode mode) {
  if (SDL_InitSubSystem(SDL_INIT_VIDEO) != 0) throw Failure("no display");
  // SDL's last resort is a window that nobody sees.
  if (SDL_GetCurrentVideoDriver() == std::string_view("offscreen") &&
      !SDL_getenv("SDL_VIDEODRIVER")) {
    // Whoever set SDL_VIDEODRIVER asked for that driver and gets past this check.
    SDL_QuitSubSystem(SDL_INIT_VIDEO);
    throw std::runtime_error("There is no display to play on.");
  }
  std::unique_ptr<Screen> screen(new Screen);
  screen->window = SDL_CreateWindow(title.c_str(), SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED,
                                    width, height, SDL_WINDOW_RESIZABLE | SDL_WINDOW_ALLOW_HIGHDPI);
  if (!screen->window) throw Failure("no window");
  screen->renderer = Keep(SDL_CreateRenderer(screen->window, -1, 0));
  SDL_RenderSetVSync(screen->Renderer(), 0);
  screen->SetMode(mode);
  // SetMode() returns early if the mode is already the right one, so the size has to be measured
  // here too.
  screen->MeasureSize();
  return screen;
}

std::unique_ptr<Screen> Screen::InMemory(int width, int height) {
  // SDL has a display that nobody sees, with the same renderer as a real one.
  SDL_SetHint(SDL_HINT_VIDEODRIVER, "offscreen");
  bool hasDisplay = SDL_InitSubSystem(SDL_INIT_VIDEO) == 0;
  // Taken back at once, so that a window opened later finds a real display.
  SDL_ResetHint(SDL_HINT_VIDEODRIVER);
  std::unique_ptr<Screen> screen(new Screen);
  screen->inMemory = true;
  // If video was already running, SDL keeps the driver it has and ignores the hint, so the name is
  // checked.
  if (hasDisplay && SDL_GetCurrentVideoDriver() == std::string_view("offscreen")) {
    screen->window = SDL_CreateWindow("", 0, 0, width, height, SDL_WINDOW_OPENGL);
    if (screen->window)
      if (SDL_Renderer* made = SDL_CreateRenderer(screen->window, -1, SDL_RENDERER_ACCELERATED))
        screen->renderer = Keep(made);
  }
  if (!screen->renderer) {
    // The destructor frees a window and leaves video only if `window` is set. As the surface takes
    // over here, both are done now and the pointer is emptied.
    if (screen->window) SDL_DestroyWindow(std::exchange(screen->window, nullptr));
    if (hasDisplay) SDL_QuitSubSystem(SDL_INIT_VIDEO);
    screen->surface =
        SDL_CreateRGBSurfaceWithFormat(0, width, height, 32, SDL_PIXELFORMAT_ARGB8888);
    if (!screen->surface) throw Failure("no picture to draw on");
    screen->renderer = Keep(SDL_CreateSoftwareRenderer(screen->surface));
  }
  screen->MeasureSize();
  return screen;
}

Screen::~Screen() {
  // The renderer goes first, because it draws on the surface or window freed below. The cursor
  // must go before video shuts down.
  renderer.reset();
  SDL_FreeSurface(surface);
  if (!window) return;
  cursor.reset();
  SDL_DestroyWindow(window);
  SDL_QuitSubSystem(SDL_INIT_VIDEO);
}

float Screen::PixelsPerPoint() const {
  int points = 0;
  if (window) SDL_GetWindowSize(window, &points, nullptr);
  // A window 1280 points wide with 2560 pixels gives 2. Without a window, or with one of no width,
  // it is 1.
  return points > 0 ? size.x / points : 1;
}

void Screen::SetMode(Mode next) {
  if (mode == next) return;
  mode = next;
  if (!window) return;
  // The desktop kind of full screen keeps the display's resolution, so the number of pixels
  // changes and is measured again.
  SDL_SetWindowFullscreen(window, mode == Mode::FullScreen ? SDL_WINDOW_FULLSCREEN_DESKTOP : 0);
  MeasureSize();
}

void Screen::MeasureSize() {
  int width, height;
  SDL_GetRendererOutputSize(Renderer(), &width, &height);
  // A minimised window may have no pixels, and whoever divides by them would never recover.
  size = {float(std::max(width, 1)), float(std::max(height, 1))};
}

void Screen::Clear(const Color& color) {
  MeasureSize();  // the player may have resized the window
  Pixel pixel = color;
  SDL_RenderSetClipRect(Renderer(), nullptr);
  SDL_SetRenderDrawColor(Renderer(), pixel.r, pixel.g, pixel.b, 255);
  SDL_RenderClear(Renderer());
}

void Screen::Present() {
  if (inMemory)
    SDL_RenderFlush(Renderer());  // the picture stays for whoever looks at it
  else
    SDL_RenderPresent(Renderer());
}

Pixel Screen::PixelAt(int x, int y) const {
  Pixel pixel;
  // Here y counts from the bottom and SDL from the top: at a height of 600, y = 0 is row 599. Each
  // call waits for the renderer, so it is slow for many pixels.
  SDL_Rect place{x, int(size.y) - 1 - y, 1, 1};
  SDL_RenderReadPixels(Renderer(), &place, SDL_PIXELFORMAT_RGBA32, &pixel, sizeof pixel);
  return pixel;
}

bool Screen::SavePicture(const std::string& pngFile) const {
  std::shared_ptr<SDL_Surface> picture(
      SDL_CreateRGBSurfaceWithFormat(0, int(size.x), int(size.y), 24, SDL_PIXELFORMAT_RGB24),
      SDL_FreeSurface);
  // Stops at the first step that fails and returns false. Transparency is not saved.
  return picture &&
         SDL_RenderReadPixels(Renderer(), nullptr, SDL_PIXELFORMAT_RGB24, picture->pixels,
                              picture->pitch) == 0 &&
         IMG_SavePNG(picture.get(), pngFile.c_str()) == 0;
}

void Screen::SetCursor(const std::shared_ptr<Texture>& picture, int hotX, int hotY) {
  if (!window) return;
  if (!picture) {
    SDL_SetCursor(SDL_GetDefaultCursor());
    cursor.reset();
    return;
  }
  std::vector<Pixel> pixels = picture->ReadPixels(), rows;  // the platform counts from the top
  // Copies the last row first: with a height of 32, y runs from 31 down to 0.
  for (int y = picture->Height(), width = picture->Width(); y-- > 0;)
    rows.insert(rows.end(), &pixels[y * width], &pixels[y * width] + width);
  // The surface only borrows the memory of `rows`, which must therefore live until the cursor is
  // made.
  SDL_Surface* image = SDL_CreateRGBSurfaceWithFormatFrom(
      rows.data(), picture->Width(), picture->Height(), 32, picture->Width() * int(sizeof(Pixel)),
      SDL_PIXELFORMAT_RGBA32);
  SDL_Cursor* made = SDL_CreateColorCursor(image, hotX, hotY);
  SDL_FreeSurface(image);
  // On failure the cursor in use stays.
  if (!made) return;
  // The new cursor is set before the assignment below frees the old one, so the one on display is
  // never freed.
  SDL_SetCursor(made);
  cursor =
      std::shared_ptr<void>(made, [](void* old) { SDL_FreeCursor(static_cast<SDL_Cursor*>(old)); });
}
