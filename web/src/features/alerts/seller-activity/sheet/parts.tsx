/*
 * Small pieces shared by the seller activity views: the filter selects, the props for the seller
 * filter, and the texts for an offer's state and the source of an observation. The seller select
 * builds on the general one and translates between its text values and a nullable id. The
 * selection itself stays with the caller, as nothing here holds state.
 */
import type { OfferWatchProduct, OfferWatchSeller } from "#core/api/records/alerts.ts";
import { NativeSelect } from "#ui/controls/native-select.tsx";
import { StatusText } from "#ui/display/tone.tsx";
import { offerWatchSellerName, WATCHED_OFFER_STATES } from "../vocabulary.ts";

interface FilterSelectProps {
  /**
   * Read out by screen readers only; the select has no visible label.
   */
  label: string;
  value: string;
  /**
   * The value is also the React key of the option, so it must be unique within the list.
   */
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

/** The seller filter that the views share. `sellerId` is the id of the seller's record, not the Amazon seller ID. */
export interface SellerFilterProps {
  sellers: readonly OfferWatchSeller[];
  /**
   * Null means all sellers.
   */
  sellerId: string | null;
  onSellerChange: (id: string | null) => void;
}

/**
 * A select can't hold null, so "All sellers" has a text value of its own, which is turned back
 * into null before the caller hears of the change.
 */
export const SellerSelect = ({ sellers, sellerId, onSellerChange }: SellerFilterProps) => (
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

/** The small second line in a table cell. */
export const SECOND_LINE_STYLE = "block font-normal text-ink-3 text-meta";

/**
 * A state missing from the table is shown as "observed" instead of failing.
 */
export function WatchedOfferStateText({ state }: Pick<OfferWatchProduct, "state">) {
  const { label, tone, hint } = WATCHED_OFFER_STATES[state] ?? WATCHED_OFFER_STATES.observed;
  return (
    <StatusText tone={tone} title={hint}>
      {label}
    </StatusText>
  );
}

/**
 * Only the sources that need their own wording; any other source, or none, reads as a scheduled
 * check.
 */
const SOURCE_LABELS: Partial<Record<string, string>> = {
  sighting: "Seen in your research",
  notification: "Amazon offer notification",
};

/**
 * The baseline comes before the source: a product first seen through a sighting still reads
 * "Baseline (first check)" if it belongs to the baseline.
 */
export const ObservationSourceText = ({
  product: { in_baseline, source },
}: {
  product: OfferWatchProduct;
}) => (
  <span className={SECOND_LINE_STYLE}>
    {in_baseline ? "Baseline (first check)" : (SOURCE_LABELS[source ?? ""] ?? "Scheduled check")}
  </span>
);
