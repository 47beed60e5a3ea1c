import { createSignal } from "solid-js";

/**
 * Whether the page serves an administrator: only they are offered printed mockups, and templates that aren't published.
 * The page says who is one.
 */
export const [servesStaff, setServesStaff] = createSignal(false);
