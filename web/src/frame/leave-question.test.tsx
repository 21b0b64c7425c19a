/*
 * Tests the question about unsaved work from the outside: by navigating, signing out and changing
 * the workspace. Most tests render one small form that is guarded from the start, and use the
 * variables it fills to drop the guard or to end the session. Held responses and injected faults
 * decide when a save finishes and whether it succeeds. The last test opens real pages instead and
 * types into their fields.
 */
import { act, screen, waitFor } from "@testing-library/react";
import { expect, onTestFinished, test, vi } from "vitest";
import { endpoints } from "#core/api/endpoints.ts";
import { useAuth } from "#core/session/desktop-auth-context.tsx";
import { discardUnsavedWork, onBeforeLeave, registerUnsavedWork } from "#core/session/leaving.ts";
import { sessionStore } from "#core/session/session-store.ts";
import { openComponent, openPage } from "#testing/open-page.tsx";
import { createPartialUpdate } from "#ui/form/read-then-write.ts";
import { useLeaveGuard } from "#ui/hooks/use-leave-guard.ts";
import { LeaveQuestion } from "./leave-question.tsx";

/**
 * Both variables are filled when `Form` renders, so they can only be used after `openForm`.
 */
let release: () => void;
let auth: ReturnType<typeof useAuth>;

function Form() {
  release = useLeaveGuard(true, "your settings");
  auth = useAuth();
  return (
    <>
      <button type="button">Elsewhere</button>
      <main>
        <input />
      </main>
      <LeaveQuestion />
    </>
  );
}

async function openForm() {
  const page = await openComponent(<Form />, { address: "/settings" });
  // Puts the focus in the field, because that is where it has to return when the user decides to
  // stay.
  await page.user.click(screen.getByRole("textbox"));
  return page;
}

/**
 * Returns a list rather than one match, so that comparing it with `[QUESTION]` also fails if the
 * question appears twice.
 */
const listQuestions = () => screen.queryAllByText(/^You have unsaved/).map((text) => text.textContent);
const QUESTION = "You have unsaved changes to your settings. Leave without saving them?";
const LEAVE = { name: "Leave without saving" };
/**
 * `dispatchEvent` returns false if a listener cancelled the event, which is how a page makes the
 * browser ask before closing.
 */
const canCloseWindow = () => window.dispatchEvent(new Event("beforeunload", { cancelable: true }));

test("Enter keeps unsaved work, however the user tries to leave", async () => {
  const page = await openForm();
  const session = sessionStore.get();
  // Only the query changes here, and the form stays on the page, so there is nothing to ask about.
  await page.go("/settings?tab=costs");
  expect(listQuestions()).toEqual([]);

  // All three ways run on the same page. This also shows that staying leaves the guard in place
  // for the next attempt.
  for (const leave of [
    () => page.go("/leads"),
    () => act(async () => void auth.setOrganization("another")),
    () => act(async () => void auth.signOut()),
  ]) {
    // Click something, to move the focus away from the field.
    await page.user.click(screen.getByRole("button"));
    await leave();
    await waitFor(() => expect(listQuestions()).toEqual([QUESTION]));
    await page.user.keyboard("{Enter}");
    // The focus was on the button when the user tried to leave, so it has to be moved to the field
    // explicitly.
    await waitFor(() => expect(document.activeElement).toBe(screen.getByRole("textbox")));
    expect(listQuestions()).toEqual([]);
  }
  expect(page.getAddress()).toMatch(/^\/settings/);
  // Compares by identity: neither the workspace change nor the sign-out may have replaced the
  // session object.
  expect(sessionStore.get()).toBe(session);
  expect(canCloseWindow()).toBe(false);
});

test("navigating elsewhere while the dialog is open doesn't ask again", async () => {
  const page = await openForm();
  await page.go("/leads");
  // The second navigation replaces the target of the first. One answer is enough, and it leads to
  // "/inventory" rather than "/leads".
  await page.go("/inventory");
  expect(listQuestions()).toEqual([QUESTION]);
  await page.user.click(screen.getByRole("button", LEAVE));
  await waitFor(() => expect(page.getAddress()).toBe("/inventory"));
  expect(listQuestions()).toEqual([]);
});

test("leaves without an answer once a slow save has saved the work", async () => {
  const page = await openForm();
  const save = page.holdResponse("POST /watchlists");
  // The guard is released only when the response arrives, like a form that counts as unsaved until
  // its save succeeds.
  const saving = endpoints.createWatchlist("Spring", "amazon").then(release);
  await page.go("/leads");
  // The save is still held after two seconds, so the question has to stay open for now.
  await page.advanceTime(2000);
  expect(listQuestions()).toEqual([QUESTION]);
  await save.release();
  await saving;
  await waitFor(() => expect(page.getAddress()).toBe("/leads"));
  expect(listQuestions()).toEqual([]);
});

test("signing out asks only once", async () => {
  const page = await openForm();
  await act(async () => void auth.signOut());
  await page.user.click(await screen.findByRole("button", LEAVE));
  await waitFor(() => expect(page.getAddress()).toBe("/login"));
  expect(listQuestions()).toEqual([]);
});

