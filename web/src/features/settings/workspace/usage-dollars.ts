import { toNumberOrNull } from "#shared/format.ts";

/** Formats an amount in dollars. Amounts below one dollar can have up to four decimals. */
export function formatUsageDollars(amount: unknown): string {
  const dollars = toNumberOrNull(amount);
  if (dollars === null) return "Unknown";
  const maximumFractionDigits = dollars > 0 && dollars < 1 ? 4 : 2;
  return dollars.toLocaleString("en-US", { style: "currency", currency: "USD", maximumFractionDigits });
}
