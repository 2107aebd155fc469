/*
 * Lists the devices of the account and lets the user trust the current one, take trust back or
 * revoke a device. Trusting goes through the security flow, which is started with the device's id
 * and then opened. The other two actions are sent directly after a question, and the list is then
 * loaded again. All rows share one runner, so a single running action disables all their buttons.
 */
import { MonitorSmartphone } from "lucide-react";
import { useTranslate } from "@/i18n/i18n";
import type { DeviceRow } from "@/identity/api/security-api";
import { iamClient } from "@/identity/identity";
import { useBusyRunner } from "@/identity/use-busy-runner";
import { formatDateTime } from "@/text/dates";
import { Button } from "@/ui/controls/Button";
import { IconTile } from "@/ui/controls/IconTile";
import { ErrorLine, SecurityRow, SecurityRows, SecuritySection, Tag } from "./SecuritySection";
import { whyUnavailable } from "./unavailable";
import { useList } from "./use-list";
import { useOpenSecurityFlow } from "./use-open-security-flow";

const texts = "ulmera.settings.security.devices.";
const { security } = iamClient;
/**
 * Asks for 50 rows at most, and nothing here fetches more. Being made once for the module, it
 * stays the same function between renders.
 */
const listDevices = () => security.listDevices({ limit: 50 });

/** Browsers and apps that the service knows again, and whether it trusts them. */
export function SecurityDevicesSection() {
  const translate = useTranslate();
  const { rows, error: listError, reload } = useList(listDevices);
  const { busy, error, run } = useBusyRunner();
  const openFlow = useOpenSecurityFlow();
  // The flow opens only if its start succeeded; otherwise the page stays and the error line tells
  // why. No question comes first, unlike with the two actions below.
  const trust = async ({ id }: DeviceRow) => {
    if (await run(() => security.flow.start({ deviceId: id }))) openFlow();
  };
  // The action is both what is sent and a part of the text key: "revoke" asks with
  // "revokeConfirmPrompt". A further action would need a text named in the same way.
  const update = async ({ id }: DeviceRow, action: "revoke" | "untrust") => {
    const isMeant = confirm(translate(`${texts}${action}ConfirmPrompt`));
    // The checks run from left to right: a refusal sends nothing, and a failed update skips the
    // reload.
    if (isMeant && (await run(() => security.updateDevice(id, { action })))) await reload();
  };
  // An error of the list is explained in the place of the rows by whyUnavailable, so the error
  // line below is left to the actions.
  return (
    <SecuritySection
      title={translate(`${texts}title`)}
      description={translate(`${texts}description`)}
    >
      <SecurityRows
        rows={rows}
        missing={listError ? whyUnavailable("devices", listError) : translate(`${texts}loading`)}
        empty={translate(`${texts}empty`)}
      >
        {(device) => (
          <Device
            key={device.id}
            device={device}
            isBusy={busy}
            onTrust={() => void trust(device)}
            onUpdate={(action) => void update(device, action)}
          />
        )}
      </SecurityRows>
      <ErrorLine text={error} />
    </SecuritySection>
  );
}

type DeviceProps = {
  device: DeviceRow;
  isBusy: boolean;
  onTrust: () => void;
  /**
   * The row only reports the choice; the question and the request are up to the section.
   */
  onUpdate: (action: "revoke" | "untrust") => void;
};

function Device({ device, isBusy, onTrust, onUpdate }: DeviceProps) {
  const translate = useTranslate();
  const { name, current, revoked, trusted_until, last_seen_at } = device;
  // Takes a string only, so the callers check first that the time is there.
  const time = (text: string) => ({ datetime: formatDateTime(Date.parse(text)) });
  // The order matters: a revoked device is shown as revoked even if it still has a trusted_until.
  // What is neither revoked nor trusted counts as recognized.
  const state = revoked ? (
    <Tag tone="quiet">{translate(`${texts}revoked`)}</Tag>
  ) : trusted_until ? (
    <Tag tone="good">{translate(`${texts}trustedUntil`, time(trusted_until))}</Tag>
  ) : (
    <Tag tone="quiet">{translate(`${texts}recognized`)}</Tag>
  );
  // A revoked device has no buttons, and each other one can be revoked. A trusted device can also
  // lose its trust, while gaining it is offered only for the current device without a
  // trusted_until.
  return (
    <SecurityRow
      icon={<IconTile size="md" icon={<MonitorSmartphone />} />}
      name={name || translate(`${texts}unnamed`)}
      badges={
        <>
          {current && <Tag tone="own">{translate(`${texts}thisDevice`)}</Tag>}
          {state}
        </>
      }
      lines={last_seen_at && <p>{translate(`${texts}lastSeen`, time(last_seen_at))}</p>}
      actions={
        !revoked && (
          <>
            {current && !trusted_until && (
              <Button variant="outline" size="sm" disabled={isBusy} onClick={onTrust}>
                {translate(`${texts}trust`)}
              </Button>
            )}
            {trusted_until && (
              <Button
                variant="ghost"
                size="sm"
                disabled={isBusy}
                onClick={() => onUpdate("untrust")}
              >
                {translate(`${texts}untrust`)}
              </Button>
            )}
            <Button
              variant="ghost"
              size="sm"
              disabled={isBusy}
              onClick={() => onUpdate("revoke")}
              className="text-destructive-text"
            >
              {translate(`${texts}revoke`)}
            </Button>
          </>
        )
      }
    />
  );
}
