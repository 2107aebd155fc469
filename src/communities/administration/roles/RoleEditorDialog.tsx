/*
 * Draws the dialog that makes a role or edits one, and keeps what the user touched apart from what
 * the role holds. The form carries the name, while three states carry colour, mentionability and
 * switched rights. What is shown is the user's choice if there is one, else the role's value, else
 * a default. Name and choices are set aside under keys made from the role or the chat, taken up
 * again when the dialog mounts, and forgotten once a save has succeeded. The rights worked out
 * while rendering feed both the switches and the save, so what is sent is what was seen.
 */
import { zodResolver } from "@hookform/resolvers/zod";
import { ChatPermission, type ChatRole } from "@proto/ulmera/v1/domain/chat_pb";
import { AtSign, Check, Shield } from "lucide-react";
import { useState } from "react";
import { useForm, useWatch } from "react-hook-form";
import { ulmera } from "@/client/current-client";
import { PERMISSION_FLAGS } from "@/client/permission-flags";
import { useChatPermissions } from "@/derived/chats/permissions";
import { ROLE_COLORS, roleColor } from "@/derived/chats/roles";
import { useTranslate } from "@/i18n/i18n";
import { uuidToString } from "@/schema/ids";
import { useChangesSetAside, useSetAside, valuesSetAside } from "@/shell/set-aside";
import { cn } from "@/ui/cn";
import { Button } from "@/ui/controls/Button";
import { Field, FieldError, FieldLabel } from "@/ui/controls/Field";
import { Input } from "@/ui/controls/Input";
import { SwitchRow } from "@/ui/controls/SettingRow";
import { focusRing } from "@/ui/controls/styles";
import {
  DialogBody,
  DialogFooter,
  DialogForm,
  DialogHeader,
  DialogSubmit,
  DialogTitle,
} from "@/ui/overlays/DialogParts";
import { ResponsiveDialog, ResponsiveDialogContent } from "@/ui/overlays/ResponsiveDialog";
import { toastError } from "@/ui/overlays/toast-error";
import { useIsHere } from "@/ui/use-is-here";
import { SettingsRows } from "@/widgets/settings-shell/SettingsBlock";
import { RoleName } from "./RoleName";
import { PERMISSION_GROUPS, ROLE_NAME_MAX, rightsAfter, roleSchema } from "./role-draft";

const texts = "ulmera.settings.peer.roles";

/** None, and every colour that there is. */
const ROLE_COLOR_INDICES = [0, ...ROLE_COLORS.map((_, place) => place + 1)];

type Props = {
  /**
   * Also names the place of the draft when there is no role yet.
   */
  chatId: string;
  /** Absent for a new one. */
  role?: ChatRole;
  /**
   * When false, the switch for managing topics is left out.
   */
  isForum: boolean;
  /**
   * May turn false while the dialog is open: fields, swatches, switches and the save button are
   * then disabled, but what was chosen stays.
   */
  canManage: boolean;
  onClose: () => void;
};

/** What was chosen and isn't saved yet. */
type RoleChoices = {
  /**
   * Null means untouched. Zero is a choice of its own, no colour, and overrides the role's colour.
   */
  color: number | null;
  /**
   * Null means untouched, while false takes back a mentionability that the role has.
   */
  mentionable: boolean | null;
  /**
   * Pairs from which the map is built again. A pair with false takes a right away; a right without
   * a pair follows the role.
   */
  switched: readonly (readonly [ChatPermission, boolean])[];
};

/**
 * Names a role, and says what it allows. What others change meanwhile shows where nothing was chosen
 * yet: a new name must not give back rights that somebody has just taken.
 */
