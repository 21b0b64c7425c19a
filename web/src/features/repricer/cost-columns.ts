import { normalizeHeading } from "#core/api/read-csv.ts";

/** The column names that other tools use in their exports, in the form that `normalizeHeading` returns. */
export const COST_COLUMN_PATTERNS = {
  sku: /^(m|seller|merchant)?sku$/,
  asin: /^asin$/,
  buy_cost: /^((buy|unit|active)?cost(perunit|unit)?|cogs|purchaseprice)$/,
  additional_costs: /^(additional|prep|other|inbound)costs?$/,
  min_price: /^min(imum)?(price)?$/,
  max_price: /^max(imum)?(price)?$/,
  map_price: /^map(price)?$/,
  date: /^(purchased?)?date(purchased)?$/,
};

export const isCostColumn = (heading: string) =>
  Object.values(COST_COLUMN_PATTERNS).some((pattern) => pattern.test(normalizeHeading(heading)));
