/*
 * Builds object trees from JSON and copies trees that already exist. For scenes and templates,
 * SceneReader makes the objects and lets each component's Fields pull its values through a
 * FieldReader and Json, while references are noted and resolved once the trees stand. Json reports
 * each name it finds to the reader current on this thread, which serves both error messages and
 * warnings about unknown fields. Instantiate uses the same Fields to copy values and to turn
 * references towards the copies. Objects become active last, after their references are set.
 */
#include "engine/scene.h"

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <stdexcept>

#include "engine/fields.h"
#include "engine/log.h"
#include "engine/numbers.h"
#include "engine/scene_files.h"
#include "engine/world.h"

using Node = nlohmann::json;

// Builds the objects of scenes and templates. References are looked up at the end, when all exist.
class SceneReader {
 public:
  // Readers on one thread form a stack: one made while another is at work takes over, and its
  // destructor gives the place back.
  explicit SceneReader(World& world) : world(world), outer(std::exchange(current, this)) {}
  ~SceneReader() { current = outer; }

  // Calls itself for the children, with root still naming the top of the tree. Throws on a layer
  // the world does not know, so the layers must be entered before.
  Object& Build(const Node& node, Object* parent, bool isTemplate) {
    Object& object = world.MakeObject(node.value("name", "Object"), parent, isTemplate);
    if (!parent) root = &object;
    const Json json(&node);
    // Only the object's own wish. Whether it is active in the hierarchy is settled after the
    // references are resolved.
    object.active = node.value("active", true);
    object.survivesSceneChange = node.value("survivesSceneChange", false);
    if (auto layer = node.find("layer"); layer != node.end()) {
      object.layer = world.LayerNamed(layer->get<std::string>());
      if (object.layer < 0)
        throw std::runtime_error("object \"" + PathOf(object) +
                                 "\": no such layer: " + layer->get<std::string>());
    }
    if (!json["position"].IsMissing()) ReadField(json["position"], object.localPosition);
    if (!json["scale"].IsMissing()) ReadField(json["scale"], object.localScale);
    object.localRotation = node.value("rotation", 0.f);
    for (auto& component : ListIn(node, "components")) {
      // The object is not active yet, so that creation steps find every value and every sibling.
      Component& made =
          object.Add(*ComponentType::Find(component["type"].get_ref<const std::string&>()));
      made.SetEnabled(component.value("enabled", true));
      ReadFields(made, component);
    }
    for (auto& child : ListIn(node, "children")) Build(child, &object, isTemplate);
    return object;
  }

  void ResolveReferences() {
    for (auto& reference : references) {
      const std::string& name = reference.name;
      // The nearest one, so that a copy of a template finds its own parts.
      Object* target = nullptr;
      // Widens the search one ancestor at a time: the object itself, a path of its direct
      // children, then everything below it. For a component on Ship/Cabin that asks for "Door", a
      // door in the cabin thus wins over one elsewhere on the ship.
      for (Object* at = &reference.place.component->GetObject(); at && !target; at = at->parent) {
        target = at->name == name ? at : at->Child(name);
        if (!target) target = at->FindBelow(name);
      }
      // Only scene objects may look through the whole world; a template must find its targets in
      // its own tree.
      if (!target && !reference.root->isTemplate) target = FindByPath(name);
      try {
        if (!target) throw std::runtime_error("refers to a missing object: " + name);
        reference.assign(reference.field, *target);
      } catch (const std::exception& error) {
        // The place was noted while reading, so the message can still name the component and the
        // field.
        throw std::runtime_error(Fault(reference.place, error.what()));
      }
    }
  }

  // Called while a field is being read, so that LastPlace names that field. The address is kept
  // until ResolveReferences, and the field must not move before then.
  void DeferReference(std::string name, void* field, void (*assign)(void*, Object&)) {
    references.push_back({std::move(name), field, assign, root, LastPlace()});
  }

  // Whatever was asked for by its name, to find what nobody asks for.
  std::vector<const Node*> asked;

  static inline thread_local SceneReader* current = nullptr;

 private:
  struct Place {
    Component* component;
    std::string field;
    // A copy, because references are resolved after LoadScenes has let go of the scene's document.
    Node value;
  };
  struct Reference {
    std::string name;
    void* field;
    void (*assign)(void*, Object&);
    Object* root;
    Place place;
  };

