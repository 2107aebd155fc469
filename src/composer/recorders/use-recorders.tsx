import { SendHorizontal, Square } from "lucide-react";
import { type KeyboardEvent, useEffect, useEffectEvent, useRef, useState } from "react";
import { clientValue } from "@/client/client-value";
import { type UlmeraClient, ulmera, ulmeraOrNull } from "@/client/current-client";
import type { ChatCapabilities } from "@/derived/messages/capabilities";
import { perClient } from "@/derived/per-client";
import { useTranslate } from "@/i18n/i18n";
import { useRow, useValue } from "@/lib/store/hooks";
import { TableStore } from "@/lib/store/table-store";
import { noteUnsavedWork, useUnsavedWork } from "@/lib/unsaved-work";
import { IconButton } from "@/ui/controls/IconButton";
import { useEscape } from "@/ui/history/escape";
import { RecordButton, type RecordMode } from "./RecordButton";
import { type RecordingTarget, sendVideoNote, sendVoiceMessage } from "./send-recording";
import { useVoiceRecorder } from "./use-voice-recorder";
import { type VideoNoteControl, VideoNoteRecorder } from "./VideoNoteRecorder";
import { VoicePreview } from "./VoicePreview";
import { VoiceRecordingIndicator } from "./VoiceRecordingIndicator";
import type { VideoNote } from "./video-note-recording";
import type { VoiceDraft } from "./voice-recording";

/** Recordings that wait to be sent, by the place that they were made for. */
const draftsOf = perClient(() => new TableStore<VoiceDraft>());

noteUnsavedWork(() => {
  const client = ulmeraOrNull();
  return client !== null && draftsOf(client).size > 0;
});

function dropDraft(client: UlmeraClient, place: string): void {
  const drafts = draftsOf(client);
  const draft = drafts.get(place);
  drafts.delKey(place);
  if (draft) URL.revokeObjectURL(draft.url);
}

/** What the user records with: the same in all chats. */
const recordMode = clientValue<RecordMode>("voice");

/** A key that is still held down from the button before isn't meant for this one. */
const ignoreRepeat = (event: KeyboardEvent) => event.repeat && event.preventDefault();

/** The second half of a double click on the button that sends lands on the one that records. */
const lateClickMs = 500;

type Options = {
  /** What a recording is made for; never sent to another. */
  place: string;
  caps: Pick<ChatCapabilities, "canVoice" | "canVideoNote">;
  /** The user writes or edits: recordings wait until they are done. */
  isWriting: boolean;
  hasAttachments: boolean;
  /** Where a recording goes, with what it answers by then. */
  target: () => RecordingTarget;
  /** It is on its way: the reply is answered. */
  onSent: () => void;
  /** Nothing is recorded or waits any more: the user may write. */
  onDone: () => void;
};

/** Voice messages and round videos of a composer, from the button to the sent message. */
export function useRecorders({ place, caps, isWriting, hasAttachments, ...options }: Options) {
  const { target, onSent, onDone } = options;
  const client = ulmera();
  const translate = useTranslate();
  const drafts = draftsOf(client);
  const draft = useRow(drafts, place);
  const chosenMode = useValue(recordMode);
  // Where the chosen one isn't allowed its button couldn't be pressed to change it.
  const mode = caps.canVideoNote ? chosenMode : "voice";
  const couldSendUntil = useRef(Number.NEGATIVE_INFINITY);
  const canSend = isWriting || hasAttachments || draft !== undefined;
  useEffect(() => {
    if (!canSend) return;
    return () => {
      couldSendUntil.current = performance.now();
    };
  }, [canSend]);
  /** What the round video is made for that is being recorded. */
  const [filmedFor, setFilmedFor] = useState<{ place: string; target: RecordingTarget } | null>(
    null,
  );
  const film = useRef<VideoNoteControl>(null);
  const voice = useVoiceRecorder({
    owner: isWriting ? "" : place,
    onRecorded: (owner, recorded) => {
      dropDraft(client, owner);
      drafts.setKey(owner, recorded);
    },
  });

  useUnsavedWork(filmedFor !== null);
  // Minutes of speech don't go with one key.
  useEscape("edit", voice.isRecording, voice.stop);

  const waiting = !isWriting && draft !== undefined;
  const step = voice.isRecording ? "recording" : waiting ? "preview" : null;
  const lastStep = useRef(step);
  const stepButton = useRef<HTMLButtonElement>(null);
  const goOn = useEffectEvent(onDone);
  // The keyboard goes along: to the button that stops, the one that sends, and back to the text.
  useEffect(() => {
    const before = lastStep.current;
    lastStep.current = step;
    if (before === step) return;
    if (step === null) goOn();
    else if (step === "recording") voice.ringRef.current?.focus();
    else if (before === "recording") stepButton.current?.focus();
  }, [step, voice.ringRef]);

  const sendDraft = (waiting: VoiceDraft) => {
    drafts.delKey(place);
    void sendVoiceMessage(client, waiting, target()).then((isSent) => {
      if (isSent) return;
      // Back to where it was made, unless the next one waits there already.
      if (drafts.get(place)) URL.revokeObjectURL(waiting.url);
      else drafts.setKey(place, waiting);
    });
    onSent();
  };

  const endFilm = () => setFilmedFor(null);
  const sendNote = (note: VideoNote) => {
    if (filmedFor) void sendVideoNote(client, note, filmedFor.target);
    if (filmedFor?.place === place) onSent();
    endFilm();
  };

  const overlay = filmedFor && (
    <VideoNoteRecorder
      controlRef={film}
      onCancel={endFilm}
      onRecorded={sendNote}
      onClosed={onDone}
    />
  );
  const solidButton = {
    variant: "solid" as const,
    shape: "lg" as const,
    "aria-label": translate("ulmera.middle.composer.send"),
  };

  if (voice.isRecording) {
    return {
      overlay,
      strip: <VoiceRecordingIndicator durationMs={voice.durationMs} onCancel={voice.cancel} />,
      button: (
        <IconButton
          // Another button than the one that sends: a key held down must not press both.
          key="stop"
          {...solidButton}
          ref={voice.ringRef}
          icon={<Square className="size-4 animate-pulse fill-current" />}
          onClick={voice.stop}
          onKeyDown={ignoreRepeat}
        />
      ),
    };
  }
  if (draft && !isWriting) {
    return {
      overlay,
      strip: (
        <VoicePreview
          key={draft.url}
          {...draft}
          onDelete={() => dropDraft(client, place)}
          onRerecord={() => {
            dropDraft(client, place);
            voice.start();
          }}
        />
      ),
      button: (
        <IconButton
          {...solidButton}
          ref={stepButton}
          icon={<SendHorizontal />}
          onClick={() => sendDraft(draft)}
          onKeyDown={ignoreRepeat}
        />
      ),
    };
  }
  const canRecord = caps.canVoice && !isWriting && !hasAttachments;
  return {
    overlay,
    /** Stands in the place of the input. */
    strip: null,
    /** Stands in the place of the button that sends what is written. */
    button: canRecord && (
      <RecordButton
        mode={mode}
        onModeChange={(newMode) => {
          if (performance.now() - couldSendUntil.current > lateClickMs) recordMode.set(newMode);
        }}
        {...caps}
        onStart={() =>
          mode === "voice" ? voice.start() : setFilmedFor({ place, target: target() })
        }
        onRelease={() => (mode === "voice" ? voice.stop() : film.current?.stop(true))}
      />
    ),
  };
}
