/*
 * Turns a glTF model, either plain JSON or the binary form with chunks, into a Model of nodes with
 * meshes and materials. Load makes a GltfReader, whose constructor parses the JSON and fetches the
 * buffers; Build then reads the materials and walks down from the roots of one scene. Numbers are
 * reached by index, from accessor to buffer view to buffer. As x is flipped, positions, normals,
 * rotations and the order of corners must change together: altering one alone leaves the model
 * inside out or twisted.
 */
#include "engine/draw/gltf_reader.h"

#include <openssl/evp.h>

#include <cstring>

#include "core/json.h"

namespace {
// In these files x points the other way.
Vector3 FlipX(Vector3 v) { return {-v.x, v.y, v.z}; }

// Made for a single load. It refers to the caller's bytes and function instead of copying them, so
// both must outlast it.
class GltfReader {
 public:
  using Read = std::function<std::string(std::string_view)>;
  GltfReader(std::string_view bytes, const Read& read) : myRead(read) {
    std::string_view text = bytes;
    if (bytes.starts_with("glTF")) {  // a header of 12 bytes, then chunks: length, kind, bytes
      // A chunk has 8 bytes before its content. One at 12 with a length of 100 fills 20 to 120,
      // and the next begins at 120. Fewer than 8 bytes at the end are ignored.
      for (size_t at = 12; at + 8 <= bytes.size();) {
        size_t length = Number<uint32_t>(bytes, at);
        // Only three letters of the kind are compared, as the fourth byte is mere filling for
        // "BIN".
        std::string_view chunk = Part(bytes, at + 8, length), kind = bytes.substr(at + 4, 3);
        if (kind == "JSO") text = chunk;
        if (kind == "BIN") myBinary = chunk;
        at += 8 + length;
      }
    }
    myFile = Json::Parse(text, "model");
    // Views name buffers by index, so each gets an entry here, in the file's order. One without an
    // address stands for the binary chunk.
    for (const Json& buffer : All("buffers"))
      myBuffers.push_back(buffer.Find("uri") ? File(buffer.at("uri").AsString()) : std::string(myBinary));
  }

  Model Build() {
    Model model;
    std::vector<Ref<Material>> materials;
    // Materials come first, since the parts of a mesh pick them by their index in this list.
    for (const Json& material : All("materials")) materials.push_back(ReadMaterial(material));
    const Json& scene = myFile.at("scenes").AsArray().at(size_t(Get(myFile, "scene", 0)));
    for (const Json& root : scene.at("nodes").AsArray())
      AddNode(model, materials, size_t(root.AsInteger()), /*parent=*/-1, /*depth=*/0);
    return model;
  }

 private:
  static std::string_view Part(std::string_view bytes, size_t at, size_t length) {
    // Comparing with what is left avoids the sum of both, which could overflow. Of 10 bytes, 3
    // from 8 on are refused, as 3 > 2.
    if (at > bytes.size() || length > bytes.size() - at) throw AccessError("model: cut off");
    return bytes.substr(at, length);
  }
  template <class T>
  static T Number(std::string_view bytes, size_t at) {
    T value;
    // Copied, as a number may lie at an address that isn't aligned for its type.
    std::memcpy(&value, Part(bytes, at, sizeof(T)).data(), sizeof(T));
    return value;
  }
  static double Get(const Json& object, std::string_view name, double fallback) {
    const Json* value = object.Find(name);
    return value ? value->AsNumber() : fallback;
  }
  template <size_t N>
  static std::array<float, N> Floats(const Json& object, std::string_view name, std::array<float, N> values) {
    if (const Json* list = object.Find(name))
      for (size_t i = 0; i < N; ++i) values[i] = float(list->AsArray().at(i).AsNumber());
    return values;
  }
  const Json::Array& All(std::string_view name) const {
    // Lives on after the call, so that a missing list can be returned by reference as an empty
    // one.
    static const Json::Array none;
    const Json* list = myFile.Find(name);
    return list ? list->AsArray() : none;
  }
  const Json& At(std::string_view list, int64_t index) const { return All(list).at(size_t(index)); }

  // The bytes of another file, or those that the address itself holds, as in "data:…;base64,…".
  std::string File(const std::string& uri) const {
    size_t data = uri.find(";base64,");
    // Without a function to read with, another file counts as empty, and a view that wants bytes
    // from it throws.
    if (!uri.starts_with("data:") || data == uri.npos) return myRead ? myRead(uri) : std::string();
    std::string_view code = std::string_view(uri).substr(data + 8);
    // Four characters give three bytes. The decoder writes zeros for the padding and counts them,
    // so "QUJDRA==" gives 6 bytes: ABCD and two zeros.
    std::string bytes(code.size() / 4 * 3, 0);
    if (EVP_DecodeBlock(reinterpret_cast<unsigned char*>(bytes.data()),
                        reinterpret_cast<const unsigned char*>(code.data()), int(code.size())) < 0)
      throw AccessError("model: broken data");
    return bytes;
  }
  std::string_view View(int64_t index) const {
    const Json& view = At("bufferViews", index);
    return Part(myBuffers.at(size_t(view.at("buffer").AsInteger())), size_t(Get(view, "byteOffset", 0)),
                size_t(view.at("byteLength").AsInteger()));
  }

