/*
 * Runs the opening between two ends, then turns messages into sealed packets and back. A client's
 * constructor leaves its hello in `packet`; Receive on the server answers it, Receive on the
 * client reads that answer, and the next packet that the server can unseal opens its end. From
 * then on Send appends to a buffer per channel, NextPacket cuts and seals pieces of it, Receive
 * unseals into another buffer and NextMessage takes the messages out. Outgoing packets share the
 * one `packet` buffer, so a caller must pass each on before asking for the next.
 */
#include "net/secure_channel.h"

#include <fcntl.h>
#include <sodium.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>
#include <cstring>

#include "engine/text.h"

namespace {
constexpr std::array<uint8_t, 4> protocol = {'T', 'W', 'N', 1};
constexpr size_t sealSize = crypto_aead_chacha20poly1305_ietf_ABYTES;
constexpr size_t numberSize = sizeof(uint64_t);  // in front of unreliable packets
constexpr size_t largeBuffer = 1 << 20;

ServerKey MakeKeyPair() {
  // The static runs sodium_init once, even with several threads, and before the first key is made.
  static const bool failed = sodium_init() < 0;
  if (failed) throw std::runtime_error("The encryption library does not start");
  ServerKey key;
  crypto_box_keypair(key.publicPart.data(), key.secretPart.data());
  return key;
}

Key SharedSecret(const Key& secretPart, const Key& publicPart) {
  Key shared;
  // Fails when the result is all zeros, as with public keys of small order: such a secret would be
  // no secret.
  if (crypto_scalarmult(shared.data(), secretPart.data(), publicPart.data()) != 0)
    throw WireError("worthless key");
  return shared;
}

// Keeps the memory for what comes next, unless it is much.
void RemoveFront(std::vector<uint8_t>& bytes, size_t size) {
  if (size == 0) return;
  // erase keeps the capacity. Above 1 MiB the rest therefore moves to a new vector and the big one
  // is freed.
  if (bytes.capacity() > largeBuffer)
    bytes = std::vector(bytes.begin() + size, bytes.end());
  else
    bytes.erase(bytes.begin(), bytes.begin() + size);
}

using Nonce = std::array<uint8_t, crypto_aead_chacha20poly1305_ietf_NPUBBYTES>;

// Never the same twice under one secret: the channels are counted apart.
Nonce MakeNonce(Channel channel, uint64_t number) {
  // Byte 0 holds the channel, bytes 4 to 11 the number, so packet 5 of one channel differs from
  // packet 5 of the other.
  Nonce nonce{uint8_t(channel)};
  std::memcpy(&nonce[4], &number, sizeof number);
  return nonce;
}
}  // namespace

ServerKey ServerKey::Generate() { return MakeKeyPair(); }

ServerKey ServerKey::Load(const std::string& file) {
  auto fail = [&](const char* what) {
    throw std::runtime_error(
        Concat("The server key ", file, " cannot be ", what, ": ", std::strerror(errno)));
  };
  // The secret made here is overwritten if the file exists, and becomes the new long-term key if
  // it doesn't.
  ServerKey key = MakeKeyPair();
  int descriptor = open(file.c_str(), O_RDONLY | O_CLOEXEC);
  if (descriptor >= 0) {
    ssize_t size = read(descriptor, key.secretPart.data(), key.secretPart.size());
    close(descriptor);
    if (size != ssize_t(key.secretPart.size()))
      throw std::runtime_error(Concat("The server key ", file, " is damaged"));
    crypto_scalarmult_base(key.publicPart.data(), key.secretPart.data());
    return key;
  }
  // Only a missing file may lead to a new key. After any other failure, a new one would replace
  // the key that clients know.
  if (errno != ENOENT) fail("read");

  // Written aside first, so that a full disk never leaves half a key.
  std::string fresh = file + ".new";
  // O_EXCL refuses an existing file, so a leftover from an interrupted run has to go first.
  unlink(fresh.c_str());
  descriptor = open(fresh.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600);
  if (descriptor < 0) fail("created");
  ssize_t size = write(descriptor, key.secretPart.data(), key.secretPart.size());
  if (close(descriptor) != 0 || size != ssize_t(key.secretPart.size()) ||
      rename(fresh.c_str(), file.c_str()) != 0)
    fail("written");
  return key;
}

SecureChannel::SecureChannel() {
  ServerKey ephemeral = MakeKeyPair();
  ephemeralPublic = ephemeral.publicPart;
  ephemeralSecret = ephemeral.secretPart;
  // The hello is 4 bytes of protocol and 32 of key, unsealed because no secret exists yet.
  packet.assign(protocol.begin(), protocol.end());
  packet.insert(packet.end(), ephemeralPublic.begin(), ephemeralPublic.end());
  opensWithPacket = true;
}

SecureChannel::SecureChannel(const ServerKey& key) : ownKey(&key), serverKey(key.publicPart) {}

