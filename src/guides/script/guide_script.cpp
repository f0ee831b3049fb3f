#include "guides/script/guide_script.h"

#include "battle/actions/action_agent.h"
#include "battle/objects/my_character.h"
#include "engine/frame_time.h"
#include "guides/guide_requests.h"
#include "model/game.h"

REGISTER_COMPONENT(GuideManager)
REGISTER_COMPONENT(GuidePiece)
REGISTER_COMPONENT(GuideEventBase)
REGISTER_COMPONENT(GuideBehaviourBase)
REGISTER_COMPONENT(SkipGuideGameBtn)

// ---- paths

static Text PathOf(const Node& node) {
  return Format("{0}/{1}", node.Parent() ? PathOf(*node.Parent()) : "", node.name);
}

// The first active node whose path begins at one of `nodes`, or with `anywhere` also at any node below them. Null if
// there is none.
static Node* FindActive(const std::vector<Node*>& nodes, std::string_view path, bool anywhere) {
  size_t end = path.find('/');
  for (auto* node : nodes) {
    if (!node->IsActive() || node->IsDoomed()) continue;
    Node* found = nullptr;
    if (node->name == path.substr(0, end))
      found = end == path.npos ? node : FindActive(node->Children(), path.substr(end + 1), /*anywhere=*/false);
    if (!found && anywhere) found = FindActive(node->Children(), path, /*anywhere=*/true);
    if (found) return found;
  }
  return nullptr;
}

void GuideManager::Created() { SetInstance(); }

void GuideManager::Started() {
  for (auto& object : myObjRefs) myObjRefPaths.push_back(object ? PathOf(*object) : "");
}

// The script ends with the match, for whatever reason that ends. Time may stand still at that moment, and then the
// match's end would never be played, so time is set going again.
void GuideManager::EachFrame() {
  if (!MeManager::MainGame() || !MeManager::MainGame()->End) return;
  FrameTime::scale = 1;
  node->SetActive(false);
}

Text GuideManager::ReplacementPath(int index) const {
  return index < myObjRefPaths.Count() && !myObjRefPaths[index].empty() ? myObjRefPaths[index] : myAlias[index];
}

// `myPaths` are the script's own names for things. If the path begins with one of them, that part is replaced by the
// real path in the scene.
Text GuideManager::CheckReplacePath(const Text& path) const {
  for (int i = 0; i < myPaths.Count(); ++i)
    if (path == myPaths[i]) return ReplacementPath(i);
  for (int i = 0; i < myPaths.Count(); ++i)
    if (path.starts_with(myPaths[i] + "/")) return ReplacementPath(i) + path.substr(myPaths[i].size());
  return path;
}

Weak<Node> GuideManager::GetObject(const Text& path) {
  Text resolved = CheckReplacePath(path);
  if (auto known = myObjectDict.Get(resolved); known || resolved.empty()) return known;
  // Without a slash in front, the path may begin at any node.
  bool fromRoot = resolved.starts_with('/');
  auto* found = FindActive(World::Roots(), std::string_view(resolved).substr(fromRoot ? 1 : 0), /*anywhere=*/!fromRoot);
  if (found) myObjectDict[resolved] = found;
  return found;
}

void GuideManager::AddObject(const Text& name, Node& object) { myObjectDict.Add(name, &object); }

// ---- the bases

static List<Weak<MyCharacter>> Characters() {
  List<Weak<MyCharacter>> found;
  for (auto& [id, entity] : MeManager::MainGame()->EntityDict())
    if (auto* character = dynamic_cast<MyCharacter*>(entity->GameObject.get())) found.push_back(character);
  return found;
}

Weak<Node> GuidePiece::ObjectAt(const Text& path) { return GuideManager::Instance()->GetObject(path); }
MyCharacter& GuidePiece::CharacterAt(const Text& path) { return *ObjectAt(path)->Get<MyCharacter>(); }

List<Weak<MyCharacter>> GuidePiece::CharactersOf(int32_t classId) {
  List<Weak<MyCharacter>> found;
  for (auto& character : Characters())
    if (character->myClassId() == classId) found.push_back(character);
  return found;
}

Weak<MyCharacter> GuidePiece::NearestOtherCharacter(bool onlyLiving) {
  Weak<MyCharacter> hero = MeManager::MainCharacter(), nearest;
  if (!hero) return nullptr;
  auto distance = [&](auto& other) { return Vector3::Distance(other->node->Position(), hero->node->Position()); };
  for (auto& other : Characters()) {
    if (other == hero || (onlyLiving && other->myActionAgent->IsCurrentDie())) continue;
    if (!nearest || distance(other) < distance(nearest)) nearest = other;
  }
  return nearest;
}

void GuideEventBase::Created() {
  if (myPreEvent) myPreEvent->OnFire.Add(this, &GuideEventBase::MyPreEvent_OnFire);
}

void GuideEventBase::Started() {
  if (myPreEvent) return;  // Then that event starts this one. Otherwise the player's character does.
  auto me = MeManager::Instance();
  if (MeManager::MainCharacterEntity() || me->IsObserve) return StartImpl();  // An observer never has a character.
  me->OnCharacterUpdated.Add(this, [this](auto&, auto& current) {
    if (!current) return;
    MeManager::Instance()->OnCharacterUpdated.RemoveAll(this);
    StartImpl();
  });
}

// The event before this one has fired, so this one begins to watch. After myForceFireDelay it fires in any case;
// with myTriggerOnce only if it hasn't by then.
void GuideEventBase::MyPreEvent_OnFire() {
  if (myForceFireDelay > 0) After(myForceFireDelay, [this] { Fire(); });
  StartImpl();
}

void GuideEventBase::Fire() {
  if (!IsActive() || (myTriggerOnce && myTriggerTimes != 0)) return;
  ++myTriggerTimes;
  if (myFireDelay > 0)
    After(myFireDelay, [this] { OnFire(); });
  else
    OnFire();
}

void GuideBehaviourBase::Created() { myEvent->OnFire.Add(this, &GuideBehaviourBase::DoBehaviour); }

// A step that fails is logged, and doesn't keep the script from going on.
void GuideBehaviourBase::DoBehaviour() {
  try {
    DoBehaviourImpl();
  } catch (const std::exception& error) {
    LogUtils::Error("{} excute err: {}", node->name, error.what());
  }
}

// ---- skipping the lesson

void SkipGuideGameBtn::Started() {
  if (MeManager::Instance()->IsObserve) return node->SetActive(false);  // The staff may watch somebody's lesson.
  myButton->OnClick.Add(this, &SkipGuideGameBtn::ButtonClickHandler);
}

// The server ends the match. If it refuses, the player can press the button again.
void SkipGuideGameBtn::ButtonClickHandler() {
  myButton->interactable = false;
  OperGuideEndGame::DoOperation({}, {this, [this] { myButton->interactable = true; }});
}
