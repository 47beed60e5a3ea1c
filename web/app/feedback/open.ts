import { createSignal } from "solid-js";

/** What led to the feedback dialog. */
export type FeedbackSource = "menu" | "prompt";

const [source, setSource] = createSignal<FeedbackSource | null>(null);
/** Why the feedback dialog is open; null while it isn't. Reactive. */
export const feedbackSource = source;
export const openFeedback = (from: FeedbackSource) => void setSource(from);
/** Somebody only looks how the question comes: nothing of that is noted. */
export const isFeedbackPreview = (): boolean =>
  new URLSearchParams(location.search).get("fbprompt") === "preview";
export const closeFeedback = () => void setSource(null);
