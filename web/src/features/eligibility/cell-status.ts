import type { EligibilityState } from "#core/api/records/eligibility.ts";
import type { Tone } from "#ui/display/tone.tsx";
import { ELIGIBILITY_STATE_LABELS, ELIGIBILITY_STATE_TONES, ELIGIBILITY_STATES } from "./vocabulary.ts";

export type EligibilityCellStatus = EligibilityState | "checking" | "loading";

/** The eligibility of one product in a table. */
export interface EligibilityCellInfo {
  status: EligibilityCellStatus;
  reason: string | null;
  approvalUrl: string | null;
  checkedAt: string | null;
}

export const ELIGIBILITY_CELL_LABELS: Record<EligibilityCellStatus, string> = {
  ...ELIGIBILITY_STATE_LABELS,
  not_eligible: "Not eligible",
  checking: "Checking…",
  loading: "Loading…",
};

/** There is no tone while a check is in progress. */
export const ELIGIBILITY_CELL_TONES: Partial<Record<EligibilityCellStatus, Tone>> = ELIGIBILITY_STATE_TONES;

const SORT_ORDER: EligibilityCellStatus[] = [...ELIGIBILITY_STATES, "checking", "loading"];

export const isPending = ({ status }: EligibilityCellInfo) => status === "checking" || status === "loading";

/** Sorts eligible products first, and rows that are still loading last. */
export const eligibilityCellSortKey = (cell?: EligibilityCellInfo | null) =>
  SORT_ORDER.indexOf(cell?.status ?? "loading");

export const eligibilityCsvPair = (cell?: EligibilityCellInfo | null): [label: string, note: string] =>
  !cell || isPending(cell)
    ? [ELIGIBILITY_CELL_LABELS.not_checked, ""]
    : [ELIGIBILITY_CELL_LABELS[cell.status], cell.approvalUrl || cell.reason || ""];
