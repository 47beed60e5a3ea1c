import { MAIN_CHANNELS } from "@contracts/channels";
import { mainBridgeClient } from "@ground/desktop";
import { isDesktopApp } from "@ground/page";
import { isFeatureOff } from "@ground/settings";
import {
  currentSession,
  currentUser,
  exchangeSignInCode,
  lookupAdminRole,
  onAuthEvent,
  openPendingTeamInvite,
  providerAddress,
  refreshUser,
  rememberOrvelReturn,
  returnToOrvelAfterSignIn,
  type SignInProvider,
  scheduleOrvelHandOff,
  sendSignInLink,
  serviceTrouble,
  viewAsUser,
} from "@service/session";
import { setServesStaff } from "@templates/registry/offers";
import { AuthContext, type AuthContextValue, openOutside } from "@ui/controls";
import { toast, userFacingErrorMessage } from "@ui/kit";
import { createEffect, createSignal, on, onCleanup, onMount, type ParentProps } from "solid-js";
import { logOut } from "../root/log-out";
import { trackEvent } from "../start/analytics";

const C = MAIN_CHANNELS;

/** The first picture comes before the service is asked anything. */
const FIRST_QUESTION_MS = 3000;
const RETRY_MS = 60_000;

/** In the desktop application a page of the web hands the answer over to it. */
const signInReturnAddress = () => (isDesktopApp() ? "/auth/callback.html" : location.origin);

const showFailure = (error: unknown, fallback: string) =>
  void toast.error(userFacingErrorMessage(error, fallback));

/** The code of a finished sign-in, which comes in the query or behind the "#". */
function signInCodeOf(address: string): string | null {
  if (!URL.canParse(address)) return null;
  const { searchParams, hash } = new URL(address);
  return searchParams.get("code") ?? new URLSearchParams(hash.slice(1)).get("code");
}

async function finishSignIn(address: string) {
  const code = signInCodeOf(address);
  if (!code) return;
  const { error } = await exchangeSignInCode(code);
  if (!error) return;
  console.warn("[auth] exchangeCodeForSession failed", error.code);
  showFailure(error, "Couldn’t sign in");
}

async function signInWithOAuth(provider: SignInProvider) {
  trackEvent("sign_in_attempt", { method: "oauth", provider });
  rememberOrvelReturn();
  const { data, error } = await providerAddress(provider, signInReturnAddress());
  if (error) showFailure(error, "Couldn’t sign in");
  else if (isDesktopApp()) openOutside(data.url);
  else location.assign(data.url);
  return !error;
}

async function signInWithOtp(email: string) {
  trackEvent("sign_in_attempt", { method: "otp" });
  rememberOrvelReturn();
  const { error } = await sendSignInLink(email, signInReturnAddress());
  return { error: error?.code === "not_configured" ? "Auth is not configured" : (error?.message ?? null) };
}

/** Follows the administrator's role of whoever is signed in; null while nobody could say. */
function createAdminRole() {
  const [role, setRole] = createSignal<boolean | null>(null);
  const look = async () => {
    const userId = currentUser()?.id;
    const found = userId ? await lookupAdminRole() : null;
    if (currentUser()?.id === userId) setRole(found);
  };
  createEffect(
    on(
      () => currentUser()?.id,
      (_, before) => {
        setRole(null);
        // At the start of a page its picture goes first.
        const timer = setTimeout(
          look,
          before === undefined && performance.now() < FIRST_QUESTION_MS ? FIRST_QUESTION_MS : 0,
        );
        onCleanup(() => clearTimeout(timer));
      },
    ),
  );
  // Also finds out when a service that had stopped is back.
  const retry = () => {
    if (currentUser() && (role() === null || serviceTrouble()) && document.visibilityState === "visible")
      void look();
  };
  const timer = setInterval(retry, RETRY_MS);
  addEventListener("online", retry);
  document.addEventListener("visibilitychange", retry);
  onCleanup(() => {
    clearInterval(timer);
    removeEventListener("online", retry);
    document.removeEventListener("visibilitychange", retry);
  });
  return { role, look };
}

/** Tells all pages who is signed in, and finishes sign-ins that come back from elsewhere. */
export function AuthProvider(props: ParentProps) {
  const [headless, setHeadless] = createSignal(false);
  const { role, look } = createAdminRole();

  // Orvel keeps a session of its own, where this build has it.
  const handOff = () => !isFeatureOff("home.launcher-orvel") && scheduleOrvelHandOff();
  returnToOrvelAfterSignIn(currentSession() !== null);
  openPendingTeamInvite(currentSession() !== null);
  if (!currentSession()) handOff();
  onCleanup(
    onAuthEvent((event, session, before) => {
      returnToOrvelAfterSignIn(session !== null);
      if (event !== "USER_UPDATED" && (event !== "SIGNED_IN" || before)) handOff();
      // All open pages hear of it; it happened once.
      if (document.visibilityState !== "visible") return;
      openPendingTeamInvite(session !== null);
      if (event === "SIGNED_IN") {
        trackEvent("sign_in", { provider: session?.user.app_metadata.provider ?? "unknown" });
      }
      if (event === "SIGNED_OUT") trackEvent("sign_out");
    }),
  );

  // The routes below may lead elsewhere at once, and the address with them.
  const address = location.href;
  if (!isDesktopApp() && signInCodeOf(address) && ["/", "/auth/callback"].includes(location.pathname)) {
    history.replaceState(history.state, "", location.pathname);
    void finishSignIn(address);
  }

  onMount(() => {
    if (!isDesktopApp()) return;
    const ignore = () => {};
    mainBridgeClient.call(C.HEADLESS_GET_MODE).then(setHeadless, ignore);
    mainBridgeClient
      .call(C.AUTH_GET_PENDING_CALLBACK)
      .then((url) => (url ? finishSignIn(url) : undefined), ignore);
    const stops = [
      mainBridgeClient.handle(C.HEADLESS_MODE, ({ active }) => void setHeadless(active)),
      mainBridgeClient.handle(C.AUTH_CALLBACK, ({ url }) => void finishSignIn(url)),
    ];
    onCleanup(() => {
      for (const stop of stops) stop();
    });
  });

  const auth: AuthContextValue = {
    session: currentSession,
    user: currentUser,
    isAuthenticated: () => currentSession() !== null,
    headless,
    isAdmin: () => role() === true && !viewAsUser(),
    adminRole: () => role() === true,
    signInWithOAuth,
    signInWithOtp,
    signOut: logOut,
    async refreshSession() {
      await refreshUser();
      await look();
    },
  };
  createEffect(() => setServesStaff(auth.isAdmin()));
  return <AuthContext.Provider value={auth}>{props.children}</AuthContext.Provider>;
}
