/*
 * Puts a button in the page whose popover offers a call link for guests, with one switch for each
 * right the link can carry. Rights and link state come from useCallLink, which ShareCallPopover
 * holds and hands on to GuestLink. GuestLink asks for the first link when it mounts, and each
 * switch change asks for another with the new rights. The stored call decides whether GuestLink or
 * a plain notice is shown, so no link is requested while guests are not allowed.
 */
import { Check, CircleAlert, Copy, Link } from "lucide-react";
import { useEffect, useEffectEvent, useState } from "react";
import { ulmera } from "@/client/current-client";
import { useTranslate } from "@/i18n/i18n";
import { useRow } from "@/lib/store/hooks";
import { Button } from "@/ui/controls/Button";
import { IconButton } from "@/ui/controls/IconButton";
import { Input } from "@/ui/controls/Input";
import { SwitchRow } from "@/ui/controls/SettingRow";
import { Spinner } from "@/ui/controls/Spinner";
import {
  ResponsivePopover,
  ResponsivePopoverContent,
  ResponsivePopoverTrigger,
} from "@/ui/menus/ResponsivePopover";
import { useCopied } from "@/ui/use-copied";
import { type GuestRights, useCallLink } from "./use-call-link";

const texts = "ulmera.calls.share";

/**
 * Each right must be a key of GuestRights, which satisfies checks. The literal types kept by "as
 * const" let GuestLink read rights[right] and build the change from the same name.
 */
const switches = [
  { right: "sounds", label: `${texts}.guestSounds` },
  { right: "reactions", label: `${texts}.guestReactions` },
  { right: "hand", label: `${texts}.guestHand` },
] as const satisfies readonly { right: keyof GuestRights; label: string }[];

/** Makes a link that lets people without an account into the call. */
export function ShareCallPopover({ chatId, callId }: { chatId: string; callId: string }) {
  const translate = useTranslate();
  const [isOpen, setOpen] = useState(false);
  // Held above GuestLink so that link and switches outlive it. If guests are disallowed and
  // allowed again, GuestLink mounts anew, but createFirst finds a state other than "none" and
  // makes no second request.
  const callLink = useCallLink(chatId);
  // A call that is not in the store counts as one without guests.
  const areGuestsAllowed = useRow(ulmera().stores.calls, callId)?.guestsAllowed ?? false;
  const title = translate(`${texts}.title`);
  return (
    <ResponsivePopover open={isOpen} onOpenChange={setOpen}>
      <ResponsivePopoverTrigger asChild>
        <IconButton icon={<Link />} title={title} />
      </ResponsivePopoverTrigger>
      <ResponsivePopoverContent
        label={title}
        align="end"
        className="w-96 max-w-[calc(100vw-2rem)] gap-1 p-4"
        sheetClassName="gap-1 px-5"
      >
        <h3 className="font-bold font-title text-base">{title}</h3>
        {areGuestsAllowed ? (
          <GuestLink {...callLink} />
        ) : (
          <p className="py-1 text-muted-foreground text-sm">
            {translate(`${texts}.guestsDisabled`)}
          </p>
        )}
      </ResponsivePopoverContent>
    </ResponsivePopover>
  );
}

/** Stands only where guests are allowed: whoever sees it gets a link. */
function GuestLink({ rights, state, createFirst, change }: ReturnType<typeof useCallLink>) {
  const translate = useTranslate();
  // The effect has no dependencies and runs on mount. The effect event lets it call createFirst
  // with current state without running again whenever useCallLink returns a new function.
  const begin = useEffectEvent(createFirst);
  useEffect(() => begin(), []);
  return (
    <>
      <div>
        {switches.map(({ right, label }) => (
          <SwitchRow
            key={right}
            label={translate(label)}
            checked={rights[right]}
            onCheckedChange={(isOn) => change({ [right]: isOn })}
            className="min-h-10"
          />
        ))}
      </div>
      {typeof state === "object" ? (
        <LinkField link={state.link} />
      ) : state === "failed" ? (
        <p role="alert" className="flex items-start gap-2 text-destructive-text text-sm">
          <CircleAlert aria-hidden="true" className="mt-0.5 size-4 shrink-0" />
          {translate(`${texts}.failed`)}
        </p>
      ) : (
        <p className="flex items-center gap-2 text-muted-foreground text-sm">
          <Spinner />
          {translate(`${texts}.creating`)}
        </p>
      )}
    </>
  );
}

/**
 * Focusing the field selects the whole link, so it can also be copied by hand although the view
 * may cut it short.
 */
function LinkField({ link }: { link: string }) {
  const translate = useTranslate();
  const { isCopied, copy } = useCopied();
  return (
    <>
      <p className="text-muted-foreground text-sm">{translate(`${texts}.hint`)}</p>
      <div className="mt-2 flex gap-2">
        <Input
          readOnly
          value={link}
          aria-label={translate(`${texts}.title`)}
          onFocus={({ currentTarget }) => currentTarget.select()}
          className="h-9 min-w-0 flex-1 text-ellipsis"
        />
        <Button variant={isCopied ? "secondary" : "default"} onClick={() => void copy(link)}>
          {isCopied ? <Check /> : <Copy />}
          {translate(isCopied ? `${texts}.copied` : `${texts}.copy`)}
        </Button>
      </div>
    </>
  );
}
