/*
 * Shows the soundpack editor for the user's own sounds, below an icon, a title and a short
 * introduction. The null chatId picks that pack, and since readOnly is left at its default, sounds
 * can be added, changed and removed.
 */
import { Music } from "lucide-react";
import { useTranslate } from "@/i18n/i18n";
import { IconTile } from "@/ui/controls/IconTile";
import { SoundpackEditor } from "./SoundpackEditor";

/** The sounds that the user takes along into calls. */
export function SoundboardSection() {
  const translate = useTranslate();
  return (
    <SoundpackEditor
      chatId={null}
      heading={
        <div className="flex min-w-0 items-center gap-3.5">
          <IconTile icon={<Music />} variant="primary" />
          <div className="min-w-0">
            <h3 className="font-semibold text-sm">
              {translate("ulmera.settings.packs.soundboard")}
            </h3>
            <p className="text-muted-foreground text-xs">
              {translate("ulmera.settings.packs.soundboardIntro")}
            </p>
          </div>
        </div>
      }
    />
  );
}
