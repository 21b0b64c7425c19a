import type { IpRiskEstimate } from "#core/api/records/ip-risk.ts";
import { found } from "#service/kernel/refusal.ts";
import { type Context, get } from "#service/kernel/route.ts";
import { estimateTokens, spendTokens } from "#service/kernel/tokens.ts";
import { readsOf } from "./checks.ts";
import { checkIpRisk, checkQuery, storedCheckTime } from "./ip-risk.ts";

const RULE = { right: "member", needs: ["keepa"] } as const;

function asked({ world, query }: Context, asin: string) {
  const product = found(world.product(asin.toUpperCase()), "Keepa doesn't know this product.");
  const { confirm, ...options } = query(checkQuery);
  return { product, options, confirm, reads: readsOf(product, options) };
}

export const ipRiskRoutes = [
  get("/keepa/ip-risk/:asin", RULE, (context) => {
    const { product, options, confirm, reads } = asked(context, context.params.asin);
    return checkIpRisk(context, product, options, () => spendTokens(context, confirm, ...reads));
  }),
  get("/keepa/ip-risk/:asin/estimate", RULE, (context): IpRiskEstimate => {
    const { product, options, reads } = asked(context, context.params.asin);
    if (storedCheckTime(context, product, options) !== undefined)
      return { tokens: 0, note: "A stored check will be reused." };
    return {
      tokens: estimateTokens(context, ...reads.filter(({ kind }) => kind !== "seller")),
      tokens_max: estimateTokens(context, ...reads),
    };
  }),
];
