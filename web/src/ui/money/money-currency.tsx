import { createContext, type ReactNode, useCallback, useContext } from "react";
import {
  formatCurrency,
  getCurrencySymbol,
  getCurrencyUnit,
  toCurrencyCode,
  toNumberOrNull,
} from "#shared/format.ts";

const CurrencyContext = createContext<string | null | undefined>(undefined);

interface CurrencyProviderProps {
  currency?: string | null;
  children: ReactNode;
}

export const CurrencyProvider = ({ currency, children }: CurrencyProviderProps) => (
  <CurrencyContext value={currency}>{children}</CurrencyContext>
);

/**
 * Returns the currency for this part of the page. This is the workspace's currency, unless the page sets another one.
 */
export const useCurrency = () => useContext(CurrencyContext);

export function useMoneyFormatter() {
  const currency = useCurrency();
  return useCallback((amount: unknown) => formatCurrency(amount, currency), [currency]);
}

/**
 * Returns a function that converts our own labels, which are written with "$" and "dollar", to the current currency.
 * Never use it for text that a user has typed.
 */
export function useCurrencyLabelFormatter() {
  const currency = useCurrency();
  const [sign, unit] = [getCurrencySymbol(currency), getCurrencyUnit(currency)];
  return (label: string) => label.replaceAll("$", () => sign).replace("dollar", unit);
}

interface MoneyAmountProps {
  v: unknown;
  fallback?: ReactNode;
}

export function MoneyAmount({ v, fallback = null }: MoneyAmountProps) {
  const formatMoney = useMoneyFormatter();
  return formatMoney(v) ?? fallback;
}

/** Formats money for small spaces such as an axis: "$999", "$1.2k" or "−$12k". */
export function formatCompactMoney(value: unknown, currency?: string): string {
  const amount = toNumberOrNull(value);
  if (amount === null) return "";
  const magnitude = Math.abs(amount);
  return new Intl.NumberFormat("en-US", {
    style: "currency",
    currency: toCurrencyCode(currency),
    signDisplay: "negative",
    notation: magnitude < 1000 ? "standard" : "compact",
    minimumFractionDigits: 0,
    maximumFractionDigits: magnitude >= 1000 && magnitude < 10_000 ? 1 : 0,
  })
    .formatToParts(amount)
    .map(({ type, value: text }) => {
      if (type === "minusSign") return "−";
      return type === "compact" && text === "K" ? "k" : text;
    })
    .join("");
}

/** Formats money with a hyphen as the minus sign: "-$1.5k". */
export function formatMoneyTick(value: number, sign = "$"): string {
  const magnitude = Math.abs(value);
  const text =
    magnitude < 1000
      ? String(Math.round(magnitude))
      : `${(magnitude / 1000).toFixed(magnitude < 10_000 ? 1 : 0)}k`;
  return `${value < 0 ? "-" : ""}${sign}${text}`;
}
