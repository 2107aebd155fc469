import { Slot } from "radix-ui";
import { type ComponentProps, createContext, type ReactNode, useContext } from "react";
import { cn } from "@/ui/cn";
import { isCoarsePointer } from "@/ui/pointer";
import {
  Drawer,
  DrawerCloseButton,
  DrawerContent,
  DrawerTitle,
  DrawerTrigger,
} from "../overlays/Drawer";
import { Popover, PopoverAnchor, PopoverContent, PopoverTrigger } from "./Popover";
import { type MenuRootProps, useMenuRoot } from "./use-menu-root";

/** True when the popover is drawn as a sheet. */
const ResponsivePopoverContext = createContext(false);

/** A small floating panel, or a bottom sheet in a compact window. */
export function ResponsivePopover({ children, ...props }: MenuRootProps & { children: ReactNode }) {
  const { isSheet, isOpen, setOpen } = useMenuRoot(props);
  const Root = isSheet ? Drawer : Popover;
  return (
    <ResponsivePopoverContext value={isSheet}>
      <Root open={isOpen} onOpenChange={setOpen}>
        {children}
      </Root>
    </ResponsivePopoverContext>
  );
}

export function ResponsivePopoverTrigger(props: ComponentProps<typeof PopoverTrigger>) {
  const Trigger = useContext(ResponsivePopoverContext) ? DrawerTrigger : PopoverTrigger;
  return <Trigger {...props} />;
}

/** What the popover stands beside, when that isn't its trigger; `virtualRef` may lie anywhere. */
export function ResponsivePopoverAnchor({
  asChild,
  virtualRef,
  ...props
}: ComponentProps<typeof PopoverAnchor>) {
  const isSheet = useContext(ResponsivePopoverContext);
  if (!isSheet) return <PopoverAnchor asChild={asChild} virtualRef={virtualRef} {...props} />;
  if (virtualRef) return null;
  return asChild ? <Slot.Root {...props} /> : <div {...props} />;
}

type ContentProps = ComponentProps<typeof PopoverContent> & {
  /** The name for assistive technology. */
  label: string;
  /** Styles of the sheet form only. */
  sheetClassName?: string;
};

export function ResponsivePopoverContent({
  label,
  sheetClassName,
  children,
  ...props
}: ContentProps) {
  if (!useContext(ResponsivePopoverContext)) {
    return (
      <PopoverContent
        aria-label={label}
        onOpenAutoFocus={isCoarsePointer() ? focusPanel : undefined}
        {...props}
      >
        {children}
      </PopoverContent>
    );
  }
  return (
    <DrawerContent className={cn("gap-2 px-3 pt-12", sheetClassName)} onOpenAutoFocus={focusPanel}>
      <DrawerTitle className="sr-only">{label}</DrawerTitle>
      {children}
      <DrawerCloseButton />
    </DrawerContent>
  );
}

/** On a phone the focus of a field would bring up the keyboard. */
function focusPanel(event: Event) {
  event.preventDefault();
  (event.currentTarget as HTMLElement).focus();
}
