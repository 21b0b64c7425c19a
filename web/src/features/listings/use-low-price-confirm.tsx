import { useRef, useState } from "react";
import { toast } from "sonner";
import type { Decimal } from "#core/api/records/common.ts";
import { createSessionCheck } from "#core/session/session-store.ts";
import { formatCurrency, toNumberOrNull } from "#shared/format.ts";
import { useIsMounted } from "#ui/hooks/use-is-mounted.ts";
import { ConfirmDialog } from "#ui/overlay/confirm-dialog.tsx";

/** The price that a new price is compared with. Null if there is none, undefined if it couldn't be loaded. */
type ReferencePrice = Decimal | null | undefined;

/** Returns false if one of the amounts is unknown. */
function isBelow(amount: unknown, limit: unknown): boolean {
  const [amountNumber, limitNumber] = [toNumberOrNull(amount), toNumberOrNull(limit)];
  return amountNumber !== null && limitNumber !== null && amountNumber < limitNumber;
}

/**
 * Warns if an amount is less than a quarter of the price it is compared with, because the decimal point is probably
 * wrong. Also warns if that price couldn't be loaded. `priceName` says which price it is, such as "current price".
 */
function getPriceWarning(
  amount: unknown,
  priceName: string,
  referencePrice: ReferencePrice,
  currency?: string | null,
) {
  if (toNumberOrNull(amount) === null || referencePrice === null) return false;
  const formattedPrice = formatCurrency(referencePrice, currency);
  if (!formattedPrice)
    return `The ${priceName} couldn't be loaded, so there's nothing to compare this with. Check the decimal point.`;
  return (
    isBelow(amount, Number(referencePrice) / 4) &&
    `The ${priceName} is ${formattedPrice}, more than four times as much. Check the decimal point.`
  );
}

/**
 * Asks before setting a price that is probably a typo, or that is below `min`. Fixed prices can be below `min`, because
 * it only limits the strategy. The caller must render `dialog`.
 */
export function useLowPriceConfirm(priceName: string, currency?: string | null, min?: unknown) {
  const [pendingChange, setPendingChange] = useState<{
    price: unknown;
    reason: string;
    send: () => void;
  } | null>(null);
  const [isReading, setReading] = useState(false);
  const latestClick = useRef(0);
  const isMounted = useIsMounted();

  /** Loads the price to compare with. `isLatest` is false if the user has clicked again in the meantime. */
  async function loadReferencePrice(load: () => Promise<ReferencePrice>) {
    const click = ++latestClick.current;
    setReading(true);
    const referencePrice = await load().catch(() => undefined);
    const isLatest = click === latestClick.current;
    if (isLatest) setReading(false);
    return { referencePrice, isLatest };
  }

  /** `reference` can be a function that loads the price to compare with. It is only called if there is a new price. */
  async function confirm(
    price: unknown,
    reference: ReferencePrice | (() => Promise<ReferencePrice>),
    send: () => void,
  ): Promise<void> {
    const isSameSession = createSessionCheck();
    let referencePrice: ReferencePrice = null;
    if (typeof reference !== "function") referencePrice = reference;
    else if (toNumberOrNull(price) !== null) {
      const loaded = await loadReferencePrice(reference);
      if (!loaded.isLatest) return;
      referencePrice = loaded.referencePrice;
    }
    const reason =
      getPriceWarning(price, priceName, referencePrice, currency) ||
      (isBelow(price, min) &&
        `The min is ${formatCurrency(min, currency)}. It applies to the strategy, not to a fixed price.`);
    // Don't set the price if the user has switched workspaces, because it could go to another Amazon account. If the
    // price must be confirmed, the user also has to be on the page that shows the dialog.
    if (!isSameSession() || (reason && !isMounted()))
      toast.error(
        `The price of ${formatCurrency(price, currency)} wasn't set, because you left before it was checked.`,
      );
    else if (reason) setPendingChange({ price, reason, send });
    else send();
  }

  const formattedPrice = formatCurrency(pendingChange?.price, currency);
  const dialog = pendingChange && (
    <ConfirmDialog
      title={`Set the price to ${formattedPrice}?`}
      description={pendingChange.reason}
      confirmLabel={`Set ${formattedPrice}`}
      onClose={() => setPendingChange(null)}
      onConfirm={pendingChange.send}
    />
  );
  return { confirm, dialog, isReading };
}
