import { useState } from "react";
import { formatCurrency, toNumberOrNull } from "#ui/format.ts";
import { ConfirmDialog } from "#ui/overlay/confirm-dialog.tsx";

/** Below this share of what it is held against, a price is likelier a slipped decimal point than a sale. */
const LOW = 1 / 4;

/** What a price is held against; nothing asks without an amount. */
interface Standing {
  /** Such as "current price". */
  name: string;
  price: unknown;
  currency?: string | null;
}

/** Asks before a price is set that looks like a slip. The caller places `dialog` once. */
export function useLowPriceConfirm({ name, price: standing, currency }: Standing) {
  const [question, setQuestion] = useState<{ price: number; send: () => void } | null>(null);

  function confirm(typed: string, send: () => void): void {
    const price = toNumberOrNull(typed);
    if (price !== null && price < LOW * (toNumberOrNull(standing) ?? 0)) setQuestion({ price, send });
    else send();
  }

  const written = formatCurrency(question?.price, currency);
  const dialog = question && (
    <ConfirmDialog
      title={`Set the price to ${written}?`}
      description={`The ${name} is ${formatCurrency(standing, currency)}, more than four times as much. Check the decimal point.`}
      confirmLabel={`Set ${written}`}
      onClose={() => setQuestion(null)}
      onConfirm={question.send}
    />
  );
  return { confirm, dialog };
}