export function RoleEditorDialog({ chatId, role, isForum, canManage, onClose }: Props) {
  const translate = useTranslate();
  // Asked for each right further down: a switch is locked if the user lacks that right.
  const { can } = useChatPermissions(chatId);
  // An existing role has a draft of its own. New roles share one draft per chat, as there is no id
  // yet to tell them apart.
  const place = `role:${uuidToString(role?.id) ?? chatId}`;
  // Read once, in the initializer, so the states below start from one and the same draft. Its
  // fields may be absent, hence the fallbacks there.
  const [before] = useState(() => valuesSetAside<RoleChoices>(place));
  // The values follow the role, so a rename by somebody else reaches an untouched field. A name
  // that was typed is dirty and stays: with "Keeper" typed, a change of the stored name doesn't
  // replace it.
  const form = useForm({
    resolver: zodResolver(roleSchema),
    mode: "onTouched",
    values: { name: role?.name ?? "" },
    resetOptions: { keepDirtyValues: true },
  });
  // Reading both here subscribes the dialog to them; react-hook-form tells only of those parts of
  // its state that were read.
  const { errors, isSubmitting } = form.formState;
  // For the preview. A name of mere spaces becomes empty here, so that the placeholder is shown
  // instead.
  const typed = useWatch({ control: form.control, name: "name" }).trim();
  const [chosenColor, setColor] = useState(before.color ?? null);
  const [isChosenMentionable, setMentionable] = useState(before.mentionable ?? null);
  // Without a draft this is an empty map: nothing was switched, and the rights are just those of
  // the role.
  const [switched, setSwitched] = useState<ReadonlyMap<ChatPermission, boolean>>(
    new Map(before.switched),
  );
  // Needs ?? rather than ||: if the role has colour 3 and the user picks 0, the result must be 0,
  // not 3.
  const color = chosenColor ?? role?.color ?? 0;
  const mentionable = isChosenMentionable ?? role?.mentionable ?? false;
  // Worked out anew from the current role, never stored. If the role had KICK and BAN, the user
  // switched PIN_MESSAGES on and somebody then takes BAN, the result is KICK and PIN_MESSAGES.
  const rights = rightsAfter(role, switched);
  const isHere = useIsHere();
  // The suffix keeps the name's draft from colliding with that of the other choices.
  const forgetName = useChangesSetAside(`${place}:name`, form);
  // Hands over the raw choices, nulls included, not the values shown. Otherwise an untouched
  // colour would come back as a chosen one and hide later changes by others.
  const forgetChoices = useSetAside(place, () => {
    const choices = { color: chosenColor, mentionable: isChosenMentionable };
    return { ...choices, switched: [...switched] } satisfies RoleChoices;
  });

  // Runs only if the schema accepts the name, and gets it as the schema leaves it: "  Night
  // guard " arrives as "Night guard".
  const submit = form.handleSubmit(async ({ name }) => {
    const roleId = uuidToString(role?.id);
    try {
      // Colour, mentionability and rights go out even if untouched, with the role's current
      // values. Rights that have no switch here are among them, since rightsAfter keeps them.
      const fields = { roleId, name, color, mentionable, permissions: rights };
      await ulmera().chats.upsertRole(chatId, fields);
      // Both drafts go only after the save has succeeded. A refusal jumps to the catch, so the
      // dialog stays open with all choices in place.
      forgetName();
      forgetChoices();
      // Asked after the wait, because the user may have left meanwhile and onClose would then
      // close whatever the page has opened since.
      if (isHere()) onClose();
    } catch (error) {
      // Caught here so that the submission ends normally and the save button can be pressed again.
      toastError(`${texts}.saveFailed`, error);
    }
  });
  const placeholder = translate(`${texts}.namePlaceholder`);
  return (
    <ResponsiveDialog open onOpenChange={onClose}>
      <ResponsiveDialogContent
        fullscreen
        shouldFocusContent={role !== undefined || !matchMedia("(pointer: fine)").matches}
        aria-describedby={undefined}
        className="sm:max-w-[27rem]"
      >
        <DialogForm noValidate onSubmit={submit}>
          <DialogHeader>
            <DialogTitle>{translate(`${texts}.${role ? "editRole" : "createRole"}`)}</DialogTitle>
          </DialogHeader>
          <DialogBody className="flex flex-col gap-4">
            <div className="flex h-12 shrink-0 items-center gap-3 rounded-xl bg-tint-rest px-4">
              <Shield aria-hidden="true" className="size-4 shrink-0 text-muted-foreground" />
              <RoleName role={{ name: typed || placeholder, color }} />
              {mentionable && (
                <AtSign aria-hidden="true" className="size-4 shrink-0 text-muted-foreground" />
              )}
            </div>
            <Field invalid={errors.name !== undefined} disabled={!canManage}>
              <FieldLabel>{translate(`${texts}.nameLabel`)}</FieldLabel>
              <Input
                autoComplete="off"
                maxLength={ROLE_NAME_MAX}
                placeholder={placeholder}
                disabled={!canManage}
                {...form.register("name")}
              />
              <FieldError>{errors.name?.message}</FieldError>
            </Field>
            <Field disabled={!canManage}>
              <FieldLabel>{translate(`${texts}.colorLabel`)}</FieldLabel>
              <Swatches chosen={color} onChoose={setColor} disabled={!canManage} />
            </Field>
            <SettingsRows>
              <SwitchRow
                label={translate(`${texts}.mentionable`)}
                hint={translate(`${texts}.mentionableHint`)}
                checked={mentionable}
                disabled={!canManage}
                onCheckedChange={setMentionable}
              />
            </SettingsRows>
            <h3 className="-mb-2 font-semibold text-sm">
              {translate(`${texts}.permissionsLabel`)}
            </h3>
            {PERMISSION_GROUPS.map((group) => (
              <section key={group.id}>
                <h4 className="mb-1.5 font-bold text-muted-foreground text-xs uppercase tracking-wider">
                  {translate(`${texts}.group.${group.id}`)}
                </h4>
                <SettingsRows>
                  {group.rights.map((right) => {
                    // The flag completes the key of the label, so a right without one can't be
                    // drawn.
                    const flag = PERMISSION_FLAGS[right];
                    // Leaving out a switch doesn't take the right: a role that has MANAGE_TOPICS
                    // keeps it when saved from a chat that is no forum.
                    if (!flag || (right === ChatPermission.MANAGE_TOPICS && !isForum)) return null;
                    return (
                      <SwitchRow
                        key={right}
                        label={translate(`${texts}.perm.${flag}`)}
                        checked={rights.includes(right)}
                        // Nobody gives or takes rights that they don't hold themselves.
                        disabled={!canManage || !can(right)}
                        onCheckedChange={(isOn) => setSwitched(new Map(switched).set(right, isOn))}
                      />
                    );
                  })}
                </SettingsRows>
              </section>
            ))}
          </DialogBody>
          <DialogFooter>
            <Button variant="ghost" disabled={isSubmitting} onClick={onClose}>
              {translate(`${texts}.cancel`)}
            </Button>
            <DialogSubmit disabled={!canManage || isSubmitting} loading={isSubmitting}>
              {translate(`${texts}.save`)}
            </DialogSubmit>
          </DialogFooter>
        </DialogForm>
      </ResponsiveDialogContent>
    </ResponsiveDialog>
  );
}

