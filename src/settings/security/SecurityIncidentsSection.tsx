/*
 * Lists the incidents of the account and leads from an unresolved one into the security flow. The
 * flow is started with the incident's id and opened once that has worked. The section itself
 * changes no incident, so it has no question to ask and takes no reload from useList.
 */
import { ShieldAlert } from "lucide-react";
import { useTranslate } from "@/i18n/i18n";
import type { IncidentRow } from "@/identity/api/security-api";
import { iamClient } from "@/identity/identity";
import { useBusyRunner } from "@/identity/use-busy-runner";
import { formatDateTime } from "@/text/dates";
import { Button } from "@/ui/controls/Button";
import { IconTile } from "@/ui/controls/IconTile";
import { ErrorLine, SecurityRow, SecurityRows, SecuritySection } from "./SecuritySection";
import { whyUnavailable } from "./unavailable";
import { useList } from "./use-list";
import { useOpenSecurityFlow } from "./use-open-security-flow";

const texts = "ulmera.settings.security.incidents.";
const { security } = iamClient;
/**
 * Asks for 30 rows at most and stays the same function between renders.
 */
const listIncidents = () => security.listIncidents({ limit: 30 });

/** What happened to the account that could be somebody else's doing. */
export function SecurityIncidentsSection() {
  const translate = useTranslate();
  const { rows, error: listError } = useList(listIncidents);
  const { busy, error, run } = useBusyRunner();
  const openFlow = useOpenSecurityFlow();
  // A failed start keeps the user on this page, with the reason in the error line.
  const review = async ({ id }: IncidentRow) => {
    if (await run(() => security.flow.start({ incidentId: id }))) openFlow();
  };
  /** Later kinds are shown by their own names. */
  const stateText = (status: string) =>
    status === "open" || status === "resolved" ? translate(`${texts}status.${status}`) : status;
  // Any status other than "resolved" keeps the review button, including one that stateText has no
  // translation for. The reasons are joined as they come, untranslated: ["a", "b"] shows as "a,
  // b".
  return (
    <SecuritySection
      title={translate(`${texts}title`)}
      description={translate(`${texts}description`)}
    >
      <SecurityRows
        rows={rows}
        missing={listError ? whyUnavailable("incidents", listError) : translate(`${texts}loading`)}
        empty={translate(`${texts}empty`)}
      >
        {(incident) => (
          <SecurityRow
            key={incident.id}
            icon={<IconTile size="md" icon={<ShieldAlert />} />}
            name={incident.reasons.join(", ")}
            lines={
              <p>
                {formatDateTime(Date.parse(incident.created_at))} · {stateText(incident.status)}
              </p>
            }
            actions={
              incident.status !== "resolved" && (
                <Button
                  variant="outline"
                  size="sm"
                  disabled={busy}
                  onClick={() => void review(incident)}
                >
                  {translate(`${texts}review`)}
                </Button>
              )
            }
          />
        )}
      </SecurityRows>
      <ErrorLine text={error} />
    </SecuritySection>
  );
}
