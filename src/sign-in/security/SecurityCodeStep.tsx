/*
 * Takes the code of a security flow and offers to send another. Both requests are handed as
 * actions to the shared form and button, while the contact, the attempts left and the time for
 * resending are read from `state`. The countdown runs on a clock of its own and needs no request.
 */
import { useEffect, useRef, useState } from "react";
import { useTranslate } from "@/i18n/i18n";
import { iamClient } from "@/identity/identity";
import { OtpCodeInput } from "../frame/entry";
import { ActionButton, ActionForm, type BlockProps, Hint } from "./block";

/** Asks for the code that was sent to the person. */
export function SecurityCodeStep({ state, ...running }: BlockProps) {
  const translate = useTranslate();
  const { flow } = iamClient.security;
  const [code, setCode] = useState("");
  const field = useRef<HTMLInputElement>(null);
  const confirm = async () => {
    const typed = code.trim();
    // Emptied before the answer comes, so that a next try starts afresh; `typed` still holds the
    // code to send.
    setCode("");
    const result = await flow.submit("verify_code", { code: typed });
    field.current?.focus(); // for the next try; after the last one the field is gone
    return result;
  };
  return (
    <div className="flex flex-col gap-3">
      <Hint>
        {translate("ulmera.security.code.sentTo", { target: state.contact_masked ?? "" })}{" "}
        {translate("ulmera.security.code.attemptsLeft", { count: state.attempts_left ?? 0 })}
      </Hint>
      <ActionForm
        {...running}
        action={confirm}
        disabled={code.trim() === ""}
        submitLabel={translate("ulmera.security.code.submit")}
      >
        <OtpCodeInput ref={field} value={code} onChange={setCode} autoFocus />
      </ActionForm>
      <ResendCountdown state={state} {...running} />
    </div>
  );
}

/** The time now, each second anew. */
function useSecondClock(): number {
  // Passed without a call: React runs it for the first drawing only.
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    const timer = setInterval(() => setNow(Date.now()), 1000);
    return () => clearInterval(timer);
  }, []);
  return now;
}

export function ResendCountdown({ state, busy, perform }: BlockProps) {
  const translate = useTranslate();
  const now = useSecondClock();
  // Without a time it's 0, long past, so the button is free at once.
  const dueAt = state.resend_at ? Date.parse(state.resend_at) : 0;
  // Rounded up, so the button isn't freed early: 200 ms left still count as 1 second, and a time
  // gone by gives 0.
  const seconds = Math.max(0, Math.ceil((dueAt - now) / 1000));
  return (
    <ActionButton
      variant="ghost"
      busy={busy}
      perform={perform}
      action={() => iamClient.security.flow.resend()}
      disabled={seconds > 0}
      className="tabular-nums"
    >
      {seconds > 0
        ? translate("ulmera.security.code.resendIn", { seconds })
        : translate("ulmera.security.code.resend")}
    </ActionButton>
  );
}
