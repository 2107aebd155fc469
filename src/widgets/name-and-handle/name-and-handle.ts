/*
 * Holds the rules for display name, handle and bio as schemas that also tidy the text. Their
 * checks run in the order written, so lengths and handles are judged after trimming. Messages are
 * translated when a check fails and not when the module loads.
 */
import * as z from "zod/mini";
import { handleValidationKey, validateHandle } from "@/derived/handles/handle-rules";
import { translate } from "@/i18n/i18n";

export const NAME_LENGTH = 64;

const complaints = "ulmera.app.onboarding.validation";

/** A name is one line without gaps. */
export const displayNameSchema = z.string().check(
  z.trim(),
  z.overwrite((name) => name.replace(/\s+/g, " ")),
  z.minLength(1, { error: () => translate(`${complaints}.displayNameRequired`) }),
  z.maxLength(NAME_LENGTH, {
    error: () => translate(`${complaints}.displayNameMax`, { count: NAME_LENGTH }),
  }),
);

/**
 * Builds a handle schema that lets through whatever isOther accepts and leaves the rest to
 * validateHandle.
 */
const handleOr = (isOther: (text: string) => boolean) =>
  z.string().check(
    z.trim(),
    z.check((context) => {
      // The value is trimmed by now: three blanks arrive here as an empty text, which
      // optionalHandleSchema accepts.
      const fault = isOther(context.value) ? null : validateHandle(context.value);
      if (!fault) return;
      const message = translate(handleValidationKey(fault));
      context.issues.push({ code: "custom", message, input: context.value });
    }),
  );

export const handleSchema = handleOr(() => false);
/** Chats can do without. */
export const optionalHandleSchema = handleOr((text) => text === "");

export const BIO_LENGTH = 140;

/** What people and bots say about themselves; may be empty. */
export const bioSchema = z
  .string()
  .check(
    z.trim(),
    z.maxLength(BIO_LENGTH, { error: () => translate("ulmera.settings.profile.bioTooLong") }),
  );
