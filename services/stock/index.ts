import { STOCK_CATEGORIES, STOCK_PAGE_SIZE } from "@contracts/stock";
import { z } from "zod";
import type { Database } from "../db";
import { type Area, plainRoute, refuse, route } from "../server";
import { demoPictures, readBook } from "./book";
import {
  findByColor,
  findPictures,
  findRelated,
  type Listing,
  listPictures,
  openCatalogue,
  type PictureRow,
  searchPictures,
} from "./catalogue";
import { COLLECTIONS } from "./collections";
import { copyAddress, describePictures, fileRoutes, signAddress, signAddresses } from "./files";
import { listSaved, saveRoutes } from "./saves";
import tables from "./tables.sql?raw";
import bookmarksAlone from "./tables-2.sql?raw";

const aspectRatio = z.string().max(20).nullish();
const names = z.array(z.string().max(100)).max(20).nullish();
const seed = z.string().max(100).nullish();
const search = z.string().max(256);
const page = z.int().min(0).max(10_000).default(0);
const pageSize = z.int().min(1).max(200).default(STOCK_PAGE_SIZE);
const imageId = z.int();
const limit = z.int().min(1).max(200);

/** Pictures as a listing tells of them, with the signed addresses that show them. */
async function describe(db: Database, origin: string, rows: readonly PictureRow[]) {
  const described = describePictures(origin, rows);
  const addresses = described.flatMap((row) => row.migrated_thumbnail_url ?? []);
  return { rows: described, signedUrls: await signAddresses(db, origin, addresses) };
}

async function listCollection(
  db: Database,
  id: string,
  {
    page,
    pageSize,
    aspectRatio,
  }: { page: number; pageSize: number; aspectRatio?: string | null | undefined },
): Promise<Listing> {
  const wanted = COLLECTIONS.find((collection) => collection.id === id)?.pictures ?? [];
  const ids = wanted.flatMap((name) => readBook().find((picture) => picture.name === name)?.id ?? []);
  const rows = (await findPictures(db, ids)).filter(
    (row) => !aspectRatio || row.aspect_ratio === aspectRatio,
  );
  return { rows: rows.slice(page * pageSize, (page + 1) * pageSize), total: rows.length };
}

const paging = { page, pageSize, aspectRatio };
const list = route(
  "POST /backend/functions/v1/stock-list",
  {
    body: z.discriminatedUnion("kind", [
      z.object({
        kind: z.literal("grid"),
        ...paging,
        seed,
        search: search.nullish(),
        category: z.string().max(100).nullish(),
      }),
      z.object({ kind: z.literal("merged"), ...paging, seed, dbNames: names }),
      z.object({ kind: z.literal("collection"), ...paging, collectionId: z.string().max(100) }),
      z.object({ kind: z.literal("related"), imageId, limit }),
    ]),
  },
  async ({ db, origin, body }) => {
    const find = async (): Promise<Listing> => {
      switch (body.kind) {
        case "grid": {
          const dbNames = body.category ? [body.category] : [];
          return body.search?.trim()
            ? searchPictures(db, { ...body, query: body.search, dbNames })
            : listPictures(db, { ...body, dbNames });
        }
        case "merged":
          return listPictures(db, { ...body, dbNames: body.dbNames ?? [] });
        case "collection":
          return listCollection(db, body.collectionId, body);
        case "related": {
          const rows = await findRelated(db, body.imageId, body.limit);
          return { rows, total: rows.length };
        }
      }
    };
    const { rows, total } = await find();
    return { success: true, total, ...(await describe(db, origin, rows)) };
  },
);

const searchByWords = route(
  "POST /backend/functions/v1/stock-search",
  { body: z.object({ query: search, ...paging }) },
  async ({ db, origin, body }) => {
    const { rows, total } = await searchPictures(db, body);
    const { rows: images, signedUrls } = await describe(db, origin, rows);
    return { success: true, images, signedUrls, total, hasMore: (body.page + 1) * body.pageSize < total };
  },
);

/** Nothing here reads meaning out of words; pages then search for the words themselves. */
const noEmbeddings = route("POST /backend/functions/v1/generate-query-embedding", {}, () =>
  refuse(501, "no_embeddings", { message: "This service has no embeddings." }),
);

const signMany = route(
  "POST /backend/functions/v1/batch-sign-urls",
  { body: z.object({ urls: z.array(z.string().max(1000)).max(1000) }) },
  async ({ db, origin, body }) => ({ signedUrls: await signAddresses(db, origin, body.urls) }),
);

const signMedium = route(
  "POST /backend/functions/v1/sign-modal-url",
  { body: z.object({ imageId, quality: z.literal("medium") }) },
  async ({ db, origin, body }) => ({
    signedUrl: await signAddress(db, copyAddress(origin, body.imageId, "medium")),
  }),
);

// The same lists as a database's procedures tell them: pages turn to these when the functions fail.

const procedurePaging = {
  p_page: z.int().min(1).max(10_000),
  p_page_size: pageSize,
  p_aspect_ratio: aspectRatio,
};

const answerPage = (origin: string, { rows, total }: Listing) => ({
  data: [{ data: describePictures(origin, rows), pagination: { totalItems: total } }],
});

