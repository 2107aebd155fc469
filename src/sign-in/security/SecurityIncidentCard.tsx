/*
 * Sums up a security incident: its reasons on one line, then a line for each event with time,
 * result, device and address.
 */
import { useTranslate } from "@/i18n/i18n";
import type { SecurityIncident } from "@/identity/flows/security-flow-state";
import { describeUserAgent } from "@/lib/user-agent";
import { formatDateTime } from "@/text/dates";

/** What happened, and from where. */
export function SecurityIncidentCard({ incident }: { incident: SecurityIncident }) {
  const translate = useTranslate();
  // An outcome other than "blocked" reads as performed. A missing or empty user agent or address
  // gets a translated substitute, so each line keeps its four parts.
  return (
    <div className="grid gap-1 rounded-2xl bg-tint-rest p-4 text-sm">
      <p className="font-semibold">{incident.reasons.join(", ")}</p>
      {incident.events.map(({ id, at, outcome, user_agent, ip }) => (
        <p key={id} className="text-muted-foreground">
          {[
            formatDateTime(Date.parse(at)),
            translate(
              outcome === "blocked"
                ? "ulmera.security.incident.blocked"
                : "ulmera.security.incident.performed",
            ),
            user_agent
              ? describeUserAgent(user_agent)
              : translate("ulmera.security.incident.unknownDevice"),
            ip || translate("ulmera.security.incident.unknownAddress"),
          ].join(" · ")}
        </p>
      ))}
    </div>
  );
}
