// The staff's review of the players' images, and its view of the top of the spray wall.

#include "engine/draw/bitmap.h"
#include "gm/gm_link.h"
#include "net/my_event_manager.h"
#include "protocol/err_code.h"
#include "sprays/oss_manager.h"
#include "sprays/spray_score.h"
#include "ui/controls/input_to_number.h"
#include "ui/dialogs/prompts.h"
#include "ui/windows/window_name.h"

using namespace GMTool;

static constexpr int32_t COUNT_PER_PAGE = 18;
static constexpr int64_t kKeepItsTime = -1;  // in a review: leaves the image the time at which it was made
static constexpr Color kNeutral{0.5f, 0.5f, 0.5f, 1}, kGood{0.2f, 0.7f, 0.25f, 1}, kBad{0.85f, 0.2f, 0.2f, 1};

static int32_t PageCount(const Images& images) { return (images.Count() + COUNT_PER_PAGE - 1) / COUNT_PER_PAGE; }
// An image whose player is gone needs no review any more.
static bool IsReviewed(int32_t errCode) { return errCode == 0 || errCode == ErrCode::AAA_PLAYER_NOT_EXIST; }

// Shows one page of the images. The first page is 0.
template <class Item>
static void FillPage(Item& shape, const Images& images, int32_t page) {
  Images shown;
  for (int32_t i = page * COUNT_PER_PAGE; i < images.Count() && shown.Count() < COUNT_PER_PAGE; ++i)
    shown.push_back(images[i]);
  UIUtils::FillList(shape, shown, [](Item& item, const Ref<ImageInfo>& image) { item.Init(image); });
}

static std::optional<float> ReadFactor(const InputField& field) {
  auto factor = InputToNumber<float>(field.GetText());
  if (factor && std::isfinite(*factor)) return factor;
  LogUtils::Warn("the score factor is no number: {}", field.GetText());
  return std::nullopt;
}

// Shows one image at a time, as it is stored; a picture that comes late for an earlier one is dropped.
class ReviewedImage : public Component {
 public:
  COMPONENT(ReviewedImage, Component, myImage, myBG)

 protected:
  void FillImage(const Text& fileName) {
    myImage->texture = nullptr;
    // A size of 0 by 0 leaves the picture as it is. Photos are fetched as sprays, too: then they are drawn pixel by
    // pixel, and not smoothed.
    OSSManager::Instance()->GetImage(fileName, ImageType::Spray, 0, 0,
                                     {myShown.NewOwner(), [this](const Ref<Texture>& picture) {
                                        myImage->texture = picture;
                                        if (picture) Check(*picture);
                                      }});
  }
  virtual void Check(Texture&) {}
  Weak<Picture> myBG;

 private:
  Weak<RawImage> myImage;
  CallbackOwner myShown;
};

// ... and whether it keeps the rules of sprays.
class CheckedImage : public ReviewedImage {
 public:
  Ref<ImageInfo> Data;
  bool Illegal = false;
  COMPONENT(CheckedImage, ReviewedImage, myResolutionLabel, myColorCountLabel)

 protected:
  void Show(const Ref<ImageInfo>& data) {
    Data = data;
    Illegal = false;
    myBG->color = kNeutral;
    myResolutionLabel->text = myColorCountLabel->text = "";
    FillImage(data->FileName);
  }

 private:
  static size_t GetColorCount(const Bitmap& picture) {
    std::vector<uint32_t> colors(picture.Width() * picture.Height());
    std::memcpy(colors.data(), picture.Data(), colors.size() * sizeof(Pixel));
    std::ranges::sort(colors);
    return std::unique(colors.begin(), colors.end()) - colors.begin();
  }
  // A spray has sides of 16, 32 or 64 pixels, and at most 16 colours. Photos are measured by that as well, so that most
  // of them are marked red.
  void Check(Texture& picture) override {
    constexpr size_t kMostColors = 16;
    auto fits = [](int side) { return side == 16 || side == 32 || side == 64; };
    myResolutionLabel->text = Format("{0}x{1}", picture.Width(), picture.Height());
    Illegal = !fits(picture.Width()) || !fits(picture.Height());
    if (!Illegal) {
      size_t colors = GetColorCount(picture.Read());
      myColorCountLabel->text = std::to_string(colors);
      Illegal = colors > kMostColors;
    }
    if (Illegal) myBG->color = kBad;
  }
  Weak<Label> myResolutionLabel, myColorCountLabel;
};

