import { useRef, useState } from "react";
import { toast } from "sonner";
import type { Decimal } from "#core/api/records/common.ts";
import { rememberSession } from "#core/session/session-store.ts";
import { formatCurrency, toNumberOrNull } from "#shared/format.ts";
import { useIsShown } from "#ui/hooks/use-is-shown.ts";
import { ConfirmDialog } from "#ui/overlay/confirm-dialog.tsx";

/** Null where there is none. One that is missing couldn't be read. */
type Standing = Decimal | null | undefined;

const isBelow = (amount: unknown, limit: unknown, share = 1) =>
  (toNumberOrNull(amount) ?? Infinity) < share * (toNumberOrNull(limit) ?? 0);

/**
 * What to ask about an amount below a quarter of one that stands, named such as "current price": it is likelier a
 * slipped decimal point than meant. Any is asked about while nobody knows what stands.
 */
export function slipText(amount: unknown, name: string, standing: Standing, currency?: string | null) {
  if (toNumberOrNull(amount) === null || standing === null) return false;
  const written = formatCurrency(standing, currency);
  if (!written)
    return `The ${name} couldn't be read, so nothing tells whether this is a slip. Check the decimal point.`;
  return (
    isBelow(amount, standing, 1 / 4) &&
    `The ${name} is ${written}, more than four times as much. Check the decimal point.`
  );
}

/**
 * Asks before a price is set that looks like a slip beside one that stands, or that is below a `min` which doesn't hold
 * it. The caller places `dialog` once.
 */
export function useLowPriceConfirm(name: string, currency?: string | null, min?: unknown) {
  const [question, setQuestion] = useState<{ price: unknown; reason: string; send: () => void } | null>(null);
  const [isReading, setReading] = useState(false);
  const presses = useRef(0);
  const isShown = useIsShown();

  /** A function reads what stands; it isn't asked without a price. */
  async function confirm(
    price: unknown,
    standing: Standing | (() => Promise<Standing>),
    send: () => void,
  ): Promise<void> {
    const isCurrent = rememberSession();
    let held: Standing;
    if (typeof standing !== "function") held = standing;
    else if (toNumberOrNull(price) === null) held = null;
    else {
      const press = ++presses.current;
      setReading(true);
      held = await standing().catch(() => undefined);
      // Two presses are one.
      if (press !== presses.current) return;
      setReading(false);
    }
    const reason =
      slipText(price, name, held, currency) ||
      (isBelow(price, min) &&
        `The min is ${formatCurrency(min, currency)}. It holds for the strategy, not for a fixed price.`);
    // Another workspace is another account at Amazon, and a page that was left can't ask.
    if (!isCurrent() || (reason && !isShown()))
      toast.error(
        `The price of ${formatCurrency(price, currency)} wasn't set: you left before it was checked.`,
      );
    else if (reason) setQuestion({ price, reason, send });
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
  return { confirm, dialog, isReading };
}
