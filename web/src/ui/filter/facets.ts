import { findOptionLabel } from "../controls/select-options.ts";

export interface FacetOption {
  value: string;
  label: string;
  /** How many rows have this value. */
  count?: number;
}

export interface FacetDef {
  id: string;
  label: string;
  kind: "multi" | "single" | "range";
  /** The options of a "multi" or "single" facet. */
  options?: readonly FacetOption[];
  /** The unit of a "range" facet. */
  unit?: FacetUnit;
}

type FacetUnit = keyof typeof FACET_UNIT_AFFIXES;

export const FACET_UNIT_AFFIXES = {
  money: { prefix: "$", suffix: "" },
  percent: { prefix: "", suffix: "%" },
  number: { prefix: "", suffix: "" },
};

/** Both limits as typed. If one is blank, the range is open at that end. */
export interface FacetRange {
  min: string;
  max: string;
}

export type FacetValue = readonly string[] | FacetRange | string | null | undefined;

/** The value of each facet, by the facet's id. */
export type FacetValues = Readonly<Record<string, FacetValue>>;

/**
 * Returns the chosen options, or an empty list for a range. A value can come from a URL or a saved search, so it may
 * belong to another kind of facet.
 */
export function getChosenOptions(value: FacetValue): readonly string[] {
  if (typeof value === "string") return value ? [value] : [];
  return Array.isArray(value) ? value : [];
}

export const toFacetRange = (value: FacetValue): FacetRange => {
  const { min, max } = (value ?? {}) as Partial<FacetRange>;
  return typeof min === "string" && typeof max === "string" ? { min, max } : { min: "", max: "" };
};

export function isFacetActive({ kind }: FacetDef, value: FacetValue): boolean {
  if (kind === "range") {
    const { min, max } = toFacetRange(value);
    return Boolean(min.trim() || max.trim());
  }
  const hasMatchingType = Array.isArray(value) === (kind === "multi");
  return hasMatchingType && getChosenOptions(value).length > 0;
}

export function emptyFacetValue({ kind }: FacetDef): FacetValue {
  if (kind === "range") return { min: "", max: "" };
  return kind === "multi" ? [] : null;
}

export function toggleFacetOption(list: readonly string[] | undefined, option: string): string[] {
  const chosenOptions = list ?? [];
  return chosenOptions.includes(option)
    ? chosenOptions.filter((value) => value !== option)
    : [...chosenOptions, option];
}

/**
 * Returns the text for a facet's chip, such as "Stage: Discovered, Researching +1". Without a value, this is just the
 * facet's name.
 */
export function facetChipLabel(facet: FacetDef, value: FacetValue): string {
  if (!isFacetActive(facet, value)) return facet.label;
  const valueText =
    facet.kind === "range" ? formatRange(facet, toFacetRange(value)) : formatOptions(facet, value);
  return `${facet.label}: ${valueText}`;
}

function formatRange({ unit = "number" }: FacetDef, range: FacetRange): string {
  const { prefix, suffix } = FACET_UNIT_AFFIXES[unit];
  const [min, max] = [range.min, range.max].map((end) => end.trim() && prefix + end.trim() + suffix);
  if (min && max) return `${min}–${max}`;
  return min ? `≥ ${min}` : `≤ ${max}`;
}

const MAX_CHIP_LENGTH = 24;

function formatOptions({ options = [] }: FacetDef, value: FacetValue): string {
  const labels = getChosenOptions(value).map((chosen) => findOptionLabel(options, chosen) ?? chosen);
  const [first = "", ...others] = labels;
  let text = first.length > MAX_CHIP_LENGTH ? `${first.slice(0, MAX_CHIP_LENGTH - 1)}…` : first;
  let hiddenCount = others.length;
  for (const label of others) {
    if (`${text}, ${label}`.length > MAX_CHIP_LENGTH) break;
    text += `, ${label}`;
    hiddenCount--;
  }
  return hiddenCount ? `${text} +${hiddenCount}` : text;
}
