/*
 * Shows the people banned from a chat and lets them be unbanned. The ids come from the server
 * through useBannedIds, which asks again whenever the chat's participants change or the connection
 * goes live again; the names and pictures come from the users store, row by row. The page changes
 * nothing in its list by itself: after an unban it loads the list anew.
 */
import { ChatPermission } from "@proto/ulmera/v1/domain/chat_pb";
import { Ban } from "lucide-react";
import { useCallback, useEffect, useId, useRef, useState } from "react";
import { ulmera } from "@/client/current-client";
import { useChatPermissions } from "@/derived/chats/permissions";
import { useTranslate } from "@/i18n/i18n";
import { useRow, useValue } from "@/lib/store/hooks";
import { uuidToString } from "@/schema/ids";
import { pageLog } from "@/telemetry/page-log";
import { Button } from "@/ui/controls/Button";
import { EmptyState } from "@/ui/controls/EmptyState";
import { LoadingRows } from "@/ui/controls/LoadingRows";
import { DisplayName } from "@/ui/peer/DisplayName";
import { UserAvatar } from "@/ui/peer/UserAvatar";
import { SettingsBlock, SettingsList } from "@/widgets/settings-shell/SettingsBlock";
import { SyncPhase } from "@/wire/phases";
import { reportRefusal } from "../report-refusal";
import { MissingRight } from "./MissingRight";

const texts = "ulmera.settings.peer.bans";

/** Whom the chat keeps out; null until that is known. */
function useBannedIds(chatId: string, canBan: boolean) {
  const { chats, stores } = ulmera();
  const isLive = useValue(stores.syncPhase) === SyncPhase.Live;
  const [bannedIds, setBannedIds] = useState<readonly string[] | null>(null);
  // Counts the loads begun. It is a ref, so that counting draws nothing anew and overlapping loads
  // see the same number.
  const lastLoad = useRef(0);
  // Has to stay the same function between renders: the effect below depends on it, and as each
  // load sets a new array, a new function per render would load without end.
  const load = useCallback(async () => {
    const thisLoad = ++lastLoad.current;
    try {
      const { bans } = await chats.listBans(chatId);
      // Only the latest load may set the list. If loads 1 and 2 are under way and 2 is answered
      // first, the late answer to 1 finds 1 !== 2 and is dropped.
      if (thisLoad !== lastLoad.current) return;
      // An id that can't be read becomes an empty list, which flatMap leaves out.
      setBannedIds(bans.flatMap(({ userId }) => uuidToString(userId) ?? []));
    } catch (error) {
      // The list stays as it was, so null still means "not known" and never "nobody".
      pageLog("web", "error", "[bans] list failed", { err: String(error) });
    }
  }, [chats, chatId]);
  useEffect(() => {
    if (!canBan || !isLive) return;
    void load();
    // Whoever somebody else bans meanwhile is no member any more.
    return stores.participants.listenKey(chatId, () => void load());
  }, [stores, chatId, canBan, isLive, load]);
  return { bannedIds, load };
}

/** Who was put out for good, and may be let in again. */
export function BansPage({ chatId }: { chatId: string }) {
  const translate = useTranslate();
  const canBan = useChatPermissions(chatId).can(ChatPermission.BAN);
  const { bannedIds, load } = useBannedIds(chatId, canBan);
  if (!canBan) return <MissingRight right="ban" />;

  const unban = async (userId: string) => {
    try {
      await ulmera().chats.unban(chatId, userId);
      // load catches its own errors, so what is caught below is a refused unban.
      await load();
    } catch (error) {
      reportRefusal("[bans] unban", error);
    }
  };
  return (
    <SettingsBlock
      title={translate(`${texts}.title`)}
      description={translate(`${texts}.description`)}
    >
      {bannedIds === null && <LoadingRows />}
      {bannedIds?.length === 0 && <EmptyState icon={<Ban />} title={translate(`${texts}.empty`)} />}
      {bannedIds && bannedIds.length > 0 && (
        <SettingsList>
          {bannedIds.map((userId) => (
            <BanRow key={userId} userId={userId} onUnban={() => void unban(userId)} />
          ))}
        </SettingsList>
      )}
    </SettingsBlock>
  );
}

function BanRow({ userId, onUnban }: { userId: string; onUnban: () => void }) {
  const translate = useTranslate();
  // The buttons of all rows read the same; this id ties each to the name beside it.
  const id = useId();
  const user = useRow(ulmera().stores.users, userId);
  return (
    <li className="flex min-h-14 items-center gap-3 py-2">
      <UserAvatar user={user} size="sm" openProfile />
      <span id={id} className="min-w-0 flex-1">
        <DisplayName user={user} className="font-semibold text-sm" />
      </span>
      <Button variant="outline" aria-describedby={id} onClick={onUnban}>
        {translate(`${texts}.unban`)}
      </Button>
    </li>
  );
}
