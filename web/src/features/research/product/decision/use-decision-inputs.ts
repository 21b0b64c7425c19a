import { useMemo } from "react";
import type { Fulfillment } from "#core/api/records/profit.ts";
import type { RepriceQuery } from "#core/api/records/research.ts";
import { createSeatStore } from "#core/session/seat-store.ts";
import { costInputState, parseCostInput } from "#features/profit/product-helpers.ts";
import { useTypedHere } from "../../use-typed-here.ts";

interface Typed {
  /** Null until a cost is entered, even an empty one: so long the one last used counts. */
  cost: string | null;
  salePrice: string;
  fulfillment: Fulfillment | null;
}

export interface BuyDecisionInputs extends Typed {
  /** Something was changed on this page. */
  changed: boolean;
  query: RepriceQuery;
  set(changes: Partial<Typed>): void;
}

const typedInputs = createSeatStore<Record<string, Typed & Pick<BuyDecisionInputs, "changed">>>({});

/** What the figures depend on. The address gives the first values. */
export function useDecisionInputs(address: Pick<URLSearchParams, "get">): BuyDecisionInputs {
  const [typed, setTyped] = useTypedHere(typedInputs, () => ({
    cost: address.get("cost"),
    salePrice: address.get("sale_price") ?? "",
    fulfillment: (["FBA", "FBM"] as const).find((name) => name === address.get("fulfillment")) ?? null,
    changed: false,
  }));
  return useMemo(
    () => ({
      ...typed,
      query: {
        ...costInputState(typed.cost !== null, typed.cost ?? "").query,
        sale_price: parseCostInput(typed.salePrice),
        fulfillment: typed.fulfillment,
      },
      set: (changes) => setTyped((now) => ({ ...now, ...changes, changed: true })),
    }),
    [typed, setTyped],
  );
}
