import { isDesktopApp } from "@/lib/desktop";
import { once } from "@/lib/once";
import { ValueStore } from "@/lib/store/value-store";
import { appTelemetry } from "@/telemetry/app-telemetry";
import { emailTokenFromUrl, flowTokenFromUrl, stripAuthParamsFromUrl } from "./auth-urls";
import { continuationFromUrl, hideContinuation } from "./flows/continuation";
import { authFlowState, iamClient, pendingDeletionIntent } from "./identity";

export const authFlowResumed = new ValueStore(false);
export const securityFlowResumed = new ValueStore(false);
/** The page was opened from a link into the security flow. Its screens set it back. */
export const securityContinuationPending = new ValueStore(false);

// Read while the code loads: the router would take the continuation for a path, and keep it.
const startUrl = globalThis.location?.href ?? "";
const flowToken = flowTokenFromUrl();
const emailToken = emailTokenFromUrl();
hideContinuation(startUrl);
// A link that is opened where the page already is changes only the fragment. This hears of it before
// the router does, which is made later.
globalThis.window?.addEventListener("popstate", () => {
  const url = location.href;
  if (!continuationFromUrl(url)) return;
  history.replaceState(null, "", "#/security");
  void resumeSecurityFlow(url);
});

/** Whoever is signed in, and whom the link that they opened would sign in. */
type LinkQuestion = { current: string; linked: string; answer(isWanted: boolean): void };
/** Waits for the user; taken out by whoever asks them. */
export const linkQuestion = new ValueStore<LinkQuestion | null>(null);

const named = (name: string | null | undefined, address: string | null | undefined): string =>
  name && address ? `${name} (${address})` : name || address || "";

/**
 * Whether a link may sign in. It does so by itself only where nobody is signed in: a stranger's would
 * take the user into the stranger's account, to write and upload there.
 */
async function mayFollow(link: string): Promise<boolean> {
  const { auth, flow } = iamClient;
  if (!(await auth.getUser())) return true;
  // The session may have ended elsewhere, which only the service knows.
  const user = (await auth.refreshSession())?.user;
  if (user) {
    stripAuthParamsFromUrl();
    const { account, contact } = (await flow.look(link)) ?? {};
    if (!account || account.id === user.id) return false;
    const isWanted = await new Promise<boolean>((answer) => {
      const current = named(user.name, user.email);
      linkQuestion.set({ current, linked: named(account.name, contact?.email_masked), answer });
    });
    if (!isWanted) return false;
    await auth.signOut();
  }
  // Where the flow may have further steps.
  location.hash = "#/flow";
  return true;
}

/** Goes on with the sign-in that a link or this browser knows of. Once per page; never fails. */
export const resumeAuthFlowOnce = once(async (): Promise<void> => {
  const { flow } = iamClient;
  try {
    if (flowToken && !(await mayFollow(flowToken))) return;
    const { state } = flowToken ? await flow.resumeByToken(flowToken) : await flow.resume();
    if (emailToken && state?.status === "pending" && state.step === "verify_email") {
      await flow.verifyEmail({ token: emailToken });
    }
  } catch (error) {
    appTelemetry.capture(error, { handled: true, groupKey: "auth.flow.resume" });
    authFlowState.set(null);
  } finally {
    if (flowToken || emailToken) stripAuthParamsFromUrl();
    authFlowResumed.set(true);
  }
});

/** The same for the security flow. From now on each sign-in makes this device known. */
export const startSecurityFlowResume = once((): Promise<void> => {
  iamClient.auth.onAuthStateChange((event) => {
    if (event !== "SIGNED_IN") return;
    // It may be about somebody else, and a sign-in ends what any flow is for.
    void iamClient.security.flow.forget();
    pendingDeletionIntent.set(null);
    void ensureDeviceRegistered();
  });
  return resumeSecurityFlow(startUrl);
});

async function resumeSecurityFlow(url: string): Promise<void> {
  const { flow } = iamClient.security;
  const isContinued = continuationFromUrl(url) !== null;
  securityContinuationPending.set(isContinued);
  securityFlowResumed.set(false);
  try {
    const { error } = await (isContinued ? flow.continueFromURL(url) : flow.resume());
    if (error) throw error;
  } catch (error) {
    appTelemetry.capture(error, { handled: true, groupKey: "security.flow.resume" });
  } finally {
    securityFlowResumed.set(true);
  }
}

function deviceDisplayName(): string {
  if (isDesktopApp) return "Ulmera Desktop";
  if (typeof navigator === "undefined") return "Ulmera";
  return navigator.platform || "Ulmera Web";
}

async function ensureDeviceRegistered(): Promise<void> {
  try {
    const { data } = await iamClient.security.listDevices({ limit: 50 });
    if (!data || data.data?.some((device) => device.current && !device.revoked)) return;
    await iamClient.security.registerDevice(deviceDisplayName());
  } catch {
    // Out of reach: the next sign-in tries again.
  }
}
