import { useState } from "react";
import { formatCurrency, toNumberOrNull } from "#ui/format.ts";
import { ConfirmDialog } from "#ui/overlay/confirm-dialog.tsx";

/** Below this share of what it is held against, a price is likelier a slipped decimal point than a sale. */
const LOW = 1 / 4;

/**
 * Asks before a price is set that looks like a slip. It is held against one that stands, named such as "current price";
 * nothing asks without that. The caller places `dialog` once.
 */
export function useLowPriceConfirm(name: string, currency?: string | null) {
  const [question, setQuestion] = useState<{ price: number; standing: unknown; send: () => void } | null>(
    null,
  );

  function confirm(wanted: unknown, standing: unknown, send: () => void): void {
    const price = toNumberOrNull(wanted);
    if (price !== null && price < LOW * (toNumberOrNull(standing) ?? 0))
      setQuestion({ price, standing, send });
    else send();
  }

  const written = formatCurrency(question?.price, currency);
  const dialog = question && (
    <ConfirmDialog
      title={`Set the price to ${written}?`}
      description={`The ${name} is ${formatCurrency(question.standing, currency)}, more than four times as much. Check the decimal point.`}
      confirmLabel={`Set ${written}`}
      onClose={() => setQuestion(null)}
      onConfirm={question.send}
    />
  );
  return { confirm, dialog };
}
