/*
 * Counts the costly requests that pages send by themselves, to check that an address runs them
 * only in the workspace where it was reached. The tests open a page, switch the workspace through
 * the session store, let time pass and look at the count again. The last one checks the opposite:
 * a choice made after the switch does run.
 */
import { act, fireEvent } from "@testing-library/react";
import { expect, test } from "vitest";
import { WORKSPACES } from "#service/kernel/service.ts";
import { type OpenPage, openPage } from "#testing/open-page.tsx";
import { chooseWorkspace } from "./session-store.ts";

const SELLER = "A1B2C3D4E5F6G7";

/** Whatever asks Amazon or spends Keepa tokens. */
const costly = ({ sent }: OpenPage) =>
  [
    "POST /products/*/analyze",
    "POST /listings/catalog/*",
    "POST /listings/buy-box/*",
    "POST /keepa/discover/*",
    "POST /keepa/deals",
    "POST /keepa/finder/run",
    "POST /keepa/storefronts",
    "GET /keepa/best-sellers",
  ].flatMap((operation) => sent(operation));

test.each([
  "/brands/Nobody?view=keepa",
  "/research/B0SB000001",
  "/research/compare?asins=B0SB000001,B0SB000002",
  `/sellers/${SELLER}?tab=products`,
  "/keepa?tab=deals",
  "/keepa?tab=best&category_id=1055398&category_name=Home",
  "/keepa?category_id=1055398&category_name=Home",
  `/competitors?tab=analyze&seller=${SELLER}`,
])("%s runs when it is opened, and not again for the next workspace, nor on Back there", async (address) => {
  const page = await openPage(address);
  await page.pass(2000);
  const before = costly(page).length;
  // Without this, the comparisons below would also hold for a page that never ran anything.
  expect(before).toBeGreaterThan(0);
  act(() => chooseWorkspace(WORKSPACES.setup.id));
  await page.settled();
  await page.pass(2000);
  expect(costly(page)).toHaveLength(before);
  // Having run nothing here, the page mustn't read as if a search had failed, was about to start
  // or had found nothing.
  expect(page.main.queryByText(/didn't finish|runs by itself|no price drops match/i)).toBeNull();
  await page.go("/settings/about");
  // Back mounts the page anew, which mustn't count as reaching it in the new workspace.
  await page.go(-1);
  await page.pass(2000);
  expect(costly(page)).toHaveLength(before);
});

test.each(["/brands/Nobody", "/listings/new?asin=B0SB000001"])(
  "%s runs nothing in the next workspace, also what it couldn't in the last",
  async (address) => {
    const page = await openPage(address, { workspace: "quiet" });
    // This may be zero. What the first workspace couldn't run mustn't be made up for in the
    // second.
    const before = costly(page).length;
    act(() => chooseWorkspace(WORKSPACES.live.id));
    await page.settled();
    await page.pass(2000);
    expect(costly(page)).toHaveLength(before);
  },
);

test("what is chosen after a change of workspace runs", async () => {
  const page = await openPage("/keepa?tab=finder");
  act(() => chooseWorkspace(WORKSPACES.setup.id));
  await page.settled();
  fireEvent.mouseDown(page.main.getByRole("tab", { name: "Price drops" }));
  await page.pass(1000);
  // The tab was chosen in the new workspace, so it runs there although the page was opened in the
  // old one.
  expect(page.sent("POST /keepa/deals")).toHaveLength(1);
});
