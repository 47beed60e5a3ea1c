import { isDesktopApp } from "@ground/page";
import { sendsMails } from "@service/session";
import { userFacingErrorMessage } from "@ui/kit";

export const RESET_PASSWORD_CONFIRM_PATH = "/reset-password/confirm";
export const CONFIRM_EMAIL_PATH = "/confirm-email";
const LEAST_PASSWORD_LETTERS = 8;

/**
 * Mailed links open in a browser. The desktop application's own pages don't, and the service knows none of a developer's
 * server: a bare path means the pages that people open.
 */
export const returnAddressOf = (path: string): string =>
  isDesktopApp() || import.meta.env.DEV ? path : location.origin + path;
export const authRedirectUrl = (): string => returnAddressOf(RESET_PASSWORD_CONFIRM_PATH);

export const passwordLengthProblem = (password: string): string | null =>
  password.length < LEAST_PASSWORD_LETTERS ? `Use at least ${LEAST_PASSWORD_LETTERS} characters.` : null;

export const isWrongPassword = (message: string): boolean => /invalid login credentials/i.test(message);

/** What the sign-in pages say of a failure that the service has told. */
export const authErrorText = (message: string): string =>
  isWrongPassword(message)
    ? "The email or password is not right."
    : userFacingErrorMessage(message, "Something went wrong. Please try again.");

const OUTBOX = "Velk’s outbox, which whoever started Velk can open.";

export const confirmMailText = (address: string): string =>
  sendsMails()
    ? `Check ${address} for a link to confirm your account.`
    : `The link to confirm your account lies in ${OUTBOX}`;

export function resetMailText(address: string): string {
  if (!sendsMails()) return `If ${address} has an account, its reset link lies in ${OUTBOX}`;
  const sent = `If ${address} has an account, we sent it a reset link.`;
  return isDesktopApp() ? `${sent} It opens in your browser; then sign in here with the new password.` : sent;
}

/** For the address that the account has already. */
export const ownAddressMailText = (address: string): string =>
  sendsMails()
    ? `Check ${address} for a link that confirms it.`
    : `The link that confirms ${address} lies in ${OUTBOX}`;

/** What becomes of a message to the people behind the service. */
export const messageFate = (): string =>
  sendsMails()
    ? "We read every message."
    : `Velk runs on its own here, so nobody else reads it. Your message lies in ${OUTBOX}`;

export const newAddressMailText = (address: string): string =>
  sendsMails()
    ? `Check ${address} for a link. Your present address holds until you open it.`
    : `The link that confirms ${address} lies in ${OUTBOX}`;
