/*
 * Shares one signal between whoever opens, closes or shows the sign-in.
 */
import { createSignal } from "solid-js";

const [isOpen, setOpen] = createSignal(false);
export const isSignInOpen = isOpen;
export const openSignIn = (): void => void setOpen(true);
export const closeSignIn = (): void => void setOpen(false);
