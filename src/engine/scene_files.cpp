/*
 * Turns the JSON files below the assets folder into finished object trees, and finds the file that
 * holds a given component field. ReadScene and ReadTemplate read a file, bring its objects into
 * one form with Complete and then lay the folder of the same name over them. Complete calls
 * ReadTemplate for an object that names a template, so templates nest, and finished ones stay in a
 * map for later use. FindField searches the raw files instead.
 */
#include "engine/scene_files.h"

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <set>
#include <stdexcept>

#include "engine/component_type.h"
#include "engine/log.h"
#include "engine/resources.h"

namespace fs = std::filesystem;
using Node = SceneFiles::Node;

namespace {
Node ReadFile(const std::string& path) {
  std::ifstream file(path, std::ios::binary);
  if (!file) throw std::runtime_error("missing asset: " + path);
  try {
    return Node::parse(std::string(std::istreambuf_iterator<char>(file), {}));
  } catch (const Node::exception& error) {
    throw std::runtime_error(path + ": " + error.what());
  }
}

bool IsComponentName(const std::string& name) { return name[0] >= 'A' && name[0] <= 'Z'; }

// "Image": {...} on an object is short for an entry of its "components".
void ListComponents(Node& object) {
  Node components = Node::array();
  for (auto field = object.begin(); field != object.end();) {
    if (!IsComponentName(field.key())) {
      ++field;
      continue;
    }
    // A null value becomes an object here, so "Image": null gives {"type": "Image"}.
    field.value()["type"] = field.key();
    components.push_back(std::move(field.value()));
    field = object.erase(field);
  }
  for (auto& component : components) object["components"].push_back(std::move(component));
}

void LayOver(Node& base, Node over);

// Entries that agree in `key` are merged, others are added.
void LayListOver(Node& base, Node over, const char* key) {
  for (auto& entry : over) {
    // The search covers what earlier rounds added, so two entries named "Sign" in `over` end up as
    // one. An entry without the key matches nothing and is added.
    auto same = std::find_if(base.begin(), base.end(), [&](const Node& other) {
      return entry.contains(key) && other.value(key, "") == entry[key].get_ref<std::string&>();
    });
    if (same == base.end())
      base.push_back(std::move(entry));
    else
      LayOver(*same, std::move(entry));
  }
}

// Fields of `over` win and replace the old value whole, be it a number or a position; only the two
// lists are merged, and only if the base has them. A component {"order": 5, "enabled": true} under
// {"order": 7} stays enabled and gets order 7.
void LayOver(Node& base, Node over) {
  for (auto& [name, value] : over.items()) {
    if (name == "components" && base.contains(name))
      LayListOver(base[name], std::move(value), "type");
    else if (name == "children" && base.contains(name))
      LayListOver(base[name], std::move(value), "name");
    else
      base[name] = std::move(value);
  }
}

// Needs ListComponents to run first: an unknown "Foo": {...} is then an entry and throws, rather
// than passing with a warning as an unknown field.
void Check(const Node& object, const std::string& path) {
  static const std::set<std::string> known{"name",     "template",  "active", "survivesSceneChange",
                                           "layer",    "position",  "scale",  "rotation",
                                           "children", "components"};
  const auto place = [&] {
    return path + ": object \"" + object.value("name", object.value("template", "")) + '"';
  };
  for (auto& [name, value] : object.items())
    if (!known.contains(name)) LogWarning(place(), " has an unknown field: ", name);
  if (!object.contains("components")) return;
  for (auto& component : object["components"])
    if (const std::string type = component.at("type"); !ComponentType::Find(type))
      throw std::runtime_error(place() + ": no such component: " + type);
}

bool HasField(const Node& node, const std::string& component, const std::string& field,
              const Node& value) {
  const auto isIt = [&](const Node& fields) {
    return fields.is_object() && fields.contains(field) && fields[field] == value;
  };
  if (node.is_object() && node.value("type", Node()) == component && isIt(node)) return true;
  if (node.is_object() && node.contains(component) && isIt(node[component])) return true;
  return node.is_structured() && std::any_of(node.begin(), node.end(), [&](const Node& part) {
           return HasField(part, component, field, value);
         });
}
}  // namespace

std::string SceneFiles::PathOf(const std::string& file) {
  return AssetsFolder() + "/" + file + ".json";
}

std::string SceneFiles::FindField(const std::string& component, const std::string& field,
                                  const Node& value) {
  for (const char* folder : {"/templates", "/scenes"}) {
    std::error_code missing;
    for (auto& entry : fs::recursive_directory_iterator(AssetsFolder() + folder, missing)) {
      if (!entry.is_regular_file()) continue;
      std::ifstream file(entry.path());
      // A file that doesn't parse gives a discarded value, which is neither object nor list, so
      // HasField finds nothing in it.
      const Node node = Node::parse(file, nullptr, false);  // others may be broken, too
      if (HasField(node, component, field, value)) return entry.path();
    }
  }
  return {};
}

// What a file says of an object, with its templates put in.
void SceneFiles::Complete(Node& object, const std::string& path) {
  // Both sides of LayOver need their components listed, or equal types wouldn't meet; the
  // template's side is done in ReadTemplate.
  ListComponents(object);
  Check(object, path);
  if (auto children = object.find("children"); children != object.end())
    for (auto& child : *children) Complete(child, path);
  const auto name = object.find("template");
  if (name == object.end()) return;
  Node whole = ReadTemplate(*name);
  object.erase("template");
  LayOver(whole, std::move(object));
  object = std::move(whole);
}

static Node AsList(Node objects) {
  return objects.is_array() ? std::move(objects) : Node::array({std::move(objects)});
}

// The objects in the folder that lies over a file, in the order of its files' names.
Node SceneFiles::ReadFolderOver(const std::string& file) {
  // The set does the sorting, as a directory is listed in no fixed order.
  std::set<std::string> paths;
  std::error_code missing;
  // Without its extension, templates/Player.json leads to the folder templates/Player. Folders
  // inside it are not entered.
  for (auto& entry : fs::directory_iterator(fs::path(PathOf(file)).replace_extension(), missing))
    if (entry.path().extension() == ".json") paths.insert(entry.path());
  Node objects = Node::array();
  for (auto& path : paths) {
    Node part = AsList(ReadFile(path));
    for (auto& object : part) {
      Complete(object, path);
      objects.push_back(std::move(object));
    }
  }
  return objects;
}

const Node& SceneFiles::ReadTemplate(const std::string& name) {
  if (auto found = templates.find(name); found != templates.end()) return found->second;
  const std::string file = "templates/" + name, path = PathOf(file);
  Node object = ReadFile(path);
  Complete(object, path);
  for (auto& part : ReadFolderOver(file)) LayOver(object, std::move(part));
  // Stored only when finished, so a file that throws is read anew next time. Map entries don't
  // move, so the reference outlasts later additions.
  return templates[name] = std::move(object);
}

Node SceneFiles::ReadScene(const std::string& name) {
  const std::string file = "scenes/" + name, path = PathOf(file);
  Node scene = ReadFile(path);
  // A list or a lone object has no "objects" and is wrapped, which lets a file from a scene's
  // folder be loaded as a scene.
  if (!scene.contains("objects")) scene = Node{{"objects", AsList(std::move(scene))}};
  for (auto& object : scene.at("objects")) Complete(object, path);
  // Both sides are complete by now, so a name that comes from a template counts for the match,
  // too.
  LayListOver(scene["objects"], ReadFolderOver(file), "name");
  return scene;
}
