import { useDeferredValue, useState } from "react";

/** What the user looks for in a list. The list follows when there is time, the field at once. */
export function useSearch() {
  const [text, setText] = useState("");
  const query = useDeferredValue(text.trim());
  return { query, field: { value: text, onChange: setText } };
}
