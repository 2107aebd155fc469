/*
 * Shows the menu components side by side and supplies a sample item list that other sections can
 * reuse. useMenuItems builds the list as data, and Menus passes one list to two ActionMenu
 * instances, one as a dropdown and one as a context menu. The remaining menus are put together by
 * hand from the dropdown and context menu parts. Most entries do nothing when chosen; the few live
 * ones change local state or ask for confirmation.
 */
import {
  Archive,
  BellOff,
  CheckCheck,
  Download,
  Folder,
  LogOut,
  Pin,
  Search,
  Volume2,
} from "lucide-react";
import { useState } from "react";
import { cn } from "@/ui/cn";
import { Button } from "@/ui/controls/Button";
import { Kbd } from "@/ui/controls/Kbd";
import { Slider } from "@/ui/controls/Slider";
import { emojiFont } from "@/ui/emoji/emoji-font";
import { ActionMenu } from "@/ui/menus/ActionMenu";
import type { ActionMenuItem } from "@/ui/menus/action-menu-items";
import {
  ContextMenu,
  ContextMenuContent,
  ContextMenuItem,
  ContextMenuPanel,
  ContextMenuSeparator,
  ContextMenuTrigger,
} from "@/ui/menus/ContextMenu";
import {
  DropdownMenu,
  DropdownMenuCheckboxItem,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuLabel,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from "@/ui/menus/DropdownMenu";
import { useConfirm } from "@/ui/overlays/ConfirmProvider";
import { Row, Section } from "./Section";
import { useSample } from "./sample";

/** One item of every kind. */
export function useMenuItems(): ActionMenuItem[] {
  // The hooks make this a hook too, so it must be called unconditionally from a component. Each
  // call has its own archive and volume state; menus share that state only when they are given the
  // same returned list.
  const sample = useSample();
  const confirm = useConfirm();
  const [isArchiveShown, setArchiveShown] = useState(true);
  // The slider takes a list of values, so the single volume of 60 is wrapped in an array and the
  // setter receives an array back.
  const [volume, setVolume] = useState([60]);
  // Shared by the entries that exist only to be seen.
  const onSelect = () => {};
  // The list is rebuilt on each render, so checked, the slider value and the handlers reflect the
  // latest state. Entries are told apart by kind: a group nests a further items list, and a custom
  // entry brings its own element instead of a label and handler. The Work entry has a constant
  // checked value, so choosing it leaves its tick in place.
  return [
    { kind: "action", icon: <Pin />, label: sample("Unpin", "Открепить"), onSelect },
    {
      kind: "action",
      icon: <CheckCheck />,
      label: sample("Mark as read", "Отметить прочитанным"),
      keepOpen: true,
      onSelect,
    },
    {
      kind: "group",
      icon: <BellOff />,
      label: sample("Mute", "Без звука"),
      items: [
        { kind: "action", label: sample("For an hour", "На час"), onSelect },
        { kind: "action", label: sample("For ever", "Навсегда"), onSelect },
      ],
    },
    { kind: "action", icon: <Archive />, label: sample("Archive", "В архив"), onSelect },
    {
      kind: "group",
      icon: <Folder />,
      label: sample("Folder", "Папка"),
      items: [{ kind: "check", label: sample("Work", "Работа"), checked: true, onSelect }],
    },
    { kind: "separator" },
    {
      kind: "check",
      label: sample("Show archive", "Показывать архив"),
      checked: isArchiveShown,
      keepOpen: true,
      // Flips the value seen by this render: the first choice turns true into false, and the
      // render that follows creates a handler that turns false into true. keepOpen is set here so
      // that the tick can be seen changing.
      onSelect: () => setArchiveShown(!isArchiveShown),
    },
    {
      kind: "action",
      icon: <Search />,
      label: sample("Search", "Искать в переписке"),
      trailing: <Kbd>Ctrl F</Kbd>,
      onSelect,
    },
    {
      kind: "action",
      icon: <Download />,
      label: sample("Show in folder", "Показать в папке"),
      disabled: true,
      onSelect,
    },
    {
      kind: "custom",
      render: (
        <div className="flex h-10 items-center gap-3 px-2.5 text-muted-foreground">
          <Volume2 className="size-4 shrink-0" />
          <Slider
            aria-label={sample("Volume", "Громкость")}
            value={volume}
            onValueChange={setVolume}
          />
        </div>
      ),
    },
    { kind: "separator" },
    {
      kind: "action",
      icon: <LogOut />,
      label: sample("Leave", "Покинуть"),
      destructive: true,
      // confirm returns a promise, which void discards on purpose: the question is shown, but
      // either answer leads to nothing.
      onSelect: () => void confirm({ title: sample("Leave chat?", "Покинуть чат?") }),
    },
  ];
}

/**
 * Shared by the two areas that open a context menu, so that both offer a target of the same look
 * and size.
 */
const area =
  "grid h-16 w-full place-items-center rounded-xl bg-tint-rest px-4 text-center text-muted-foreground";

export function Menus() {
  const sample = useSample();
  // A single call feeds both action menus below, so switching the archive entry or moving the
  // volume in one also shows in the other.
  const items = useMenuItems();
  // The hand-built context menu splits its content into panels: a row of emoji marked for the top
  // side, then the plain items, then a separate panel for the last entry. Each emoji is its own
  // key, so the row can't repeat one. The collision padding of 72 applies to the top and bottom
  // only.
  return (
    <Section title="Menus">
      <Row>
        <ActionMenu
          mode="dropdown"
          title="Lantern launch"
          items={items}
          align="start"
          trigger={<Button variant="outline">{sample("Action menu", "Меню действий")}</Button>}
        />
        <SortMenu />
        <ContextMenu>
          <ContextMenuTrigger>
            <div className={area}>
              {sample("Right click or long press", "Правая кнопка или долгое нажатие")}
            </div>
          </ContextMenuTrigger>
          <ContextMenuContent className="w-56" collisionPadding={{ top: 72, bottom: 72 }}>
            <ContextMenuPanel side="top" className="rounded-full">
              <div className="flex">
                {["👍", "❤️", "😂", "🎉"].map((emoji) => (
                  <ContextMenuItem key={emoji} className={cn("justify-center text-xl", emojiFont)}>
                    {emoji}
                  </ContextMenuItem>
                ))}
              </div>
            </ContextMenuPanel>
            <ContextMenuItem>
              <Pin /> {sample("Pin", "Закрепить")}
            </ContextMenuItem>
            <ContextMenuSeparator />
            <ContextMenuItem variant="destructive">
              <LogOut /> {sample("Leave", "Покинуть")}
            </ContextMenuItem>
            <ContextMenuPanel>
              <ContextMenuItem>
                <CheckCheck /> {sample("Seen by 7", "Просмотрели 7")}
              </ContextMenuItem>
            </ContextMenuPanel>
          </ContextMenuContent>
        </ContextMenu>
        <ActionMenu
          mode="context"
          items={items}
          trigger={
            <div className={area}>
              {sample("Action menu as context menu", "Меню действий как контекстное")}
            </div>
          }
        />
      </Row>
    </Section>
  );
}

/**
 * Built directly from the dropdown parts instead of an item list, to show radio and checkbox
 * entries. Both are controlled by the state here, and nothing is actually sorted or muted.
 */
function SortMenu() {
  const sample = useSample();
  const [isQuiet, setQuiet] = useState(false);
  // Has to equal the value of one of the radio items, date or name, for that item to show as
  // selected.
  const [order, setOrder] = useState("date");
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <Button variant="outline">{sample("Dropdown", "Список")}</Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent className="w-56">
        <DropdownMenuLabel>{sample("Sort by", "Порядок")}</DropdownMenuLabel>
        <DropdownMenuRadioGroup value={order} onValueChange={setOrder}>
          <DropdownMenuRadioItem value="date">{sample("Date", "По дате")}</DropdownMenuRadioItem>
          <DropdownMenuRadioItem value="name">{sample("Name", "По имени")}</DropdownMenuRadioItem>
        </DropdownMenuRadioGroup>
        <DropdownMenuSeparator />
        <DropdownMenuCheckboxItem checked={isQuiet} onCheckedChange={setQuiet}>
          {sample("Quiet", "Без звука")}
        </DropdownMenuCheckboxItem>
        <DropdownMenuItem variant="destructive">
          <LogOut /> {sample("Leave", "Покинуть")}
        </DropdownMenuItem>
      </DropdownMenuContent>
    </DropdownMenu>
  );
}
