/*
 * Lists incidents and devices and changes devices, keeping the local sign-in in step with the
 * answers. Requests use the client and headers of the `auth` object, which is also told about a
 * new device token and about sessions that ended with a device. These follow-ups are awaited
 * before the result is returned, so a caller sees the result once they are done.
 */
import { iamApi } from "../api-paths";
import { IamSecurityFlow } from "../flows/security-flow";
import type { IamResult } from "../iam-error";
import type { IamAuthClient } from "../session/iam-auth-client";
import type { IamClientOptions } from "../session/session-keeper";
import { ApiGroup } from "./api-group";

const api = iamApi.security;

export type DeviceRow = {
  id: string;
  name?: string | null;
  current: boolean;
  revoked: boolean;
  last_seen_at?: string | null;
  trusted_until?: string | null;
};
export type IncidentRow = {
  id: string;
  reasons: string[];
  created_at: string;
  status: string;
};
/**
 * Both the data and the rows inside it can be missing without an error, so callers need a fallback
 * for each.
 */
type Rows<Row> = Promise<IamResult<{ data?: Row[] } | null>>;

/** Devices that the service recognises, and events that look like somebody else's. */
export class IamSecurityApi extends ApiGroup {
  readonly flow: IamSecurityFlow;

  constructor(
    private readonly options: IamClientOptions,
    private readonly auth: IamAuthClient,
  ) {
    super(auth.client, auth.headers);
    this.flow = new IamSecurityFlow(options, auth);
  }

  listIncidents(query: { limit?: number } = {}): Rows<IncidentRow> {
    return this.ask(api.listIncidents, query);
  }

  getIncident(incidentId: string): Promise<IamResult<unknown>> {
    return this.ask(api.getIncident, { incidentId });
  }

  listDevices(query: { limit?: number } = {}): Rows<DeviceRow> {
    return this.ask(api.listDevices, query);
  }

  /** The service then knows this device by the token that comes back. */
  async registerDevice(
    name = this.options.deviceName ?? "",
  ): Promise<IamResult<{ id?: string; device_token?: string } | null>> {
    const result = await this.ask<{ device_token?: string } | null>(api.registerDevice, { name });
    const token = result.data?.device_token;
    // A failed request or an answer without a token leaves the remembered device as it was.
    if (token) await this.auth.rememberSecurityDevice(token);
    return result;
  }

  /** Signs this tab out when its session ended with the device. */
  async updateDevice(
    deviceId: string,
    body: { action: "revoke" | "untrust" },
  ): Promise<IamResult<{ session_ids?: string[]; current?: boolean } | null>> {
    const result = await this.ask<{ session_ids?: string[]; current?: boolean } | null>(
      api.updateDevice,
      { deviceId, ...body },
    );
    // "untrust" leaves the local session alone, and so does a revocation that brought no data.
    if (body.action === "revoke" && result.data) {
      // Missing fields count as no ended sessions and not the current device, so an incomplete
      // answer claims nothing about this tab.
      const { session_ids = [], current = false } = result.data;
      await this.auth.clearRevokedSecuritySession(session_ids, current);
    }
    return result;
  }
}
