#pragma once
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "engine/draw/shapes.h"

struct SDL_Renderer;
struct SDL_Texture;
class Screen;

// A picture to draw with. It comes from a PNG file or is written at run time. Rows are counted from
// the bottom. It reaches the graphics card when it is first drawn; pictures of files then give up
// their pixels and keep one bit for each: "solid enough to be clicked".
class Texture {
 public:
  enum class Filter { Smooth, Nearest };

  // A resource by its path without extension; none when it is missing.
  static std::shared_ptr<Texture> Load(const std::string& path);
  static std::shared_ptr<Texture> Create(int width, int height, Filter filter = Filter::Smooth);
  static std::shared_ptr<Texture> Create(int width, int height, std::vector<Pixel> pixels,
                                         Filter filter = Filter::Smooth);
  ~Texture();
  Texture(const Texture&) = delete;

  int Width() const { return width; }
  int Height() const { return height; }
  bool IsSolidAt(int x, int y) const;  // opacity of at least 0.1; outside nothing is solid

  std::vector<Pixel> ReadPixels() const;  // a copy, also of a picture that came from a file

  // Run-time textures only. Whoever writes through EditPixels has changed the whole picture.
  std::span<const Pixel> Pixels() const { return pixels; }
  std::span<Pixel> EditPixels();
  void Write(int x, int y, int width, int height, const Pixel* rows);

  // Small versions keep a picture calm when it is drawn much smaller than it is. Pictures that are
  // always drawn pixel by pixel do without.
  void KeepFullSizeOnly() { levelLimit = 1; }
  bool HasSmallVersions() const { return levelLimit > 1 && filter == Filter::Smooth; }

  // For the painter: the version that fits a drawing with this many texture pixels per screen
  // pixel.
  SDL_Texture* OnCard(const Screen& screen, float shrink);

 private:
  Texture(int width, int height, std::vector<Pixel> pixels, Filter filter);
  void Upload(const Screen& screen);
  void DropCard();

  int width, height;
  Filter filter;
  std::string path;  // empty for run-time textures
  std::vector<Pixel> pixels;
  std::vector<bool> solid;
  int levelLimit = 6;
  std::vector<SDL_Texture*> levels;
  std::weak_ptr<SDL_Renderer> card;
  SDL_Renderer* cardAddress = nullptr;  // means something only while the card lives
  bool IsOn(const Screen& screen) const;
  int dirtyLow = 0, dirtyHigh = 0;  // rows that changed since they were sent to the card
};
