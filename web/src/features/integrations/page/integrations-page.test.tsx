/*
 * Drives the integrations page through a test harness that opens it in a chosen workspace, records
 * requests and toasts, and can delay or break answers. The tests cover connecting and
 * disconnecting Amazon, links that fail, the Discord webhook, permissions, settlement uploads and
 * syncs. Time is moved by hand, so a test must advance the clock or wait for the page to settle
 * before it checks an outcome.
 */
import { screen, within } from "@testing-library/react";
import { expect, test, vi } from "vitest";
import { type OpenPage, openPage } from "#testing/open-page.tsx";

/**
 * The wildcard stands for the integration's key, so the pattern matches the completion request of
 * any provider.
 */
const COMPLETE = "POST /integrations/*/complete";

/**
 * A dialog is searched through its own `place`, because the default covers just the main area.
 */
async function clickButton(page: OpenPage, name: string | RegExp, place = page.main) {
  await page.user.click(place.getByRole("button", { name }));
  await page.waitUntilSettled();
}

/** Starts connecting Amazon, and returns the callback path that opens once the user has authorized it. */
async function authorizeAmazon(page: OpenPage): Promise<string> {
  // The spy must be in place before the click, since the URL it records is the sole source of the
  // callback's query string.
  const opened = vi.spyOn(page.bridge.shell, "openExternal");
  await clickButton(page, "Sign in with Amazon");
  return `/integrations${new URL(opened.mock.lastCall![0]).search}`;
}

// The address without a query shows that the callback parameters were removed, and the count of 1
// that the connection was completed once.
test("connects Amazon with one click, and disconnects it", async () => {
  const page = await openPage("/integrations", { workspace: "setup" });
  await page.go(await authorizeAmazon(page));
  await page.advanceTime(100);
  expect(page.getToasts()).toEqual(["Amazon Selling Partner API connected. Checking the connection now…"]);
  expect([page.getAddress(), page.getRequests(COMPLETE).length]).toEqual(["/integrations", 1]);
  page.main.getByText("2 connected · 1 ready to connect.");

  await clickButton(page, "Manage Amazon Seller Account");
  await clickButton(page, "Disconnect");
  // The first "Disconnect" opens the confirmation, and this one, inside the dialog, sends the
  // request.
  await clickButton(page, "Disconnect", within(screen.getByRole("dialog")));
  page.main.getByText("Connect your Amazon account above first.");
});

// The row isn't clicked here. The check button is part of its details, so finding it proves that
// the page opened the row.
test.each(["manual", "dispatch_failed"])(
  "opens the row with the connection check if the activation is %s",
  async (activation) => {
    const page = await openPage("/integrations", {
      workspace: "setup",
      // The activation mode is set before rendering, so it is in effect from the first request.
      beforeRender: ({ control }) => control.flip({ "integrations.activation": activation }),
    });
    await page.go(await authorizeAmazon(page));
    await page.main.findByRole("button", { name: "Check connection" });
  },
);

// Losing the answer leaves it unknown whether the connection was made. The callback URL has to
// survive, because visiting it again is how the user finishes.
test("after a lost answer, the URL stays the same and can still finish the connection", async () => {
  const page = await openPage("/integrations", { workspace: "setup" });
  const back = await authorizeAmazon(page);
  // Holding the answer keeps the page in its "Finishing connection…" state long enough to check
  // it.
  const held = page.holdResponse(COMPLETE);
  await page.go(back);
  page.main.getByText("Finishing connection…");
  await held.lose();
  await page.waitUntilSettled();
  expect(page.getAddress()).toBe(back);

  // Another page and a saved change come in between, so the second visit starts from a different
  // place.
  await page.go("/settings/account");
  await page.user.type(page.main.getByRole("textbox", { name: "Your name" }), "x{Enter}");
  await page.waitUntilSettled();
  await page.go(back);
  await screen.findByText(/Checking the connection now/);
});

// A known provider costs one completion request, and an unknown one is rejected without any.
test.each([
  ["amazon_spapi", 1],
  ["unheard_of", 0],
])("shows an error for a dead link to %s, and removes it from the URL", async (provider, requests) => {
  const address = `/integrations?link=${"a".repeat(20)}&provider=${provider}`;
  const page = await openPage(address);
  await page.main.findByText(/^This authorization link expired/);
  await expect.poll(() => page.getAddress()).toBe("/integrations");
  // The same dead link is opened a second time. The totals below cover both visits, so a count of
  // 1 means that the second one sent no request.
  await page.go(address);
  expect([page.getRequests(COMPLETE).length, page.getToasts()]).toEqual([requests, []]);
});

// The fault answers with status 200, so the request itself succeeds and the URL is what gets
// rejected: one with plain `http`, a number and null.
test.each(["http://a.example", 7, null])(
  "shows an error for the URL %s, which the host wouldn't open",
  async (address) => {
    const page = await openPage("/integrations", { workspace: "setup" });
    page.control.fault({
      path: "/integrations/google_sheets/authorize",
      status: 200,
      body: { authorize_url: address },
    });
    await clickButton(page, "Connect Google account");
    await screen.findByText("The authorization link from the server was not a valid URL.");
  },
);

