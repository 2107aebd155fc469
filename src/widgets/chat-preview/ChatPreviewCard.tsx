/*
 * Draws a chat together with one button whose label and action follow from membership, a request
 * already sent and the chat's join policy. ChatPreviewCard works these out from the chats store,
 * its props and useHasAskedToJoin, and its three layouts share the button and the line of details.
 * The press goes to useJoining, which joins or opens the chat. The text for a request is state of
 * the card: MessageField edits it, and also hands it over to be set aside, so that it can return
 * when the card mounts again.
 */
import { type Chat, ChatKind, JoinPolicy } from "@proto/ulmera/v1/domain/chat_pb";
import { Link, Lock, Megaphone, MessagesSquare, Users } from "lucide-react";
import { useState } from "react";
import { ulmera } from "@/client/current-client";
import { useHasAskedToJoin } from "@/derived/chats/join-request";
import { useTranslate } from "@/i18n/i18n";
import { useRow } from "@/lib/store/hooks";
import { uuidToString } from "@/schema/ids";
import { copyHandleLink } from "@/shell/links/copy-link";
import { useSetAside, valuesSetAside } from "@/shell/set-aside";
import { cn } from "@/ui/cn";
import { Button, type ButtonProps } from "@/ui/controls/Button";
import { IconButton } from "@/ui/controls/IconButton";
import { Textarea } from "@/ui/controls/Textarea";
import { ChatPhotoAvatar } from "@/ui/peer/ChatAvatar";
import { VerifiedBadge } from "@/ui/peer/VerifiedBadge";
import { useJoining } from "./use-joining";

const longestMessage = 200;

type Props = {
  chat: Chat;
  participantsCount?: number;
  /** What a search said; the user may have got in since. */
  isMember?: boolean;
  /** Of the invitation link that led here. */
  secret?: string;
  onDone?: () => void;
  /** "arrival" welcomes alone in a dialog, "bubble" stands inside a message. */
  variant?: "row" | "arrival" | "bubble";
  /** Of a card that stands among other things. */
  className?: string;
};

/** A chat with the way into it. */
export function ChatPreviewCard({ variant = "row", onDone, className, ...props }: Props) {
  const { chat, secret, participantsCount } = props;
  // A row in the store is enough to count as a member, even where the prop says false. With
  // neither, the user is an outsider.
  const isKnown = useRow(ulmera().stores.chats, uuidToString(chat.id)) !== undefined;
  const isMember = isKnown || (props.isMember ?? false);
  // Membership wins over a request, so a granted one doesn't leave the button disabled.
  const hasAsked = useHasAskedToJoin(chat) && !isMember;
  const joining = useJoining(chat, secret, onDone);
  // Holds the chat's id, so that a text written for one chat doesn't turn up in the card of
  // another.
  const place = `join:${uuidToString(chat.id)}`;
  // Read only on mount. Null means that the field was never opened; a string, even one the user
  // has emptied, means that it is open.
  const [message, setMessage] = useState(
    () => valuesSetAside<{ message: string }>(place).message ?? null,
  );
  const isInMessage = variant === "bubble";
  const meta = <Meta chat={chat} participantsCount={participantsCount} isInMessage={isInMessage} />;
  // The look is spread last, so it would also win over loading or onClick; the layouts below pass
  // only size, variant and className. A message of null goes to join as undefined.
  const action = (look: Partial<ButtonProps>) => (
    <JoinButton
      policy={chat.joinPolicy}
      isMember={isMember}
      hasAsked={hasAsked}
      loading={joining.isBusy}
      onClick={isMember ? joining.open : () => void joining.join(message ?? undefined)}
      {...look}
    />
  );

  // Leaves before the message field is made: from a bubble, a request carries a text only if one
  // had been set aside for this chat.
  if (isInMessage) {
    return (
      <div className="flex min-w-56 flex-col gap-2">
        <Top chat={chat} size="md" meta={meta} />
        {action({ size: "sm", variant: "ghost", className: "bg-tint-pressed" })}
      </div>
    );
  }
  const about = chat.about && <p className="line-clamp-3 text-pretty break-words">{chat.about}</p>;
  // With a secret there is no field, because the invitation is used by its secret alone and a text
  // would go nowhere.
  const asksForMessage =
    !isMember && !hasAsked && !secret && chat.joinPolicy === JoinPolicy.REQUEST;
  const field = asksForMessage && (
    <MessageField place={place} message={message} onChange={setMessage} />
  );
  if (variant === "arrival") {
    return (
      <div className="flex flex-col items-center gap-4 text-center">
        <ChatPhotoAvatar chat={chat} title={chat.title} size="2xl" className="rounded-[32%]" />
        <div className="flex min-w-0 max-w-full flex-col items-center gap-1">
          <Title chat={chat} className="font-bold font-title text-xl" />
          {meta}
        </div>
        {about}
        {field}
        {action({ size: "lg", className: "mt-1" })}
      </div>
    );
  }
  return (
    <div
      className={cn(
        "flex flex-col gap-3 rounded-2xl p-3.5 inset-ring-1 inset-ring-border-strong",
        className,
      )}
    >
      <div className="flex items-center gap-3">
        <Top chat={chat} size="lg" meta={meta} />
        {chat.handle && <CopyLink handle={chat.handle} />}
      </div>
      {about}
      {field}
      {action(isMember ? { variant: "secondary" } : {})}
    </div>
  );
}

