/*
 * Shows in a dialog who is behind each option of a poll. It only reads: `loadPollVoters` has to be
 * called elsewhere to fill the store, and this finds the entry under the same `pollKey`. Until the
 * answer is there a spinner stands in; then the voters of an option are listed in a section, and
 * each of their rows follows its own user in the client's store.
 */
import { ulmera } from "@/client/current-client";
import { useTranslate } from "@/i18n/i18n";
import { useRow } from "@/lib/store/hooks";
import { Spinner } from "@/ui/controls/Spinner";
import { DialogBody, DialogHeader, DialogTitle } from "@/ui/overlays/DialogParts";
import { ResponsiveDialog, ResponsiveDialogContent } from "@/ui/overlays/ResponsiveDialog";
import { DisplayName } from "@/ui/peer/DisplayName";
import { UserAvatar } from "@/ui/peer/UserAvatar";
import type { OptionFigures } from "./poll-figures";
import { pollKey, pollVotersStore } from "./poll-voters";

type Props = {
  timelineId: string;
  msgId: bigint;
  /**
   * Gives the order of the sections and their headings; who voted is looked up by `optionId`, and
   * an id without an entry counts as having no voters.
   */
  options: readonly OptionFigures[];
  open: boolean;
  onOpenChange: (open: boolean) => void;
};

/** Who chose what in a poll. */
export function PollVotersDialog({ timelineId, msgId, options, ...dialog }: Props) {
  const translate = useTranslate();
  // A missing entry shows the spinner just as a loading one does, so a request has to be made for
  // the dialog to get past it.
  const entry = useRow(pollVotersStore(ulmera()), pollKey(timelineId, msgId));
  return (
    <ResponsiveDialog {...dialog}>
      <ResponsiveDialogContent aria-describedby={undefined}>
        <DialogHeader>
          <DialogTitle>{translate("ulmera.middle.poll.voters.title")}</DialogTitle>
        </DialogHeader>
        <DialogBody className="min-h-32">
          {!entry || entry.loading ? (
            <p className="flex items-center gap-2 text-muted-foreground text-sm">
              <Spinner />
              {translate("ulmera.middle.poll.voters.loading")}
            </p>
          ) : (
            options.map(({ optionId, text }) => (
              <Voters key={optionId} text={text} userIds={entry.byOption.get(optionId) ?? []} />
            ))
          )}
        </DialogBody>
      </ResponsiveDialogContent>
    </ResponsiveDialog>
  );
}

function Voters({ text, userIds }: { text: string; userIds: readonly string[] }) {
  // An option without voters gets no heading either. One whose request failed looks the same,
  // since its list is stored as empty.
  if (userIds.length === 0) return null;
  return (
    <section className="not-first:mt-4">
      <h3 className="flex items-baseline gap-3 pb-1 font-semibold text-sm">
        <span className="wrap-anywhere min-w-0 flex-1">{text}</span>
        <span className="text-muted-foreground text-xs tabular-nums">{userIds.length}</span>
      </h3>
      <ul>
        {userIds.map((userId) => (
          <PollVoterRow key={userId} userId={userId} />
        ))}
      </ul>
    </section>
  );
}

/**
 * A component of its own because `useRow` is a hook, which can't be called in a loop over a list
 * whose length changes.
 */
function PollVoterRow({ userId }: { userId: string }) {
  const user = useRow(ulmera().stores.users, userId);
  return (
    <li className="flex h-11 items-center gap-3">
      <UserAvatar user={user} size="sm" openProfile />
      <DisplayName user={user} className="text-sm" />
    </li>
  );
}
