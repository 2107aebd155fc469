/*
 * Gives a group of operations its way to the service: `ask` builds the headers, sends through the
 * client and turns the answer into a result, and `tell` builds on it but keeps only the error.
 */
import type { ApiOperation } from "../api-paths";
import type { IamHttpClient } from "../http-client";
import type { IamOutcome, IamResult } from "../iam-error";
import { type OperationInput, operationResult } from "../operation";

/** What the groups of operations have in common: one request, its check, its result. */
export class ApiGroup {
  constructor(
    protected readonly client: IamHttpClient,
    protected readonly headers: () => Record<string, string>,
  ) {}

  protected async ask<Data>(
    operation: ApiOperation,
    input?: OperationInput,
    moreHeaders?: Record<string, string>,
  ): Promise<IamResult<Data>> {
    // The headers function runs for every request, so changed values are picked up; an entry in
    // `moreHeaders` wins over one of the same name.
    const headers = { ...this.headers(), ...moreHeaders };
    return operationResult(operation, await this.client.ask(operation, input, headers));
  }

  /** For operations without data. */
  protected async tell(operation: ApiOperation, input?: OperationInput): Promise<IamOutcome> {
    const { error } = await this.ask(operation, input);
    return { error };
  }
}
