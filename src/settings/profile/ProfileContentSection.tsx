/*
 * Lists the kinds of content that can be opened for a chat with one person, a row for each, and
 * reports the id of the pressed one. It knows neither the person nor the chat: opening the tab and
 * loading its content is up to whoever passes onOpen. The rows come from the shared infoTabs value
 * and follow its changes.
 */
import { ChevronRight, type LucideIcon } from "lucide-react";
import { useTranslate } from "@/i18n/i18n";
import { useValue } from "@/lib/store/hooks";
import { infoTabs } from "@/shell/info-tabs";
import { cn } from "@/ui/cn";
import { PROFILE_SECTION_LABEL_CLASS } from "@/widgets/profile/styles";

/** What was shared in the chat with a person, by kind. */
export function ProfileContentSection({ onOpen }: { onOpen: (tabId: string) => void }) {
  const translate = useTranslate();
  // A tab that leaves isOfGroups unset counts as fit for a person and is kept.
  const tabs = useValue(infoTabs).filter(({ isOfGroups }) => !isOfGroups);
  return (
    <section>
      <h3 className={cn(PROFILE_SECTION_LABEL_CLASS, "mb-1.5 px-1")}>
        {translate("ulmera.profile.chatSection")}
      </h3>
      <div className="overflow-hidden rounded-2xl bg-tint-rest">
        {tabs.map(({ id, icon, label }) => (
          <ProfileMenuRowButton
            key={id}
            icon={icon}
            label={translate(label)}
            onClick={() => onOpen(id)}
          />
        ))}
      </div>
    </section>
  );
}

type RowProps = { icon: LucideIcon; label: string; onClick: () => void };

/**
 * The button type is given because a plain button would submit a form it stands in. The icons are
 * hidden from screen readers, so the label alone names the row.
 */
const ProfileMenuRowButton = ({ icon: Icon, label, onClick }: RowProps) => (
  <button
    type="button"
    onClick={onClick}
    className="flex h-12 w-full items-center gap-3 px-4 text-left outline-hidden hover:bg-tint-hover focus-visible:inset-ring-2 focus-visible:inset-ring-ring sm:h-9"
  >
    <Icon aria-hidden="true" className="size-4 shrink-0 stroke-2 text-muted-foreground" />
    <span className="min-w-0 flex-1 truncate">{label}</span>
    <ChevronRight aria-hidden="true" className="size-4 shrink-0 stroke-2 text-muted-foreground" />
  </button>
);
