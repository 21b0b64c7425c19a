/** What several views of the activity sheet draw alike. */
import type { UseQueryResult } from "@tanstack/react-query";
import type { ReactNode } from "react";
import type { OfferWatchProduct, OfferWatchSeller } from "#core/api/records/alerts.ts";
import { TableSkeleton } from "#ui/loading.tsx";
import { NativeSelect } from "#ui/native-select.tsx";
import { ErrorState } from "#ui/states.tsx";
import { StatusText } from "#ui/tone.tsx";
import { offerWatchSellerName, WATCHED_OFFER_STATES } from "../vocabulary.ts";

interface AnsweredProps<Answer> {
  read: UseQueryResult<Answer>;
  thing: string;
  /** How many rows stand in while it loads. */
  rows?: number;
  placeholder?: ReactNode;
  children: (answer: Answer) => ReactNode;
}

/** Draws an answer; until there is one, its placeholder or its failure. */
export function Answered<Answer>({ read, thing, rows, placeholder, children }: AnsweredProps<Answer>) {
  if (read.data !== undefined) return children(read.data);
  if (read.error) return <ErrorState thing={thing} error={read.error} onRetry={() => void read.refetch()} />;
  return placeholder ?? <TableSkeleton rows={rows} />;
}

interface FilterSelectProps {
  label: string;
  value: string;
  options: readonly (readonly [value: string, label: string])[];
  onChange: (value: string) => void;
}

export const FilterSelect = ({ label, value, options, onChange }: FilterSelectProps) => (
  <NativeSelect
    aria-label={label}
    className="h-8 w-auto max-w-52"
    value={value}
    onChange={({ target }) => onChange(target.value)}
  >
    {options.map(([key, text]) => (
      <option key={key} value={key}>
        {text}
      </option>
    ))}
  </NativeSelect>
);

/** The seller that the views are narrowed to, by the id of its record. */
export interface SellerChoice {
  sellers: readonly OfferWatchSeller[];
  sellerId: string | null;
  onSellerChange: (id: string | null) => void;
}

export const SellerSelect = ({ sellers, sellerId, onSellerChange }: SellerChoice) => (
  <FilterSelect
    label="Seller"
    value={sellerId ?? ""}
    options={[
      ["", "All sellers"],
      ...sellers.map((seller) => [seller.id, offerWatchSellerName(seller)] as const),
    ]}
    onChange={(id) => onSellerChange(id || null)}
  />
);

/** The small line under a cell's value. */
export const SECOND_LINE = "block font-normal text-ink-3 text-label";

export function WatchedOfferStateText({ state }: Pick<OfferWatchProduct, "state">) {
  const { label, tone, hint } = WATCHED_OFFER_STATES[state] ?? WATCHED_OFFER_STATES.observed;
  return (
    <StatusText tone={tone} title={hint}>
      {label}
    </StatusText>
  );
}

const SOURCES: Partial<Record<string, string>> = {
  sighting: "Seen in your research",
  notification: "Amazon offer notification",
};

export const ObservationSourceText = ({
  product: { in_baseline, source },
}: {
  product: OfferWatchProduct;
}) => (
  <span className={SECOND_LINE}>
    {in_baseline ? "Baseline (first check)" : (SOURCES[source] ?? "Scheduled check")}
  </span>
);
