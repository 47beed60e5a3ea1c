/*
 * Defines the questions for newcomers and turns the answers into the record kept in the user's
 * metadata. The list feeds the form and also the lookup that turns a role's id into its label.
 * `needsOnboarding` later reads what `onboardingRecord` built, and looks at nothing but
 * `completedAt`.
 */
import type { SignedInUser } from "@service/session";

export const ONBOARDING_METADATA_KEY = "velk_onboarding";
/**
 * Goes into each new record; `needsOnboarding` doesn't compare it, so raising it alone asks nobody
 * again.
 */
const VERSION = 2;
export const LONGEST_ANSWER = 80;

export interface OnboardingQuestion {
  key: string;
  label: string;
  options: readonly (readonly [id: string, label: string])[];
  /** In the field for an answer of one's own. */
  placeholder?: string;
}

/**
 * The id "other" is what the form and the functions below compare with to allow own words. A
 * question without this option never asks for a text.
 */
const OTHER = ["other", "Other"] as const;

export const ONBOARDING_QUESTIONS: readonly OnboardingQuestion[] = [
  {
    key: "organizationType",
    label: "What's your organization type?",
    options: [
      ["freelance", "Freelance"],
      ["agency_design", "Agency (Design)"],
      ["agency_marketing", "Agency (Marketing)"],
      ["creator", "Creator"],
      ["brand", "Brand"],
      OTHER,
    ],
    placeholder: "Type your organization type",
  },
  {
    key: "role",
    label: "What's your role?",
    options: [
      ["marketer", "Marketer"],
      ["founder", "Founder / business owner"],
      ["engineer", "Engineer"],
      ["designer", "Designer"],
      OTHER,
    ],
    placeholder: "Type your role",
  },
  {
    key: "teamSize",
    label: "How big is your team?",
    options: [
      ["1", "Just me"],
      ...["2-10", "11-50", "51-100", "101-250", "250+"].map((range) => [range, range] as const),
    ],
  },
  {
    key: "heardFrom",
    label: "How did you hear about Velk?",
    options: [
      ["ai_chat", "AI Chat"],
      ["search", "Search engine"],
      ["linkedin", "LinkedIn"],
      ["influencer", "Influencer / creator"],
      ["friend", "Friend / colleague"],
      ["youtube", "YouTube"],
      ["reddit", "Reddit"],
      ["x", "X"],
      ["dont_remember", "Don't remember"],
      ["instagram", "Instagram"],
      OTHER,
    ],
    placeholder: "Where did you hear about Velk?",
  },
];

export type OnboardingAnswers = Readonly<Record<string, string>>;

/** An answer in the person's own words, without stray blanks. */
export const cleanAnswer = (text = ""): string => text.replace(/\s+/g, " ").trim().slice(0, LONGEST_ANSWER);

/** What is kept of the answers; `texts` are those in the person's own words. */
export function onboardingRecord(answers: OnboardingAnswers, texts: OnboardingAnswers, completedAt: string) {
  // Adds a second entry beside the choice: role "other" with "  Motion   lead " gives `roleOther:
  // "Motion lead"`. A blank text adds nothing.
  const own = Object.entries(answers).flatMap(([key, answer]) => {
    const text = answer === "other" && cleanAnswer(texts[key]);
    return text ? [[`${key}Other`, text]] : [];
  });
  // The last two stand at the end so that no answer's key can override them.
  return { ...answers, ...Object.fromEntries(own), version: VERSION, completedAt };
}

/** What the person does, in words. */
export function roleOf(answers: OnboardingAnswers, texts: OnboardingAnswers): string {
  if (answers.role === "other") return cleanAnswer(texts.role);
  const question = ONBOARDING_QUESTIONS.find(({ key }) => key === "role")!;
  // Gives the label, not the id: "founder" becomes "Founder / business owner". No answer or an
  // unknown id gives an empty text.
  return question.options.find(([id]) => id === answers.role)?.[1] ?? "";
}

/** Whether the person has yet to say who they are. */
export function needsOnboarding(user: SignedInUser | null): boolean {
  // Someone signed out or anonymous is never asked.
  if (!user || user.is_anonymous) return false;
  const record = user.user_metadata[ONBOARDING_METADATA_KEY] as { completedAt?: unknown } | null | undefined;
  return typeof record?.completedAt !== "string";
}
