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

/** Every text of the interface in Russian: full key → text, flat. */
export default {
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
