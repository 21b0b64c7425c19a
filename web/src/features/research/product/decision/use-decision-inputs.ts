import { useEffect, useMemo, useState } from "react";
import { useLocation } from "react-router";
import type { Fulfillment } from "#core/api/records/profit.ts";
import type { RepriceQuery } from "#core/api/records/research.ts";
import { createSeatStore } from "#core/session/seat-store.ts";
import { costInputState, parseCostInput } from "#features/profit/product-helpers.ts";

interface Typed {
  /** Null until a cost is entered, even an empty one: so long the one last used counts. */
  cost: string | null;
  salePrice: string;
  fulfillment: Fulfillment | null;
  /** Something was changed on this page. */
  changed: boolean;
}

export interface BuyDecisionInputs extends Typed {
  query: RepriceQuery;
  set(changes: Partial<Omit<Typed, "changed">>): void;
}

/** By the keys of the history's entries: Back leads to the same one. */
const typedAt = createSeatStore<Record<string, Typed>>({});

/** What the figures depend on. The address gives the first values; Back finds what was typed over them. */
export function useDecisionInputs(address: Pick<URLSearchParams, "get">): BuyDecisionInputs {
  const { key } = useLocation();
  const [typed, setTyped] = useState<Typed>(
    () =>
      typedAt.get()[key] ?? {
        cost: address.get("cost"),
        salePrice: address.get("sale_price") ?? "",
        fulfillment: (["FBA", "FBM"] as const).find((name) => name === address.get("fulfillment")) ?? null,
        changed: false,
      },
  );
  useEffect(() => {
    if (typed.changed) typedAt.set({ ...typedAt.get(), [key]: typed });
  }, [key, typed]);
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
    [typed],
  );
}
