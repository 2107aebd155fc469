/*
 * Opens a dialog that holds an avatar picker and a select, two controls that bring up layers of
 * their own, to show how those stack over the dialog. The open flag is the only state kept here.
 * The picker works against a stub client and its result is dropped, so nothing outlasts the
 * interaction.
 */
import { create } from "@bufbuild/protobuf";
import { MediaFileSchema } from "@proto/ulmera/v1/domain/media_pb";
import { useState } from "react";
import { Button } from "@/ui/controls/Button";
import { Field, FieldLabel } from "@/ui/controls/Field";
import {
  Select,
  SelectContent,
  SelectItem,
  SelectTrigger,
  SelectValue,
} from "@/ui/controls/Select";
import { DialogBody, DialogHeader, DialogTitle } from "@/ui/overlays/DialogParts";
import { ResponsiveDialog, ResponsiveDialogContent } from "@/ui/overlays/ResponsiveDialog";
import { AvatarPicker } from "@/ui/peer/AvatarPicker";
import { Section } from "./Section";
import { useSample } from "./sample";

/**
 * Stands in for the real client with just the one method passed to the picker. upload ignores its
 * input and resolves at once to a message with default field values, so no server is needed.
 */
const client = { media: { upload: async () => create(MediaFileSchema) } };

/** Controls that open something of their own, inside a dialog: it must lie above. */
export function Layers() {
  const sample = useSample();
  const [open, setOpen] = useState(false);
  // One title serves the button, the dialog heading and the picker, so the three can't drift
  // apart.
  const title = sample("New group", "Новая группа");
  // Each name is both the React key and the select value, so the names have to differ.
  const chats = ["Lantern launch", "Studio North", "Climbing Thursdays"];
  return (
    <Section title="Controls in a dialog">
      <Button variant="outline" onClick={() => setOpen(true)}>
        {title}
      </Button>
      <ResponsiveDialog open={open} onOpenChange={setOpen}>
        <ResponsiveDialogContent>
          <DialogHeader>
            <DialogTitle>{title}</DialogTitle>
          </DialogHeader>
          <DialogBody>
            <AvatarPicker client={client} title={title} size="xl" onFile={() => {}} />
            <Field className="mt-4">
              <FieldLabel>{sample("Where", "Где")}</FieldLabel>
              <Select>
                <SelectTrigger>
                  <SelectValue placeholder={sample("Pick a chat", "Выберите чат")} />
                </SelectTrigger>
                <SelectContent>
                  {chats.map((name) => (
                    <SelectItem key={name} value={name}>
                      {name}
                    </SelectItem>
                  ))}
                </SelectContent>
              </Select>
            </Field>
          </DialogBody>
        </ResponsiveDialogContent>
      </ResponsiveDialog>
    </Section>
  );
}
