/*
 * Offers one small button per supported language and marks the current one by its variant and
 * aria-pressed.
 */
import { setLanguage, supportedLanguages, useLanguage } from "@/i18n/i18n";
import { cn } from "@/ui/cn";
import { Button } from "./Button";

/** Switches the language of this device; the account's own setting stays as it is. */
export function LanguageSwitch({ className }: { className?: string }) {
  const language = useLanguage();
  // Codes serve as keys, so they must be unique. void discards what setLanguage returns: nothing
  // here waits for the switch or reports its failure.
  return (
    <div data-slot="language-switch" className={cn("flex gap-1", className)}>
      {supportedLanguages.map((code) => (
        <Button
          key={code}
          size="xs"
          variant={code === language ? "secondary" : "ghost"}
          aria-pressed={code === language}
          className={cn("font-bold", code !== language && "text-muted-foreground")}
          onClick={() => void setLanguage(code)}
        >
          {code.toUpperCase()}
        </Button>
      ))}
    </div>
  );
}
