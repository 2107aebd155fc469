import { ChatPermission } from "@proto/ulmera/v1/domain/chat_pb";
import { Copy, Link2 } from "lucide-react";
import { useEffect, useEffectEvent, useState } from "react";
import { toast } from "sonner";
import { ulmera } from "@/client/current-client";
import { useChatPermissions } from "@/derived/chats/permissions";
import {
  handleValidationKey,
  normalizeHandle,
  validateHandle,
} from "@/derived/handles/handle-rules";
import { handleErrorMessage, handleStatusKey } from "@/derived/handles/handle-verdicts";
import { useHandleAvailability } from "@/derived/handles/use-handle-availability";
import { translate, useTranslate } from "@/i18n/i18n";
import { useRow } from "@/lib/store/hooks";
import { copyHandleLink } from "@/shell/links/copy-link";
import { pageLog } from "@/telemetry/page-log";
import { handleLink } from "@/text/share-links";
import { Button } from "@/ui/controls/Button";
import { PathText } from "@/ui/PathText";
import { HandleField } from "@/widgets/name-and-handle/HandleField";
import { leaveAtEnter, useHeldText } from "./use-held-text";

const texts = "ulmera.settings.peer.publicLink";

async function saveHandle(chatId: string, handle: string): Promise<boolean> {
  try {
    await ulmera().chats.update(chatId, { handle });
    return true;
  } catch (error) {
    pageLog("web", "error", "[peer-handle] save failed", { error: String(error) });
    const { key, params } = handleErrorMessage(error) ?? {
      key: "ulmera.settings.chat.errors.saveFailed",
    };
    toast.error(translate(key, params));
    return false;
  }
}

/** The name by which anybody finds the chat. It is saved when the field is left and the name is free. */
export function PeerHandleField({ chatId }: { chatId: string }) {
  const translate = useTranslate();
  const chat = useRow(ulmera().stores.chats, chatId);
  const canEdit = useChatPermissions(chatId).can(ChatPermission.MANAGE_CHAT);
  const current = chat?.handle ?? "";
  const isFrozen = chat?.verified ?? false;
  const field = useHeldText(current);
  const check = useHandleAvailability(field.text, current, chatId);
  /** The field was left before anybody knew whether the name is free. */
  const [isWaiting, setWaiting] = useState(false);

  const fault = field.text === "" ? null : validateHandle(field.text);
  const save = () => void field.keepUntil(saveHandle(chatId, field.text));
  const leave = () => {
    if (field.text === current) return field.drop();
    if (fault || handleStatusKey(check.status)) return;
    if (check.status === "checking") setWaiting(true);
    else save();
  };
  const settle = useEffectEvent(() => {
    if (!isWaiting || check.status === "checking" || check.status === "idle") return;
    setWaiting(false);
    if (check.status === "available") save();
  });
  // Nobody hears the verdict once the page is closed: the service gives it when the name is saved.
  const close = useEffectEvent(() => {
    if (isWaiting) void saveHandle(chatId, field.text);
  });
  useEffect(() => () => close(), []);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each verdict is to be heard
  useEffect(() => settle(), [check.status, isWaiting]);

  return (
    <div className="flex flex-col gap-3">
      <HandleField
        label={translate(`${texts}.title`)}
        placeholder={translate(`${texts}.placeholder`)}
        hint={translate(`${texts}.description`)}
        error={fault ? translate(handleValidationKey(fault)) : undefined}
        check={check}
        isFrozen={isFrozen}
        disabled={!canEdit || isFrozen}
        value={field.text}
        onFocus={() => {
          // Whoever comes back types on: half a name must not be saved.
          setWaiting(false);
          field.focus();
        }}
        onChange={({ target }) => field.type(normalizeHandle(target.value))}
        onKeyDown={leaveAtEnter}
        onBlur={leave}
      />
      {current && <ShareRow handle={current} />}
    </div>
  );
}

function ShareRow({ handle }: { handle: string }) {
  const translate = useTranslate();
  const link = handleLink(handle);
  return (
    <div className="flex min-h-10 items-center gap-2.5 rounded-xl bg-tint-rest py-1 pr-1 pl-3">
      <Link2 aria-hidden="true" className="size-4 shrink-0 text-muted-foreground" />
      <PathText path={link ?? ""} className="flex-1" />
      <Button variant="ghost" disabled={!link} onClick={() => void copyHandleLink(handle)}>
        <Copy />
        <span className="max-sm:sr-only">{translate(`${texts}.copy`)}</span>
      </Button>
    </div>
  );
}