REGISTER_COMPONENT(ReviewedImage)
REGISTER_COMPONENT(CheckedImage)

// ---- the review

class ReviewConfirmPanel : public ReviewedImage {
 public:
  // `state` is the key of the text that names the verdict: "通过" (passed) or "违规" (against the rules). The callback
  // tells whether the window may close.
  void Init(const Text& fileName, const Text& state, Callback<bool()> callback) {
    myBG->color = state == "通过" ? kGood : kBad;
    nameLabel->text = fileName;
    stateLabel->text = LanguageManager::GetText(state);
    myCallback = std::move(callback);
    FillImage(fileName);
  }
  void Started() override {
    myConfirmBtn->OnClick.Add(this, [this] {
      if (!myCallback || myCallback()) Prompts::CloseWindowOf(*this);
    });
  }
  COMPONENT(ReviewConfirmPanel, ReviewedImage, nameLabel, stateLabel, myConfirmBtn)

 private:
  Weak<Label> nameLabel, stateLabel;
  Weak<Button> myConfirmBtn;
  Callback<bool()> myCallback;
};
REGISTER_COMPONENT(ReviewConfirmPanel)

class ImageItem : public CheckedImage {
 public:
  Weak<Toggle> myToggle, mySprayWallToggle;
  Weak<InputField> myScoreText;
  void Init(const Ref<ImageInfo>& data) {
    myToggle->SetOn(false);
    mySprayWallToggle->SetOn(false);
    myScoreText->SetText(Format("{0}", data->ScoreFactor));
    Show(data);
  }
  void Started() override {
    mySprayWallToggle->OnValueChanged.Add(this, [this](bool on) {
      myBG->color = Illegal ? kBad : kNeutral;
      if (on) myBG->color = kGood;  // Green: it comes to the wall of sprays.
    });
    myPassBtn->OnClick.Add(this, [this] { Ask(ImageState::Pass); });
    myBlockBtn->OnClick.Add(this, [this] { Ask(ImageState::Block); });
  }
  COMPONENT(ImageItem, CheckedImage, myToggle, mySprayWallToggle, myPassBtn, myBlockBtn, myScoreText)

 private:
  void Ask(ImageState state);
  Weak<Button> myPassBtn, myBlockBtn;
};
REGISTER_COMPONENT(ImageItem)

// Asks the staff member whether he is sure. By the time that he confirms, the item may show another image, so the
// question keeps what it is about.
void ImageItem::Ask(ImageState state) {
  // False keeps the window open: the score factor was no number, so nothing is sent. The staff member closes the window
  // himself, corrects the factor and asks again.
  auto review = [image = Data, state, factor = ReadFactor(*myScoreText), isForWall = mySprayWallToggle->IsOn()] {
    if (!factor) return false;
    if (image->FileName.empty()) return true;
    OperImageReview::DoOperation(image->FileName, state, image->PlayerId, *factor, kKeepItsTime, isForWall,
                                 [=](int32_t errCode) {
                                   if (IsReviewed(errCode)) return MyEventManager::OnImageReview(image->FileName);
                                   MessageDialog::Popup(Format("{0} Failed:{1}", NameOf(state), errCode));
                                 });
    return true;
  };
  WindowManager::Open<ReviewConfirmPanel>(WindowName::GM_REVIEW_CONFIRM_PANEL)
      ->Init(Data->FileName, state == ImageState::Pass ? "通过" : "违规", review);
}

class ImageReviewPanel : public Component {
 public:
  void Started() override;
  COMPONENT(ImageReviewPanel, Component, myItemPrefab, mySprayQueryBtn, myPhotoQueryBtn, myPrevPage, myNextPage,
            myPageLabel, myAllCheckToggle, myAllPassBtn, myPlayerIdText)

 private:
  std::vector<ImageItem*> ImageList() const { return myItemPrefab->node->Parent()->GetAll<ImageItem>(); }
  void Query(ImageType type);
  void ShowPage(int32_t page);
  void Drop(const Text& fileName);
  void PassAll();
  Weak<ImageItem> myItemPrefab;
  Weak<Button> mySprayQueryBtn, myPhotoQueryBtn, myPrevPage, myNextPage, myAllPassBtn;
  Weak<Label> myPageLabel;
  Weak<Toggle> myAllCheckToggle;
  Weak<InputField> myPlayerIdText;
  Images AllImages;
  int32_t CurrentPage = 0, myPassing = 0;  // the replies that PassAll still waits for
};
REGISTER_COMPONENT(ImageReviewPanel)

