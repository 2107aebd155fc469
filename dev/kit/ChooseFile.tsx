import { Button } from "@/ui/controls/Button";

type Props = { label: string; accept: string; onChoose: (file: File | null) => void };

/** A button that lets a file be chosen, the same one again too. */
export function ChooseFile({ label, accept, onChoose }: Props) {
  return (
    <Button asChild variant="outline">
      <label>
        {label}
        <input
          type="file"
          accept={accept}
          className="sr-only"
          onChange={(event) => {
            onChoose(event.target.files?.[0] ?? null);
            event.target.value = "";
          }}
        />
      </label>
    </Button>
  );
}
