/*
 * Checks both readings of an error: the sentence in a toast and the reason key in a message's
 * bubble. Small builders wrap a domain detail into an UlmeraError, and the tables pair each error
 * with what it must give. Toasts are compared as finished Russian text, so the plural forms and
 * the rounding of times are checked with them.
 */
import { create, type MessageInitShape } from "@bufbuild/protobuf";
import { ChatPermission } from "@proto/ulmera/v1/domain/chat_pb";
import { DomainErrorSchema } from "@proto/ulmera/v1/domain/err_pb";
import { afterAll, afterEach, beforeAll, expect, test, vi } from "vitest";
import { setLanguage } from "@/i18n/i18n";
import { StatusCode } from "@/wire/status-error";
import { UlmeraError } from "@/wire/ulmera-error";
import { errorToastText } from "./error-texts";
import { failedReasonOf } from "./failed-reason";

type Detail = MessageInitShape<typeof DomainErrorSchema>["detail"];
/**
 * The status code is the same for all of these, so only the detail can make their texts differ.
 */
const refusal = (detail: Detail) =>
  new UlmeraError(StatusCode.FailedPrecondition, "", create(DomainErrorSchema, { detail }));
const rateLimit = (retryAfterSeconds: number) =>
  refusal({ case: "rateLimit", value: { retryAfterSeconds } });
const floodWait = (retryAfterSeconds: number) =>
  refusal({
    case: "timeline",
    value: { kind: { case: "floodWait", value: { retryAfterSeconds } } },
  });
const needs = (required: ChatPermission) =>
  refusal({
    case: "chat",
    value: { kind: { case: "permissionDenied", value: { required } } },
  });

beforeAll(() => setLanguage("ru"));
afterAll(() => setLanguage("en"));
// Otherwise the offline `navigator` would turn later errors without a scope into network failures.
afterEach(() => vi.unstubAllGlobals());

// The 3290 seconds are 54.8 minutes, told as 55. Permission 99 has no name, so the general
// sentence stands in, and `handle` has no entry among the texts at all.
test.each([
  ["Слишком часто — подождите немного", rateLimit(0)],
  ["Слишком часто — повторите через 3 секунды", rateLimit(3)],
  ["Слишком часто — повторите через 0 секунд", floodWait(0)],
  ["Слишком часто — повторите через 55 мин", rateLimit(3290)],
  ["Нет права «Создавать события»", needs(ChatPermission.MANAGE_EVENTS)],
  ["Недостаточно прав в этом чате", needs(99 as ChatPermission)],
  ["В этом чате так нельзя", refusal({ case: "chat", value: {} })],
  ["Что-то пошло не так — попробуйте ещё раз", refusal({ case: "handle", value: {} })],
  ["Нет связи с сервером — проверьте интернет", new UlmeraError(StatusCode.Unavailable, "")],
  ["Что-то пошло не так — попробуйте ещё раз", new TypeError("x is undefined")],
])("%s", (text, error) => {
  expect(errorToastText(error)).toBe(text);
});

// `Internal` isn't a code of a lost line, so only the stubbed `onLine` can lead to this text.
test("without a network every unexplained failure is the network's", () => {
  vi.stubGlobal("navigator", { onLine: false });
  expect(errorToastText(new UlmeraError(StatusCode.Internal, ""))).toContain("Нет связи");
});

test.each([
  ["floodWait", floodWait(7)],
  ["permissionDenied", needs(ChatPermission.BAN)],
  ["invalid", refusal({ case: "validation", value: {} })],
  ["generic", refusal({ case: "chat", value: {} })],
  ["generic", new UlmeraError(StatusCode.Internal, "")],
])("a refused message gives its reason: %s", (reason, error) => {
  const key = `ulmera.middle.bubble.failedReasons.${reason}`;
  expect(failedReasonOf(error)).toMatchObject({ key });
});
