import type { Asked, TestService } from "../testing";

/** What Velk hands over to Orvel for a person, to send along with requests. */
export async function orvelHeaders(
  velk: TestService,
  { id, token }: { id: string; token: string },
): Promise<{ cookie: string; origin: string }> {
  const answer = await velk.ask("POST /orvel/api/platform/session", {
    json: { userId: id, accessToken: token },
    headers: { origin: velk.origin, "x-velk-orvel-session": "1" },
  });
  return { origin: velk.origin, cookie: answer.headers.get("set-cookie")!.split(";")[0]! };
}

/** Somebody new in Orvel, who asks by the paths behind its base. */
export async function enterOrvel(velk: TestService, email: string) {
  const person = await velk.signUp(email);
  const headers = await orvelHeaders(velk, person);
  return {
    ...person,
    headers,
    ask: (name: string, json?: unknown): ReturnType<TestService["askJson"]> =>
      velk.askJson(name.replace(" ", " /orvel/api/"), {
        headers,
        ...(json !== undefined && { json }),
      } as Asked),
  };
}
export type OrvelPerson = Awaited<ReturnType<typeof enterOrvel>>;

/** A picture of somebody's own on the wall; answers its id. */
export async function uploadFor(velk: TestService, ownerId: string): Promise<string> {
  const { db } = await velk.service.awake;
  const [row] = await db.query<{ id: string }>(
    `insert into orvel_media (id, owner_id, seed, kind, title, width, height, colors, color_words, blurhash, tags)
     select gen_random_uuid(), $1, seed, kind, title, width, height, colors, color_words, blurhash, tags
     from orvel_media where seed = 'orvel/pictures/chair.webp' limit 1 returning id`,
    [ownerId],
  );
  return row!.id;
}
