import * as z from "zod/mini";
import { endpoint } from "./endpoint";
import { procedure } from "./procedure";

export const signedInUser = z.object({
  id: z.string(),
  email: z.nullable(z.string()),
  is_anonymous: z.optional(z.boolean()),
  identities: z.optional(z.array(z.object({ provider: z.string() }))),
  /** Written by the service only. */
  app_metadata: z.object({ provider: z.optional(z.string()), providers: z.optional(z.array(z.string())) }),
  /** The person's own words: they never decide about a right. */
  user_metadata: z.record(z.string(), z.unknown()),
  /** When the address was last confirmed by a mail to it. */
  email_confirmed_at: z.nullish(z.string()),
});
export type SignedInUser = z.infer<typeof signedInUser>;

const column = z.string();

/** Rows of the person's own, of which pages may read some tables. */
export const readOwnRows = endpoint("POST /backend/data", {
  body: z.object({
    table: z.string(),
    action: z.literal("select"),
    columns: z.array(column).check(z.minLength(1), z.maxLength(50)),
    filters: z._default(
      z
        .array(z.object({ column, is: z.literal("equal"), value: z.string().check(z.maxLength(4000)) }))
        .check(z.maxLength(20)),
      [],
    ),
    /** One row or null in place of a list. */
    single: z._default(z.boolean(), false),
    /** The greatest first. */
    newest: z.optional(column),
    /** The least first, and of equal ones by the next column. */
    oldest: z._default(z.array(column).check(z.maxLength(3)), []),
    limit: z._default(z.int().check(z.minimum(1), z.maximum(10_000)), 1000),
  }),
  /** The columns that were asked for. */
  answer: z.object({ data: z.unknown() }),
});

export const readAdminRole = procedure("is_admin", {}, z.boolean());

export const claimHandle = procedure(
  "claim_account_handle",
  { p_handle: z.string().check(z.maxLength(100)) },
  z.string(),
);

const words = z.optional(z.string().check(z.trim(), z.maxLength(120)));
const address = z.optional(z.string().check(z.maxLength(2048)));

/**
 * What people show of themselves besides their handle, by columns of `account_public_details`. Other people will follow
 * the addresses: nothing but public web pages gets in.
 */
const publicDetails = {
  company: words,
  role: words,
  website_url: address,
  instagram_url: address,
  x_url: address,
  threads_url: address,
  linkedin_url: address,
};
export type DetailColumn = keyof typeof publicDetails;
export const DETAIL_COLUMNS = Object.keys(publicDetails) as readonly DetailColumn[];

type Joined<Text extends string> = Text extends `${infer First}_${infer Rest}`
  ? `${First}${Capitalize<Joined<Rest>>}`
  : Text;
/** Their names in what others are told of the person: "websiteUrl" for "website_url". */
export type ShownDetail = Joined<DetailColumn>;
export const shownDetailOf = (column: DetailColumn) =>
  column.replace(/_(.)/g, (_, letter: string) => letter.toUpperCase()) as ShownDetail;

/** What isn't told stays as it was: older pages don't know all of them. */
type NamedDetails = { [Column in DetailColumn as `p_${Column}`]: (typeof publicDetails)[Column] };
export const savePublicDetails = procedure(
  "save_account_public_details",
  Object.fromEntries(
    Object.entries(publicDetails).map(([column, shape]) => [`p_${column}`, shape]),
  ) as NamedDetails,
  z.null(),
);

/** Answers how many they were. */
export const markNotificationsRead = procedure(
  "mark_account_notifications_read",
  { p_through: z.iso.datetime({ offset: true }) },
  z.number(),
);

/** Takes a profile photo, cut and small, in place of the one before. */
export const savePhoto = endpoint("POST /backend/photos", {
  body: "file",
  answer: z.object({ user: signedInUser }),
});
