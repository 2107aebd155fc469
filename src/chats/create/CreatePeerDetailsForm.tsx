/*
 * Collects the title, handle, description and picture of a new chat and sends them with the
 * invitees chosen a step earlier. The texts live in react-hook-form and the picture's file id in a
 * state beside it; both are reported to the parent on each change, so that a form mounted later
 * can start from them. A submit passes the schema, then the state of the handle check, then
 * submitNewChat, whose refusal is put on the field it names.
 */
import { zodResolver } from "@hookform/resolvers/zod";
import type { User } from "@proto/ulmera/v1/domain/user_pb";
import { useEffect, useEffectEvent, useState } from "react";
import { useForm, useWatch } from "react-hook-form";
import * as z from "zod/mini";
import { ulmera } from "@/client/current-client";
import { normalizeHandle } from "@/derived/handles/handle-rules";
import { handleStatusKey } from "@/derived/handles/handle-verdicts";
import { useHandleAvailability } from "@/derived/handles/use-handle-availability";
import { translate, useTranslate } from "@/i18n/i18n";
import { firstCharacter } from "@/text/characters";
import { CHAT_ABOUT_MAX, CHAT_TITLE_MAX } from "@/text/chat-limits";
import { Button } from "@/ui/controls/Button";
import { Field, FieldError, FieldLabel } from "@/ui/controls/Field";
import { Form } from "@/ui/controls/Form";
import { Input } from "@/ui/controls/Input";
import { Textarea } from "@/ui/controls/Textarea";
import { AvatarPicker } from "@/ui/peer/AvatarPicker";
import { HandleField } from "@/widgets/name-and-handle/HandleField";
import { optionalHandleSchema } from "@/widgets/name-and-handle/name-and-handle";
import { StepFooter } from "./CreatePeerStep";
import { InviteeStrip } from "./InviteeStrip";
import type { NewChatKind } from "./kinds";
import { type NewChatDetails, type NewChatValues, submitNewChat } from "./submit-new-chat";

/**
 * Trimming comes before the length check, so a title of three spaces becomes empty and is refused.
 * The message is a function, which translates it when the error arises and not when the module
 * loads.
 */
const schema = z.object({
  title: z
    .string()
    .check(
      z.trim(),
      z.minLength(1, { error: () => translate("ulmera.left.createPeer.titleRequired") }),
    ),
  handle: optionalHandleSchema,
  about: z.string().check(z.trim()),
});

type Props = {
  kind: NewChatKind;
  invitees: readonly User[];
  /** What was typed before the user went back a step or elsewhere. */
  details: NewChatDetails | null;
  /**
   * Called after mounting and after each change, with title and description as typed, not yet
   * trimmed.
   */
  onChange: (details: NewChatDetails) => void;
};

/** Name, address and picture of a chat to be made. */
export function CreatePeerDetailsForm({ kind, invitees, details, onChange }: Props) {
  const t = useTranslate();
  const [avatarFileId, setAvatarFileId] = useState(details?.avatarFileId ?? null);
  // Defaults count only at mount: details that come back through the parent don't overwrite what
  // is being typed.
  const form = useForm<NewChatValues>({
    resolver: zodResolver(schema),
    defaultValues: details ?? { title: "", handle: "", about: "" },
  });
  // The form state is a proxy that tracks what is read from it, so reading these during render is
  // what keeps them up to date.
  const { errors, isSubmitting, isSubmitted } = form.formState;
  const [title, handle, about] = useWatch({
    control: form.control,
    name: ["title", "handle", "about"],
  });
  // The flow passes a new onChange on every render. As a dependency of the effect it would report,
  // render the parent and report again without end.
  const keep = useEffectEvent(onChange);
  useEffect(
    () => keep({ title, handle, about, avatarFileId }),
    [title, handle, about, avatarFileId],
  );
  const check = useHandleAvailability(handle, null, null, true);
  // A handle waits for its answer here, or has a status with a message to show. A malformed one
  // such as "1st" doesn't hold up the button: the schema reports it on submit.
  const isHeldUp = check.status === "checking" || handleStatusKey(check.status) !== null;
  const namePlaceholder = t(`ulmera.left.createPeer.${kind}NamePlaceholder`);

  const submit = form.handleSubmit(async (values) => {
    // The button is disabled on the same condition; this stops a submit that comes another way.
    if (isHeldUp) return;
    const refusal = await submitNewChat({ ...values, kind, invitees, avatarFileId });
    // The field may also be the root, whose message stands above the button instead of beside an
    // input.
    if (refusal) form.setError(refusal.field, { message: refusal.message });
  });

  return (
    <Form noValidate onSubmit={submit} className="flex min-h-0 flex-1 flex-col">
      <div className="flex min-h-0 flex-1 flex-col gap-4 overflow-y-auto px-4 pt-2">
        <div className="flex flex-col items-center gap-2.5 py-1 text-center text-muted-foreground text-xs">
          <AvatarPicker
            client={ulmera()}
            size="xl"
            title={title.trim() || firstCharacter(namePlaceholder)}
            fileId={avatarFileId}
            onFile={setAvatarFileId}
          />
          {t("ulmera.left.createPeer.avatarHint")}
        </div>
        <Field invalid={errors.title !== undefined}>
          <FieldLabel>{t("ulmera.left.createPeer.titleLabel")}</FieldLabel>
          <Input
            autoComplete="off"
            maxLength={CHAT_TITLE_MAX}
            placeholder={namePlaceholder}
            {...form.register("title")}
          />
          <FieldError>{errors.title?.message}</FieldError>
        </Field>
        <HandleField
          label={t("ulmera.left.createPeer.handleLabel")}
          placeholder={t("ulmera.left.createPeer.handlePlaceholder")}
          hint={t("ulmera.left.createPeer.handleHint")}
          error={errors.handle?.message}
          check={check}
          isFrozen={false}
          {...form.register("handle")}
          value={handle}
          onChange={({ target }) =>
            form.setValue("handle", normalizeHandle(target.value), { shouldValidate: isSubmitted })
          }
        />
        {kind !== "group" && (
          <Field>
            <FieldLabel>{t("ulmera.left.createPeer.descriptionLabel")}</FieldLabel>
            <Textarea
              maxLength={CHAT_ABOUT_MAX}
              placeholder={t("ulmera.left.createPeer.descriptionPlaceholder")}
              {...form.register("about")}
            />
          </Field>
        )}
        <InviteeStrip kind={kind} invitees={invitees} />
      </div>
      <StepFooter>
        <FieldError className="mb-3 text-center text-sm">{errors.root?.message}</FieldError>
        <Button
          type="submit"
          disabled={isHeldUp}
          loading={isSubmitting}
          className="h-10 w-full max-sm:h-12"
        >
          {t(isSubmitting ? "ulmera.left.createPeer.creating" : "ulmera.common.actions.create")}
        </Button>
      </StepFooter>
    </Form>
  );
}
