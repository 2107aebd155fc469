/*
 * Runs the settings and onboarding mounts on a page of their own, with a booted client behind
 * them. The client is booted before the first render, and PeopleOfClient passes its stores on to
 * the components that draw people. SettingsPage follows the session: the form gives way to the
 * settings button and both mounts as soon as there is a user.
 */
import "../src/app/app.css";
import { MotionConfig } from "motion/react";
import { type FormEvent, type ReactNode, StrictMode } from "react";
import { createRoot } from "react-dom/client";
import { bootClient } from "@/client/boot/boot-client";
import { clientAtom, emptyTableAtom, openProfilePeek } from "@/client/current-client";
import { useMediaUrl } from "@/client/files/use-media-url";
import { iamClient, useSession } from "@/identity/identity";
import { loadPublicConfig } from "@/identity/public-config";
import { useValue } from "@/lib/store/hooks";
import { OnboardingMount, SettingsMount } from "@/settings/entry";
import { setSettingsOpen } from "@/shell/navigation/navigation-state";
import { notify } from "@/shell/notify";
import { Button } from "@/ui/controls/Button";
import { Input } from "@/ui/controls/Input";
import { TooltipProvider } from "@/ui/controls/Tooltip";
import { ConfirmProvider } from "@/ui/overlays/ConfirmProvider";
import { Toaster } from "@/ui/overlays/Toaster";
import { PeerWorldProvider } from "@/ui/peer/peer-world";
import "@/ui/theme/text-scale";
import { installTheme } from "@/ui/theme/theme";

/**
 * Bridges the current client to the context for people. While there is no client, it supplies a
 * null selfId and empty tables, so the children can render before boot is done. Reading clientAtom
 * through useValue redraws it when the client changes.
 */
function PeopleOfClient({ children }: { children: ReactNode }) {
  const stores = useValue(clientAtom)?.stores;
  // selfId is a plain value taken at this render, while users and presence are passed on as
  // stores. useMediaUrl is handed over as a hook, so whoever takes it from here must call it by
  // the rules of hooks.
  const world = {
    selfId: stores?.selfId.get() ?? null,
    users: stores?.users ?? emptyTableAtom,
    presence: stores?.presence ?? emptyTableAtom,
    useMediaUrl,
    openProfile: openProfilePeek,
  };
  return <PeerWorldProvider value={world}>{children}</PeerWorldProvider>;
}

function SignInForm() {
  const signIn = async (event: FormEvent<HTMLFormElement>) => {
    event.preventDefault();
    // Taken from the event before anything is awaited; afterwards currentTarget is null.
    const form = new FormData(event.currentTarget);
    const [email, password] = [String(form.get("email")), String(form.get("password"))];
    await iamClient.flow.start({ kind: "signin", email, password });
  };
  return (
    <form className="grid max-w-80 gap-2" onSubmit={(event) => void signIn(event)}>
      <Input name="email" aria-label="Email" autoComplete="username" />
      <Input
        name="password"
        aria-label="Password"
        type="password"
        autoComplete="current-password"
      />
      <Button type="submit">Sign in</Button>
    </form>
  );
}

/**
 * Both mounts exist only while someone is signed in, so signing out unmounts them.
 */
function SettingsPage() {
  const { user } = useSession();
  return (
    <main className="grid gap-4 p-5">
      <h1>{user ? user.email : "Signed out"}</h1>
      {user ? (
        <>
          <Button className="justify-self-start" onClick={() => setSettingsOpen(true)}>
            Settings
          </Button>
          <SettingsMount />
          <OnboardingMount />
        </>
      ) : (
        <SignInForm />
      )}
    </main>
  );
}

// Comes before the render, so that the first paint has the theme.
installTheme();
bootClient({ notify });
void loadPublicConfig();
// SettingsPage sits inside the people, confirm and tooltip providers, because the settings it
// mounts can use only the contexts above them. The Toaster stays outside the people and confirm
// providers. With reducedMotion set to "user", animations follow the system's preference.
createRoot(document.getElementById("root") as HTMLElement).render(
  <StrictMode>
    <MotionConfig reducedMotion="user">
      <TooltipProvider>
        <PeopleOfClient>
          <ConfirmProvider>
            <SettingsPage />
          </ConfirmProvider>
        </PeopleOfClient>
        <Toaster />
      </TooltipProvider>
    </MotionConfig>
  </StrictMode>,
);
