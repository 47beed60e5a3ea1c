import type { MockupParams } from "../families/mockup01/params";

/** What stands on a post until somebody writes something else. */
export const POST_TEXTS = {
  postName: "account",
  postTime: "11 hours ago",
  postLikes: "1,139",
  postComments: "58",
  postReposts: "67",
  postShares: "128",
  postLikedByName: "another account",
  postLikedByCount: "25,513",
  postText:
    'Write your caption here. Add a few lines so the "more" fold shows, and a #hashtag to see the link colour.',
};
export const STORY_TEXTS = { storyName: "Your story", storyTimestamp: "1h" };
const USUAL = { ...POST_TEXTS, ...STORY_TEXTS, dockName: "Your App", homeName: "Your App" };

/** What stands in a place of a drawn screen. */
export function textOf(params: MockupParams, key: keyof typeof USUAL): string {
  const value = params[key];
  return typeof value === "string" ? value : USUAL[key];
}
