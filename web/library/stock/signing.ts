import { type StockRow, signStockUrls } from "@contracts/stock";
import { askOrError } from "@service/session";
import { createSignal } from "solid-js";
import { type StockImage, toStockImage } from "./image";

/** Shorter than the service's own hour, whatever the clocks say. */
const SIGNED_MS = 50 * 60_000;

/** Small copies are shown by signed addresses only. By the unsigned address. */
const signed = new Map<string, { address: string; until: number }>();
const unsigned = new WeakSet<StockImage>();

const [isDown, setDown] = createSignal(false);
/** Whether the addresses of small copies can't be had just now. Reactive. */
export const thumbSigningDown = isDown;

/** Takes over signed addresses that came with an answer. */
export function keepSignedUrls(addresses: Record<string, string> | undefined): void {
  const entries = Object.entries(addresses ?? {});
  const until = Date.now() + SIGNED_MS;
  for (const [address, signedAddress] of entries) signed.set(address, { address: signedAddress, until });
  if (entries.length > 0) setDown(false);
}

/** Each address with its signed form; one that can't be signed stays as it is, and so does a signed one that has ended. */
export async function signStockImageUrls(addresses: readonly string[]): Promise<Map<string, string>> {
  const now = Date.now();
  const missing = addresses.filter((address) => (signed.get(address)?.until ?? 0) <= now);
  if (missing.length > 0) {
    const { data } = await askOrError(signStockUrls, { body: { urls: [...new Set(missing)] } });
    keepSignedUrls(data?.signedUrls);
    setDown(!data?.signedUrls);
  }
  return new Map(addresses.map((address) => [address, signed.get(address)?.address ?? address]));
}

export async function toStockImages(rows: readonly StockRow[]): Promise<StockImage[]> {
  const sourceOf = (row: StockRow) => row.migrated_thumbnail_url ?? row.migrated_micro_url ?? "";
  const addresses = await signStockImageUrls(rows.map(sourceOf).filter(Boolean));
  return rows.map((row) => {
    const source = sourceOf(row);
    const thumbUrl = addresses.get(source) ?? "";
    const image = toStockImage(row, { thumbUrl });
    if (source && thumbUrl === source) unsigned.add(image);
    return image;
  });
}

/** Whether all these can be shown, so that the list is worth keeping. */
export const thumbsSigned = (images: readonly StockImage[]): boolean =>
  !images.some((image) => unsigned.has(image));