  // Returns a reference, so the empty list has to outlive the call.
  static const Node& ListIn(const Node& node, const char* name) {
    static const Node none = Node::array();
    auto found = node.find(name);
    return found == node.end() ? none : *found;
  }

  // Lets the component read its fields, then warns of each name in the record that nobody asked
  // for. A value that cannot be read throws, while an unknown name is only logged, so a misspelt
  // field keeps its default.
  void ReadFields(Component& component, const Node& node) {
    reading = &component;
    readingFrom = &node;
    // Drops what the previous component and Build itself asked for.
    asked.clear();
    try {
      FieldReader reader{Json(&node)};
      component.Fields(reader);
    } catch (const std::exception& error) {
      throw std::runtime_error(Fault(LastPlace(), error.what()));
    }
    // Sorted for the binary search only now, as LastPlace needs the order of asking.
    std::sort(asked.begin(), asked.end());
    for (auto& [name, value] : node.items()) {
      if (name == "type" || name == "enabled") continue;
      const bool isKnown = std::binary_search(asked.begin(), asked.end(), &value);
      if (const std::string unknown = isKnown ? FindUnasked(value) : name; !unknown.empty())
        LogWarning(Fault({&component, name, value}, "unknown field \"" + unknown + '"'));
    }
  }

  // Goes back through the names asked for to the latest one that stands directly in the
  // component's record. If "path" was asked for and then "x" inside it, "x" is not found among the
  // record's own entries and "path" is the answer. With nothing asked for, only the component is
  // named.
  Place LastPlace() const {
    for (size_t i = asked.size(); i-- > 0;)
      for (auto& [name, value] : readingFrom->items())
        if (&value == asked[i]) return {reading, name, value};
    return {reading};
  }

  // The first name in a record or a list of records that nobody asked for, or an empty text.
  std::string FindUnasked(const Node& value) const {
    // Whether a list holds records is judged by its first element. Lists of plain numbers or texts
    // have no names to check.
    if (value.is_array() && !value.empty() && value[0].is_object()) {
      for (auto& record : value)
        if (std::string name = FindUnasked(record); !name.empty()) return name;
    } else if (value.is_object()) {
      for (auto& [name, inside] : value.items()) {
        if (!std::binary_search(asked.begin(), asked.end(), &inside)) return name;
        if (std::string deeper = FindUnasked(inside); !deeper.empty()) return deeper;
      }
    }
    return {};
  }

  static std::string PathOf(const Object& object) {
    return (object.parent ? PathOf(*object.parent) + '/' : "") + object.name;
  }

  // The path of objects from the root, the component and, where FindField knows it, the file, so
  // that the faulty entry can be found.
  static std::string Fault(const Place& place, const std::string& what) {
    const std::string component = place.component->ClassName();
    const std::string file = SceneFiles::FindField(component, place.field, place.value);
    return "object \"" + PathOf(place.component->GetObject()) + "\", " + component + ": " + what +
           (file.empty() ? "" : " (" + file + ')');
  }

  // For "Ship/Mast/Flag" the world is searched for "Ship", and "Mast/Flag" is followed from there
  // through direct children. Without a slash the whole text is the name.
  Object* FindByPath(const std::string& path) {
    const auto slash = path.find('/');
    Object* first = world.FindAny(path.substr(0, slash));
    return !first || slash == path.npos ? first : first->Child(path.substr(slash + 1));
  }

  World& world;
  SceneReader* outer;
  Object* root = nullptr;
  Component* reading = nullptr;
  const Node* readingFrom = nullptr;
  std::vector<Reference> references;
};

namespace {
// Turns the untyped pointer in a Json back into a node. A missing value throws here, so whoever
// has a default to keep must ask IsMissing first.
const Node& NodeOf(const void* node) {
  if (!node) throw std::runtime_error("a value is missing");
  return *static_cast<const Node*>(node);
}
}  // namespace

