/*
 * Tests the history page of bulk checks through the whole app, with a simulated service whose
 * responses can be held back or made to fail. Most scenarios paste a list, which is sent in
 * requests of up to 25 products, and then interrupt or leave the check at a known point. The
 * assertions cover what the user reads and which requests were sent, because a repeated or extra
 * request would go unnoticed on the screen.
 */
import { act, screen, within } from "@testing-library/react";
import { expect, test } from "vitest";
import type { EligibilityBatchPage } from "#core/api/records/eligibility.ts";
import { chooseWorkspace } from "#core/session/session-store.ts";
import { WORKSPACES } from "#service/kernel/samples.ts";
import { type OpenPage, openPage } from "#testing/open-page.tsx";

/**
 * Matches the request that checks one part of a list. A list of 60 needs three of them: 25, 25 and
 * 10 products.
 */
const CHUNK = "POST /ungating/batches/*/check";

/**
 * Limits the match to buttons and links, because the same text can also occur elsewhere on the
 * page.
 */
async function clickButton(page: OpenPage, name: string | RegExp) {
  await page.user.click(screen.getByText(name, { selector: "button, a" }));
  await page.waitUntilSettled();
}

/**
 * Uses the first products of the simulated service, so the ASINs are known to it. `count` must be
 * at least 2, because the button says "product" for a single one.
 */
async function checkList(page: OpenPage, count: number) {
  await clickButton(page, "Check a list of ASINs");
  await page.user.click(screen.getByLabelText("ASINs"));
  await page.user.paste(
    page.control.service.world.products
      .slice(0, count)
      .map(({ asin }) => asin)
      .join("\n"),
  );
  await clickButton(page, `Check ${count} products`);
}

test("a check can be stopped, and continued after a restart", async () => {
  const page = await openPage("/ungating/batches", { workspace: "europe" });
  // Must be set up before the check starts, so that "Stop" is clicked while the first request is
  // still open.
  const first = page.holdResponse(CHUNK);
  await checkList(page, 60);
  screen.getByText(/^Checking with Amazon: 0 of 60 done\./);
  await clickButton(page, "Stop");
  await first.release();
  // The request that was already under way still counts, hence 25 and not 0.
  screen.getByText("Stopped after 25 of 60. Stopped. Zanquill didn't send the rest to Amazon.");

  page.control.restart();
  await clickButton(page, "Results");
  await clickButton(page, "Continue checking (35)");
  screen.getByText("Checked 60 products with your Amazon account.");
  expect(screen.queryByText(/Continue checking/)).toBeNull();
  // Splits a key such as "run-c0" into the run and the number of the request. The lookahead keeps
  // the digit in the second part.
  const keys = page.getRequests(CHUNK).map(({ headers }) => headers["idempotency-key"]!.split(/-c(?=\d$)/));
  // The first run sent one request before it stopped. Continuing sent the other 35 products in two
  // requests and numbered them from 0 again.
  expect(keys.map(([, n]) => n)).toEqual(["0", "0", "1"]);
  // The continued run has a new ID, so its request 0 can't be confused with request 0 of the
  // stopped run.
  expect(keys.map(([run]) => run === keys[2]![0])).toEqual([false, true, true]);
});

test("a check continues while the user visits another page", async () => {
  const page = await openPage("/ungating/batches", { workspace: "europe" });
  const first = page.holdResponse(CHUNK);
  const second = page.holdResponse(CHUNK);
  await checkList(page, 60);
  await page.go("/ungating");
  await first.release();
  // Coming back must show the progress that was made while the page was closed.
  await page.go("/ungating/batches");
  screen.getByText(/^Checking with Amazon: 25 of 60 done\./);
  await page.user.click(screen.getByText("Pasted list (60 ASINs)"));
  await page.waitUntilSettled();
  expect(screen.getByText<HTMLButtonElement>("Continue checking (35)").disabled).toBe(true);

  // Remembers the number of detail requests, to show that the open check goes from 35 to 10
  // remaining without loading it again.
  const requestCount = page.getRequests("GET /ungating/batches/*").length;
  // Held before the second response is released, because that release triggers the third request.
  const third = page.holdResponse(CHUNK);
  await second.release();
  expect(screen.getByText<HTMLButtonElement>("Continue checking (10)").disabled).toBe(true);
  expect(page.getRequests("GET /ungating/batches/*")).toHaveLength(requestCount);
  await third.release();
  expect(page.getRequests(CHUNK)).toHaveLength(3);
});

test("a check that was started in the inventory appears in the history", async () => {
  const page = await openPage("/ungating/batches", { workspace: "europe" });
  // Row 0 is the header, so the newest check is at index 1.
  const getNewestRow = () => page.main.getAllByRole("row")[1]!.textContent;
  const previousRow = getNewestRow();
  await page.go("/inventory");
  // Only the first response gets released. A second request would stay open while the history is
  // visited.
  const [first] = [page.holdResponse(CHUNK), page.holdResponse(CHUNK)];
  await page.user.click(screen.getByRole("button", { name: /^Recheck eligibility/ }));
  await page.waitUntilSettled();
  await first!.release();
  await page.go("/ungating/batches");
  expect(getNewestRow()).not.toBe(previousRow);
});

test("stops the check if a request fails, without trying again", async () => {
  const page = await openPage("/ungating/batches");
  page.control.fault({
    path: "/ungating/batches/*",
    method: "POST",
    status: 503,
    body: { detail: "Amazon is down." },
  });
  await checkList(page, 30);
  screen.getByText(
    "Stopped after 0 of 30. Amazon is down. Zanquill didn't retry; continue when you're ready.",
  );
  // A single request proves both that the failed one wasn't repeated and that the rest of the list
  // wasn't sent.
  expect(page.getRequests(CHUNK)).toHaveLength(1);
});

