/*
 * Lets the person choose a second factor and prove it. The chosen id decides the rest of the form:
 * a passkey needs no code field, an authenticator app needs the field alone, and other kinds can
 * also have a code sent first. The typed code serves two actions, the normal check and the
 * recovery code, and the latter goes out without a factor.
 */
import { useState } from "react";
import { useTranslate } from "@/i18n/i18n";
import type { KeyTail } from "@/i18n/keys";
import type { SecurityFlowState } from "@/identity/flows/security-flow-state";
import { iamClient } from "@/identity/identity";
import { Field, FieldLabel } from "@/ui/controls/Field";
import { NativeSelect } from "@/ui/controls/NativeSelect";
import { FormField } from "../frame/entry";
import { ActionButton, ActionForm, type BlockProps, Hint } from "./block";

/**
 * One entry of the optional factor list, taken from the flow's type so that the two can't drift
 * apart.
 */
type Factor = NonNullable<SecurityFlowState["factors"]>[number];

/** The service may have kinds that this page doesn't know yet: their own names have to do. */
const knownTypes: Record<string, KeyTail<"ulmera.security.mfa.types."> | undefined> = {
  totp: "totp",
  passkey: "passkey",
  sms: "sms",
};

/** Asks for a second factor: a passkey, or a code of the chosen kind. */
export function SecurityMfaStep({ state, ...running }: BlockProps) {
  const translate = useTranslate();
  const { flow } = iamClient.security;
  const factors = state.factors ?? [];
  // A single factor is chosen at once; with none or several the choice starts empty and the form
  // stays disabled. The value is read only on the first render, so a later change of the list
  // doesn't move the choice.
  const [factorId, setFactorId] = useState(factors.length === 1 ? (factors[0]?.id ?? "") : "");
  const [code, setCode] = useState("");
  const offers = (action: (typeof state.next_actions)[number]) =>
    state.next_actions.includes(action);
  const factor = factors.find(({ id }) => id === factorId);
  // The id "passkey" counts even when no listed factor has it. For "sms" this is false and
  // `isSent` is true; for "totp" both are false.
  const isPasskey = factorId === "passkey" || factor?.type === "passkey";
  // An app makes its codes itself.
  const isSent = !isPasskey && factor?.type !== "totp";
  // Spaces alone count as no code, for the form as well as for the recovery button.
  const typed = code.trim();

  const name = ({ type, hint }: Factor) => {
    const known = knownTypes[type];
    // A type without a translation shows its raw name. The trim removes the space left over when
    // there is no hint.
    return `${known ? translate(`ulmera.security.mfa.types.${known}`) : type} ${hint ?? ""}`.trim();
  };
  return (
    <div className="flex flex-col gap-3">
      <Hint>{translate("ulmera.security.mfa.hint")}</Hint>
      <ActionForm
        {...running}
        action={() =>
          isPasskey
            ? flow.verifyPasskey()
            : flow.submit("verify_mfa", { factor_id: factorId, code: typed })
        }
        disabled={!factorId || (!isPasskey && !typed)}
        submitLabel={translate("ulmera.security.mfa.submit")}
      >
        <Field>
          <FieldLabel>{translate("ulmera.security.mfa.factor")}</FieldLabel>
          <NativeSelect
            size="lg"
            value={factorId}
            onChange={(event) => setFactorId(event.target.value)}
          >
            <option value="">{translate("ulmera.security.mfa.chooseFactor")}</option>
            {factors.map((one) => (
              <option key={one.id} value={one.id}>
                {name(one)}
              </option>
            ))}
          </NativeSelect>
        </Field>
        {isSent && offers("select_factor") && (
          <ActionButton
            {...running}
            variant="outline"
            action={() => flow.submit("select_factor", { factor_id: factorId })}
            disabled={!factorId}
          >
            {translate("ulmera.security.mfa.prepare")}
          </ActionButton>
        )}
        {isSent && state.contact_masked && (
          <Hint>{translate("ulmera.security.code.sentTo", { target: state.contact_masked })}</Hint>
        )}
        {!isPasskey && (
          <FormField
            placeholder={translate("ulmera.security.mfa.code")}
            autoComplete="one-time-code"
            autoCapitalize="none"
            spellCheck={false}
            value={code}
            onChange={(event) => setCode(event.target.value)}
          />
        )}
      </ActionForm>
      {!isPasskey && offers("verify_recovery_code") && (
        <ActionButton
          {...running}
          variant="ghost"
          action={() => flow.submit("verify_recovery_code", { code: typed })}
          disabled={!typed}
        >
          {translate("ulmera.security.mfa.recoveryCode")}
        </ActionButton>
      )}
    </div>
  );
}
