/*
 * Shows a row of four buttons that each open a different dialog. Three go through Opener, which
 * owns the open state and hands its content a close callback; the folder and event dialogs call it
 * when their form is submitted, while the hero page ignores it. The busy dialog keeps its own
 * state because it leaves out the change handler that Opener wires up. Nothing typed into the
 * forms is read or saved.
 */
import { type ComponentProps, type FormEvent, type ReactNode, useState } from "react";
import { toast } from "sonner";
import { Button } from "@/ui/controls/Button";
import { Field, FieldLabel } from "@/ui/controls/Field";
import { Input } from "@/ui/controls/Input";
import { ActionMenu } from "@/ui/menus/ActionMenu";
import {
  DialogBody,
  DialogClose,
  DialogDescription,
  DialogFooter,
  DialogForm,
  DialogHeader,
  DialogSubmit,
  DialogTitle,
} from "@/ui/overlays/DialogParts";
import { ResponsiveDialog, ResponsiveDialogContent } from "@/ui/overlays/ResponsiveDialog";
import { useMenuItems } from "./Menus";
import { Row, Section } from "./Section";
import { useSample } from "./sample";

/**
 * children is a function rather than finished content, because the content may need to close a
 * dialog whose state lives in Opener.
 */
type OpenerProps = { label: string; children: (close: () => void) => ReactNode };

/** A dialog behind a button. */
function Opener({ label, children }: OpenerProps) {
  // Each Opener has its own flag, so the dialogs open and close independently. The flag changes by
  // three routes: the button sets it to true, the dialog reports changes through onOpenChange, and
  // the callback given to children sets it to false.
  const [open, setOpen] = useState(false);
  return (
    <>
      <Button variant="outline" onClick={() => setOpen(true)}>
        {label}
      </Button>
      <ResponsiveDialog open={open} onOpenChange={setOpen}>
        {children(() => setOpen(false))}
      </ResponsiveDialog>
    </>
  );
}

/**
 * label is taken out of the props before the spread, so it ends up in FieldLabel and not on Input;
 * the rest, such as defaultValue, goes to Input unchanged.
 */
const TextField = ({ label, ...props }: ComponentProps<typeof Input> & { label: string }) => (
  <Field>
    <FieldLabel>{label}</FieldLabel>
    <Input {...props} />
  </Field>
);

export function Dialogs() {
  const sample = useSample();
  return (
    <Section title="Dialogs">
      <Row>
        <Opener label={sample("New folder", "Новая папка")}>
          {(close) => <FolderDialog close={close} />}
        </Opener>
        <Opener label={sample("Page", "Страница")}>
          {(close) => <EventDialog close={close} />}
        </Opener>
        <Opener label={sample("Hero page", "Страница с обложкой")}>
          {() => (
            <ResponsiveDialogContent fullscreen pageHero className="p-0">
              <div className="-m-5 flex h-64 items-end bg-primary-soft p-5 text-primary-soft-foreground sm:m-0">
                <DialogTitle>Nora Lindt</DialogTitle>
              </div>
            </ResponsiveDialogContent>
          )}
        </Opener>
        <BusyDialog />
      </Row>
    </Section>
  );
}

function FolderDialog({ close }: { close: () => void }) {
  const sample = useSample();
  // This call has menu state of its own, so an entry ticked in this dialog doesn't change the
  // menus in the Menus section.
  const items = useMenuItems();
  const submit = (event: FormEvent) => {
    // The browser's own submit would load a page and lose the current state, so it has to be
    // stopped before the dialog closes.
    event.preventDefault();
    close();
  };
  // The footer with DialogSubmit stands beside DialogForm here, while EventDialog puts it inside
  // the form, so a change to DialogSubmit has to work in both places.
  return (
    <ResponsiveDialogContent>
      <DialogHeader>
        <DialogTitle>{sample("New folder", "Новая папка")}</DialogTitle>
      </DialogHeader>
      <DialogForm onSubmit={submit}>
        <TextField label={sample("Name", "Название")} defaultValue={sample("Harbour", "Гавань")} />
        <ActionMenu
          mode="dropdown"
          items={items}
          trigger={
            <Button variant="secondary">{sample("Menu in a dialog", "Меню в диалоге")}</Button>
          }
        />
      </DialogForm>
      <DialogFooter>
        <DialogClose asChild>
          <Button variant="ghost">{sample("Cancel", "Отмена")}</Button>
        </DialogClose>
        <DialogSubmit>{sample("Create", "Создать")}</DialogSubmit>
      </DialogFooter>
    </ResponsiveDialogContent>
  );
}

function EventDialog({ close }: { close: () => void }) {
  const sample = useSample();
  // One string per language is split at the commas, which gives eight labels either way, from
  // Title to Colour. A label can't contain a comma, and can't occur twice in one language, because
  // the labels are also the React keys below.
  const labels = sample(
    "Title,Place,Link,Guests,Reminder,Notes,Tags,Colour",
    "Название,Место,Ссылка,Гости,Напоминание,Заметки,Метки,Цвет",
  ).split(",");
  const submit = (event: FormEvent) => {
    event.preventDefault();
    // The toast is raised through sonner's global function, not rendered in this dialog, so it
    // doesn't vanish when the dialog closes.
    toast.success(sample("Event created", "Событие создано"));
    close();
  };
  return (
    <ResponsiveDialogContent fullscreen pageSubtitle="Lantern launch">
      <DialogHeader>
        <DialogTitle>{sample("New event", "Новое событие")}</DialogTitle>
        <DialogDescription>
          {sample(
            "Everyone in the chat gets an invitation.",
            "Все участники чата получат приглашение.",
          )}
        </DialogDescription>
      </DialogHeader>
      <DialogForm onSubmit={submit}>
        <DialogBody>
          <div className="flex flex-col gap-3">
            {labels.map((label) => (
              <TextField key={label} label={label} />
            ))}
          </div>
        </DialogBody>
        <DialogFooter>
          <Button variant="ghost" onClick={close}>
            {sample("Cancel", "Отмена")}
          </Button>
          <DialogSubmit pageChildren={sample("Create", "Создать")}>
            {sample("Create event", "Создать событие")}
          </DialogSubmit>
        </DialogFooter>
      </DialogForm>
    </ResponsiveDialogContent>
  );
}

/** A dialog that the user can't close. */
function BusyDialog() {
  const sample = useSample();
  // The dialog below gets no onOpenChange, so its own requests to close never reach this state.
  // After opening, only the Finish button sets it back to false.
  const [open, setOpen] = useState(false);
  return (
    <>
      <Button variant="outline" onClick={() => setOpen(true)}>
        {sample("Can't be closed", "Нельзя закрыть")}
      </Button>
      <ResponsiveDialog open={open}>
        <ResponsiveDialogContent>
          <DialogHeader>
            <DialogTitle>{sample("Updating", "Обновление")}</DialogTitle>
            <DialogDescription>{sample("Only a moment.", "Минутку.")}</DialogDescription>
          </DialogHeader>
          <DialogFooter>
            <Button onClick={() => setOpen(false)}>{sample("Finish", "Готово")}</Button>
          </DialogFooter>
        </ResponsiveDialogContent>
      </ResponsiveDialog>
    </>
  );
}
