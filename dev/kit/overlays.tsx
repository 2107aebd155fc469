import {
  Archive,
  BellOff,
  CheckCheck,
  Download,
  Folder,
  LogOut,
  Pin,
  Search,
  Smile,
  Volume2,
} from "lucide-react";
import { type ComponentProps, type ReactNode, useState } from "react";
import { toast } from "sonner";
import { Button } from "@/ui/controls/Button";
import { Field, FieldLabel } from "@/ui/controls/Field";
import { IconButton } from "@/ui/controls/IconButton";
import { Input } from "@/ui/controls/Input";
import { Kbd } from "@/ui/controls/Kbd";
import { Slider } from "@/ui/controls/Slider";
import { EmojiPicker } from "@/ui/emoji/EmojiPicker";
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
import {
  ResponsivePopover,
  ResponsivePopoverContent,
  ResponsivePopoverTrigger,
} from "@/ui/menus/ResponsivePopover";
import {
  AlertDialog,
  AlertDialogAction,
  AlertDialogCancel,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogFooter,
  AlertDialogHeader,
  AlertDialogTitle,
} from "@/ui/overlays/AlertDialog";
import { ConfirmProvider, useConfirm } from "@/ui/overlays/ConfirmProvider";
import {
  DialogBody,
  DialogClose,
  DialogDescription,
  DialogFooter,
  DialogForm,
  DialogHeader,
  DialogSubmit,
  DialogTitle,
} from "@/ui/overlays/DialogParts";
import { ResponsiveDialog, ResponsiveDialogContent } from "@/ui/overlays/ResponsiveDialog";
import { Toaster } from "@/ui/overlays/Toaster";
import { toastError } from "@/ui/overlays/toast-error";
import { Section } from "./Section";

export function OverlaySections() {
  return (
    <ConfirmProvider>
      <div className="grid gap-x-10 sm:grid-cols-2 md:grid-cols-3">
        <Menus />
        <Popovers />
        <Dialogs />
        <Questions />
        <Toasts />
      </div>
      <Toaster
        position="top-center"
        closeButton
        mobileOffset={{ top: "calc(0.75rem + var(--safe-top))" }}
      />
    </ConfirmProvider>
  );
}

const Row = ({ children }: { children: ReactNode }) => (
  <div className="flex flex-wrap gap-2">{children}</div>
);

const TextField = ({ label, ...props }: ComponentProps<typeof Input> & { label: string }) => (
  <Field>
    <FieldLabel>{label}</FieldLabel>
    <Input {...props} />
  </Field>
);

/** A dialog behind a button. */
function Opener({
  label,
  children,
}: {
  label: string;
  children: (close: () => void) => ReactNode;
}) {
  const [open, setOpen] = useState(false);
  return (
    <>
      <Button variant="outline" onClick={() => setOpen(true)}>
        {label}
      </Button>
      <ResponsiveDialog open={open} onOpenChange={setOpen}>
        {children(() => setOpen(false))}
      </ResponsiveDialog>
    </>
  );
}

function useMenuItems(): ActionMenuItem[] {
  const [isArchiveShown, setArchiveShown] = useState(true);
  const [volume, setVolume] = useState(60);
  const onSelect = () => {};
  return [
    { kind: "action", icon: <Pin />, label: "Unpin", onSelect },
    { kind: "action", icon: <CheckCheck />, label: "Mark as read", keepOpen: true, onSelect },
    {
      kind: "group",
      icon: <BellOff />,
      label: "Mute",
      items: [
        { kind: "action", label: "For an hour", onSelect },
        { kind: "action", label: "For ever", onSelect },
      ],
    },
    { kind: "action", icon: <Archive />, label: "Archive", onSelect },
    {
      kind: "group",
      icon: <Folder />,
      label: "Folder",
      items: [{ kind: "check", label: "Work", checked: true, onSelect }],
    },
    { kind: "separator" },
    {
      kind: "check",
      label: "Show archive",
      checked: isArchiveShown,
      keepOpen: true,
      onSelect: () => setArchiveShown(!isArchiveShown),
    },
    { kind: "action", icon: <Search />, label: "Search", trailing: <Kbd>Ctrl F</Kbd>, onSelect },
    { kind: "action", icon: <Download />, label: "Show in folder", disabled: true, onSelect },
    {
      kind: "custom",
      render: (
        <div className="flex h-10 items-center gap-3 px-2.5 text-muted-foreground">
          <Volume2 className="size-4 shrink-0" />
          <Slider
            aria-label="Volume"
            value={[volume]}
            onValueChange={([next = 0]) => setVolume(next)}
          />
        </div>
      ),
    },
    { kind: "separator" },
    { kind: "action", icon: <LogOut />, label: "Leave", destructive: true, onSelect },
  ];
}

