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

/** Every text of the interface in English: full key → text, flat. */
export default {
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
