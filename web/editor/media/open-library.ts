/*
 * Opens the library's picker, with no arguments passed on to it.
 */
import { openLibrary } from "@library/picker";

export const openMediaLibrary = (): void => openLibrary();
