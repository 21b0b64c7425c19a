import { useCurrency } from "#ui/money/money-currency.tsx";
import { repricerMoney } from "./vocabulary.ts";

/** In the currency of the listing whose page this is. */
export const Amount = ({ of }: { of: unknown }) => repricerMoney(of, useCurrency());