  // Calls use(number, values) for each element of a list in the file, with up to four values. Whole numbers that stand
  // for parts, as in colours, are brought to 0..1.
  template <class F>
  void Each(int64_t index, F&& use) const {
    const Json& accessor = At("accessors", index);
    const Json& view = At("bufferViews", accessor.at("bufferView").AsInteger());
    std::string_view bytes = View(accessor.at("bufferView").AsInteger());
    std::string_view shape = accessor.at("type").AsString();
    enum { Uint8 = 5121, Uint16 = 5123, Uint32 = 5125, Float = 5126 };  // as the file says
    int64_t kind = accessor.at("componentType").AsInteger();
    // The limit keeps the parts within the four values below. "SCALAR" ends in no digit and needs
    // its own case.
    size_t parts = shape == "SCALAR" ? 1 : size_t(std::clamp(shape.back() - '0', 1, 4));  // "VEC3" has three
    size_t size = 1;                                                                      // of a value, in bytes
    if (kind == Float || kind == Uint32) size = 4;
    if (kind == Uint16) size = 2;
    // Elements lie tightly packed unless the view says otherwise. Three floats take 12 bytes, so
    // the second part of element 2 is at start + 2 * 12 + 4.
    size_t stride = size_t(Get(view, "byteStride", double(parts * size)));
    size_t start = size_t(Get(accessor, "byteOffset", 0));
    const Json* normalized = accessor.Find("normalized");
    // What a whole number counts as: a part of the largest one, or itself.
    double unit = normalized && normalized->AsBool() ? 1.0 / (kind == Uint16 ? 65535 : 255) : 1;
    // Each number is checked against the end of the view, so a count that is too large throws
    // instead of reading past it.
    auto read = [&](size_t offset) -> double {
      if (kind == Float) return Number<float>(bytes, offset);
      if (kind == Uint32) return Number<uint32_t>(bytes, offset);
      if (kind == Uint16) return Number<uint16_t>(bytes, offset) * unit;
      return Number<uint8_t>(bytes, offset) * unit;
    };
    auto count = size_t(accessor.at("count").AsInteger());
    for (size_t i = 0; i < count; ++i) {
      double values[4] = {0, 0, 0, 1};  // A colour without opacity is opaque.
      for (size_t part = 0; part < parts; ++part) values[part] = read(start + i * stride + part * size);
      use(i, values);
    }
  }

  Ref<Material> ReadMaterial(const Json& from) const {
    const Json* blend = from.Find("alphaMode");
    bool clear = blend && blend->AsString() == "BLEND";
    auto material = New<Material>(clear ? "Transparent" : "Lit");
    const Json* surface = from.Find("pbrMetallicRoughness");
    if (!surface) return material;
    auto [r, g, b, a] = Floats<4>(*surface, "baseColorFactor", {1, 1, 1, 1});
    material->SetColor("_Color", {r, g, b, a});
    if (const Json* picture = surface->Find("baseColorTexture")) {
      // The material names a texture, and that names the image, whose bytes are in a file, in the
      // address or in a view. Materials that share an image each get a texture of their own.
      const Json& image = At("images", At("textures", picture->at("index").AsInteger()).at("source").AsInteger());
      std::string bytes =
          image.Find("uri") ? File(image.at("uri").AsString()) : std::string(View(image.at("bufferView").AsInteger()));
      material->SetTexture("_MainTex", New<Texture>(Bitmap::Decode(bytes), Sampling::SmoothRepeat));
    }
    return material;
  }

