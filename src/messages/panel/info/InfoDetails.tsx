/*
 * Shows up to two rows, the description and the handle, taken from the other person in a personal
 * chat and from the chat itself otherwise. Both go through the same row component, which becomes a
 * button when it is given something to do; here that is copying the link of the handle.
 */
import { type Chat, ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import { AtSign, Copy, Info, type LucideIcon } from "lucide-react";
import type { ReactNode } from "react";
import { ulmera } from "@/client/current-client";
import { useTranslate } from "@/i18n/i18n";
import { useRow, useValue } from "@/lib/store/hooks";
import { copyHandleLink } from "@/shell/links/copy-link";
import { dmPeerId } from "@/text/chat-names";

/** What a chat or a person says about themselves, and how to find them. */
export function InfoDetails({ chat }: { chat: Chat }) {
  const translate = useTranslate();
  const { stores } = ulmera();
  // Hooks must run on every render, so the person is looked up for groups too, though used just
  // for personal chats.
  const peer = useRow(stores.users, dmPeerId(chat, useValue(stores.selfId)));
  const isPersonal = chat.kind === ChatKind.DIRECT || chat.kind === ChatKind.SAVED;
  // While the person isn't loaded, both values are undefined and nothing is drawn.
  const about = isPersonal ? peer?.bio : chat.about;
  const handle = isPersonal ? peer?.handle : chat.handle;
  // Empty texts count as missing, so no empty box is left behind.
  if (!about && !handle) return null;
  return (
    <div className="mx-4 divide-y divide-border/60 overflow-hidden rounded-2xl bg-tint-rest">
      {about && <InfoRow icon={Info} label={translate("ulmera.right.info.about")} value={about} />}
      {handle && (
        <InfoRow
          icon={AtSign}
          label={translate("ulmera.right.info.publicLink")}
          value={<span className="text-accent">@{handle}</span>}
          onClick={() => void copyHandleLink(handle)}
        />
      )}
    </div>
  );
}

type RowProps = {
  icon: LucideIcon;
  label: string;
  value: ReactNode;
  /** Copies the value. */
  onClick?: () => void;
};

/**
 * The value stands above its label, and its line breaks are kept.
 */
function InfoRow({ icon: Icon, label, value, onClick }: RowProps) {
  const content = (
    <>
      <Icon aria-hidden="true" className="mt-0.5 size-5 shrink-0 text-muted-foreground" />
      <span className="min-w-0 flex-1">
        <span className="wrap-anywhere block select-text whitespace-pre-wrap">{value}</span>
        <span className="block text-muted-foreground text-xs">{label}</span>
      </span>
      {onClick && (
        <Copy
          aria-hidden="true"
          className="mt-0.5 size-4 shrink-0 stroke-2 text-muted-foreground"
        />
      )}
    </>
  );
  // Shared by both forms, so a row looks alike whether or not it can be clicked.
  const layout = "flex w-full items-start gap-3.5 px-3.5 py-2.5 text-left";
  // Without an action it stays a plain element that takes no focus and shows no copy icon.
  if (!onClick) return <div className={layout}>{content}</div>;
  return (
    <button
      type="button"
      onClick={onClick}
      className={`${layout} outline-hidden hover:bg-tint-hover focus-visible:inset-ring-2 focus-visible:inset-ring-ring`}
    >
      {content}
    </button>
  );
}
