/** For pages that send what was typed and show a refusal as it comes: it names the field in words. */
import { z } from "zod";
import { capitalize } from "#shared/format.ts";
import { unclearMoney } from "#ui/controls/typed-number.ts";
import { check } from "./plain-words.ts";
import { refuse } from "./refusal.ts";
import type { Context } from "./route.ts";

const MOST_NAMED = 4;

/** Empty for a key that tells a person nothing. */
const WORDS = new Map(
  Object.entries({
    actions: "action",
    buckets: "age step",
    conditions: "condition",
    pallets: "pallet",
    schedule: "",
    filters: "",
    cost_overrides: "",
    override: "",
    id: "",
    maven: "Profit optimiser",
    buy_box: "Buy Box",
    amazon: "Amazon",
    fba: "FBA",
    fbm: "FBM",
    map: "MAP",
    pct: "%",
    gte: "at least",
    lte: "at most",
  }),
);

/** ["actions", 1, "min_price"] is "Action 2 min price". */
const fieldName = (path: readonly PropertyKey[]) =>
  capitalize(
    path
      .flatMap((key) =>
        typeof key === "number" ? String(key + 1) : (WORDS.get(String(key)) ?? String(key).split("_")),
      )
      .map((word) => WORDS.get(word) ?? word)
      .filter(Boolean)
      .join(" "),
  );

export function typedValue<Schema extends z.ZodType>(schema: Schema, value: unknown): z.output<Schema> {
  const result = check(schema, value);
  if (result.success) return result.data;
  const sentences = result.error.issues
    .slice(0, MOST_NAMED)
    .map(({ path, message }) => `${fieldName(path)}: ${message.replace(/\.$/, "")}.`);
  refuse(422, sentences.join(" "));
}

export const typedBody = <Schema extends z.ZodType>({ body }: Pick<Context, "body">, schema: Schema) =>
  body(z.unknown().transform((sent) => typedValue(schema, sent)));

/** An amount of money as people type it, which may not mean 1250 or 1.25. */
export const typedMoney = <Output, Input>(amounts: z.ZodType<Output, Input>) =>
  z
    .custom<Input>()
    .refine((text) => typeof text !== "string" || !unclearMoney(text), {
      error: ({ input }) => unclearMoney(String(input)),
    })
    .pipe(amounts);
