/*
 * Edits a bot's picture, name, bio and commands in a dialog. The text fields start from the bot,
 * overlaid with values set aside under the bot's own key, and are sent together on submit. The
 * picture takes another path: it is stored as soon as a file has been picked. A save closes the
 * dialog when both requests succeed; otherwise the dialog stays open with an error and everything
 * typed.
 */
import type { Bot } from "@proto/ulmera/v1/rpc/bot_pb";
import { type FormEvent, useState } from "react";
import { toast } from "sonner";
import { ulmera } from "@/client/current-client";
import { useTranslate } from "@/i18n/i18n";
import { uuidToString } from "@/schema/ids";
import { useSetAside, valuesSetAside } from "@/shell/set-aside";
import { Field, FieldError, FieldLabel } from "@/ui/controls/Field";
import { Input } from "@/ui/controls/Input";
import {
  DialogBody,
  DialogDescription,
  DialogFooter,
  DialogForm,
  DialogHeader,
  DialogSubmit,
  DialogTitle,
} from "@/ui/overlays/DialogParts";
import { ResponsiveDialog, ResponsiveDialogContent } from "@/ui/overlays/ResponsiveDialog";
import { AvatarPicker } from "@/ui/peer/AvatarPicker";
import { BIO_LENGTH, NAME_LENGTH } from "@/widgets/name-and-handle/name-and-handle";
import { BotCommandRows, type CommandRow } from "./BotCommandRows";
import { commandsToSend } from "./bot-commands";

const texts = "ulmera.settings.bots";

type Props = { bot: Bot; onClose: () => void };

type BotValues = { displayName: string; bio: string; rows: readonly CommandRow[] };

/**
 * The position serves as the row id. It has to be the same on every call, because the result is
 * also compared with the edited values.
 */
const valuesOf = ({ user, commands }: Bot): BotValues => ({
  displayName: user?.displayName ?? "",
  bio: user?.bio ?? "",
  rows: commands.map(({ name, description }, id) => ({ id, name, description })),
});

/** Changes what people see of a bot, and what they can ask it. */
export function BotEditDialog({ bot, onClose }: Props) {
  const translate = useTranslate();
  const client = ulmera();
  const { user } = bot;
  const botUserId = uuidToString(user?.id);
  const place = `bot:${botUserId}`;
  // Worked out once, on mount, so a later change of the bot doesn't overwrite what is being typed.
  // Values set aside win over those of the bot.
  const [first] = useState(() => ({ ...valuesOf(bot), ...valuesSetAside<BotValues>(place) }));
  const [displayName, setDisplayName] = useState(first.displayName);
  const [bio, setBio] = useState(first.bio);
  const [rows, setRows] = useState(first.rows);
  // Gives null when nothing differs from the bot. The comparison is by JSON text, so the order of
  // the keys counts: keep it the same here, in valuesOf and in the rows that BotCommandRows adds.
  // Row ids count too: with rows 0 and 1, removing the first and typing it again gives ids 1 and
  // 2, which is a change.
  const forget = useSetAside(place, () => {
    const values: BotValues = { displayName, bio, rows };
    return JSON.stringify(values) === JSON.stringify(valuesOf(bot)) ? null : values;
  });
  const [isSaving, setSaving] = useState(false);
  const [error, setError] = useState("");

  // Sends the file id alone, so unsaved text in the other fields is neither stored nor lost. There
  // is no catch: a failed update rejects the promise that AvatarPicker gets.
  const savePicture = async (avatarFileId: string) => {
    if (botUserId === null) return;
    await client.bots.update({ botUserId, avatarFileId });
    toast.success(translate("ulmera.settings.profile.saved"));
  };
  const save = async (event: FormEvent) => {
    event.preventDefault();
    // A form can be submitted without the button, so its conditions are checked again here. A name
    // of spaces alone counts as empty.
    if (botUserId === null || isSaving || !displayName.trim()) return;
    const commands = commandsToSend(rows);
    // Checked before anything is sent, so a bad command keeps the name and bio from being saved as
    // well. An empty array is truthy and would pass.
    if (!commands) return setError(translate(`${texts}.edit.badCommand`));
    setSaving(true);
    setError("");
    try {
      await client.bots.update({
        botUserId,
        displayName: displayName.trim(),
        bio: bio.trim(),
      });
      // A second request, sent after the first has succeeded. If it fails, the name and bio are
      // already stored; submitting again sends both requests anew.
      await client.bots.registerCommands(botUserId, commands);
      // Comes after both requests, so a failed save doesn't discard the values set aside.
      forget();
      toast.success(translate("ulmera.settings.profile.saved"));
      onClose();
    } catch {
      setError(translate(`${texts}.error`));
    }
    // Runs after a failure too, as the catch swallows the error, and makes another try possible.
    setSaving(false);
  };
  return (
    <ResponsiveDialog open onOpenChange={onClose}>
      <ResponsiveDialogContent fullscreen shouldFocusContent className="sm:max-w-[27rem]">
        <DialogForm noValidate onSubmit={save}>
          <DialogHeader>
            <DialogTitle>{`@${user?.handle ?? ""}`}</DialogTitle>
            <DialogDescription>{translate(`${texts}.edit.description`)}</DialogDescription>
          </DialogHeader>
          <DialogBody className="flex flex-col gap-4">
            <div className="flex items-center gap-4">
              <AvatarPicker client={client} user={user} size="lg" onFile={savePicture} />
              <p className="text-muted-foreground text-xs">{translate(`${texts}.avatarHint`)}</p>
            </div>
            <Field>
              <FieldLabel>{translate("ulmera.settings.profile.displayName")}</FieldLabel>
              <Input
                value={displayName}
                maxLength={NAME_LENGTH}
                onChange={({ target }) => setDisplayName(target.value)}
              />
            </Field>
            <Field>
              <FieldLabel>{translate("ulmera.settings.profile.bio")}</FieldLabel>
              <Input
                value={bio}
                maxLength={BIO_LENGTH}
                onChange={({ target }) => setBio(target.value)}
              />
            </Field>
            <BotCommandRows rows={rows} onChange={setRows} />
            <FieldError className="text-sm">{error}</FieldError>
          </DialogBody>
          <DialogFooter>
            <DialogSubmit
              pageChildren={translate("common.actions.save")}
              loading={isSaving}
              disabled={!displayName.trim()}
            >
              {translate("ulmera.settings.forum.saveChanges")}
            </DialogSubmit>
          </DialogFooter>
        </DialogForm>
      </ResponsiveDialogContent>
    </ResponsiveDialog>
  );
}