test("without an Amazon account, saves the list and offers to connect one", async () => {
  const page = await openPage("/ungating/batches", { workspace: "setup" });
  screen.getByText("No bulk checks yet");
  await checkList(page, 2);
  // The start of the pattern requires exactly one full stop before this sentence, so a doubled one
  // in the joined message fails the test.
  screen.getByText(/[^.]\. Zanquill checked nothing; connect your Amazon seller account, then continue\.$/);
  screen.getByRole("link", { name: "Connect your Amazon seller account" });
  screen.getByText("Showing 1 of 1 check · the newest 100 are kept");
});

// The response arrives after the switch. Its 25 products are still saved in the first workspace,
// so 35 remain there, but no further request is sent.
test("a check stops when the user switches workspaces, and can be continued later", async () => {
  const page = await openPage("/ungating/batches");
  const first = page.holdResponse(CHUNK);
  await checkList(page, 60);
  act(() => chooseWorkspace(WORKSPACES.setup.id));
  await page.waitUntilSettled();
  await first.release();
  screen.getByText("No bulk checks yet");
  expect(page.getRequests(CHUNK)).toHaveLength(1);

  act(() => chooseWorkspace(WORKSPACES.live.id));
  await page.waitUntilSettled();
  await page.user.click(screen.getByText("Pasted list (60 ASINs)"));
  await page.waitUntilSettled();
  await clickButton(page, "Continue checking (35)");
  screen.getByText("Checked 60 products with your Amazon account.");
});

test("names a check after its file, unless the user edits the list", async () => {
  const page = await openPage("/ungating/batches", { workspace: "setup" });
  await clickButton(page, "Check a list of ASINs");
  // The second row holds a 13-digit product code, which must be left out and reported, so one ASIN
  // remains.
  const file = new File(["asin,sku\nB0SB000001,bottle\n4006381333931,x"], "list.csv");
  await page.user.upload(screen.getByLabelText(/Or drop a CSV here/), file);
  await screen.findByText(/^1 UPC\/EAN code left out \(4006381333931\)\./);
  screen.getByText("1 ASIN ready to check from list.csv.");
  await clickButton(page, "Check 1 product");
  expect(page.getRequests("POST /ungating/batches")[0]?.body).toMatchObject({
    source: "csv",
    label: "list.csv",
    items: [{ asin: "B0SB000001", seller_sku: "bottle" }],
  });

  // Opening the dialog again must start with an empty list, without the previous file.
  await clickButton(page, "Check a list of ASINs");
  screen.getByText("No ASINs yet.");
  await page.user.upload(screen.getByLabelText(/Or drop a CSV here/), file);
  await screen.findByText(/from list.csv/);
  // A single space counts as an edit: the list no longer equals the file, so the file name
  // disappears.
  await page.user.type(screen.getByLabelText("ASINs"), " ");
  screen.getByText("1 ASIN ready to check.");
  expect(screen.queryByText(/^Selected:/)).toBeNull();
});

test("a link opens an old check that isn't in the list yet, and deleting it resets the URL", async () => {
  const page = await openPage("/ungating");
  // The last of up to 200 checks lies beyond the first page of the list, so the link must load it
  // separately.
  const oldest = (await page.callService<EligibilityBatchPage>("/ungating/batches?limit=200")).items.at(-1)!;
  await page.go(`/ungating/batches?batch=${oldest.id}`);
  // Row navigation needs the check's position in the list, so it appears only after "Load more"
  // has brought in its row.
  expect(screen.queryByLabelText("Previous row")).toBeNull();
  expect(screen.queryByText(/re-check for today's answer/)).toBeNull();
  await clickButton(page, "Load more");
  screen.getByLabelText("Previous row");

  await clickButton(page, "Delete");
  await page.user.click(within(screen.getByRole("dialog")).getByText("Delete"));
  await page.advanceTime(50);
  expect(page.getToasts()).toEqual(["Check removed from history"]);
  expect(page.getAddress()).toBe("/ungating/batches");
  // The only request is the one that opened the check. Deleting it must not load it again.
  expect(page.getRequests(`GET /ungating/batches/${oldest.id}`)).toHaveLength(1);
});

test("opens the approval record for a result", async () => {
  const page = await openPage("/ungating/batches", { workspace: "europe" });
  await checkList(page, 25);
  await clickButton(page, "Results");
  await clickButton(page, "Approval required");
  await page.user.click(screen.getAllByText("Track application")[0]!);
  await page.advanceTime(50);
  expect(page.getAddress()).toMatch(/^\/ungating\?record=/);
  screen.getByLabelText(/^Approval: B0/);
});

// Export only reads, so it stays available, while starting, deleting and tracking are withheld.
test("a viewer can export a check, but not change anything", async () => {
  const page = await openPage("/ungating/batches", { role: "viewer" });
  await page.user.click(screen.getByText("Pasted list", { selector: "button" }));
  await page.waitUntilSettled();
  expect(screen.getByText<HTMLButtonElement>("Check a list of ASINs").disabled).toBe(true);
  expect(screen.queryByText(/^(Delete|Track application)$/)).toBeNull();
  await clickButton(page, "Export CSV");
  expect(page.files).toMatchObject([{ name: "zanquill-eligibility.csv" }]);
});
