import * as contract from "@contracts/projects";
import { signMedia } from "../objects";
import { route } from "../server";
import { listReadable } from "./media";

/** Addresses under which a person reads their own media, and those that a project needs which they can open. */
export const signKeys = route(contract.signMedia, async (call) => {
  const keys = await listReadable(call, call.person.id, call.body.keys);
  const urls = keys.map(async (key) => [key, await signMedia(call.db, call.origin, key)]);
  return { urls: Object.fromEntries(await Promise.all(urls)) };
});
