/** Validates input for pages that show an error as plain text, not next to a field. The error names the field. */
import { z } from "zod";
import { capitalize } from "#shared/format.ts";
import { getAmbiguityError } from "#ui/controls/typed-number.ts";
import { validate } from "./plain-words.ts";
import { rejectRequest } from "./refusal.ts";
import type { Context } from "./route.ts";

const MAX_ERRORS = 4;

/** The words for the keys in an error. An empty string leaves out a key that means nothing to users. */
const FIELD_LABELS = new Map(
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

/** Uses the label of the whole key if there is one, and otherwise the label of each word. */
function formatKey(key: PropertyKey): string {
  if (typeof key === "number") return String(key + 1);
  const name = String(key);
  const words = FIELD_LABELS.has(name) ? [name] : name.split("_");
  return joinWords(words.map((word) => FIELD_LABELS.get(word) ?? word));
}

const joinWords = (words: readonly string[]) => words.filter(Boolean).join(" ");

/** Turns ["actions", 1, "min_price"] into "Action 2 min price". */
const formatFieldName = (path: readonly PropertyKey[]) => capitalize(joinWords(path.map(formatKey)));

export function parseTypedValue<Schema extends z.ZodType>(schema: Schema, value: unknown): z.output<Schema> {
  const result = validate(schema, value);
  if (result.success) return result.data;
  const sentences = result.error.issues
    .slice(0, MAX_ERRORS)
    .map(({ path, message }) => `${formatFieldName(path)}: ${message.replace(/\.$/, "")}.`);
  rejectRequest(422, sentences.join(" "));
}

export const parseTypedBody = <Schema extends z.ZodType>(
  { parseBody }: Pick<Context, "parseBody">,
  schema: Schema,
) => parseBody(z.unknown().transform((value) => parseTypedValue(schema, value)));

/** An amount as people type it. Refuses text that could mean either 1250 or 1.25. */
export const createTypedAmountSchema = <Output, Input>(amountSchema: z.ZodType<Output, Input>) =>
  z
    .custom<Input>()
    .refine((text) => typeof text !== "string" || !getAmbiguityError(text), {
      error: ({ input }) => getAmbiguityError(String(input)),
    })
    .pipe(amountSchema);
