import { useState } from "react";
import { formatCurrency, toNumberOrNull } from "#ui/format.ts";
import { ConfirmDialog } from "#ui/overlay/confirm-dialog.tsx";

const isBelow = (amount: unknown, limit: unknown, share = 1) =>
  (toNumberOrNull(amount) ?? Infinity) < share * (toNumberOrNull(limit) ?? 0);

/**
 * What to ask about an amount below a quarter of one that stands, named such as "current price": it is likelier a
 * slipped decimal point than meant.
 */
export const slipText = (amount: unknown, name: string, standing: unknown, currency?: string | null) =>
  isBelow(amount, standing, 1 / 4) &&
  `The ${name} is ${formatCurrency(standing, currency)}, more than four times as much. Check the decimal point.`;

/**
 * Asks before a price is set that looks like a slip beside one that stands, or that is below a `min` which doesn't hold
 * it. Nothing asks without these. The caller places `dialog` once.
 */
export function useLowPriceConfirm(name: string, currency?: string | null, min?: unknown) {
  const [question, setQuestion] = useState<{ price: unknown; reason: string; send: () => void } | null>(null);

  function confirm(price: unknown, standing: unknown, send: () => void): void {
    const reason =
      slipText(price, name, standing, currency) ||
      (isBelow(price, min) &&
        `The min is ${formatCurrency(min, currency)}. It holds for the strategy, not for a fixed price.`);
    if (reason) setQuestion({ price, reason, send });
    else send();
  }

  const written = formatCurrency(question?.price, currency);
  const dialog = question && (
    <ConfirmDialog
      title={`Set the price to ${written}?`}
      description={question.reason}
      confirmLabel={`Set ${written}`}
      onClose={() => setQuestion(null)}
      onConfirm={question.send}
    />
  );
  return { confirm, dialog };
}
