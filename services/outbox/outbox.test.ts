/*
 * Checks that a mail survives a refusal, using a small SMTP server that runs inside the test. The
 * service gets its address as a setting, so mails take the real way through the table and the
 * transport.
 */
import { type AddressInfo, createServer, type Server } from "node:net";
import { afterEach, expect, it, vi } from "vitest";
import { startTestService, type TestService } from "../testing";

let server: Server | undefined;
let velk: TestService;
afterEach(async () => {
  await velk.close();
  server?.close();
  vi.restoreAllMocks();
});

/** A mail server that refuses the first mail. Gives what it took. */
async function startMailServer(): Promise<{ address: string; mails: string[] }> {
  const mails: string[] = [];
  let tries = 0;
  server = createServer((socket) => {
    // Null while commands come in, a string while a mail does. A mail may arrive in pieces and
    // ends with a dot alone on a line.
    let mail: string | null = null;
    const say = (line: string) => socket.write(`${line}\r\n`);
    socket.on("data", (data) => {
      const text = String(data);
      if (mail !== null) {
        mail += text;
        if (!mail.endsWith("\r\n.\r\n")) return;
        mails.push(mail);
        mail = null;
        say("250 taken");
      } else if (text.startsWith("DATA")) {
        // Counts over all connections, so only the very first mail is refused. 451 means a passing
        // failure.
        if (++tries === 1) return say("451 later");
        mail = "";
        say("354 go on");
      } else say(text.startsWith("QUIT") ? "221 bye" : "250 yes");
    });
    say("220 here");
  });
  await new Promise<void>((done) => server!.listen(0, "127.0.0.1", done));
  return {
    address: `smtp://127.0.0.1:${(server.address() as AddressInfo).port}?from=velk@velk.example`,
    mails,
  };
}

it("hands mails to the mail server, and those that it refused again later", async () => {
  const { address, mails } = await startMailServer();
  const complain = vi.spyOn(console, "error").mockImplementation(() => {});
  velk = await startTestService({ VELK_MAIL_SERVER: address });
  const json = { email: "ada@example.com" };
  await velk.signUp(json.email);
  await velk.askJson("POST /backend/auth/recover", { json });
  // The error is logged after the next try has been set, so the update below can't be overwritten
  // by it.
  await vi.waitFor(() => expect(complain).toHaveBeenCalled(), 20_000);
  const { db } = await velk.service.awake;
  // The first pause is a minute, longer than the wait below. The second request then sends both
  // mails.
  await db.query("update mails set due = now()");
  await velk.askJson("POST /backend/auth/recover", { json });
  await vi.waitFor(async () => expect(await db.query("select from mails")).toEqual([]), 20_000);
  expect(mails).toEqual(
    Array(2).fill(expect.stringMatching(/From: velk@velk.example\r\nTo: ada@example.com/)),
  );
});
