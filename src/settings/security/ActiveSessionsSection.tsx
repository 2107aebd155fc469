/*
 * Lists the sessions of the account and ends a single one or the others on request. Both ways go
 * through the same steps: a question, the revocation inside the busy runner, and a reload of the
 * list after a success. The rows come from useList, whose error is kept apart from that of the
 * runner, since a list can be on show while an action on it fails.
 */
import { useTranslate } from "@/i18n/i18n";
import type { SessionRow } from "@/identity/api/account-api";
import { identityErrorText } from "@/identity/error-text";
import type { IamOutcome } from "@/identity/iam-error";
import { iamClient } from "@/identity/identity";
import { useBusyRunner } from "@/identity/use-busy-runner";
import { describeUserAgent } from "@/lib/user-agent";
import { formatDateTime } from "@/text/dates";
import { Button } from "@/ui/controls/Button";
import { IconTile } from "@/ui/controls/IconTile";
import { BrandIcon } from "./BrandIcon";
import { ErrorLine, SecurityRow, SecurityRows, SecuritySection, Tag } from "./SecuritySection";
import { useList } from "./use-list";
import { browserIconFromUserAgent, deviceIconFromUserAgent } from "./user-agents";

const texts = "ulmera.settings.security.sessions.";
const { account } = iamClient;
/**
 * Made once for the module, so useList gets the same function with each render. The arrow also
 * keeps account as the receiver of the call.
 */
const listSessions = () => account.listSessions();

/** Where the user is signed in, and the way to end it there. */
export function ActiveSessionsSection() {
  const translate = useTranslate();
  const { rows, error: listError, reload } = useList(listSessions);
  const { busy, error, run } = useBusyRunner();
  // Takes the revocation as a function, so nothing is sent before the question has been answered
  // with yes. After a failure the rows stay as they are and only the error line changes.
  const end = async (question: string, revoke: () => Promise<IamOutcome>) => {
    if (confirm(question) && (await run(revoke))) await reload();
  };
  const endOthers = () =>
    end(translate(`${texts}revokeOthersConfirmPrompt`), () => account.revokeAllSessions(true));
  const endOne = ({ id }: SessionRow) =>
    end(translate(`${texts}revokeConfirmPrompt`), () => account.revokeSession(id));
  // Ending the others is offered from two rows up, as a single row leaves no other to end. When
  // the list fails, the missing text is empty because the error line below already gives the
  // reason; an error of an action goes before it.
  return (
    <SecuritySection
      title={translate(`${texts}title`)}
      description={translate(`${texts}description`)}
      action={
        rows &&
        rows.length > 1 && (
          <Button variant="destructive" size="sm" disabled={busy} onClick={() => void endOthers()}>
            {translate(`${texts}revokeOthers`)}
          </Button>
        )
      }
    >
      <SecurityRows
        rows={rows}
        missing={listError ? "" : translate(`${texts}loading`)}
        empty={translate(`${texts}noSessions`)}
      >
        {(session) => (
          <Session
            key={session.id}
            session={session}
            isBusy={busy}
            onEnd={() => void endOne(session)}
          />
        )}
      </SecurityRows>
      <ErrorLine text={error || (listError ? identityErrorText(listError) : "")} />
    </SecuritySection>
  );
}

/**
 * isBusy belongs to the whole section: one running revocation disables the buttons of all rows.
 */
type SessionProps = { session: SessionRow; isBusy: boolean; onEnd: () => void };

function Session({ session, isBusy, onEnd }: SessionProps) {
  const translate = useTranslate();
  const { device_name, user_agent, ip, last_active_at, current } = session;
  // A null in the row becomes undefined here, so the helpers below get either a string or
  // undefined.
  const userAgent = user_agent ?? undefined;
  // A browser without a brand icon leaves the large tile to the device icon, which also stands
  // small beside the IP.
  const browser = browserIconFromUserAgent(userAgent);
  // Needs its capital letter, since JSX takes a lower-case name for an HTML tag.
  const DeviceIcon = deviceIconFromUserAgent(userAgent);
  // An empty device_name or ip counts as missing, like null, and gets its fallback text. The
  // current session carries a tag and has no button to end it.
  return (
    <SecurityRow
      icon={<IconTile size="md" icon={browser ? <BrandIcon icon={browser} /> : <DeviceIcon />} />}
      name={device_name || describeUserAgent(userAgent)}
      badges={current && <Tag tone="own">{translate(`${texts}thisDevice`)}</Tag>}
      lines={
        <>
          <p className="flex items-center gap-1">
            <DeviceIcon className="size-3" />
            {ip || translate(`${texts}unknownIP`)}
          </p>
          {last_active_at && (
            <p>
              {translate(`${texts}activeAt`, {
                datetime: formatDateTime(Date.parse(last_active_at)),
              })}
            </p>
          )}
        </>
      }
      actions={
        !current && (
          <Button variant="ghost" size="sm" disabled={isBusy} onClick={onEnd}>
            {translate(`${texts}revoke`)}
          </Button>
        )
      }
    />
  );
}
