/*
 * Runs a chosen image through the editor and shows the saved file. The chosen file doubles as the
 * open flag: the editor is mounted while it is set, and both cancel and save clear it. The result
 * outlives the editor until the next save replaces it.
 */
import { useState } from "react";
import { ImageEditor } from "@/composer/image-editor/entry";
import { ChooseFile } from "../kit/ChooseFile";
import { Section } from "../kit/Section";

export function Images() {
  const [file, setFile] = useState<File | null>(null);
  const [result, setResult] = useState<{ name: string; url: string } | null>(null);
  return (
    <Section title="Image editor">
      <ChooseFile label="Edit a photo" accept="image/*" onChoose={setFile} />
      {result && <img src={result.url} alt={result.name} className="mt-3 max-h-60 rounded-lg" />}
      {file && (
        <ImageEditor
          file={file}
          onCancel={() => setFile(null)}
          onSave={(saved) => {
            setResult({ name: saved.name, url: URL.createObjectURL(saved) });
            setFile(null);
          }}
        />
      )}
    </Section>
  );
}
