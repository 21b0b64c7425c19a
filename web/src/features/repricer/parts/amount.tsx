import { useCurrency } from "#ui/money/money-currency.tsx";
import { repricerMoney } from "./vocabulary.ts";

/** An amount in the currency of the listing on this page. */
export const Amount = ({ value }: { value: unknown }) => repricerMoney(value, useCurrency());
