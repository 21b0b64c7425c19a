/*
 * Tests the alerts page as a user sees it, along with the functions that read its address and
 * summarize a check. Each page test opens the page with openPage and then works in two ways:
 * through the user's clicks and typing, and through direct service calls that stand for changes
 * made elsewhere. Faults and held responses are set up before the request they affect. After an
 * action, tests wait for the page to settle or for a text to appear before checking the result.
 */
import { screen, within } from "@testing-library/react";
import { expect, test } from "vitest";
import type { AlertRule } from "#core/api/records/alerts.ts";
import type { Lead, Watchlist } from "#core/api/records/sourcing.ts";
import { MINUTE_MS } from "#shared/durations.ts";
import { openPage } from "#testing/open-page.tsx";
import { readAlertsTarget } from "./alerts-target.ts";
import { summarizeAlertEvaluation } from "./evaluation-summary.ts";

const getButton = (name: string | RegExp) => screen.getByRole("button", { name });

// The seller activity alert wins over a list, and a list wins over an ASIN. "Keepa" with a capital
// isn't recognized and gives "amazon". The plus signs decode to spaces, which are trimmed, and an
// ASIN of 11 characters gives no target.
test.each([
  ["alert=seller_activity&watchlist=7&asin=B0SB000001", { kind: "seller", prefill: { asin: "B0SB000001" } }],
  ["watchlist=7&plane=Keepa&asin=B0SB000001", { kind: "list", id: "7", plane: "amazon" }],
  ["asin=+b0sb000001+", { kind: "new", asin: "B0SB000001" }],
  ["watchlist=&asin=B0SB0000011", null],
])("reads the address ?%s", (query, target) => {
  // The target is wrapped in an object because toMatchObject needs one and the target itself can
  // be null.
  expect({ target: readAlertsTarget(new URLSearchParams(query)) }).toMatchObject({ target });
});

// The first result has values of the wrong types, which must count as zero and no issues. The
// second has four errors, of which three are named; the one without a name becomes "a rule".
test.each([
  [{ evaluated: "9", errors: 3 }, "Checked 0 rules: 0 fired", []],
  [
    { evaluated: 1, fired: 1, errors: [{ name: "A" }, {}, { name: "C" }, { name: "D" }], delivery_errors: 1 },
    "Checked 1 rule: 1 fired",
    ["4 rules couldn't be checked (A, a rule, C, …)", "1 alert not delivered to Discord"],
  ],
])("summarizes a check %#", (result, title, issues) => {
  expect(summarizeAlertEvaluation(result)).toMatchObject({ title, issues });
});

test("checking rules now fires a new rule and lists it under Fired recently", async () => {
  // Fires at any price above $1, so the check has something to report.
  const rule = {
    name: "Any price",
    asin: "B0SB000001",
    metric: "buy_box_price",
    operator: "gt",
    threshold: 1,
  };
  // Created before rendering, so the page's first load already includes the rule.
  const page = await openPage("/alerts", {
    beforeRender: ({ callService }) => callService("POST /alerts/rules", rule),
  });
  await page.user.click(getButton("Check rules now"));
  await page.waitUntilSettled();
  screen.getByText(/1 rule waiting for you to resume Amazon checks; .* 1 rule without a product/);
  // Searches inside the region because the rule's name can also appear in the list of rules.
  within(screen.getByRole("region", { name: /^Fired recently/ })).getByText("Any price");

  await page.user.click(getButton("Resume Amazon checks"));
  await page.waitUntilSettled();
  expect(screen.queryByText("Amazon checks paused")).toBeNull();
});