function Menus() {
  const items = useMenuItems();
  const [isQuiet, setQuiet] = useState(false);
  const [order, setOrder] = useState("date");
  return (
    <Section title="Menus">
      <Row>
        <ActionMenu
          mode="dropdown"
          title="Lantern launch"
          items={items}
          align="start"
          trigger={<Button variant="outline">Action menu</Button>}
        />
        <DropdownMenu>
          <DropdownMenuTrigger asChild>
            <Button variant="outline">Dropdown</Button>
          </DropdownMenuTrigger>
          <DropdownMenuContent>
            <DropdownMenuLabel>Sort by</DropdownMenuLabel>
            <DropdownMenuRadioGroup value={order} onValueChange={setOrder}>
              <DropdownMenuRadioItem value="date">Date</DropdownMenuRadioItem>
              <DropdownMenuRadioItem value="name">Name</DropdownMenuRadioItem>
            </DropdownMenuRadioGroup>
            <DropdownMenuSeparator />
            <DropdownMenuCheckboxItem checked={isQuiet} onCheckedChange={setQuiet}>
              Quiet
            </DropdownMenuCheckboxItem>
            <DropdownMenuItem variant="destructive">
              <LogOut /> Leave
            </DropdownMenuItem>
          </DropdownMenuContent>
        </DropdownMenu>
        <ContextMenu>
          <ContextMenuTrigger>
            <div className="grid h-16 w-full place-items-center rounded-xl bg-tint-rest text-muted-foreground">
              Right click or long press
            </div>
          </ContextMenuTrigger>
          <ContextMenuContent className="w-56">
            <ContextMenuItem>
              <Pin /> Pin
            </ContextMenuItem>
            <ContextMenuSeparator />
            <ContextMenuItem variant="destructive">
              <LogOut /> Leave
            </ContextMenuItem>
            <ContextMenuPanel>
              <ContextMenuItem>
                <CheckCheck /> Seen by 7
              </ContextMenuItem>
            </ContextMenuPanel>
          </ContextMenuContent>
        </ContextMenu>
        <ActionMenu
          mode="context"
          items={items}
          trigger={
            <div className="grid h-16 w-full place-items-center rounded-xl bg-tint-rest text-muted-foreground">
              Action menu as context menu
            </div>
          }
        />
      </Row>
    </Section>
  );
}

function Popovers() {
  const [status, setStatus] = useState("");
  const [message, setMessage] = useState("");
  return (
    <Section title="Popovers">
      <Row>
        <ResponsivePopover>
          <ResponsivePopoverTrigger asChild>
            <Button variant="outline">Status</Button>
          </ResponsivePopoverTrigger>
          <ResponsivePopoverContent label="Status" align="start">
            <div className="flex items-center gap-1">
              <IconButton icon={<Smile />} aria-label="Emoji" />
              <Input
                aria-label="Custom status"
                placeholder="What's happening?"
                value={status}
                onChange={(event) => setStatus(event.target.value)}
              />
            </div>
          </ResponsivePopoverContent>
        </ResponsivePopover>
        <ResponsivePopover>
          <ResponsivePopoverTrigger asChild>
            <Button variant="outline">Emoji</Button>
          </ResponsivePopoverTrigger>
          <ResponsivePopoverContent label="Emoji" className="w-auto" sheetClassName="items-center">
            <EmojiPicker compact onSelect={(emoji) => setMessage(message + emoji)} />
          </ResponsivePopoverContent>
        </ResponsivePopover>
        <Input
          aria-label="Message"
          value={message}
          onChange={(event) => setMessage(event.target.value)}
        />
      </Row>
    </Section>
  );
}

