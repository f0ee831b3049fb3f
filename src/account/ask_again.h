#pragma once
// A page asks the server for what it shows when it opens. If the link is lost by then, the answer never comes:
//
//   void Page::Enabled() {
//     AskAgainWhenBack(*this, &Page::Enabled);
//     OperFoo::DoOperation({this, &Page::Show});
//   }

#include "net/me_session.h"

// Calls `ask` each time that the link comes back while the page is shown. The player gets a new record then. `ask` may
// itself call this, as above: the page's new listener takes the place of its last one.
template <class Page>
void AskAgainWhenBack(Page& page, void (Page::*ask)()) {
  MeSession::Instance()->OnPlayerUpdate.Add(&page, [&page, ask] {
    if (page.IsActive()) (page.*ask)();
  });
}
