/*
 * Ready-made records for messages that need no more than a number, a text, a list, a map or
 * another record. The base decides the role of each: request, reply or push, and for the last two
 * also whether it belongs to a running match. The macro at the end of each struct ties it to its
 * base and names its members, so a new field has to be entered there too. The classes become
 * usable through RegisterProtocolRecords.
 */
#pragma once
// Records that carry plain values; what these mean is up to the request or push that carries them.

#include "protocol/message_bases.h"

// Call it before the client connects. It sets the type codes of the classes here and of their
// bases in message_bases.h, and also hands the list of error codes to the LanguageManager.
void RegisterProtocolRecords();

// ---- requests

struct BoolRequest : RequestData {
  bool Val = false;
  RECORD(BoolRequest, RequestData, Val)
};
struct StringRequest : RequestData {
  Text Val;
  RECORD(StringRequest, RequestData, Val)
};
struct IntRequest : RequestData {
  int32_t Val = 0;
  RECORD(IntRequest, RequestData, Val)
};
// Reaches 4294967295, where IntRequest ends at 2147483647. The two aren't interchangeable: the
// bits of the highest value here would be -1 there.
struct UIntRequest : RequestData {
  uint32_t Val = 0;
  RECORD(UIntRequest, RequestData, Val)
};
// For values beyond 32 bits, such as times in milliseconds: an int32_t would overflow after less
// than 25 days.
struct LongRequest : RequestData {
  int64_t Val = 0;
  RECORD(LongRequest, RequestData, Val)
};
struct IntArrayRequest : RequestData {
  List<int32_t> ValArray = Empty;
  RECORD(IntArrayRequest, RequestData, ValArray)
};
struct IntDictRequest : RequestData {
  Map<int32_t, int32_t> Dict = Empty;
  RECORD(IntDictRequest, RequestData, Dict)
};
// The member has the name of its type. Inside the struct it hides the container, so the type needs
// the leading `::`.
struct StringArrayRequest : RequestData {
  ::List<Text> List = Empty;
  RECORD(StringArrayRequest, RequestData, List)
};
struct IntBoolRequest : RequestData {
  int32_t Val = 0;
  bool ValB = false;
  RECORD(IntBoolRequest, RequestData, Val, ValB)
};
struct LongArrayRequest : RequestData {
  List<int64_t> ValArray = Empty;
  RECORD(LongArrayRequest, RequestData, ValArray)
};
struct ObjRequest : RequestData {
  // Any record class fits in here. The receiver must find out which one has come before it uses
  // the members of a derived class.
  Ref<MySerializable> Obj;
  RECORD(ObjRequest, RequestData, Obj)
};
struct ObjListRequest : RequestData {
  // Not set to Empty, unlike the lists of the requests above, so don't rely on both starting out
  // alike.
  List<Ref<MySerializable>> ObjList;
  RECORD(ObjListRequest, RequestData, ObjList)
};
// An envelope: a request that carries another record in Data, with three numbers beside it. They
// are 0 until the sender sets them.
struct OneMessage : RequestData {
  int32_t Fhandle = 0, Session = 0, Opcode = 0;
  Ref<MySerializable> Data;
  RECORD(OneMessage, RequestData, Fhandle, Session, Opcode, Data)
};
struct StringIntListRequest : RequestData {
  List<int32_t> IntList = Empty;
  Text Str;
  RECORD(StringIntListRequest, RequestData, IntList, Str)
};
struct IntStringRequest : RequestData {
  int32_t Int = 0;
  Text Str;
  RECORD(IntStringRequest, RequestData, Int, Str)
};

// ---- replies

struct BoolResponse : ResponseData {
  bool Val = false;
  RECORD(BoolResponse, ResponseData, Val)
};
struct StringResponse : ResponseData {
  Text Val;
  RECORD(StringResponse, ResponseData, Val)
};
struct IntResponse : ResponseData {
  int32_t Val = 0;
  RECORD(IntResponse, ResponseData, Val)
};
struct LongResponse : ResponseData {
  int64_t Val = 0;
  RECORD(LongResponse, ResponseData, Val)
};
struct IntArrayResponse : ResponseData {
  // Starts without Empty, unlike ValList in IntListMsg. Whoever builds the reply should assign the
  // list, even when there is nothing to put in.
  List<int32_t> Val;
  RECORD(IntArrayResponse, ResponseData, Val)
};
struct LongArrayResponse : ResponseData {
  List<int64_t> Val;
  RECORD(LongArrayResponse, ResponseData, Val)
};
// A float holds every whole number only up to 16777216; 16777217 would arrive as 16777216. Larger
// counts need IntResponse or LongResponse.
struct FloatResponse : ResponseData {
  float Val = 0;
  RECORD(FloatResponse, ResponseData, Val)
};
struct StringArrayResponse : ResponseData {
  ::List<Text> List = Empty;
  RECORD(StringArrayResponse, ResponseData, List)
};
struct IntFloatResponse : ResponseData {
  int32_t iVal = 0;
  float fVal = 0;
  RECORD(IntFloatResponse, ResponseData, iVal, fVal)
};
struct IntDictResponseData : ResponseData {
  Map<int32_t, int32_t> Dict = Empty;
  RECORD(IntDictResponseData, ResponseData, Dict)
};
// Only the keys are unsigned. The values keep their sign, so they can be negative but end at
// 2147483647.
struct UIntDictResponseData : ResponseData {
  Map<uint32_t, int32_t> Dict = Empty;
  RECORD(UIntDictResponseData, ResponseData, Dict)
};
struct SeriResponse : ResponseData {
  Ref<MySerializable> myVal;
  RECORD(SeriResponse, ResponseData, myVal)
};
struct ObjListResponse : ResponseData {
  ::List<Ref<MySerializable>> List = Empty;
  // RECORD_BASE instead of RECORD, as ObjListWithIntResponse derives from this class.
  RECORD_BASE(ObjListResponse, ResponseData, List)
};
// Inherits List, and its macro therefore names only the member it adds.
struct ObjListWithIntResponse : ObjListResponse {
  int32_t IntVal = 0;
  RECORD(ObjListWithIntResponse, ObjListResponse, IntVal)
};
// Deriving from GameResponseData adds NowTime, which OnBeforeSerialize fills in; IntArrayResponse
// has the same Val but no time. A receiver that needs the server's clock must be sent this one.
struct GameIntArrayResponse : GameResponseData {
  List<int32_t> Val;
  RECORD(GameIntArrayResponse, GameResponseData, Val)
};
// Differs from IntResponse by the inherited NowTime, and is a class with a type code of its own.
struct IntGameResponse : GameResponseData {
  int32_t Val = 0;
  RECORD(IntGameResponse, GameResponseData, Val)
};
struct GameObjResponse : GameResponseData {
  Ref<MySerializable> Obj;
  RECORD(GameObjResponse, GameResponseData, Obj)
};

