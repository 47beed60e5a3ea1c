/*
 * Holds the draft of one report and sends it. Opening starts or resumes the draft, the chosen
 * category decides which details can be picked, and submitting turns it all into a reason and a
 * text, which send delivers under the lock's report turn. Success clears the state and leaves a
 * notice; failure keeps the draft for another try. The draft's contents can't be altered while it
 * is on its way. Sending also works alone, without a draft.
 */
import type { REPORT_REASONS } from "@contracts/orvel-media";
import { limitSignal } from "@ground/basics";
import { createSignal, onCleanup, untrack } from "solid-js";
import { CHANGE_MS } from "../../changes/latest";
import { type MediaItem, type OrvelClient, statusOf } from "../../client";
import type { MediaChangeLock } from "./lock";
import { createShortNotice } from "./notice";

export type ReportReason = keyof typeof REPORT_REASONS;
export interface ReportCategory {
  key: string;
  label: string;
  prompt: string;
  reason: ReportReason;
  detailOptions: readonly string[];
}

/**
 * Several categories share one reason: offensive, violence, nudity and illegal all go out as
 * unsafe. The label is therefore written into the details, where it tells them apart.
 */
export const ORVEL_REPORT_CATEGORIES: readonly ReportCategory[] = [
  {
    key: "inaccurate_caption",
    label: "Inaccurate caption",
    prompt: "What is incorrect about this media?",
    reason: "misattributed",
    detailOptions: [
      "Wrong title or description",
      "Incorrect tags",
      "Wrong source or attribution",
      "Misleading visual metadata",
    ],
  },
  {
    key: "offensive",
    label: "Offensive",
    prompt: "What kind of offensive content is this?",
    reason: "unsafe",
    detailOptions: ["Harassment", "Hate or slur", "Targeted abuse", "Threatening language"],
  },
  {
    key: "spam",
    label: "Spam",
    prompt: "What makes this spam?",
    reason: "spam",
    detailOptions: ["Repeated upload", "Misleading content", "Low quality placeholder", "Scam or promotion"],
  },
  {
    key: "violence",
    label: "Violence",
    prompt: "What violent content should we review?",
    reason: "unsafe",
    detailOptions: ["Graphic injury", "Threat or weapon", "Self-harm", "Hateful graphic content"],
  },
  {
    key: "nudity",
    label: "Nudity",
    prompt: "What explicit content should we review?",
    reason: "unsafe",
    detailOptions: ["Explicit nudity", "Sexual content", "Non-consensual image", "Minor safety concern"],
  },
  {
    key: "illegal",
    label: "Illegal",
    prompt: "What illegal content should we review?",
    reason: "unsafe",
    detailOptions: [
      "Child safety",
      "Human endangerment",
      "Animal cruelty",
      "Regulated goods",
      "Other illegal content",
    ],
  },
];
export const LONGEST_NOTE = 600;
/**
 * The listed categories don't reach it: the longest label, option and note with their prefixes and
 * line breaks come to 670 characters.
 */
const LONGEST_DETAILS = 1000;

export interface ReportState {
  id: string;
  title: string;
  /** A category's key, or empty. */
  category: string;
  detail: string;
  note: string;
  open: boolean;
  pending: boolean;
  error: string;
}

const errorText = (reason: unknown) =>
  ({
    401: "Your session has expired. Sign in again before retrying.",
    429: "Too many reports. Wait a little before trying again.",
    503: "Nobody reads reports here yet.",
  })[statusOf(reason)] ?? "Could not confirm this report. It may have been received. Try again.";

function describeReport({ label, reason }: ReportCategory, detail: string, note: string) {
  // Blank parts leave no line: spam without a detail and with the note x gives "Category: Spam"
  // and "Note: x".
  const lines = [
    `Category: ${label}`,
    detail.trim() && `Issue: ${detail.trim()}`,
    note.trim() && `Note: ${note.trim()}`,
  ];
  return { reason, details: lines.filter(Boolean).join("\n").slice(0, LONGEST_DETAILS) };
}

/** The one report that somebody is writing, and whatever becomes of it. */
export function createMediaReporter(client: Pick<OrvelClient, "report">, lock: MediaChangeLock) {
  const [state, setState] = createSignal<ReportState | null>(null);
  const [notice, tell] = createShortNotice();
  const life = new AbortController();
  onCleanup(() => life.abort());

  const category = () => ORVEL_REPORT_CATEGORIES.find(({ key }) => key === state()?.category);
  const change = (fields: Partial<ReportState>) => {
    setState((now) => (now && !now.pending ? { ...now, ...fields, error: "" } : now));
  };

  /** Sends a report; answers whether there was one already. */
  async function send(id: string, body: { reason: ReportReason; details?: string; feedEvent?: unknown }) {
    // Throws where the turn is taken, whereas submit looks at the holder first and returns
    // quietly. Nothing is awaited between that look and this line, so no other report can slip in.
    const free = lock.take("report", id);
    if (!free) throw new Error("Another report is on its way");
    try {
      const signal = limitSignal(life.signal, CHANGE_MS);
      return (await client.report(id, body, signal)).duplicate;
    } finally {
      // Given back on failure too, or no further report could be sent.
      free();
    }
  }

  return {
    state,
    notice,
    category,
    send,
    /** Whether the item can be reported just now. */
    open({ id, title }: Pick<MediaItem, "id" | "title">): boolean {
      const now = untrack(state);
      // A report on its way holds the state: another picture would overwrite it before its answer
      // comes.
      if (life.signal.aborted || (now?.pending && now.id !== id)) return false;
      tell("");
      const fresh = { id, title, category: "", detail: "", note: "", pending: false, error: "" };
      // The same picture keeps its draft and last error; another one starts empty.
      setState({ ...(now?.id === id ? now : fresh), open: true });
      return true;
    },
    // Closing has no effect while a report is on its way, dismissing hides it even then. Neither
    // throws the draft away.
    close: () => void setState((now) => now && { ...now, open: now.pending && now.open }),
    dismiss: () => void setState((now) => now && { ...now, open: false }),
    choose(key: string): void {
      const isListed = ORVEL_REPORT_CATEGORIES.some((one) => one.key === key);
      // Choosing the same category again keeps the detail; a new one clears it, since the detail
      // belongs to the old category's options.
      if (isListed && key !== state()?.category) change({ category: key, detail: "" });
    },
    /** A second press takes it back. */
    detail(option: string): void {
      if (category()?.detailOptions.includes(option)) {
        change({ detail: state()?.detail === option ? "" : option });
      }
    },
    note: (text: string) => change({ note: text.slice(0, LONGEST_NOTE) }),
    async submit(): Promise<void> {
      const [now, chosen] = [state(), category()];
      // A category is required, a detail or a note is not.
      if (!now?.open || now.pending || !chosen || lock.holder("report")) return;
      tell("");
      setState({ ...now, pending: true, error: "" });
      try {
        const isKnown = await send(now.id, describeReport(chosen, now.detail, now.note));
        if (life.signal.aborted) return;
        setState(null);
        tell(`${isKnown ? "Report already in review." : "Report sent for review."} ${now.title}`);
      } catch (reason) {
        if (life.signal.aborted) return;
        const error = errorText(reason);
        // After a dismissal the state's error is out of sight, so the notice carries it with the
        // title.
        if (!untrack(state)?.open) tell(`${error} ${now.title}`);
        setState((before) => before && { ...before, pending: false, error });
      }
    },
  };
}
export type MediaReporter = ReturnType<typeof createMediaReporter>;
