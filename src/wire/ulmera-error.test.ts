/*
 * Checks how anything thrown is turned into the client's one error, and how the service's own
 * error is dug out of a status.
 */
import { create, toBinary } from "@bufbuild/protobuf";
import { AnySchema, anyPack } from "@bufbuild/protobuf/wkt";
import { ChatSchema } from "@proto/ulmera/v1/domain/chat_pb";
import { type DomainError, DomainErrorSchema } from "@proto/ulmera/v1/domain/err_pb";
import { expect, test } from "vitest";
import { WsStatusError } from "./status-error";
import { UlmeraError } from "./ulmera-error";

/**
 * Wraps a domain error the way a status carries it: packed into an Any, then serialized.
 */
const packed = (detail: DomainError["detail"]) =>
  toBinary(AnySchema, anyPack(DomainErrorSchema, create(DomainErrorSchema, { detail })));

test("the domain error is found behind details of another type and broken ones", () => {
  // A readable Any of the wrong type, which unpacks to nothing, so the search goes on.
  const foreign = toBinary(AnySchema, anyPack(ChatSchema, create(ChatSchema)));
  const untilMs = 1_800_000_000_000n;
  const cooldown = create(DomainErrorSchema, {
    detail: { case: "handle", value: { kind: { case: "cooldown", value: { untilMs } } } },
  });
  // The single byte 255 announces a continuation that doesn't come, so parsing it throws; the
  // detail after it must still be found.
  const status = new WsStatusError(9, "wait", [
    foreign,
    Uint8Array.of(255),
    packed(cooldown.detail),
  ]);
  const error = UlmeraError.from(status);
  expect([error.code, error.scope, error.kind]).toEqual([9, "handle", "cooldown"]);
  expect(error.handleCooldownUntilMs).toBe(Number(untilMs));
  expect(error.retryAfterSeconds).toBeNull();
  expect(error.cause).toBe(status);
  // An error that was converted before passes through as the same object, not wrapped again.
  expect(UlmeraError.from(error)).toBe(error);
});

test("whatever is thrown becomes an error with a message", () => {
  expect(UlmeraError.from("gone")).toMatchObject({ code: 2, message: "gone", domain: null });
  expect(UlmeraError.from(new Error("boom"))).toMatchObject({ message: "boom", scope: null });
});
