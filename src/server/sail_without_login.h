#pragma once

class Connection;

// Until players can log in, everybody who connects sails at once. Whoever builds the login removes
// this file with its two users, GameNetworkManager::OnPlayerRequest and assets/scenes/client.json.
void GiveShipWithoutLogin(Connection& connection);
