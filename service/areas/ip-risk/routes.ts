/*
 * Serves the IP risk check of one product and an estimate of what that check costs in tokens. Both
 * routes parse the request through the same function, so the estimate is based on the same list of
 * reads that the check would spend tokens on.
 */
import type { IpRiskEstimate } from "#core/api/records/ip-risk.ts";
import { requireFound } from "#service/kernel/refusal.ts";
import { type Context, get } from "#service/kernel/route.ts";
import { estimateTokens, spendTokens } from "#service/kernel/tokens.ts";
import { getKeepaReads } from "./checks.ts";
import { checkIpRisk, checkQuery, findCachedCheckTime } from "./ip-risk.ts";

const ACCESS_RULE = { permission: "member", requirements: ["keepa"] } as const;

function parseCheckRequest({ world, parseQuery }: Context, asin: string) {
  const product = requireFound(world.findProduct(asin.toUpperCase()), "Keepa doesn't know this product.");
  const { confirm, ...options } = parseQuery(checkQuery);
  return { product, options, confirm, keepaReads: getKeepaReads(product, options) };
}

export const ipRiskRoutes = [
  get("/keepa/ip-risk/:asin", ACCESS_RULE, (context) => {
    const { product, options, confirm, keepaReads } = parseCheckRequest(context, context.params.asin);
    // Spending is passed as a callback, so tokens are only spent if `checkIpRisk` calls it.
    return checkIpRisk(context, product, options, () =>
      spendTokens(context, { isConfirmed: confirm, reads: keepaReads }),
    );
  }),
  get("/keepa/ip-risk/:asin/estimate", ACCESS_RULE, (context): IpRiskEstimate => {
    const { product, options, keepaReads } = parseCheckRequest(context, context.params.asin);
    if (findCachedCheckTime(context, product, options) !== undefined)
      return { tokens: 0, note: "A stored check will be reused." };
    // The lower figure leaves out the seller reads, and the upper one counts every read.
    return {
      tokens: estimateTokens(context, ...keepaReads.filter(({ kind }) => kind !== "seller")),
      tokens_max: estimateTokens(context, ...keepaReads),
    };
  }),
];
