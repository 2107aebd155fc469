/*
 * Lists the user's chat folders, with a form above for a new one and a delete button in each row.
 * The list is derived from the stores, and neither the form nor a row changes it directly: they
 * send a request through the client and leave the display to the stores. Failures are written to
 * the log and leave the form or the row usable.
 */
import type { Folder as FolderRecord } from "@proto/ulmera/v1/domain/chat_pb";
import { Folder, Plus, Trash2 } from "lucide-react";
import { type FormEvent, useId, useState } from "react";
import { ulmera } from "@/client/current-client";
import { foldersInOrder } from "@/derived/chats/folder-tabs";
import { useTranslate } from "@/i18n/i18n";
import { useDerived } from "@/lib/store/hooks";
import { pageLog } from "@/telemetry/page-log";
import { Button } from "@/ui/controls/Button";
import { EmptyState } from "@/ui/controls/EmptyState";
import { Form } from "@/ui/controls/Form";
import { IconButton } from "@/ui/controls/IconButton";
import { Input } from "@/ui/controls/Input";
import { useConfirm } from "@/ui/overlays/ConfirmProvider";
import { SettingsList, SettingsPageBody } from "@/widgets/settings-shell/SettingsBlock";

const texts = "ulmera.settings.folders";

/**
 * The input stops at this length; the name is trimmed only afterwards, so outer spaces count
 * towards it.
 */
const NAME_LENGTH = 32;

/** The user's own folders of the chat list. */
export function FoldersSection() {
  const translate = useTranslate();
  const { stores } = ulmera();
  // The stores are the only source of the list, so a created or deleted folder shows here once
  // they have changed.
  const folders = useDerived(() => foldersInOrder(stores), [stores]);
  return (
    <SettingsPageBody
      title={translate(`${texts}.title`)}
      description={translate(`${texts}.description`)}
    >
      <NewFolder count={folders.length} />
      {folders.length === 0 ? (
        <EmptyState icon={<Folder />} title={translate(`${texts}.empty`)} />
      ) : (
        <SettingsList>
          {folders.map(([id, folder]) => (
            <FolderRow key={id} id={id} folder={folder} />
          ))}
        </SettingsList>
      )}
    </SettingsPageBody>
  );
}

function NewFolder({ count }: { count: number }) {
  const translate = useTranslate();
  const [name, setName] = useState("");
  const [isBusy, setBusy] = useState(false);
  // Spaces alone give an empty title, which disables the button and makes the submit do nothing.
  const title = name.trim();
  // The name seen in here is the one from the moment of submitting. If "Work" was sent and the
  // field now reads "Family", the field is kept; if it still reads "Work", it is emptied.
  const create = async (event: FormEvent) => {
    event.preventDefault();
    // The busy check keeps a second submit from sending the same folder again while the first is
    // under way.
    if (isBusy || !title) return;
    setBusy(true);
    try {
      // The count of listed folders serves as the position: with three folders the new one gets
      // ord 3.
      await ulmera().chats.upsertFolder({ title, ord: count, chatIds: [] });
      // What was typed meanwhile is the next folder.
      setName((typed) => (typed === name ? "" : typed));
    } catch (error) {
      // The name stays in the field, so the user can submit it again.
      pageLog("web", "error", "[folders] create failed", { err: String(error) });
    }
    // Reached after success and failure alike, since the catch does not throw again; otherwise the
    // form would stay locked.
    setBusy(false);
  };
  return (
    <Form onSubmit={create} className="flex gap-2">
      <Input
        value={name}
        maxLength={NAME_LENGTH}
        aria-label={translate(`${texts}.namePlaceholder`)}
        placeholder={translate(`${texts}.namePlaceholder`)}
        onChange={({ target }) => setName(target.value)}
        className="h-9 min-w-0 flex-1"
      />
      <Button type="submit" disabled={!title} loading={isBusy}>
        <Plus />
        {translate(`${texts}.create`)}
      </Button>
    </Form>
  );
}

function FolderRow({ id, folder }: { id: string; folder: FolderRecord }) {
  const translate = useTranslate();
  const confirm = useConfirm();
  // The delete buttons of all rows have the same title. This id ties each one to its folder's name
  // and chat count for screen readers.
  const nameId = useId();
  const { title, emoji, chatIds } = folder;
  const remove = async () => {
    // Resolves once the user has decided; the folder's title in the question shows which one is
    // meant.
    const isSure = await confirm({
      title: translate(`${texts}.confirmDelete.title`),
      description: translate(`${texts}.confirmDelete.description`, { title }),
      confirmLabel: translate(`${texts}.delete`),
    });
    if (!isSure) return;
    try {
      // The row does not hide itself. After a failure it is simply still there and can be tried
      // again.
      await ulmera().chats.deleteFolder(id);
    } catch (error) {
      pageLog("web", "error", "[folders] delete failed", { err: String(error) });
    }
  };
  return (
    <li className="flex min-h-13 items-center gap-3 py-1.5">
      <div id={nameId} className="min-w-0 flex-1">
        <p className="truncate font-semibold">{emoji ? `${emoji} ${title}` : title}</p>
        <p className="text-muted-foreground text-xs">
          {translate(`${texts}.chatsCount`, { count: chatIds.length })}
        </p>
      </div>
      <IconButton
        size="sm"
        variant="danger"
        icon={<Trash2 />}
        title={translate(`${texts}.delete`)}
        aria-describedby={nameId}
        onClick={() => void remove()}
        className="-mr-2"
      />
    </li>
  );
}
