#include "engine/scene.h"

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <fstream>
#include <nlohmann/json.hpp>
#include <set>
#include <stdexcept>

#include "engine/fields.h"
#include "engine/log.h"
#include "engine/numbers.h"
#include "engine/resources.h"
#include "engine/world.h"

using Node = nlohmann::json;

namespace {
const Node& NodeOf(const void* node) {
  if (!node) throw std::runtime_error("a value is missing");
  return *static_cast<const Node*>(node);
}
}  // namespace

bool Json::IsList() const { return node && NodeOf(node).is_array(); }
bool Json::AsBool() const { return NodeOf(node).get<bool>(); }
double Json::AsNumber() const { return NodeOf(node).get<double>(); }
int64_t Json::AsInteger() const {
  const Node& value = NodeOf(node);
  if (value.is_number_float() && value.get<double>() != std::floor(value.get<double>()))
    throw std::runtime_error("expected a whole number, found " + value.dump());
  return value.get<int64_t>();
}
std::string Json::AsText() const { return NodeOf(node).get<std::string>(); }
size_t Json::Size() const { return NodeOf(node).size(); }
Json Json::operator[](int index) const { return Json(&NodeOf(node).at(size_t(index))); }
Json Json::operator[](const char* name) const {
  const Node& value = NodeOf(node);
  auto found = value.find(name);
  return Json(found == value.end() ? nullptr : &*found);
}

void ReadField(const Json& json, Vec2& value) {
  value = {float(json[0].AsNumber()), float(json[1].AsNumber())};
}
void ReadField(const Json& json, Vec3& value) {
  value = {float(json[0].AsNumber()), float(json[1].AsNumber()),
           json.Size() > 2 ? float(json[2].AsNumber()) : value.z};
}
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
  const Json value = *name ? json[name] : json;
  if (value.IsMissing()) return;
  try {
    type.read(value, field);
  } catch (const std::exception& error) {
    throw std::runtime_error(std::string("field \"") + name + "\": " + error.what());
  }
}

// Builds the objects of one file. References are looked up at the end, when all of them exist.
class SceneReader {
 public:
  explicit SceneReader(World& world) : world(world), outer(std::exchange(current, this)) {}
  ~SceneReader() { current = outer; }

  Object& Build(const Node& node, Object* parent, bool isTemplate) {
    Object& object = world.MakeObject(node.value("name", "Object"), parent, isTemplate);
    if (!parent) root = &object;
    const Json json(&node);
    object.active = node.value("active", true);
    object.survivesSceneChange = node.value("survivesSceneChange", false);
    if (auto layer = node.find("layer"); layer != node.end()) {
      object.layer = world.LayerNamed(layer->get<std::string>());
      if (object.layer < 0) Fail(object, "no such layer: " + layer->get<std::string>());
    }
    if (!json["position"].IsMissing()) ReadField(json["position"], object.localPosition);
    if (!json["scale"].IsMissing()) ReadField(json["scale"], object.localScale);
    object.localRotation = node.value("rotation", 0.f);
    for (auto& component : node.value("components", Node::array())) {
      const std::string name = component.at("type");
      const ComponentType* type = ComponentType::Find(name);
      if (!type) Fail(object, "no such component: " + name);
      // The object is not active yet, so that creation steps find every value and every sibling.
      Component& made = object.Add(*type);
      made.SetEnabled(component.value("enabled", true));
      owner = &object;
      try {
        FieldReader reader{Json(&component)};
        made.Fields(reader);
      } catch (const std::exception& error) {
        Fail(object, name + ", " + error.what());
      }
    }
    for (auto& child : node.value("children", Node::array())) Build(child, &object, isTemplate);
    return object;
  }

  void ResolveReferences() {
    for (auto& reference : references) {
      const std::string& name = reference.name;
      // The nearest one, so that a copy of a template finds its own parts.
      Object* target = nullptr;
      for (Object* at = reference.owner; at && !target; at = at->parent) {
        target = at->name == name ? at : at->Child(name);
        if (!target) target = at->FindBelow(name);
      }
      if (!target && !reference.root->isTemplate) target = FindByPath(name);
      if (!target) Fail(*reference.owner, "refers to a missing object: " + name);
      reference.assign(reference.field, *target);
    }
  }

