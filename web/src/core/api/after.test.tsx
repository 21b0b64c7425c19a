import { act, fireEvent, screen } from "@testing-library/react";
import { expect, test } from "vitest";
import { APP_ROUTE_PATTERNS } from "#shared/app-routes.ts";
import { type OpenPage, openPage } from "#testing/open-page.tsx";
import type { ListingList } from "./records/listings.ts";
import type { RepricerDashboard } from "./records/repricer.ts";
import type { StorefrontFeedPage } from "./records/seller-tracking.ts";

/** An answer without what moves with time. */
const figuresOf = (answer: unknown) =>
  JSON.stringify(answer, (name, value) =>
    name === "provenance" || /^\d{4}-\d\d-\d\dT/.test(value) ? undefined : value,
  );

/** The keys of answers that count as fresh and aren't what the service says now. */
async function wronglyFresh({ cache }: OpenPage): Promise<string[]> {
  const wrong: string[] = [];
  for (const query of cache.getQueryCache().getAll()) {
    const { data, isInvalidated } = query.state;
    const isLeftOut = query.meta?.costs || ["keepa", "audit-logs"].includes(`${query.queryKey[0]}`);
    if (isLeftOut || isInvalidated || data === undefined) continue;
    const now = await act(() => query.fetch());
    if (figuresOf(now) !== figuresOf(data)) wrong.push(query.queryKey.join(" "));
  }
  return wrong;
}

test("whatever is changed on one page, no other goes on showing what was", async () => {
  const page = await openPage("/settings/about");
  const { items } = await page.ask<RepricerDashboard>("GET /repricer/dashboard?channel=amazon&enabled=true");
  const { sku, settings_id } = items[0]!;
  const [listing] = (await page.ask<ListingList>(`GET /listings?q=${sku}`)).items;
  const feed = await page.ask<StorefrontFeedPage>("GET /keepa/competitors/storefront/feed");
  const [lead, watched] = feed.items.filter((it) => !it.in_leads && !it.in_watchlist);

  const changes: [address: string, fields: Record<string, string>, button: string][] = [
    [`/listings?listing=${listing!.id}`, { Price: "31.49" }, "Change price on Amazon"],
    [`/inventory?sku=${sku}&tab=costs`, { Units: "5", "Unit cost": "3.33" }, "Add buy cost"],
    [`/research/${lead!.asin}`, {}, "Save as lead"],
    ["/watchlists", { ASIN: watched!.asin }, "Add product"],
    ["/settings", { "Minimum profit ($)": "12" }, "Save changes"],
  ];
  const others = APP_ROUTE_PATTERNS.filter((route) => !/:|^\/settings\//.test(route));
  for (const [address] of changes) await page.go(address);
  for (const address of [`/repricer/listings/${settings_id}`, ...others]) await page.go(address);
  expect(await wronglyFresh(page)).toEqual([]);

  for (const [address, fields, button] of changes) {
    await page.go(address);
    for (const [label, value] of Object.entries(fields))
      fireEvent.change(screen.getAllByLabelText(label)[0]!, { target: { value } });
    await page.user.click(screen.getAllByText(button, { selector: "button" })[0]!);
    await page.settled();
    expect.soft(await wronglyFresh(page), button).toEqual([]);
  }
});
