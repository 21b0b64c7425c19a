/*
 * Renders the competitor view of one repricer listing entirely from the detail record passed in:
 * nothing is fetched here and no state is kept. The tab hands the record to the offers table and
 * the facts list, and passes just its diagnostics array to the problem list. The table gets its
 * text from column definitions whose cell functions map one offer to a string or a small
 * component. Gaps in the stored data are handled where they are displayed, through an empty state,
 * an explained unknown value or a neutral label.
 */
import type {
  CompetitorOffer,
  ListingDiagnostic,
  RepricerListingDetail,
} from "#core/api/records/repricer.ts";
import { formatInteger } from "#shared/format.ts";
import { TextLink } from "#ui/controls/text-link.tsx";
import { KeyValueList, KeyValueRow } from "#ui/display/key-value.tsx";
import { Age, RelativeTime } from "#ui/display/relative-time.tsx";
import { StatusText, type Tone } from "#ui/display/tone.tsx";
import { UnknownValue } from "#ui/overlay/explain.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { EmptyState } from "#ui/status/states.tsx";
import { type PlainColumn, PlainTable } from "#ui/table/plain-table.tsx";
import { UnknownCell } from "#ui/table/table.tsx";
import { Amount } from "../parts/amount.tsx";
import { RepricerStockBadge } from "../parts/badges.tsx";
import { findEntry, repricerLabel } from "../parts/vocabulary.ts";

type DetailProps = { detail: RepricerListingDetail };

/**
 * The breakpoints follow the width of the main container, not the window. In a wide container the
 * facts and diagnostics stack in a 19rem column beside the offers; at medium width they sit side
 * by side below them. The count of reported issues comes from listing.issues, not from
 * diagnostics, so the sentence about issues can appear together with the message that there are no
 * pricing problems.
 */
export const CompetitionTab = ({ detail }: DetailProps) => (
  <div className="grid items-start gap-4 @5xl/main:grid-cols-[minmax(0,1fr)_19rem]">
    <Panel
      title="Competitor offers"
      description="Latest stored snapshot: seller, fulfillment, landed price, condition, feedback."
      flush
    >
      <CompetitorOffersTable detail={detail} />
    </Panel>
    <div className="grid items-start gap-4 @2xl/main:grid-cols-2 @5xl/main:grid-cols-1">
      <Panel
        title="Facts"
        actions={
          <span className="text-ink-3 text-label">
            Stored data{detail.settings.channel !== "amazon" && " · Walmart"}
          </span>
        }
      >
        <ListingFacts detail={detail} />
      </Panel>
      <Panel
        title="Diagnostics"
        description="Pricing problems and how to fix them (stored data)."
        bodyClassName="grid gap-3 text-copy"
      >
        <DiagnosticsList diagnostics={detail.diagnostics} />
        {detail.listing.issues.length > 0 && (
          <p className="text-ink-2">
            Amazon reports {detail.listing.issues.length} issue(s) on this listing: see{" "}
            <TextLink href="/listings">Listings</TextLink>.
          </p>
        )}
      </Panel>
    </div>
  </div>
);

/**
 * The Type column indexes this map with no fallback, so the keys must cover the possible values of
 * seller_type. A value without a key would be joined into the cell as the text "undefined".
 */
const SELLER_TYPES = { you: "You", amazon: "Amazon", fba: "FBA seller", fbm: "FBM seller" };

/**
 * The array lives outside the component, so its identity stays the same between renders. The
 * seller cell tests seller_type before seller_id, so your own offer reads "You" even when it
 * carries an ID. The condition cell uses || so that an empty sub_condition, and not just a null
 * one, falls back to condition.
 */
const OFFER_COLUMNS: PlainColumn<CompetitorOffer>[] = [
  { header: "Seller", cell: (it) => (it.seller_type === "you" ? "You" : (it.seller_id ?? "Unknown seller")) },
  {
    header: "Type",
    className: "min-w-26 whitespace-normal",
    // An offer of type "fba" with is_prime set gives "FBA seller · Prime"; without it, the cell is
    // just "FBA seller".
    cell: (it) => SELLER_TYPES[it.seller_type] + (it.is_prime ? " · Prime" : ""),
  },
  { header: "Condition", cell: (it) => repricerLabel(it.sub_condition || it.condition) },
  { header: "Price", numeric: true, cell: (it) => <Amount value={it.price} /> },
  { header: "Shipping", numeric: true, cell: (it) => <Amount value={it.shipping} /> },
  {
    header: "Landed",
    numeric: true,
    className: "font-medium text-ink",
    cell: (it) => <Amount value={it.landed} />,
  },
  {
    header: "Feedback",
    // Tests for null instead of falsiness, so a real score of 0% is still shown. A score of 98
    // with 512 ratings gives "98% (512)", and a count that can't be formatted becomes a question
    // mark without hiding the score.
    cell: (it) =>
      it.feedback_pct === null ? (
        <UnknownCell reason="Not in Amazon's data" />
      ) : (
        `${it.feedback_pct}% (${formatInteger(it.feedback_count) ?? "?"})`
      ),
  },
  { header: "Buy Box", cell: (it) => it.is_buy_box_winner && <StatusText tone="pass">Winner</StatusText> },
];

