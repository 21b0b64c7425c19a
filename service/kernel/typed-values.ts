/** Validates input for pages that show an error as plain text, not next to a field. The error names the field. */
import { z } from "zod";
import { capitalize } from "#shared/format.ts";
import { unclearMoney } from "#ui/controls/typed-number.ts";
import { check } from "./plain-words.ts";
import { refuse } from "./refusal.ts";
import type { Context } from "./route.ts";

const MOST_NAMED = 4;

/** The words for the keys in an error. An empty string leaves out a key that means nothing to users. */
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

/** Turns ["actions", 1, "min_price"] into "Action 2 min price". */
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

/** An amount as people type it. Refuses text that could mean either 1250 or 1.25. */
export const typedMoney = <Output, Input>(amounts: z.ZodType<Output, Input>) =>
  z
    .custom<Input>()
    .refine((text) => typeof text !== "string" || !unclearMoney(text), {
      error: ({ input }) => unclearMoney(String(input)),
    })
    .pipe(amounts);
