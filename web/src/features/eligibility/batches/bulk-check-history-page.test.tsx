import { act, screen, within } from "@testing-library/react";
import { expect, test } from "vitest";
import type { EligibilityBatchPage } from "#core/api/records/eligibility.ts";
import { chooseWorkspace } from "#core/session/session-store.ts";
import { WORKSPACES } from "#service/kernel/samples.ts";
import { type OpenPage, openPage } from "#testing/open-page.tsx";

const CHUNK = "POST /ungating/batches/*/check";

async function press(page: OpenPage, name: string | RegExp) {
  await page.user.click(screen.getByText(name, { selector: "button, a" }));
  await page.settled();
}

async function checkList(page: OpenPage, count: number) {
  await press(page, "Check a list of ASINs");
  await page.user.click(screen.getByLabelText("ASINs"));
  await page.user.paste(
    page.control.service.world.products
      .slice(0, count)
      .map(({ asin }) => asin)
      .join("\n"),
  );
  await press(page, `Check ${count} products`);
}

test("a check can be stopped, and continued after a restart", async () => {
  const page = await openPage("/ungating/batches", { workspace: "europe" });
  const first = page.hold(CHUNK);
  await checkList(page, 60);
  screen.getByText(/^Checking with Amazon: 0 of 60 done\./);
  await press(page, "Stop");
  await first.release();
  screen.getByText("Stopped after 25 of 60. Stopped. Zanquill didn't send the rest to Amazon.");

  page.control.restart();
  await press(page, "Results");
  await press(page, "Continue checking (35)");
  screen.getByText("Checked 60 products with your Amazon account.");
  expect(screen.queryByText(/Continue checking/)).toBeNull();
  const keys = page.sent(CHUNK).map(({ headers }) => headers["idempotency-key"]!.split(/-c(?=\d$)/));
  expect(keys.map(([, n]) => n)).toEqual(["0", "0", "1"]);
  expect(keys.map(([run]) => run === keys[2]![0])).toEqual([false, true, true]);
});

test("a check continues while the user visits another page", async () => {
  const page = await openPage("/ungating/batches", { workspace: "europe" });
  const first = page.hold(CHUNK);
  const second = page.hold(CHUNK);
  await checkList(page, 60);
  await page.go("/ungating");
  await first.release();
  await page.go("/ungating/batches");
  screen.getByText(/^Checking with Amazon: 25 of 60 done\./);
  await page.user.click(screen.getByText("Pasted list (60 ASINs)"));
  await page.settled();
  expect(screen.getByText<HTMLButtonElement>("Continue checking (35)").disabled).toBe(true);

  const reads = page.sent("GET /ungating/batches/*").length;
  const third = page.hold(CHUNK);
  await second.release();
  expect(screen.getByText<HTMLButtonElement>("Continue checking (10)").disabled).toBe(true);
  expect(page.sent("GET /ungating/batches/*")).toHaveLength(reads);
  await third.release();
  expect(page.sent(CHUNK)).toHaveLength(3);
});

test("a check that was started in the inventory appears in the history", async () => {
  const page = await openPage("/ungating/batches", { workspace: "europe" });
  const newest = () => page.main.getAllByRole("row")[1]!.textContent;
  const before = newest();
  await page.go("/inventory");
  const [first] = [page.hold(CHUNK), page.hold(CHUNK)];
  await page.user.click(screen.getByRole("button", { name: /^Recheck eligibility/ }));
  await page.settled();
  await first!.release();
  await page.go("/ungating/batches");
  expect(newest()).not.toBe(before);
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
  expect(page.sent(CHUNK)).toHaveLength(1);
});

test("without an Amazon account, saves the list and offers to connect one", async () => {
  const page = await openPage("/ungating/batches", { workspace: "setup" });
  screen.getByText("No bulk checks yet");
  await checkList(page, 2);
  screen.getByText(/[^.]\. Zanquill checked nothing; connect your Amazon seller account, then continue\.$/);
  screen.getByRole("link", { name: "Connect your Amazon seller account" });
  screen.getByText("Showing 1 of 1 check · the newest 100 are kept");
});

