#pragma once

// Scene and template files below assets/: trees of objects as an artist writes them.
//
//   { "layers": ["Default", "UI", "NPC"],                            scenes only
//     "objects": [                                                   a template is one such object
//       { "name": "Sign", "active": false, "layer": "UI", "position": [1, 2], "rotation": 0,
//         "scale": [1, 1], "survivesSceneChange": true,
//         "components": [ { "type": "SpriteRenderer", "enabled": true, "order": 5 } ],
//         "children": [ ... ] },
//       { "template": "button", "name": "Login", "children": [ { "name": "Label", ... } ] } ] }
//
// A component may also stand on the object itself: "SpriteRenderer": {"order": 5}. Their order is
// then open.
//
// An object with a "template" starts as a copy of that file; what stands beside it is laid over:
// components of the same type and children of the same name are merged, others are added.
//
// A folder may lie over its file: templates/Player/*.json over templates/Player.json, and
// scenes/client/*.json over scenes/client.json. Each file there holds one object or a list of them.
// They are laid over in the order of the files' names, a scene's by the names of its objects, so
// that a feature keeps what it adds in a file of its own. That is also the order of a networked
// object's components, which server and client have to agree in. Such a file of a scene may also be
// loaded by itself: LoadScenes({"world", "server/population"}).
//
// World::LoadScenes creates the objects of scenes/<name>.json for each name, all before any start
// step. An earlier scene ends first, except for objects that survive scene changes. What is wrong
// with a file is a std::runtime_error with one clear line; a field that nobody reads is a warning.

// A function that runs once per world when its scene is loaded, in every role, in a .cpp file:
//   static const StartupFunction chat(StartupFunction::AfterScene, 10, &ChatUI::EnsureExists);
struct StartupFunction {
  enum Phase { BeforeScene, AfterScene };
  StartupFunction(Phase phase, int order, void (*run)());
};
