export { RecordButton, type RecordMode } from "./RecordButton";
export { sendVideoNote, sendVoiceMessage } from "./send-recording";
export { useRecorders } from "./use-recorders";
export { useVoiceRecorder } from "./use-voice-recorder";
export { type VideoNoteControl, VideoNoteRecorder } from "./VideoNoteRecorder";
export { VoicePreview } from "./VoicePreview";
export { VoiceRecordingIndicator } from "./VoiceRecordingIndicator";
export type { VideoNote } from "./video-note-recording";
export type { VoiceDraft } from "./voice-recording";
