/*
 * Gives the create panel its first screen and its step for joining by link, along with the small
 * functions that move between them. Each choice is a call to setCreatePeerOpen with another kind,
 * so the navigation state decides which screen is shown and nothing here holds a step of its own.
 * Picking a person leaves the panel at once for a direct chat.
 */
import type { User } from "@proto/ulmera/v1/domain/user_pb";
import { Link, Megaphone, MessagesSquare, Users } from "lucide-react";
import { ulmera } from "@/client/current-client";
import { useTranslate } from "@/i18n/i18n";
import { uuidToString } from "@/schema/ids";
import { PartPlace } from "@/shell/lazy-part";
import { requestDirectChat } from "@/shell/links/open-user";
import { setCreatePeerOpen } from "@/shell/navigation/navigation-state";
import { displayName } from "@/text/names";
import { PeoplePicker } from "@/widgets/people-picker/PeoplePicker";
import { JoinByLinkScreen } from "../join/entry";
import { CreatePeerStep } from "./CreatePeerStep";
import { createKindTitle } from "./kinds";
import { endPlan } from "./plan";

/**
 * Leaves the kept plan alone, so planFor can hand it back when the same kind is opened again.
 */
export const closeCreatePeer = (): void => setCreatePeerOpen(false);
export const showCreateStart = (): void => setCreatePeerOpen(true, "private");

/**
 * Unlike a plain close, this drops the plan first: without that, choosing the same kind again
 * would resume the old people and details instead of an empty plan.
 */
export function backToCreateStart(): void {
  endPlan();
  showCreateStart();
}

const madeHere = [
  ["group", Users],
  ["channel", Megaphone],
  ["forum", MessagesSquare],
] as const;

/** Writes to a person, or chooses what is to be made. */
export function NewChatStartScreen() {
  const translate = useTranslate();
  const actions = madeHere.map(([kind, icon]) => ({
    label: createKindTitle(kind),
    icon,
    onSelect: () => setCreatePeerOpen(true, kind),
  }));
  actions.push({
    label: translate("ulmera.left.createPeer.joinByLink"),
    icon: Link,
    onSelect: () => setCreatePeerOpen(true, "join"),
  });
  // The request is not awaited, so the panel closes while the chat is still being opened.
  const write = (user: User) => {
    void requestDirectChat(uuidToString(user.id) ?? "", displayName(user));
    closeCreatePeer();
  };
  return (
    <CreatePeerStep title={translate("ulmera.left.newChat.newChat")} onBack={closeCreatePeer}>
      <div className="flex min-h-0 flex-1 flex-col px-3">
        <PeoplePicker client={ulmera()} gate="dm" onSelect={write} actions={actions} fill />
      </div>
    </CreatePeerStep>
  );
}

export function JoinByLinkStep() {
  const translate = useTranslate();
  return (
    <CreatePeerStep
      title={translate("ulmera.left.createPeer.joinByLink")}
      onBack={backToCreateStart}
    >
      <div className="flex min-h-0 flex-1 flex-col gap-4 overflow-y-auto px-4 pt-2 pb-4">
        <p className="text-muted-foreground">{translate("ulmera.left.createPeer.joinHint")}</p>
        <PartPlace>
          <JoinByLinkScreen onDone={closeCreatePeer} />
        </PartPlace>
      </div>
    </CreatePeerStep>
  );
}
