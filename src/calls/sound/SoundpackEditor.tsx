/*
 * Lists the sounds of a chat or of the user, plays them and lets them be added, relabelled and
 * removed. Chosen or dropped files join a queue, and the add dialog asks about the first one until
 * the queue is empty; closing it drops all that wait. Changes go through the soundpack functions,
 * while the list itself is derived from the stored pack and not kept here. One shared preview
 * plays for all rows, so each row learns from its id whether it is the one.
 */
import type { Sound } from "@proto/ulmera/v1/domain/media_pb";
import { Plus } from "lucide-react";
import { type DragEvent, type ReactNode, useRef, useState } from "react";
import { ulmera } from "@/client/current-client";
import { useTranslate } from "@/i18n/i18n";
import { useDerived } from "@/lib/store/hooks";
import { uuidToString } from "@/schema/ids";
import { pageLog } from "@/telemetry/page-log";
import { cn } from "@/ui/cn";
import { Button } from "@/ui/controls/Button";
import { toastError } from "@/ui/overlays/toast-error";
import { SettingsList } from "@/widgets/settings-shell/SettingsBlock";
import { AudioFileInput } from "./AudioFileInput";
import { AddSoundDialog, EditSoundDialog } from "./SoundDialogs";
import { SoundRow } from "./SoundRow";
import { joinSoundLabel, type SoundLabelValues } from "./sound-label";
import { type PackOwner, packOf, relabelSound, removeSound, uploadSound } from "./soundpacks";
import { useSoundPreview } from "./use-sound-preview";

const texts = "ulmera.settings.packs";

type Props = {
  /** Null for the user's own sounds. */
  chatId: PackOwner;
  readOnly?: boolean;
  /** Says what the sounds are for, beside the button that adds some. */
  heading: ReactNode;
};

/**
 * A shared array keeps its identity, whereas a new one for each reading would look like a change.
 */
const noSounds: readonly Sound[] = [];