void SecureChannel::AnswerHello(Bytes hello) {
  Reader in(hello);
  Key clientKey;
  if (in.Read<std::array<uint8_t, 4>>() != protocol) throw WireError("not a client of this game");
  in.Read(clientKey);
  ServerKey ephemeral = MakeKeyPair();
  AgreeOnSecrets(SharedSecret(ownKey->secretPart, clientKey),
                 SharedSecret(ephemeral.secretPart, clientKey), clientKey, ephemeral.publicPart);
  sodium_memzero(ephemeral.secretPart.data(), ephemeral.secretPart.size());
  Seal(Channel::Reliable, {});  // the proof
  // Seal has left the 16-byte tag of an empty text in `packet`. Both keys go in front, the later
  // insert first: ephemeral key, server key, tag, 80 bytes in the order that ReadAnswer expects.
  packet.insert(packet.begin(), serverKey.begin(), serverKey.end());
  packet.insert(packet.begin(), ephemeral.publicPart.begin(), ephemeral.publicPart.end());
  opensWithPacket = true;
}

void SecureChannel::ReadAnswer(Bytes answer) {
  Reader in(answer);
  Key answerKey;
  in.Read(answerKey);
  in.Read(serverKey);
  AgreeOnSecrets(SharedSecret(ephemeralSecret, serverKey), SharedSecret(ephemeralSecret, answerKey),
                 ephemeralPublic, answerKey);
  sodium_memzero(ephemeralSecret.data(), ephemeralSecret.size());
  // Throws unless the other side derived the same secrets, which takes the secret part of
  // `serverKey`. Whether this is the expected server is left to the caller, see PublicKey.
  Unseal(Channel::Reliable, in.ReadBytes(in.BytesLeft()));
  isOpen = true;
  Seal(Channel::Reliable, {});  // tells the server that its answer has arrived
  opensWithPacket = true;
}

void SecureChannel::AgreeOnSecrets(const Key& longTermShared, const Key& ephemeralShared,
                                   const Key& clientKey, const Key& answerKey) {
  std::array<Key, 2> secrets;  // client to server, server to client
  crypto_generichash_state hash;
  crypto_generichash_init(&hash, nullptr, 0, sizeof secrets);
  crypto_generichash_update(&hash, protocol.data(), protocol.size());
  // The public keys go in too, so the ends agree only if both have seen the same ones.
  for (const Key& part : {longTermShared, ephemeralShared, clientKey, answerKey, serverKey})
    crypto_generichash_update(&hash, part.data(), part.size());
  crypto_generichash_final(&hash, secrets[0].data(), sizeof secrets);
  // A client sends with the first half, and a server receives with it. With a secret for each
  // direction, both can count their packets from 0 without repeating a nonce.
  sendSecret = secrets[ownKey ? 1 : 0];
  receiveSecret = secrets[ownKey ? 0 : 1];
  hasSecrets = true;
}

void SecureChannel::CheckSize(Channel channel, size_t size, bool fromClient) {
  // Half a packet, 16 KiB, leaves room for the length, the number and the tag, as an unreliable
  // message can't be split.
  size_t longest = channel == Channel::Unreliable ? longestPacket / 2
                   : fromClient                   ? longestFromClient
                                                  : longestFromServer;
  if (size > longest) throw WireError("message too long");
}

void SecureChannel::Send(Channel channel, Bytes message) {
  CheckSize(channel, message.size(), !ownKey);
  Outgoing& out = outgoing[size_t(channel)];
  length.Clear();
  // One more than the size, because 0 announces the close: an empty message has the length 1.
  length.WriteVariable(message.size() + 1);
  for (Bytes part : {length.Bytes(), message})
    out.messages.insert(out.messages.end(), part.begin(), part.end());
  // The recorded message stays while part of it waits and it is longer than the new one.
  if (out.longestEnd > out.sent && out.longest > message.size()) return;
  out.longest = message.size();
  out.longestEnd = out.messages.size();
}

void SecureChannel::SendClose(const std::string& reason) {
  // The 0 makes the next message the reason. In the reliable stream, both come after all that was
  // sent there before.
  outgoing[size_t(Channel::Reliable)].messages.push_back(0);
  Send(Channel::Reliable, {reinterpret_cast<const uint8_t*>(reason.data()), reason.size()});
}

size_t SecureChannel::Backlog() const {
  const Outgoing& out = outgoing[size_t(Channel::Reliable)];
  // What is left of the longest message: with 100 bytes buffered, 50 sent and an 80-byte message
  // ending at 90, that is 40, and the backlog is 10. The max avoids an underflow once it has left
  // entirely.
  const size_t ofLongest = std::min(out.longest, std::max(out.longestEnd, out.sent) - out.sent);
  return out.messages.size() - out.sent - ofLongest;
}

