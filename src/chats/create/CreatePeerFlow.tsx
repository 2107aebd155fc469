import type { User } from "@proto/ulmera/v1/domain/user_pb";
import { AnimatePresence, motion, useIsPresent } from "motion/react";
import { type ReactNode, type RefObject, useEffect, useRef, useState } from "react";
import { useTranslate } from "@/i18n/i18n";
import { useDerived } from "@/lib/store/hooks";
import { uuidToString } from "@/schema/ids";
import { type CreateKind, navigationState } from "@/shell/navigation/navigation-state";
import { focusFirstField } from "@/ui/focus-first-field";
import { useHistoryLayer } from "@/ui/history/use-history-layer";
import { useWindowSizeClass } from "@/ui/overlays/window-size-class";
import { CreatePeerDetailsForm } from "./CreatePeerDetailsForm";
import { CreatePeerPeopleStep } from "./CreatePeerPeopleStep";
import { CreatePeerStep } from "./CreatePeerStep";
import { createKindTitle } from "./kinds";
import { useScreenMotion } from "./motion";
import { endPlan, keepPlan, type Plan, planFor } from "./plan";
import { JoinByLinkStep, NewChatStartScreen, showCreateStart } from "./start-screens";

type Opener = RefObject<Element | null>;

/** Gives the keyboard back to where it was, unless the user has gone elsewhere. */
function returnFocus({ current: opener }: Opener): void {
  if (document.activeElement !== document.body) return;
  // The topics of a new forum have taken its place.
  const place = opener?.isConnected ? opener : document.querySelector("[data-forum-panel] button");
  if (place instanceof HTMLElement) place.focus();
}

/** The flow while it is open, and while it goes away. */
export function CreatePeerLayer({ opener }: { opener: Opener }) {
  const openKind = useDerived(() => {
    const { isCreatePeerOpen, createPeerKind } = navigationState.get();
    return isCreatePeerOpen ? createPeerKind : null;
  }, []);
  return (
    <AnimatePresence custom={false} onExitComplete={() => returnFocus(opener)}>
      {openKind && <CreatePeerFlow key="flow" kind={openKind} />}
    </AnimatePresence>
  );
}

const screenOrder = { start: 0, join: 1, people: 1, details: 2 } as const;
type Screen = keyof typeof screenOrder;

function screenOf({ kind, step }: Plan): Screen {
  if (kind === "private") return "start";
  return kind === "join" ? "join" : step;
}

const isSamePerson = (a: User, b: User) => uuidToString(a.id) === uuidToString(b.id);

const toggled = (people: readonly User[], user: User): readonly User[] =>
  people.some((other) => isSamePerson(other, user))
    ? people.filter((other) => !isSamePerson(other, user))
    : [...people, user];

/** Screens that lead to a new chat, one over the other and all over the left column. */
export function CreatePeerFlow({ kind }: { kind: CreateKind }) {
  const layer = useRef<HTMLDivElement>(null);
  const isPresent = useIsPresent();
  const isCompact = useWindowSizeClass() === "compact";
  const [known, setPlan] = useState(() => planFor(kind));
  const plan = known.kind === kind ? known : planFor(kind);
  if (plan !== known) setPlan(plan);

  const screen = screenOf(plan);
  const change = (changes: Partial<Plan>) => {
    const changed = { ...plan, ...changes };
    keepPlan(changed);
    setPlan(changed);
  };
  // Back leaves only the last step: what was typed stays.
  useHistoryLayer(isPresent && screen !== "start", showCreateStart);
  useHistoryLayer(isPresent && screen === "details", () => change({ step: "people" }));
  const key = `${kind} ${screen}`;
  const [shown, setShown] = useState({ key, screen, isForward: true });
  if (shown.key !== key) {
    setShown({ key, screen, isForward: screenOrder[screen] >= screenOrder[shown.screen] });
  }
  const arrive = () => {
    // A link that was followed closes all steps too, and the whole flow before this one has come.
    if (isPresent && screen === "start" && !shown.isForward) endPlan();
  };
  // While it is still on its way: whoever writes at once loses no letter.
  useEffect(() => {
    if (key) focusFirstField(layer.current?.querySelector<HTMLElement>("[data-current]") ?? null);
  }, [key]);
  return (
    <motion.div
      ref={layer}
      custom={true}
      // A screen that arrives while the flow goes away takes no focus.
      inert={!isPresent}
      // As large as in other pages of a phone.
      data-sheet={isCompact ? "" : undefined}
      {...useScreenMotion()}
      className="absolute inset-0 z-(--level-strip) overflow-clip bg-background"
    >
      <AnimatePresence initial={false} custom={shown.isForward}>
        <ScreenLayer key={key} isForward={shown.isForward} onShown={arrive}>
          <ScreenContent plan={plan} screen={screen} onChange={change} />
        </ScreenLayer>
      </AnimatePresence>
    </motion.div>
  );
}

type LayerProps = { isForward: boolean; onShown: () => void; children: ReactNode };

function ScreenLayer({ isForward, onShown, children }: LayerProps) {
  const isPresent = useIsPresent();
  return (
    <motion.div
      {...useScreenMotion()}
      custom={isForward}
      inert={!isPresent}
      data-current={isPresent || undefined}
      onAnimationComplete={(name) => {
        if (name === "shown") onShown();
      }}
      className="absolute inset-0 bg-background pt-[calc(var(--titlebar-h)+var(--safe-top))]"
    >
      {children}
    </motion.div>
  );
}

type ContentProps = {
  plan: Plan;
  screen: Screen;
  onChange: (changes: Partial<Plan>) => void;
};

function ScreenContent({ plan, screen, onChange }: ContentProps) {
  const translate = useTranslate();
  const { kind, people } = plan;
  if (kind === "private") return <NewChatStartScreen />;
  if (kind === "join") return <JoinByLinkStep />;
  if (screen === "details") {
    return (
      <CreatePeerStep
        title={createKindTitle(kind)}
        subtitle={translate("ulmera.left.createPeer.stepDetails")}
        onBack={() => onChange({ step: "people" })}
      >
        <CreatePeerDetailsForm
          kind={kind}
          invitees={people}
          details={plan.details}
          onChange={(details) => onChange({ details })}
        />
      </CreatePeerStep>
    );
  }
  return (
    <CreatePeerPeopleStep
      kind={kind}
      people={people}
      onToggle={(user) => onChange({ people: toggled(people, user) })}
      onNext={() => onChange({ step: "details" })}
    />
  );
}
