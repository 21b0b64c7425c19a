import { plainHeading } from "#core/api/read-csv.ts";

/** How the exports of other tools name each field, as plain headings. */
export const COST_COLUMN_NAMES = {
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
  Object.values(COST_COLUMN_NAMES).some((name) => name.test(plainHeading(heading)));
