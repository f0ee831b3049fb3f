#pragma once
// What a game server can tell of a monster defence. Only the first is a push to which the client listens. Each does
// nothing in a match of another mode. All other messages of the modes are pushes, which the source file handles by
// itself.

struct Game;
struct MonsterDefenceBatchEndMsg;
struct MonsterDefenceBatchMsg;
struct MonsterKillDataAddMsg;
struct MonsterKillDataRemoveMsg;
struct MonsterKillDataUpdateMsg;

void MsgMonsterDefenceBatch(Game& game, const MonsterDefenceBatchMsg& msg);
void MsgMonsterDefenceBatchEnd(Game& game, const MonsterDefenceBatchEndMsg& msg);
void MsgMonsterKillDataAdd(Game& game, const MonsterKillDataAddMsg& msg);
void MsgMonsterKillDataRemove(Game& game, const MonsterKillDataRemoveMsg& msg);
void MsgMonsterKillDataUpdate(Game& game, const MonsterKillDataUpdateMsg& msg);
