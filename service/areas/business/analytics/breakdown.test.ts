/*
 * Checks on the large data set that a breakdown of last year, requested without a limit, returns
 * as many rows as total_rows reports.
 */
import { expect, test } from "vitest";
import type { ProfitBreakdown } from "#core/api/records/business-analytics.ts";
import { testService } from "#service/testing.ts";

const { fetchBody } = testService({ size: "large" });

test("returns all rows of a breakdown, because pages search and sort them without asking again", async () => {
  const { rows, total_rows } = await fetchBody<ProfitBreakdown>(
    "GET /analytics/profit/breakdown?preset=last_year",
  );
  expect(rows).toHaveLength(total_rows);
});
