#include "events/screens/snow_ball_panel.h"

#include "lobby/lobby_ui_root.h"
#include "net/my_event_manager.h"
#include "protocol/err_code.h"
#include "ui/controls/toggles.h"
#include "ui/effects/tween_kinds.h"
#include "ui/lists/pinchable_scroll_rect.h"

using namespace event_page;

REGISTER_COMPONENT(ClickWithoutDrag)
REGISTER_COMPONENT(SnowBallPart)
REGISTER_COMPONENT(SnowBallPanelItem)
REGISTER_COMPONENT(SnowBallPanelSelectFaction)
REGISTER_COMPONENT(SnowBallPanel)

// The event's own page, which only has a button that opens the window.
class CelebrationSnowBallPanel : public CelebrationPanelBase {
 public:
  void Created() override;
  COMPONENT(CelebrationSnowBallPanel, CelebrationPanelBase, myBtn)

 private:
  Weak<Button> myBtn;
};
REGISTER_COMPONENT(CelebrationSnowBallPanel)

void CelebrationSnowBallPanel::Created() {
  myBtn->OnClick.Add(this, [this] { WindowManager::Instance()->Popup(Config<SnowBallConfig>().SnowBallPanel); });
}

void ClickWithoutDrag::OnPointerClick(PointerEvent&) {
  if (!dragged) myCallback();
}

SnowBallPanel& SnowBallPart::BattlePanel() const { return *node->GetAbove<SnowBallPanel>(); }

// ---- a hexagon

void SnowBallPanelItem::Created() {
  myButton->OnClick.Add(this, [this] { BattlePanel().OnAreaClick(myArea); });
}

void SnowBallPanelItem::Disabled() { StopTween(); }
void SnowBallPanelItem::SetSelected(bool selected) { mySelectedObj->SetActive(selected); }

void SnowBallPanelItem::StopTween() {
  if (!tweening) return;
  tweening = false;
  myTween->ResetToBeginning();
  myTween->SetEnabled(false);
}

void SnowBallPanelItem::Refresh() {
  auto& area = *myArea;
  myHomeGo->SetActive(area.IsHome);
  Parts::Show(myFactionIcon, area.Faction != kNobody);
  if (area.Faction == kNobody) return StopTween();
  myFactionIcon->sprite = BattlePanel().GetFactionIcon(area.Faction);
  // Lies over that picture, so that only its colour is seen to rise: sign and frame are whole from the first ball on.
  mySign->sprite = mySigns[area.Faction];
  // The hexagon fills with the faction's colour as it gets balls. A single ball must be seen already.
  constexpr float kLeastFill = 0.1f;
  bool occupied = BattlePanel().IsOccupied(area);
  float share = static_cast<float>(area.Score) / static_cast<float>(std::max(Const::SNOW_BALL_OCCUPY_SCORE, 1));
  float fill = area.Score < 1 ? 0 : std::clamp(share, kLeastFill, 1.f);
  myFactionIcon->fillAmount = occupied ? 1 : fill;

  // While it is full but not occupied yet, the colour pulses.
  bool pulses = !occupied && area.OccTime > 0;
  if (!pulses) {
    StopTween();
    SnowBallPanel::SetBright(*myFactionIcon, occupied);
  } else if (!tweening) {
    tweening = true;
    myTween->SetEnabled(true);
    myTween->PlayForward();
  }
}

// ---- being given a faction

void SnowBallPanelSelectFaction::Created() {
  myBtn->OnClick.Add(this, &SnowBallPanelSelectFaction::OnSelectFaction);
  // This button appears once the player has got his faction. Refresh then shows the areas in place of this part.
  myClickToClose->OnClick.Add(this, [this] { BattlePanel().Refresh(); });
  Parts::Show(myClickToClose, false);
}

void SnowBallPanelSelectFaction::Enabled() {
  for (int32_t faction = 0; faction < myIcons.Count(); ++faction) {
    myIcons[faction]->sprite = BattlePanel().GetFactionIcon(faction);
    // All are dim until PlaySelect lights one after the other.
    SnowBallPanel::SetBright(*myIcons[faction], false);
    myNames[faction]->text = SnowBallPanel::GetFactionName(faction);
  }
}

// The server draws the player's faction. If he has one already, because the window was closed during the animation,
// only that is played again.
void SnowBallPanelSelectFaction::OnSelectFaction() {
  auto drawn = [this](int32_t faction) {
    BattlePanel().myPlayer.Faction = BattlePanel().KnownFaction(faction);
    if (BattlePanel().myPlayer.Faction != kNobody && IsActive() && !mySelecting.IsRunning())
      Run(mySelecting, PlaySelect(faction));
  };
  if (BattlePanel().myPlayer.Faction != kNobody) return drawn(BattlePanel().myPlayer.Faction);
  myRequest.Run([&] { OperSnowBallSelectionFaction::DoOperation(BattlePanel().myCelebrationId, {this, drawn}); });
}

