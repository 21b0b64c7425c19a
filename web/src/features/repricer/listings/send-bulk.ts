/*
 * Sends a bulk edit, but before turning repricing on, reads the listings again and compares their
 * fixed prices with those in the rows the user saw. Listings with a new or different fixed price
 * are left out of the request and reported as failed, next to the service's own results.
 */
import { repricerApi } from "#core/api/operations/repricer.ts";
import type {
  RepricerBulkRequest,
  RepricerBulkResult,
  RepricerListingRow,
} from "#core/api/records/repricer.ts";
import { aboutEntries, inSteps } from "#core/api/write-line.ts";
import { isSame } from "#ui/form/values.ts";
import { repricerMoney } from "../parts/vocabulary.ts";
import { buildListingQuery, DEFAULT_REPRICER_FILTERS, DEFAULT_REPRICER_SORT } from "./table-model.ts";

export interface BulkEdit {
  request: RepricerBulkRequest;
  /** The listings as their rows showed them. */
  rows: readonly RepricerListingRow[];
}

/** The most that the service answers at once. */
const MOST_ROWS = 500;

/**
 * The array tells a fixed price of null apart from no fixed price, which is undefined.
 */
const fixedPriceOf = ({ mode, manual_price }: RepricerListingRow) =>
  mode === "manual" ? [manual_price] : undefined;

/** Turning repricing on ends a fixed price. One that a colleague has set since the rows were shown stays. */
export const sendBulk = ({ request, rows }: BulkEdit): Promise<RepricerBulkResult> =>
  inSteps(async (next) => {
    if (request.action !== "enable") return repricerApi.bulk(request);

    // Only listings in `rows` are compared, so `rows` should cover all ids of the request. An id
    // without a row is sent unchecked.
    const seen = new Map(rows.map((row) => [row.settings_id, row]));
    const now: RepricerListingRow[] = [];
    let total = 1;
    // The starting total of 1 just lets the first pass run. With 1,200 listings the offsets are 0,
    // 500 and 1,000, but the loop ends early once every row has been found.
    for (let offset = 0; offset < total && now.length < seen.size; offset += MOST_ROWS) {
      const query = buildListingQuery(DEFAULT_REPRICER_FILTERS, DEFAULT_REPRICER_SORT, MOST_ROWS, offset);
      const page = await next(() => aboutEntries(request.settings_ids, () => repricerApi.dashboard(query)));
      now.push(...page.items.filter(({ settings_id }) => seen.has(settings_id)));
      total = page.total;
    }
    // If the row showed 20 and the price is still 20, the listing is sent. If it showed 19 or no
    // fixed price, it is held back.
    const fixed = now.filter((row) => {
      const price = fixedPriceOf(row);
      return price && !isSame(price, fixedPriceOf(seen.get(row.settings_id)!));
    });

    const settings_ids = request.settings_ids.filter((id) => !fixed.some((row) => row.settings_id === id));
    const { ok, failed, results } =
      settings_ids.length > 0
        ? await next(() => repricerApi.bulk({ ...request, settings_ids }))
        : { ok: 0, failed: 0, results: [] };
    const left = fixed.map(({ settings_id, sku, manual_price, currency }) => ({
      settings_id,
      sku,
      ok: false,
      error: `Somebody else has fixed its price at ${repricerMoney(manual_price, currency)} meanwhile`,
    }));
    // With 10 listings of which 2 are held back, 8 are sent; if all succeed, the result is 8 ok
    // and 2 failed, with the held ones listed first.
    return { ok, failed: failed + left.length, results: [...left, ...results] };
  });