test("a check stops when the user switches workspaces, and can be continued later", async () => {
  const page = await openPage("/ungating/batches");
  const first = page.hold(CHUNK);
  await checkList(page, 60);
  act(() => chooseWorkspace(WORKSPACES.setup.id));
  await page.settled();
  await first.release();
  screen.getByText("No bulk checks yet");
  expect(page.sent(CHUNK)).toHaveLength(1);

  act(() => chooseWorkspace(WORKSPACES.live.id));
  await page.settled();
  await page.user.click(screen.getByText("Pasted list (60 ASINs)"));
  await page.settled();
  await press(page, "Continue checking (35)");
  screen.getByText("Checked 60 products with your Amazon account.");
});

test("names a check after its file, unless the user edits the list", async () => {
  const page = await openPage("/ungating/batches", { workspace: "setup" });
  await press(page, "Check a list of ASINs");
  const file = new File(["asin,sku\nB0SB000001,bottle\n4006381333931,x"], "list.csv");
  await page.user.upload(screen.getByLabelText(/Or drop a CSV here/), file);
  await screen.findByText(/^1 UPC\/EAN code left out \(4006381333931\)\./);
  screen.getByText("1 ASIN ready to check from list.csv.");
  await press(page, "Check 1 product");
  expect(page.sent("POST /ungating/batches")[0]?.body).toMatchObject({
    source: "csv",
    label: "list.csv",
    items: [{ asin: "B0SB000001", seller_sku: "bottle" }],
  });

  await press(page, "Check a list of ASINs");
  screen.getByText("No ASINs yet.");
  await page.user.upload(screen.getByLabelText(/Or drop a CSV here/), file);
  await screen.findByText(/from list.csv/);
  await page.user.type(screen.getByLabelText("ASINs"), " ");
  screen.getByText("1 ASIN ready to check.");
  expect(screen.queryByText(/^Selected:/)).toBeNull();
});

test("a link opens an old check that isn't in the list yet, and deleting it resets the URL", async () => {
  const page = await openPage("/ungating");
  const oldest = (await page.ask<EligibilityBatchPage>("/ungating/batches?limit=200")).items.at(-1)!;
  await page.go(`/ungating/batches?batch=${oldest.id}`);
  expect(screen.queryByLabelText("Previous row")).toBeNull();
  expect(screen.queryByText(/re-check for today's answer/)).toBeNull();
  await press(page, "Load more");
  screen.getByLabelText("Previous row");

  await press(page, "Delete");
  await page.user.click(within(screen.getByRole("dialog")).getByText("Delete"));
  await page.pass(50);
  expect(page.toasts()).toEqual(["Check removed from history"]);
  expect(page.address()).toBe("/ungating/batches");
  expect(page.sent(`GET /ungating/batches/${oldest.id}`)).toHaveLength(1);
});

test("opens the approval record for a result", async () => {
  const page = await openPage("/ungating/batches", { workspace: "europe" });
  await checkList(page, 25);
  await press(page, "Results");
  await press(page, "Approval required");
  await page.user.click(screen.getAllByText("Track application")[0]!);
  await page.pass(50);
  expect(page.address()).toMatch(/^\/ungating\?record=/);
  screen.getByLabelText(/^Approval: B0/);
});

test("a viewer can export a check, but not change anything", async () => {
  const page = await openPage("/ungating/batches", { role: "viewer" });
  await page.user.click(screen.getByText("Pasted list", { selector: "button" }));
  await page.settled();
  expect(screen.getByText<HTMLButtonElement>("Check a list of ASINs").disabled).toBe(true);
  expect(screen.queryByText(/^(Delete|Track application)$/)).toBeNull();
  await press(page, "Export CSV");
  expect(page.files).toMatchObject([{ name: "zanquill-eligibility.csv" }]);
});
