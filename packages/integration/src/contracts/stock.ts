import * as z from "zod/mini";
import { endpoint } from "./endpoint";
import { procedure } from "./procedure";

export const STOCK_PAGE_SIZE = 60;

export interface StockCategory {
  id: string;
  name: string;
  /** What its pictures are filed under. */
  dbNames: readonly string[];
}

const category = (name: string, dbNames: readonly string[] = [name]): StockCategory => ({
  id: name.toLowerCase(),
  name,
  dbNames,
});

/** In the order in which lists show them. */
export const STOCK_CATEGORIES: readonly StockCategory[] = [
  category("Lifestyle"),
  category("Food & Drink", ["Food", "Drinks"]),
  category("Portrait"),
  category("Fashion"),
  category("Beauty"),
  category("Product"),
  category("Sports"),
  category("Technology"),
  category("Nature"),
  category("Botanicals"),
  category("Workplace"),
  category("Animals"),
  category("Travel"),
  category("Vehicles"),
  category("Health & Wellness", ["Health", "Wellness"]),
  category("Abstract"),
];

export type StockQuality = "small" | "medium" | "large" | "original";

/** Pixels of the longer side; smaller pictures keep their size. */
export const STOCK_SIZES: Readonly<Record<Exclude<StockQuality, "original">, number>> = {
  small: 640,
  medium: 1280,
  large: 1920,
};

/** A picture as the catalogue tells of it. */
const stockRow = z.object({
  id: z.number(),
  title: z.nullable(z.string()),
  category: z.nullable(z.array(z.string())),
  /** "portrait", "square" or "landscape". */
  aspect_ratio: z.nullable(z.string()),
  color_tags: z.nullable(z.array(z.string())),
  /** "#rrggbb", the one that covers most first. */
  dominant_colors: z.unknown(),
  /** Pixels of the largest copy that there is. */
  width: z.number(),
  height: z.number(),
  /** Unsigned addresses of small copies. */
  migrated_micro_url: z.nullable(z.string()),
  migrated_thumbnail_url: z.nullable(z.string()),
});
export type StockRow = z.infer<typeof stockRow>;

const shortText = z.string().check(z.maxLength(100));
const aspectRatio = z.nullish(z.string().check(z.maxLength(20)));
const names = z.nullish(z.array(shortText).check(z.maxLength(20)));
const seed = z.nullish(shortText);
const search = z.string().check(z.maxLength(256));
const pageSize = z._default(z.int().check(z.minimum(1), z.maximum(200)), STOCK_PAGE_SIZE);
const paging = {
  page: z._default(z.int().check(z.minimum(0), z.maximum(10_000)), 0),
  pageSize,
  aspectRatio,
};
/** For services that know several orders; here the seed says all. */
const sort = z.optional(shortText);
const imageId = z.int();
const limit = z.int().check(z.minimum(1), z.maximum(200));
/** By the unsigned address. */
const signedUrls = z.record(z.string(), z.string());

export const listStock = endpoint("POST /backend/functions/v1/stock-list", {
  body: z.discriminatedUnion("kind", [
    z.object({
      kind: z.literal("grid"),
      ...paging,
      seed,
      search: z.nullish(search),
      category: z.nullish(shortText),
      sort,
    }),
    z.object({ kind: z.literal("merged"), ...paging, seed, dbNames: names }),
    z.object({ kind: z.literal("collection"), ...paging, collectionId: shortText }),
    z.object({ kind: z.literal("related"), imageId, limit }),
  ]),
  answer: z.object({ success: z.boolean(), total: z.number(), rows: z.array(stockRow), signedUrls }),
});

export const searchStock = endpoint("POST /backend/functions/v1/stock-search", {
  body: z.object({ query: search, ...paging }),
  answer: z.object({
    success: z.boolean(),
    images: z.array(stockRow),
    signedUrls,
    total: z.number(),
    hasMore: z.boolean(),
  }),
});

/** What a text means, as numbers, from services that can tell. */
export const embedStockSearch = endpoint("POST /backend/functions/v1/generate-query-embedding", {
  body: z.object({ text: z.optional(search) }),
  answer: z.object({ embedding: z.unknown() }),
});

export const signStockUrls = endpoint("POST /backend/functions/v1/batch-sign-urls", {
  body: z.object({ urls: z.array(z.string().check(z.maxLength(1000))).check(z.maxLength(1000)) }),
  answer: z.object({ signedUrls }),
});

