import type { Question } from "@contracts/endpoint";
import {
  changeFeedPreference,
  readFeed,
  readOnboarding,
  readWall,
  takeFeedEvents,
} from "@contracts/orvel-feed";
import { isRecord } from "@contracts/values";
import { addressOf } from "@engine/cloud/request";
import type { RawRecord } from "./compact";
import { FeedUnavailableError, OnboardingSaveError, SocialFeedUnavailableError } from "./errors";
import { ORVEL_FEED, ORVEL_WALL, takePrefetchedResponse } from "./prefetch";
import type { MediaItem } from "./record";
import {
  clampLimit,
  hasId,
  jsonRequestInit,
  mediaIn,
  NO_STORE,
  NO_STORE_JSON,
  normalizeAvatarRecord,
  normalizeClientMedia,
  ORVEL_PAGE_SIZES,
  type OrvelClientOptions,
  type Requests,
  readMediaList,
} from "./requests";

const ORVEL_FEED_MAX_LIMIT = 240;

export interface FeedRequest {
  seed?: number | null;
  cursor?: string | null;
  limit?: number;
}
/** As the service tells it: whoever asks checks all but the items. */
export interface FeedPageAnswer {
  items: MediaItem[];
  seed?: unknown;
  hasMore?: unknown;
  nextCursor?: unknown;
}

const ONBOARDING = ["completed", "legacy", "pending", "skipped"] as const;
const withActor = (entry: RawRecord) =>
  isRecord(entry.actor) ? { ...entry, actor: normalizeAvatarRecord(entry.actor) } : entry;

/** An entry of the social feed with sound media, or nothing when it can't be shown. */
function activityOf(raw: unknown): RawRecord[] {
  if (!isRecord(raw) || raw.targetType === "series" || raw.targetType === "collection") return [];
  const activity = withActor(raw);
  const { item } = raw;
  if (raw.targetType === "media")
    return hasId(item) ? [{ ...activity, item: normalizeClientMedia(item) }] : [];
  if (raw.targetType !== "board" || !isRecord(item)) return [activity];
  const covers = Array.isArray(item.coverImages) && { coverImages: mediaIn(item.coverImages) };
  return [{ ...activity, item: { ...item, ...covers } }];
}

/** The wall and what others do. */
export function createFeedClient({ ask, send, request }: Requests, { identity }: OrvelClientOptions) {
  const viewer = () => identity?.() ?? "";

  return {
    async feed(
      { seed, cursor, limit = ORVEL_PAGE_SIZES.feed }: FeedRequest,
      signal?: AbortSignal,
    ): Promise<FeedPageAnswer> {
      const most = clampLimit(limit, ORVEL_FEED_MAX_LIMIT);
      const place = { seed: seed ?? undefined, cursor: cursor || undefined };
      const asked = { query: { limit: most, ...ORVEL_WALL, ...place }, signal };
      const early = await takePrefetchedResponse("grid", addressOf(readWall, asked), viewer());
      const body = early
        ? await early.json()
        : await ask(readWall, asked, FeedUnavailableError, NO_STORE_JSON);
      return { ...body, items: readMediaList(body, "items", most) };
    },
    async socialFeed(
      { cursor, refresh }: { cursor?: string | null; refresh?: boolean },
      signal?: AbortSignal,
    ) {
      const place = cursor ? { cursor, refresh: refresh ? ("1" as const) : undefined } : {};
      const asked = { query: { ...ORVEL_FEED, ...place }, signal };
      const early = await takePrefetchedResponse("social", addressOf(readFeed, asked), viewer(), signal);
      const body: RawRecord = early
        ? await early.json()
        : await ask(readFeed, asked, SocialFeedUnavailableError, NO_STORE_JSON);
      const { items, suggestedUsers } = body;
      const suggestion = (user: unknown) =>
        isRecord(user)
          ? {
              ...withActor(user),
              ...(Array.isArray(user.previewItems) && { previewItems: mediaIn(user.previewItems) }),
            }
          : user;
      return {
        ...body,
        ...(Array.isArray(items) && { items: items.flatMap(activityOf) }),
        ...(Array.isArray(suggestedUsers) && { suggestedUsers: suggestedUsers.map(suggestion) }),
      };
    },
    async feedPreference(body: Question<typeof changeFeedPreference>["body"], signal?: AbortSignal) {
      const told = await ask(changeFeedPreference, { body, signal });
      if (told.ok !== true) throw new Error("Invalid preference response");
      return { didMutate: told.didMutate === true };
    },
    /** Goes out even while the page closes. */
    async feedEvents(events: Question<typeof takeFeedEvents>["body"]["events"]): Promise<void> {
      await send(takeFeedEvents, { body: { events } }, { ...NO_STORE, keepalive: true });
    },
    async feedOnboarding(signal?: AbortSignal) {
      const address = addressOf(readOnboarding, {});
      const early = await takePrefetchedResponse("onboarding", address, viewer(), signal);
      const body: unknown = early
        ? await early.json()
        : await ask(readOnboarding, { signal }, SocialFeedUnavailableError, NO_STORE_JSON);
      const isRight =
        isRecord(body) &&
        typeof body.firstSaveGuidance === "boolean" &&
        Array.isArray(body.options) &&
        (body.onboarding === null || isRecord(body.onboarding));
      if (!isRight) throw new Error("Invalid onboarding state");
      const { status, version } = (body.onboarding ?? {}) as RawRecord;
      return {
        status: ONBOARDING.find((one) => one === status) ?? null,
        version: typeof version === "number" ? version : null,
        options: mediaIn(body.options),
        firstSaveGuidance: body.firstSaveGuidance as boolean,
      };
    },
    async feedOnboardingSubmit(body: unknown, signal?: AbortSignal) {
      const answer = await request("feed/onboarding", jsonRequestInit(body, "POST", signal));
      const told: unknown = await answer.json().catch(() => null);
      if (!answer.ok) {
        const text = isRecord(told) && typeof told.error === "string" ? told.error : undefined;
        throw new OnboardingSaveError(answer.status, text);
      }
      if (!isRecord(told) || told.ok !== true || (told.status !== "completed" && told.status !== "skipped")) {
        throw new Error("Invalid onboarding receipt");
      }
      return { status: told.status as "completed" | "skipped", didMutate: told.didMutate === true };
    },
  };
}
