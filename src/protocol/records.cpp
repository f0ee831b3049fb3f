#include "protocol/records.h"

#include "core/date_time.h"
#include "protocol/register.h"

void GameResponseData::OnBeforeSerialize() { NowTime = DateTime::Now().Milliseconds(); }
void LobbyResponseData::OnBeforeSerialize() { NowTime = DateTime::Now().Milliseconds(); }

void RegisterProtocolRecords() {
  RegisterRecords<MySerializable, MessageData, GameMessageData, RequestData, AAARequestData, PlayerRequestData,
                  LobbyRequestData, RobotRequestData, PlayerInfoRequestData, TeamRequestData, GameRequestData,
                  ResponseData, GameResponseData, LobbyResponseData, BoolRequest, StringRequest, IntRequest,
                  UIntRequest, LongRequest, IntArrayRequest, IntDictRequest, StringArrayRequest, IntBoolRequest,
                  LongArrayRequest, ObjRequest, ObjListRequest, OneMessage, StringIntListRequest, IntStringRequest,
                  BoolResponse, StringResponse, IntResponse, LongResponse, IntArrayResponse, LongArrayResponse,
                  FloatResponse, StringArrayResponse, IntFloatResponse, IntDictResponseData, UIntDictResponseData,
                  SeriResponse, ObjListResponse, ObjListWithIntResponse, GameIntArrayResponse, IntGameResponse,
                  GameObjResponse, IntMsg, LongMsg, StringMsg, FloatMsg, DecimalMsg, IntLongMsg, FloatLongMsg,
                  DoubleIntMsg, IntBoolMsg, IntListMsg, IntDictMsg, ObjMsg, ObjListMsg, GameIntMsg, GameUIntMsg,
                  GameLongMsg, GameBoolMsg, GameDulIntMsg, GameIntListMsg, GameStringArrayMsg, GameStringIntListMsg,
                  GameSeriObjMsg, TestPP, TestParent, TestSub>();
}
