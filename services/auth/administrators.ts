import { type Route, refuse, type Service } from "../server";

/** Whether the settings name somebody whose e-mail address is confirmed. */
export async function isAdministrator({ db, settings }: Service, personId: string): Promise<boolean> {
  const [found] = await db.query<{ email: string }>(
    "select email from people where id = $1 and email_confirmed_at is not null",
    [personId],
  );
  return !!found && settings.administrators.includes(found.email);
}

/** A route that refuses everybody else, whatever the pages show. */
export const forAdministrators = (route: Route): Route => ({
  ...route,
  async answer(call) {
    if (await isAdministrator(call, call.person.id)) return route.answer(call);
    return refuse(403, "not_admin", { message: "Only administrators can do this." });
  },
});
