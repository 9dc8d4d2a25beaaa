/*
 * Shows a list of pictures evenly over a given time, then hands the object back to the pool. Play
 * sets afresh what an earlier use left behind.
 */
#include "combat/short_film.h"

#include "client/view/universal_object_pool.h"
#include "engine/draw/sprite_renderer.h"

static constexpr int orderOverShots = 390;  // and below the numbers

void ShortFilm::OnCreate() {
  screen = GetObject().Add<SpriteRenderer>();
  screen->SetOrder(orderOverShots);
}

// Only a pointer to the pictures is kept, so the vector must outlive the film, and it must not be
// empty.
void ShortFilm::Play(const std::vector<Sprite>& newPictures, float seconds, Vec3 place,
                     float size) {
  pictures = &newPictures;
  length = seconds;
  age = 0;
  screen->SetSprite(pictures->front());
  GetObject().SetPosition(place);
  GetObject().SetLocalScale({size, size, 1});
}

void ShortFilm::OnUpdate() {
  age += float(GetWorld().deltaTime);
  // Leaving at the full length keeps the index below the number of pictures: 8 pictures over 0.4
  // seconds show index 2 at age 0.1.
  if (age >= length) return UniversalObjectPool::Release(*this);
  screen->SetSprite((*pictures)[size_t(age / length * float(pictures->size()))]);
}
