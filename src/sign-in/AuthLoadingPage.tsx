/*
 * Centres a spinner in the height of the app and marks the area as busy.
 */
import { Spinner } from "@/ui/controls/Spinner";

export function AuthLoadingPage() {
  return (
    <div
      aria-busy="true"
      className="grid h-(--app-h) place-items-center bg-background text-muted-foreground"
    >
      <Spinner className="size-6" />
    </div>
  );
}