// The first removal finds no webhook and shows the "not found" message. After the save, the mask
// ends in 8765, the last four digits of 98765, and the field is empty again. The URL typed next is
// never submitted: "Remove saved webhook" must not act as a submit button, which the single PUT
// request confirms.
test("the hash opens the webhook form, which masks the saved URL until it is removed", async () => {
  const page = await openPage("/integrations#discord");
  await clickButton(page, "Remove saved webhook");
  await screen.findByText("No Discord webhook is saved.");
  const field = page.main.getByLabelText<HTMLInputElement>("Webhook URL");
  await page.user.type(field, "https://discord.com/api/webhooks/98765/hush{Enter}");
  await page.main.findByText("Saved: discord.com/api/webhooks/…8765/••••••");
  expect(field.value).toBe("");
  await page.user.type(field, "https://discord.com/api/webhooks/1/typed");
  await clickButton(page, "Remove saved webhook");
  expect(page.main.queryByText(/^Saved:/)).toBeNull();
  expect(page.getRequests("PUT /integrations/discord").length).toBe(1);
});

// The reason is checked as the button's accessible description, so it must be linked to the button
// and not merely be somewhere on the page. Viewers still see the upload, while the owner of the
// demo workspace doesn't.
test.each([
  ["viewer", "live", "Viewers can't sync. Ask an owner or admin.", true],
  ["viewer", "setup", "Connect your Amazon account above first.", true],
  ["owner", "demo", "The Demo Workspace uses sample data, so there is nothing to sync.", false],
] as const)("a %s of the %s workspace can't sync", async (role, workspace, reason, hasUpload) => {
  const { main } = await openPage("/integrations#amazon-data", { role, workspace });
  main.getByRole("button", { name: "Sync everything", description: reason });
  expect(main.queryByText("Upload a settlement report") !== null).toBe(hasUpload);
  expect(main.queryByRole("button", { name: /Disconnect|Sign in with|Check connection/ })).toBeNull();
});

// The failing save is held until the removal has been clicked, so the two overlap and the failure
// arrives last. `toContain` allows for other toasts, such as one about the failed save.
test("removes the webhook even if replacing it has just failed", async () => {
  const page = await openPage("/integrations#discord", {
    beforeRender: ({ callService }) =>
      callService("PUT /integrations/discord", { webhook_url: "https://discord.com/api/webhooks/1/a" }),
  });
  // The page starts with webhook 1 saved, so this is a replacement and there is something to
  // remove.
  await page.user.type(screen.getByLabelText("Webhook URL"), "https://discord.com/api/webhooks/2/b");
  page.control.fault({ path: "/integrations/discord", method: "PUT", status: 500, times: 1 });
  const replacing = page.holdResponse("PUT /integrations/discord");
  await clickButton(page, "Save webhook");
  await clickButton(page, "Remove saved webhook");
  await replacing.release();
  expect(page.getToasts()).toContain("Discord webhook removed");
});

// The file has a header and one tab-separated row, hence one imported line and the settlement ID
// 7. No button is clicked after choosing it.
test("uploads a settlement report as soon as it is chosen", async () => {
  const page = await openPage("/integrations#amazon-data", { workspace: "setup" });
  const text =
    "settlement-id\ttransaction-type\tamount-type\tamount-description\tamount\tposted-date\n7\tother\tother\tStorage Fee\t-2.00\t2026-03-01";
  await page.user.upload(
    page.main.getByLabelText(/^Drop a settlement report/),
    new File([text], "report.txt"),
  );
  await screen.findByText("Imported 1 settlement line");
  await page.main.findByText("Settlement ID: 7");
});

test("a sync loads new orders, and the error of a failed sync stays until the next one", async () => {
  const page = await openPage("/integrations#amazon-data");
  // Reads the first order ID on the page, recognized by its groups of 3, 7 and 7 digits.
  const newest = () => page.main.getAllByText(/^\d{3}-\d{7}-\d{7}$/)[0]!.textContent;
  async function sync() {
    await page.user.click(page.main.getByRole("button", { name: "Sync everything" }));
    await page.advanceTime(10_000);
  }
  const before = newest();
  // The clock moves on 50 minutes between reading the newest order and the first sync.
  page.control.advance(50 * 60_000);
  page.control.flip({ jobs: "failing" });
  await sync();
  page.main.getByText(/^This stopped because/);

  // The first sync leaves its error on the page. The second one has to clear it and also put a
  // different order at the top.
  page.control.flip({ jobs: "usual" });
  await sync();
  expect(page.main.queryByText(/^This stopped because/)).toBeNull();
  expect(newest()).not.toBe(before);
});

// The role is taken away and the connection checked before rendering, so the page opens with the
// denial already on record. The sync itself still runs, and its message names the part that was
// left out.
test("a sync says so if Amazon denies access to the payouts", async () => {
  const page = await openPage("/integrations#amazon-data", {
    async beforeRender({ control, callService }) {
      control.flip({ "integrations.roles": "optional_missing" });
      await callService("POST /integrations/amazon_spapi/check");
      control.advance(60_000);
    },
  });
  await page.user.click(page.main.getByRole("button", { name: "Sync everything" }));
  await page.advanceTime(4000);
  await screen.findByText(
    /Payouts aren't, because your Amazon connection lacks the Finance and Accounting role/,
  );
});
