/*
 * Signs in by password, mail link or phone code with one form whose `method` decides the schema,
 * the fields, the texts and the credentials sent. `signIn` starts a flow with them: it either
 * completes at once or continues on the flow page. What is typed as identifier is kept in
 * `typed.address`, which the other forms draw on too. `LoginPage` mounts this form only when there
 * is at least one method to offer.
 */
import { zodResolver } from "@hookform/resolvers/zod";
import { KeyRound, Mail, MessageSquare } from "lucide-react";
import { useState } from "react";
import { useForm } from "react-hook-form";
import { Link } from "react-router";
import { currentLanguage, useTranslate } from "@/i18n/i18n";
import { trackAnalytics } from "@/identity/analytics";
import type { RegistrationMode, SignInMethod } from "@/identity/api/config-api";
import { authRedirectUrl } from "@/identity/auth-urls";
import type { AuthFlowStart } from "@/identity/flows/auth-flow";
import { iamClient } from "@/identity/identity";
import { Button } from "@/ui/controls/Button";
import { DownloadAppButtons } from "@/widgets/install-app/DownloadAppButtons";
import {
  AuthPageShell,
  authRoute,
  FlowErrorText,
  FormField,
  useFlowRequest,
  useGo,
} from "../frame/entry";
import { loginSchema } from "../schemas";
import { typed, useLastTyped } from "../typed";
import { identifierFieldProps, type ProofMethod, proofMethods } from "./sign-in-methods";

type Values = { identifier: string; password: string };

/**
 * The strings are tails of keys under `ulmera.auth.login`. `as const` keeps them literal, so that
 * the composed keys can be checked by type. A new proof method needs an entry here, or looking it
 * up fails.
 */
const texts = {
  password: { subtitle: "subtitle", choose: "methods.password", Icon: KeyRound },
  magic_link: { subtitle: "magicLinkSubtitle", choose: "methods.magicLink", Icon: Mail },
  phone_otp: { subtitle: "phoneOtpSubtitle", choose: "methods.phoneOtp", Icon: MessageSquare },
} as const;

/**
 * Files the one identifier under the name that the method calls for. With "555" typed, `phone_otp`
 * gives `{ phone: "555" }` and `magic_link` gives `{ email: "555" }`; only `password` sends the
 * password as well.
 */
function credentialsOf(
  method: ProofMethod,
  { identifier, password }: Values,
): Partial<AuthFlowStart> {
  if (method === "password") return { email: identifier, password };
  return method === "magic_link" ? { email: identifier } : { phone: identifier };
}

type Props = { enabled: readonly SignInMethod[]; registration: RegistrationMode | undefined };

