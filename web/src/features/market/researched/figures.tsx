/*
 * Prepares observed figures for table cells: the formatters give null for a missing one, and the
 * cell then shows the reason in its place.
 */
import type { ReactNode } from "react";
import type { Decimal } from "#core/api/records/common.ts";
import { formatDollarsOr, formatRankOrUnknown } from "#features/sellers/entity-format.ts";
import { PlainUnknownValue } from "#ui/overlay/explain.tsx";
import { TableCell } from "#ui/table/table.tsx";

/** Reasons why a group's figure can be missing. */
export const MISSING_REASONS = {
  price: "No observed prices",
  offers: "No observed offer counts",
  amazon: "Amazon's presence wasn't observed",
  rank: "No sales ranks observed",
  score: "Not enough data to score",
};

/**
 * Turns a falsy result into null, because FigureCell puts the reason only in place of null or
 * undefined.
 */
export const formatPrice = (amount: Decimal | null) => formatDollarsOr(amount, "") || null;

/** A rank of 0 means that there is no rank. */
export const formatRank = (rank: number | null) => (rank ? formatRankOrUnknown(rank) : null);

interface FigureCellProps {
  value: ReactNode;
  unknownReason: string;
  priority?: "medium";
}

/**
 * The test is `??`, so a figure of 0 is still shown as a number.
 */
export const FigureCell = ({ value, unknownReason, priority }: FigureCellProps) => (
  <TableCell numeric priority={priority}>
    {value ?? <PlainUnknownValue why={unknownReason} />}
  </TableCell>
);
