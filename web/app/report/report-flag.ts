import { createSignal } from "solid-js";

/** Whether the page's problem report is open; any menu may open it. */
export const [isReportOpen, setReportOpen] = createSignal(false);
