/*
 * Draws the parts of a ringing screen: a round button with its label, and the picture and name of
 * a user. The button only knows its look, and what a press does is up to whoever passes onClick.
 * Picture and name each read the user's row from the current client's store by id, so they need no
 * user handed down.
 */
import type { ReactNode } from "react";
import { ulmera } from "@/client/current-client";
import { useRow } from "@/lib/store/hooks";
import { cn } from "@/ui/cn";
import { focusRing } from "@/ui/controls/styles";
import { DisplayName } from "@/ui/peer/DisplayName";
import { UserAvatar } from "@/ui/peer/UserAvatar";

/**
 * The keys double as the allowed values of the button's meaning, so a new entry here is at once
 * accepted there.
 */
const meanings = {
  accept: "bg-success text-success-foreground [&_svg]:fill-current",
  decline: "bg-destructive text-destructive-foreground",
};

type RingButtonProps = {
  meaning: keyof typeof meanings;
  icon: ReactNode;
  /**
   * Plain text, since it is the visible label and also names the button for screen readers.
   */
  children: string;
  onClick: () => void;
};

/** A round button with its name below, large enough for somebody in a hurry. */
export const RingButton = ({ meaning, icon, children, onClick }: RingButtonProps) => (
  <button
    type="button"
    onClick={onClick}
    className={cn(
      "group/ring grid w-20 justify-items-center gap-2 whitespace-nowrap rounded-2xl text-sm",
      focusRing,
    )}
  >
    <span
      className={cn(
        "grid size-16 place-items-center rounded-full transition-[scale,filter] duration-150 group-hover/ring:brightness-110 group-active/ring:scale-95 [&_svg]:size-6",
        meanings[meaning],
      )}
    >
      {icon}
    </span>
    {children}
  </button>
);

export function RingAvatar({ userId, className }: { userId: string; className?: string }) {
  const user = useRow(ulmera().stores.users, userId);
  return <UserAvatar user={user} size="2xl" className={className} />;
}

export function RingName({ userId }: { userId: string }) {
  const user = useRow(ulmera().stores.users, userId);
  return (
    <DisplayName
      user={user}
      badgeSize="md"
      badgeClassName="size-5"
      className="max-w-full gap-1.5 font-bold font-title text-2xl tracking-tight"
    />
  );
}
