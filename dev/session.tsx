/*
 * Shows the state of the session and of the sign-in and security flows as plain text, and
 * publishes handles on globalThis for a test to use. Hooks feed SessionPage, which offers either a
 * sign-out button or the form. The auth listener is attached before the flows are resumed, so
 * events that resuming causes are recorded as well.
 */
import { type FormEvent, StrictMode, useState } from "react";
import { createRoot } from "react-dom/client";
import { authRedirectUrl } from "@/identity/auth-urls";
import { iamClient, useAuthFlowState, useSecurityFlowState, useSession } from "@/identity/identity";
import { loadPublicConfig } from "@/identity/public-config";
import { resumeAuthFlowOnce, startSecurityFlowResume } from "@/identity/resume-flows";

/** What a browser test drives the page with. */
const identity = { iamClient, authRedirectUrl, events: [] as string[] };
declare global {
  var identityPage: typeof identity;
}
globalThis.identityPage = identity;
// Pushes into the array that identityPage already exposes, so a reader sees events in the order
// they came.
iamClient.auth.onAuthStateChange((event) => identity.events.push(event));

/**
 * A replacer for JSON.stringify, which calls it for nested keys too: "access_token" prints as "…"
 * at any depth, while "email" stays as it is.
 */
const withoutTokens = (name: string, value: unknown) =>
  name === "session" || name.endsWith("_token") ? "…" : value;

function SessionPage() {
  const { user, isLoading, signOut } = useSession();
  const flow = useAuthFlowState();
  const security = useSecurityFlowState();
  if (isLoading) return <p>Loading</p>;
  return (
    <main>
      <h1>{user ? `Signed in as ${user.email}` : "Signed out"}</h1>
      {user ? (
        <button type="button" onClick={() => void signOut()}>
          Sign out
        </button>
      ) : (
        <SignInForm />
      )}
      <p>Flow: {flow ? (flow.step ?? flow.status) : "none"}</p>
      <pre>{JSON.stringify({ user, flow, security }, withoutTokens, 2)}</pre>
    </main>
  );
}

function SignInForm() {
  const [message, setMessage] = useState("");
  const signIn = async (event: FormEvent<HTMLFormElement>) => {
    event.preventDefault();
    // Read before the first await, because currentTarget is reset once the event has been
    // dispatched.
    const form = new FormData(event.currentTarget);
    const [email, password] = [String(form.get("email")), String(form.get("password"))];
    // A refusal comes back as error and shows its own message; a thrown failure lands in the
    // catch. A start without an error replaces what an earlier try left.
    try {
      const { error } = await iamClient.flow.start({ kind: "signin", email, password });
      setMessage(error?.message ?? "");
    } catch {
      setMessage("The service is out of reach.");
    }
  };
  return (
    <form onSubmit={(event) => void signIn(event)}>
      <input name="email" aria-label="Email" autoComplete="username" />
      <input
        name="password"
        aria-label="Password"
        type="password"
        autoComplete="current-password"
      />
      <button type="submit">Sign in</button>
      <p role="alert">{message}</p>
    </form>
  );
}

// Run at module level and not in an effect, so StrictMode's second mount in development can't
// repeat them. Rendering doesn't wait for them.
void loadPublicConfig();
void resumeAuthFlowOnce();
void startSecurityFlowResume();
createRoot(document.getElementById("root") as HTMLElement).render(
  <StrictMode>
    <SessionPage />
  </StrictMode>,
);
