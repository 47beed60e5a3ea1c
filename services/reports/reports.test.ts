/*
 * Runs the reporting routes against a started service with one administrator. What was mailed is
 * read straight from the mails table, and the link in a problem's mail is then opened without
 * signing in, as an administrator would open it. The tests share the service but sign up a person
 * each, so the attempts of one don't count for another.
 */
import { afterAll, beforeAll, expect, it } from "vitest";
import { startTestService, type TestService } from "../testing";

const ADMINISTRATOR = "head@velk.example";
let velk: TestService;
beforeAll(async () => {
  velk = await startTestService({ VELK_ADMINISTRATORS: ADMINISTRATOR });
});
afterAll(() => velk.close());

/**
 * The order by time matters: the first test takes the feedback mail and the problem mail apart by
 * their position.
 */
const mailsTo = async (recipient: string) => {
  const { db } = await velk.service.awake;
  return db.query<{ subject: string; body: string }>(
    "select subject, body from mails where recipient = $1 order by created_at",
    [recipient],
  );
};

it("lets administrators read feedback, and a problem with all that came along", async () => {
  const { token } = await velk.signUp("ada@example.com");
  const words = { mood: "bad", product: "studio", message: "It is <slow>.", pathname: "/", source: "menu" };
  expect(await velk.askJson("POST /analytics/feedback", { token, json: words })).toEqual({ status: 200 });
  const problem = {
    kind: "problem",
    message: "The film stops.",
    // As large as pages send it: quotes count twice on the way.
    diagnostic: JSON.stringify({ consoleTail: ["</pre><script>"], document: '"'.repeat(440_000) }),
    path: "/studio",
    product: "studio",
  };
  expect(await velk.askJson("POST /v1/problems", { token, json: problem })).toEqual({ status: 200 });

  const [feedback, report] = await mailsTo(ADMINISTRATOR);
  expect(feedback).toMatchObject({
    subject: "Feedback on Studio: unhappy",
    body: expect.stringContaining("It is <slow>."),
  });
  expect(feedback!.body).toContain("ada@example.com");
  // The link has a line of the mail to itself, which the m flag lets the pattern find.
  const link = report!.body.match(/^http\S+$/m)![0];
  const page = await (await fetch(link)).text();
  expect(page).toContain("The film stops.");
  expect(page).toContain("&#60;/pre&#62;&#60;script&#62;");
  // The id is still a real one, so the 404 comes from the key. The pattern may cut to the end
  // because the key is the last parameter.
  expect((await fetch(link.replace(/key=.*/, "key=guessed"))).status).toBe(404);
});

it("takes only so many from one person", async () => {
  const { token } = await velk.signUp("eager@example.com");
  const json = { mood: "great", product: "general", message: "", pathname: "/", source: "prompt" };
  const send = async () => (await velk.ask("POST /analytics/feedback", { token, json })).status;
  const answers: number[] = [];
  // Eleven in a row: the first has to pass and the eleventh to be refused. Where in between the
  // limit lies is left open.
  for (let i = 0; i < 11; i++) answers.push(await send());
  expect([answers[0], answers.at(-1)]).toEqual([200, 429]);
});

it("changes the one kind of mail that is told, and leaves the others as another device set them", async () => {
  const { token } = await velk.signUp("mails@example.com");
  const ask = (json: object) => velk.askJson("POST /analytics/email-preferences", { token, json });
  await ask({ op: "save", prefs: { news: true } });
  await ask({ op: "save", prefs: { stock_drop: true } });
  // Of the three saves, the second must not undo the first, and the third must turn news off
  // although stock_drop isn't mentioned. Weekly mail was never sent along, so it still has the
  // false of the first insert.
  const after = await ask({ op: "save", prefs: { news: false } });
  expect(after.prefs).toEqual({ news: false, orvel_weekly: false, stock_drop: true });
});
