import { useRef, useState } from "react";
import { toast } from "sonner";
import type { Decimal } from "#core/api/records/common.ts";
import { rememberSession } from "#core/session/session-store.ts";
import { formatCurrency, toNumberOrNull } from "#shared/format.ts";
import { useIsShown } from "#ui/hooks/use-is-shown.ts";
import { ConfirmDialog } from "#ui/overlay/confirm-dialog.tsx";

/** The price that a new price is compared with. Null if there is none, undefined if it couldn't be loaded. */
type Standing = Decimal | null | undefined;

const isBelow = (amount: unknown, limit: unknown, share = 1) =>
  (toNumberOrNull(amount) ?? Infinity) < share * (toNumberOrNull(limit) ?? 0);

/**
 * Warns if an amount is less than a quarter of the price it is compared with, because the decimal point is probably
 * wrong. Also warns if that price couldn't be loaded. `name` says which price it is, such as "current price".
 */
function slipText(amount: unknown, name: string, standing: Standing, currency?: string | null) {
  if (toNumberOrNull(amount) === null || standing === null) return false;
  const written = formatCurrency(standing, currency);
  if (!written)
    return `The ${name} couldn't be loaded, so there's nothing to compare this with. Check the decimal point.`;
  return (
    isBelow(amount, standing, 1 / 4) &&
    `The ${name} is ${written}, more than four times as much. Check the decimal point.`
  );
}

/**
 * Asks before setting a price that is probably a typo, or that is below `min`. Fixed prices can be below `min`, because
 * it only limits the strategy. The caller must render `dialog`.
 */
export function useLowPriceConfirm(name: string, currency?: string | null, min?: unknown) {
  const [question, setQuestion] = useState<{ price: unknown; reason: string; send: () => void } | null>(null);
  const [isReading, setReading] = useState(false);
  const presses = useRef(0);
  const isShown = useIsShown();

  /** `standing` can be a function that loads the price to compare with. It is only called if there is a new price. */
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
      // Ignore this click if the user has clicked again in the meantime.
      if (press !== presses.current) return;
      setReading(false);
    }
    const reason =
      slipText(price, name, held, currency) ||
      (isBelow(price, min) &&
        `The min is ${formatCurrency(min, currency)}. It applies to the strategy, not to a fixed price.`);
    // Don't set the price if the user has switched workspaces, because it could go to another Amazon account. If the
    // price must be confirmed, the user also has to be on the page that shows the dialog.
    if (!isCurrent() || (reason && !isShown()))
      toast.error(
        `The price of ${formatCurrency(price, currency)} wasn't set, because you left before it was checked.`,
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
