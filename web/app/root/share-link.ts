import { APP_IDENTITY } from "@ground/settings";
import { toast } from "@ui/kit";

/** Hands an address, by default the page's own, to another device by whatever the phone offers. */
export async function shareCurrentLink(name: string, url = location.href): Promise<void> {
  try {
    if (navigator.share) return await navigator.share({ title: `${APP_IDENTITY.name} ${name}`, url });
  } catch (error) {
    if ((error as Error).name === "AbortError") return;
  }
  try {
    await navigator.clipboard.writeText(url);
    toast("Link copied");
  } catch {
    toast.error("Couldn’t copy the link");
  }
}