test("a user who stays after a failed save is still asked about the form", async () => {
  const page = await openForm();
  // Starts a save at the moment of leaving. The `catch` keeps the expected failure from surfacing
  // as an unhandled rejection, and the returned function is run at the end so that later tests
  // don't start this save.
  onTestFinished(onBeforeLeave(() => void endpoints.createWatchlist("Last", "amazon").catch(() => {})));
  page.control.fault({ path: "/watchlists", method: "POST", status: 500, times: 1 });
  await act(async () => void auth.signOut());
  await page.user.click(await screen.findByRole("button", LEAVE));
  await screen.findByText("Your last changes couldn't be saved. Sign out without saving them?");
  // Enter stays signed in. The earlier "Leave without saving" must not count for later attempts,
  // so the next navigation asks about the form again.
  await page.user.keyboard("{Enter}");
  await page.go("/leads");
  expect(listQuestions()).toEqual([QUESTION]);
});

test("signing out waits for running saves, and asks if one fails", async () => {
  const page = await openForm();
  // Drops the form's own guard, so that only the save can hold up the sign-out.
  release();
  const signOut = vi.spyOn(page.bridge.auth, "signOut");
  onTestFinished(onBeforeLeave(() => void endpoints.createWatchlist("Last", "amazon").catch(() => {})));

  // Fails a single request. The first sign-out uses it up, so the save of the second sign-out can
  // succeed.
  page.control.fault({ path: "/watchlists", method: "POST", status: 500, times: 1 });
  await act(async () => void auth.signOut());
  await screen.findByText("Your last changes couldn't be saved. Sign out without saving them?");
  await page.user.keyboard("{Enter}");

  const save = page.holdResponse("POST /watchlists");
  await act(async () => void auth.signOut());
  await page.advanceTime(2000);
  expect(page.getToasts()).toEqual(["You'll be signed out once your last changes are saved"]);
  // The toast alone doesn't prove that the sign-out waits, so check that the bridge hasn't been
  // called either.
  expect(signOut).not.toHaveBeenCalled();
  await save.release();
  await waitFor(() => expect(page.getAddress()).toBe("/login"));
});

test.each([
  ["session", () => auth.signOut()],
  ["workspace", () => auth.setOrganization("another")],
])(
  "leaving the %s waits for a running save, and asks about text typed in the meantime",
  async (_what, leave) => {
    const page = await openForm();
    release();
    const before = sessionStore.get();
    // Holds the read that comes before the write. Leaving therefore has to wait for the whole
    // update, even though its POST hasn't been sent yet.
    const read = page.holdResponse("GET /lead-tags");
    const save = createPartialUpdate("tags", endpoints.leadTags, () =>
      endpoints.createWatchlist("Last", "amazon"),
    )({});
    await act(async () => void leave());
    await page.advanceTime(500);
    // Stands for text typed after the user chose to leave. It has to be checked once the save is
    // done, not only at the start.
    const stopGuarding = registerUnsavedWork("your alert");
    expect(sessionStore.get()).toBe(before);
    await read.release();
    await save;
    await screen.findByText("You have unsaved changes to your alert. Leave without saving them?");
    expect(sessionStore.get()).toBe(before);
    await page.user.click(screen.getByRole("button", LEAVE));
    // A higher generation shows that the session was replaced. This holds for signing out and for
    // changing the workspace.
    await waitFor(() => expect(sessionStore.get().generation).toBeGreaterThan(before.generation));
    stopGuarding();
  },
);

test.each([
  ["has just been saved", () => release()],
  ["was given up with its workspace", discardUnsavedWork],
])("doesn't ask about work that %s", async (_what, end) => {
  const page = await openForm();
  end();
  await page.go("/leads");
  expect(page.getAddress()).toBe("/leads");
});

// `opens` names the controls to click, in order, to reach the field. `field` is its label, and
// `what` is the wording expected in the question.
test.each<[what: string, address: string, opens: (string | RegExp)[], field: string]>([
  ["your alert", "/alerts", ["New rule"], "Rule name"],
  ["your alert", "/alerts", ["New rule", "Seller activity"], "Seller ID or link"],
  ["your alert", "/research/B0SB000001", ["Create alert"], "Rule name"],
  ["your notes on this seller", "/competitors/:seller", [], "Research notes"],
  ["this seller's alert settings", "/competitors/:seller?tab=settings", [], "Notifications per day"],
  ["this SKU", "/inventory", [/^Show details for/, "Sourcing"], "Store or supplier"],
])("asks before typed text is lost: %s at %s", async (what, address, opens, field) => {
  let seller = "";
  const page = await openPage("/assistant", {
    async beforeRender({ callService }) {
      // The seller's ID isn't known in advance, so take the first tracked one. Addresses without
      // ":seller" stay unchanged below.
      [{ id: seller }] = await callService<[{ id: string }]>("GET /keepa/competitors");
    },
  });
  await page.go(address.replace(":seller", seller));
  for (const name of opens) {
    // Takes the first match, because a name such as "Show details for" can fit several rows. If no
    // button or tab fits, it has to be a radio button.
    const [control] = [
      ...screen.queryAllByRole("button", { name }),
      ...screen.queryAllByRole("tab", { name }),
    ];
    await page.user.click(control ?? screen.getByRole("radio", { name }));
    await page.waitUntilSettled();
  }
  // A digit is valid in text fields and in number fields alike.
  await page.user.type(screen.getByLabelText(field), "7");
  await page.go("/leads");
  expect(listQuestions()).toEqual([`You have unsaved changes to ${what}. Leave without saving them?`]);
  await page.user.keyboard("{Enter}");
  await page.waitUntilSettled();
  // Only the end is compared, because a field may already have had a value before the "7" was
  // typed.
  expect(screen.getByLabelText<HTMLInputElement>(field).value).toMatch(/7$/);
});
