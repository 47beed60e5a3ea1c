/*
 * Zod rules for sign-in input: addresses are trimmed and lowercased before their form is checked,
 * and new passwords need 8 to 1000 characters.
 */
import { z } from "zod";

export const email = z.string().trim().toLowerCase().max(254).pipe(z.email());
export const password = z.string().max(1000);
export const newPassword = password.min(8);
export const token = z.string().min(1).max(1000);
/** Where a link leads back to. */
export const returnTo = z.string().max(4000).optional();