void ImageReviewPanel::Started() {
  mySprayQueryBtn->OnClick.Add(this, [this] { Query(ImageType::Spray); });
  myPhotoQueryBtn->OnClick.Add(this, [this] { Query(ImageType::Photo); });
  myPrevPage->OnClick.Add(this, [this] { ShowPage(CurrentPage - 1); });
  myNextPage->OnClick.Add(this, [this] { ShowPage(CurrentPage + 1); });
  myAllPassBtn->OnClick.Add(this, &ImageReviewPanel::PassAll);
  myAllCheckToggle->OnValueChanged.Add(this, [this](bool on) {
    for (auto* item : ImageList()) item->myToggle->SetOn(on);
  });
  MyEventManager::OnImageReview.Add(this, [this](const Text& fileName) {
    Drop(fileName);
    ShowPage(CurrentPage);
  });
}

void ImageReviewPanel::Query(ImageType type) {
  // Without an id, the staff member sees the images of all players that wait for a review. With one he sees those of
  // that player which have passed. Both lists go back seven days.
  int32_t playerId = InputToNumber<int32_t>(myPlayerIdText->GetText()).value_or(-1);
  auto now = DateTime::Now();
  OperQueryImages::DoOperation(
      playerId == -1 ? ImageState::Wait : ImageState::Pass, type, now.AddDays(-7).TotalMilliseconds(),
      now.TotalMilliseconds(), playerId,
      {this, [this](const Ref<GMImageGetResponse>& rep, int32_t errCode) {
         if (errCode != 0) return MessageDialog::Popup("GetImageFailed:" + LanguageManager::GetErrorCode(errCode));
         AllImages = rep->Images;
         ShowPage(0);
       }});
}

void ImageReviewPanel::ShowPage(int32_t page) {
  CurrentPage = std::max(0, std::min(page, PageCount(AllImages) - 1));
  myPageLabel->text = Format("{0}/{1}", CurrentPage + 1, PageCount(AllImages));
  FillPage(*myItemPrefab, AllImages, CurrentPage);
  myAllCheckToggle->SetOn(false);
}

// The image has been reviewed, so it leaves the list.
void ImageReviewPanel::Drop(const Text& fileName) {
  for (int32_t i = AllImages.Count(); i-- > 0;)
    if (AllImages[i]->FileName == fileName) return void(AllImages.erase(AllImages.begin() + i));
}

// Lets all ticked images of this page pass, but for those whose score factor is no number: they stay in the list. The
// page is drawn anew when the last reply has come.
void ImageReviewPanel::PassAll() {
  struct Verdict {
    Ref<ImageInfo> image;
    float factor;
    bool isForWall;
  };
  std::vector<Verdict> verdicts;
  for (auto* item : ImageList()) {
    if (item->myToggle->IsOn() && !item->Data->FileName.empty())
      if (auto factor = ReadFactor(*item->myScoreText))
        verdicts.push_back({item->Data, *factor, item->mySprayWallToggle->IsOn()});
  }
  myPassing += std::ssize(verdicts);
  for (auto& [image, factor, isForWall] : verdicts) {
    OperImageReview::DoOperation(image->FileName, ImageState::Pass, image->PlayerId, factor, kKeepItsTime, isForWall,
                                 {this, [this, name = image->FileName](int32_t errCode) {
                                    if (IsReviewed(errCode))
                                      Drop(name);
                                    else
                                      LogUtils::Info("Pass Failed:{}", LanguageManager::GetErrorCode(errCode));
                                    if (--myPassing == 0) ShowPage(CurrentPage);
                                  }});
  }
}

// ---- the top of the wall

class TopSprayConfirmPanel : public ReviewedImage {
 public:
  void Init(const ImageInfo& data, Callback<void(bool pushTop, float scoreFactor)> callback);
  void Started() override { myConfirmBtn->OnClick.Add(this, &TopSprayConfirmPanel::Confirm); }
  COMPONENT(TopSprayConfirmPanel, ReviewedImage, myFileNameLabel, myScoreFactorLabel, myUpToggle, myScoreLabel,
            myTimeLabel, myLikeLabel, myConfirmBtn)