function Title({ chat, className }: { chat: Chat; className?: string }) {
  const translate = useTranslate();
  // The badge stands outside the truncated span, so a long title is cut without taking the badge
  // with it.
  return (
    <span className={cn("flex min-w-0 max-w-full items-center gap-1", className)}>
      <span className="truncate">{chat.title}</span>
      {chat.verified && <VerifiedBadge title={translate("ulmera.common.verifiedChat")} />}
    </span>
  );
}

type TopProps = { chat: Chat; size: "md" | "lg"; meta: React.ReactNode };

const Top = ({ chat, size, meta }: TopProps) => (
  <div className="flex min-w-0 flex-1 items-center gap-3">
    <ChatPhotoAvatar chat={chat} title={chat.title} size={size} />
    <div className="flex min-w-0 flex-1 flex-col">
      <Title chat={chat} className={cn("font-semibold", size === "lg" && "text-base")} />
      {meta}
    </div>
  </div>
);

/**
 * Partial on purpose of its type: a kind that isn't listed gets the Users icon in Meta.
 */
const kindIcons: { [Kind in ChatKind]?: typeof Users } = {
  [ChatKind.CHANNEL]: Megaphone,
  [ChatKind.FORUM]: MessagesSquare,
};

type MetaProps = Pick<Props, "chat" | "participantsCount"> & { isInMessage: boolean };

/** What kind of chat it is, where to find it, and how many are there. */
function Meta({ chat, participantsCount, isInMessage }: MetaProps) {
  const translate = useTranslate();
  const Icon = kindIcons[chat.kind] ?? Users;
  const parts = [
    chat.handle && `@${chat.handle}`,
    participantsCount !== undefined &&
      translate("ulmera.left.joinLink.members", { count: participantsCount }),
  ];
  return (
    <span
      className={cn(
        "flex min-w-0 max-w-full items-center gap-1.5 text-xs",
        isInMessage ? "opacity-(--meta-opacity)" : "text-muted-foreground",
      )}
    >
      <Icon aria-hidden="true" className="size-3.5 shrink-0 stroke-2" />
      <span className="truncate">{parts.filter(Boolean).join(" · ")}</span>
    </span>
  );
}

function CopyLink({ handle }: { handle: string }) {
  const translate = useTranslate();
  return (
    <IconButton
      icon={<Link />}
      size="sm"
      title={translate("ulmera.settings.peer.publicLink.copy")}
      onClick={() => void copyHandleLink(handle)}
    />
  );
}

type FieldProps = { place: string; message: string | null; onChange: (message: string) => void };

/** Comes up when the user wants to say something with the request. */
function MessageField({ place, message, onChange }: FieldProps) {
  const translate = useTranslate();
  // Stands above the early return because hooks must run in each render. An unopened field and an
  // emptied one both give null here, so only real text is handed over.
  useSetAside(place, () => (message ? { message } : null));
  // Compared with null and not tested for being empty: otherwise the field would turn back into
  // the button as soon as the user deleted the last character.
  if (message === null) {
    return (
      <Button variant="ghost" onClick={() => onChange("")}>
        {translate("ulmera.peerPreview.addMessage")}
      </Button>
    );
  }
  const placeholder = translate("ulmera.peerPreview.messagePlaceholder");
  return (
    <Textarea
      autoFocus
      maxLength={longestMessage}
      aria-label={placeholder}
      placeholder={placeholder}
      value={message}
      onChange={({ target }) => onChange(target.value)}
    />
  );
}

/**
 * A sent request decides the label first, then membership, then the policy. A policy left
 * undefined counts as OPEN.
 */
function JoinButton({
  policy = JoinPolicy.OPEN,
  isMember,
  hasAsked,
  className,
  ...props
}: ButtonProps & { policy?: JoinPolicy; isMember: boolean; hasAsked: boolean }) {
  const translate = useTranslate();
  // Members pass, since their button only opens the chat. A secret plays no part here, so an
  // outsider who has one still finds an invite-only chat closed.
  const isClosed = !isMember && policy === JoinPolicy.INVITE_ONLY;
  const way = policy === JoinPolicy.REQUEST ? "request" : "join";
  const label = isMember ? "open" : isClosed ? "inviteOnly" : way;
  // An outsider at a REQUEST chat gets "ulmera.peerPreview.request", a member of the same chat
  // "ulmera.peerPreview.open". The const assertion keeps the type a union of the possible keys; as
  // a plain string it would no longer be checked against the known ones.
  const text = hasAsked
    ? "ulmera.left.joinLink.requestSent"
    : (`ulmera.peerPreview.${label}` as const);
  // These overrides come after the props, so a layout's own variant gives way and the button stays
  // disabled whatever the caller passed.
  return (
    <Button
      {...props}
      {...((isClosed || hasAsked) && { disabled: true, variant: "secondary" })}
      className={cn("w-full", className)}
    >
      {isClosed && <Lock />}
      {translate(text)}
    </Button>
  );
}
