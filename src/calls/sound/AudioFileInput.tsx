import type { Ref } from "react";

type Props = {
  /** To be clicked by the button that stands for it. */
  ref: Ref<HTMLInputElement>;
  multiple?: boolean;
  onChoose: (files: readonly File[]) => void;
};

export const AudioFileInput = ({ ref, multiple = false, onChoose }: Props) => (
  <input
    ref={ref}
    type="file"
    accept="audio/*"
    multiple={multiple}
    hidden
    onChange={({ currentTarget }) => {
      onChoose([...(currentTarget.files ?? [])]);
      // The same file may be chosen again.
      currentTarget.value = "";
    }}
  />
);