// The factions light up one after the other, at least ten times, until the light stops at the player's.
Routine SnowBallPanelSelectFaction::PlaySelect(int32_t faction) {
  constexpr int32_t kFlashCount = 10;
  int32_t lit = 0;
  for (int32_t flashes = 1;; ++flashes) {
    for (int32_t i = 0; i < myIcons.Count(); ++i) SnowBallPanel::SetBright(*myIcons[i], i == lit);
    co_await Seconds(0.3);
    if (flashes >= kFlashCount && lit == faction) break;
    lit = (lit + 1) % BattlePanel().myCfg->FactionCount;
  }
  Parts::Show(myBtn, false);
  Parts::Show(myHints, false);
  myResult->text = LanguageManager::GetText("SnowBallBeAlloc", SnowBallPanel::GetFactionName(faction));
  Parts::Show(myResult, true);
  Parts::Show(myClickToClose, true);
}

// ---- the window

int64_t SnowBallPanel::GetTimeForOccupy() const { return IsEnd ? EndTime : TimeManager::GetTime(); }

bool SnowBallPanel::IsOccupied(const SBArea& area) const {
  return area.IsHome || area.IsOccupiedByFaction(area.Faction, GetTimeForOccupy());
}

int32_t SnowBallPanel::KnownFaction(int32_t faction) const {
  bool isKnown = faction != kNobody && CelebrationUtils::CheckIndex(faction, myHomeAreas.size(), "the faction");
  return isKnown ? faction : kNobody;
}

Text SnowBallPanel::GetFactionName(int32_t faction) {
  return LanguageManager::GetText(Format("SnowBallFactionName{0}", faction));
}

const Ref<Sprite>& SnowBallPanel::GetFactionIcon(int32_t faction) const {
  return myFactionIcons[faction == kNobody ? myCfg->FactionCount : faction];
}

void SnowBallPanel::SetBright(Picture& image, bool bright) {
  constexpr Color kDim{0.394f, 0.394f, 0.394f, 1};
  image.color = bright ? Color{} : kDim;
}

void SnowBallPanel::Created() {
  myCfg = &CelebrationManager::GetInfo(myCelebrationId)->Config<SnowBallConfig>();
  myPlayer.Faction = kNobody;
  Celebration_SnowBall::InitAreas(myAreas, myHomeAreas, *myCfg);
  for (auto* item : myAreaParent->GetAll<SnowBallPanelItem>()) {
    item->myArea = Celebration_SnowBall::GetArea(myAreas, static_cast<int32_t>(item->myCoord.x),
                                                 static_cast<int32_t>(item->myCoord.y));
    item->Refresh();
    if (item->myArea->IsHome) item->node->SetAsLastSibling();  // A home stands out over its neighbours.
    myItems.push_back(item);
  }
  mySR->_minZoom = myMinZoom;
  mySR->_maxZoom = myMaxZoom;
  // A touch beside the hexagons, around the map (myBgBtn) or on it (mySRClick).
  myBgBtn->OnClick.Add(this, &SnowBallPanel::BgBtnClick);
  mySRClick->myCallback = {this, &SnowBallPanel::BgBtnClick};
  myToggleGroup->myToggleChangedEvent.Add(this, &SnowBallPanel::ToggleChangedHandler);
  myRuleBtn->OnClick.Add(this, [this] { SnowBallRulePanel::Popup(myCelebrationId); });
}

void SnowBallPanel::Enabled() {
  firstRefresh = true;
  requestAllPending = false;  // The window asks anew, even if an earlier reply is still to come.
  MyEventManager::OnSnowBallThrowBallResult.Add(this, &SnowBallPanel::HandleOnThrowBallResult);
  // A broken link may have swallowed the reply that told the player's faction. This listener stays while the window is
  // hidden, and does nothing then.
  MeManager::Instance()->OnPlayerUpdate.Add(this, [this] {
    if (IsActive() && MeManager::MainPlayer() && myPlayer.Faction == kNobody) RequestAll();
  });
  RequestAll();
  Run(Poll());
}

void SnowBallPanel::Disabled() { MyEventManager::OnSnowBallThrowBallResult.RemoveAll(this); }

Routine SnowBallPanel::Poll() {
  for (;;) {
    co_await Seconds(5);
    // Once the player has a faction, a reply would hide the part in which its choice still plays.
    if (!mySelectFaction->IsActive()) RequestAll();
  }
}

void SnowBallPanel::RequestAll() {
  if (requestAllPending) return LogUtils::Debug("requestAllPending, return");
  requestAllPending = true;
  OperPlayerSnowBallGetInfo::GetAll(myCelebrationId, {this, &SnowBallPanel::OnReceiveAll},
                                    {this, [this] { requestAllPending = false; }});
}

