#pragma once
#include <map>
#include <nlohmann/json.hpp>
#include <string>

// Reads scene and template files for whoever builds objects from them: templates are put in,
// folders laid over their files, and every component is an entry of its object's "components".
// engine/scene.h tells how the files look.
class SceneFiles {
 public:
  using Node = nlohmann::json;

  static std::string PathOf(const std::string& file);  // "templates/Player"

  Node ReadScene(const std::string& name);
  const Node& ReadTemplate(const std::string& name);  // read once

  // The file in which a component of this type has this field with this value, or an empty text.
  // It looks through all of them: only for complaints.
  static std::string FindField(const std::string& component, const std::string& field,
                               const Node& value);

 private:
  Node ReadFolderOver(const std::string& file);
  void Complete(Node& object, const std::string& path);

  std::map<std::string, Node> templates;
};