  void DeferReference(std::string name, void* field, void (*assign)(void*, Object&)) {
    references.push_back({std::move(name), field, assign, owner, root});
  }

  static inline thread_local SceneReader* current = nullptr;

 private:
  struct Reference {
    std::string name;
    void* field;
    void (*assign)(void*, Object&);
    Object *owner, *root;
  };

  Object* FindByPath(const std::string& path) {
    const auto slash = path.find('/');
    Object* first = world.FindAny(path.substr(0, slash));
    return !first || slash == path.npos ? first : first->Child(path.substr(slash + 1));
  }

  [[noreturn]] static void Fail(const Object& object, const std::string& what) {
    throw std::runtime_error("object \"" + object.name + "\": " + what);
  }

  World& world;
  SceneReader* outer;
  Object *root = nullptr, *owner = nullptr;
  std::vector<Reference> references;
};

void ReadReference(const Json& json, void* field, void (*assign)(void*, Object&)) {
  SceneReader::current->DeferReference(json.AsText(), field, assign);
}

namespace {
Node ReadFile(const std::filesystem::path& path) {
  std::ifstream file(path);
  if (!file) throw std::runtime_error("missing asset: " + path.string());
  try {
    return Node::parse(file);
  } catch (const Node::exception& error) {
    throw std::runtime_error(path.string() + ": " + error.what());
  }
}

std::filesystem::path TemplatePath(const std::string& name) {
  return std::filesystem::path(AssetsFolder()) / "templates" / (name + ".json");
}

void LayOver(Node& base, const Node& over);

// Entries that agree in `key` are merged, others are added.
void LayListOver(Node& base, const Node& over, const char* key) {
  for (auto& entry : over) {
    auto same = std::find_if(base.begin(), base.end(), [&](const Node& other) {
      return entry.contains(key) && other.value(key, "") == entry[key].get<std::string>();
    });
    if (same == base.end())
      base.push_back(entry);
    else
      LayOver(*same, entry);
  }
}

void LayOver(Node& base, const Node& over) {
  for (auto& [name, value] : over.items()) {
    if (name == "components" && base.contains(name))
      LayListOver(base[name], value, "type");
    else if (name == "children" && base.contains(name))
      LayListOver(base[name], value, "name");
    else
      base[name] = value;
  }
}

// "Image": {...} on an object is short for an entry of its "components".
void ExpandComponents(Node& node) {
  Node components = Node::array();
  for (auto& [name, value] : node.items()) {
    if (name.empty() || name[0] < 'A' || name[0] > 'Z') continue;
    components.push_back(value);
    components.back()["type"] = name;
  }
  for (auto& component : components) node.erase(component["type"].get<std::string>());
  for (auto& component : components) node["components"].push_back(std::move(component));
  if (auto children = node.find("children"); children != node.end())
    for (auto& child : *children) ExpandComponents(child);
}

Node ReadTemplate(const std::string& name);

void ExpandTemplates(Node& node) {
  ExpandComponents(node);
  if (auto name = node.find("template"); name != node.end()) {
    Node base = ReadTemplate(*name);
    node.erase("template");
    LayOver(base, node);
    node = std::move(base);
  }
  if (auto children = node.find("children"); children != node.end())
    for (auto& child : *children) ExpandTemplates(child);
}

// The objects of the files in the folder that lies over a file, in the order of their names.
Node ReadFolderOver(std::filesystem::path file) {
  Node objects = Node::array();
  const auto folder = file.replace_extension();
  if (!std::filesystem::is_directory(folder)) return objects;
  std::set<std::filesystem::path> paths;
  for (auto& entry : std::filesystem::directory_iterator(folder))
    if (entry.path().extension() == ".json") paths.insert(entry.path());
  for (auto& path : paths) {
    Node part = ReadFile(path);
    if (!part.is_array()) part = Node::array({std::move(part)});
    for (auto& object : part) {
      ExpandTemplates(object);
      objects.push_back(std::move(object));
    }
  }
  return objects;
}

Node ReadTemplate(const std::string& name) {
  const auto path = TemplatePath(name);
  Node object = ReadFile(path);
  ExpandTemplates(object);
  for (auto& part : ReadFolderOver(path)) LayOver(object, part);
  return object;
}

Node ReadScene(const std::filesystem::path& path) {
  Node scene = ReadFile(path);
  for (auto& object : scene.at("objects")) ExpandTemplates(object);
  LayListOver(scene["objects"], ReadFolderOver(path), "name");
  return scene;
}

struct Startup {
  StartupFunction::Phase phase;
  int order;
  void (*run)();
};
std::vector<Startup>& StartupTable() {
  static std::vector<Startup> table;
  return table;
}

void RunStartup(StartupFunction::Phase phase) {
  auto table = StartupTable();
  std::stable_sort(table.begin(), table.end(), [](auto& a, auto& b) { return a.order < b.order; });
  for (auto& entry : table) {
    if (entry.phase != phase) continue;
    try {
      entry.run();
    } catch (...) {
      ReportException(nullptr, "start-up function");
    }
  }
}
}  // namespace

