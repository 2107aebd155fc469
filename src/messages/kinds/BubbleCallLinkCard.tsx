/*
 * Shows an invitation to a call inside a message, with the chat's title, the number of people in
 * the call and a button to join. The card looks the link up by its secret and keeps the outcome in
 * one state, which CallLine turns into text and which decides whether JoinButton appears. Joining
 * itself is left to whoever takes the joinCallByLink request.
 */
import type { PreviewLinkResponse } from "@proto/ulmera/v1/rpc/invite_pb";
import { Phone, Users } from "lucide-react";
import { useEffect, useState } from "react";
import { useTranslate } from "@/i18n/i18n";
import { previewInviteLink } from "@/shell/links/link-previews";
import { joinCallByLink } from "@/shell/requests/calls";
import { useTaken } from "@/shell/requests/request";
import { Button } from "@/ui/controls/Button";
import { Spinner } from "@/ui/controls/Spinner";
import { toastError } from "@/ui/overlays/toast-error";

/** "nothing": the link is dead, or leads to no call. */
type Found = Extract<PreviewLinkResponse["kind"], { case: "call" }>["value"] | "nothing";

/** An invitation to a call: whose it is, how many are there, and the way in. */
export function BubbleCallLinkCard({ secret }: { secret: string }) {
  const translate = useTranslate();
  // Null while the preview is loading, "nothing" once it is known that there is no call to show,
  // else the call.
  const [found, setFound] = useState<Found | null>(null);
  useEffect(() => {
    // Belongs to this run of the effect. An answer that arrives after the secret changed or the
    // card went away is dropped, so it can't replace a newer one.
    let isCurrent = true;
    const show = (next: Found) => {
      if (isCurrent) setFound(next);
    };
    // A failed request ends up the same as a link of another kind: both show the text for an
    // invalid link.
    previewInviteLink(secret).then(
      ({ kind }) => show(kind.case === "call" ? kind.value : "nothing"),
      () => show("nothing"),
    );
    return () => {
      isCurrent = false;
    };
  }, [secret]);
  return (
    <div className="w-66 max-w-full pt-1 pb-0.5">
      <div className="flex items-center gap-3">
        <span className="grid size-10 shrink-0 place-items-center rounded-full in-data-[look=own]:bg-foreground/12 bg-primary-soft in-data-[look=own]:text-inherit text-primary-soft-foreground">
          <Phone aria-hidden="true" className="size-5" />
        </span>
        <div className="min-w-0 flex-1">
          <b className="block truncate font-semibold">{translate("ulmera.calls.invite.title")}</b>
          <CallLine found={found} />
        </div>
      </div>
      {found !== null && found !== "nothing" && <JoinButton secret={secret} />}
    </div>
  );
}

function CallLine({ found }: { found: Found | null }) {
  const translate = useTranslate();
  const content = () => {
    // With "nothing" and null handled first, what is left is a call with its fields.
    if (found === "nothing") return translate("ulmera.left.joinLink.invalid");
    if (found === null) {
      return (
        <>
          <Spinner className="size-3" />
          {translate("ulmera.left.joinLink.loading")}
        </>
      );
    }
    return (
      <>
        <span className="truncate">{found.chat?.title}</span>·
        <Users aria-hidden="true" className="size-3 shrink-0 stroke-2" />
        <span className="tabular-nums">{found.participantsInCall}</span>
      </>
    );
  };
  return (
    <span className="flex items-center gap-1 text-xs opacity-(--meta-opacity)">{content()}</span>
  );
}

function JoinButton({ secret }: { secret: string }) {
  const translate = useTranslate();
  const join = useTaken(joinCallByLink);
  const [isBusy, setBusy] = useState(false);
  // No button appears while nobody takes the request. The return has to stay below the hooks,
  // which must run on each render.
  if (!join) return null;
  const press = () => {
    // Set before join is called, so that a done that is called at once still ends the busy state.
    // The button keeps loading until done is called, with an error or without.
    setBusy(true);
    const done = (error?: unknown) => {
      setBusy(false);
      if (error) toastError("ulmera.left.joinLink.joinFailed", error);
    };
    join({ secret, done });
  };
  return (
    <Button size="sm" variant="success" loading={isBusy} onClick={press} className="mt-2 w-full">
      {translate("ulmera.calls.invite.join")}
    </Button>
  );
}
