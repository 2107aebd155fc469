/*
 * Supplies the device menus beside the microphone and camera buttons: DeviceMenu is the arrow with
 * its dropdown, and DeviceChoice is a radio list to put inside. Neither keeps a choice of its own,
 * so the caller passes the chosen id and must update it after onChoose.
 */
import { ChevronUp } from "lucide-react";
import type { ReactNode } from "react";
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
  DropdownMenuTrigger,
} from "@/ui/menus/DropdownMenu";
import { BarButton } from "../BarButton";
import type { Device } from "./use-devices";

type MenuProps = { title: string; disabled: boolean; className?: string; children: ReactNode };

/** The arrow beside a device's button, and what opens above it. */
export const DeviceMenu = ({ title, disabled, className, children }: MenuProps) => (
  <DropdownMenu>
    <DropdownMenuTrigger asChild>
      <BarButton icon={<ChevronUp />} title={title} tone="quiet" isArrow disabled={disabled} />
    </DropdownMenuTrigger>
    <DropdownMenuContent side="top" align="center" sideOffset={8} className={className}>
      {children}
    </DropdownMenuContent>
  </DropdownMenu>
);

type ChoiceProps = {
  devices: readonly Device[];
  chosenId: string | undefined;
  onChoose: (deviceId: string) => void;
};

/**
 * The row whose deviceId equals chosenId is the marked one. The id is also the React key, so it
 * has to be unique within the list.
 */
export const DeviceChoice = ({ devices, chosenId, onChoose }: ChoiceProps) => (
  <DropdownMenuRadioGroup value={chosenId} onValueChange={onChoose}>
    {devices.map(({ deviceId, label }) => (
      <DropdownMenuRadioItem key={deviceId} value={deviceId}>
        <span className="truncate">{label}</span>
      </DropdownMenuRadioItem>
    ))}
  </DropdownMenuRadioGroup>
);
