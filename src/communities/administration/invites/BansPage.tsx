import { ChatPermission } from "@proto/ulmera/v1/domain/chat_pb";
import { Ban } from "lucide-react";
import { useCallback, useEffect, useState } from "react";
import { ulmera } from "@/client/current-client";
import { useChatPermissions } from "@/derived/chats/permissions";
import { useTranslate } from "@/i18n/i18n";
import { useRow } from "@/lib/store/hooks";
import { uuidToString } from "@/schema/ids";
import { pageLog } from "@/telemetry/page-log";
import { Button } from "@/ui/controls/Button";
import { EmptyState } from "@/ui/controls/EmptyState";
import { DisplayName } from "@/ui/peer/DisplayName";
import { UserAvatar } from "@/ui/peer/UserAvatar";
import { SettingsBlock, SettingsRows } from "@/widgets/settings-shell/SettingsBlock";

const texts = "ulmera.settings.peer.bans";

/** Who was put out for good, and may be let in again. */
export function BansPage({ chatId }: { chatId: string }) {
  const translate = useTranslate();
  const client = ulmera();
  const canBan = useChatPermissions(chatId).can(ChatPermission.BAN);
  const [bannedIds, setBannedIds] = useState<readonly string[]>([]);
  const load = useCallback(async () => {
    try {
      const { bans } = await client.chats.listBans(chatId);
      setBannedIds(bans.flatMap(({ userId }) => uuidToString(userId) ?? []));
    } catch (error) {
      pageLog("web", "error", "[bans] list failed", { err: String(error) });
    }
  }, [client, chatId]);
  useEffect(() => {
    if (canBan) void load();
  }, [canBan, load]);
  if (!canBan) return null;

  const unban = async (userId: string) => {
    try {
      await client.chats.unban(chatId, userId);
      await load();
    } catch (error) {
      pageLog("web", "error", "[bans] unban failed", { err: String(error) });
    }
  };
  return (
    <SettingsBlock
      title={translate(`${texts}.title`)}
      description={translate(`${texts}.description`)}
    >
      {bannedIds.length === 0 ? (
        <EmptyState icon={<Ban />} title={translate(`${texts}.empty`)} />
      ) : (
        <SettingsRows>
          {bannedIds.map((userId) => (
            <BanRow key={userId} userId={userId} onUnban={() => void unban(userId)} />
          ))}
        </SettingsRows>
      )}
    </SettingsBlock>
  );
}

function BanRow({ userId, onUnban }: { userId: string; onUnban: () => void }) {
  const translate = useTranslate();
  const user = useRow(ulmera().stores.users, userId);
  return (
    <div className="flex min-h-14 items-center gap-3 py-2">
      <UserAvatar user={user} size="sm" openProfile />
      <DisplayName user={user} className="flex-1 font-semibold text-sm" />
      <Button variant="outline" onClick={onUnban}>
        {translate(`${texts}.unban`)}
      </Button>
    </div>
  );
}
