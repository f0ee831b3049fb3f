/*
 * Puts the protocol's general records to work at run time. RegisterProtocolRecords gives each
 * class its type code and registers it, and the two hooks stamp replies with the time.
 * Registration has to come before the first message is written or read.
 */
#include "protocol/records.h"

#include "core/language_manager.h"
#include "core/time_manager.h"
#include "protocol/err_code.h"
#include "protocol/register_records.h"

// This overwrites whatever the sender has put into NowTime. A derived reply with an override of
// its own must call this one too, or NowTime stays as it was.
void GameResponseData::OnBeforeSerialize() { NowTime = TimeManager::GetTime(); }
void LobbyResponseData::OnBeforeSerialize() { NowTime = TimeManager::GetTime(); }

void RegisterProtocolRecords() {
  LanguageManager::ErrorCodes = ErrCode::List();  // It lies in a lower layer, which can't read the list itself.
  // A record added to records.h must be added here as well, since its type code is looked up in
  // this call. Each class stands behind its base.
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