/**
 * Both numbers are colours as a role stores them: 0 for none, otherwise the place in ROLE_COLORS
 * plus one, so 3 is the colour at place 2.
 */
type SwatchesProps = { chosen: number; onChoose: (index: number) => void; disabled: boolean };

/**
 * Holds no state: a click only reports the index, and the mark moves when the new choice comes
 * back. The buttons need their explicit type, as one without it would submit the form around them.
 */
const Swatches = ({ chosen, onChoose, disabled }: SwatchesProps) => (
  <div className="grid grid-cols-8 justify-items-center gap-2">
    {ROLE_COLOR_INDICES.map((index) => (
      <button
        key={index}
        type="button"
        disabled={disabled}
        aria-label={`role-color-${index}`}
        aria-pressed={index === chosen}
        style={{ backgroundColor: roleColor(index) }}
        onClick={() => onChoose(index)}
        className={cn(
          "grid size-8 place-items-center rounded-full",
          index === 0 ? "border-[1.5px] border-input border-dashed" : "text-overlay",
          index === chosen &&
            "shadow-[0_0_0_2px_hsl(var(--popover)),0_0_0_4px_hsl(var(--foreground)/0.85)]",
          focusRing,
        )}
      >
        {index === chosen && <Check aria-hidden="true" className="size-4 stroke-2" />}
      </button>
    ))}
  </div>
);
