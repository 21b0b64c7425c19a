/*
 * Tests how open pages behave while the service is down, limits requests, or is replaced by
 * another machine's answers, and when the session ends in the middle of an edit. Faults are set on
 * `page.control`, and `page.pass` lets time go by so that the app's own retries can run. The
 * checks then count requests, read toasts and fields, or ask the service what it has stored.
 */
import { act, screen, waitFor } from "@testing-library/react";
import { toast } from "sonner";
import { expect, test } from "vitest";
import { qk } from "#core/api/query-keys.ts";
import type { InventoryOverview } from "#core/api/records/inventory.ts";
import type { LeadListPage, Watchlist } from "#core/api/records/sourcing.ts";
import { ASK_AGAIN_MS } from "#core/session/recovery.ts";
import { acceptHostState } from "#core/session/session-store.ts";
import { type OpenPage, openPage } from "#testing/open-page.tsx";
import { field, openPlan } from "#testing/open-plan.ts";
import { signInAgain } from "#testing/sign-in-again.ts";
import { MINUTE_MS } from "#ui/durations.ts";

/**
 * Makes all paths fail. The tests recognize the resulting toast by the word "Down".
 */
const fail = (page: OpenPage) => page.control.fault({ path: "/*", status: 503, body: { detail: "Down" } });

/**
 * Opens the first lead by keyboard. `act` is needed because the focus is set directly, not through
 * the simulated user.
 */
async function openLead() {
  const page = await openPage("/leads");
  act(() => document.querySelector<HTMLElement>("tr[data-row-index]")!.focus());
  await page.user.keyboard("{Enter}");
  await page.settled();
  return page;
}

/**
 * Stands for a network's own page that arrives where the app expects JSON.
 */
const SIGN_IN_PAGE = "<html>Sign in to this network</html>";

// These statuses would normally be a verdict on the request, such as "not found". Here they come
// from a machine that knows nothing about it, so the app must not act on them. One row has an
// empty body, which leaves no HTML to recognize.
test.each([
  [400, SIGN_IN_PAGE],
  [403, SIGN_IN_PAGE],
  [404, SIGN_IN_PAGE],
  [404, ""],
  [408, SIGN_IN_PAGE],
  [413, SIGN_IN_PAGE],
])("another machine's %i in the service's place, %j, costs no work", async (status, body) => {
  const foreign = { status, body, headers: { "content-type": "text/html" } };
  const page = await openPlan("Weekend");
  const cutOff = () => page.control.fault({ path: "/*", ...foreign });
  // The triple click selects the present text, so that pasting replaces it instead of adding to
  // it.
  async function fill(label: string | RegExp, value: string) {
    await page.user.tripleClick(field(label));
    await page.user.paste(value);
  }

  cutOff();
  const units = `Units of ${page.plan.items[0]!.seller_sku}`;
  await fill(units, "77");
  await page.user.keyboard("{Enter}");
  await page.settled();
  page.control.clearFaults();
  // Only Enter is pressed, without typing the number again. The stored 77 therefore proves that
  // the field kept its value through the failed save.
  await page.user.type(field(units), "{Enter}");
  await page.settled();
  expect((await page.stored()).items[0]?.quantity).toBe(77);

  await page.go("/leads");
  act(() => document.querySelector<HTMLElement>("tr[data-row-index]")!.focus());
  await page.user.keyboard("{Enter}");
  await page.settled();
  cutOff();
  // Nothing submits this note. It has to be sent by itself, fail, and be sent again within one
  // turn after the fault is gone.
  await fill("Notes", "Call them");
  await page.pass(400);
  page.control.clearFaults();
  await page.pass(ASK_AGAIN_MS);
  const { items } = await page.ask<LeadListPage>("GET /leads?q=");
  expect(items.map(({ notes }) => notes)).toContain("Call them");

  await page.go("/settings");
  cutOff();
  await fill(/^Minimum profit/, "9.5");
  await page.press("Save changes");
  // The person's record is read again while the wrong machine still answers, which must not reset
  // the form.
  await act(() => page.cache.refetchQueries({ queryKey: qk.me }));
  await page.settled();
  expect(field(/^Minimum profit/).value).toBe("9.5");
  page.control.clearFaults();
  await page.press("Save changes");

  await page.go("/watchlists");
  const lists = async () => (await page.ask<Watchlist[]>("GET /watchlists")).map(({ name }) => name);
  page.control.fault({ path: "/watchlists", method: "POST", status: 502, afterwards: true, times: 1 });
  page.control.fault({ path: "/watchlists", method: "POST", ...foreign, times: 1 });
  await page.user.type(field("New watchlist name"), "Toys{Enter}");
  // Two faults that each strike once meet three tries, so one try goes through undisturbed.
  // Whatever the failed ones left behind, there must be exactly one list with this name in the
  // end.
  for (const _ of ["again", "and again"]) {
    await page.settled();
    await page.user.keyboard("{Enter}");
  }
  await page.settled();
  expect((await lists()).filter((name) => name === "Toys")).toHaveLength(1);

  await page.go("/alerts");
  // Both deletions fail. With status 404, the foreign answer could pass for a rule that is already
  // gone, so the test checks that no success is reported and that the rule is still listed.
  page.control.fault({ path: "/alerts/rules/*", method: "DELETE", status: 502, times: 1 });
  page.control.fault({ path: "/alerts/rules/*", method: "DELETE", ...foreign, times: 1 });
  for (const _ of ["once", "again"]) {
    await page.press("Delete rule Under $15");
    await page.press("Delete");
  }
  expect(page.toasts()).not.toContain("Rule deleted");
  screen.getByRole("button", { name: "Delete rule Under $15" });
});

