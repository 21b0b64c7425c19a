/*
 * Lists a workspace's search reports and accepts requests for new ones. A request goes into the
 * workspace's state, and toReportResponse turns it into an answer on each read: it works out the
 * week from the request time, the status from the clock, and the rows only once the report is
 * done. Generated rows are cached by request id, so polling the list doesn't generate them again.
 * A new request is answered through the same function as the list.
 */
import { randomUUID } from "node:crypto";
import { z } from "zod";
import type { SearchReportRow, SearchTermReport, SearchTermReportKind } from "#core/api/records/market.ts";
import { MAX_ASINS } from "#features/market/search-term-reports.ts";
import { DAY, HOUR, MINUTE, toIsoString } from "#service/kernel/clock.ts";
import { asin } from "#service/kernel/fields.ts";
import { createRandom } from "#service/kernel/random.ts";
import { rejectRequest } from "#service/kernel/refusal.ts";
import { get, post, respondCreated } from "#service/kernel/route.ts";
import { defineCache, defineState } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { getAccount } from "#service/shop/account.ts";
import { formatDay, getCalendar } from "#service/shop/days.ts";
import { createPerformanceRows, createSearchTermRows } from "./report-rows.ts";

/** Only the request is stored. Its status depends on the time, and its rows are generated on demand. */
interface ReportRequest {
  id: string;
  kind: SearchTermReportKind;
  /**
   * Empty for search term reports, which cover the categories of the account's products instead.
   */
  asins: string[];
  /**
   * Time of the request in milliseconds. It fixes both the week that the report covers and the
   * moment it becomes ready.
   */
  at: number;
  /** How many search terms the report contains. */
  terms: number;
  /** Why Amazon couldn't create the report. */
  failure?: string;
}

const PROCESSING_MS = MINUTE;
/**
 * A report's rows are cut at maxRows. A search term gives one to three rows, so 12 terms make at
 * most 36 rows and fit into 60, while 80 terms make at least 80 and don't.
 */
const REPORT_SIZES = {
  small: { maxRows: 60, terms: 12, manyTerms: 80 },
  large: { maxRows: 2000, terms: 450, manyTerms: 2500 },
};
const REPORT_TYPES = {
  search_terms: "GET_BRAND_ANALYTICS_SEARCH_TERMS_REPORT",
  search_query_performance: "GET_BRAND_ANALYTICS_SEARCH_QUERY_PERFORMANCE_REPORT",
};

/**
 * Other workspaces start without past reports, and their requests are answered as not_eligible.
 */
const isBrandOwner = ({ sample }: Workspace) => sample === "live" || sample === "demo";

/**
 * Several SKUs can share a product, so the set removes repeats. SKUs without a product are left
 * out.
 */
const getOwnProducts = (workspace: Workspace) => [
  ...new Set(
    getAccount(workspace)
      .skus.map(({ product }) => product)
      .filter((product) => product !== null),
  ),
];

/** Newest first. */
const getRequests = defineState("market.reports", (workspace: Workspace): ReportRequest[] => {
  if (!isBrandOwner(workspace)) return [];
  const rng = createRandom(`reports ${workspace.id}`);
  const { terms, manyTerms } = REPORT_SIZES[workspace.world.size];
  // Places a request one to six hours further back than the given number of days, well past the
  // processing time. The overrides come last so that they replace the defaults.
  const createPastRequest = (days: number, overrides: Partial<ReportRequest>): ReportRequest => ({
    id: rng.uuid(),
    kind: "search_terms",
    asins: [],
    at: workspace.clock.now() - days * DAY - rng.int(HOUR, 6 * HOUR),
    terms,
    ...overrides,
  });
  const asins = rng.sample(getOwnProducts(workspace), 6).map((product) => product.asin);
  return [
    createPastRequest(2, { kind: "search_query_performance", asins }),
    createPastRequest(7, {}),
    createPastRequest(14, { terms: manyTerms }),
    createPastRequest(21, { failure: "Amazon cancelled the report." }),
  ];
});

/**
 * Returns the last complete week as day numbers. Amazon's weeks run from Sunday to Saturday, and day 0 was a Thursday.
 */
