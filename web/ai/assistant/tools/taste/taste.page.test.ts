/*
 * Drives the taste tools through the assistant's own entry point, with a fake service in place of
 * the library. The first test follows one frame from being uncited to being cited, and its steps
 * build on each other through the citations kept for that world. The second checks that guides
 * from the service replace the built-in ones and that these return when the service has none.
 */
import { createStage } from "@canvas/offline/testing";
import type { TasteItem } from "@contracts/taste";
import { fakeService, signInHere } from "@service/session/testing";
import { afterEach, expect, test, vi } from "vitest";
import { velkAiCallTool } from "..";

afterEach(() => {
  signInHere(null);
  vi.unstubAllGlobals();
});

async function picture(): Promise<Response> {
  const canvas = new OffscreenCanvas(40, 30);
  canvas.getContext("2d")!.fillRect(0, 0, 40, 30);
  return new Response(await canvas.convertToBlob());
}

/**
 * Nothing answers "/lost", so a reference with that thumbnail has no picture to load, whichever of
 * its two addresses is tried.
 */
const reference = (id: string, thumb_url: string) =>
  ({
    ...{ id, kind: "image", url: "/lost", thumb_url, width: 400, height: 500, duration_ms: null },
    ...{ measures: { palette: ["#dd3311"] }, why: "One disc.", tags: [{ slug: "poster" }] },
  }) as TasteItem;

test("references are found, seen and cited, and frames without one are told in the chat alone", async () => {
  const { world } = await createStage();
  // The client's name matters: the missing citation is reported to "velk-chat" but not to
  // "somebody", as checked below.
  const call = (name: string, args: object = {}, client: string | null = "velk-chat") =>
    velkAiCallTool(world, name, args, client);
  // Joins an answer into one text, with "picture" standing for each image. What a tool throws
  // arrives as text as well, which is why refusals are compared here like any other answer.
  const textOf = async (...asked: Parameters<typeof call>) => {
    const { content } = await call(...asked);
    return content.map((part) => (part.type === "text" ? part.text : "picture")).join("\n");
  };
  const size = { name: "Poster", width: 1080, height: 1920, background: "#101010" };
  const frame_id = JSON.parse(await textOf("create_frame", size)).frame_id;
  await call("add_text", { parent_id: frame_id, text: "One disc", x: 140, y: 800, font_size: 200 });
  // Whoever can't see the library can't cite from it.
  expect(await textOf("get_taste")).toContain("signed in");
  expect(await textOf("check_design", { frame_id })).toContain("clean");

  signInHere("ada");
  // Both lists record what reaches the service: the query of each search and the body of each
  // logged citation.
  const searches: string[] = [];
  const logged: unknown[] = [];
  fakeService({
    "GET /v1/taste/kinds": () => [{ name: "Posters", count: 9, roles: ["design"], subjects: ["poster"] }],
    "GET /v1/taste/search": ({ query }) => {
      searches.push(String(query));
      const refs = [reference("ref-abc123", "/thumb"), reference("ref-def456", "/lost")];
      // The total stays 2 on an empty page, which is how the tool tells the end of the list from a
      // search without matches.
      return query.get("page") === "0" ? { refs, total: 2 } : { refs: [], total: 2 };
    },
    "POST /v1/taste/log": ({ json }) => void logged.push(json),
    "GET /thumb": picture,
  });
  expect(await textOf("get_taste", { count: 3 })).toContain("- Posters | 9 | DESIGN it | poster");
  // "Poster" is accepted despite its capital. The second picture is lost, yet its reference keeps
  // its line and its place. No palette appears, since the subject isn't colour.
  expect(await textOf("get_taste", { subject: "Poster", count: 20, page: -3 })).toMatch(
    /^2 of 2 .*\n1\. ref-abc123 \| image 400×500 \| poster \| why: One disc\.\npicture\n2\. .*\n\(picture unavailable\)$/,
  );
  // One search so far: listing the folders made none. The count of 20 went out as 8, the page of
  // -3 as 0, and filters not given are absent.
  expect(searches).toEqual(["discipline=poster&count=8&page=0"]);
  expect(await textOf("get_taste", { subject: "color" })).toContain("palette #dd3311");
  expect(await textOf("get_taste", { kind: "Posters", page: 1 })).toBe("No more — 2 in total for this.");
  expect(await textOf("get_taste", { subject: "postr" })).toContain('"subject" is one of logo');

  const uncited = "no reference cited";
  expect(await textOf("check_design", { frame_id })).toContain(uncited);
  expect(await textOf("check_design", { frame_id }, "somebody")).not.toContain(uncited);
  // Ids are matched by case, so this one is dropped; with no refs left and no from_frame, the
  // citation is refused.
  expect(await textOf("cite_reference", { frame_id, refs: ["REF-ABC123"], adapted: "" })).toContain(
    "refs must be",
  );
  // One bad id doesn't spoil the citation: "nope" is filtered out and the other is recorded and
  // logged.
  const citation = { frame_id, refs: ["nope", "ref-abc123"], adapted: "The crop" };
  expect(await textOf("cite_reference", citation)).toBe("recorded");
  expect(await textOf("check_design", { frame_id })).not.toContain(uncited);
  expect(logged).toEqual([
    { project: world.projectId, frame: "Poster", refs: ["ref-abc123"], adapted: "The crop" },
  ]);
  expect(await textOf("cite_reference", { frame_id, from_frame: frame_id, adapted: "Resized" })).toBe(
    "recorded",
  );
  // Citing the user's own frame is kept in the page and sends nothing to the service, so the log
  // hasn't grown.
  expect(logged.length).toBe(1);
});

test("a guide that administrators have written takes the place of the application's own", async () => {
  const { world } = await createStage();
  const guide = async (topic: string) =>
    (await velkAiCallTool(world, "get_guide", { topic }, "velk-chat")).content[0];
  signInHere("ada");
  const topics = { brand: { title: "Our brand", body: "Begin with the idea." } };
  fakeService({ "GET /v1/taste/guides": () => ({ version: 1, topics, checks: "No drop shadows" }) });
  expect(await guide("brand")).toEqual({ type: "text", text: "# Our brand\n\nBegin with the idea." });
  // The s flag lets the dot cross line breaks: the guide must open with a heading and close with
  // the administrators' checks, although they wrote no "style" topic.
  expect(await guide("style")).toMatchObject({ text: expect.stringMatching(/^# .*No drop shadows\n$/s) });
  fakeService({});
  // With no route to answer, the guide must not repeat the text fetched before.
  expect(await guide("brand")).not.toMatchObject({ text: expect.stringContaining("Our brand") });
});
