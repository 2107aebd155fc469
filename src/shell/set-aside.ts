import { useEffect, useEffectEvent, useRef } from "react";
import type { FieldValues, Path, UseFormReturn } from "react-hook-form";
import { ulmeraOrNull } from "@/client/current-client";
import type { Unsubscribe } from "@/lib/store/value-store";
import { formattedText } from "@/text/formatted-text";
import { historyLayers } from "@/ui/history/history-layers";
import { jumpRequest } from "./navigation/jump-request";
import { selectedChatIdAtom } from "./navigation/navigation-state";

/*
 * Whoever follows a notification gets to see where it leads, whatever is open over the chat. What was
 * typed into a dialog is set aside then: it stands there again with the next opening, also after a
 * reload. A dialog that its user closes or sends begins anew.
 */

/** However the user is led to another chat or message, what is open over it closes. */
export function setDialogsAside(): Unsubscribe {
  const stops = [
    selectedChatIdAtom.listen(historyLayers.leadElsewhere),
    jumpRequest.listen((request) => {
      if (request) historyLayers.leadElsewhere();
    }),
  ];
  return () => {
    for (const stop of stops) stop();
  };
}

const placeOf = (name: string) => `aside:${name}`;

/** What stood in the dialog of this name when it was set aside: the first values of its next form. */
export function valuesSetAside<Values extends object>(name: string): Partial<Values> {
  const text = ulmeraOrNull()?.writtenTexts.get(placeOf(name))?.text;
  return text ? JSON.parse(text) : {};
}

/**
 * For that form: `read` gives what is worth keeping when the dialog is set aside, or null. Gives what is
 * called when the values have arrived: they may have been set aside on their way.
 */
export function useSetAside(name: string, read: () => object | null): () => void {
  const readNow = useEffectEvent(read);
  const isAside = useRef(false);
  useEffect(() => {
    const place = placeOf(name);
    const keep = () => {
      const values = readNow();
      isAside.current = values !== null;
      if (values) ulmeraOrNull()?.writtenTexts.set(place, formattedText(JSON.stringify(values)));
    };
    const stop = historyLayers.onLedElsewhere(keep);
    return () => {
      stop();
      if (!isAside.current) ulmeraOrNull()?.writtenTexts.forget(place);
    };
  }, [name]);
  return () => {
    isAside.current = false;
    ulmeraOrNull()?.writtenTexts.forget(placeOf(name));
  };
}

/** The same for a form whose first values are those of a record: only what was changed is kept. */
export function useChangesSetAside<Values extends FieldValues>(
  name: string,
  form: UseFormReturn<Values>,
): () => void {
  const { dirtyFields } = form.formState;
  const restore = useEffectEvent(() => {
    for (const [field, value] of Object.entries(valuesSetAside<Values>(name))) {
      form.setValue(field as Path<Values>, value, { shouldDirty: true });
    }
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: another form begins anew
  useEffect(() => restore(), [name]);
  return useSetAside(name, () => {
    const changed = Object.entries(form.getValues()).filter(([field]) => field in dirtyFields);
    return changed.length > 0 ? Object.fromEntries(changed) : null;
  });
}