/** The address of a copy that fills a window. */
export const signStockPicture = endpoint("POST /backend/functions/v1/sign-modal-url", {
  body: z.object({ imageId, quality: z.literal("medium") }),
  answer: z.object({ signedUrl: z.string() }),
});

// The same lists as a database's procedures tell them: pages turn to these when the functions fail.

const procedurePaging = {
  p_page: z.int().check(z.minimum(1), z.maximum(10_000)),
  p_page_size: pageSize,
  p_aspect_ratio: aspectRatio,
};
const stockPage = z.array(
  z.object({ data: z.array(stockRow), pagination: z.object({ totalItems: z.number() }) }),
);

export const listStockGrid = procedure(
  "get_paginated_images_grid_only",
  {
    ...procedurePaging,
    p_seed: seed,
    p_search_query: z.nullish(search),
    p_category: z.union([shortText, names]),
    p_colors: z.optional(z.null()),
    p_sort_by: sort,
  },
  stockPage,
);

export const listStockCollection = procedure(
  "get_collection_images",
  { ...procedurePaging, p_collection_id: shortText },
  stockPage,
);

export const listSavedStock = procedure(
  "get_saved_images",
  { ...procedurePaging, p_folder_id: z.nullable(z.uuid()) },
  stockPage,
);

export const listRelatedStock = procedure(
  "get_related_images",
  { p_image_id: imageId, p_limit: limit },
  z.array(stockRow),
);

const channel = z.int().check(z.minimum(0), z.maximum(255));
export const searchStockColors = procedure(
  "search_colors_by_rgb_distance_multi",
  {
    search_r: channel,
    search_g: channel,
    search_b: channel,
    distance_threshold: z.number(),
    result_limit: limit,
    filter_categories: names,
    sort_mode: sort,
    filter_aspect_ratio: aspectRatio,
  },
  z.array(stockRow),
);

/** Only services that can tell what a text means have it. */
export const searchStockMeaning = procedure(
  "search_images_hybrid",
  {
    query_text: search,
    query_embedding: z.unknown(),
    similarity_threshold: z.number(),
    match_limit: z.int(),
    filter_aspect_ratio: aspectRatio,
  },
  z.array(stockRow),
);

/** By the names under which pictures are filed. */
export const countStockCategories = procedure(
  "count_images_by_category",
  {},
  z.record(z.string(), z.number()),
);

const stockCollection = z.object({
  id: z.string(),
  name: z.string(),
  status: z.string(),
  image_count: z.nullable(z.number()),
  /** The first one stands for it. */
  preview_images: z.nullable(
    z.array(
      z.object({
        migrated_thumbnail_url: z.nullable(z.string()),
        migrated_micro_url: z.nullable(z.string()),
      }),
    ),
  ),
});
export type StockCollection = z.infer<typeof stockCollection>;

export const listStockCollections = procedure("get_collections_with_previews", {}, z.array(stockCollection));

// What a person keeps

const stockBoard = z.object({
  id: z.string(),
  name: z.string(),
  /** Of the newest picture; empty without one. */
  cover: z.string(),
  count: z.number(),
});
export type StockBoard = z.infer<typeof stockBoard>;

/** What a person keeps one picture in. */
const saveState = z.object({
  /** Whether it is among all assets, as every picture on a board is. */
  saved: z.boolean(),
  boardIds: z.array(z.string()),
});
export type StockSaveState = z.infer<typeof saveState>;

const boardId = { p_folder_id: z.uuid() };
const boardName = { p_name: z.string().check(z.trim(), z.minLength(1), z.maxLength(40)) };

export const listSavedStockIds = procedure("get_saved_image_ids", {}, z.array(z.number()));

export const setStockSaved = procedure(
  "set_image_saved",
  { p_image_id: imageId, p_saved: z.boolean() },
  saveState,
);

export const setStockInBoard = procedure(
  "set_image_in_board",
  { p_image_id: imageId, ...boardId, p_in: z.boolean() },
  saveState,
);

/** In the order of the person's boards. */
export const listStockBoards = procedure("get_boards_with_previews", {}, z.array(stockBoard));
export const createStockBoard = procedure("create_board", boardName, stockBoard);
export const renameStockBoard = procedure("rename_board", { ...boardId, ...boardName }, z.null());
/** Its pictures stay among all assets, since they may be wanted yet. */
export const deleteStockBoard = procedure("delete_board", boardId, z.null());
