/*
 * Turns requests for stock pictures into catalogue queries and shapes the rows for two kinds of
 * caller. The handlers for listing and searching return rows together with a map of signed
 * addresses from describe, while those built on answerPage wrap rows and a total in a nested page
 * and sign nothing. Both kinds lead to the same catalogue functions, whose pages count from 0, so
 * handlers taking p_page subtract 1 first. Collections come from a fixed list naming pictures of
 * the book, and the names become ids before the database is asked. The area at the end also takes
 * in the routes for files and saves.
 */
import {
  countStockCategories,
  embedStockSearch,
  listRelatedStock,
  listSavedStock,
  listStock,
  listStockCollection,
  listStockCollections,
  listStockGrid,
  STOCK_CATEGORIES,
  searchStock,
  searchStockColors,
  signStockPicture,
  signStockUrls,
} from "@contracts/stock";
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
import tables from "./stock.sql?raw";

/** Pictures as a listing tells of them, with the signed addresses that show them. */
async function describe(db: Database, origin: string, rows: readonly PictureRow[]) {
  const described = describePictures(origin, rows);
  // Rows without a thumbnail address add nothing here, so they stay in the listing but have no
  // entry in signedUrls.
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
  // An unknown collection id yields no names and so an empty listing rather than a refusal.
  const wanted = COLLECTIONS.find((collection) => collection.id === id)?.pictures ?? [];
  const ids = wanted.flatMap((name) => readBook().find((picture) => picture.name === name)?.id ?? []);
  // The shape filter runs before the cut into pages, so total counts what is left after filtering.
  // With page 1 and pageSize 20, rows 20 to 39 are returned.
  const rows = (await findPictures(db, ids)).filter(
    (row) => !aspectRatio || row.aspect_ratio === aspectRatio,
  );
  return { rows: rows.slice(page * pageSize, (page + 1) * pageSize), total: rows.length };
}

const list = route(listStock, async ({ db, origin, body }) => {
  const find = async (): Promise<Listing> => {
    switch (body.kind) {
      case "grid": {
        // One category becomes a list of one; without a category the list is empty, which does not
        // narrow the listing.
        const dbNames = body.category ? [body.category] : [];
        // A search made only of spaces counts as none and falls through to the plain listing.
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
        // Related pictures come in a single batch set by the limit, so the total is just the
        // number of rows found.
        return { rows, total: rows.length };
      }
    }
  };
  const { rows, total } = await find();
  return { success: true, total, ...(await describe(db, origin, rows)) };
});

const searchByWords = route(searchStock, async ({ db, origin, body }) => {
  const { rows, total } = await searchPictures(db, body);
  const { rows: images, signedUrls } = await describe(db, origin, rows);
  // Pages count from 0 here. With 45 hits and a pageSize of 20, page 1 gives 40 < 45 and there is
  // more; page 2 gives 60 < 45, which ends it.
  return { success: true, images, signedUrls, total, hasMore: (body.page + 1) * body.pageSize < total };
});

/** Nothing here reads meaning out of words; pages then search for the words themselves. */
const noEmbeddings = route(embedStockSearch, () =>
  refuse(501, "no_embeddings", { message: "This service has no embeddings." }),
);

const signMany = route(signStockUrls, async ({ db, origin, body }) => ({
  signedUrls: await signAddresses(db, origin, body.urls),
}));

const signMedium = route(signStockPicture, async ({ db, origin, body }) => ({
  signedUrl: await signAddress(db, copyAddress(origin, body.imageId, "medium")),
}));

/**
 * The caller expects a list whose single entry holds the pictures and the total, hence the doubled
 * data.
 */
const answerPage = (origin: string, { rows, total }: Listing) => ({
  data: [{ data: describePictures(origin, rows), pagination: { totalItems: total } }],
});

/**
 * The category may be a string, a list or null, and flat() brings these to one form: "a" becomes
 * ["a"], a list stays as it is, and null becomes []. The seed goes only to the plain listing,
 * since a search has its own order.
 */
const listGrid = route(listStockGrid, async ({ db, origin, body }) => {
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
});

const listCollectionImages = route(listStockCollection, async ({ db, origin, body }) =>
  answerPage(
    origin,
    await listCollection(db, body.p_collection_id, {
      page: body.p_page - 1,
      pageSize: body.p_page_size,
      aspectRatio: body.p_aspect_ratio,
    }),
  ),
);

const listSavedImages = route(listSavedStock, async ({ db, origin, person, body }) =>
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

const related = route(listRelatedStock, async ({ db, origin, body }) => ({
  data: describePictures(origin, await findRelated(db, body.p_image_id, body.p_limit)),
}));

const searchByColor = route(searchStockColors, async ({ db, origin, body }) => {
  const rows = await findByColor(db, [body.search_r, body.search_g, body.search_b], {
    threshold: body.distance_threshold,
    limit: body.result_limit,
    dbNames: body.filter_categories ?? [],
    aspectRatio: body.filter_aspect_ratio,
  });
  return { data: describePictures(origin, rows) };
});

const countCategories = route(countStockCategories, async ({ db }) => {
  // This handler queries the images table directly, so the catalogue has to be opened first.
  await openCatalogue(db);
  // A picture filed under two categories is unnested into two rows and counts in both, so the
  // counts can add up to more than the number of pictures.
  const counts = await db.query<{ name: string; count: number }>(
    `select filed as name, count(*) as count from images, unnest(category) as filed
     where status = 'live' group by filed`,
  );
  return { data: Object.fromEntries(counts.map(({ name, count }) => [name, count])) };
});

/** All collections with the picture that stands for each. */
const describeCollections = (origin: string, known: (id: number) => boolean) =>
  COLLECTIONS.flatMap(({ id, name, pictures }) => {
    // Names that the book does not have are dropped here; known then decides which of the
    // remaining pictures this audience may be told of.
    const found = pictures.flatMap((each) => readBook().find((picture) => picture.name === each) ?? []);
    const shown = found.filter((picture) => known(picture.id));
    const cover = shown[0] && copyAddress(origin, shown[0].id, "micro");
    // The cover is the first picture shown, and the count covers shown pictures only. A collection
    // of ten with three known reports 3, and one with none known is left out altogether.
    return cover ? [{ id, name, cover, count: shown.length }] : [];
  });

/**
 * Signed-in people are told of whole collections, so known accepts every id. This needs no
 * database, because collections and book are both held in code.
 */
const listCollections = route(listStockCollections, ({ origin }) => ({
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
  migrations: [tables],
};