test("asks before discarding changes to a rule, and keeps the rule if deleting it fails", async () => {
  const page = await openPage("/alerts");
  await page.user.click(getButton("Edit rule Under $15"));
  // Typing one character makes the form dirty, so Escape must ask before closing.
  await page.user.type(screen.getByLabelText("Rule name"), "!{Escape}");
  await page.user.click(getButton("Discard"));
  expect(screen.queryByRole("dialog")).toBeNull();

  // The fault matches the DELETE method only, so the pause request further down still succeeds.
  page.control.fault({ method: "DELETE", path: "/alerts/rules/*", status: 409, body: { detail: "Busy" } });
  await page.user.click(getButton("Delete rule Under $15"));
  await page.user.click(getButton("Delete"));
  await screen.findByText("Busy");
  await page.waitUntilSettled();
  // The rule must still be listed and usable after the failed deletion.
  await page.user.click(screen.getByRole("switch", { name: "Pause rule Under $15" }));
  await screen.findByText("“Under $15” paused");
});

test("refetching the rules every minute doesn't change an open editor", async () => {
  const page = await openPage("/alerts");
  await page.user.click(getButton("Edit rule Under $15"));
  await page.user.type(screen.getByLabelText("Rule name"), "!");
  await page.callService("POST /alerts/evaluate");
  // Counted after the check, so the increase below comes from the passing minute alone.
  const requestCount = page.getRequests("GET /alerts/rules").length;
  await page.advanceTime(MINUTE_MS);
  expect(page.getRequests("GET /alerts/rules").length).toBe(requestCount + 1);
  // The typed character would be gone if the refetched rule replaced the form values.
  expect(screen.getByLabelText("Rule name")).toHaveProperty("value", "Under $15!");
});

// An empty list after an error isn't the same as having no fired rules, so the page must not say
// so.
test("doesn't claim that no rule has fired if the rules couldn't load", async () => {
  const page = await openPage("/alerts", {
    beforeRender({ control }) {
      // Both sources of rules fail here. The next test covers a partial failure, which has a
      // different message.
      for (const path of ["/alerts/rules", "/keepa/alerts/rules"]) control.fault({ path, status: 500 });
    },
  });
  page.main.getByText("Couldn't load your alert rules");
  expect(page.main.queryByText(/^No rule has fired yet/)).toBeNull();
});

