/*
 * Lets the user pick people to invite, while the parent holds the choice: the picker reports a
 * user through onToggle, and the changed list comes back as people. Nobody has to be chosen, so
 * the button leads on in either case.
 */
import type { User } from "@proto/ulmera/v1/domain/user_pb";
import { ulmera } from "@/client/current-client";
import { useTranslate } from "@/i18n/i18n";
import { Button } from "@/ui/controls/Button";
import { PeoplePicker } from "@/widgets/people-picker/PeoplePicker";
import { CreatePeerStep, StepFooter } from "./CreatePeerStep";
import { createKindTitle, type NewChatKind } from "./kinds";
import { backToCreateStart } from "./start-screens";

type Props = {
  kind: NewChatKind;
  /**
   * Kept in the plan of the flow, so the choice is still there after going on to the details and
   * back.
   */
  people: readonly User[];
  onToggle: (user: User) => void;
  onNext: () => void;
};

/** Chooses whom to invite. */
export function CreatePeerPeopleStep({ kind, people, onToggle, onNext }: Props) {
  const translate = useTranslate();
  // Zero makes the button a quieter "skip"; otherwise its label carries the number.
  const count = people.length;
  return (
    <CreatePeerStep
      title={createKindTitle(kind)}
      subtitle={translate("ulmera.left.createPeer.stepPeople")}
      onBack={backToCreateStart}
    >
      <div className="flex min-h-0 flex-1 flex-col px-3">
        <PeoplePicker client={ulmera()} gate="invite" selected={people} onSelect={onToggle} fill />
      </div>
      <StepFooter>
        <Button
          variant={count > 0 ? "default" : "secondary"}
          onClick={onNext}
          className="h-10 w-full max-sm:h-12"
        >
          {count > 0
            ? translate("ulmera.left.createPeer.nextCount", { count })
            : translate("ulmera.left.createPeer.skip")}
        </Button>
      </StepFooter>
    </CreatePeerStep>
  );
}
