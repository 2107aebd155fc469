/*
 * Shows the ways to ask the user something and to notify them. Questions opens an alert dialog
 * from its own state, or asks through the confirm hook and prints the answer. Toasts raises
 * messages through sonner's global functions, so it keeps no state; the card toast gets its id
 * from sonner and uses it to dismiss itself.
 */
import { Archive } from "lucide-react";
import { useState } from "react";
import { toast } from "sonner";
import { Button } from "@/ui/controls/Button";
import {
  AlertDialog,
  AlertDialogAction,
  AlertDialogCancel,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogFooter,
  AlertDialogHeader,
  AlertDialogTitle,
} from "@/ui/overlays/AlertDialog";
import { useConfirm } from "@/ui/overlays/ConfirmProvider";
import { toastError } from "@/ui/overlays/toast-error";
import { Row, Section } from "./Section";
import { useSample } from "./sample";

export function Questions() {
  const sample = useSample();
  // One alert dialog serves both buttons, and this state decides which size it takes.
  const [size, setSize] = useState<"default" | "sm">("default");
  const [open, setOpen] = useState(false);
  // Holds the text to print, not a boolean; it stays blank until the first question has been
  // answered.
  const [answer, setAnswer] = useState("");
  const confirm = useConfirm();
  const ask = async () => {
    // The function pauses here until the question is settled, so the answer is set only
    // afterwards. A falsy result counts as No.
    const isConfirmed = await confirm({
      title: sample("Delete message?", "Удалить сообщение?"),
      description: sample("It disappears for everyone.", "Оно исчезнет у всех."),
      confirmLabel: sample("Delete", "Удалить"),
    });
    setAnswer(isConfirmed ? sample("Yes", "Да") : sample("No", "Нет"));
  };
  // Both updates happen in one event handler, so React applies them in a single render and the
  // dialog opens at the right size. Closing changes only open, which leaves the size as it was
  // while the dialog goes away.
  const show = (next: typeof size) => {
    setSize(next);
    setOpen(true);
  };
  return (
    <Section title="Questions">
      <Row>
        <Button variant="outline" onClick={() => show("default")}>
          {sample("Alert dialog", "Вопрос")}
        </Button>
        <Button variant="outline" onClick={() => show("sm")}>
          {sample("Small alert dialog", "Малый вопрос")}
        </Button>
        <Button variant="outline" onClick={() => void ask()}>
          {sample("Confirm", "Подтверждение")}
        </Button>
        <output className="self-center">{answer}</output>
      </Row>
      <AlertDialog open={open} onOpenChange={setOpen}>
        <AlertDialogContent size={size}>
          <AlertDialogHeader>
            <AlertDialogTitle>{sample("Leave chat?", "Покинуть чат?")}</AlertDialogTitle>
            <AlertDialogDescription>
              {sample(
                "You will stop receiving messages from this chat.",
                "Вы перестанете получать сообщения из этого чата.",
              )}
            </AlertDialogDescription>
          </AlertDialogHeader>
          <AlertDialogFooter>
            <AlertDialogCancel>{sample("Cancel", "Отмена")}</AlertDialogCancel>
            <AlertDialogAction variant="destructive">
              {sample("Leave", "Покинуть")}
            </AlertDialogAction>
          </AlertDialogFooter>
        </AlertDialogContent>
      </AlertDialog>
    </Section>
  );
}

export function Toasts() {
  const sample = useSample();
  // Raises four toasts in one go to show how different kinds stack: a success, a plain one with an
  // icon and an action, a loading one, and an error.
  const raiseAll = () => {
    toast.success(sample("Link copied", "Ссылка скопирована"));
    toast(sample("Chat moved to the hidden archive", "Чат перемещён в скрытый архив"), {
      icon: <Archive className="size-4 text-muted-foreground" />,
      action: { label: sample("Show archive", "Показать архив"), onClick: () => {} },
    });
    toast.loading(sample("Uploading…", "Загрузка…"), { duration: 4000 });
    // Unlike the calls above, this one passes a dotted key and an error object rather than a
    // finished text.
    toastError("ulmera.left.chatMenu.failed", new Error("offline"));
  };
  return (
    <Section title="Toasts">
      <Row>
        <Button
          variant="outline"
          onClick={() => toast.warning(sample("Almost full", "Почти полон"))}
        >
          {sample("Toast", "Уведомление")}
        </Button>
        <Button variant="outline" onClick={raiseAll}>
          {sample("Four toasts", "Четыре уведомления")}
        </Button>
        <Button variant="outline" onClick={() => toast.custom((id) => <ForwardedCard id={id} />)}>
          {sample("Toast with a card", "Уведомление-карточка")}
        </Button>
      </Row>
    </Section>
  );
}

/** A toast with a surface of its own. */
function ForwardedCard({ id }: { id: string | number }) {
  // The card is rendered as a component, not called as a function, so it may use hooks even though
  // it is created inside a toast callback. Its button must use the id it was given, since calling
  // dismiss without one would remove all toasts.
  const sample = useSample();
  return (
    <div className="flex items-center gap-3 rounded-2xl bg-primary-soft p-3 text-primary-soft-foreground">
      <Archive className="size-5" />
      <span className="flex-1">{sample("Forwarded", "Переслано")}</span>
      <Button size="sm" variant="secondary" onClick={() => toast.dismiss(id)}>
        {sample("Open", "Открыть")}
      </Button>
    </div>
  );
}
