import { ActiveSessionsSection } from "./ActiveSessionsSection";
import { ChangeEmailSection } from "./ChangeEmailSection";
import { ChangePasswordSection } from "./ChangePasswordSection";
import { DeleteAccountSection } from "./DeleteAccountSection";
import { SecurityDevicesSection } from "./SecurityDevicesSection";
import { SecurityIncidentsSection } from "./SecurityIncidentsSection";

/** Who is signed in as the user, and what protects the account. */
export const SecurityPage = () => (
  <div className="flex flex-col gap-7">
    <ChangePasswordSection />
    <ChangeEmailSection />
    <ActiveSessionsSection />
    <SecurityDevicesSection />
    <SecurityIncidentsSection />
    <DeleteAccountSection />
  </div>
);
