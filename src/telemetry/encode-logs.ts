import { ProtobufLogsSerializer } from "@opentelemetry/otlp-transformer";
import type { ReadableLogRecord } from "@opentelemetry/sdk-logs";

/** A module of its own, for those who load it late. */
export const encodeLogs = (records: ReadableLogRecord[]): Uint8Array | undefined =>
  ProtobufLogsSerializer.serializeRequest(records);
