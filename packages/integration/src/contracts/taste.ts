/** What a reference can be about, as people and assistants ask for it. */
export const TASTE_SUBJECTS = [
  "logo",
  "typography",
  "layout",
  "colour",
  "social",
  "poster",
  "visual-system",
  "peripherals",
  "packaging",
  "guidelines",
  "icon",
  "imagery",
  "motion",
  "illustration",
  "ui",
  "device",
  "copywriting",
  "stationery",
] as const;

/** Whether it shows a thing itself, how to present it, or how it moves. */
export const TASTE_ROLES = ["design", "presentation", "motion"] as const;

/** Subjects are filed under "discipline", roles under "attribute". */
export const TASTE_FACETS = ["discipline", "attribute", "style"] as const;
export type TasteFacet = (typeof TASTE_FACETS)[number];

export const TASTE_STATUSES = ["pending", "approved", "rejected"] as const;
export type TasteStatus = (typeof TASTE_STATUSES)[number];

/** The id of a reference, as assistants cite it. */
export const TASTE_ID = /^ref-[a-z\d]{6,40}$/;

export interface TasteTag {
  facet: TasteFacet;
  slug: string;
  /** "human" for those that people set. */
  source: string;
  confidence: number | null;
}

/** One reference of the taste library. */
export interface TasteItem {
  id: string;
  kind: "image" | "video";
  /** Good for a few hours. */
  url: string;
  thumb_url: string;
  media_key: string | null;
  thumb_key: string | null;
  width: number;
  height: number;
  /** Of a video. */
  duration_ms: number | null;
  /** Tells whether two pictures look the same. */
  phash: string | null;
  measures: {
    phash?: string;
    /** Up to five colours "#rrggbb". */
    palette?: string[];
    /** The name of the imported file. */
    file?: string;
    /** The folders that it came in. */
    folders?: string[];
  };
  /** What it is good for. */
  why: string;
  status: TasteStatus;
  tags: TasteTag[];
  source_url: string | null;
  credit: string | null;
  quality: number | null;
  created_at: string;
  updated_at: string;
}

/** References that belong together, as assistants choose among them. */
export interface TasteKind {
  name: string;
  count: number;
  roles: string[];
  subjects: string[];
}

/** Which references shaped a frame, and what it took from them. */
export interface TasteCitation {
  project: string;
  frame: string;
  refs: string[];
  adapted: string;
}

/** The guides that administrators have written in place of those that the application brings along. */
export interface TasteGuides {
  /** 0 before anything was saved. */
  version: number;
  updatedAt: string | null;
  topics: Record<string, { title: string; body: string }>;
  /** What assistants should look for in their own work. */
  checks: string;
}