 private:
  void Confirm();
  Weak<Label> myFileNameLabel, myScoreLabel, myTimeLabel, myLikeLabel;
  Weak<InputField> myScoreFactorLabel;
  Weak<Toggle> myUpToggle;
  Weak<Button> myConfirmBtn;
  Callback<void(bool, float)> myCallback;
};
REGISTER_COMPONENT(TopSprayConfirmPanel)

void TopSprayConfirmPanel::Init(const ImageInfo& data, Callback<void(bool, float)> callback) {
  SprayScore score(data);
  myCallback = std::move(callback);
  myFileNameLabel->text = data.FileName;
  myScoreFactorLabel->SetText(Format("{0}", data.ScoreFactor));
  myUpToggle->SetOn(false);
  myScoreLabel->text = LanguageManager::GetText("分数：{0}", fmt::format("{:.15g}", score.total));
  myTimeLabel->text = LanguageManager::GetText("霸榜时间：{0}", fmt::format("{:.15g}", score.HoursOnTop()));
  myLikeLabel->text = LanguageManager::GetText("赞：{0}", data.Like);
  FillImage(data.FileName);
}

void TopSprayConfirmPanel::Confirm() {
  auto factor = ReadFactor(*myScoreFactorLabel);
  if (!factor) return;  // The window stays open, so that the number can be corrected.
  myCallback(myUpToggle->IsOn(), *factor);
  Prompts::CloseWindowOf(*this);
}

class SprayWallItem : public CheckedImage {
 public:
  void Init(const Ref<ImageInfo>& data) {
    Show(data);
    myScoreFactorText->text = Format("{0}", data->ScoreFactor);
    myLikeCount->text = LanguageManager::GetText("赞:{0}", data->Like);
  }
  void Created() override;
  COMPONENT(SprayWallItem, CheckedImage, myScoreFactorText, myLikeCount, mySettingBtn, myDeleteBtn)

 private:
  Weak<Label> myScoreFactorText, myLikeCount;
  Weak<Button> mySettingBtn, myDeleteBtn;
};
REGISTER_COMPONENT(SprayWallItem)

void SprayWallItem::Created() {
  mySettingBtn->OnClick.Add(this, [this] {
    WindowManager::Open<TopSprayConfirmPanel>(WindowName::GM_SPRAY_WALL_CONFIRM_PANEL)
        ->Init(*Data, [image = Data](bool pushTop, float scoreFactor) {
          // A greater factor or a newer time puts the spray higher on the wall.
          OperImageReview::DoOperation(image->FileName, ImageState::Pass, image->PlayerId, scoreFactor,
                                       pushTop ? TimeManager::GetTime() : kKeepItsTime, /*isForWall=*/true);
        });
  });
  // The spray stays in this list until the next query.
  myDeleteBtn->OnClick.Add(this, [this] {
    auto remove = [name = Data->FileName] {
      OperSprayWallDelete::DoOperation(name, [] { Prompts::Tell("删除成功"); });
    };
    Prompts::Ask(remove, "确定要删除？");
  });
}

class TopSprayPanel : public Component {
 public:
  void OnOpen();
  MESSAGES(OnOpen)
  void Started() override;
  COMPONENT(TopSprayPanel, Component, myItemPrefab, myQueryBtn, myPrevBtn, myNextBtn, pageLabel)

 private:
  void ShowPage(int32_t page);
  Weak<SprayWallItem> myItemPrefab;
  Weak<Button> myQueryBtn, myPrevBtn, myNextBtn;
  Weak<Label> pageLabel;
  Images TopSpray;
  int32_t CurrentPage = 0;
};
REGISTER_COMPONENT(TopSprayPanel)

void TopSprayPanel::Started() {
  myQueryBtn->OnClick.Add(this, &TopSprayPanel::OnOpen);
  myPrevBtn->OnClick.Add(this, [this] { ShowPage(std::max(0, CurrentPage - 1)); });
  // One empty page follows the last. It shows where the list ends, as the label doesn't tell how many pages there are.
  myNextBtn->OnClick.Add(this, [this] { ShowPage(std::min(CurrentPage + 1, PageCount(TopSpray))); });
}

void TopSprayPanel::OnOpen() {
  OperQueryInTopSpray::DoOperation({this, [this](const Images& images) {
                                      TopSpray = images;
                                      ShowPage(0);
                                    }});
}

void TopSprayPanel::ShowPage(int32_t page) {
  CurrentPage = page;
  pageLabel->text = std::to_string(page);  // from 0, while the review counts its pages from 1
  FillPage(*myItemPrefab, TopSpray, page);
}
