import { expect, test } from "vitest";
import type { ProfitBreakdown } from "#core/api/records/business-analytics.ts";
import { testService } from "#service/testing.ts";

const { ask } = testService({ size: "large" });

test("whoever searches and sorts a breakdown in memory has every row", async () => {
  const { rows, total_rows } = await ask<ProfitBreakdown>("GET /analytics/profit/breakdown?preset=last_year");
  expect(rows).toHaveLength(total_rows);
});
