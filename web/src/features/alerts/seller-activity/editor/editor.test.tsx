/*
 * Tests the seller activity editor by opening the alerts page and using it as a user would.
 * `openEditor` adds helpers that read the service directly, so assertions check what was stored
 * and not what the page has cached. A colleague's changes are simulated by calling the service
 * while the form is open. Faults replace chosen responses to test failures and incomplete data.
 * Bare `getByText` and `getByRole` calls also act as assertions, because they throw if nothing
 * matches.
 */
import { screen } from "@testing-library/react";
import { expect, test } from "vitest";
import { qk } from "#core/api/endpoints.ts";
import type { OfferWatchSeller, OfferWatchSettings } from "#core/api/records/alerts.ts";
import { openPage, type PageOptions } from "#testing/open-page.tsx";

/**
 * The first seller comes from the user's own form, the second from a simulated colleague.
 */
const [MINE, THEIRS] = ["A1MINE00000001", "A1THEIRS000001"];

const getButton = (name: string) => screen.getByRole("button", { name });

/**
 * `query` is appended to an existing parameter, so it must start with "&".
 */
async function openEditor(query = "", options?: PageOptions) {
  const page = await openPage(`/alerts?alert=seller_activity${query}`, options);
  return {
    ...page,
    fetchSettings: () => page.callService<OfferWatchSettings>("GET /competitors/settings"),
    // Sellers with `known_asin_enabled` off become an empty array, which `flatMap` drops. Two
    // sellers with one switched off give one id.
    fetchAlertSellerIds: async () =>
      (await page.callService<OfferWatchSeller[]>("GET /competitors")).flatMap((it) =>
        it.known_asin_enabled ? it.seller_id : [],
      ),
    // The default is the button's label for an existing alert; a first alert needs "Create alert".
    async save(name = "Save changes") {
      await page.user.click(getButton(name));
      await page.waitUntilSettled();
    },
  };
}

test("keeps both changes if two people edit the alert at the same time", async () => {
  // Lower case on purpose: the id is expected in upper case after saving.
  const page = await openEditor(`&seller=${MINE.toLowerCase()}`);
  await page.user.click(screen.getByRole("checkbox", { name: "Email" }));
  await page.user.tripleClick(screen.getByLabelText("Most notifications per day"));
  // Above the limit, so that the expected value of 24 below also proves that the input is clamped.
  await page.user.keyboard("99");
  // Changes one setting after the form has loaded. The rest are read and sent back as they are, so
  // that only this difference can conflict.
  await page.callService("PUT /competitors/settings", {
    ...(await page.fetchSettings()),
    offer_count_pct: 77,
  });
  await page.callService("POST /competitors/offer-watch", { seller_ids: [THEIRS], enabled: true });
  await page.save();

  // The channels and the daily limit come from the form, the percentage from the colleague.
  expect(await page.fetchSettings()).toMatchObject({
    channels: ["in_app"],
    max_notifications_per_day: 24,
    offer_count_pct: 77,
  });
  expect(await page.fetchAlertSellerIds()).toEqual(expect.arrayContaining([MINE, THEIRS]));

  // A second change, made after the save, checks the switch in the list too: pausing must not
  // write back the 77 that the page may still hold.
  await page.callService("PUT /competitors/settings", {
    ...(await page.fetchSettings()),
    offer_count_pct: 88,
  });
  await page.user.click(screen.getByRole("switch", { name: "Pause rule Seller activity" }));
  await screen.findByText("Seller activity alert paused");
  expect(await page.fetchSettings()).toMatchObject({ enabled: false, offer_count_pct: 88 });
});

test("doesn't claim to have saved an alert that a colleague deleted", async () => {
  const page = await openEditor();
  await page.user.click(screen.getByRole("checkbox", { name: "Email" }));
  // Switching off every seller in the alert is what deletes it.
  await page.callService("POST /competitors/offer-watch", {
    seller_ids: await page.fetchAlertSellerIds(),
    enabled: false,
  });
  await page.save();
  screen.getByText(/^Someone else deleted this alert/);
  // The edited channels must not be written to an alert that no longer exists.
  expect(page.getRequests("PUT /competitors/settings")).toEqual([]);
});

test("saving and closing both point out input that was never added", async () => {
  const page = await openEditor();
  // Typed without choosing Add, so the ASIN is still only text in the field.
  await page.user.type(screen.getByLabelText("Add products (ASINs)"), "B0SB000001");
  await page.save();
  screen.getByText("Choose Add to put this into the alert, or clear the field.");
  expect(page.getToasts()).toEqual([]);
  // The pending text must count as an unsaved change, or Escape would lose it without asking.
  await page.user.keyboard("{Escape}");
  screen.getByText("Discard this rule?");
});

