import { useMemo } from "react";
import type { Fulfillment } from "#core/api/records/profit.ts";
import type { RepriceQuery } from "#core/api/records/research.ts";
import type { PlaneLead } from "#core/api/records/sourcing.ts";
import { createSeatStore } from "#core/session/seat-store.ts";
import { costInputState, parseCostInput } from "#features/profit/product-helpers.ts";
import { toMoneyText } from "#ui/form/number-text.ts";
import { useTypedHere } from "../../use-typed-here.ts";

interface Typed {
  /** Null until the user edits the field. The default is the lead's cost, or else the cost from the last analysis. */
  cost: string | null;
  /** Null until the user edits the field. */
  salePrice: string | null;
  fulfillment: Fulfillment | null;
}

export interface BuyDecisionInputs extends Typed {
  salePrice: string;
  /** Whether the user has changed anything on this page. */
  changed: boolean;
  query: RepriceQuery;
  set(changes: Partial<Typed>): void;
}

const typedInputs = createSeatStore<Record<string, Typed & Pick<BuyDecisionInputs, "changed">>>({});

/** The inputs of the buy decision. Until the user edits a value, it comes from the URL, or else from the lead. */
export function useDecisionInputs(
  address: Pick<URLSearchParams, "get">,
  lead?: PlaneLead | null,
): BuyDecisionInputs {
  const [typed, setTyped] = useTypedHere(typedInputs, () => ({
    cost: address.get("cost"),
    salePrice: address.get("sale_price"),
    fulfillment: (["FBA", "FBM"] as const).find((name) => name === address.get("fulfillment")) ?? null,
    changed: false,
  }));
  return useMemo(() => {
    const cost = typed.cost ?? (toMoneyText(lead?.acquisition_cost) || null);
    const salePrice = typed.salePrice ?? (lead?.sale_price_is_override ? toMoneyText(lead.sale_price) : "");
    const fulfillment = typed.fulfillment ?? lead?.fulfillment ?? null;
    return {
      changed: typed.changed,
      cost,
      salePrice,
      fulfillment,
      query: {
        ...costInputState(cost !== null, cost ?? "").query,
        sale_price: parseCostInput(salePrice),
        fulfillment,
      },
      set: (changes) => setTyped((now) => ({ ...now, ...changes, changed: true })),
    };
  }, [typed, lead, setTyped]);
}