// ---- pushes

struct IntMsg : MessageData {
  int32_t Val = 0;
  RECORD(IntMsg, MessageData, Val)
};
struct LongMsg : MessageData {
  int64_t Val = 0;
  RECORD(LongMsg, MessageData, Val)
};
struct StringMsg : MessageData {
  Text Val;
  RECORD(StringMsg, MessageData, Val)
};
struct FloatMsg : MessageData {
  float Val = 0;
  RECORD(FloatMsg, MessageData, Val)
};
struct DecimalMsg : MessageData {
  Decimal Val;
  RECORD(DecimalMsg, MessageData, Val)
};
// Two values of different width: ValInt ends at 2147483647, so a time in milliseconds belongs in
// ValLong.
struct IntLongMsg : MessageData {
  int32_t ValInt = 0;
  int64_t ValLong = 0;
  RECORD(IntLongMsg, MessageData, ValInt, ValLong)
};
struct FloatLongMsg : MessageData {
  float ValFloat = 0;
  int64_t ValLong = 0;
  RECORD(FloatLongMsg, MessageData, ValFloat, ValLong)
};
// Both numbers have the same type, so the compiler can't notice when they are swapped. Sender and
// receiver have to agree which is which.
struct DoubleIntMsg : MessageData {
  int32_t Val1 = 0, Val2 = 0;
  RECORD(DoubleIntMsg, MessageData, Val1, Val2)
};
struct IntBoolMsg : MessageData {
  int32_t Int = 0;
  bool Bool = false;
  RECORD(IntBoolMsg, MessageData, Int, Bool)
};
struct IntListMsg : MessageData {
  List<int32_t> ValList = Empty;
  RECORD(IntListMsg, MessageData, ValList)
};
struct IntDictMsg : MessageData {
  Map<int32_t, int32_t> Dict = Empty;
  RECORD(IntDictMsg, MessageData, Dict)
};
struct ObjMsg : MessageData {
  Ref<MySerializable> Obj;
  RECORD(ObjMsg, MessageData, Obj)
};
struct ObjListMsg : MessageData {
  List<Ref<MySerializable>> ValList = Empty;
  RECORD(ObjListMsg, MessageData, ValList)
};

// From here on the pushes derive from GameMessageData, which marks them as part of a running
// match. Some have a twin above with the same members, such as IntMsg, but the two are separate
// classes, and a cast from one to the other fails.
struct GameIntMsg : GameMessageData {
  int32_t Val = 0;
  RECORD(GameIntMsg, GameMessageData, Val)
};
struct GameUIntMsg : GameMessageData {
  uint32_t Val = 0;
  RECORD(GameUIntMsg, GameMessageData, Val)
};
struct GameLongMsg : GameMessageData {
  int64_t Val = 0;
  RECORD(GameLongMsg, GameMessageData, Val)
};
struct GameBoolMsg : GameMessageData {
  bool Val = false;
  RECORD(GameBoolMsg, GameMessageData, Val)
};
struct GameDulIntMsg : GameMessageData {
  int32_t Val1 = 0, Val2 = 0;
  RECORD(GameDulIntMsg, GameMessageData, Val1, Val2)
};
struct GameIntListMsg : GameMessageData {
  List<int32_t> ValList = Empty;
  RECORD(GameIntListMsg, GameMessageData, ValList)
};
struct GameStringArrayMsg : GameMessageData {
  ::List<Text> List = Empty;
  RECORD(GameStringArrayMsg, GameMessageData, List)
};
struct GameStringIntListMsg : GameMessageData {
  List<int32_t> IntList = Empty;
  Text Str;
  RECORD(GameStringIntListMsg, GameMessageData, IntList, Str)
};
struct GameSeriObjMsg : GameMessageData {
  Ref<MySerializable> Obj;
  RECORD(GameSeriObjMsg, GameMessageData, Obj)
};

// ---- for tests

struct TestPP : MySerializable {
  int32_t xxx = 0;
  RECORD_BASE(TestPP, MySerializable, xxx)
};
struct TestParent : TestPP {
  int32_t sss = 0;
  // Can hold a TestPP or another TestParent, so these records nest and try out a member whose real
  // class is derived from its declared one.
  Ref<TestPP> pp;
  RECORD(TestParent, TestPP, sss, pp)
};
// Despite its name it derives from neither TestPP nor TestParent; it only holds one of them in pp.
struct TestSub : MySerializable {
  int32_t iii = 0;
  Ref<TestPP> pp;
  RECORD(TestSub, MySerializable, iii, pp)
};
