import { createSignal } from "solid-js";

/** What is said of something that another tab sends into the project; null once nothing comes. */
export const [arrival, tellArrival] = createSignal<string | null>(null);