  void AddNode(Model& model, const std::vector<Ref<Material>>& materials, size_t index, int parent, int depth) {
    // Roots have depth 0, so 101 levels are allowed. Without this limit, a node among its own
    // descendants would recurse endlessly.
    if (depth > 100) throw AccessError("model: nodes contain themselves");
    const Json& from = At("nodes", int64_t(index));
    Model::Node node;
    node.parent = parent;
    if (const Json* name = from.Find("name")) node.name = name->AsString();
    auto [x, y, z] = Floats<3>(from, "translation", {0, 0, 0});
    auto [i, j, k, w] = Floats<4>(from, "rotation", {0, 0, 0, 1});
    auto [width, height, length] = Floats<3>(from, "scale", {1, 1, 1});
    node.position = FlipX({x, y, z});
    // A mirror along x keeps turns around x and reverses those around y and z, hence the two
    // signs.
    node.rotation = {i, -j, -k, w};  // the same turn once x is flipped
    node.scale = {width, height, length};
    if (from.Find("matrix")) {  // It stands in place of the other three.
      // The file lists matrices column after column, as Matrix4 does. The lengths of the first
      // three columns are the scale.
      Matrix4 place{Floats<16>(from, "matrix", {})};
      Vector3 up = place.TransformDirection({0, 1, 0}), ahead = place.TransformDirection({0, 0, 1});
      node.position = FlipX(place.Position());
      node.rotation = Quaternion::LookRotation(FlipX(ahead), FlipX(up));
      node.scale = {place.TransformDirection({1, 0, 0}).Length(), up.Length(), ahead.Length()};
    }
    if (const Json* mesh = from.Find("mesh")) ReadMesh(node, At("meshes", mesh->AsInteger()), materials);
    // The index that the node is about to get, which its children store as their parent. Adding it
    // before them puts parents ahead of their children.
    int own = int(model.nodes.size());
    model.nodes.push_back(std::move(node));
    if (const Json* children = from.Find("children"))
      for (const Json& child : children->AsArray())
        AddNode(model, materials, size_t(child.AsInteger()), own, depth + 1);
  }

  void ReadMesh(Model::Node& node, const Json& from, const std::vector<Ref<Material>>& materials) const {
    node.mesh = New<Mesh>();
    Mesh& mesh = *node.mesh;
    // Slots and materials are added in pairs below, so the list must start empty for their indices
    // to match.
    mesh.slotStarts.clear();
    for (const Json& part : from.at("primitives").AsArray()) {
      const Json& data = part.at("attributes");
      // Each part counts its vertices from 0, but all share one list. With 24 vertices already
      // there, its index 3 becomes 27.
      size_t first = mesh.vertices.size();
      mesh.slotStarts.push_back(uint32_t(mesh.indices.size()));
      const Json* material = part.Find("material");
      node.materials.push_back(material ? materials.at(size_t(material->AsInteger())) : New<Material>());
      // Positions must be read first: they create the vertices that the other attributes fill in.
      Each(data.at("POSITION").AsInteger(),
           [&](size_t, const double* v) { mesh.vertices.push_back({FlipX({float(v[0]), float(v[1]), float(v[2])})}); });
      auto each = [&](const char* name, auto&& set) {
        if (const Json* accessor = data.Find(name))
          Each(accessor->AsInteger(), [&](size_t i, const double* v) { set(mesh.vertices.at(first + i), v); });
        return data.Find(name) != nullptr;
      };
      bool hasNormals = each("NORMAL", [](MeshVertex& vertex, const double* v) {
        vertex.normal = FlipX({float(v[0]), float(v[1]), float(v[2])});
      });
      // The file counts v from the top of the picture, so 0.25 becomes 0.75 from the bottom.
      each("TEXCOORD_0", [](MeshVertex& vertex, const double* v) { vertex.uv = {float(v[0]), 1 - float(v[1])}; });
      each("COLOR_0", [](MeshVertex& vertex, const double* v) {
        vertex.color = Color{float(v[0]), float(v[1]), float(v[2]), float(v[3])};
      });
      if (const Json* indices = part.Find("indices"))
        Each(indices->AsInteger(),
             [&](size_t, const double* v) { mesh.indices.push_back(uint32_t(first + size_t(v[0]))); });
      else
        for (size_t i = first; i < mesh.vertices.size(); ++i) mesh.indices.push_back(uint32_t(i));
      for (size_t i = mesh.slotStarts.back(); i < mesh.indices.size(); ++i)
        if (mesh.indices[i] >= mesh.vertices.size()) throw AccessError("model: a triangle without a corner");
      // Corners 0, 1, 2 become 0, 2, 1, which restores the side that faces out. One or two indices
      // left over at the end stay as they are.
      for (size_t i = mesh.slotStarts.back(); i + 2 < mesh.indices.size(); i += 3)  // FlipX has turned them round.
        std::swap(mesh.indices[i + 1], mesh.indices[i + 2]);
      if (!hasNormals) mesh.RecalculateNormals();
    }
    mesh.ApplyChanges();
  }

  const Read& myRead;
  Json myFile;
  std::string_view myBinary;
  std::vector<std::string> myBuffers;
};
}  // namespace

Model Model::Load(std::string_view bytes, const std::function<std::string(std::string_view name)>& read) {
  return GltfReader(bytes, read).Build();
}
