/*
 * Lists the user's bots under a header with a create button, and holds the state that the dialogs
 * share. BotCard and CreateBotDialog are both given setToken, and a token that arrives through it
 * opens BotTokenDialog. That dialog calls onClose once it has closed, which sets the token back to
 * null.
 */
import { Bot, Plus } from "lucide-react";
import { useState } from "react";
import { ulmera } from "@/client/current-client";
import { useTranslate } from "@/i18n/i18n";
import { useValue } from "@/lib/store/hooks";
import { uuidToString } from "@/schema/ids";
import { Button } from "@/ui/controls/Button";
import { IconTile } from "@/ui/controls/IconTile";
import { SettingsList } from "@/widgets/settings-shell/SettingsBlock";
import { BotCard } from "./BotCard";
import { BotTokenDialog } from "./BotTokenDialog";
import { CreateBotDialog } from "./CreateBotDialog";

const texts = "ulmera.settings.bots";

/** The bots that the user has made. */
export function BotsSection() {
  const translate = useTranslate();
  // Without a value neither the empty text nor the list is shown, so an unloaded list isn't
  // mistaken for having no bots.
  const bots = useValue(ulmera().bots.myBots);
  const [isCreating, setCreating] = useState(false);
  /** Held here alone, for as long as it is on screen. */
  const [token, setToken] = useState<string | null>(null);
  // Both dialogs stay mounted and are opened through props. The token dialog needs this: it keeps
  // showing the token while it fades, and asks for it to be cleared afterwards.
  return (
    <div className="flex flex-col gap-3.5">
      <section className="flex flex-wrap items-center gap-4 rounded-2xl bg-tint-rest p-4">
        <IconTile icon={<Bot />} size="md" variant="primary" />
        <div className="min-w-0 flex-1 basis-52">
          <h3 className="font-semibold">{translate(`${texts}.title`)}</h3>
          <p className="text-muted-foreground text-xs">{translate(`${texts}.description`)}</p>
        </div>
        <Button onClick={() => setCreating(true)} className="ml-auto">
          <Plus />
          {translate(`${texts}.create`)}
        </Button>
      </section>
      {bots?.length === 0 && (
        <p className="px-4 py-2 text-muted-foreground text-sm">{translate(`${texts}.empty`)}</p>
      )}
      {bots && bots.length > 0 && (
        <SettingsList>
          {bots.map((bot) => (
            <BotCard key={uuidToString(bot.user?.id)} bot={bot} onToken={setToken} />
          ))}
        </SettingsList>
      )}
      <CreateBotDialog open={isCreating} onOpenChange={setCreating} onToken={setToken} />
      <BotTokenDialog token={token} onClose={() => setToken(null)} />
    </div>
  );
}
