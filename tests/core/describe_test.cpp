/*
 * Checks that one member list per type drives the wire format, JSON and comparison. Records go
 * through WriteBody and ReadBody, which find the class by its type code, so RegisterAnimals has to
 * run before a body is read. The plain Row goes through JSON alone and shows how errors name their
 * place.
 */
#include <gtest/gtest.h>

#include "core/register_class.h"

namespace {

ENUM(Side, Left = 1, Right, Top = 10)

struct Row {
  int32_t id = 0;
  Text name = "unnamed";
  List<float> values;
  DESCRIBE(Row, id, name, values)
};

struct Animal : GSerializable {
  int32_t Age = 3;
  Text Name;
  RECORD_BASE(Animal, GSerializable, Age, Name)
};
struct Dog : Animal {
  Side Ear = Side::Right;
  // Starts empty rather than absent, and the wire has to keep that difference.
  Map<Text, int32_t> Toys{Empty};
  Ref<Animal> Friend;
  // The default differs from the value the test sends, so a reader that still shows 7 proves the
  // member stayed behind.
  int32_t Mood = 7;
  RECORD(Dog, Animal, Gap, Ear, Toys, Friend, OffWire, Mood)
};

// The codes are set before the classes are registered. Each test that needs them calls this
// itself, so it must bear being called again.
void RegisterAnimals() {
  ClassOf<Animal>().typeCode = 60;
  ClassOf<Dog>().typeCode = 61;
  RegisterClasses<Animal, Dog>();
}

TEST(Describe, OneListServesWireJsonAndComparison) {
  RegisterAnimals();
  Dog dog;
  dog.Name = "Rex";
  dog.Toys["ball"] = 2;
  // The member is declared as a Ref to Animal but holds a Dog, so the reader must pick the class
  // by the code in the bytes.
  dog.Friend = New<Dog>();
  dog.Mood = 1;
  WireWriter out;
  WriteBody(out, &dog);
  WireReader in(out.Written());
  auto read = ReadBody(in).As<Dog>();
  EXPECT_EQ(in.BytesLeft(), 0u);
  EXPECT_EQ(read->Mood, 7);  // never travels
  // Mood didn't travel, so it is set to the sender's value before the records are compared.
  read->Mood = 1;
  EXPECT_TRUE(SameRecord(read.get(), &dog));
  EXPECT_TRUE(read->Friend->Name.IsAbsent());
  EXPECT_FALSE(read->Friend.As<Dog>()->Toys.IsAbsent());

  auto json = Codec<Ref<Dog>>::ToJson(read);
  EXPECT_EQ(json.at("Toys").ToString(), R"({"ball":2})");
  Ref<Dog> copy;
  // The key "age" fills Age in spite of its case, the unknown key is skipped, and the null Ref
  // gets an object.
  Codec<Ref<Dog>>::FromJson(Json::Parse(R"({"age": 5, "Ear": "Left", "unknown": [1]})"), copy);
  EXPECT_EQ(copy->Age, 5);
  EXPECT_EQ(copy->Ear, Side::Left);
}

TEST(Describe, AnUnknownCodeFailsAMemberButNotAWholeBody) {
  RegisterAnimals();
  Dog dog;
  dog.Friend = New<Animal>();
  WireWriter out;
  WriteBody(out, &dog);
  std::vector<uint8_t> bytes(out.Written().begin(), out.Written().end());
  // Finds the code of the inner Animal; the outer Dog has 61. Code 77 belongs to neither class, so
  // reading the member throws, while the same code at the front of the body merely gives an empty
  // Ref.
  auto inner = std::find(bytes.begin() + 2, bytes.end(), 60);
  *inner = 77;
  WireReader member(bytes);
  EXPECT_THROW(ReadBody(member), WireError);
  bytes[0] = 77;
  WireReader whole(bytes);
  EXPECT_FALSE(ReadBody(whole));
}

TEST(Describe, ErrorsOfATextNameThePlace) {
  try {
    // The stray 2 is the tenth character of the third line: two spaces, six characters of the
    // quoted name and one space come before it.
    Json::Parse("{\n  \"id\": 1,\n  \"name\" 2\n}", "row.json");
    FAIL();
  } catch (const JsonError& error) {
    EXPECT_TRUE(std::string(error.what()).starts_with("row.json:3:10: ")) << error.what();
  }
  Row row;
  try {
    Codec<Row>::FromJson(Json::Parse("{\"id\": 4,\n \"values\": [1, \"two\"]}"), row);
    FAIL();
  } catch (const JsonError& error) {
    EXPECT_STREQ(error.what(), "values: line 2: a number expected, not \"two\"");
  }
  // The id was read before the bad value and stays in the row; name isn't in the text and keeps
  // its default.
  EXPECT_EQ(row.id, 4);
  EXPECT_EQ(row.name, "unnamed");
}

}  // namespace
