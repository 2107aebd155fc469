/*
 * Lists the programs excluded from game detection and lets the user take each one off the list.
 * The list comes from a store, so the page follows its changes, and the path identifies a program
 * throughout.
 */
import { Gamepad2 } from "lucide-react";
import { useTranslate } from "@/i18n/i18n";
import { useValue } from "@/lib/store/hooks";
import { gameExclusions, removeGameExclusion } from "@/shell/desktop/games";
import { Button } from "@/ui/controls/Button";
import { EmptyState } from "@/ui/controls/EmptyState";
import { GameIcon } from "@/ui/controls/GameIcon";
import { PathText } from "@/ui/PathText";
import { SettingsRows } from "@/widgets/settings-shell/SettingsBlock";

/** Programs that aren't shown as games. */
export function AppDetectionSection() {
  const translate = useTranslate();
  const exclusions = useValue(gameExclusions);
  // An empty list gets a centred notice, not an empty set of rows.
  if (exclusions.length === 0) {
    return (
      <EmptyState
        icon={<Gamepad2 />}
        title={translate("ulmera.settings.appDetection.empty")}
        className="m-auto"
      />
    );
  }
  // The path is both the React key and the argument for removal, so it has to be unique in the
  // list; names may repeat.
  return (
    <SettingsRows>
      {exclusions.map(({ path, name, iconBase64 }) => (
        <div key={path} className="flex items-center gap-3 py-2.5">
          <GameIcon game={{ iconBase64 }} size="md" />
          <div className="min-w-0 flex-1">
            <p className="truncate font-semibold">{name}</p>
            <PathText path={path} className="text-muted-foreground" />
          </div>
          <Button variant="outline" size="sm" onClick={() => removeGameExclusion(path)}>
            {translate("ulmera.settings.appDetection.restore")}
          </Button>
        </div>
      ))}
    </SettingsRows>
  );
}
