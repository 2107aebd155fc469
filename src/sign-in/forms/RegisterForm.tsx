/*
 * Starts a signup flow from an address, an invite code where needed, and the required consents.
 * The public configuration decides which documents are listed and whether the code is mandatory,
 * and the schema is rebuilt from both on each render. Address and code can come from the link or
 * from what was typed earlier, and typing updates the shared `typed` values. A start that does not
 * complete at once continues on the flow page.
 */
import { zodResolver } from "@hookform/resolvers/zod";
import { useState } from "react";
import { Controller, useForm, useWatch } from "react-hook-form";
import { Link } from "react-router";
import { currentLanguage, useTranslate } from "@/i18n/i18n";
import { trackAnalytics } from "@/identity/analytics";
import { authRedirectUrl, inviteCodeFromUrl, queryParamFromUrl } from "@/identity/auth-urls";
import { iamClient } from "@/identity/identity";
import { usePublicConfig } from "@/identity/public-config";
import { Button } from "@/ui/controls/Button";
import { consentDocKey, consentDocsForLocale } from "@/widgets/legal/consent-documents";
import {
  AuthPageShell,
  authRoute,
  ConsentList,
  type Consents,
  FlowErrorText,
  FormField,
  useFlowRequest,
  useGo,
} from "../frame/entry";
import { registerSchema } from "../schemas";
import { typed, typedEmail, useLastTyped } from "../typed";

type Values = { email: string; inviteCode: string; consents: Consents };

/**
 * The link takes precedence over the remembered address, which is used only when the query has
 * none.
 */
const knownEmail = () => queryParamFromUrl("email") ?? typedEmail();

export function RegisterForm() {
  const translate = useTranslate();
  const go = useGo();
  const { send, isBusy, errorText } = useFlowRequest({ canStepUp: false });
  const { config, isLoading } = usePublicConfig();
  // Until the configuration arrives this list is empty. The submit button waits for `isLoading`,
  // so that nobody registers before the documents are known.
  const documents = consentDocsForLocale(
    config?.consents?.documents ?? [],
    currentLanguage(),
    (document) => document.required === true,
  );
  const needsInvite = config?.registration?.mode === "invite_only";

  const schema = registerSchema(documents.map(consentDocKey), needsInvite);
  // `onTouched` checks a field first when it loses focus and from then on at each change. As for
  // the address, a code from the link wins over one typed earlier.
  const form = useForm<Values>({
    resolver: zodResolver(schema),
    mode: "onTouched",
    defaultValues: {
      email: knownEmail(),
      inviteCode: inviteCodeFromUrl() ?? typed.inviteCode.get(),
      consents: {},
    },
  });
  useLastTyped(() => form.setValue("email", knownEmail()));
  // Nobody is told off for a field that they only passed through.
  const { errors, dirtyFields } = form.formState;
  // A code known from the start opens the field at once, so it is never sent unseen. The field
  // does not close again when emptied, and `needsInvite` shows it regardless of this value.
  const [hasInvite, setHasInvite] = useState(() => form.getValues("inviteCode") !== "");
  // What the form has to hold changes with the configuration: the form's own verdict would be old.
  const isValid = schema.safeParse(useWatch({ control: form.control })).success;

  const register = form.handleSubmit(async ({ email, inviteCode }) => {
    // The code is trimmed first: " AB12 " becomes "AB12", and blanks alone become empty and fall
    // through to the code in the link, then to `undefined`. The consents are built from
    // `documents`, not from the ticks, because the ticks hold no versions; the schema was given
    // the keys of those same documents. With no documents the property is `undefined` rather than
    // an empty list.
    const state = await send(() =>
      iamClient.flow.start({
        kind: "signup",
        email,
        inviteToken: inviteCode.trim() || inviteCodeFromUrl() || undefined,
        redirectTo: authRedirectUrl(authRoute("/flow")),
        locale: currentLanguage(),
        consents:
          documents.length > 0
            ? documents.map(({ key, version }) => ({ key, version }))
            : undefined,
      }),
    );
    // As in `LoginForm`, a flow completed at once is only recorded, another state leads to the
    // flow page, and without a state the form stays.
    if (state?.status === "completed") trackAnalytics("register");
    else if (state) go("/flow");
  });

  return (
    <AuthPageShell
      subtitle={translate(
        needsInvite ? "ulmera.auth.register.inviteOnlySubtitle" : "ulmera.auth.register.subtitle",
      )}
      onSubmit={register}
      actions={
        <>
          <Button type="submit" size="lg" loading={isBusy} disabled={isLoading || !isValid}>
            {translate("common.actions.next")}
          </Button>
          <Button asChild variant="ghost" size="lg">
            <Link to={authRoute("/auth")}>{translate("common.actions.back")}</Link>
          </Button>
        </>
      }
    >
      <FormField
        type="email"
        autoComplete="email"
        placeholder={translate("ulmera.auth.register.emailPlaceholder")}
        {...form.register("email", { onChange: (event) => typed.address.set(event.target.value) })}
        autoFocus
        error={dirtyFields.email ? errors.email : undefined}
      />
      {needsInvite || hasInvite ? (
        <FormField
          autoComplete="off"
          autoCapitalize="none"
          spellCheck={false}
          className="font-mono"
          placeholder={translate("ulmera.auth.register.inviteCodePlaceholder")}
          {...form.register("inviteCode", {
            // Remembering the code lets it return when the form is mounted again without one in
            // the link.
            onChange: (event) => typed.inviteCode.set(event.target.value),
          })}
          error={dirtyFields.inviteCode ? errors.inviteCode : undefined}
        />
      ) : (
        <Button variant="link" className="self-start" onClick={() => setHasInvite(true)}>
          {translate("ulmera.auth.register.haveInviteCode")}
        </Button>
      )}
      {documents.length > 0 && (
        // One field for all: a version with a dot would read as a path into the form.
        <Controller
          control={form.control}
          name="consents"
          render={({ field: { value, onChange } }) => (
            <ConsentList
              title={translate("ulmera.auth.register.consentsTitle")}
              documents={documents.map((document) => [consentDocKey(document), document])}
              accepted={value}
              onChange={onChange}
            />
          )}
        />
      )}
      <FlowErrorText text={errorText} isRetrying={isBusy} />
    </AuthPageShell>
  );
}
