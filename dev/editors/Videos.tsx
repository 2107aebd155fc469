/*
 * Opens a chosen video in the editor and plays back what was saved. The chosen file decides
 * whether the editor is mounted, and cancel and save both clear it. The result keeps the whole
 * edited video together with the object URLs that the player needs.
 */
import { useState } from "react";
import { type EditedVideo, VideoEditorLazy } from "@/composer/video-editor/entry";
import { ChooseFile } from "../kit/ChooseFile";
import { Section } from "../kit/Section";

export function Videos() {
  const [file, setFile] = useState<File | null>(null);
  const [result, setResult] = useState<(EditedVideo & { url: string; cover?: string }) | null>(
    null,
  );
  return (
    <Section title="Video editor">
      <ChooseFile label="Edit a video" accept="video/*" onChoose={setFile} />
      {result && (
        // biome-ignore lint/a11y/useMediaCaption: chosen by the person who looks at it
        <video
          key={result.url}
          src={result.url}
          poster={result.cover}
          controls
          aria-label={`${result.file.name}, ${result.durationS.toFixed(1)} s`}
          className="mt-3 max-h-60 rounded-lg"
        />
      )}
      {file && (
        <VideoEditorLazy
          file={file}
          onCancel={() => setFile(null)}
          onSave={(video) => {
            // The URL is also the player's key, so the next save gets a new video element.
            const url = URL.createObjectURL(video.file);
            // Without a thumb, cover stays undefined and the player gets no poster.
            const cover = video.thumb && URL.createObjectURL(video.thumb);
            setResult({ ...video, url, cover });
            setFile(null);
          }}
        />
      )}
    </Section>
  );
}
