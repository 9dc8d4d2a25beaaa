/*
 * Fills "Content" with a copy of its first row for every login that Load returns, and passes
 * clicks on as signals. Refresh has to be called after a change made elsewhere; Remove calls it
 * itself.
 */
#include "client/shell/saved_login_list.h"

#include "engine/text.h"
#include "engine/ui/selectable.h"
#include "engine/ui/text.h"
#include "engine/world.h"

static const Registered<SavedLoginList> registered;

void SavedLoginList::Refresh() {
  Object* content = GetObject().Child("Content");
  if (!content || content->Children().empty()) return;
  // A copy, since destroying and adding rows may change the children. Row 0 stays as the pattern.
  const std::vector<Object*> rows = content->Children();
  for (size_t i = 1; i < rows.size(); ++i) GetWorld().Destroy(rows[i]);
  const std::vector<SavedLogin> all = logins.Load();
  for (const SavedLogin& login : all) AddRow(*rows[0], login);
  GetObject().SetActive(!all.empty());
}

void SavedLoginList::AddRow(Object& pattern, const SavedLogin& login) {
  Object& row = GetWorld().Instantiate(pattern, pattern.Parent());
  row.name = "SavedLogin_" + login.username;
  row.SetActive(true);
  // Just the label is normalized; the signals carry the name as it was stored.
  if (Object* name = row.FindBelow("Username")) name->Get<Text>()->SetText(Nfkc(login.username));
  // The handlers hold their own copy of the login, because the list in Refresh is gone by the time
  // of a click.
  row.Get<Button>()->clicked.Add(*this, [this, login] { picked(login); });
  if (Object* remove = row.FindBelow("Remove"))
    remove->Get<Button>()->clicked.Add(*this, [this, login] { Remove(login); });
}

void SavedLoginList::Remove(const SavedLogin& login) {
  logins.Forget(login.username);
  removed(login);
  // Comes last, because login belongs to a handler of a row that is destroyed here.
  Refresh();
}
