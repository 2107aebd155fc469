import { zodResolver } from "@hookform/resolvers/zod";
import { Check } from "lucide-react";
import { useState } from "react";
import { useForm, useWatch } from "react-hook-form";
import * as z from "zod/mini";
import { ulmera } from "@/client/current-client";
import { translate, useTranslate } from "@/i18n/i18n";
import { trackAnalytics } from "@/identity/analytics";
import { useSetAside, valuesSetAside } from "@/shell/set-aside";
import { firstCharacter } from "@/text/characters";
import { CHAT_TITLE_MAX } from "@/text/chat-limits";
import { cn } from "@/ui/cn";
import { Button } from "@/ui/controls/Button";
import { FieldError } from "@/ui/controls/Field";
import { Form } from "@/ui/controls/Form";
import { Input } from "@/ui/controls/Input";
import { focusRing } from "@/ui/controls/styles";
import { DialogFooter, DialogHeader, DialogTitle } from "@/ui/overlays/DialogParts";
import { ResponsiveDialog, ResponsiveDialogContent } from "@/ui/overlays/ResponsiveDialog";
import { toastError } from "@/ui/overlays/toast-error";
import { AvatarPicker } from "@/ui/peer/AvatarPicker";
import { rgbFromInt } from "@/ui/peer/colours";
import { TopicTile } from "@/ui/peer/TopicIcon";

const noColour = 0;
const TOPIC_COLORS = [
  noColour,
  0x6fb9f0,
  0xffd67e,
  0xcb86db,
  0x8eee98,
  0xff93b2,
  0xfb6f5f,
] as const;

/** One line without gaps. */
const schema = z.object({
  title: z.string().check(
    z.trim(),
    z.overwrite((title) => title.replace(/\s+/g, " ")),
    z.minLength(1, { error: () => translate("ulmera.left.forumTopics.nameRequired") }),
    z.maxLength(CHAT_TITLE_MAX, { error: () => translate("ulmera.left.forumTopics.nameTooLong") }),
  ),
});

type TopicDraft = { title: string; colour: number; iconFileId: string | null };

type Props = { forumId: string; open: boolean; onOpenChange: (open: boolean) => void };

/** Gives a new topic its name, and a colour or a picture. */
export function CreateTopicDialog({ forumId, open, onOpenChange }: Props) {
  const t = useTranslate();
  return (
    <ResponsiveDialog open={open} onOpenChange={onOpenChange}>
      <ResponsiveDialogContent aria-describedby={undefined}>
        <DialogHeader>
          <DialogTitle>{t("ulmera.left.forumTopics.menu.createTopic")}</DialogTitle>
        </DialogHeader>
        <TopicForm forumId={forumId} onDone={() => onOpenChange(false)} />
      </ResponsiveDialogContent>
    </ResponsiveDialog>
  );
}

function TopicForm({ forumId, onDone }: { forumId: string; onDone: () => void }) {
  const t = useTranslate();
  const name = `topic:${forumId}`;
  const [before] = useState(() => valuesSetAside<TopicDraft>(name));
  const [colour, setColour] = useState<number>(before.colour ?? noColour);
  const [iconFileId, setIconFileId] = useState(before.iconFileId ?? null);
  const form = useForm({
    resolver: zodResolver(schema),
    // The menu that opens the dialog takes the focus for a moment: leaving the field says nothing.
    mode: "onSubmit",
    defaultValues: { title: before.title ?? "" },
  });
  const { errors, isSubmitting } = form.formState;
  const typed = useWatch({ control: form.control, name: "title" }).trim();
  const forget = useSetAside(name, () =>
    typed || colour || iconFileId ? { title: typed, colour, iconFileId } : null,
  );
  const submit = form.handleSubmit(async ({ title }) => {
    try {
      await ulmera().chats.createTopic(forumId, title, colour || undefined, iconFileId);
      forget();
      trackAnalytics("create_topic");
      onDone();
    } catch (error) {
      toastError("ulmera.left.forumTopics.createFailed", error);
    }
  });
  const label = t("ulmera.left.forumTopics.topicNamePlaceholder");
  return (
    <Form noValidate onSubmit={submit} className="flex flex-col gap-4">
      <div className="flex items-center gap-3.5">
        <span className="relative flex">
          <TopicTile
            colour={colour}
            letter={firstCharacter(typed).toUpperCase() || "#"}
            size="lg"
            className="size-16 rounded-2xl text-2xl"
          />
          <span className="absolute inset-0 flex">
            <AvatarPicker
              client={ulmera()}
              fileId={iconFileId}
              title=""
              size="row"
              shape="rounded"
              badge={false}
              onFile={setIconFileId}
              className={cn("size-16 rounded-2xl", !iconFileId && "opacity-0")}
            />
          </span>
        </span>
        <div className="flex min-w-0 flex-1 flex-col gap-1">
          <Input
            autoFocus
            autoComplete="off"
            maxLength={CHAT_TITLE_MAX}
            aria-label={label}
            aria-invalid={errors.title !== undefined || undefined}
            placeholder={label}
            {...form.register("title")}
          />
          <FieldError>{errors.title?.message}</FieldError>
        </div>
      </div>
      <div className="flex justify-between">
        {TOPIC_COLORS.map((one) => (
          <Swatch key={one} colour={one} isChosen={one === colour} onClick={() => setColour(one)} />
        ))}
      </div>
      <DialogFooter>
        <Button variant="ghost" onClick={onDone}>
          {t("ulmera.left.forumTopics.cancelButton")}
        </Button>
        <Button type="submit" loading={isSubmitting}>
          {t("ulmera.left.forumTopics.createButton")}
        </Button>
      </DialogFooter>
    </Form>
  );
}

type SwatchProps = { colour: number; isChosen: boolean; onClick: () => void };

function Swatch({ colour, isChosen, onClick }: SwatchProps) {
  const t = useTranslate();
  const name =
    colour === noColour
      ? t("ulmera.left.forumTopics.colorTransparent")
      : `#${colour.toString(16).padStart(6, "0")}`;
  return (
    <button
      type="button"
      title={name}
      aria-label={name}
      aria-pressed={isChosen}
      onClick={onClick}
      style={colour === noColour ? undefined : { backgroundColor: rgbFromInt(colour) }}
      className={cn(
        "grid size-9 place-items-center rounded-full",
        colour === noColour ? "border-[1.5px] border-input border-dashed" : "text-overlay",
        isChosen && "shadow-[0_0_0_2px_hsl(var(--popover)),0_0_0_4px_hsl(var(--foreground)/0.85)]",
        focusRing,
      )}
    >
      {isChosen && <Check aria-hidden="true" className="size-4 stroke-2" />}
    </button>
  );
}
