import { createSignal } from "solid-js";

/** Whether to offer printed mockups: only administrators get them. The page says who is one. */
export const [offersPrints, setOffersPrints] = createSignal(false);
