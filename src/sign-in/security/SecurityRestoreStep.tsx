/*
 * Shows the measures for securing an account again, each only while the service lists its action.
 * Every measure sends its own request and keeps its own input, while all of them share the busy
 * flag and runner of the page. Setting a phone takes two actions: one sends the number, the other
 * confirms it with a code.
 */
import { useState } from "react";
import { useTranslate } from "@/i18n/i18n";
import type { SecurityFlowAction } from "@/identity/flows/security-flow-state";
import { iamClient } from "@/identity/identity";
import { Field, FieldLabel } from "@/ui/controls/Field";
import { Input } from "@/ui/controls/Input";
import { FormField, OtpCodeInput } from "../frame/entry";
import { ActionButton, ActionForm, type BlockProps, Hint } from "./block";

/** Offers everything that keeps others out from now on; what is done disappears. */
export function SecurityRestoreStep({ state, ...running }: BlockProps) {
  const translate = useTranslate();
  // The blocks keep no record of what is done; they follow the list in the current state.
  const offers = (action: SecurityFlowAction) => state.next_actions.includes(action);
  const { flow } = iamClient.security;
  // Without a list of revoked sessions the hint counts 0. The finishing button is secondary while
  // "set_password" is also offered, and becomes the main one when that action is gone.
  return (
    <div className="flex flex-col gap-5">
      <Hint>
        {translate("ulmera.security.restore.revoked", {
          count: state.revoked_session_ids?.length ?? 0,
        })}
      </Hint>
      {offers("set_password") && <NewPassword {...running} />}
      {offers("begin_passkey") && (
        <ActionButton {...running} variant="outline" action={() => flow.registerRecoveryPasskey()}>
          {translate("ulmera.security.restore.newPasskey")}
        </ActionButton>
      )}
      {offers("set_phone") && <NewPhone {...running} />}
      {offers("verify_phone") && <PhoneCode state={state} {...running} />}
      {offers("complete_recovery") && (
        <ActionButton
          {...running}
          // One button at a time is the main one.
          variant={offers("set_password") ? "secondary" : "default"}
          action={() => flow.submit("complete_recovery")}
        >
          {translate("ulmera.security.restore.complete")}
        </ActionButton>
      )}
    </div>
  );
}

/**
 * The forms for password and phone don't read the flow, so they get only the busy flag and the
 * runner.
 */
type RunningProps = Omit<BlockProps, "state">;

function NewPassword(running: RunningProps) {
  const translate = useTranslate();
  const [password, setPassword] = useState("");
  const save = () => {
    // Empties the field before the request starts. The call below still sends what was typed,
    // because `password` keeps the value of this render until the next one. After an error the
    // password has to be typed again.
    setPassword("");
    return iamClient.security.flow.setPassword(password);
  };
  // Seven characters keep the button disabled and eight enable it. The password isn't trimmed, so
  // spaces count and are sent.
  return (
    <ActionForm
      {...running}
      action={save}
      disabled={password.length < 8}
      submitLabel={translate("ulmera.security.restore.savePassword")}
    >
      <FormField
        type="password"
        autoComplete="new-password"
        placeholder={translate("ulmera.security.restore.newPassword")}
        value={password}
        onChange={(event) => setPassword(event.target.value)}
      />
    </ActionForm>
  );
}

function NewPhone(running: RunningProps) {
  const translate = useTranslate();
  const [phone, setPhone] = useState("");
  // Only an empty number is held back here; its format isn't checked before it is sent.
  const contact = phone.trim();
  return (
    <ActionForm
      {...running}
      action={() => iamClient.security.flow.submit("set_phone", { contact })}
      disabled={!contact}
      variant="outline"
      submitLabel={translate("ulmera.security.restore.setPhone")}
    >
      <Field>
        <FieldLabel>{translate("ulmera.security.restore.phone")}</FieldLabel>
        <Input
          type="tel"
          size="lg"
          autoComplete="tel"
          placeholder="+7…"
          value={phone}
          onChange={(event) => setPhone(event.target.value)}
        />
      </Field>
    </ActionForm>
  );
}

/**
 * Confirms the number with the code sent to it. The hint takes the masked contact from the flow,
 * not from the phone form, whose input is state of its own.
 */
function PhoneCode({ state, ...running }: BlockProps) {
  const translate = useTranslate();
  const [code, setCode] = useState("");
  return (
    <ActionForm
      {...running}
      action={() => iamClient.security.flow.submit("verify_phone", { code: code.trim() })}
      disabled={!code.trim()}
      submitLabel={translate("ulmera.security.restore.savePhone")}
    >
      <Hint>
        {translate("ulmera.security.code.sentTo", { target: state.contact_masked ?? "" })}
      </Hint>
      <OtpCodeInput value={code} onChange={setCode} autoFocus />
    </ActionForm>
  );
}
