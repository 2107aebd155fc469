/*
 * Switches between two views: the grid of a call's sounds and the form that names a newly chosen
 * file. Picking a file brings up the form; cancelling or a finished upload brings back the grid. A
 * pressed sound goes both to a local player and to the play function of the call's hook.
 */
import { type ReactNode, useRef, useState } from "react";
import { toast } from "sonner";
import { useTranslate } from "@/i18n/i18n";
import type { soundboardSlot } from "@/shell/slots/calls";
import type { SlotProps } from "@/shell/slots/slot";
import { toastError } from "@/ui/overlays/toast-error";
import { AudioFileInput } from "./AudioFileInput";
import { SoundGrid } from "./SoundGrid";
import { SoundLabelForm } from "./SoundLabelForm";
import { SoundEffectPlayer } from "./sound-effects";
import { joinSoundLabel, type SoundLabelValues } from "./sound-label";
import { uploadSound } from "./soundpacks";
import { useCallSounds } from "./use-call-sounds";

/** The soundboard of a running call, where users also add sounds of their own. */
export function SoundboardPopover(call: SlotProps<typeof soundboardSlot>) {
  const translate = useTranslate();
  const { sounds, canSend, loading, canAddPersonal, play } = useCallSounds(call);
  // Made once and kept across renders, because the player itself sees to it that one sound plays
  // at a time. A new one for each render would know nothing of the sound that is under way.
  const [player] = useState(() => new SoundEffectPlayer());
  // The input is rendered outside both views, so the grid's plus button can open it by a click
  // from code.
  const chooser = useRef<HTMLInputElement>(null);
  const [file, setFile] = useState<File | null>(null);
  const add = async (picked: File, { emoji, name }: SoundLabelValues) => {
    try {
      // Without a chat the sound goes into the user's own pack.
      await uploadSound({ file: picked, label: joinSoundLabel(emoji, name), chatId: null });
      toast.success(translate("ulmera.soundboard.add.addedToast", { name: name.trim() }));
      // Reached only after a successful upload. After a failure the file stays, and with it the
      // form and what was typed, for another try.
      setFile(null);
    } catch (error) {
      toastError("ulmera.settings.packs.uploadFailed", error);
    }
  };
  return (
    <div className="flex min-h-0 flex-col gap-3 p-2 in-data-sheet:px-2 in-data-sheet:pb-3 text-sm">
      {file ? (
        <>
          <Heading>{translate("ulmera.soundboard.add.title")}</Heading>
          <SoundLabelForm
            fileName={file.name}
            submitLabel={translate("common.actions.add")}
            onCancel={() => setFile(null)}
            onSubmit={(values) => add(file, values)}
          />
        </>
      ) : (
        <>
          <Heading>{translate("ulmera.calls.soundEffects.title")}</Heading>
          <SoundGrid
            sounds={sounds}
            canSend={canSend}
            loading={loading}
            onPlay={(sound) => {
              // Not awaited: the hook's function is called in the same press, without waiting for
              // the player.
              void player.play(sound);
              play(sound);
            }}
            onAddSound={canAddPersonal ? () => chooser.current?.click() : undefined}
          />
        </>
      )}
      <AudioFileInput ref={chooser} onChoose={([chosen]) => chosen && setFile(chosen)} />
    </div>
  );
}

const Heading = ({ children }: { children: ReactNode }) => (
  <h3 className="font-bold font-title text-base">{children}</h3>
);
