/*
 * Renders one bot as a list item with its avatar, name, handle and commands, and with buttons to
 * edit it, renew its token or delete it. Renewing and deleting both go through ask, which confirms
 * first, then runs the action and reports a failure as a toast. A new token is handed up through
 * onToken and not kept here. The edit dialog is mounted only while it is open, so each opening
 * starts with fresh state.
 */
import type { Bot } from "@proto/ulmera/v1/rpc/bot_pb";
import { Pencil, RefreshCw, Trash2 } from "lucide-react";
import { useId, useState } from "react";
import { ulmera } from "@/client/current-client";
import { useTranslate } from "@/i18n/i18n";
import { uuidToString } from "@/schema/ids";
import { IconButton } from "@/ui/controls/IconButton";
import { useConfirm } from "@/ui/overlays/ConfirmProvider";
import { toastError } from "@/ui/overlays/toast-error";
import { DisplayName } from "@/ui/peer/DisplayName";
import { UserAvatar } from "@/ui/peer/UserAvatar";
import { BotEditDialog } from "./BotEditDialog";

const texts = "ulmera.settings.bots";

type Props = {
  bot: Bot;
  /** The bot has a new token. */
  onToken: (token: string) => void;
};

export function BotCard({ bot, onToken }: Props) {
  const translate = useTranslate();
  const confirm = useConfirm();
  const nameId = useId();
  const [isBusy, setBusy] = useState(false);
  const [isEditing, setEditing] = useState(false);
  const { user, commands } = bot;
  // May be null; the buttons are then disabled.
  const botUserId = uuidToString(user?.id);

  // The word in what picks the confirmation texts, and act does the work. For "rotate" the title
  // comes from the key ending in rotate.confirmTitle.
  const ask = async (what: "rotate" | "delete", act: (botUserId: string) => Promise<void>) => {
    const isSure = await confirm({
      title: translate(`${texts}.${what}.confirmTitle`),
      description: translate(`${texts}.${what}.confirmDescription`),
      confirmLabel: translate(`${texts}.${what}.confirm`),
    });
    // The null check also narrows the type, so act receives a plain string.
    if (!isSure || botUserId === null) return;
    setBusy(true);
    try {
      await act(botUserId);
    } catch (error) {
      toastError(`${texts}.error`, error);
    }
    // Reached after success and failure alike, because the catch does not rethrow. Otherwise one
    // failed request would leave the buttons disabled.
    setBusy(false);
  };
  const { bots } = ulmera();
  // If rotateToken rejects, onToken is not called and the error goes to the toast in ask.
  const rotate = () => ask("rotate", async (id) => onToken(await bots.rotateToken(id)));
  const remove = () => ask("delete", (id) => bots.delete(id));
  // The buttons have the same titles on every card, so the description points to the name block to
  // tell which bot they act on.
  const shared = {
    size: "sm",
    disabled: isBusy || botUserId === null,
    "aria-describedby": nameId,
  } as const;
  return (
    <li className="flex items-center gap-3 py-3">
      <UserAvatar user={user} size="md" openProfile />
      <div id={nameId} className="min-w-0 flex-1">
        <DisplayName user={user} className="font-semibold" />
        {user?.handle && (
          <p className="truncate text-muted-foreground text-xs">{`@${user.handle}`}</p>
        )}
        {commands.length > 0 && (
          <p className="truncate font-mono text-primary-text text-xs">
            {commands.map(({ name }) => `/${name}`).join(" ")}
          </p>
        )}
      </div>
      <div className="-mr-2 flex shrink-0">
        <IconButton
          {...shared}
          icon={<Pencil />}
          title={translate(`${texts}.edit.description`)}
          onClick={() => setEditing(true)}
        />
        <IconButton
          {...shared}
          icon={<RefreshCw />}
          title={translate(`${texts}.rotate.confirm`)}
          onClick={() => void rotate()}
        />
        <IconButton
          {...shared}
          variant="danger"
          icon={<Trash2 />}
          title={translate(`${texts}.delete.confirm`)}
          onClick={() => void remove()}
        />
      </div>
      {isEditing && <BotEditDialog bot={bot} onClose={() => setEditing(false)} />}
    </li>
  );
}
