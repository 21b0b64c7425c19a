import { randomUUID } from "node:crypto";
import { z } from "zod";
import type { SearchReportRow, SearchTermReport, SearchTermReportKind } from "#core/api/records/market.ts";
import { MOST_ASINS } from "#features/market/search-term-reports.ts";
import { DAY, HOUR, iso, MINUTE } from "#service/kernel/clock.ts";
import { asin } from "#service/kernel/fields.ts";
import { random } from "#service/kernel/random.ts";
import { refuse } from "#service/kernel/refusal.ts";
import { created, get, post } from "#service/kernel/route.ts";
import { derivedOf, stateOf } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { accountOf } from "#service/shop/account.ts";
import { calendarOf, dayText } from "#service/shop/days.ts";
import { performanceRows, searchTermRows } from "./report-rows.ts";

/** Only the request is stored. Its status depends on the time, and its rows are generated on demand. */
interface ReportRequest {
  id: string;
  kind: SearchTermReportKind;
  asins: string[];
  at: number;
  /** How many search terms the report contains. */
  terms: number;
  /** Why Amazon couldn't create the report. */
  failure?: string;
}

const TAKES = MINUTE;
const SIZES = {
  small: { maxRows: 60, terms: 12, manyTerms: 80 },
  large: { maxRows: 2000, terms: 450, manyTerms: 2500 },
};
const REPORT_TYPES = {
  search_terms: "GET_BRAND_ANALYTICS_SEARCH_TERMS_REPORT",
  search_query_performance: "GET_BRAND_ANALYTICS_SEARCH_QUERY_PERFORMANCE_REPORT",
};

const isBrandOwner = ({ sample }: Workspace) => sample === "live" || sample === "demo";

const ownProducts = (workspace: Workspace) => [
  ...new Set(accountOf(workspace).skus.flatMap(({ product }) => product ?? [])),
];

/** Newest first. */
const requests = stateOf("market.reports", (workspace: Workspace): ReportRequest[] => {
  if (!isBrandOwner(workspace)) return [];
  const dice = random(`reports ${workspace.id}`);
  const { terms, manyTerms } = SIZES[workspace.world.size];
  const past = (days: number, own: Partial<ReportRequest>): ReportRequest => ({
    id: dice.uuid(),
    kind: "search_terms",
    asins: [],
    at: workspace.clock.now() - days * DAY - dice.int(HOUR, 6 * HOUR),
    terms,
    ...own,
  });
  const asins = dice.sample(ownProducts(workspace), 6).map((product) => product.asin);
  return [
    past(2, { kind: "search_query_performance", asins }),
    past(7, {}),
    past(14, { terms: manyTerms }),
    past(21, { failure: "Amazon cancelled the report." }),
  ];
});

/**
 * Returns the last complete week as day numbers. Amazon's weeks run from Sunday to Saturday, and day 0 was a Thursday.
 */
function lastCompleteWeek(workspace: Workspace, at: number) {
  const day = calendarOf(workspace).dayAt(at);
  const sunday = day - ((day + 4) % 7);
  return { first: sunday - 7, last: sunday - 1 };
}

const madeRows = derivedOf((_: Workspace) => new Map<string, SearchReportRow[]>());

function rowsOf(workspace: Workspace, { id, kind, asins, at, terms }: ReportRequest): SearchReportRow[] {
  const { world } = workspace;
  const made = madeRows(workspace);
  if (!made.has(id)) {
    const own = ownProducts(workspace);
    const week = lastCompleteWeek(workspace, at).last * DAY;
    made.set(
      id,
      kind === "search_terms"
        ? searchTermRows(world, own, week, terms)
        : performanceRows(
            world,
            own.filter((product) => asins.includes(product.asin)),
            week,
          ),
    );
  }
  return made.get(id)!;
}

function outcomeOf(workspace: Workspace, { at, failure }: ReportRequest) {
  if (!isBrandOwner(workspace))
    return { status: "not_eligible", error: "This account has no access to Brand Analytics." };
  if (workspace.clock.now() < at + TAKES) return { status: "requested", error: null };
  return failure ? { status: "failed", error: failure } : { status: "done", error: null };
}

function reportOf(workspace: Workspace, request: ReportRequest): SearchTermReport {
  const { maxRows } = SIZES[workspace.world.size];
  const { first, last } = lastCompleteWeek(workspace, request.at);
  const outcome = outcomeOf(workspace, request);
  const rows = outcome.status === "done" ? rowsOf(workspace, request) : undefined;
  return {
    id: request.id,
    report_type: REPORT_TYPES[request.kind],
    ...outcome,
    asins: request.asins,
    data_start: dayText(first),
    data_end: dayText(last),
    requested_at: iso(request.at),
    rows: rows?.slice(0, maxRows),
    truncated: (rows?.length ?? 0) > maxRows,
    total_rows: rows?.length ?? null,
    max_rows: maxRows,
  };
}

const requestFields = z.object({
  kind: z.enum(["search_terms", "search_query_performance"]),
  asins: z.array(asin).max(MOST_ASINS).default([]),
});

export const reportRoutes = [
  get("/keywords/reports", "member", ({ workspace }) =>
    requests(workspace).map((request) => reportOf(workspace, request)),
  ),
  post(
    "/keywords/reports",
    { right: "work", needs: ["amazon"], audit: "search_report.request" },
    ({ workspace, body, now, note }) => {
      const { kind, asins: given } = body(requestFields);
      const asins = kind === "search_terms" ? [] : [...new Set(given)];
      if (kind !== "search_terms" && asins.length === 0) refuse(422, "Enter at least one of your ASINs.");
      const foreign = asins.filter((it) => accountOf(workspace).skusOf(it).length === 0);
      const request: ReportRequest = {
        id: randomUUID(),
        kind,
        asins,
        at: now,
        terms: SIZES[workspace.world.size].terms,
        ...(foreign.length > 0 && {
          failure: `Amazon only reports on your own ASINs, and you don't sell ${foreign.join(", ")}.`,
        }),
      };
      requests(workspace).unshift(request);
      note({ target: kind });
      return created(reportOf(workspace, request));
    },
  ),
];
