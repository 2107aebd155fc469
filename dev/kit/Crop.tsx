/*
 * Passes a chosen picture to the crop editor and shows what it saves. The file state is also the
 * open state: the editor is mounted while it is set, and close clears it after a cancel and a save
 * alike. The last result stays in view until another save replaces it.
 */
import { useState } from "react";
import { ImageCropEditor } from "@/ui/crop/ImageCropEditor";
import { ChooseFile } from "./ChooseFile";
import { Section } from "./Section";
import { useSample } from "./sample";

/** The editor with every preset; the avatar picker shows the round one. */
export function Crop() {
  const sample = useSample();
  const [file, setFile] = useState<File | null>(null);
  const [result, setResult] = useState<{ name: string; url: string } | null>(null);
  const close = () => setFile(null);
  return (
    <Section title="Crop editor">
      <ChooseFile
        label={sample("Edit a picture", "Изменить картинку")}
        accept="image/*"
        onChoose={setFile}
      />
      {result && <img src={result.url} alt={result.name} className="mt-3 max-h-60 rounded-lg" />}
      {file && (
        <ImageCropEditor
          file={file}
          onCancel={close}
          onSave={(saved) => {
            setResult({ name: saved.name, url: URL.createObjectURL(saved) });
            close();
          }}
        />
      )}
    </Section>
  );
}