test.each(["/keepa/alerts/rules", "/competitors"])(
  "says that rules may be missing if %s fails",
  async (path) => {
    const page = await openPage("/alerts", {
      beforeRender: ({ control }) => control.fault({ path, status: 500 }),
    });
    // The element is kept so that the test can later check that this very notice has left the
    // page.
    const notice = page.main.getByText(/^Some of your rules couldn't be loaded/);
    // Faults stay active until they are cleared, so without this the retry would fail again.
    page.control.clearFaults();
    await page.user.click(page.main.getByRole("button", { name: "Try again" }));
    await page.waitUntilSettled();
    expect(notice.isConnected).toBe(false);
  },
);

// The editor is opened before the colleague's change, so its threshold and channels are out of
// date when it is saved. Sending the whole form would restore the old values; only the changed
// name may be sent.
test("saving a rule keeps a colleague's changes to other fields", async () => {
  const page = await openPage("/alerts");
  const fetchRules = () => page.callService<AlertRule[]>("GET /alerts/rules");
  const { id, name } = (await fetchRules()).find((rule) => rule.name.endsWith("price drop"))!;
  await page.user.click(page.main.getByLabelText(`Edit rule ${name}`));
  await page.callService(`PATCH /alerts/rules/${id}`, { threshold: 7, channels: ["email"] });
  // Enter submits the form from within the field.
  await page.user.type(screen.getByLabelText("Rule name"), "!{Enter}");
  await screen.findByText(`Rule “${name}!” saved`);
  expect(await fetchRules()).toContainEqual(
    expect.objectContaining({ id, name: `${name}!`, threshold: 7, channels: ["email"] }),
  );
});

test("without Keepa, shows the Amazon rules and no error", async () => {
  const page = await openPage("/alerts", { workspace: "quiet" });
  page.main.getByText("Under $15");
  expect(page.main.queryByRole("alert")).toBeNull();
  const toggle = page.main.getByLabelText("Pause rule Under $15");
  // While this response is held, the toggle has to show its new state without waiting for the
  // Keepa rules.
  const heldResponse = page.holdResponse("GET /keepa/alerts/rules");
  await page.user.click(toggle);
  await page.main.findByLabelText("Enable rule Under $15");
  await heldResponse.release();
  // Comparing with the original element shows that the refetch kept the switch in place; a newly
  // mounted one would have lost the focus.
  expect(document.activeElement).toBe(toggle);
});

// Follows the input through switching kinds, a canceled close and a save, which together cover the
// shared unsaved state of both editors.
test("a new alert keeps the input for both kinds, and shows the other one after saving one", async () => {
  const page = await openPage("/alerts?asin=B0SB000001");
  await page.user.type(await screen.findByLabelText("Value"), "7");
  await page.user.click(screen.getByRole("radio", { name: "Seller activity" }));
  await page.waitUntilSettled();
  await page.user.type(screen.getByLabelText("Seller ID or link"), "A1B2C3");
  await page.user.click(screen.getByRole("radio", { name: "A product condition" }));
  expect(screen.getByLabelText<HTMLInputElement>("Value").value).toBe("7");
  // With this field empty again, the seller ID is the input left to lose, and Escape must still
  // ask even though its editor is hidden.
  await page.user.clear(screen.getByLabelText("Value"));
  await page.user.keyboard("{Escape}");
  await page.user.click(screen.getByRole("button", { name: "Keep editing" }));
  await page.user.type(screen.getByLabelText("Value"), "7{Enter}");
  await page.waitUntilSettled();
  // Saving the product rule leaves the drawer open on the seller activity form with its input
  // intact.
  expect(screen.getByLabelText<HTMLInputElement>("Seller ID or link").value).toBe("A1B2C3");
});

test("creates rules for a watchlist and cleans up the address, or offers a single rule if the list is unknown", async () => {
  // No watchlist has this ID, so the page has to offer another way to create an alert.
  const page = await openPage("/alerts?watchlist=none");
  await page.user.click(await screen.findByRole("link", { name: "create a rule for one product" }));
  screen.getByRole("dialog", { name: "New alert" });

  const [list] = await page.callService<Watchlist[]>("GET /watchlists");
  await page.go(`/alerts?watchlist=${list!.id}&plane=amazon`);
  // This is the only empty field, so it has the focus.
  const value = await screen.findByLabelText("Value");
  // Polls because the focus may move shortly after the field appears.
  await expect.poll(() => document.activeElement).toBe(value);
  await page.user.keyboard("10{Enter}");
  // Expects one rule for each item in the list.
  await screen.findByText(`${list!.items.length} rules created for “${list!.name}”`);
  await page.waitUntilSettled();
  // The query has to go after saving; otherwise reloading the address would open the drawer again.
  expect(page.getAddress()).toBe("/alerts");
});

test("a profit alert asks for a buy cost until its lead has one", async () => {
  const asin = "B0SB000001";
  const rule = { name: "Worth it", asin, metric: "profit", operator: "gt", threshold: 1 };
  const page = await openPage("/alerts", {
    async beforeRender({ callService }) {
      await callService("POST /leads", { asin });
      await callService("POST /alerts/rules", rule);
    },
  });
  // Counts the notes, because other rules on the page may show the same one. One fewer at the end
  // means that just this rule's note is gone.
  const countBuyCostNotes = () => screen.queryAllByText(/^This product has no lead with a buy cost/).length;
  const previousCount = countBuyCostNotes();
  const { id } = (await page.callService<{ items: Lead[] }>("GET /leads")).items.find(
    (it) => it.asin === asin,
  )!;
  await page.go(`/leads?lead=${id}`);
  // Tab leaves the field, and the test uses no save button: leaving the field has to be enough to
  // store the cost.
  await page.user.type(screen.getByLabelText("Your cost per unit ($)"), "5{Tab}");
  await page.waitUntilSettled();
  await page.go("/alerts");
  expect(countBuyCostNotes()).toBe(previousCount - 1);
});
