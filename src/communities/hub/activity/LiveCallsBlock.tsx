/*
 * Draws the calls from useLiveCalls as square tiles in an urgent card, or nothing when there are
 * none. A tile shows a few people of the roster, the title, a line for somebody who shares their
 * screen, and the CallButton. The pictures are sized to the room that is left in the tile:
 * CallPeople measures its box and pictureSizeFor picks from the list of sizes.
 */
import { MonitorUp, PhoneCall } from "lucide-react";
import { useRef } from "react";
import { ulmera } from "@/client/current-client";
import { useTranslate } from "@/i18n/i18n";
import { useRow } from "@/lib/store/hooks";
import { uuidToString } from "@/schema/ids";
import { showChatList } from "@/shell/navigation/navigation-state";
import { selectChat } from "@/shell/navigation/select-chat";
import { displayName } from "@/text/names";
import { cn } from "@/ui/cn";
import { AVATAR_SIZE_CLASSES } from "@/ui/controls/size-scale";
import { focusRing } from "@/ui/controls/styles";
import { avatarSizes } from "@/ui/peer/avatar-sizes";
import { UserAvatar } from "@/ui/peer/UserAvatar";
import { type Size, useSize } from "@/ui/use-size";
import { CallButton } from "@/widgets/calls/CallButton";
import { type LiveCall, useLiveCalls } from "../live-calls";
import { HubBlockCard } from "./HubBlockCard";

/** The calls that people of the user's chats are in. */
export function LiveCallsBlock() {
  const translate = useTranslate();
  const calls = useLiveCalls();
  if (calls.length === 0) return null;
  return (
    <HubBlockCard
      title={translate("ulmera.hub.activity.live")}
      icon={<PhoneCall />}
      count={calls.length}
      isUrgent
    >
      <div className="grid grid-cols-2 gap-2 @md:grid-cols-3 @3xl:grid-cols-4">
        {calls.map((call) => (
          <CallTile key={call.callId} call={call} />
        ))}
      </div>
    </HubBlockCard>
  );
}

/**
 * With five people in the call, three are pictured and a disc says +2.
 */
const shownPeople = 3;

function CallTile({ call: { chatId, title, roster, isJoined } }: { call: LiveCall }) {
  const translate = useTranslate();
  // Somebody whose userId doesn't convert is dropped here and so appears neither in the pictures
  // nor in the number of the rest.
  const people = roster.flatMap(({ userId }) => uuidToString(userId) ?? []);
  // The first in roster order; if two share their screens, only this one is named.
  const streamer = roster.find(({ isScreenSharing }) => isScreenSharing);
  // Called with an undefined id when nobody shares, because a hook can't be skipped.
  const streamingUser = useRow(ulmera().stores.users, uuidToString(streamer?.userId));
  const open = () => {
    selectChat(chatId);
    showChatList();
  };
  // The tile holds buttons of its own, and buttons can't be nested, so opening the chat is left to
  // an empty button stretched behind the content. Title and streaming line let clicks through to
  // it, while the pictures and the CallButton lie above it and take their own.
  return (
    <div className="relative flex aspect-square min-h-0 min-w-0 flex-col items-center rounded-xl bg-tint-hover p-2.5 pt-3 text-center text-sm [--on:hsl(var(--muted))]">
      <button
        type="button"
        aria-label={title}
        onClick={open}
        className={cn("absolute inset-0 cursor-pointer rounded-xl hover:bg-tint-hover", focusRing)}
      />
      <CallPeople
        ids={people.slice(0, shownPeople)}
        extra={Math.max(0, people.length - shownPeople)}
      />
      {/* The button behind says it. */}
      <span
        aria-hidden="true"
        className="pointer-events-none relative mt-2 w-full truncate font-semibold"
      >
        {title}
      </span>
      {streamer && (
        <span className="pointer-events-none relative w-full truncate text-muted-foreground text-xs">
          <MonitorUp aria-hidden="true" className="mr-1 inline size-3.5 stroke-2" />
          {translate("ulmera.hub.activity.streaming", { name: displayName(streamingUser) })}
        </span>
      )}
      <CallButton chatId={chatId} isJoined={isJoined} className="relative mt-2 w-full" />
    </div>
  );
}

/** The largest that fit are taken. */
const pictureSizes = [
  { size: "xl", px: 80 },
  { size: "lg", px: 56 },
  { size: "md", px: 40 },
  { size: "sm", px: 32 },
] as const;
/**
 * Has to agree with the -ml-3 in CallPeople, which is 12 px at the usual root font size; otherwise
 * the widths worked out below are off.
 */
const overlapPx = 12;

/**
 * Relies on the sizes being listed from large to small, as the first that fits wins. For three
 * pictures in a box 150 wide and 60 high, 80 is too tall, while 56 needs 3 × 56 − 2 × 12 = 144 and
 * fits, so the result is "lg".
 */
function pictureSizeFor({ width, height }: Size, count: number): "xl" | "lg" | "md" | "sm" {
  const fits = pictureSizes.find(
    ({ px }) => px <= height && count * px - (count - 1) * overlapPx <= width,
  );
  return fits?.size ?? "md";
}

function CallPeople({ ids, extra }: { ids: readonly string[]; extra: number }) {
  const box = useRef<HTMLDivElement>(null);
  // The box takes its size from the tile and not from the pictures, so a larger picture doesn't
  // change the measurement that chose it.
  const room = useSize(box);
  // The disc with the rest takes as much room as a picture, so it counts as one more. Before the
  // first measurement "md" is drawn.
  const size = room ? pictureSizeFor(room, ids.length + (extra > 0 ? 1 : 0)) : "md";
  return (
    <div
      ref={box}
      className="pointer-events-none relative flex min-h-0 w-full flex-1 items-center justify-center *:pointer-events-auto *:rounded-full *:shadow-[0_0_0_2px_var(--on)] [&>*+*]:-ml-3"
    >
      {ids.map((id) => (
        <Person key={id} id={id} size={size} />
      ))}
      {extra > 0 && (
        <span
          className={cn(
            "grid shrink-0 place-items-center bg-muted font-semibold",
            AVATAR_SIZE_CLASSES[size].box,
            avatarSizes[size].text,
          )}
        >
          +{extra}
        </span>
      )}
    </div>
  );
}

/**
 * A component of its own because it calls a hook: called inside the map of CallPeople, the number
 * of hooks would change with the number of people.
 */
const Person = ({ id, size }: { id: string; size: "xl" | "lg" | "md" | "sm" }) => (
  <UserAvatar user={useRow(ulmera().stores.users, id)} size={size} openProfile />
);
