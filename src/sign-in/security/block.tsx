import { type FormEvent, type ReactNode, useState } from "react";
import type { SecurityFlowResult } from "@/identity/flows/security-flow";
import type { SecurityFlowState } from "@/identity/flows/security-flow-state";
import { Button, type ButtonProps } from "@/ui/controls/Button";
import { Form } from "@/ui/controls/Form";

/** Runs an action of the flow; the page shows what became of it. Answers whether it worked. */
export type Perform = (
  action: () => Promise<Pick<SecurityFlowResult, "error">>,
) => Promise<boolean>;

type Running = { busy: boolean; perform: Perform };
/** What every part of a step gets. */
export type BlockProps = Running & { state: SecurityFlowState };

type ActionProps = Running & { action: Parameters<Perform>[0]; disabled?: boolean };

/** An action waits with its own spinner, and gives way while another one runs. */
function useOwnRun({ busy, perform, action, disabled = false }: ActionProps) {
  const [isRunning, setRunning] = useState(false);
  const run = async () => {
    setRunning(true);
    await perform(action);
    setRunning(false);
  };
  return { run, state: { loading: isRunning, disabled: !isRunning && (busy || disabled) } };
}

export function ActionButton({
  busy,
  perform,
  action,
  disabled,
  ...props
}: ActionProps & Omit<ButtonProps, "action">) {
  const { run, state } = useOwnRun({ busy, perform, action, disabled });
  return <Button size="lg" {...props} {...state} onClick={() => void run()} />;
}

type FormProps = ActionProps & {
  submitLabel: string;
  variant?: ButtonProps["variant"];
  children: ReactNode;
};

/** Fields with the action that sends them. */
export function ActionForm({ submitLabel, variant, children, ...props }: FormProps) {
  const { run, state } = useOwnRun(props);
  const submit = (event: FormEvent) => {
    event.preventDefault();
    if (!props.busy && !props.disabled) void run();
  };
  return (
    <Form noValidate onSubmit={submit} className="flex flex-col gap-2.5">
      {children}
      <Button type="submit" size="lg" variant={variant} {...state}>
        {submitLabel}
      </Button>
    </Form>
  );
}

/** A quiet line that explains a step. */
export const Hint = ({ children }: { children: ReactNode }) => (
  <p className="text-balance text-center text-muted-foreground text-sm">{children}</p>
);