test("settings that are missing from the response show their defaults and aren't sent", async () => {
  const page = await openEditor(`&seller=${MINE}`, {
    // Set before rendering, so that the first load already lacks nearly all settings.
    beforeRender: ({ control }) =>
      control.fault({ path: "/competitors/settings", status: 200, body: { max_daily_asin_budget: 50 } }),
  });
  expect(screen.getByLabelText<HTMLInputElement>("Most notifications per day").value).toBe("4");
  await page.user.click(screen.getByRole("checkbox", { name: /^Changes price/ }));
  await page.save();
  expect(page.getRequests("PUT /competitors/settings")).toMatchObject([{ body: { alert_price: true } }]);
  // Needs its own check because `toMatchObject` ignores extra properties. Sending the displayed
  // default of 4 would store a value that the user didn't choose.
  expect(page.getRequests("PUT /competitors/settings")[0]?.body).not.toHaveProperty(
    "max_notifications_per_day",
  );
});

test("a failed refetch or a colleague's change doesn't close the form or mark it as unsaved", async () => {
  const page = await openEditor();
  await page.callService("POST /competitors/offer-watch", { seller_ids: [THEIRS], enabled: true });
  // Makes the refetch below fail, while the colleague's new seller is already stored.
  page.control.fault({ path: "/competitors/status", status: 400 });
  void page.cache.invalidateQueries({ queryKey: qk.competitorsAll });
  await page.waitUntilSettled();
  screen.getByRole("form", { name: "Seller activity alert" });
  await page.user.keyboard("{Escape}");
  // Escape closes the sheet without a question, which shows that the form was still clean.
  expect(screen.queryByRole("dialog")).toBeNull();
});

test("can undo a save that failed halfway, and says what the service rejected", async () => {
  const page = await openEditor(`&seller=${MINE}&asin=B0SB000001`, { role: "analyst" });
  // Fails once only. The sellers have been saved by then, so the save stops halfway.
  page.control.fault({ method: "POST", path: "/competitors/asins", status: 409, times: 1 });
  await page.save();
  screen.getByText("Couldn't save the seller activity alert");
  expect(await page.fetchAlertSellerIds()).toContain(MINE);

  // This time the request succeeds, but the service lists the ASIN as invalid, which the page must
  // report.
  const body = { added: [], skipped_over_limit: [], invalid: ["B0SB000001"] };
  page.control.fault({ method: "POST", path: "/competitors/asins", status: 200, body });
  await page.user.click(getButton(`Remove ${MINE}`));
  await page.save();
  screen.getByText("Not added: 1 not ASINs.");
  expect(await page.fetchAlertSellerIds()).not.toContain(MINE);
  // No settings were changed, so neither save may send a PUT.
  expect(page.getRequests("PUT *")).toEqual([]);
});

test("a first alert needs a seller, and only allows Discord with a webhook", async () => {
  const page = await openEditor("", { workspace: "quiet" });
  await page.save("Create alert");
  screen.getByText("Add at least one seller.");
  // Uses a link instead of an id, so the seller must be read from its `me` parameter.
  await page.user.type(
    screen.getByLabelText("Seller ID or link"),
    `https://www.amazon.com/s?me=${MINE}{Enter}`,
  );
  await screen.findByRole("button", { name: `Remove ${MINE}` });
  await page.user.click(screen.getByRole("checkbox", { name: "Discord" }));
  await page.save("Create alert");
  // Discord was chosen without a webhook, so the save must have been blocked before any seller was
  // stored.
  expect(await page.fetchAlertSellerIds()).toEqual([]);

  // The second click clears the checkbox, and the same form can then be saved.
  await page.user.click(screen.getByRole("checkbox", { name: "Discord" }));
  await page.save("Create alert");
  screen.getByText("Seller activity alert created");
  screen.getByTestId("seller-activity-rule");
});

test("products from a watchlist don't count as watched until the user confirms them", async () => {
  const page = await openEditor(`&seller=${MINE}`, { workspace: "quiet" });
  expect(screen.queryByText(/^Watching/)).toBeNull();
  await page.save("Create alert");
  // The seller is saved but its products await confirmation, so they count as 0 until the step
  // below.
  screen.getByText("1 seller on 0 products");
  screen.getByText(/^None of its products are being checked yet/);

  await page.go("/alerts?activity=products");
  await page.press(/^Confirm Amazon checks for/);
  await page.go("/alerts");
  screen.getByText("1 seller on 1 product");
  expect(screen.queryByText(/^None of its products/)).toBeNull();
  screen.getByText(/^Not checked until confirmed: \d+ products? \(watchlist\)/);
});
