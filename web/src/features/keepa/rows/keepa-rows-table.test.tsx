/*
 * Renders the table with one high-risk and one low-risk row while the saved IP risk filter hides
 * elevated risks. It first checks the cells of the remaining row, then reveals the hidden one and
 * opens it.
 */
import { screen } from "@testing-library/react";
import { expect, it } from "vitest";
import type { IpRiskCategory } from "#core/api/records/ip-risk.ts";
import type { KeepaRow } from "#core/api/records/keepa.ts";
import type { SourcingSettings } from "#core/api/records/sourcing.ts";
import { IP_RISK_DEFAULTS } from "#features/ip-risk/settings.ts";
import { openComponent } from "#testing/open-page.tsx";
import { KeepaRowsTable } from "./keepa-rows-table.tsx";

/**
 * The figures cover rounding (987.6 becomes "988", 72.46 becomes "72.5") and zeros.
 */
const createRow = (asin: string, category: IpRiskCategory): KeepaRow => ({
  asin,
  title: `Title of ${asin}`,
  brand: null,
  category: null,
  image: null,
  buy_box: 5,
  buy_box_avg_90d: 5,
  volatility_90d_pct: 0,
  bsr: 987.6,
  monthly_sold: 0,
  offers: 0,
  amazon_presence_90d_pct: 0,
  competition_score: 72.46,
  in_leads: false,
  in_watchlist: false,
  ip_risk_summary: { category, category_label: category },
});

it("hides risky rows until the user shows them, and doesn't show a missing figure as 0", async () => {
  const opened: string[] = [];
  const { user } = await openComponent(
    <KeepaRowsTable
      rows={[createRow("A", "high"), createRow("B", "low")]}
      onOpen={(asin) => opened.push(asin)}
    />,
    {
      // The filter has to be saved before the table renders. Spreading the current settings keeps
      // the others unchanged in the PUT.
      async beforeRender({ callService }) {
        const settings = await callService<SourcingSettings>("GET /settings/sourcing");
        await callService("PUT /settings/sourcing", {
          ...settings,
          ip_risk: { ...IP_RISK_DEFAULTS, filter: "hide_elevated" },
        });
      },
    },
  );
  const getTitles = () => screen.getAllByText(/^Title of/).map(({ textContent }) => textContent);
  const cells = [...screen.getByText("Title of B").closest("tr")!.cells].map(
    ({ textContent }) => textContent,
  );
  // Cells 3 to 8 run from volatility to competition. Of the zeros, only the monthly sales count as
  // unknown; volatility, offers and Amazon presence show a real 0.
  expect(cells.slice(3, 9)).toEqual(["0%", "988", expect.stringMatching(/^Unknown/), "0", "0%", "72.5"]);
  expect(getTitles()).toEqual(["Title of B"]);
  // Without a selection callback, the table has no checkboxes.
  expect(screen.queryByRole("checkbox")).toBeNull();

  await user.click(screen.getByText("Show them"));
  screen.getByText("Showing 1 hidden by your IP risk filter");
  expect(getTitles()).toEqual(["Title of A", "Title of B"]);
  await user.click(screen.getByText("Title of A"));
  expect(opened).toEqual(["A"]);
});