test("a failed save's toast goes when the next try has worked", async () => {
  const page = await openPage("/watchlists");
  fail(page);
  await page.user.type(field("New watchlist name"), "Toys{Enter}");
  await page.settled();
  expect(page.toasts()).toContain("Down");
  page.control.clearFaults();
  // Enter alone repeats the save, because the name is still in the field.
  await page.user.keyboard("{Enter}");
  // Gives the toast time to disappear after it has been dismissed.
  await page.pass(500);
  expect(page.toasts()).not.toContain("Down");
});

test("a lead, tried again and again, tells once that it isn't saved", async () => {
  const page = await openLead();
  const type = async (text: string) => {
    await page.user.tripleClick(field("Notes"));
    await page.user.keyboard(`${text}{Enter}`);
    await page.pass(400);
  };
  // Only the saves fail, so the rest of the page keeps working.
  const down = () =>
    page.control.fault({ path: "/*", method: "PATCH", status: 503, body: { detail: "Down" } });
  down();
  await type("71");
  expect(page.toasts().join()).toContain("Down");
  // Dismisses the first message, so that any toast found later must be a new one.
  act(() => void toast.dismiss());
  const tries = page.sent("PATCH *").length;
  for (let i = 0; i < 3; i++) await page.pass(ASK_AGAIN_MS);
  // Shows that the retries really took place. Without them, the absence of toasts would prove
  // nothing.
  expect(page.sent("PATCH *").length).toBeGreaterThan(tries);
  expect(page.toasts()).toEqual([]);
  page.control.clearFaults();
  await page.pass(ASK_AGAIN_MS);
  // The previous edit has been saved by now, so this is a new failure and has to be reported
  // again.
  down();
  await type("72");
  expect(page.toasts().join()).toContain("Down");
});

test("an open page keeps up with what goes on once hands rest, and spends nothing for it", async () => {
  const page = await openPage("/keepa?asin=B0SB000001");
  await screen.findByRole("dialog");
  await page.settled();
  // Counts two kinds of reading: the person's record, which may be repeated, and the product data,
  // which may not.
  const reads = () => [page.sent("GET /me"), page.sent("GET /keepa/products/*")].map(({ length }) => length);
  const [free, dear] = reads();
  expect(dear).toBeGreaterThan(0);
  await page.pass(9.5 * MINUTE_MS);
  // Twenty key presses with 4 seconds after each add 80 seconds to the 9.5 minutes, 10 minutes 50
  // seconds in all. Nothing is read while the keys keep coming. The record is read once they stop.
  for (let i = 0; i < 20; i++) {
    await page.user.keyboard("{Shift}");
    await page.pass(4000);
  }
  expect(reads()).toEqual([free, dear]);
  await page.pass(2 * ASK_AGAIN_MS);
  expect(reads()).toEqual([free! + 1, dear]);
});