/** The sounds of a pack, to be played and changed. Each change is saved at once. */
export function SoundpackEditor({ chatId, readOnly = false, heading }: Props) {
  const translate = useTranslate();
  const sounds = useDerived(() => packOf(chatId).pack?.sounds ?? noSounds, [chatId]);
  const chooser = useRef<HTMLInputElement>(null);
  /** Files that still need a name. */
  const [queue, setQueue] = useState<readonly File[]>([]);
  // Keeps the sound as it was when its row was pressed. Its label opens the dialog, and the sound
  // itself is what gets relabelled.
  const [edited, setEdited] = useState<Sound | null>(null);
  const [isOver, setOver] = useState(false);
  const preview = useSoundPreview();
  // Download addresses by file id, so that playing a sound again needs no new request. A ref will
  // do, as nothing on screen depends on them.
  const urls = useRef(new Map<string, string>());

  const take = (files: readonly File[]) => {
    // Goes by the type that the browser reports: "audio/mpeg" stays, while "image/png" or a file
    // without a type is dropped without a message.
    const audio = files.filter(({ type }) => type.startsWith("audio/"));
    // The test is needed here too, because a drop calls this even when the pack is read-only. New
    // files go to the end, so the one being named stays first.
    if (!readOnly) setQueue((waiting) => [...waiting, ...audio]);
  };
  const upload = async ({ emoji, name }: SoundLabelValues) => {
    // The same file that the add dialog shows.
    const [file] = queue;
    if (!file) return;
    try {
      await uploadSound({ file, label: joinSoundLabel(emoji, name), chatId });
      // Takes out this very file instead of whichever is first, since the queue may have been
      // emptied or filled anew during the upload. The next file then moves up into the dialog.
      // After a failure the file stays first and can be tried again.
      setQueue((waiting) => waiting.filter((one) => one !== file));
    } catch (error) {
      pageLog("web", "error", "[packs] addSound failed", { err: String(error) });
      toastError(`${texts}.uploadFailed`, error);
    }
  };
  const relabel = async ({ emoji, name }: SoundLabelValues) => {
    if (!edited) return;
    try {
      await relabelSound(chatId, edited, joinSoundLabel(emoji, name));
      // Closes the dialog only once the label is saved, so a failure leaves the typed text in
      // place.
      setEdited(null);
    } catch (error) {
      toastError(`${texts}.saveFailed`, error);
    }
  };
  // A failure ends in a toast here, so the row can ignore the promise.
  const remove = (sound: Sound) =>
    removeSound(chatId, sound).catch((error) => toastError(`${texts}.saveFailed`, error));
  const togglePreview = async (id: string) => {
    try {
      // Must be read before the toggle, which changes what plays. It tells a press that stops the
      // sound from one that failed to start it, and only the latter throws the address away.
      const isStopped = preview.playingId === id;
      const url = urls.current.get(id) ?? (await ulmera().media.downloadUrl(id, "original"));
      urls.current.set(id, url);
      const hasBegun = await preview.toggle(id, url);
      // An address is good for a while only: the next press asks for another one.
      if (!hasBegun && !isStopped) urls.current.delete(id);
    } catch {
      // The row stays as it was.
    }
  };
  // Makes the handler for one state of the highlight: true while files are over the editor, false
  // when they leave or are dropped.
  const drag = (isInside: boolean) => (event: DragEvent) => {
    // Other drags, such as selected text, keep the browser's own behaviour.
    if (readOnly || !event.dataTransfer.types.includes("Files")) return;
    // Browsers allow a drop only where dragover was cancelled, and on the drop itself this keeps
    // them from opening the file.
    event.preventDefault();
    // Leaving also fires when the pointer moves onto a child element; the next dragover turns the
    // highlight on again.
    setOver(isInside);
  };

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: who has no pointer uses the button
    <div
      className="flex flex-col gap-3"
      onDragEnter={drag(true)}
      onDragOver={drag(true)}
      onDragLeave={drag(false)}
      onDrop={(event) => {
        // Cancels the browser's handling and ends the highlight before the files are taken.
        drag(false)(event);
        take([...event.dataTransfer.files]);
      }}
    >
      <header className="flex flex-wrap items-center justify-end gap-x-4 gap-y-2">
        <div className="min-w-0 flex-1 basis-52">{heading}</div>
        {!readOnly && (
          <Button onClick={() => chooser.current?.click()}>
            <Plus />
            {translate(`${texts}.addClips`)}
          </Button>
        )}
      </header>
      <div
        className={cn(
          "rounded-2xl",
          isOver && "bg-primary-text/8 shadow-[0_0_0_2px_hsl(var(--primary-text))]",
        )}
      >
        <SettingsList>
          {sounds.length === 0 && (
            <li className="py-7 text-center text-muted-foreground text-xs">
              {translate(`${texts}.emptySoundboard`)}
            </li>
          )}
          {sounds.map((sound, index) => {
            const id = uuidToString(sound.fileId) ?? "";
            // Compared by file id, so a file that the pack holds twice shows as playing in both
            // rows.
            const isPlaying = preview.playingId === id;
            return (
              <SoundRow
                // biome-ignore lint/suspicious/noArrayIndexKey: a pack may hold a file twice
                key={`${id} ${index}`}
                sound={sound}
                isPlaying={isPlaying}
                position={isPlaying ? preview.position : null}
                readOnly={readOnly}
                onSeek={preview.seek}
                onTogglePlay={() => void togglePreview(id)}
                onEdit={() => setEdited(sound)}
                onRemove={() => void remove(sound)}
              />
            );
          })}
        </SettingsList>
      </div>
      <AudioFileInput ref={chooser} multiple onChoose={take} />
      <AddSoundDialog
        file={readOnly ? null : (queue[0] ?? null)}
        onClose={() => setQueue([])}
        onSubmit={upload}
      />
      <EditSoundDialog
        label={edited?.label ?? null}
        onClose={() => setEdited(null)}
        onSubmit={relabel}
      />
    </div>
  );
}
