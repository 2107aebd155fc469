import { NIL_UUID, uuidFromString } from "@/schema/ids";

/**
 * One field of a patch as it goes on the wire: absent leaves the value alone, null clears it, which
 * the service reads from the field's empty value.
 */
export const patchField = <Value, Sent>(
  value: Value | null | undefined,
  empty: Value,
  send: (value: Value) => Sent,
): Sent | undefined => (value === undefined ? undefined : send(value ?? empty));

/** An id in a patch. */
export const patchId = (id: string | null | undefined) => patchField(id, NIL_UUID, uuidFromString);