const listGrid = route(
  "POST /backend/rpc/get_paginated_images_grid_only",
  {
    body: z.object({
      ...procedurePaging,
      p_seed: seed,
      p_search_query: search.nullish(),
      p_category: z.union([z.string().max(100), names]),
    }),
  },
  async ({ db, origin, body }) => {
    const filter = {
      page: body.p_page - 1,
      pageSize: body.p_page_size,
      aspectRatio: body.p_aspect_ratio,
      dbNames: [body.p_category ?? []].flat(),
    };
    const query = body.p_search_query?.trim();
    return answerPage(
      origin,
      query
        ? await searchPictures(db, { ...filter, query })
        : await listPictures(db, { ...filter, seed: body.p_seed ?? null }),
    );
  },
);

const listCollectionImages = route(
  "POST /backend/rpc/get_collection_images",
  { body: z.object({ ...procedurePaging, p_collection_id: z.string().max(100) }) },
  async ({ db, origin, body }) =>
    answerPage(
      origin,
      await listCollection(db, body.p_collection_id, {
        page: body.p_page - 1,
        pageSize: body.p_page_size,
        aspectRatio: body.p_aspect_ratio,
      }),
    ),
);

const listSavedImages = route(
  "POST /backend/rpc/get_saved_images",
  { body: z.object({ ...procedurePaging, p_folder_id: z.uuid().nullable() }) },
  async ({ db, origin, person, body }) =>
    answerPage(
      origin,
      await listSaved(db, person.id, {
        page: body.p_page - 1,
        pageSize: body.p_page_size,
        aspectRatio: body.p_aspect_ratio,
        folderId: body.p_folder_id,
      }),
    ),
);

const related = route(
  "POST /backend/rpc/get_related_images",
  { body: z.object({ p_image_id: imageId, p_limit: limit }) },
  async ({ db, origin, body }) => ({
    data: describePictures(origin, await findRelated(db, body.p_image_id, body.p_limit)),
  }),
);

const channel = z.int().min(0).max(255);
const searchByColor = route(
  "POST /backend/rpc/search_colors_by_rgb_distance_multi",
  {
    body: z.object({
      search_r: channel,
      search_g: channel,
      search_b: channel,
      distance_threshold: z.number(),
      result_limit: limit,
      filter_categories: names,
      filter_aspect_ratio: aspectRatio,
    }),
  },
  async ({ db, origin, body }) => {
    const rows = await findByColor(db, [body.search_r, body.search_g, body.search_b], {
      threshold: body.distance_threshold,
      limit: body.result_limit,
      dbNames: body.filter_categories ?? [],
      aspectRatio: body.filter_aspect_ratio,
    });
    return { data: describePictures(origin, rows) };
  },
);

/** How many pictures each category has, by the names under which they are filed. */
const countCategories = route("POST /backend/rpc/count_images_by_category", {}, async ({ db }) => {
  await openCatalogue(db);
  const counts = await db.query<{ name: string; count: number }>(
    `select filed as name, count(*) as count from images, unnest(category) as filed
     where status = 'live' group by filed`,
  );
  return { data: Object.fromEntries(counts.map(({ name, count }) => [name, count])) };
});

/** All collections with the picture that stands for each. */
const describeCollections = (origin: string, known: (id: number) => boolean) =>
  COLLECTIONS.flatMap(({ id, name, pictures }) => {
    const found = pictures.flatMap((each) => readBook().find((picture) => picture.name === each) ?? []);
    const shown = found.filter((picture) => known(picture.id));
    const cover = shown[0] && copyAddress(origin, shown[0].id, "micro");
    return cover ? [{ id, name, cover, count: shown.length }] : [];
  });

const listCollections = route("POST /backend/rpc/get_collections_with_previews", {}, ({ origin }) => ({
  data: describeCollections(origin, () => true).map(({ id, name, cover, count }) => ({
    id,
    name,
    status: "live",
    image_count: count,
    preview_images: [{ migrated_thumbnail_url: null, migrated_micro_url: cover }],
  })),
}));

/** What people see without an account. */
const demoList = plainRoute("GET /stock-service/demo/list", {}, ({ origin }) => ({
  images: [...demoPictures().values()].map((picture) => ({
    id: picture.id,
    title: picture.title,
    category: STOCK_CATEGORIES.find(({ id }) => id === picture.category)?.dbNames,
    aspect_ratio: picture.shape,
    color_tags: picture.tags,
    dominant_colors: picture.colors,
    width: picture.width,
    height: picture.height,
    thumb_url: copyAddress(origin, picture.id, "thumbnail"),
    collection_ids: COLLECTIONS.filter(({ pictures }) => pictures.includes(picture.name)).map(({ id }) => id),
  })),
  collections: describeCollections(origin, (id) => demoPictures().has(id)).map(
    ({ cover, ...collection }) => ({
      ...collection,
      cover_url: cover,
    }),
  ),
}));

export const stockArea: Area = {
  name: "stock",
  routes: [
    list,
    searchByWords,
    noEmbeddings,
    signMany,
    signMedium,
    listGrid,
    listCollectionImages,
    listSavedImages,
    related,
    searchByColor,
    countCategories,
    listCollections,
    demoList,
    ...fileRoutes,
    ...saveRoutes,
  ],
  migrations: [tables, bookmarksAlone],
};
