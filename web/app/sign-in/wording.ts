import { isDesktop } from "@engine/page";
import { userFacingErrorMessage } from "@ui/kit";

export const RESET_PASSWORD_CONFIRM_PATH = "/reset-password/confirm";
export const CONFIRM_EMAIL_PATH = "/confirm-email";
const LEAST_PASSWORD_LETTERS = 8;

/**
 * Mailed links open in a browser. The desktop application's own pages don't, and the service knows none of a developer's
 * server: a bare path means the pages that people open.
 */
export const returnAddressOf = (path: string): string =>
  isDesktop() || import.meta.env.DEV ? path : location.origin + path;
export const authRedirectUrl = (): string => returnAddressOf(RESET_PASSWORD_CONFIRM_PATH);

export const passwordLengthProblem = (password: string): string | null =>
  password.length < LEAST_PASSWORD_LETTERS ? `Use at least ${LEAST_PASSWORD_LETTERS} characters.` : null;

export const isWrongPassword = (message: string): boolean => /invalid login credentials/i.test(message);

/** What the sign-in pages say of a failure that the service has told. */
export const authErrorText = (message: string): string =>
  isWrongPassword(message)
    ? "The email or password is not right."
    : userFacingErrorMessage(message, "Something went wrong. Please try again.");
