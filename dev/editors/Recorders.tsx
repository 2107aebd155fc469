/*
 * Wires the voice and video note recorders into a bare composer bar that switches between two
 * chats. The bar shows a preview if the current chat has a draft, else an indicator while voice is
 * recording, else a placeholder, and the button beside it follows the same order. A video note
 * takes another path: filming mounts its own recorder, and the result is played below the bar
 * without being tied to a chat.
 */
import { Send, Square } from "lucide-react";
import { useRef, useState } from "react";
import {
  RecordButton,
  type RecordMode,
  useVoiceRecorder,
  type VideoNote,
  type VideoNoteControl,
  VideoNoteRecorder,
  type VoiceDraft,
  VoicePreview,
  VoiceRecordingIndicator,
} from "@/composer/recorders/entry";
import { useTranslate } from "@/i18n/i18n";
import { IconButton } from "@/ui/controls/IconButton";
import { SegmentedControl } from "@/ui/controls/SegmentedControl";
import { Section } from "../kit/Section";

const chats = ["one", "two"];

/** A composer without anything but its recorders, for two chats. */
export function Recorders() {
  const translate = useTranslate();
  const [chat, setChat] = useState("one");
  const [mode, setMode] = useState<RecordMode>("voice");
  // Keyed by chat, so switching back and forth keeps each chat's draft. A missing key and null
  // both mean that there is no draft.
  const [drafts, setDrafts] = useState<Record<string, VoiceDraft | null>>({});
  const [isFilming, setFilming] = useState(false);
  const [note, setNote] = useState<VideoNote | null>(null);
  // Handed to the video recorder so that releasing the record button, which sits outside it, can
  // stop the filming.
  const film = useRef<VideoNoteControl>(null);

  // The owner is an argument and is not read from chat, so a recording is filed under the chat it
  // is reported for, even if another one is selected by then. The updater form merges into the
  // latest map and leaves the other chat's draft alone.
  const setDraft = (owner: string, draft: VoiceDraft | null) =>
    setDrafts((all) => ({ ...all, [owner]: draft }));
  const voice = useVoiceRecorder({ owner: chat, onRecorded: setDraft });
  const draft = drafts[chat];

  return (
    <Section title="Recorders" className="max-w-160">
      <SegmentedControl
        value={chat}
        options={chats.map((value) => ({ value, label: `Chat ${value}` }))}
        onChange={setChat}
        className="mb-3"
      />
      <div className="floating-island flex items-center gap-1 rounded-2xl p-1.5">
        {draft ? (
          <VoicePreview
            {...draft}
            onDelete={() => setDraft(chat, null)}
            onRerecord={() => {
              // The draft has to go, because while it is set the preview wins over the recording
              // indicator.
              setDraft(chat, null);
              voice.start();
            }}
          />
        ) : voice.isRecording ? (
          <VoiceRecordingIndicator durationMs={voice.durationMs} onCancel={voice.cancel} />
        ) : (
          <span className="flex-1 px-4 text-muted-foreground text-sm">
            {translate("ulmera.middle.composer.placeholder")}
          </span>
        )}
        {draft || voice.isRecording ? (
          <IconButton
            ref={(element) => {
              // React calls this with null when the button unmounts, so ringRef does not hold on
              // to a removed element.
              voice.ringRef.current = element;
            }}
            variant="solid"
            icon={draft ? <Send /> : <Square className="animate-pulse fill-current" />}
            title={translate("ulmera.middle.composer.send")}
            onClick={draft ? () => setDraft(chat, null) : voice.stop}
          />
        ) : (
          <RecordButton
            mode={mode}
            onModeChange={setMode}
            canVoice
            canVideoNote
            onStart={() => (mode === "voice" ? voice.start() : setFilming(true))}
            onRelease={() => (mode === "voice" ? voice.stop() : film.current?.stop(true))}
          />
        )}
      </div>
      {isFilming && (
        <VideoNoteRecorder
          controlRef={film}
          onCancel={() => setFilming(false)}
          onRecorded={(recorded) => {
            setNote(recorded);
            setFilming(false);
          }}
        />
      )}
      {note && <Note key={note.blob.size} note={note} />}
    </Section>
  );
}

function Note({ note }: { note: VideoNote }) {
  // The lazy initializer keeps one URL through re-renders. A URL made during each render would
  // change src and load the recording again.
  const [url] = useState(() => URL.createObjectURL(note.blob));
  return (
    // biome-ignore lint/a11y/useMediaCaption: a recording of the person who looks at it
    <video
      src={url}
      controls
      aria-label={`${note.mime}, ${note.durationSeconds} s`}
      className="mt-3 size-56 rounded-full"
    />
  );
}
