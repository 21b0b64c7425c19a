/*
 * Resolves free-form seller entries, such as IDs or links, into one result row per entry, in the
 * order given. Entries are parsed first to collect the IDs to spend tokens on, then parsed again
 * to build the rows. A successful row also records the seller as found in the workspace, so later
 * profile reads can show it.
 */
import { z } from "zod";
import type { SellerLookupResult } from "#core/api/records/sellers.ts";
import { sellerIdFromInput } from "#features/sellers/seller-search.ts";
import { NO_KEEPA } from "#service/kernel/access.ts";
import { flag } from "#service/kernel/fields.ts";
import type { Context } from "#service/kernel/route.ts";
import { spendTokens } from "#service/kernel/tokens.ts";
import { AMAZON } from "#service/world/sellers.ts";
import { recordFoundSeller } from "./found.ts";
import { getProfileRow } from "./profiles.ts";

/**
 * The whole string must match: an "A" and 9 to 20 uppercase letters or digits, so 10 to 21
 * characters.
 */
export const SELLER_ID_PATTERN = /^A[A-Z\d]{9,20}$/;
export const UNKNOWN_SELLER_MESSAGE = "Keepa has never seen this seller.";

const FAILURE_REASONS = {
  invalid: "No seller ID could be read from this entry.",
  amazon: "Amazon's own offers have no seller profile.",
  blocked: NO_KEEPA.reason,
  not_in_keepa: UNKNOWN_SELLER_MESSAGE,
};

/**
 * Converting back to uppercase lets an ID typed in lowercase pass the pattern, which accepts
 * uppercase only.
 */
function parseSellerId(entry: string): string | null {
  // In links, `sellerIdFromInput` only finds parameters in lowercase.
  const id = sellerIdFromInput(entry.toLowerCase()).toUpperCase();
  return SELLER_ID_PATTERN.test(id) ? id : null;
}

export function lookUpSellers(context: Context): SellerLookupResult {
  const { workspace, world, now } = context;
  const { inputs, confirm } = context.parseBody(
    z.object({ inputs: z.array(z.string().max(2000)).min(1).max(100), confirm: flag }),
  );
  // Unreadable entries and Amazon's ID are left out, so no tokens are requested for them.
  const sellerIds = inputs
    .map(parseSellerId)
    .filter((id) => id !== null)
    .filter((id) => id !== AMAZON.id);
  if (workspace.hasKeepa)
    spendTokens(context, {
      isConfirmed: confirm,
      reads: [{ kind: "seller", keys: sellerIds, purpose: "seller_lookup", cacheMs: 0 }],
    });

  return {
    rows: inputs.map((input) => {
      const seller_id = parseSellerId(input);
      const createFailedRow = (status: keyof typeof FAILURE_REASONS) => ({
        input,
        seller_id,
        status,
        reason: FAILURE_REASONS[status],
        profile: null,
      });
      // The order of the checks decides the reason: without Keepa, an unreadable entry still
      // reports "invalid" rather than "blocked".
      if (!seller_id) return createFailedRow("invalid");
      if (seller_id === AMAZON.id) return createFailedRow("amazon");
      if (!workspace.hasKeepa) return createFailedRow("blocked");
      const seller = world.findSeller(seller_id);
      if (!seller) return createFailedRow("not_in_keepa");
      // `fetchedAt` has to be passed, because `recordFoundSeller` otherwise keeps the earlier time
      // of a seller that was found before.
      const profile = getProfileRow(
        workspace,
        seller,
        recordFoundSeller(workspace, seller, { fetchedAt: now }),
      );
      return { input, seller_id, status: "found", reason: null, profile };
    }),
  };
}