test.each([
  ["/research/B0SB000001?tab=history", "GET /products/*/history", 503],
  ["/notifications", "GET /notifications", 503],
  ["/notifications", "GET /notifications", 429],
  ["/alerts", "GET /alerts/rules", 503],
  ["/sellers/A1B2C3D4E5F6G7", "GET /keepa/discover/sellers/*", 429],
  ["/brands/Nobody?view=keepa", "GET /keepa/discover/brands/*", 429],
])("what is on screen stays when reading it anew fails: %s, %s, %i", async (address, read, status) => {
  const page = await openPage(address);
  const reads = page.sent(read).length;
  page.control.fault({ path: "/*", status, body: { detail: "Down" } });
  await page.pass(11 * MINUTE_MS);
  // Makes sure that a reading was tried and failed. Otherwise the page would look intact simply
  // because nothing had happened.
  expect(page.sent(read).length).toBeGreaterThan(reads);
  expect(page.main.queryAllByText(/couldn't( be)? load|too many requests/i)).toEqual([]);
});

test("a reading that fails behind an open page comes again ten minutes later", async () => {
  const page = await openPage("/sellers/A1B2C3D4E5F6G7");
  const reads = () => page.sent("GET /keepa/discover/sellers/*").length;
  const before = reads();
  page.control.fault({ path: "/*", status: 429 });
  // Each round lasts eleven minutes and adds a single failed reading, so a 429 doesn't lead to
  // quicker retries.
  for (const failed of [1, 2]) {
    await page.pass(10 * MINUTE_MS);
    await page.pass(MINUTE_MS);
    expect(reads() - before).toBe(failed);
  }
});

test("a reading that an outage fails behind an open page comes again right after it", async () => {
  const page = await openPage("/sellers/A1B2C3D4E5F6G7");
  fail(page);
  await page.pass(11 * MINUTE_MS);
  page.control.clearFaults();
  const reads = () => page.sent("GET /keepa/discover/sellers/*").length;
  const failed = reads();
  await page.pass(ASK_AGAIN_MS);
  await page.pass(ASK_AGAIN_MS);
  // After an outage, the page doesn't wait another ten minutes. Two turns are enough for one new
  // reading, and the second turn must not add another.
  expect(reads() - failed).toBe(1);
});

test("a folder's name outlasts a failed refresh of its page and a failed save", async () => {
  const page = await openPage("/settings/about");
  await page.go(`/sellers/${page.control.service.world.sellers[1]!.id}`);
  async function askForFolder() {
    await page.user.click(page.main.getAllByRole("button", { name: "Save" })[0]!);
    await page.user.click(screen.getByText("New folder…"));
  }
  await askForFolder();
  await page.user.keyboard("Autumn");
  fail(page);
  // The refresh of everything on the page fails while the name is typed but not yet saved.
  await act(() => page.cache.invalidateQueries());
  await page.settled();
  await page.user.click(screen.getByText("Create and save"));
  await page.settled();
  await askForFolder();
  // "Autumn" was typed only once, so the reopened form must have kept it through both failures.
  expect(field("New folder").value).toBe("Autumn");
});

test("the search of a product that couldn't be added comes back, and gives way to the next scan", async () => {
  const page = await openPlan("Weekend");
  const { rows } = await page.ask<InventoryOverview>("GET /inventory/overview");
  // Picks a product that has an `fnsku` and isn't in the plan yet, so that it can be added.
  const sku = rows!.find(
    ({ seller_sku, fnsku }) => fnsku && !page.plan.items.some((item) => item.seller_sku === seller_sku),
  )!.seller_sku;
  const search = field("Search your products");
  await page.user.type(search, sku);
  await page.pass(300);
  fail(page);
  await page.press("Add");
  // The text is back and selected from its first to its last character, so the next scan
  // overwrites it instead of being appended.
  expect([search.value, search.selectionStart, search.selectionEnd]).toEqual([sku, 0, sku.length]);
});

test("the toast of a failed check of the listings report goes when the report is there", async () => {
  // The sync is requested before the page opens, so that there is a report for the page to check
  // on.
  const page = await openPage("/inventory", { before: ({ ask }) => ask("POST /inventory/sync") });
  fail(page);
  await page.pass(45_000);
  expect(page.toasts()).toContain("Down");
  page.control.clearFaults();
  page.control.advance(600_000);
  await page.ask("POST /inventory/listings/check");
  await page.pass(45_000);
  await page.pass(500);
  expect(page.toasts()).not.toContain("Down");
});

test("the audit log doesn't turn an owner away while their role can't be read", async () => {
  const page = await openPage("/settings/audit-log", {
    before: ({ control }) => control.fault({ path: "/me", status: 503 }),
  });
  // Without the record the role is unknown, so the page has to report a failed loading and not a
  // lack of permission.
  page.main.getByText("Couldn't load the audit log");
});

test.each([503, 429])(
  "the person's record is asked for once a turn after a %i, until it comes",
  async (status) => {
    const page = await openPage("/settings/audit-log", {
      before: ({ control }) => control.fault({ path: "/me", status }),
    });
    const asked = () => page.sent("GET /me").length;
    const [before, since] = [asked(), Date.now()];
    for (let turn = 0; turn < 4; turn++) await page.pass(ASK_AGAIN_MS);
    // The limit comes from the time that really passed, rounded up. Exactly four turns allow four
    // requests, and a little more than four allow five.
    expect(asked() - before).toBeLessThanOrEqual(Math.ceil((Date.now() - since) / ASK_AGAIN_MS));
    page.control.clearFaults();
    await page.pass(ASK_AGAIN_MS);
    await page.main.findByRole("table");
  },
);

test.each([
  ["its person", undefined, "9.5"],
  ["nobody else", "other@zanquill.example", undefined],
])("a form that the session's end cut off comes back for %s", async (_, email, typed) => {
  const page = await openPage("/settings");
  const label = /^Minimum profit/;
  const stored = field(label).value;
  await page.user.tripleClick(field(label));
  await page.user.keyboard("9.5");
  const host = await page.bridge.auth.state();
  // The host's states carry a rising generation: 2 for the end of the session, then 3 for the new
  // sign-in.
  act(() => void acceptHostState({ ...host, signedIn: false, endReason: "expired", generation: 2 }));
  await page.settled();
  await waitFor(() => expect(page.address()).toMatch(/^\/login/));
  // Without an email in the test case, the same person signs in again.
  act(() => void acceptHostState({ ...host, email: email ?? host.email, generation: 3 }));
  await page.settled();
  // The same person gets the typed 9.5 back, while somebody else sees the stored value.
  expect(field(label).value).toBe(typed ?? stored);
});

test("a lead's edit that the session's end cut off is sent after the new sign-in, and not called lost", async () => {
  const page = await openLead();
  page.control.fault({ path: "/leads/*", method: "PATCH", status: 401 });
  // Holds the save back, so that its answer is still due when the session ends.
  const save = page.hold("PATCH /leads/*/fields");
  await page.user.type(field("Notes"), "Call Bob");
  await page.pass(400);
  expect(page.sent("PATCH *")).toHaveLength(1);
  await signInAgain(page, async () => {
    // The save is released before the faults are cleared, so it still meets the 401. The edit can
    // only be stored by a later request.
    await save.release();
    page.control.clearFaults();
  });
  await page.pass(ASK_AGAIN_MS);
  expect(page.toasts()).toEqual([]);
  expect((await page.ask<LeadListPage>("GET /leads?limit=1")).items[0]!.notes).toBe("Call Bob");
});

test("a form in a sheet that the session's end closed is told of and holds the window until it is open again", async () => {
  const page = await openPage("/alerts");
  // `dispatchEvent` returns false if a listener cancelled the event, which is how a page asks the
  // browser to confirm before it closes.
  const isHeld = () => !window.dispatchEvent(new Event("beforeunload", { cancelable: true }));
  await page.press("New rule");
  await page.user.type(field("Rule name"), "Mine");
  await signInAgain(page);
  // The sheet doesn't reopen by itself after the sign-in, so the unsaved text is out of sight and
  // a toast has to mention it.
  expect(screen.queryByLabelText("Rule name")).toBeNull();
  await page.pass(3000);
  expect([page.toasts(), isHeld()]).toEqual([["You have unsaved changes to your alert"], true]);
  await page.press("New rule");
  expect(field("Rule name").value).toBe("Mine");
  await page.pass(500);
  expect(page.toasts()).toEqual([]);
  // Emptying the field takes back the only change, so nothing is left to hold the window for.
  await page.user.clear(field("Rule name"));
  expect(isHeld()).toBe(false);
});

test("a list that is read in pages keeps its failure, and the focus, while it is asked for again", async () => {
  const page = await openPage("/ungating/batches", {
    before: ({ control }) => control.fault({ path: "/ungating/batches", status: 503 }),
  });
  // Keeps the element, to show later that the retries in the background didn't replace it. A
  // button that is removed would lose the focus.
  const retry = page.main.getByRole("button", { name: "Try again" });
  await page.pass(11_000);
  await page.pass(11_000);
  expect(retry.isConnected).toBe(true);
  page.control.clearFaults();
  await page.pass(11_000);
  // `getByText` throws if nothing matches, so this line is itself the check that the list has
  // arrived.
  page.main.getByText(/^Showing \d+ of/);
});
