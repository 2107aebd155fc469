/*
 * Asks about a suspicious event and sends one of two answers. Reporting it carries a scope, either
 * all sessions, one chosen session or neither, while confirming it carries nothing. The confirming
 * button depends on the offered actions; the reporting one is there whenever this block is.
 */
import { useState } from "react";
import { useTranslate } from "@/i18n/i18n";
import { iamClient } from "@/identity/identity";
import { Checkbox } from "@/ui/controls/Checkbox";
import { Field, FieldLabel } from "@/ui/controls/Field";
import { NativeSelect } from "@/ui/controls/NativeSelect";
import { ActionButton, type BlockProps, Hint } from "./block";

/** Asks whether it was the user, and how much is to end when it wasn't. */
export function SecurityReviewStep({ state, ...running }: BlockProps) {
  const translate = useTranslate();
  const { flow } = iamClient.security;
  // Starts from the flow's own setting, and from then on only the checkbox changes it.
  const [allSessions, setAllSessions] = useState(state.all_sessions ?? false);
  const [sessionId, setSessionId] = useState("");
  const sessions = state.sessions ?? [];
  // All sessions outrank a single one: with "s1" chosen and the box then ticked, `sessionId` goes
  // out as undefined. The empty choice is also turned into undefined, so "" is never sent as an
  // id.
  const report = () =>
    flow.reportActivity({
      allSessions,
      sessionId: allSessions || !sessionId ? undefined : sessionId,
    });
  // The list is hidden when all sessions are to end, but the choice stays in state and is back
  // when the box is cleared.
  return (
    <div className="flex flex-col gap-3">
      {!allSessions && sessions.length > 0 && (
        <Field>
          <FieldLabel>{translate("ulmera.security.review.session")}</FieldLabel>
          <NativeSelect
            size="lg"
            value={sessionId}
            onChange={(event) => setSessionId(event.target.value)}
          >
            <option value="">{translate("ulmera.security.review.chooseSession")}</option>
            {sessions.map(({ id, name }) => (
              <option key={id} value={id}>
                {name || id}
              </option>
            ))}
          </NativeSelect>
        </Field>
      )}
      <Field orientation="horizontal">
        <Checkbox
          checked={allSessions}
          onCheckedChange={(checked) => setAllSessions(checked === true)}
        />
        <FieldLabel className="font-normal">
          {translate("ulmera.security.review.allSessions")}
        </FieldLabel>
      </Field>
      <Hint>{translate("ulmera.security.review.scopeHint")}</Hint>
      <ActionButton {...running} variant="destructive" action={report}>
        {translate("ulmera.security.review.notMe")}
      </ActionButton>
      {state.next_actions.includes("confirm_activity") && (
        <ActionButton {...running} variant="outline" action={() => flow.confirmActivity()}>
          {translate("ulmera.security.review.me")}
        </ActionButton>
      )}
    </div>
  );
}