function getLastCompleteWeek(workspace: Workspace, at: number) {
  const day = getCalendar(workspace).getDayAt(at);
  // For day 13, a Wednesday, (13 + 4) % 7 is 3, so the week began on day 10 and the last complete
  // one runs from day 3 to day 9.
  const sunday = day - ((day + 4) % 7);
  return { first: sunday - 7, last: sunday - 1 };
}

const getRowCache = defineCache((_: Workspace) => new Map<string, SearchReportRow[]>());

function getRows(workspace: Workspace, { id, kind, asins, at, terms }: ReportRequest): SearchReportRow[] {
  const { world } = workspace;
  const cache = getRowCache(workspace);
  if (!cache.has(id)) {
    const accountProducts = getOwnProducts(workspace);
    // Turns the day number into a time. Requests made in the same week get the same value, so
    // their figures agree.
    const week = getLastCompleteWeek(workspace, at).last * DAY;
    // Search term rows need all of the account's products to find its categories. Performance rows
    // only need the requested ones.
    cache.set(
      id,
      kind === "search_terms"
        ? createSearchTermRows(world, accountProducts, week, terms)
        : createPerformanceRows(
            world,
            accountProducts.filter((product) => asins.includes(product.asin)),
            week,
          ),
    );
  }
  return cache.get(id)!;
}

function getOutcome(workspace: Workspace, { at, failure }: ReportRequest) {
  // The order matters: an account without access never sees "requested", and a failure only shows
  // after the processing time. At exactly one minute the report is ready.
  if (!isBrandOwner(workspace))
    return { status: "not_eligible", error: "This account has no access to Brand Analytics." };
  if (workspace.clock.now() < at + PROCESSING_MS) return { status: "requested", error: null };
  return failure ? { status: "failed", error: failure } : { status: "done", error: null };
}

function toReportResponse(workspace: Workspace, request: ReportRequest): SearchTermReport {
  const { maxRows } = REPORT_SIZES[workspace.world.size];
  const { first, last } = getLastCompleteWeek(workspace, request.at);
  const outcome = getOutcome(workspace, request);
  // Stays undefined until the report is done, which makes total_rows null and truncated false.
  // With 80 rows and a limit of 60, total_rows still says 80.
  const rows = outcome.status === "done" ? getRows(workspace, request) : undefined;
  return {
    id: request.id,
    report_type: REPORT_TYPES[request.kind],
    ...outcome,
    asins: request.asins,
    data_start: formatDay(first),
    data_end: formatDay(last),
    requested_at: toIsoString(request.at),
    rows: rows?.slice(0, maxRows),
    truncated: (rows?.length ?? 0) > maxRows,
    total_rows: rows?.length ?? null,
    max_rows: maxRows,
  };
}

const requestFields = z.object({
  kind: z.enum(["search_terms", "search_query_performance"]),
  asins: z.array(asin).max(MAX_ASINS).default([]),
});

export const reportRoutes = [
  get("/keywords/reports", "member", ({ workspace }) =>
    getRequests(workspace).map((request) => toReportResponse(workspace, request)),
  ),
  post(
    "/keywords/reports",
    { permission: "work", requirements: ["amazon"], audit: "search_report.request" },
    ({ workspace, parseBody, now, addAuditDetails }) => {
      const { kind, asins: requestedAsins } = parseBody(requestFields);
      // ASINs sent with a search term request are ignored, and repeated ones are merged.
      const asins = kind === "search_terms" ? [] : [...new Set(requestedAsins)];
      if (kind !== "search_terms" && asins.length === 0)
        rejectRequest(422, "Enter at least one of your ASINs.");
      // ASINs that the account doesn't sell don't cause a refusal here. The request is accepted
      // with a failure text, which appears once the processing time is over.
      const foreignAsins = asins.filter((it) => getAccount(workspace).getSkusByAsin(it).length === 0);
      const request: ReportRequest = {
        id: randomUUID(),
        kind,
        asins,
        at: now,
        terms: REPORT_SIZES[workspace.world.size].terms,
        ...(foreignAsins.length > 0 && {
          failure: `Amazon only reports on your own ASINs, and you don't sell ${foreignAsins.join(", ")}.`,
        }),
      };
      // Added at the front to keep the list newest first.
      getRequests(workspace).unshift(request);
      addAuditDetails({ target: kind });
      return respondCreated(toReportResponse(workspace, request));
    },
  ),
];