export function LoginForm({ enabled, registration }: Props) {
  const translate = useTranslate();
  const go = useGo();
  const { send, isBusy, errorText } = useFlowRequest({ canStepUp: true });
  const methods = proofMethods(enabled);
  // The first usable method is preselected. This is read once, on mount: a later change of
  // `enabled` alters the choices offered but not the current selection.
  const [method, setMethod] = useState<ProofMethod>(methods[0] ?? "password");
  const isByPassword = method === "password";
  // The resolver is made anew on each render, so after a change of method the form is checked by
  // the rules of the new one. The identifier starts with the raw remembered value, as it need not
  // be a mail address.
  const form = useForm<Values>({
    resolver: zodResolver(loginSchema(isByPassword)),
    defaultValues: { identifier: typed.address.get(), password: "" },
  });
  useLastTyped(() => form.setValue("identifier", typed.address.get()));
  const { errors } = form.formState;

  // An address is no use as a phone number, so both fields are emptied, and `reset` clears old
  // errors too. It does not fire the field's `onChange`, so `typed.address` keeps its value. The
  // identifier field stays mounted across methods and can take the focus right away.
  const choose = (other: ProofMethod) => {
    setMethod(other);
    form.reset({ identifier: "", password: "" });
    form.setFocus("identifier");
  };

  const signIn = form.handleSubmit(async (values) => {
    const state = await send(() =>
      iamClient.flow.start({
        kind: "signin",
        method,
        ...credentialsOf(method, values),
        redirectTo: authRedirectUrl(authRoute("/flow")),
        locale: currentLanguage(),
      }),
    );
    // A completed flow has no further step to show, so only the event is recorded and no
    // navigation happens here. A state with another status continues on the flow page; no state
    // means failure, and the form stays with its error.
    if (state?.status === "completed") trackAnalytics("login");
    else if (state) go("/flow");
  });

  // Only the password method lets the enabled methods shape its identifier field. The other two
  // have a fixed input type.
  const identifierProps = {
    password: identifierFieldProps(enabled, translate),
    magic_link: {
      type: "email",
      placeholder: translate("ulmera.auth.login.emailPlaceholder"),
      autoComplete: "email",
    },
    phone_otp: {
      type: "tel",
      placeholder: translate("ulmera.auth.login.phonePlaceholder"),
      autoComplete: "tel",
    },
  }[method];

  return (
    <AuthPageShell
      subtitle={translate(`ulmera.auth.login.${texts[method].subtitle}`)}
      onSubmit={signIn}
      actions={
        <>
          <Button type="submit" size="lg" loading={isBusy}>
            {translate(isByPassword ? "ulmera.auth.login.submit" : "ulmera.auth.login.sendCode")}
          </Button>
          <DownloadAppButtons size="lg" stretch />
          <OtherMethods methods={methods.filter((other) => other !== method)} onChoose={choose} />
          {registration !== "closed" && <RegisterLine mode={registration} />}
        </>
      }
    >
      <FormField
        {...identifierProps}
        {...form.register("identifier", {
          // Given as an option of `register`, this runs alongside the form's own handler. As a
          // plain `onChange` prop after the spread it would replace that handler, and the form
          // would miss the input.
          onChange: (event) => typed.address.set(event.target.value),
        })}
        autoFocus
        error={errors.identifier}
      />
      {isByPassword && (
        <>
          <FormField
            placeholder={translate("ulmera.auth.login.passwordPlaceholder")}
            type="password"
            autoComplete="current-password"
            {...form.register("password")}
            error={errors.password}
          />
          <Button variant="link" asChild className="self-end">
            <Link to={authRoute("/forgot-password")}>
              {translate("ulmera.auth.login.forgotPassword")}
            </Link>
          </Button>
        </>
      )}
      <FlowErrorText text={errorText} isRetrying={isBusy} />
    </AuthPageShell>
  );
}

type OtherMethodsProps = {
  methods: readonly ProofMethod[];
  onChoose: (method: ProofMethod) => void;
};

function OtherMethods({ methods, onChoose }: OtherMethodsProps) {
  const translate = useTranslate();
  // The caller has already removed the current method, so with a single one enabled nothing is
  // left, and no empty row is drawn.
  if (methods.length === 0) return null;
  return (
    <div className="-mx-2.5 flex flex-wrap justify-center gap-1">
      {methods.map((method) => {
        const { Icon, choose } = texts[method];
        return (
          <Button
            key={method}
            variant="ghost"
            className="px-2.5 text-muted-foreground text-[0.8125rem] hover:text-foreground"
            onClick={() => onChoose(method)}
          >
            <Icon />
            {translate(`ulmera.auth.login.${choose}`)}
          </Button>
        );
      })}
    </div>
  );
}

/** The foot of the card: the way to an account. */
function RegisterLine({ mode }: { mode: RegistrationMode | undefined }) {
  const translate = useTranslate();
  // The mode changes only the wording; the link is the same. An undefined mode counts as open
  // registration here, because the caller leaves this line out for `closed` alone.
  const label = mode === "request_access" ? "requestAccess" : "register";
  return (
    <p className="-mx-5 mt-2 flex flex-wrap justify-center gap-x-1 border-border/70 border-t px-5 pt-5 text-muted-foreground sm:-mx-7.5">
      {translate("ulmera.auth.login.noAccount")}
      <Button variant="link" asChild>
        <Link to={authRoute("/register")}>{translate(`ulmera.auth.login.${label}`)}</Link>
      </Button>
    </p>
  );
}
