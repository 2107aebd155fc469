import { FileText, Image, Music, Paperclip } from "lucide-react";
import { type ChangeEvent, type Ref, useRef } from "react";
import { loadCreation } from "@/composer/create/entry";
import { loadImageEditor } from "@/composer/image-editor/entry";
import type { ChatCapabilities } from "@/derived/messages/capabilities";
import { useTranslate } from "@/i18n/i18n";
import { loadWhenIdle } from "@/lib/idle";
import { loadSoon } from "@/shell/load-ahead";
import { IconButton } from "@/ui/controls/IconButton";
import { ActionMenu } from "@/ui/menus/ActionMenu";
import type { ActionMenuItem } from "@/ui/menus/action-menu-items";

const pickers = [
  {
    right: "canAttachPhotoVideo",
    label: "attachPhotoOrVideo",
    icon: <Image />,
    accept: "image/*,video/*",
  },
  { right: "canAttachFile", label: "attachFile", icon: <FileText />, accept: undefined },
  { right: "canAttachMusic", label: "attachMusic", icon: <Music />, accept: "audio/*" },
] as const;

/** As long as the menu takes to come. */
const openingMs = 300;

/** What its entries lead to comes while somebody reads them. */
function loadNext(isOpen: boolean): void {
  const load = () => loadSoon({ load: loadImageEditor }, { load: loadCreation });
  if (isOpen) loadWhenIdle(load, openingMs);
}

type AttachMenuProps = {
  caps: ChatCapabilities;
  onFiles: (files: File[]) => void;
  /** What isn't a file. */
  more: readonly ActionMenuItem[];
  onCloseAutoFocus: (event: Event) => void;
};

/** What can go with a message, or in place of its text. Absent where nothing may. */
export function AttachMenu({ caps, onFiles, more, onCloseAutoFocus }: AttachMenuProps) {
  const translate = useTranslate();
  const inputs = useRef(new Map<string, HTMLInputElement>());
  const files = pickers
    .filter(({ right }) => caps[right])
    .map(
      ({ label, icon }): ActionMenuItem => ({
        kind: "action",
        icon,
        label: translate(`ulmera.middle.composer.${label}`),
        onSelect: () => inputs.current.get(label)?.click(),
      }),
    );
  const items = [...files, ...more];
  if (items.length === 0) return null;
  return (
    <>
      <ActionMenu
        mode="dropdown"
        side="top"
        align="start"
        // At the corner of the island, as far above it as the lists are.
        alignOffset={-8}
        sideOffset={16}
        items={items}
        onOpenChange={loadNext}
        onCloseAutoFocus={onCloseAutoFocus}
        trigger={
          <IconButton
            icon={<Paperclip />}
            aria-label={translate("ulmera.middle.composer.attach")}
            className="data-[state=open]:bg-primary-soft data-[state=open]:text-primary-soft-foreground"
          />
        }
      />
      {pickers.map(({ label, accept }) => (
        <FileInput
          key={label}
          accept={accept}
          onFiles={onFiles}
          ref={(input) => {
            if (input) inputs.current.set(label, input);
          }}
        />
      ))}
    </>
  );
}

type FileInputProps = {
  accept?: string;
  onFiles: (files: File[]) => void;
  ref: Ref<HTMLInputElement>;
};

/** The system's own dialog for files. */
export function FileInput({ accept, onFiles, ref }: FileInputProps) {
  const take = ({ currentTarget }: ChangeEvent<HTMLInputElement>) => {
    onFiles([...(currentTarget.files ?? [])]);
    // Else the same file couldn't be chosen again.
    currentTarget.value = "";
  };
  return <input ref={ref} type="file" multiple hidden accept={accept} onChange={take} />;
}
