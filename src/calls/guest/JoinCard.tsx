/*
 * Shows which call a link leads to and offers one of two ways in. The preview held by GuestCall
 * decides first: null is still loading, and only a call gets a form. A guest's name goes to
 * call.join, whose progress comes back through the props. With an account the secret goes to
 * joinCallByLink, the progress is kept in the form's own state, and success leads to /app.
 */
import type { PreviewLinkResponse_CallPreview } from "@proto/ulmera/v1/rpc/invite_pb";
import { CircleAlert } from "lucide-react";
import { type FormEvent, useEffect, useState } from "react";
import { useNavigate } from "react-router";
import { clientAtom } from "@/client/current-client";
import { useTranslate } from "@/i18n/i18n";
import { useSession } from "@/identity/identity";
import { useValue } from "@/lib/store/hooks";
import { uuidToString } from "@/schema/ids";
import { joinCallByLink } from "@/shell/requests/calls";
import { useTaken } from "@/shell/requests/request";
import { Button } from "@/ui/controls/Button";
import { Field, FieldError, FieldLabel } from "@/ui/controls/Field";
import { Input } from "@/ui/controls/Input";
import { Spinner } from "@/ui/controls/Spinner";
import { Avatar } from "@/ui/peer/Avatar";
import { peerColorVar } from "@/ui/peer/colours";
import { GuestLegalNotice } from "./GuestLegalNotice";
import type { GuestCall } from "./guest-call";
import { loadGuestRoomAhead } from "./guest-room-part";
import { readGuestName, saveGuestName } from "./guest-storage";

type Props = { call: GuestCall; isJoining: boolean; hasFailed?: boolean };

/** Which call the link leads to, and the button that goes there. */
export function JoinCard({ call, isJoining, hasFailed = false }: Props) {
  const translate = useTranslate();
  const { isAuthenticated } = useSession();
  const preview = useValue(call.preview);
  const content = () => {
    if (preview === null) {
      return (
        <p role="status" className="flex items-center gap-2 text-muted-foreground text-sm">
          <Spinner />
          {translate("ulmera.left.joinLink.loading")}
        </p>
      );
    }
    // A link that works but leads to something other than a call gets the same words as an invalid
    // one, as there is nothing here to join.
    if (preview === "invalid" || preview.case !== "call") {
      return (
        <p role="status" className="text-muted-foreground text-sm">
          {translate("ulmera.left.joinLink.invalid")}
        </p>
      );
    }
    return (
      <>
        <CallLine preview={preview.value} />
        {isAuthenticated ? (
          <AccountForm secret={call.secret} />
        ) : (
          <GuestForm call={call} isJoining={isJoining} hasFailed={hasFailed} />
        )}
      </>
    );
  };
  return (
    <div className="flex flex-col gap-5">
      <h1 className="font-bold font-title text-xl tracking-[-0.02em]">
        {translate("ulmera.calls.guest.pageTitle")}
      </h1>
      {content()}
    </div>
  );
}

function CallLine({ preview }: { preview: PreviewLinkResponse_CallPreview }) {
  const translate = useTranslate();
  // The preview may come without a chat. The title is then empty, while the number of people in
  // the call is still shown.
  const title = preview.chat?.title ?? "";
  return (
    <div className="flex items-center gap-3 rounded-2xl bg-tint-rest px-3 py-2.5">
      <Avatar
        url={null}
        title={title}
        size="md"
        fallbackColor={peerColorVar(uuidToString(preview.chat?.id))}
      />
      <span className="grid min-w-0">
        <b className="truncate font-semibold text-sm">{title}</b>
        <span className="truncate text-muted-foreground text-xs">
          {translate("ulmera.left.joinLink.inCall", { count: preview.participantsInCall })}
        </span>
      </span>
    </div>
  );
}

/**
 * A limit for the input alone, counted in UTF-16 units: 64 Latin letters fit, but only 32 emoji of
 * two units each. `join` doesn't check it again.
 */
const longestName = 64;

/** Asks for nothing but a name. */
function GuestForm({ call, isJoining, hasFailed }: Required<Props>) {
  const translate = useTranslate();
  // The function itself is passed, so the stored name is read for the first drawing and not at
  // every key press.
  const [name, setName] = useState(readGuestName);
  const [isNameMissing, setNameMissing] = useState(false);
  // Begins to load the room while the name is being typed, which shortens the wait after the
  // press. A failure is dropped because the form works without it.
  useEffect(() => void loadGuestRoomAhead().catch(() => {}), []);
  const join = (event: FormEvent) => {
    // Without this the browser would submit the form itself and load the page anew, losing the
    // join.
    event.preventDefault();
    const trimmed = name.trim();
    // Spaces alone are no name: "  " becomes "", which marks the field and asks for nothing, while
    // " Vera " joins as "Vera".
    setNameMissing(!trimmed);
    if (trimmed) void call.join(trimmed);
  };
  const buttonLabel = translate("ulmera.calls.guest.join");
  return (
    <form noValidate onSubmit={join} className="contents">
      <Field invalid={isNameMissing}>
        <FieldLabel>{translate("ulmera.calls.guest.nameLabel")}</FieldLabel>
        <Input
          size="lg"
          autoFocus
          autoComplete="name"
          value={name}
          maxLength={longestName}
          placeholder={translate("ulmera.calls.guest.namePlaceholder")}
          onChange={({ target }) => {
            setName(target.value);
            // The page may load anew for the call's own code, or because it came too slowly.
            saveGuestName(target.value);
            // Typing takes the mark away at once, even if the field is still blank; the name is
            // judged again at the next submit.
            setNameMissing(false);
          }}
        />
        <FieldError>{isNameMissing && translate("ulmera.calls.guest.nameRequired")}</FieldError>
      </Field>
      {hasFailed && <JoinFailed />}
      <Button type="submit" size="lg" loading={isJoining}>
        {buttonLabel}
      </Button>
      <GuestLegalNotice buttonLabel={buttonLabel} />
    </form>
  );
}

/** Goes there under the user's own name; the call then runs in the app. */
function AccountForm({ secret }: { secret: string }) {
  const translate = useTranslate();
  const navigate = useNavigate();
  const hasClient = useValue(clientAtom) !== null;
  const ask = useTaken(joinCallByLink);
  const [state, setState] = useState<"joining" | "failed" | null>(null);
  const join = () => {
    // Also takes away the notice of an earlier failure, since one state holds both.
    setState("joining");
    // Called with an error when joining failed and without one when it worked. `replace` drops
    // this page from the history, so going back from the app doesn't lead to the join card again.
    const done = (error?: unknown) => {
      if (error) setState("failed");
      else void navigate("/app", { replace: true });
    };
    ask?.({ secret, done });
  };
  // The button shows as loading in three cases: a request is under way, there is no client yet, or
  // `ask` is still missing. The last two can hold before any press, and `ask` does nothing while
  // it is missing.
  return (
    <>
      {state === "failed" && <JoinFailed />}
      <Button size="lg" loading={state === "joining" || !hasClient || !ask} onClick={join}>
        {translate("ulmera.calls.guest.join")}
      </Button>
    </>
  );
}

const JoinFailed = () => (
  <p role="alert" className="-mt-2 flex gap-2 text-destructive-text text-sm">
    <CircleAlert aria-hidden="true" className="mt-0.5 size-4 shrink-0" />
    {useTranslate()("ulmera.calls.guest.joinFailed")}
  </p>
);