/**
 * The exact match comes first, then the search for "walmart" anywhere in the string. Whatever is
 * left counts as a notification, so a new kind of source needs its own branch to get a different
 * label.
 */
function getSourceName(source: string): string {
  if (source === "amazon_spapi_pricing") return "Pricing read";
  return source.includes("walmart") ? "Walmart Pricing Insights" : "Offer-change notification";
}

/**
 * A missing market means that no snapshot was stored, and gives the empty state. A snapshot with
 * an empty competitors array still reaches the table. The rows are passed on in the order
 * received, so the order promised in the caption depends on the data arriving sorted by landed
 * price.
 */
function CompetitorOffersTable({ detail: { market, competitors } }: DetailProps) {
  if (!market)
    return (
      <EmptyState title="No competitor data yet">
        Amazon sends offer changes (ANY_OFFER_CHANGED) only for ASINs you have an active offer on. Refresh
        competitors reads the current offers once.
      </EmptyState>
    );
  return (
    <>
      <p className="px-panel pb-2 text-ink-2 text-label">
        {getSourceName(market.source)} · <Age timestamp={market.observed_at} /> · Amazon lists at most the top
        20 offers
      </p>
      <PlainTable
        caption="Competing offers, cheapest landed price first"
        columns={OFFER_COLUMNS}
        rows={competitors}
        isMarked={(it) => it.seller_type === "you"}
      />
    </>
  );
}

/**
 * The inbound count goes through Boolean() because React would print a bare 0 for "0 && ...". Zero
 * and null inbound units therefore both show nothing. The age is compared with null instead, so a
 * lowest bucket of 0 days still appears as "0+ days".
 */
function ListingFacts({ detail: { inventory, sales_rank, sales_rank_category, settings } }: DetailProps) {
  return (
    <KeyValueList>
      <KeyValueRow
        label="Stock"
        detail={
          <span className="grid justify-items-end gap-0.5">
            <RepricerStockBadge status={inventory.status} />
            {Boolean(inventory.inbound) && <span>+{formatInteger(inventory.inbound)} inbound</span>}
            {inventory.age_days_min !== null && (
              <span title="The oldest age bucket holding units (FBA inventory planning report)">
                Oldest units {inventory.age_days_min}+ days
              </span>
            )}
          </span>
        }
      >
        {formatInteger(inventory.quantity) ?? <UnknownValue why="Stock unknown" />}
      </KeyValueRow>
      <KeyValueRow label="Sales rank" detail={sales_rank_category}>
        {sales_rank === null ? (
          <UnknownValue why="No stored Amazon sales rank" />
        ) : (
          `#${formatInteger(sales_rank)}`
        )}
      </KeyValueRow>
      <KeyValueRow label="Fulfillment">
        {settings.fulfillment ?? <UnknownValue why="Not reported" />}
      </KeyValueRow>
      <KeyValueRow label="Last price change">
        <RelativeTime timestamp={settings.last_price_change_at} fallback="Never" />
      </KeyValueRow>
      <KeyValueRow label="Last competitor offer change" className="grid-cols-[minmax(7rem,1fr)_max-content]">
        <RelativeTime timestamp={settings.last_competitor_event_at} fallback="None received yet" />
      </KeyValueRow>
    </KeyValueList>
  );
}

/**
 * Each entry pairs the tone with the label, so the two can't drift apart. Severities without an
 * entry get the neutral "Note" in the list below.
 */
const SEVERITIES: Record<string, [Tone, string]> = { error: ["fail", "Error"], warning: ["warn", "Warning"] };

/**
 * The list is a two-column grid, and each item spans both columns as a subgrid. That keeps the
 * messages aligned across items although the severity labels differ in width.
 */
function DiagnosticsList({ diagnostics }: { diagnostics: ListingDiagnostic[] }) {
  if (diagnostics.length === 0) return <p className="text-ink-2">No pricing problems in the stored data.</p>;
  return (
    <ul aria-label="Pricing diagnostics" className="grid grid-cols-[auto_minmax(0,1fr)] gap-3">
      {diagnostics.map(({ code, severity, message, blocking, fix_hint }) => {
        const [tone, label] = findEntry(SEVERITIES, severity) ?? ["neutral", "Note"];
        // The key joins code and message because one code may occur with several messages. Two
        // diagnostics equal in both would get the same key.
        return (
          <li key={code + message} className="col-span-full grid grid-cols-subgrid">
            <StatusText tone={tone}>{label}</StatusText>
            <div>
              <p>
                {message} {blocking && <span className="text-negative">Blocks repricing</span>}
              </p>
              <p className="text-ink-3 text-label">{fix_hint}</p>
            </div>
          </li>
        );
      })}
    </ul>
  );
}
