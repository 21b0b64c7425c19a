import { z } from "zod";
import type { SellerLookupResult } from "#core/api/records/sellers.ts";
import { sellerIdFromInput } from "#features/sellers/seller-search.ts";
import { NO_KEEPA } from "#service/kernel/access.ts";
import { flag } from "#service/kernel/fields.ts";
import type { Context } from "#service/kernel/route.ts";
import { spendTokens } from "#service/kernel/tokens.ts";
import { AMAZON } from "#service/world/sellers.ts";
import { noteFound } from "./found.ts";
import { profileRow } from "./profiles.ts";

export const SELLER_ID = /^A[A-Z\d]{9,20}$/;
export const UNKNOWN_SELLER = "Keepa has never seen this seller.";

const REASONS = {
  invalid: "No seller ID could be read from this entry.",
  amazon: "Amazon's own offers have no seller profile.",
  blocked: NO_KEEPA.reason,
  not_in_keepa: UNKNOWN_SELLER,
};

function sellerIdOf(entry: string): string | null {
  const id = sellerIdFromInput(entry.toLowerCase()).toUpperCase();
  return SELLER_ID.test(id) ? id : null;
}

export function lookUpSellers(member: Context): SellerLookupResult {
  const { workspace, world, now } = member;
  const { inputs, confirm } = member.body(
    z.object({ inputs: z.array(z.string().max(2000)).min(1).max(100), confirm: flag }),
  );
  const keys = inputs.flatMap((input) => sellerIdOf(input) ?? []).filter((id) => id !== AMAZON.id);
  if (workspace.hasKeepa)
    spendTokens(member, confirm, { kind: "seller", keys, purpose: "seller_lookup", cacheMs: 0 });

  return {
    rows: inputs.map((input) => {
      const seller_id = sellerIdOf(input);
      const without = (status: keyof typeof REASONS) => ({
        input,
        seller_id,
        status,
        reason: REASONS[status],
        profile: null,
      });
      if (!seller_id) return without("invalid");
      if (seller_id === AMAZON.id) return without("amazon");
      if (!workspace.hasKeepa) return without("blocked");
      const seller = world.seller(seller_id);
      if (!seller) return without("not_in_keepa");
      const profile = profileRow(workspace, seller, noteFound(workspace, seller, { fetchedAt: now }));
      return { input, seller_id, status: "found", reason: null, profile };
    }),
  };
}