void SnowBallPanel::OnReceiveAll(const SnowBallInfoResponse& rep) {
  requestAllPending = false;
  // The server sets these two rules. The functions of events/snow_ball.h read them from Const.
  Const::SNOW_BALL_OCCUPY_SCORE = rep.SNOW_BALL_OCCUPY_SCORE;
  Const::SNOW_BALL_OCCUPY_TIME = rep.SNOW_BALL_OCCUPY_TIME;
  IsEnd = rep.IsEnd;
  WinFaction = rep.WinFaction;
  EndTime = rep.EndTime;
  MyRank = rep.MyRank;
  myPlayer = *rep.Player;
  myPlayer.Faction = KnownFaction(myPlayer.Faction);

  // The reply lists the areas in the same order.
  auto areas = Celebration_SnowBall::AllAreas(myAreas);
  for (int32_t i = 0; i < areas.Count(); ++i) {
    // If the reply has too few, this logs "the server names no more areas than 7", and the other areas stay as they
    // are.
    if (!CelebrationUtils::CheckIndex(i, rep.Areas.size(), "no more areas than")) break;
    auto& sent = *rep.Areas[i];
    if (areas[i]->IsHome) continue;  // A home always belongs to its faction, whatever the reply says.
    areas[i]->Faction = KnownFaction(sent.Faction);
    areas[i]->Score = sent.Score;
    areas[i]->OccTime = sent.OccTime;
  }
  Refresh();
}

void SnowBallPanel::Refresh() {
  bool isFirstRefresh = firstRefresh;
  firstRefresh = false;
  bool joined = myPlayer.Faction != kNobody;
  Parts::Show(mySelectFaction, !joined);
  myNode2->SetActive(joined);  // all other parts of the window
  if (!joined) return;
  if (locateHome) {
    locateHome = false;
    mySR->Content()->rect->SetPosition(myHomePoses[myPlayer.Faction]);
  }
  myFactionImg->sprite = GetFactionIcon(myPlayer.Faction);
  for (auto& item : myItems) item->Refresh();
  // The list of the best throwers is fetched when the window opens, but not again with each poll.
  bool requireTop = isFirstRefresh && myAreaTop->IsVisible();
  SelectArea(mySelected ? mySelected : myHomeAreas[myPlayer.Faction], requireTop);
  UpdateBallCount();
  myCurrInfo->Refresh();
}

void SnowBallPanel::UpdateBallCount() { mySnowBallCount->text = ToText(Me().GetCollectionAmount(myCfg->SnowBallId)); }

// ---- the chosen area

void SnowBallPanel::SelectArea(const Ref<SBArea>& area, bool requireTop) {
  mySelected = area;
  for (auto& item : myItems) item->SetSelected(item->myArea == area);
  myAreaInfo->Refresh(*area);
  myAreaTop->Init(area);
  RequestArea(requireTop);
}

void SnowBallPanel::OnAreaClick(const Ref<SBArea>& area) {
  if (myPlayer.Faction != kNobody) SelectArea(area, myAreaTop->IsVisible());
}

// A touch beside the hexagons chooses the player's home.
void SnowBallPanel::BgBtnClick() {
  if (myPlayer.Faction != kNobody) OnAreaClick(myHomeAreas[myPlayer.Faction]);
}

void SnowBallPanel::ToggleChangedHandler(Node* toggle) {
  if (!toggle) return;
  Parts::Show(myAreaInfo, toggle->name == "Area");
  myAreaTop->SetVisible(toggle->name == "Top");
  if (myAreaTop->IsVisible() && mySelected) RequestArea(/*requireTop=*/true);
}

void SnowBallPanel::RequestArea(bool requireTop) {
  OperPlayerSnowBallGetAreaInfo::DoOperation(myCelebrationId, mySelected->x, mySelected->y, requireTop,
                                             {this, &SnowBallPanel::OnReceive1AreaInfo});
}

void SnowBallPanel::OnReceive1AreaInfo(const SnowBallAreaInfoResponse& rep) {
  auto area = Celebration_SnowBall::GetArea(myAreas, rep.Area->x, rep.Area->y);
  if (!area) return LogUtils::Error("the server names the area {} {}, which the map lacks", rep.Area->x, rep.Area->y);
  if (!area->IsHome) {  // A home always belongs to its faction.
    area->Faction = KnownFaction(rep.Area->Faction);
    area->Score = rep.Area->Score;
    area->OccTime = rep.Area->OccTime;
  }
  for (auto& item : myItems)
    if (item->myArea == area) item->Refresh();
  if (area != mySelected) return;
  myAreaInfo->Refresh(*area);
  myAreaTop->OnRep(rep);
}

void SnowBallPanel::HandleOnThrowBallResult(int32_t errCode, int32_t, const Ref<SnowBallAreaInfoResponse>& rep) {
  if (errCode == 0) {
    OnReceive1AreaInfo(*rep);
    UpdateBallCount();
    LobbyUIRoot::PopupRewardInQueue(rep->CollectionList);
  }
  // A throw can change the player's rank, which only the reply for the whole map tells. The error means that the map
  // has changed meanwhile.
  if (errCode == 0 || errCode == ErrCode::SNOW_BALL_THROW_NOT_LINK) RequestAll();
}
