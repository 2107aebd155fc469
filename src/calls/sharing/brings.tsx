/*
 * Puts the screen picker above the routes and offers the listener that fills its store: a list
 * there, even an empty one, opens the dialog, and null closes it.
 */
import { useValue } from "@/lib/store/hooks";
import type { Brings } from "@/shell/brings";
import { lazyDialog } from "@/shell/lazy-part";
import { cancelScreenPicker, listenForSources, screenPickerSourcesStore } from "./screen-sources";

const ScreenPickerDialog = lazyDialog(
  async () => (await import("./ScreenPickerDialog")).ScreenPickerDialog,
);

function ScreenPickerMount() {
  const isOpen = useValue(screenPickerSourcesStore) !== null;
  return <ScreenPickerDialog open={isOpen} onOpenChange={cancelScreenPicker} />;
}

export const brings: Brings = { aboveRoutes: [ScreenPickerMount], offers: [listenForSources] };
