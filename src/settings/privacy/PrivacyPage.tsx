import { useAppModeFeatures } from "@/shell/app-mode";
import { BlockedUsersSection } from "./BlockedUsersSection";
import { PrivacyRulesSection } from "./PrivacyRulesSection";
import { TelemetryConsentSection } from "./TelemetryConsentSection";

/** What others may do with the user, and what the app may tell its makers. */
export function PrivacyPage() {
  const { hasPrivacySettings } = useAppModeFeatures();
  return (
    <div className="flex flex-col gap-7">
      <TelemetryConsentSection />
      {hasPrivacySettings && <PrivacyRulesSection />}
      {hasPrivacySettings && <BlockedUsersSection />}
    </div>
  );
}
