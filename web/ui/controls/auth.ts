import type { Session, SignedInUser, SignInProvider } from "@service/session";
import { createContext, createSignal, useContext } from "solid-js";

/** Who is signed in, as all pages ask for it. What has no argument is reactive. */
export interface AuthContextValue {
  session(): Session | null;
  user(): SignedInUser | null;
  isAuthenticated(): boolean;
  /** A program drives the desktop application. */
  headless(): boolean;
  /** Whether to offer what only administrators may do; false while they look at the pages as anybody else. */
  isAdmin(): boolean;
  adminRole(): boolean;
  /** Whether the person can go on at the provider: on this page, or in the browser beside the desktop application. */
  signInWithOAuth(provider: SignInProvider): Promise<boolean>;
  /** Mails a link that signs in; the answer's error is for the person. */
  signInWithOtp(email: string): Promise<{ error: string | null }>;
  /** On this device only. */
  signOut(): Promise<void>;
  /** Reads the user and their role again. */
  refreshSession(): Promise<void>;
}

export const AuthContext = createContext<AuthContextValue>();

export function useAuth(): AuthContextValue {
  const auth = useContext(AuthContext);
  if (!auth) throw new Error("useAuth must be used within AuthProvider");
  return auth;
}

const [isSignInOpen, setSignInOpen] = createSignal(false);

export { isSignInOpen };
/** Shows the sign-in page above whatever is open. */
export const openSignIn = (): void => void setSignInOpen(true);
export const closeSignIn = (): void => void setSignInOpen(false);
