/*
 * Supplies the lower part of the profit statement: a strip with the current stock and a list that
 * explains the figures. The strip runs its own query for the business overview, so it can appear
 * later than the statement around it. The list needs no request, as it combines the shared metric
 * definitions with the notes it's given.
 */
import { useQuery } from "@tanstack/react-query";
import { businessOverviewQuery } from "#core/api/queries.ts";
import type { LabelledPeriod } from "#core/api/records/business-analytics.ts";
import { formatCurrency, formatInteger } from "#shared/format.ts";
import { Disclosure } from "#ui/controls/disclosure.tsx";
import { METRIC_DEFINITIONS, moneySourceLabel } from "#ui/money/money.ts";
import { UnknownValue } from "#ui/overlay/explain.tsx";
import { ArrowLink } from "../../parts/arrow-link.tsx";
import { FACTS_STYLE, FactItem } from "../as-of-line.tsx";

export function StockStrip({ period: { start, end } }: { period: LabelledPeriod }) {
  const periodQuery = { period: "custom", start, end };
  const { data } = useQuery(businessOverviewQuery(periodQuery));
  // Undefined while the query loads, after it fails without data, or if the metric isn't in the
  // response.
  const findMetric = (key: string) => data?.metrics.find((metric) => metric.key === key);
  const stockValueMetric = findMetric("inventory_value");
  const inStockMetric = findMetric("in_stock");
  const lowStockMetric = findMetric("low_stock");
  // The stock value is required, and without it the whole strip is hidden. The two SKU counts are
  // extras that are left out one by one.
  if (!stockValueMetric) return null;
  const { label, definition } = METRIC_DEFINITIONS.stock_at_cost;
  // Only an explicit false makes the amount unknown. If `available` is missing, the value is
  // formatted as usual. A null amount is shown as unknown, with the note of the metric as the
  // reason.
  const amount =
    stockValueMetric.available === false
      ? null
      : formatCurrency(stockValueMetric.value, stockValueMetric.currency);
  return (
    <section
      aria-label="Stock"
      data-testid="pa-stock-strip"
      className="flex items-start justify-between gap-2"
    >
      <div className="text-ink-3 text-label">
        <p title={definition}>{label} today</p>
        <p className={FACTS_STYLE}>
          <span title={stockValueMetric.note ?? undefined} className="font-semibold text-copy text-ink">
            {amount ?? <UnknownValue why={stockValueMetric.note} />}
          </span>
          {inStockMetric && (
            <FactItem>{formatInteger(inStockMetric.value) ?? "Unknown"} SKUs in stock</FactItem>
          )}
          {lowStockMetric && (
            <FactItem>{formatInteger(lowStockMetric.value) ?? "Unknown"} low or out of stock</FactItem>
          )}
        </p>
      </div>
      <ArrowLink href="/inventory">Open Inventory</ArrowLink>
    </section>
  );
}

/**
 * The texts serve as React keys, so the labels must differ from each other, and so must the notes.
 * Each note goes through `moneySourceLabel` before it's shown.
 */
export const NumbersNotes = ({ notes }: { notes: readonly string[] }) => (
  <Disclosure summary="How these numbers are built">
    <ul className="grid gap-2 text-ink-2 text-label">
      {Object.values(METRIC_DEFINITIONS).map(({ label, definition }) => (
        <li key={label}>
          <b className="font-medium text-ink">{label}:</b> {definition}
        </li>
      ))}
      {notes.map((note) => (
        <li key={note}>{moneySourceLabel(note)}</li>
      ))}
    </ul>
  </Disclosure>
);
