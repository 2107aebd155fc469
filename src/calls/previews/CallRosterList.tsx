/*
 * Draws the people of a call as a list of rows, cut short until the user asks for the rest. The
 * list takes the roster from its caller, while each row looks up its own user, talking state and
 * activity by id, so a change to one person needs no new roster.
 */
import type { CallParticipant } from "@proto/ulmera/v1/domain/call_pb";
import { MonitorUp } from "lucide-react";
import { type MouseEvent, useState } from "react";
import { ulmera } from "@/client/current-client";
import type { ChatCall } from "@/derived/calls/chat-call";
import { callTalkers } from "@/derived/calls/talkers";
import { useTranslate } from "@/i18n/i18n";
import { useDerived, useRow } from "@/lib/store/hooks";
import { uuidToString } from "@/schema/ids";
import { cn } from "@/ui/cn";
import { focusRing } from "@/ui/controls/styles";
import { DisplayName } from "@/ui/peer/DisplayName";
import { UserAvatar } from "@/ui/peer/UserAvatar";
import { PlayingActivityLine } from "./PlayingActivityLine";

/** So many stand there before somebody asks for the others. */
export const CALL_PREVIEW_LIMITS = 5;

type Props = { call: ChatCall; isSelected: boolean };

/** Who is in a call, by name. */
export function CallRosterList({ call: { callId, roster }, isSelected }: Props) {
  const translate = useTranslate();
  // Nothing sets this back to false: once expanded, the list stays so until it is unmounted.
  const [isExpanded, setExpanded] = useState(false);
  const people = isExpanded ? roster : roster.slice(0, CALL_PREVIEW_LIMITS);
  // Zero when everybody is shown, which also hides the button. With 7 people, 5 are drawn and 2
  // are counted; after the click all 7 are drawn and the count is 0.
  const count = roster.length - people.length;
  const expand = (event: MouseEvent) => {
    // The list stands inside a chat row. Without this the click would bubble on and count as a
    // click on the row too.
    event.stopPropagation();
    setExpanded(true);
  };
  return (
    <div className={cn("pr-3 pb-2 pl-16.5 text-[0.8125rem]", isSelected && "pt-1.5")}>
      <ul>
        {people.map((participant) => {
          const userId = uuidToString(participant.userId) ?? "";
          return <Person key={userId} {...{ callId, userId, participant }} />;
        })}
      </ul>
      {count > 0 && (
        <button
          type="button"
          onClick={expand}
          className={cn(
            "h-7.5 rounded-sm font-semibold text-xs",
            focusRing,
            isSelected ? "text-foreground" : "text-success-text",
          )}
        >
          {translate("ulmera.left.call.moreParticipants", { count })}
        </button>
      )}
    </div>
  );
}

type PersonProps = { callId: string; userId: string; participant: CallParticipant };

function Person({ callId, userId, participant }: PersonProps) {
  const translate = useTranslate();
  const user = useRow(ulmera().stores.users, userId);
  return (
    <li className="flex h-7.5 items-center gap-2">
      <CallRosterAvatar callId={callId} userId={userId} />
      <DisplayName user={user} className="shrink" />
      {participant.isScreenSharing && (
        <MonitorUp
          role="img"
          aria-label={translate("ulmera.calls.participant.stats.sources.screenShare")}
          className="size-3.5 shrink-0 text-success-text"
        />
      )}
      <PlayingActivityLine userId={userId} />
    </li>
  );
}

/** Of a call that this page takes part in it shows who speaks. */
function CallRosterAvatar({ callId, userId }: { callId: string; userId: string }) {
  const user = useRow(ulmera().stores.users, userId);
  // A call without an entry in `callTalkers` counts as silent, so nobody in it gets a ring.
  const isTalking = useDerived(
    () => callTalkers.get(callId)?.includes(userId) ?? false,
    [callId, userId],
  );
  // The style asks only whether `data-talking` is there. React would write a false value out as
  // "false" and the ring would stay on, so silence has to be undefined, which leaves the attribute
  // out.
  return (
    <span
      data-talking={isTalking || undefined}
      className="flex rounded-full data-talking:shadow-[0_0_0_2px_hsl(var(--success))]"
    >
      <UserAvatar user={user} size="xs" showPresence="inList" />
    </span>
  );
}