StartupFunction::StartupFunction(Phase phase, int order, void (*run)()) {
  StartupTable().push_back({phase, order, run});
}

void World::LoadScenes(const std::vector<std::string>& names) {
  WorldScope scope(*this);
  const bool first = !std::exchange(hasScene, true);
  if (first) {
    RunStartup(StartupFunction::BeforeScene);
  } else {
    for (auto all = roots; Object * root : all)
      if (!root->survivesSceneChange) Destroy(root);
    sceneUnloaded();
  }
  SceneReader reader(*this);
  std::vector<Object*> made;
  for (auto& name : names) {
    const auto path = std::filesystem::path(AssetsFolder()) / "scenes" / (name + ".json");
    try {
      const Node file = ReadScene(path);
      for (auto& layer : file.value("layers", Node::array()))
        if (LayerNamed(layer.get<std::string>()) < 0) layers.push_back(layer);
      for (auto& node : file.at("objects")) made.push_back(&reader.Build(node, nullptr, false));
    } catch (const std::exception& error) {
      throw std::runtime_error(path.string() + ": " + error.what());
    }
  }
  reader.ResolveReferences();
  Activate(made);
  if (first) RunStartup(StartupFunction::AfterScene);
  sceneLoaded();
}

Object* World::Template(const std::string& name) {
  if (auto found = templates.find(name); found != templates.end()) return found->second;
  const auto path = TemplatePath(name);
  if (!std::filesystem::exists(path)) return templates[name] = nullptr;
  try {
    const Node node = ReadTemplate(name);
    SceneReader reader(*this);
    Object& object = reader.Build(node, nullptr, true);
    reader.ResolveReferences();
    object.templateName = name;
    return templates[name] = &object;
  } catch (const std::exception& error) {
    throw std::runtime_error(path.string() + ": " + error.what());
  }
}

namespace {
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

void CopyFields(Component& from, Component& to) {
  FieldCollector source, target;
  from.Fields(source);
  to.Fields(target);
  for (size_t i = 0; i < source.fields.size(); ++i)
    source.fields[i].type->copy(source.fields[i].field, target.fields[i].field);
}
}  // namespace

Component* CopyOf(const Component& original, const Copies& copies) {
  auto found = copies.find(&original.GetObject());
  if (found == copies.end()) return nullptr;
  auto& from = original.GetObject().Components();
  for (size_t i = 0; i < from.size(); ++i)
    if (from[i].get() == &original) return found->second->Components()[i].get();
  return nullptr;
}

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

Object& World::Instantiate(const Object& original, Vec3 position, Object* parent) {
  Copies copies;
  Object& copy = CopyTree(original, parent, copies);
  copy.SetPosition(position);
  for (auto& [from, to] : copies) {
    for (auto& component : to->components) {
      FieldCollector collector;
      component->Fields(collector);
      for (auto& [field, type] : collector.fields) type->repoint(field, copies);
    }
  }
  Activate({&copy});
  if (parent) parent->childrenChanged();
  return copy;
}

Object& World::Instantiate(const Object& original, Object* parent) {
  return Instantiate(original, original.Position(), parent);
}
