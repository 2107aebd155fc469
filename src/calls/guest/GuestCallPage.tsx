/*
 * Turns the secret of a link into a GuestCall and draws the state it is in: the join card, the
 * room, or the card for how it ended. GuestCallPage owns the call, making it in an effect and
 * ending it in the cleanup, while CallOfLink follows its state.
 */
import { Suspense, useEffect, useState } from "react";
import { useParams } from "react-router";
import { currentSession, useSession } from "@/identity/identity";
import { useValue } from "@/lib/store/hooks";
import { LanguageSwitch } from "@/ui/controls/LanguageSwitch";
import { Spinner } from "@/ui/controls/Spinner";
import { CallEndCard } from "./CallEndCard";
import { GuestCall } from "./guest-call";
import { GuestRoom } from "./guest-room-part";
import { JoinCard } from "./JoinCard";

/** What a call link opens: the way into its call, with an account or without one. */
export function GuestCallPage() {
  const { secret = "" } = useParams();
  const { isLoading } = useSession();
  const [call, setCall] = useState<GuestCall | null>(null);
  useEffect(() => {
    // Whoever has an account is no guest: that has to be known first.
    if (isLoading) return;
    // Made in the effect and not while drawing, so that each call has a cleanup that ends it.
    // Another secret ends the old call and begins a new one.
    const current = new GuestCall(secret);
    // Lets a guest back in after a reload without another press. Nothing waits for it here,
    // because the outcome arrives through the call's state.
    if (!currentSession.get()) void current.resume();
    setCall(current);
    return () => {
      // Shows the spinner again, so an ended call isn't left on the page.
      setCall(null);
      current.end();
    };
  }, [secret, isLoading]);
  return call ? <CallOfLink call={call} /> : <Waiting />;
}

const Waiting = () => (
  <div aria-busy="true" className="grid h-(--app-h) place-items-center bg-background">
    <Spinner className="size-6 text-muted-foreground" />
  </div>
);

function CallOfLink({ call }: { call: GuestCall }) {
  const state = useValue(call.state);
  if (state.name === "inCall") {
    return (
      <Suspense fallback={<Waiting />}>
        <GuestRoom call={call} place={state.place} />
      </Suspense>
    );
  }
  return (
    <div className="flex h-(--app-h) flex-col overflow-y-auto bg-background pt-[calc(var(--titlebar-h)+var(--safe-top))] pb-(--safe-bottom)">
      <LanguageSwitch className="self-end p-5" />
      <main className="m-auto w-[calc(100%-1.5rem)] max-w-100 rounded-[28px] bg-island/86 p-7 shadow-dialog inset-ring-1 inset-ring-island-edge/70">
        {state.name === "preview" || state.name === "joining" ? (
          <JoinCard
            call={call}
            isJoining={state.name === "joining"}
            hasFailed={state.name === "preview" && state.hasFailed}
          />
        ) : (
          <CallEndCard how={state.name} onBack={() => call.backToPreview()} />
        )}
      </main>
      {/* As tall as the language switch: the card stands in the middle. */}
      <div className="h-17 shrink-0 max-sm:hidden" />
    </div>
  );
}