// A missing value is simply no list, where the other questions throw.
bool Json::IsList() const { return node && NodeOf(node).is_array(); }
bool Json::AsBool() const { return NodeOf(node).get<bool>(); }
double Json::AsNumber() const { return NodeOf(node).get<double>(); }
int64_t Json::AsInteger() const {
  const Node& value = NodeOf(node);
  // 3.0 passes as 3, but 3.5 is refused, as the conversion below would silently cut it off.
  if (value.is_number_float() && value.get<double>() != std::floor(value.get<double>()))
    throw std::runtime_error("expected a whole number, found " + value.dump());
  return value.get<int64_t>();
}
std::string Json::AsText() const { return NodeOf(node).get<std::string>(); }
size_t Json::Size() const { return NodeOf(node).size(); }
// An index beyond the list throws, and so does a negative one, which turns into a huge size_t.
Json Json::operator[](int index) const { return Json(&NodeOf(node).at(size_t(index))); }
// An absent name gives a missing Json and no error, but asking that one for something deeper
// throws. Only names that were found are noted for the reader; there may be none when JSON is read
// outside of scenes.
Json Json::operator[](const char* name) const {
  const Node& value = NodeOf(node);
  auto found = value.find(name);
  if (found == value.end()) return Json(nullptr);
  if (SceneReader::current) SceneReader::current->asked.push_back(&*found);
  return Json(&*found);
}

void ReadField(const Json& json, Vec2& value) {
  value = {float(json[0].AsNumber()), float(json[1].AsNumber())};
}
void ReadField(const Json& json, Vec3& value) {
  // A list of two numbers keeps the z that the field already has: [4, 5] read into a scale of 1,
  // 1, 1 gives 4, 5, 1.
  value = {float(json[0].AsNumber()), float(json[1].AsNumber()),
           json.Size() > 2 ? float(json[2].AsNumber()) : value.z};
}
// Accepts a list of three or four numbers, opaque if the fourth is left out, or a text that
// ParseHexColor understands.
void ReadField(const Json& json, Color& value) {
  if (json.IsList()) {
    value = {float(json[0].AsNumber()), float(json[1].AsNumber()), float(json[2].AsNumber()),
             json.Size() > 3 ? float(json[3].AsNumber()) : 1};
    return;
  }
  const std::string text = json.AsText();
  const auto color = ParseHexColor(text);
  if (!color) throw std::runtime_error("no colour: " + text);
  value = *color;
}

void FieldReader::Visit(const char* name, void* field, const FieldType& type) {
  // A field with an empty name is given the whole record to read.
  const Json value = *name ? json[name] : json;
  // An absent field keeps the value that the component was made with.
  if (value.IsMissing()) return;
  try {
    type.read(value, field);
  } catch (const std::exception& error) {
    throw std::runtime_error(std::string("field \"") + name + "\": " + error.what());
  }
}

// Needs a SceneReader at work on this thread, since the target may not have been built yet.
void ReadReference(const Json& json, void* field, void (*assign)(void*, Object&)) {
  SceneReader::current->DeferReference(json.AsText(), field, assign);
}

namespace {
struct Startup {
  StartupFunction::Phase phase;
  int order;
  void (*run)();
};
// Made at its first use, because StartupFunction objects in other files may register before this
// file's own statics are ready.
std::vector<Startup>& StartupTable() {
  static std::vector<Startup> table;
  return table;
}

void RunStartup(StartupFunction::Phase phase) {
  // A copy, so a function that registers another one does not disturb the loop. The stable sort
  // keeps functions of equal order as they were registered.
  auto table = StartupTable();
  std::stable_sort(table.begin(), table.end(), [](auto& a, auto& b) { return a.order < b.order; });
  for (auto& entry : table) {
    if (entry.phase != phase) continue;
    try {
      entry.run();
    } catch (...) {
      // One that fails is reported, and the others still run.
      ReportException(nullptr, "start-up function");
    }
  }
}
}  // namespace

StartupFunction::StartupFunction(Phase phase, int order, void (*run)()) {
  StartupTable().push_back({phase, order, run});
}

// Replaces the loaded scenes by the named ones. The first call runs the start-up functions around
// the loading; later calls first destroy the roots that do not survive. All names share one
// reader, and their objects are resolved and activated together, so references may lead from one
// scene into another. An error in a file leaves by exception before anything new is activated.
void World::LoadScenes(const std::vector<std::string>& names) {
  WorldScope scope(*this);
  const bool first = !std::exchange(hasScene, true);
  if (first) {
    RunStartup(StartupFunction::BeforeScene);
  } else {
    // Goes through a copy, so that changes to the roots during the loop do no harm. Only the
    // root's flag counts; its children share its fate.
    for (auto all = roots; Object * root : all)
      if (!root->survivesSceneChange) Destroy(root);
    sceneUnloaded();
  }
  SceneFiles files;
  SceneReader reader(*this);
  std::vector<Object*> made;
  for (auto& name : names) {
    try {
      const Node scene = files.ReadScene(name);
      // Comes before the objects, since Build refuses unknown layers. Names already known keep
      // their number, and new ones go to the end.
      for (auto& layer : scene.value("layers", Node::array()))
        if (LayerNamed(layer.get<std::string>()) < 0) layers.push_back(layer);
      for (auto& node : scene.at("objects")) made.push_back(&reader.Build(node, nullptr, false));
    } catch (const std::exception& error) {
      throw std::runtime_error("scene " + name + ": " + error.what());
    }
  }
  reader.ResolveReferences();
  Activate(made);
  if (first) RunStartup(StartupFunction::AfterScene);
  sceneLoaded();
}

