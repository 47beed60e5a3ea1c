import * as z from "zod/mini";
import { signedInUser } from "./account";
import { endpoint } from "./endpoint";

const email = z.pipe(z.string().check(z.trim(), z.toLowerCase(), z.maxLength(254)), z.email());
const password = z.string().check(z.maxLength(1000));
const newPassword = z.string().check(z.maxLength(1000), z.minLength(8));
const token = z.string().check(z.minLength(1), z.maxLength(1000));
const address = z.string().check(z.maxLength(4000));
/** Where a link leads back to. */
const returnTo = z.optional(address);
const provider = z.enum(["google", "apple"]);
export type SignInProvider = z.infer<typeof provider>;

const sessionRecord = z.object({
  access_token: z.string(),
  refresh_token: z.string(),
  /** In seconds. */
  expires_in: z.number(),
  user: signedInUser,
});
export type SessionRecord = z.infer<typeof sessionRecord>;
const session = z.object({ session: sessionRecord });
const user = z.object({ user: signedInUser });

export const signIn = endpoint("POST /backend/auth/sign-in", {
  isOpen: true,
  body: z.object({ email, password }),
  answer: session,
});

export const signUp = endpoint("POST /backend/auth/sign-up", {
  isOpen: true,
  body: z.object({ email, password: newPassword, redirect_to: returnTo }),
  /** Without a session a mail has to be confirmed first. */
  answer: z.object({ session: z.nullable(sessionRecord) }),
});

/** The token works once. */
export const refreshSession = endpoint("POST /backend/auth/refresh", {
  isOpen: true,
  body: z.object({ refresh_token: token }),
  answer: session,
});

export const readUser = endpoint("GET /backend/auth/user", { answer: user });

export const signOut = endpoint("POST /backend/auth/sign-out", {
  body: z.object({ scope: z._default(z.enum(["local", "others"]), "local") }),
});

export const updateUser = endpoint("POST /backend/auth/user", {
  body: z.object({
    password: z.optional(newPassword),
    email: z.optional(email),
    /** The present one; another password or address needs it. */
    current_password: z._default(password, ""),
    data: z.optional(z.record(z.string().check(z.maxLength(100)), z.unknown())),
    redirect_to: returnTo,
  }),
  answer: user,
});

/** Takes the address into use that a mailed link confirms. */
export const confirmEmail = endpoint("POST /backend/auth/confirm-email", {
  body: z.object({ token_hash: token }),
  answer: user,
});

/** An account that has no password needs none. */
export const deleteAccount = endpoint("POST /backend/functions/v1/delete-account", {
  body: z.object({ password: z._default(password, "") }),
});

// Mailed links

export const recoverPassword = endpoint("POST /backend/auth/recover", {
  isOpen: true,
  body: z.object({ email, redirect_to: returnTo }),
});

export const mailSignInLink = endpoint("POST /backend/auth/otp", {
  isOpen: true,
  body: z.object({ email, redirect_to: returnTo, code_challenge: z.optional(token) }),
});

/** Whose account a link leads into, so that nobody enters another one unawares. */
export const readMailedLink = endpoint("POST /backend/auth/link", {
  isOpen: true,
  body: z.object({ token_hash: token }),
  answer: z.object({ email: z.string() }),
});

/** Chooses an account's password by a link, and signs in. */
export const redeemMailedLink = endpoint("POST /backend/auth/verify", {
  isOpen: true,
  body: z.object({ token_hash: token, password: newPassword }),
  answer: session,
});

export const exchangeCode = endpoint("POST /backend/auth/exchange", {
  isOpen: true,
  body: z.object({ code: token, code_verifier: z.optional(token) }),
  answer: session,
});

// Other services that know the person

/** The address at which they sign in there. It leads back with a code. */
export const askProvider = endpoint("GET /backend/auth/authorize", {
  isOpen: true,
  query: z.object({
    provider,
    redirect_to: z._default(address, "/"),
    code_challenge: z._default(z.string().check(z.maxLength(1000)), ""),
    /** For somebody who has an account and wants another way into it. */
    identity: z.optional(z.string().check(z.maxLength(1000))),
    /** From a mail: shows that whoever opens it may use this address here. */
    email: z.optional(z.string().check(z.maxLength(254))),
    proof: z.optional(z.string().check(z.maxLength(1000))),
  }),
  answer: z.object({ url: z.string() }),
});

/** The address at which another service connects to this account. It opens the account, so it takes the password. */
export const connectProvider = endpoint("POST /backend/auth/identities", {
  body: z.object({ provider, redirect_to: z._default(address, "/"), current_password: password }),
  answer: z.object({ url: z.string() }),
});

export const disconnectProvider = endpoint("POST /backend/auth/disconnect", {
  body: z.object({ provider }),
  answer: user,
});
