import { iamApi } from "../api-paths";
import { clientHeaders } from "../client-identity";
import type { IamHttpClient } from "../http-client";
import type { IamResult } from "../iam-error";
import { operationResult } from "../operation";

export type SignInMethod = "password" | "email" | "username" | "phone" | "magic_link";
export type RegistrationMode = "open" | "invite_only" | "request_access" | "closed";

export type ConsentDocument = {
  key?: string;
  version?: string;
  locale?: string;
  title?: string;
  url?: string | null;
  body?: string | null;
  required?: boolean;
};

/** What the service tells everybody: how to sign in, who may register, which edition this is. */
export type PublicConfig = {
  methods?: SignInMethod[];
  registration?: { mode?: RegistrationMode };
  metadata?: { distribution?: string; cycle?: string };
  consents?: { documents?: ConsentDocument[] };
};

export class IamConfigApi {
  /** The last configuration fetched. */
  current: PublicConfig | null = null;

  constructor(
    private readonly client: IamHttpClient,
    private readonly identity: { clientId: string; environment?: string },
  ) {}

  /** Asks the service once, or again when forced; an error leaves what is there. */
  async getPublicConfig(force = false): Promise<IamResult<PublicConfig | null>> {
    if (this.current && !force) return { data: this.current, error: null };
    const headers = clientHeaders(this.identity);
    const answer = await this.client.ask(iamApi.config.getPublicConfig, undefined, headers);
    const result = operationResult<PublicConfig | null>(iamApi.config.getPublicConfig, answer);
    if (!result.error) this.current = result.data;
    return result;
  }
}
