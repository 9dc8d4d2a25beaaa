/*
 * Keeps the address as a field named url and opens it in the browser unless it is blank.
 */
#include "client/shell/login_social_link_button.h"

#include "engine/fields.h"
#include "engine/text.h"
#include "engine/web_request.h"

static const Registered<LoginSocialLinkButton> registered;

void LoginSocialLinkButton::Fields(FieldVisitor& field) { field("url", url); }

void LoginSocialLinkButton::Open() {
  if (!IsBlank(url)) OpenInBrowser(url);
}
