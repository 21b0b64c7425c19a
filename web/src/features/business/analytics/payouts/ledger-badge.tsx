/*
 * Shows which ledger a period's figures come from, with an outlined badge and the nothing-posted
 * text for a ledger it has no label for.
 */
import { Badge } from "#ui/display/badge.tsx";
import { NOTHING_POSTED, profitSourceInfo } from "#ui/money/money.ts";

const LEDGER_LABELS = new Map([
  ["settlement", "Settlement reports"],
  ["transactions", "Amazon transactions"],
  ["mixed", "Settlements + later transactions"],
]);

/**
 * An absent ledger becomes "none", which isn't in the map and so takes the fallback.
 */
export const LedgerBadge = ({ ledger = "none", className }: { ledger?: string; className?: string }) => (
  <Badge
    variant={LEDGER_LABELS.has(ledger) ? "neutral" : "outline"}
    data-testid="ledger-badge"
    data-ledger={ledger}
    title={profitSourceInfo(ledger).explanation}
    className={className}
  >
    <span className="sr-only">Ledger: </span>
    {LEDGER_LABELS.get(ledger) ?? NOTHING_POSTED}
  </Badge>
);
