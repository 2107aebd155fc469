/*
 * Shows a running call and lets the user enter it in several ways. One request, to join or to show
 * the call depending on `isJoined`, serves the title, a double click and a double tap on the
 * strip. `CallButton` joins or leaves, and the microphone button appears only for those who take
 * part. The time of the last tap is kept in a ref, since nothing drawn depends on it.
 */
import type { CallParticipant } from "@proto/ulmera/v1/domain/call_pb";
import { Mic, MicOff } from "lucide-react";
import { type MouseEvent, type PointerEvent, useRef } from "react";
import { ulmera } from "@/client/current-client";
import { useTranslate } from "@/i18n/i18n";
import { isSameList } from "@/lib/same";
import { useDerived, useValue } from "@/lib/store/hooks";
import { uuidToString } from "@/schema/ids";
import { joinCall, showCall } from "@/shell/requests/calls";
import { useTaken } from "@/shell/requests/request";
import { cn } from "@/ui/cn";
import { IconButton } from "@/ui/controls/IconButton";
import { focusRing } from "@/ui/controls/styles";
import { AvatarStack } from "@/ui/peer/AvatarStack";
import { UserAvatar } from "@/ui/peer/UserAvatar";
import { VerifiedBadge } from "@/ui/peer/VerifiedBadge";
import { HeaderStripRow } from "../header-strip/HeaderStripRow";
import { CallButton } from "./CallButton";
import { micMutedStore, toggleMic } from "./call-mic";

const shownPeople = 4;
/**
 * Compared with event timestamps, which are in milliseconds too: taps 299 ms apart are a pair, 300
 * ms apart are not.
 */
const doubleTapMs = 300;

type Props = {
  chatId: string;
  roster: readonly CallParticipant[];
  /** This page takes part. */
  isJoined: boolean;
  /** Instead of "Active call". */
  title?: string | null;
  isVerifiedChat?: boolean;
};

/** The call that runs in a chat, as a strip under a header: who is in it, and the way in and out. */
export function ChatCallStrip({ chatId, roster, isJoined, title, isVerifiedChat }: Props) {
  const translate = useTranslate();
  // Nothing to press while there are no calls to enter.
  const press = useTaken(isJoined ? showCall : joinCall);
  const lastTapAt = useRef(0);
  const enter = () => press?.({ chatId });

  // Controls act on their own press, so without this check a double click on the title would enter
  // once more. `closest` also finds the button when its icon was hit; `data-call-ctl` marks the
  // faces.
  const isOnControl = ({ target }: MouseEvent) =>
    target instanceof Element && target.closest("button, [data-call-ctl]") !== null;
  // Touch only, as a mouse has `onDoubleClick`. A pair sets the time back to 0, so a third quick
  // tap starts a new pair: taps at 5000 and 5200 enter, and one at 5300 counts as a first.
  const noticeTap = (event: PointerEvent) => {
    if (event.pointerType !== "touch" || isOnControl(event)) return;
    const isSecond = event.timeStamp - lastTapAt.current < doubleTapMs;
    lastTapAt.current = isSecond ? 0 : event.timeStamp;
    if (isSecond) enter();
  };
  // The same condition decides the tag, its `onClick` and its focus ring, so a title that does
  // nothing can't be focused as a button.
  const Text = press ? "button" : "span";
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: its buttons do the same
    <div onDoubleClick={(event) => isOnControl(event) || enter()} onPointerUp={noticeTap}>
      <HeaderStripRow
        className="h-12 pl-4"
        icon={
          <>
            {isJoined && <MuteButton />}
            <CallPeople roster={roster} />
          </>
        }
        content={
          <Text
            {...(press && { type: "button", onClick: enter })}
            className={cn("min-w-0 flex-1 rounded-sm text-left", press && focusRing)}
          >
            <span className="block truncate font-semibold text-sm leading-4.5">
              {title ?? translate("ulmera.middle.header.activeCall")}
              {isVerifiedChat && (
                <VerifiedBadge
                  title={translate("ulmera.common.verifiedChat")}
                  className="ml-1 inline align-[-2px]"
                />
              )}
            </span>
            <span className="block truncate text-muted-foreground text-xs">
              {translate("ulmera.middle.header.inCall", { count: roster.length })}
            </span>
          </Text>
        }
        controls={<CallButton chatId={chatId} isJoined={isJoined} isMain />}
      />
    </div>
  );
}

/**
 * Reads the microphone's store here, so that the strip around it needn't be drawn anew for it.
 */
function MuteButton() {
  const translate = useTranslate();
  const isMuted = useValue(micMutedStore);
  return (
    <IconButton
      size="sm"
      icon={isMuted ? <MicOff /> : <Mic />}
      title={translate(isMuted ? "ulmera.middle.header.unmute" : "ulmera.middle.header.mute")}
      onClick={toggleMic}
      className={cn("-ml-1", isMuted && "bg-destructive text-destructive-foreground")}
    />
  );
}

/** Each covers a part of the one before, and letters would suffer more from that than pictures. */
function CallPeople({ roster }: { roster: readonly CallParticipant[] }) {
  const { users } = ulmera().stores;
  // Participants without a readable id drop out here, though the "in call" count still includes
  // them. The array is new on each draw, which is why the derived list below depends on its joined
  // text.
  const ids = roster.flatMap(({ userId }) => uuidToString(userId) ?? []);
  const people = useDerived(
    () => {
      // People whose row isn't in the store are skipped and count among `more`: of six ids with
      // one of the first four unknown, three faces are drawn and `more` is 3.
      const first = ids.slice(0, shownPeople).flatMap((id) => users.get(id) ?? []);
      // Those with a picture come first, otherwise in roster order, as the sort is stable. It runs
      // after the cut, so it changes the order but not who is shown. Sorting in place is fine:
      // `flatMap` made a new array.
      return first.sort((a, b) => Number(!a.avatarFileId) - Number(!b.avatarFileId));
    },
    [ids.join(), users],
    isSameList,
  );
  // Must stay below the hook, which has to run on every draw.
  if (ids.length === 0) return null;
  return (
    <span data-call-ctl className="flex">
      <AvatarStack more={ids.length - people.length}>
        {people.map((user) => (
          <UserAvatar key={uuidToString(user.id)} user={user} size="xs" openProfile />
        ))}
      </AvatarStack>
    </span>
  );
}