std::optional<SecureChannel::Bytes> SecureChannel::NextPacket(Channel channel) {
  if (opensWithPacket) {
    // Sealing an unreliable packet now would overwrite the opening in `packet`.
    if (channel != Channel::Reliable) return {};
    opensWithPacket = false;
    return packet;
  }
  auto& [packets, messages, sent, longest, longestEnd] = outgoing[size_t(channel)];
  if (sent > 0 && sent >= messages.size() / 2) {  // less moves than has left
    RemoveFront(messages, sent);
    longestEnd -= std::min(longestEnd, sent);
    sent = 0;
  }
  Bytes rest = Bytes(messages).subspan(sent);
  // Messages sent before the channel is open stay in the buffer until then.
  if (!isOpen || rest.empty()) return {};
  // Reliable packets may end anywhere, even inside a length: 40000 waiting bytes leave as 32752
  // and 7248.
  size_t size = std::min(rest.size(), longestPacket - sealSize);
  if (channel == Channel::Unreliable) {
    Reader in(rest);
    size_t messageSize = in.ReadVariable() - 1;
    size = rest.size() - in.BytesLeft() + messageSize;
  }
  Seal(channel, rest.first(size));
  sent += size;
  return packet;
}

void SecureChannel::Seal(Channel channel, Bytes content) {
  // Counts the empty packets of the opening too; the receiver's count must keep step with it.
  uint64_t number = outgoing[size_t(channel)].packets++;
  // Reliable packets arrive in order, so the receiver knows their number. Unreliable ones may be
  // lost or overtaken and carry it in front.
  size_t start = channel == Channel::Unreliable ? numberSize : 0;
  packet.resize(start + content.size() + sealSize);
  std::memcpy(packet.data(), &number, start);
  crypto_aead_chacha20poly1305_ietf_encrypt(&packet[start], nullptr, content.data(), content.size(),
                                            nullptr, 0, nullptr, MakeNonce(channel, number).data(),
                                            sendSecret.data());
}

void SecureChannel::Receive(Channel channel, Bytes received) {
  if (!hasSecrets) {
    if (channel != Channel::Reliable) throw WireError("message before the opening");
    return ownKey ? AnswerHello(received) : ReadAnswer(received);
  }
  Unseal(channel, received);
  isOpen = true;
}

void SecureChannel::Unseal(Channel channel, Bytes sealed) {
  auto& [packets, messages, taken] = incoming[size_t(channel)];
  uint64_t number = packets;
  if (channel == Channel::Unreliable) {
    Reader in(sealed);
    number = in.ReadFixed<uint64_t>();
    sealed = in.ReadBytes(in.BytesLeft());
  }
  if (sealed.size() < sealSize) throw WireError("packet too short");

  // An unreliable packet stands for itself: what could not be read goes before the next one.
  if (channel == Channel::Unreliable) taken = messages.size();
  // Moves the buffer, which ends the validity of earlier messages. The start of an unfinished
  // reliable message is kept.
  RemoveFront(messages, taken);
  taken = 0;
  size_t start = messages.size();
  messages.resize(start + sealed.size() - sealSize);
  if (crypto_aead_chacha20poly1305_ietf_decrypt(
          messages.data() + start, nullptr, nullptr, sealed.data(), sealed.size(), nullptr, 0,
          MakeNonce(channel, number).data(), receiveSecret.data()) != 0) {
    messages.resize(start);
    throw WireError("packet is not from the other side");
  }
  // Only after the decryption: a number that the other side hasn't sealed must not move the window
  // or the count.
  if (channel == Channel::Unreliable)
    RefuseReplay(number);
  else
    ++packets;
}

void SecureChannel::RefuseReplay(uint64_t number) {
  auto& [packets, messages, taken] = incoming[size_t(Channel::Unreliable)];
  if (number >= packets) {
    // `packets` is the highest number so far plus one. If it is 10 and number 12 comes, the bits
    // shift by 3 and `packets` becomes 13; a late 11 then has age 1 and passes once.
    uint64_t ahead = number + 1 - packets;
    // Shifting 64 bits by 64 or more is undefined, and nothing of the old window would remain
    // anyway.
    lately = ahead < 64 ? lately << ahead : 0;
    packets = number + 1;
  }
  uint64_t age = packets - 1 - number;
  if (age >= 64 || lately >> age & 1) {
    // The content is already decrypted here and must not reach NextMessage.
    messages.clear();
    throw WireError("packet came before");
  }
  lately |= uint64_t(1) << age;
}

std::optional<SecureChannel::Bytes> SecureChannel::NextMessage(Channel channel) {
  auto& [packets, messages, taken] = incoming[size_t(channel)];
  while (!closeReason) {
    Bytes rest = Bytes(messages).subspan(taken);
    // The first byte tells how many the length takes. While something is missing, `taken` stays
    // put and a later call starts again at the same length.
    if (rest.empty() || rest.size() < wire::VariableSize(rest[0])) break;
    Reader in(rest);
    uint64_t size = in.ReadVariable();
    if (size-- == 0) {
      otherSideCloses = true;
      ++taken;
      continue;
    }
    // Checked before waiting for the content, so that an excessive length fails without being
    // buffered.
    CheckSize(channel, size, ownKey);
    if (size > in.BytesLeft()) break;
    Bytes message = in.ReadBytes(size);
    taken = messages.size() - in.BytesLeft();
    if (!otherSideCloses) return message;
    closeReason.emplace(message.begin(), message.end());
  }
  return {};
}