// Builds a template at its first request and answers from the map afterwards. The tree is not
// activated here; it serves as a model for Instantiate.
Object* World::Template(const std::string& name) {
  if (auto found = templates.find(name); found != templates.end()) return found->second;
  // The null is remembered too, so a missing file is looked for only once. A template that fails
  // to load is not entered and will be read again at the next request.
  if (!std::filesystem::exists(SceneFiles::PathOf("templates/" + name)))
    return templates[name] = nullptr;
  try {
    SceneFiles files;
    SceneReader reader(*this);
    Object& object = reader.Build(files.ReadTemplate(name), nullptr, true);
    reader.ResolveReferences();
    object.templateName = name;
    return templates[name] = &object;
  } catch (const std::exception& error) {
    throw std::runtime_error("template " + name + ": " + error.what());
  }
}

namespace {
// Gathers the addresses of a component's fields without reading them, for copying and repointing.
// They hold only as long as the fields stay where they are.
struct FieldCollector final : FieldVisitor {
  struct Field {
    void* field;
    const FieldType* type;
  };
  std::vector<Field> fields;
  void Visit(const char*, void* field, const FieldType& type) override {
    fields.push_back({field, &type});
  }
};

// Pairs the fields by position, so both components must be of one type, and Fields must visit the
// same fields in the same order for each of them.
void CopyFields(Component& from, Component& to) {
  FieldCollector source, target;
  from.Fields(source);
  to.Fields(target);
  for (size_t i = 0; i < source.fields.size(); ++i)
    source.fields[i].type->copy(source.fields[i].field, target.fields[i].field);
}
}  // namespace

// Finds the counterpart by its index, which works because CopyTree adds components in the
// original's order. Null means that the original's object was not part of the copied tree.
Component* CopyOf(const Component& original, const Copies& copies) {
  auto found = copies.find(&original.GetObject());
  if (found == copies.end()) return nullptr;
  auto& from = original.GetObject().Components();
  for (size_t i = 0; i < from.size(); ++i)
    if (from[i].get() == &original) return found->second->Components()[i].get();
  return nullptr;
}

// Copies an object, then its children, and enters each pair in `copies`. Fields are taken over as
// they are, so references between parts still lead to the original tree until Instantiate repoints
// them.
Object& World::CopyTree(const Object& original, Object* parent, Copies& copies) {
  Object& copy = MakeObject(original.name, parent, false);
  copies[&original] = &copy;
  copy.layer = original.layer;
  copy.active = original.active;
  copy.survivesSceneChange = original.survivesSceneChange;
  copy.templateName = original.templateName;
  copy.localPosition = original.localPosition;
  copy.localRotation = original.localRotation;
  copy.localScale = original.localScale;
  for (auto& component : original.components) {
    Component& made = copy.Add(*component->type);
    made.enabled = component->enabled;
    CopyFields(*component, made);
  }
  for (Object* child : original.children) CopyTree(*child, &copy, copies);
  return copy;
}

// The position is a place in the world, also below a parent. Rotation and scale stay the local
// ones of the original.
Object& World::Instantiate(const Object& original, Vec3 position, Object* parent) {
  Copies copies;
  Object& copy = CopyTree(original, parent, copies);
  copy.SetPosition(position);
  // Has to wait until the whole tree is copied, because a part may refer to one that comes later.
  // It also has to precede RefreshActive, so that components becoming active see their own tree
  // and not the original.
  for (auto& [from, to] : copies) {
    for (auto& component : to->components) {
      FieldCollector collector;
      component->Fields(collector);
      for (auto& [field, type] : collector.fields) type->repoint(field, copies);
    }
  }
  copy.RefreshActive();
  if (parent) parent->childrenChanged();
  return copy;
}

// Places the copy where the original stands in the world, even if the new parent is somewhere
// else.
Object& World::Instantiate(const Object& original, Object* parent) {
  return Instantiate(original, original.Position(), parent);
}
