import { useMemo } from "react";
import type { Fulfillment } from "#core/api/records/profit.ts";
import type { RepriceQuery } from "#core/api/records/research.ts";
import type { PlaneLead } from "#core/api/records/sourcing.ts";
import { createWorkspaceStore } from "#core/session/workspace-store.ts";
import { costInputState, parseCostInput } from "#features/profit/product-helpers.ts";
import { toMoneyText } from "#ui/form/number-text.ts";
import { useHistoryState } from "../../use-history-state.ts";

interface EnteredInputs {
  /** Null until the user edits the field. The default is the lead's cost, or else the cost from the last analysis. */
  cost: string | null;
  /** Null until the user edits the field. */
  salePrice: string | null;
  fulfillment: Fulfillment | null;
}

export interface BuyDecisionInputs extends EnteredInputs {
  salePrice: string;
  /** Whether the user has changed anything on this page. */
  hasChanges: boolean;
  query: RepriceQuery;
  set(changes: Partial<EnteredInputs>): void;
}

const inputsStore = createWorkspaceStore<
  Record<string, EnteredInputs & Pick<BuyDecisionInputs, "hasChanges">>
>({});

/** The inputs of the buy decision. Until the user edits a value, it comes from the URL, or else from the lead. */
export function useDecisionInputs(
  searchParams: Pick<URLSearchParams, "get">,
  lead?: PlaneLead | null,
): BuyDecisionInputs {
  const [enteredInputs, setEnteredInputs] = useHistoryState(inputsStore, () => ({
    cost: searchParams.get("cost"),
    salePrice: searchParams.get("sale_price"),
    fulfillment: (["FBA", "FBM"] as const).find((name) => name === searchParams.get("fulfillment")) ?? null,
    hasChanges: false,
  }));
  return useMemo(() => {
    const cost = enteredInputs.cost ?? (toMoneyText(lead?.acquisition_cost) || null);
    const salePrice =
      enteredInputs.salePrice ?? (lead?.sale_price_is_override ? toMoneyText(lead.sale_price) : "");
    const fulfillment = enteredInputs.fulfillment ?? lead?.fulfillment ?? null;
    return {
      hasChanges: enteredInputs.hasChanges,
      cost,
      salePrice,
      fulfillment,
      query: {
        ...costInputState(cost !== null, cost ?? "").query,
        sale_price: parseCostInput(salePrice),
        fulfillment,
      },
      set: (changes) => setEnteredInputs((current) => ({ ...current, ...changes, hasChanges: true })),
    };
  }, [enteredInputs, lead, setEnteredInputs]);
}
