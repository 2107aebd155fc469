/*
 * Shows either a button that writes to a person or a line that says why this isn't possible. The
 * hook supplies the state that decides between them, and the click runs its write function.
 */
import type { UserRelation } from "@proto/ulmera/v1/domain/user_pb";
import { MessageCircle, UserPlus } from "lucide-react";
import { useTranslate } from "@/i18n/i18n";
import { cn } from "@/ui/cn";
import { Button } from "@/ui/controls/Button";
import { PROFILE_ACTION_BUTTON_CLASS } from "./styles";
import { usePersonWriteAction } from "./use-person-write-action";

type Props = {
  /**
   * While it is undefined the button is drawn but disabled.
   */
  userId: string | undefined;
  /** The person's name. */
  title: string;
  relation?: UserRelation;
  disabled?: boolean;
  className?: string;
};

/**
 * Only the states that get a button have a label; the other two must return before labels[state]
 * is read.
 */
const labels = {
  requested: "ulmera.middle.personPeek.requested",
  request: "ulmera.peerPreview.person.request",
  write: "ulmera.middle.personPeek.write",
} as const;

/** The way to a chat with somebody, or why there is none. */
export function WriteToPersonButton({ userId, title, relation, disabled, className }: Props) {
  const translate = useTranslate();
  // Busy covers the time until write has finished, and the button shows it as loading.
  const { busy, state, write } = usePersonWriteAction(userId, title, relation);
  if (state === "blocked" || state === "restricted") {
    const reason = state === "blocked" ? "blockedHint" : "restricted";
    return (
      <p className="py-2 text-center text-muted-foreground">
        {translate(`ulmera.peerPreview.person.${reason}`)}
      </p>
    );
  }
  return (
    <Button
      loading={busy}
      disabled={disabled || !userId || state === "requested"}
      onClick={() => void write()}
      className={cn(PROFILE_ACTION_BUTTON_CLASS, className)}
    >
      {state === "request" ? <UserPlus /> : <MessageCircle />}
      {translate(labels[state])}
    </Button>
  );
}
