/*
 * Merges the texts of the interface's parts into one flat dictionary per language. The parts' keys
 * end up side by side under no prefix of their file, so a key has to be unique across all parts:
 * where two files hold the same one, the later spread wins and nothing reports it. A new part
 * needs an import and a spread for both languages.
 */
import enAccountDeletion from "./en/accountDeletion.json";
import enApp from "./en/app.json";
import enAuth from "./en/auth.json";
import enBots from "./en/bots.json";
import enCalls from "./en/calls.json";
import enCommon from "./en/common.json";
import enConfirm from "./en/confirm.json";
import enConnection from "./en/connection.json";
import enErrors from "./en/errors.json";
import enEvents from "./en/events.json";
import enFlow from "./en/flow.json";
import enHub from "./en/hub.json";
import enInvite from "./en/invite.json";
import enLeft from "./en/left.json";
import enMiddle from "./en/middle.json";
import enPeerPreview from "./en/peerPreview.json";
import enPeople from "./en/people.json";
import enProfile from "./en/profile.json";
import enRight from "./en/right.json";
import enSecurity from "./en/security.json";
import enSettings from "./en/settings.json";
import enShared from "./en/shared.json";
import enSoundboard from "./en/soundboard.json";
import ruAccountDeletion from "./ru/accountDeletion.json";
import ruApp from "./ru/app.json";
import ruAuth from "./ru/auth.json";
import ruBots from "./ru/bots.json";
import ruCalls from "./ru/calls.json";
import ruCommon from "./ru/common.json";
import ruConfirm from "./ru/confirm.json";
import ruConnection from "./ru/connection.json";
import ruErrors from "./ru/errors.json";
import ruEvents from "./ru/events.json";
import ruFlow from "./ru/flow.json";
import ruHub from "./ru/hub.json";
import ruInvite from "./ru/invite.json";
import ruLeft from "./ru/left.json";
import ruMiddle from "./ru/middle.json";
import ruPeerPreview from "./ru/peerPreview.json";
import ruPeople from "./ru/people.json";
import ruProfile from "./ru/profile.json";
import ruRight from "./ru/right.json";
import ruSecurity from "./ru/security.json";
import ruSettings from "./ru/settings.json";
import ruShared from "./ru/shared.json";
import ruSoundboard from "./ru/soundboard.json";

/** Every text of the interface: full key → text, flat. */
export const en = {
  ...enAccountDeletion,
  ...enApp,
  ...enAuth,
  ...enBots,
  ...enCalls,
  ...enCommon,
  ...enConfirm,
  ...enConnection,
  ...enErrors,
  ...enEvents,
  ...enFlow,
  ...enHub,
  ...enInvite,
  ...enLeft,
  ...enMiddle,
  ...enPeerPreview,
  ...enPeople,
  ...enProfile,
  ...enRight,
  ...enSecurity,
  ...enSettings,
  ...enShared,
  ...enSoundboard,
};

/**
 * Spreads the same parts in the same order as `en`; a part that stands in one of them alone leaves
 * its keys without a counterpart in the other. `TextKey` and the loader read `texts-en` and
 * `texts-ru`, which list these parts as well, so a part added only here is neither a valid key nor
 * a text on the page.
 */
export const ru = {
  ...ruAccountDeletion,
  ...ruApp,
  ...ruAuth,
  ...ruBots,
  ...ruCalls,
  ...ruCommon,
  ...ruConfirm,
  ...ruConnection,
  ...ruErrors,
  ...ruEvents,
  ...ruFlow,
  ...ruHub,
  ...ruInvite,
  ...ruLeft,
  ...ruMiddle,
  ...ruPeerPreview,
  ...ruPeople,
  ...ruProfile,
  ...ruRight,
  ...ruSecurity,
  ...ruSettings,
  ...ruShared,
  ...ruSoundboard,
};