function Dialogs() {
  const [name, setName] = useState("Harbour");
  const items = useMenuItems();
  return (
    <Section title="Dialogs">
      <Row>
        <Opener label="New folder">
          {(close) => (
            <ResponsiveDialogContent>
              <DialogHeader>
                <DialogTitle>New folder</DialogTitle>
              </DialogHeader>
              <DialogForm
                onSubmit={(event) => {
                  event.preventDefault();
                  close();
                }}
              >
                <TextField
                  label="Name"
                  value={name}
                  onChange={(event) => setName(event.target.value)}
                />
                <ActionMenu
                  mode="dropdown"
                  items={items}
                  trigger={<Button variant="secondary">Menu in a dialog</Button>}
                />
              </DialogForm>
              <DialogFooter>
                <DialogClose asChild>
                  <Button variant="ghost">Cancel</Button>
                </DialogClose>
                <DialogSubmit>Create</DialogSubmit>
              </DialogFooter>
            </ResponsiveDialogContent>
          )}
        </Opener>
        <Opener label="Page">
          {(close) => (
            <ResponsiveDialogContent fullscreen pageSubtitle="Lantern launch">
              <DialogHeader>
                <DialogTitle>New event</DialogTitle>
                <DialogDescription>Everyone in the chat gets an invitation.</DialogDescription>
              </DialogHeader>
              <DialogForm
                onSubmit={(event) => {
                  event.preventDefault();
                  toast.success("Event created");
                  close();
                }}
              >
                <DialogBody>
                  <div className="flex flex-col gap-3">
                    {["Title", "Place", "Link", "Guests", "Reminder", "Notes", "Tags"].map(
                      (label) => (
                        <TextField key={label} label={label} />
                      ),
                    )}
                  </div>
                </DialogBody>
                <DialogFooter>
                  <Button variant="ghost" onClick={close}>
                    Cancel
                  </Button>
                  <DialogSubmit pageChildren="Create">Create event</DialogSubmit>
                </DialogFooter>
              </DialogForm>
            </ResponsiveDialogContent>
          )}
        </Opener>
      </Row>
    </Section>
  );
}

function Questions() {
  const [open, setOpen] = useState(false);
  const [answer, setAnswer] = useState("");
  const confirm = useConfirm();
  const ask = async () => {
    const isConfirmed = await confirm({
      title: "Delete message?",
      description: "It disappears for everyone.",
      confirmLabel: "Delete",
    });
    setAnswer(isConfirmed ? "Yes" : "No");
  };
  return (
    <Section title="Questions">
      <Row>
        <Button variant="outline" onClick={() => setOpen(true)}>
          Alert dialog
        </Button>
        <Button variant="outline" onClick={() => void ask()}>
          Confirm
        </Button>
        <output className="self-center">{answer}</output>
      </Row>
      <AlertDialog open={open} onOpenChange={setOpen}>
        <AlertDialogContent>
          <AlertDialogHeader>
            <AlertDialogTitle>Leave chat?</AlertDialogTitle>
            <AlertDialogDescription>
              You will stop receiving messages from this chat.
            </AlertDialogDescription>
          </AlertDialogHeader>
          <AlertDialogFooter>
            <AlertDialogCancel>Cancel</AlertDialogCancel>
            <AlertDialogAction variant="destructive">Leave</AlertDialogAction>
          </AlertDialogFooter>
        </AlertDialogContent>
      </AlertDialog>
    </Section>
  );
}

function Toasts() {
  const raiseAll = () => {
    toast.success("Link copied");
    toast("Chat moved to the hidden archive", {
      icon: <Archive className="size-4 text-muted-foreground" />,
      action: { label: "Show archive", onClick: () => {} },
    });
    toast.loading("Uploading…", { duration: 4000 });
    toastError("ulmera.left.chatMenu.failed", new Error("offline"));
  };
  return (
    <Section title="Toasts">
      <Row>
        <Button variant="outline" onClick={() => toast.info("Link copied")}>
          Toast
        </Button>
        <Button variant="outline" onClick={raiseAll}>
          Four toasts
        </Button>
      </Row>
    </Section>
  );
}
