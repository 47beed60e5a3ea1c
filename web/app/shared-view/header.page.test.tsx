/*
 * Renders the header for a visitor who isn't signed in and checks the line under the project's
 * name, whose parts depend on the sharer's name and the number of missing files.
 */
import { AuthContext, type AuthContextValue } from "@ui/controls";
import { render } from "solid-js/web";
import { expect, test } from "vitest";
import { SharedViewHeader } from "./header";

const stranger = { user: () => null, headless: () => false } as unknown as AuthContextValue;

// A name of blanks must count as no name, and zero missing files must leave out the last part.
test.each([
  ["Ada", 2, "Shared by Ada | View only | 2 files couldn’t be loaded"],
  [" ", 1, "View only | 1 file couldn’t be loaded"],
  [null, 0, "View only"],
])("tells that %j shares it, and that %i files are missing", (name, missing, text) => {
  const host = document.body.appendChild(document.createElement("div"));
  const sharedBy = name === null ? null : { name, avatar_url: null };
  const dispose = render(
    () => (
      <AuthContext.Provider value={stranger}>
        <SharedViewHeader project={{ name: "Film" }} sharedBy={sharedBy} missing={missing} />
      </AuthContext.Provider>
    ),
    host,
  );
  expect(host.querySelector("h1 + p")?.textContent).toBe(text);
  dispose();
  host.remove();
});
